/*
 * Shows the guild's boss, lets members summon, inspire, fight and revive, and opens windows for
 * the rewards and the damage ranking. The state lives in GuildBossMgr: the main window asks for it
 * when shown and redraws through bindings, so an action only calls the manager and changes no
 * label itself. The chosen level is the main window's own; it decides which boss is summoned and
 * which rewards are shown, and travels with the request for a place's rewards. Times are checked
 * against the server's clock, and countdowns redraw the buttons when they run out.
 */
#include "bag/model/gained.h"
#include "battle/model/battle_mgr.h"
#include "game/fighter_name.h"
#include "game/plot_event.h"
#include "guild/model/boss_mgr.h"
#include "guild/view/parts.h"
#include "ui/lists/claimable_row.h"
#include "ui/lists/ranked_list.h"
#include "ui/look.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/drop_down.h"
#include "ui/widgets/progress_bar.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// The boss, how much of it is left and for how long; its summons for those who may; what it pays, and the way into the
// fight.
class GuildBossActivityView final : public GuildView
{
public:
    explicit GuildBossActivityView(Game& its) : GuildView(its, "guild_boss"), bosses_(its.get<GuildBossMgr>()) {}

    void build() override
    {
        auto& levels = part<QEDropDownList>("levels");
        // The list runs from the highest level down, so a place is turned into a level by
        // subtraction: with 12 as the highest, place 0 is level 12 and place 11 is level 1.
        levels.onSelect(*this, [this](int place) { choose(levels_.highest - place); });
        // The summons is handed to checkRight() as a callback, so the question and the points come
        // only after the right to summon.
        button("summon").onClicked([this] { guild.checkRight(GuildRight::summonBoss, *this, [this] { summon(); }); });
        button("more_summons").onClicked([this] {
            guild.checkRight(GuildRight::summonBoss, *this, [this] { buySummons(); });
        });
        button("earn").onClicked([this] {
            closeView();
            game.routes.goTo("guild_technology");
        });
        button("inspire").onClicked([this] { inspire(); });
        button("harm").onClicked([this] { bosses_.openView(GuildBossMgr::HARM); });
        button("overview").onClicked([this] { bosses_.openView(GuildBossMgr::OVERVIEW); });
        button("rules").onClicked([this] {
            std::vector<std::string> lines;
            for (int line = 1; line <= 7; ++line)
                lines.push_back(fmt::format("union_activity_tips{}", line));
            showRules(game, lines);
        });
        button("fight").onClicked([this] { bosses_.challengeGuildBoss(); });
        button("revive").onClicked([this] { revive(); });
        for (int bracket = 1; bracket <= rankBrackets; ++bracket)
            button(fmt::format("rank_{}", bracket)).onClicked([this, bracket] {
                // The bracket is fixed for each button, but level_ is read at the tap, so the
                // rewards are those of the level chosen by then.
                bosses_.openView(GuildBossMgr::RANK_REWARD, Value{{"rank", bracket}, {"level", level_}});
            });
        // A window left open over the change of day would otherwise go on showing yesterday's
        // numbers.
        game.events.addTaskListener(*this, PlotEvent::NewDay,
                                    [this](const TaskEvent&) { bosses_.getGroupActivityView(); });
        bosses_.boss.bind(*this, [this](const GuildBoss& it) { showBoss(it); });
        bosses_.points.bind(*this, [this](std::int64_t points) {
            // The same need_score as in canAfford(), so red means that a summons would be turned
            // down.
            const int need = bossRules(game.device.tables).need_score;
            label("points")
                .plain(fmt::format("{}/{}", points, need))
                .color(colorOf(points < need ? "red" : "darkgreen"));
        });
        // Both times end in showTimes(), which reads them from the managers itself; that is why
        // the values passed in are ignored.
        bosses_.revives.bind(*this, [this](double) { showTimes(); });
        guild.bossEnds.bindWrites(*this, [this](double) { showTimes(); });
    }

    void show(const ViewArgs&) override { bosses_.getGroupActivityView(); }

private:
    void showBoss(const GuildBoss& it)
    {
        const bool stands = it.boss_hp > 0;
        // Without a boss the full health may be 0, and the share is then 0 instead of a division
        // by zero.
        const double share = it.boss_hp_max > 0 ? double(it.boss_hp) / double(it.boss_hp_max) : 0;
        const GuildBossRules& rules = bossRules(game.device.tables);
        // With no boss, CH13 lends its picture. An id that begins with H is a hero, others are
        // creeps; CH13 begins with C and so gives creeps_bust_CH13.
        const std::string seen = it.boss_id.empty() ? "CH13" : it.boss_id;
        picture("boss").picture((seen.starts_with('H') ? "hero_bust_" : "creeps_bust_") + seen);
        label("name").setString(it.boss_id.empty() ? "guild_boss_none" : fighterNameKey(it.boss_id));
        part<Node>("health").visible(stands);
        auto& bar = part<QEProgressBar>("hp");
        bar.updateScale(float(share));
        // Rounded up, so that a boss with any health left never shows 0 per cent: 1 of 1000 shows
        // as 1.
        bar.label().plain(inPercent(std::ceil(share * 100)));
        // Keeps one decimal of the percentage. Three inspirations at a rate of 0.025 make 0.075,
        // then 75, then 7.5.
        label("bonus").plain("+" + inPercent(std::round(it.inspire_num * rules.inspire_rate * 1000) / 10));
        // Free and bought summonses less those used, never below zero: 1 free, 2 bought and 2 used
        // leave 1.
        label("summons").plain(
            tr("guild_summons_left", std::max(0, rules.free_time + it.summon_time.purchase - it.summon_time.summon)));
        // Goes away once as many summonses have been bought as the rules allow.
        button("more_summons").visible(it.summon_time.purchase < rules.purchase_num);

        showLevels(it);
        showTimes();
    }

    // What the player has chosen stays, whatever happens to the boss, until another one comes or can be summoned.
    void showLevels(const GuildBoss& it)
    {
        const Levels now{bosses_.isUp(), it.now_level, std::max(it.max_level, 1)}; // the first one is always there
        // The new state is stored and the old one compared in a single step. When only the health
        // has changed the two are equal, and the player's choice is left alone. The first call
        // always gets past this, since the highest level starts at 0 but is at least 1 here.
        if (std::exchange(levels_, now) == now)
            return;
        std::vector<std::string> texts;
        // The order must match the subtraction in onSelect: the highest level first, level 1 last.
        for (int level = now.highest; level >= 1; --level)
            texts.push_back(tr("lord_level", level));
        auto& levels = part<QEDropDownList>("levels");
        levels.setTexts(std::move(texts));
        // While a boss is up its own level is chosen, otherwise the highest that can be summoned.
        choose(now.isUp ? now.summoned : now.highest);
        // The same subtraction the other way round: with 12 as the highest and level 9 chosen,
        // place 3 is marked.
        levels.setCurSelectIndex(now.highest - level_);
    }

    void choose(int level)
    {
        level_ = level;
        showRewardsOf(level);
    }

    void showRewardsOf(int level)
    {
        Tables& tables = game.device.tables;
        // Only the reward for the last blow depends on the chosen level; the one for damage is the
        // same for all.
        showRewardIcons(part<Node>("damage_rewards"), damageReward(tables, 0.1));
        showRewardIcons(part<Node>("last_blow"), bossReward(tables, level).final_kill_reward);
    }

    void showTimes()
    {
        const double now = game.serverTime.now();
        // A revive time that has already passed counts as no wait at all.
        const bool isUp = bosses_.isUp(), waits = bosses_.revives > now;
        label("nobody").visible(!isUp);
        label("stays").visible(isUp);
        // When the boss's time runs out, this same method runs again and puts the buttons right
        // without word from the server.
        if (isUp)
            part<QECountdown>("stays").until(game.serverTime, guild.bossEnds, [this] { showTimes(); });
        part<Node>("wait").visible(isUp && waits);
        if (waits)
            part<QECountdown>("revives").until(game.serverTime, bosses_.revives, [this] { showTimes(); });
        // There are three cases. With no boss the button is shown but disabled; with a boss and no
        // wait it can be tapped; with a boss and a wait it gives way to the "wait" part, which is
        // shown under just that condition.
        button("fight").setIsEnabled(isUp).visible(!isUp || !waits);
        button("inspire").setIsEnabled(isUp);
        button("summon").setIsEnabled(!isUp);
    }

    bool canAfford() const { return bosses_.points >= bossRules(game.device.tables).need_score; }

    // Somebody may have donated since he last looked.
    void summon()
    {
        // Points that already suffice need no request. Otherwise they are fetched and judged once
        // more, and only then is the lord told that there are too few.
        if (canAfford())
            return askToSummon();
        bosses_.getGroupActivityView(
            {}, *this, [this](auto&) { canAfford() ? askToSummon() : game.prompts->showMsg("msg_code_235"); });
    }

    void askToSummon()
    {
        askToConfirm(game,
                     {.text = tr("union_boss_tips5", level_),
                      .type = MsgBoxType::eQuery,
                      .promptKey = "union_summon_boss_prompt_key"},
                     *this, [this] { bosses_.summonGroupBoss({level_}); });
    }

    void buySummons()
    {
        // The offer is a function, so price and state are worked out when it is called and not
        // when the button was tapped.
        const auto offer = [this] {
            return Spending{.num = bossRules(game.device.tables).price,
                            .tips = "guild_more_summons",
                            .promptKey = "boss_purchase_summon_time",
                            .about = writeRecord(bosses_.boss->summon_time)};
        };
        spendDiamonds(game, offer, *this, [this] { bosses_.addSummonBoss(); });
    }

    void inspire()
    {
        // Checked before any price is named, so nobody is asked to pay for an inspiration beyond
        // the limit.
        if (bosses_.boss->inspire_num >= mostInspirations)
            return game.prompts->showMsg("msg_code_255");
        const auto offer = [this] {
            return Spending{.num = bossRules(game.device.tables).inspire_price,
                            .tips = "guild_inspire_question",
                            .promptKey = "boss_inspire",
                            .about = bosses_.isUp()};
        };
        spendDiamonds(game, offer, *this, [this] { bosses_.GroupBossInspire(); });
    }

    void revive()
    {
        const auto offer = [this] {
            // The price depends on the seconds left, and a part of a second counts as a whole one:
            // 12.3 left are charged as 13. Once the time is over, wait is 0 or less and "about"
            // turns false.
            const auto wait = int(std::ceil(bosses_.revives - game.serverTime.now()));
            return Spending{.num = bossRules(game.device.tables).priceFor(wait),
                            .tips = "guild_revive_question",
                            .promptKey = "clear_revive_time_prompt_key",
                            .about = bosses_.isUp() && wait > 0};
        };
        spendDiamonds(game, offer, *this, [this] { bosses_.clearReviveTime(); });
    }

    // What the drop-down list depends on. The comparison covers each field, so a field added here
    // also makes showLevels() fill the list anew and reset the choice when it changes.
    // showLevels() sets the fields by position, so their order matters.
    struct Levels {
        bool isUp = false;
        int summoned = 0, highest = 0;
        bool operator==(const Levels&) const = default;
    };

    GuildBossMgr& bosses_;
    Levels levels_; // among which he chooses
    int level_ = 1; // that would be summoned
};

// What each level of the boss can bring, up to the next ten.
class GuildBossOverView final : public GuildView
{
public:
    explicit GuildBossOverView(Game& its) : GuildView(its, "guild_boss_levels") {}

    void build() override
    {
        // Rounds up to a full ten by whole-number division: 23 becomes 32, then 3, then 30, while
        // 30 becomes 39, then 3, and stays 30.
        const int top = (game.get<GuildBossMgr>().boss->max_level + 9) / 10 * 10;
        std::vector<int> levels;
        for (int level = 1; level <= top; ++level)
            levels.push_back(level);
        list("levels").show(levels, [this](ListRow& row, const int& level) {
            const GuildBossReward& reward = bossReward(game.device.tables, level);
            // A copy, because the other rewards are added to it and the table's own row must stay
            // as it is.
            Items all = reward.reward;
            // The most that one member could get: the common reward, first place and the last
            // blow. The same item is added up and not listed twice, so 5 and 3 of one kind show as
            // 8.
            for (const Items& more : {rankReward(reward, 1), reward.final_kill_reward})
                for (const auto& [id, count] : more)
                    all[id] += count;
            row.label("level").tr("lord_level", level);
            showRewardIcons(row.part<Node>("rewards"), all);
        });
        label("more").setString(tr("allianceBattle_tips13", top));
    }
};

// What a place in the damage ranking brings.
class GuildBossRankRewardView final : public GuildView
{
public:
    explicit GuildBossRankRewardView(Game& its) : GuildView(its, "guild_boss_place") {}

    void build() override
    {
        button("back").onClicked([this] { closeView(); });
    }
    void show(const ViewArgs& args) override
    {
        const auto asked = args.as<Value>();
        // A missing rank counts as the first, and one out of range is moved to the nearest
        // bracket, so the label and the reward always speak of the same valid one.
        const int bracket = std::clamp(asked.value("rank", 1), 1, rankBrackets);
        // The last bracket stands for several places and is written as 4-10; the others are single
        // places and show their own number.
        label("place").setString(
            tr("union_boss_damageRanking2", bracket == rankBrackets ? "4-10" : std::to_string(bracket)));
        Node& icons = part<Node>("rewards");
        const float width =
            showRewardIcons(icons, rankReward(bossReward(game.device.tables, asked.value("level", 1)), bracket));
        // Centres the icons over the button, which takes their width, known only once they are
        // laid out: with the button at 320 and a width of 200 they start at 220.
        icons.pos(button("back").pos().x - width / 2, icons.pos().y);
    }
};

// Who has hurt the boss most.
class GuildBossHarmView final : public GuildView
{
public:
    explicit GuildBossHarmView(Game& its) : GuildView(its, "guild_boss_harm") {}

    void build() override
    {
        // The page number isn't needed, as the whole ranking comes in one answer and makes one
        // page.
        part<RankedList>("ranks").show(game, [this](int, Owner& asking) {
            game.get<GuildBossMgr>().checkBossHarmRank({}, asking, [this](const HarmRank& rank) {
                // A player without a rank has no my_rank, and 0 stands for that.
                RankedPage page{.mine = ownPlace(rank.my_rank.value_or(0))};
                // The rows count from 0 and the places on screen from 1, so row 0 is shown as
                // place 1.
                for (const auto& [place, member] : rank.rows)
                    page.add(place + 1, {.name = member.name, .cells = {{.text = std::to_string(member.output_num)}}});
                part<RankedList>("ranks").addPage(page);
            });
        });
    }
};

}

void registerGuildBoss(Features& features)
{
    features.manager<GuildBossMgr>(true);
    features.view<GuildBossActivityView>(GuildBossMgr::BOSS);
    features.view<GuildBossOverView>(GuildBossMgr::OVERVIEW);
    features.view<GuildBossRankRewardView>(GuildBossMgr::RANK_REWARD);
    features.view<GuildBossHarmView>(GuildBossMgr::HARM);
    // This target goes straight to the fight without opening the boss window; the next one opens
    // the window and goes through forMembers().
    features.target("func_guild_boss_fight",
                    [](Game& game, const Value&) { game.get<GuildBossMgr>().challengeGuildBoss(); });
    features.target("view_guildBoss",
                    forMembers([](Game& game) { game.get<GuildBossMgr>().openView(GuildBossMgr::BOSS); }));
}

}
