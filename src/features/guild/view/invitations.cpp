#include "guild/view/parts.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "ui/icons/icon.h"
#include "ui/named.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

int unlockLevel(const Game& game)
{
    return game.unlocks.getConfigById("UNION").lord_lv;
}

// Above the guild's icon, for a lord who has come some way without a guild: one that would take him, and one tap to
// join it. Once closed it stays away until the next start.
class GuildRecommendView final : public View
{
public:
    explicit GuildRecommendView(Game& its) : View(its, "guild_recommend"), guild_(its.get<GuildMgr>()) {}

    void build() override
    {
        const auto refresh = [this](auto&&) { showIt(); };
        guild_.recommended.bind(*this, refresh);
        guild_.info.isMember.bind(*this, refresh);
        game.get<UserLordMgr>().lord.lv.bind(*this, refresh);
        game.get<CommunicateUIMgr>().moreOpen.bind(*this, refresh);
        button("close").onClicked([this] { guild_.recommended = GuildCard(); });
        button("join").onClicked([this] {
            const GuildCard& it = guild_.recommended.get();
            guild_.joinGuild({it.gid, it.s_id}, *this, [this](const Joined& joined) {
                if (joined.pass != 1)
                    game.prompts->showMsg("guild_tips19");
            });
        });
    }

private:
    void showIt()
    {
        constexpr int fromLevel = 20;
        const GuildCard& it = guild_.recommended.get();
        const bool isWanted = it.gid != 0 && !guild_.isMember() && game.get<UserLordMgr>().lord.lv >= fromLevel &&
                              game.unlocks.whyLocked("UNION").empty() && !game.get<CommunicateUIMgr>().moreOpen;
        if (!visible(isWanted).visible())
            return;
        picture("flag").picture(flagPicture(game, it.g_img));
        picture("land").picture(languageOf(game, it.lang).flag);
        label("name").plain(it.g_name);
        label("president").plain(named("word_president", it.cu_name));
        label("members").plain(named("word_members", fmt::format("{}/{}", it.member, it.maxmember)));
        part<QEAtlasNum>("power").number(it.g_sword);
    }

    GuildMgr& guild_;
};

// What a guild is good for, and what joining one brings. It comes before the list of guilds.
class GuildJoinGoodsView final : public View
{
public:
    explicit GuildJoinGoodsView(Game& its) : View(its, "guild_join_goods") {}

    void build() override
    {
        struct Good {
            const char *picture, *title, *about;
        };
        list("goods").show(std::vector<Good>{{"guild_good_1", "help_member", "union_welfare_tips1"},
                                             {"guild_good_2", "word_gSkill", "union_welfare_tips2"},
                                             {"guild_good_3", "word_gWars", "union_welfare_tips3"},
                                             {"guild_good_4", "word_guildBoss", "union_welfare_tips4"}},
                           [](ListRow& row, const Good& good) {
                               row.picture("picture").picture(good.picture);
                               row.label("title").setString(good.title);
                               row.part<QERichText>("about").setString(good.about);
                           });
        for (const auto& [id, count] : guildRules(game.device.tables).reward)
            part<QEIcons>("reward").show({.id = id, .num = count});
        label("unlock").tr("guild_Unlock", unlockLevel(game)).visible(!game.unlocks.whyLocked("UNION").empty());
        button("join").onClicked([this] { closeView(); });
        button("close").onClicked([this] { closeView(); });
    }
};

// Seven reasons to join a guild, and the way to one.
class GuildGoodsView : public View
{
public:
    explicit GuildGoodsView(Game& its) : View(its, "guild_about") {}

    void build() override
    {
        list("lines").show(std::vector<std::string>{"union_tips1", "union_tips2", "union_tips3", "union_tips4",
                                                    "union_tips5", "union_tips6", "union_tips7"},
                           [](ListRow& row, const std::string& line) { row.label("line").setString(line); });
        const bool isOpen = game.unlocks.whyLocked("UNION").empty();
        button("join").visible(isOpen);
        label("locked").visible(!isOpen);
        label("locked").tr("word_unlockL", unlockLevel(game));
        button("join").onClicked([this] {
            GuildMgr& guild = game.get<GuildMgr>();
            closeView();
            guild.openView(GuildMgr::LIST);
        });
    }
};

// The same only to be read.
class GuildJoinInsView final : public GuildGoodsView
{
public:
    using GuildGoodsView::GuildGoodsView;

    void build() override
    {
        GuildGoodsView::build();
        label("locked").visible(false);
        button("join").visible(true);
        button("join").setLabelString("word_close").onClicked([this] { closeView(); });
    }
};

}

void registerGuildInvitations(Features& features)
{
    features.view<GuildRecommendView>("app.View.Guild.GuildRecommendView");
    features.view<GuildJoinGoodsView>("app.View.Guild.GuildJoinGoodsView");
    features.view<GuildGoodsView>("app.View.Guild.GuildGoodsView");
    features.view<GuildJoinInsView>("app.View.Guild.GuildJoinInsView");
}

}
