/*
 * Runs the campaign's stages, whether fought or swept, and pays for them. For a battle,
 * guardsOfStage draws the drops into the enemy teams, and payStage later takes them from the
 * finished fight. A sweep has no fight, so rushDungeon draws them itself, once for each battle.
 * Both share lessonOf and learn for experience, and both end the old day first, so that tries are
 * counted for the right one. The prepared accounts are filled by winUpTo.
 */
#include "campaign/rules/actions.h"

#include "core/days.h"
#include "hero/rules/growth.h"
#include "lord/rules/growth.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/activities.h"
#include "server/features/battle/formations.h"
#include "server/features/lord/lord.h"
#include "server/features/surprise.h"
#include "vip/rules/vip.h"

namespace vq::server
{

namespace
{

// Tries and resets end with the day.
void catchUp(Call& call)
{
    if (isNewDay(call, call.mine<Campaign>().day))
        endCampaignDay(call);
}

Items rollDrops(Call& call, const StageReward& row)
{
    // Doubling raises the amount, not the chance.
    const int times = isDoubled(call) ? 2 : 1;
    constexpr std::size_t sides = 10'000;
    Items found;
    // Every entry is rolled by itself, so one battle may bring several or none. At a rate of 0.25
    // a roll below 2500 wins. Entries for the same item add up.
    for (const StageReward::Drop& drop : row.reward)
        if (double(Call::roll(sides)) < drop.rate * sides)
            found[drop.item] += drop.num * times;
    return found;
}

// The experience of one won battle, with what the world's level and VIP add.
struct Lesson {
    // What heroes get is kept in two parts, because the part on top is also told by itself, as
    // vip_add_exp. All three are for a single battle.
    std::int64_t lord = 0, hero = 0, heroOnTop = 0;
};

Lesson lessonOf(Call& call, const StageReward& row)
{
    const double behind = expBonusOf(call.tables(), call.mine<Lord>().lv, serverLevel(call));
    // With 100 for both, 0.2 for being behind and 0.1 from VIP, the lord gets 120, and a hero 100
    // with 30 on top. VIP adds nothing for the lord.
    return {std::llround(double(row.lord_exp) * (1 + behind)), row.hero_exp,
            std::llround(double(row.hero_exp) * (behind + vipEffects(call).hero_exp))};
}

// The lord first, since no hero rises above him.
Learned learn(Call& call, const Lesson& lesson, const std::vector<std::string>& heroes, int battles)
{
    // Level and experience are read after this grant, so the answer has the lord as he is now.
    // After a lost battle all amounts are 0, and the heroes are still listed.
    call.grant({{"EXPL", lesson.lord}}, battles);
    Learned learned{call.mine<Lord>().lv.get(), call.mine<Lord>().exp.get()};
    for (const std::string& id : heroes) {
        giveExp(call, id, (lesson.hero + lesson.heroOnTop) * battles);
        learned.hero_list.push_back(heroResult(call, id));
        learned.hero_list.back().vip_add_exp = lesson.heroOnTop;
    }
    return learned;
}

const StageRow& stageOf(Call& call, const BattleOrder& order)
{
    // The day may have changed since the player entered; without this his tries would be those of
    // the day before.
    catchUp(call);
    return stageOf(call, DungeonType(order.dungeon_type), order.b_id);
}

// The drops are drawn now and dealt out among the teams, so that the player sees them fall.
BattleSide guardsOfStage(Call& call, const BattleOrder& order)
{
    const StageRow& stage = stageOf(call, order);
    // Refuses before anything is drawn.
    requireTries(call, stage, 1);
    BattleSide side{.teams = enemyTeams(call.tables(), stage.host), .lord = {{"sword", stage.power}}};
    std::size_t bearer = 0;
    // Each kind of item goes whole to one team, in turn: with three teams, the fourth kind falls
    // to the first team again.
    for (const auto& [id, count] : rollDrops(call, rewardOf(call.tables(), stage)))
        side.teams[bearer++ % side.teams.size()]["item"][id] = count;
    return side;
}

void payStage(Call& call, const Fight& fight, BattleServerResult& result)
{
    const StageRow& stage = stageOf(call, fight.order);
    // Has to be worked out before learn, which may raise the level that the lord's share depends
    // on.
    const Lesson lesson = fight.won() ? lessonOf(call, rewardOf(call.tables(), stage)) : Lesson();
    if (fight.won()) {
        // Each fallen hero costs a star, but a win keeps at least one.
        result.star = std::max(1, perfectClear - fight.fallenHeroes());
        result.item_list = fight.carried();
        result.item_list["lord_exp"] = lesson.lord;
    }
    // Takes the result, so stars and items must be in it by now.
    endBattle(call, stage, result);
    const Learned learned = learn(call, lesson, fight.heroes(), 1);
    for (const HeroResult& hero : learned.hero_list)
        result.hero_list[hero.id] = hero;
    call.answer(writeRecord(learned));
    const StageReward& row = rewardOf(call.tables(), stage);
    call.answer({{"surpriseBox", surpriseAfter(call, fight.won() ? row.P_win : row.P_failure)}});
}

// The heroes of the first formation learn from it.
Swept rushDungeon(Call& call, const RushDungeon& sweep)
{
    catchUp(call);
    const StageRow& stage = stageOf(call, sweep.type, sweep.index);
    call.require(sweep.times >= 1 && sweep.times <= rulesOf(call.tables(), sweep.type).sweeping_num);
    const StageReward& row = rewardOf(call.tables(), stage);
    const Lesson lesson = lessonOf(call, row);
    Swept swept;
    // Each battle has its own list, so that the player sees what every one of them brought. The
    // experience is put in before sweepStage gets the lists.
    for (int battle = 0; battle < sweep.times; ++battle)
        swept.item_list.emplace_back(rollDrops(call, row))["lord_exp"] = lesson.lord;
    sweepStage(call, sweep, swept.item_list);

    std::vector<std::string> heroes;
    for (const auto& [id, hero] : call.mine<Heroes>().had)
        if (hero.battle_on == 1)
            heroes.push_back(id);
    // Assigns only the part that Swept has from Learned; the item lists filled above stay.
    static_cast<Learned&>(swept) = learn(call, lesson, heroes, sweep.times);
    // One draw for the whole sweep: a chance of 0.02 and five battles make 0.1.
    swept.surpriseBox = surpriseAfter(call, row.P_win * sweep.times);
    return swept;
}

// Has him win all stages of a mode up to this one, with stars that differ as a player's do.
void winUpTo(Call& call, const std::string& last)
{
    // Refuses a stage that isn't in the tables, since the loop below would then never meet its
    // end.
    const StageRow& end = call.need(findStage(call.tables(), last));
    auto won = call.mine<Campaign>().dungeon.get();
    // Goes by the order of the table, so the stages must stand there in the order in which they
    // are won.
    for (const auto& [id, stage] : call.tables().get<StageRow>(namesOf(end.mode()).table)) {
        const int behind = end.chapter_index - stage.chapter_index;
        // Chapters more than two behind the last are perfect. In the others, sections that leave 2
        // or 3 when divided by 4 lose stars: section 3 loses one in the last chapter, two in the
        // chapter before, and one again in the chapter before that.
        won[namesOf(end.mode()).prefix][id] =
            behind > 2 ? perfectClear : perfectClear - stage.section % 4 / 2 * (1 + behind % 2);
        if (id == last)
            break;
    }
    // Built on a copy of all modes, so calls for different modes add up.
    call.mine<Campaign>().dungeon = std::move(won);
}

}

void addCampaign(Actions& actions)
{
    actions.onEnter(catchUp);
    actions.block<Campaign>();
    actions.onEnter([](Call& call) {
        if (isDoubled(call))
            call.answer(
                {{"double_act", {{"dungeon", {{"end_time", weekStart(double(call.now())) + 7 * secondsADay}}}}}});
    });
    addBattleKind(actions, BattleType::pveDungeon, {.opponent = guardsOfStage, .settle = payStage});
    actions.on(action::viewCampaign, catchUp);
    actions.on(action::sweepStage, rushDungeon);
    actions.on(action::resetStage, [](Call& call, const OfStage& asked) {
        catchUp(call);
        resetStage(call, asked);
    });
    actions.on(action::openStarBox, [](Call& call, const OpenStarBox& box) { return Claimed{openStarBox(call, box)}; });
    actions.on(action::openBossBox, [](Call& call, const OpenBossBox& box) { return Claimed{openBossBox(call, box)}; });

    // With the two heroes that the first stages are made for.
    actions.prepared("recruit", [](Call& call) {
        // The heroes must be there first, as saveFormation refuses those whom the player doesn't
        // have.
        call.grant({{"H1", 1}, {"H21", 1}});
        saveFormation(call, {.form_json = {{2, {"H21"}}, {5, {"H1"}}}});
    });
    // Into the second chapter.
    actions.prepared("explorer", [](Call& call) { winUpTo(call, "BR2_2"); });
    // The same two, far beyond their strength.
    actions.prepared("outmatched", [](Call& call) {
        call.begin("recruit");
        call.grant({{"EXPL", expAt(call.table<LordLevel>(), 30)}});
        for (const char* last : {"BR9_8", "BRE1_4", "BRH1_2"})
            winUpTo(call, last);
    });
    // Through the normal mode, with every box opened.
    actions.prepared("conqueror", [](Call& call) {
        call.begin("lord60");
        winUpTo(call, "BR20_8");
        for (const Chapter* chapter : chaptersOf(call.tables(), DungeonType::NOR)) {
            // The stars differ, so not every box can be opened; only those that are ready are.
            for (const auto& [stars, content] : chapter->reward)
                if (starBox(call, *chapter, stars).ready())
                    openStarBox(call, {chapter->type, chapter->id, stars});
            for (const StageRow* stage : stagesOf(call.tables(), *chapter))
                if (stage->hasBoss())
                    openBossBox(call, {stage->id});
        }
    });
    // Far in all three modes, with no box opened.
    actions.prepared("campaigner", [](Call& call) {
        call.begin("lord60");
        for (const char* last : {"BR19_5", "BRE9_3", "BRH4_2"})
            winUpTo(call, last);
        // Empties the stock first, so that exactly 4 are left, however many the account began
        // with.
        call.pay({{RAID_ID, call.count(RAID_ID)}});
        call.grant({{RAID_ID, 4}});
    });
}

}
