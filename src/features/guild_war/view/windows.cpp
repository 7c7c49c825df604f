/*
 * Three windows about the war, each filled in show() from the arguments it was opened with: the
 * roster of one guild, the guilds that take part, and the standings. The roster keeps its own
 * copy, from which a row is taken once the manager has reported the removal. The standings carry
 * one flag from show() to onCloseView(), which decides whether closing them also leaves the war
 * for the city. All are registered at the end under names that GuildWarMgr defines.
 */
#include "guild/model/guild_mgr.h"
#include "guild/view/parts.h"
#include "guild_war/model/war_mgr.h"
#include "guild_war/view/guild_war.h"
#include "guild_war/view/war_things.h"
#include "lord/model/lord_mgr.h"
#include "ui/icons/player_head.h"
#include "ui/lists/ranked_list.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

// The player's own guild has its flag, and the others, whose flags aren't told, one in their colour.
std::string flagInWar(Game& game, std::int64_t gid, int group)
{
    // The own flag wins whatever the group is. Another guild whose group is 0 or less gets an
    // empty name, hence no flag.
    const auto& own = game.get<GuildMgr>().info.group;
    return gid == own.gid ? flagPicture(game, own.g_img) : group > 0 ? fmt::format("war_flag_{}", group) : "";
}

// Who fights for the guild. Its leaders can send somebody home.
class GuildWarChooseMemberView final : public GuildView
{
public:
    explicit GuildWarChooseMemberView(Game& its) : GuildView(its, "guild_war_roster"), war_(its.get<GuildWarMgr>()) {}

    void show(const ViewArgs& args) override
    {
        roster_ = args.as<WarRoster>();
        std::map<int, std::string> places;
        // Turns uid to place into place to uid, so that the rows come in order of place. Whoever
        // has a place outside 1 to warriorPlaces is left out, and if two entries name the same
        // place, the later one stays.
        for (const auto& [uid, place] : roster_.warrios)
            if (place >= 1 && place <= warriorPlaces)
                places[place] = uid;
        // Has to be asked before the next line moves the map away.
        label("nobody").visible(places.empty());
        places_.updateTo(std::move(places));
        list("places").show(places_, [this](ListRow& row, const std::string& uid) { fill(row, uid); });
    }

private:
    void fill(ListRow& row, const std::string& uid)
    {
        const auto known = roster_.member.find(uid);
        // A warrior missing among the members still gets a row, with the blank values of a default
        // WarMember, and can be removed like the others.
        const WarMember member = known == roster_.member.end() ? WarMember() : known->second;
        row.label("place").plain(row.key());
        row.label("name").plain(member.name);
        row.part<QEPlayerHead>("head").show(game, member, member.online != 1);
        // Shown from vice president upwards, but not in the player's own row. The row's key is his
        // place, and it is copied because the click comes long after this call.
        row.button("remove")
            .onClicked([this, uid, key = row.key()] {
                // The row goes only in the callback. Until then the list stays as it was, so a
                // request that fails leaves nothing to restore.
                war_.setKickGame({uid}, *this, [this, key](auto&) {
                    places_.remove(std::stoi(key));
                    label("nobody").visible(places_.empty());
                });
            })
            .visible(info.status >= Post::vicePresident && uid != game.user.uid());
    }

    GuildWarMgr& war_;
    WarRoster roster_;
    BindableArray<std::string, int> places_; // uids
};

// The guilds that fight each other, each in its colour.
class JoinWarGuildView final : public GuildView
{
public:
    explicit JoinWarGuildView(Game& its) : GuildView(its, "guild_war_guilds") {}

    void show(const ViewArgs& args) override
    {
        const auto guilds = args.as<std::map<int, WarGuild>>();
        // Every group from 1 to warGroups gets a row, whether or not a guild has taken it.
        std::vector<int> groups(warGroups);
        std::iota(groups.begin(), groups.end(), 1);
        // The guilds are captured by value, since rows may be filled after show() has returned.
        list("guilds").show(std::move(groups), [this, guilds](ListRow& row, int group) {
            const auto it = guilds.find(group);
            const bool isThere = it != guilds.end();
            // Visibility is set both ways, so that a row filled again for another group keeps
            // nothing of its former state.
            for (const char* part : {"flag", "name", "caption", "power"})
                row.part<Node>(part).visible(isThere);
            row.label("free").visible(!isThere);
            if (!isThere)
                return;
            row.picture("flag").picture(flagInWar(game, it->second.gid, group));
            row.label("name").plain(it->second.g_name).color(warColour(group));
            row.part<QEPower>("power").show(it->second.g_sword);
        });
    }
};

// How guilds and lords stand. After the war it also leads home.
class GuildWarRankList final : public View
{
public:
    explicit GuildWarRankList(Game& its) : View(its, "guild_war_ranking") {}

    void build() override
    {
        part<QETabBar>("tabs").onTabClicked(*this, [this](int tab) {
            // Tabs only switch visibility. Both pages exist all the time, which is why show()
            // sizes and fills both whatever tab is chosen.
            part<Node>("guilds").visible(tab == 0);
            part<Node>("lords").visible(tab == 1);
        });
        part<QETabBar>("tabs").setSelectIndex(0);
        button("ok").onClicked([this] { closeView(); });
    }

    void show(const ViewArgs& args) override
    {
        const auto told = args.as<GuildWarMgr::Standings>();
        isOver_ = told.isOver;
        constexpr float foot = 60;
        Node& room = part<Node>("room");
        // Measured from the parent and not from the room itself, so showing the window again
        // doesn't shrink it further. In a parent 600 high the room gets 542, or 482 when the part
        // for the war's end needs its 60.
        const float height = room.parent()->size().height - 58 - (isOver_ ? foot : 0);
        room.size(room.size().width, height);
        part<Node>("guilds").size(room.size()).pos(room.size().vec() * 0.5f);
        part<Node>("lords").size(room.size()).pos(room.size().vec() * 0.5f);
        part<Node>("over").visible(isOver_);

        const auto& own = game.get<GuildMgr>().info.group;
        RankedPage guilds, lords;
        // A lord's entry is matched to his guild by name alone, so the guilds have to be gone
        // through first to collect their marks.
        std::map<std::string, std::string> signs; // of the guilds, by name
        for (const RankedGuild& guild : told.ranking.group_ranking) {
            const int group = game.get<GuildWarMgr>().groupOf(guild.gid);
            signs[guild.g_name] = group > 0 ? fmt::format("war_mark_tower_{}", group) : "";
            guilds.add(guild.rank, {.name = guild.g_name,
                                    .flag = flagInWar(game, guild.gid, group),
                                    .cells = {{.text = std::to_string(guild.g_sword), .icon = "icon_power"},
                                              {.text = std::to_string(guild.g_score)}},
                                    .own = guild.gid == own.gid});
        }
        // A guild name that wasn't in the ranking yields an empty icon through operator[], and the
        // lord is still listed.
        for (const RankedWarrior& lord : told.ranking.ranking)
            lords.add(lord.rank, {.uid = lord.uid_w,
                                  .name = lord.name,
                                  .cells = {{.text = lord.g_name, .icon = signs[lord.g_name]},
                                            {.text = std::to_string(lord.sword), .icon = "icon_power"},
                                            {.text = std::to_string(lord.score)}}});
        part<RankedList>("guilds").show(game, guilds);
        part<RankedList>("lords").show(game, lords);
    }

private:
    bool onCloseView() override
    {
        // The flag is cleared before anything else, so a second close during the change of scene
        // doesn't leave the war twice. In the city already, the window just closes.
        if (std::exchange(isOver_, false) && game.scenes.getScene()->getSceneId() != User::cityScene) {
            game.get<GuildWarMgr>().leave();
            game.user.enterCityScene();
        }
        return View::onCloseView();
    }

    bool isOver_ = false;
};

}

void registerWarWindows(Features& features)
{
    features.view<GuildWarChooseMemberView>(GuildWarMgr::ROSTER);
    features.view<JoinWarGuildView>(GuildWarMgr::GUILDS);
    features.view<GuildWarRankList>(GuildWarMgr::RANKING);
}

}
