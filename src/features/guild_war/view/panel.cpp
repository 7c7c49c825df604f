/*
 * Shows how the guild war stands and offers the ways into it. Opening the window asks the war
 * manager for the current state, keeps a copy in told_, and showPhase then reveals the part for
 * rest, absence, vote or war. The button handlers read the same copy, so before the first answer
 * they see its default values. A successful vote changes that copy in place instead of asking
 * again. The function at the end ties the window to its name and to link targets.
 */
#include "formation/model/formation_mgr.h"
#include "guild/view/parts.h"
#include "guild_war/model/war_mgr.h"
#include "guild_war/view/guild_war.h"
#include "guild_war/view/war_scene.h"
#include "ui/view.h"
#include "ui/widgets/countdown.h"
#include "ui/windows/message_box.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

constexpr std::array medals{"Arena1st", "Arena2nd", "Arena3rd"};

// The war from outside: when the next one comes, the guild's vote on its hour, the way onto the battlefield while it is
// fought, and the ways to the store, the warriors, the army and the other guilds.
class GuildWarEnrollView final : public GuildView
{
public:
    explicit GuildWarEnrollView(Game& its) : GuildView(its, "guild_war_enroll"), war_(its.get<GuildWarMgr>()) {}

    void build() override
    {
        button("back").onClicked([this] { closeView(); });
        button("rules").onClicked([this] { showRules(game, {"cB_rule"}, "guild_war_rules"); });
        button("store").onClicked([this] { war_.shop.open(); });
        button("warriors").onClicked([this] {
            war_.checkWarriors({}, *this, [this](const WarRoster& told) { war_.openView(GuildWarMgr::ROSTER, told); });
        });
        button("formation").onClicked([this] {
            // The window can also stand over the battlefield, where the army may be changed only
            // near the own camp. On another scene the cast gives null and there is no such limit.
            const auto* field = dynamic_cast<const GuildWarScene*>(game.scenes.getScene());
            if (field && !field->canOpenFormation())
                return game.prompts->showMsg("allianceBattle_tips30");
            game.get<FormationMgr>().toOpenView(FormationPath::eFormationGuildWar);
        });
        button("guilds").onClicked([this] {
            if (told_.group_list.empty())
                game.prompts->showMsg("allianceBattle_tips37");
            else
                war_.openView(GuildWarMgr::GUILDS, told_.group_list);
        });
        // The callback holds the manager instead of this, so it can run without touching a window
        // that has closed meanwhile.
        button("enter").onClicked([this] { war_.getCheckLogin({}, war_, [&war = war_](auto&) { war.enter(); }); });
        button("vote_now").onClicked([this] { guild.checkRight(GuildRight::voteForWar, *this, [this] { vote(); }); });
        for (int option = 1; option <= 3; ++option)
            button(fmt::format("option_{}", option)).onClicked([this, option] {
                // 0 means no vote yet. Once it is cast, taps leave the tick where it is.
                if (told_.option == 0)
                    showChoice(option);
            });
    }

    void show(const ViewArgs&) override
    {
        if (info.group.g_img->empty()) // the sign-in doesn't tell the guild's flag
            guild.refreshGuildMainInfo();
        war_.getMainViewInfo({}, *this, [this](const WarView& told) {
            told_ = told;
            showPhase();
        });
    }

private:
    void showPhase()
    {
        label("index").tr("word_aFewOfThe", told_.index);
        using enum WarPhase;
        const bool rests = told_.time_part == beforeVote || told_.time_part == quiet;
        // The rest phases come first, so a guild with is_gp other than 1 still sees the last
        // winners there.
        const bool isAbsent = !rests && told_.is_gp != 1;
        part<Node>("rest").visible(rests);
        label("absent").visible(isAbsent);
        part<Node>("vote").visible(!isAbsent && told_.time_part == vote);
        part<Node>("war").visible(!isAbsent && (told_.time_part == beforeWar || told_.time_part == war));
        if (rests)
            showRest();
        else if (!isAbsent && told_.time_part == vote)
            showVote();
        else if (!isAbsent)
            showWar();
    }

    // When the phase ends while the window is open, the player is told, and the window closes. Opened again, it shows
    // the next phase.
    void count(const char* name, const char* over)
    {
        auto& clock = part<QECountdown>(name);
        if (told_.timer == 0)
            return void(clock.plain("00:00:00"));
        // The timer counts seconds from now on, so it is turned into a server time: 90 at 1000
        // ends at 1090.
        clock.until(game.serverTime, game.serverTime.now() + double(told_.timer), [this, over] {
            createMsgBox(game, {.text = over}, *this, [this](const MsgBoxAnswer&) { closeView(); });
        });
    }

    void showRest()
    {
        std::vector<std::pair<int, std::string>> winners;
        // The first war has no earlier one, so last_rank is passed over and the list stays empty.
        if (told_.index > 1)
            for (const auto& [place, guild] : told_.last_rank)
                winners.emplace_back(place, guild.g_name);
        // Has to be asked before the move below empties the list.
        label("none").visible(winners.empty());
        list("winners").show(std::move(winners), [](ListRow& row, const std::pair<int, std::string>& winner) {
            const auto& [place, name] = winner;
            // Place 3 takes medals[2]; place 4, or one below 1, shows its number instead.
            const bool hasMedal = place >= 1 && place <= std::ssize(medals);
            if (row.picture("medal").visible(hasMedal).visible())
                row.picture("medal").picture(medals[std::size_t(place - 1)]);
            row.label("place").plain(hasMedal ? "" : std::to_string(place));
            row.label("name").plain(name);
        });
        count("rest_left", "allianceBattle_tips24");
    }

    // ---- The hour

    void showVote()
    {
        // Hours are rounded up: 3600 seconds give 1, 3601 give 2. Options outside 1 to 3 have no
        // button and are skipped.
        for (const auto& [option, seconds] : told_.option_timer)
            if (option >= 1 && option <= 3)
                button(fmt::format("option_{}", option))
                    .setLabelString(tr("company_hourafter", (seconds + 3599) / 3600));
        showChoice(told_.option);
        count("vote_left", "allianceBattle_tips24");
    }

    void showChoice(int option)
    {
        chosen_ = option;
        Node& tick = part<Node>("chosen").visible(option != 0);
        if (option != 0) {
            const Rect place = button(fmt::format("option_{}", option)).bounds();
            tick.pos(place.right() - 8, place.top() - 8);
        }
        // Needs a tapped option and no vote yet. With option 2 tapped and told_.option 0 the
        // button works; once the vote is in, it is off and reworded.
        button("vote_now")
            .setIsEnabled(option != 0 && told_.option == 0)
            .setLabelString(told_.option == 0 ? "word_vote" : "word_alreadyVoted");
    }

    void vote()
    {
        // The option is copied, so a tap on another one while the request runs can't change which
        // is recorded as voted.
        war_.setVoteToServer({chosen_}, *this, [this, option = chosen_](auto&) {
            told_.option = option;
            showChoice(option);
        });
    }

    // ---- The war

    void showWar()
    {
        const bool isOn = told_.time_part == WarPhase::war;
        label("war_words").setString(isOn ? "allianceBattle_tips9" : "allianceBattle_tips1");
        button("enter").setIsEnabled(isOn);
        count("war_left", isOn ? "allianceBattle_tips25" : "allianceBattle_tips24");
    }

    GuildWarMgr& war_;
    WarView told_;
    // The tapped option, 0 for none. It stays in the window until vote() sends it.
    int chosen_ = 0;
};

}

void registerWarPanel(Features& features)
{
    features.view<GuildWarEnrollView>(GuildWarMgr::ENROLL);
    features.target("view_guild_war",
                    forMembers([](Game& game) { game.get<GuildWarMgr>().openView(GuildWarMgr::ENROLL); }));
    features.target("view_guildWarShop", forMembers([](Game& game) { game.get<GuildWarMgr>().shop.open(); }));
    // Goes straight to enter(), without the login check that the panel's button makes first.
    features.target("back_to_war", [](Game& game, const Value&) { game.get<GuildWarMgr>().enter(); });
}

}
