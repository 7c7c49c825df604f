/*
 * Answers how far a player has come in the campaign, and makes the changes that battles, sweeps,
 * resets and boxes bring to his ledger. Stages and chapters are found by building ids from a
 * mode's letter and numbers, so tables and records both depend on the form of the id. Wins give
 * the locks, locks decide which stages are open, and these with stamina and the day's counts
 * decide in requireTries whether a won battle or a sweep may be counted. The maps in the shared
 * Campaign record are changed by assigning a whole new map.
 */
#include "campaign/rules/campaign.h"

#include "hero/rules/hero.h"
#include "lord/rules/lord.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

constexpr int starBoxOpened = 1, bossBoxOpened = 2;

// A stage's id tells its mode by the letter after "BR".
DungeonType modeOfStage(std::string_view id)
{
    // An id with neither E nor H after BR counts as normal, so an unknown one is looked for among
    // the normal stages instead of being refused here.
    return id.starts_with("BRE") ? DungeonType::ELITE : id.starts_with("BRH") ? DungeonType::HERO : DungeonType::NOR;
}

template <class Map>
const typename Map::mapped_type* entry(const Map* map, std::string_view key)
{
    // Null passes through as null, so lookups in nested maps can be chained without a check at
    // each level. The result points into the map and is good only while that entry stands.
    if (!map)
        return nullptr;
    const auto found = map->find(std::string(key));
    return found == map->end() ? nullptr : &found->second;
}

template <class T>
const T* entry(const Campaign::ByMode<T>& all, DungeonType mode, std::string_view key)
{
    return entry(entry(&all.get(), namesOf(mode).prefix), key);
}

template <class T>
void change(Campaign::ByMode<T>& all, DungeonType mode, const std::string& key, auto step)
{
    // The step runs on a copy, which then replaces the whole map in one assignment. Indexing
    // creates a missing mode or key with zeros, so a step can count up from nothing.
    auto changed = all.get();
    step(changed[namesOf(mode).prefix][key]);
    all = std::move(changed);
}

StageToday today(Ledger& me, const StageRow& stage)
{
    const StageToday* counted = entry(me.mine<Campaign>().dayoff, stage.mode(), stage.id);
    return counted ? *counted : StageToday();
}

void countWins(Ledger& me, const StageRow& stage, int battles)
{
    // This has to come before the count goes up, as triesOf reads the same num. With a free_time
    // of 5 and 3 wins counted, two more battles pass and three are refused.
    requireTries(me, stage, battles);
    me.pay({{"P", rewardOf(me.tables(), stage).P_win}}, battles);
    change(me.mine<Campaign>().dayoff, stage.mode(), stage.id, [&](StageToday& counted) { counted.num += battles; });
    me.note("stage", stage.id, battles);
    me.note("stage_won", std::to_string(static_cast<int>(stage.mode())), battles);
}

Items open(Ledger& me, Claimable box, const std::optional<Items>& told)
{
    box.reward = told.value_or(box.reward);
    claim(me, box);
    return box.reward;
}

}

// ---- The tables

const ModeNames& namesOf(DungeonType mode)
{
    static constexpr ModeNames normal{"barrier", "no_", "", "copy_normalMode"},
        elite{"barrier_elite", "el_", "E", "copy_eliteMode"}, hero{"barrier_hero", "he_", "H", "copy_heroMode"};
    return mode == DungeonType::ELITE ? elite : mode == DungeonType::HERO ? hero : normal;
}

DungeonType StageRow::mode() const
{
    return modeOfStage(id);
}

const StageRow* findStage(Tables& tables, std::string_view id)
{
    return tables.get<StageRow>(namesOf(modeOfStage(id)).table).find(id);
}

const Chapter* findChapter(Tables& tables, DungeonType mode, int index)
{
    return tables.get<Chapter>().find(fmt::format("CP{}{}", namesOf(mode).letter, index));
}

std::vector<const StageRow*> stagesOf(Tables& tables, const Chapter& chapter)
{
    // Sections are tried from 1 until an id is missing, so a gap would hide the stages after it.
    // For CPE2 the ids are BRE2_1, BRE2_2 and so on.
    std::vector<const StageRow*> stages;
    while (const StageRow* next = findStage(
               tables, fmt::format("BR{}{}_{}", namesOf(chapter.type).letter, chapter.index, stages.size() + 1)))
        stages.push_back(next);
    return stages;
}

std::vector<const Chapter*> chaptersOf(Tables& tables, DungeonType mode)
{
    std::vector<const Chapter*> chapters;
    while (const Chapter* next = findChapter(tables, mode, int(chapters.size()) + 1))
        chapters.push_back(next);
    return chapters;
}

const Chapter& chapterOf(Tables& tables, const StageRow& stage)
{
    return tables.get<Chapter>().at(stage.chapter);
}

const StageRow* stageAfter(Tables& tables, const StageRow& stage)
{
    return findStage(tables,
                     fmt::format("BR{}{}_{}", namesOf(stage.mode()).letter, stage.chapter_index, stage.section + 1));
}

bool isGreatVictory(Tables& tables, const StageRow& stage)
{
    return (stage.hasBoss() && stage.mode() == DungeonType::NOR) || !stageAfter(tables, stage);
}

const ModeRules& rulesOf(Tables& tables, DungeonType mode)
{
    return tables.get<ModeRules>().at(std::to_string(int(mode)));
}

const StageReward& rewardOf(Tables& tables, const StageRow& stage)
{
    return tables.get<StageReward>().at(stage.id);
}

std::vector<const StageRow*> stagesDropping(Tables& tables, std::string_view item)
{
    std::vector<const StageRow*> stages;
    for (const auto& [id, row] : tables.get<StageReward>())
        if (std::ranges::count(row.reward, item, &StageReward::Drop::item) > 0)
            if (const StageRow* stage = findStage(tables, id))
                stages.push_back(stage);
    // The rows come in the table's own order, and a stable sort keeps that order within each mode.
    std::ranges::stable_sort(stages, {}, &StageRow::mode);
    return stages;
}

// ---- Stages and chapters

bool boolClearStage(Ledger& me, std::string_view stage)
{
    return entry(me.mine<Campaign>().dungeon, modeOfStage(stage), stage) != nullptr;
}

int getStageStar(Ledger& me, std::string_view stage)
{
    const int* stars = entry(me.mine<Campaign>().dungeon, modeOfStage(stage), stage);
    return stars ? std::clamp(*stars, 0, perfectClear) : 0;
}

bool bolStageUnlock(Ledger& me, const StageRow& stage)
{
    const auto isMet = [&](const std::string& need) { return need.empty() || boolClearStage(me, need); };
    return isMet(stage.need_barrier1) && isMet(stage.need_barrier2);
}

bool isStageOpen(Ledger& me, const StageRow& stage)
{
    return bolStageUnlock(me, stage) && lockOf(me, chapterOf(me.tables(), stage)).reached();
}

ChapterLock lockOf(Ledger& me, const Chapter& chapter)
{
    // is_open stays false here, so reached() says no although no missing stage is named.
    if (chapter.open != 1)
        return {};
    ChapterLock lock{.is_open = true, .lv_reached = me.mine<Lord>().lv >= chapter.lord_lv};
    // The highest mode is the starting value, so the minimum is right from the first unmet need:
    // with BRE2_5 and then BR3_5 still to be won it goes from ELITE to NOR.
    for (const std::string& need : {chapter.BR1, chapter.BR2})
        if (!need.empty() && !boolClearStage(me, need))
            lock.min_d_type = std::min(modeOfStage(need), lock.min_d_type.value_or(DungeonType::HERO));
    return lock;
}

std::vector<const Chapter*> openedBy(Ledger& me, const StageRow& stage)
{
    // Only chapters with the stage's own index or the next are looked at, in all three modes: for
    // a stage of chapter 2 these are CP2, CPE2, CPH2 and CP3, CPE3, CPH3. The win must already be
    // recorded, because lockOf reads it.
    std::vector<const Chapter*> opened;
    for (const DungeonType mode : allModes)
        for (const int index : {stage.chapter_index, stage.chapter_index + 1}) {
            const Chapter* chapter = findChapter(me.tables(), mode, index);
            if (!chapter || (chapter->BR1 != stage.id && chapter->BR2 != stage.id))
                continue;
            if (const ChapterLock lock = lockOf(me, *chapter); lock.is_open && !lock.min_d_type)
                opened.push_back(chapter);
        }
    return opened;
}

int starsOf(Ledger& me, const Chapter& chapter)
{
    int sum = 0;
    for (const StageRow* stage : stagesOf(me.tables(), chapter))
        sum += getStageStar(me, stage->id);
    return sum;
}

int gradeOf(Ledger& me, const Chapter& chapter)
{
    // An unwon stage counts 0 and pulls the minimum down: 3, 2, 3 gives 2, but 3, 0, 3 gives 0. A
    // chapter without stages also gives 0, which keeps getCurFightChapter from going on.
    std::optional<int> fewest;
    for (const StageRow* stage : stagesOf(me.tables(), chapter))
        fewest = std::min(getStageStar(me, stage->id), fewest.value_or(perfectClear));
    return fewest.value_or(0);
}

const Chapter& getCurFightChapter(Ledger& me, DungeonType mode)
{
    const Chapter* last = &me.need(findChapter(me.tables(), mode, 1));
    // The record is sorted as text, where BR10_1 stands before BR2_1, so chapters are compared by
    // index and not by their order here. Ids that the tables don't know are skipped.
    if (const auto* won = entry(&me.mine<Campaign>().dungeon.get(), namesOf(mode).prefix))
        for (const auto& [id, stars] : *won)
            if (const StageRow* stage = findStage(me.tables(), id); stage && stage->chapter_index > last->index)
                last = &chapterOf(me.tables(), *stage);
    const Chapter* next = findChapter(me.tables(), mode, last->index + 1);
    return next && gradeOf(me, *last) > 0 && lockOf(me, *next).reached() ? *next : *last;
}

const StageRow* getCurFightStage(Ledger& me, const Chapter& chapter)
{
    const auto stages = stagesOf(me.tables(), chapter);
    if (stages.empty())
        return nullptr;
    // Sections count from 1 and the vector from 0, so the section of a won stage is already the
    // position of the one after it. Of 5 stages, a win in section 3 gives position 3, which is
    // section 4; a win in section 5 is held at position 4, the last.
    std::size_t next = 0;
    for (const StageRow* stage : stages)
        if (boolClearStage(me, stage->id))
            next = std::min(std::size_t(stage->section), stages.size() - 1);
    return bolStageUnlock(me, *stages[next]) ? stages[next] : nullptr;
}

// ---- A day's tries

Allowance triesOf(Ledger& me, const StageRow& stage)
{
    return {today(me, stage).num, rulesOf(me.tables(), stage.mode()).free_time};
}

Allowance resetsOf(Ledger& me, const StageRow& stage)
{
    return {today(me, stage).reset, rulesOf(me.tables(), stage.mode()).purchase_num + vipEffects(me).add_purchase_num};
}

int resetPrice(Ledger& me, const StageRow& stage)
{
    // With a = 20, b = 10 and price_max = 45, say, successive resets cost 20, 30, 40 and then 45
    // each time.
    return rulesOf(me.tables(), stage.mode()).resetPrice(today(me, stage).reset);
}

// ---- Boxes

Claimable starBox(Ledger& me, const Chapter& chapter, int stars)
{
    const auto content = chapter.reward.find(stars);
    const int* mark = entry(entry(me.mine<Campaign>().box, chapter.type, chapter.id), std::to_string(stars));
    return {me.need(content == chapter.reward.end() ? nullptr : &content->second), starsOf(me, chapter), stars,
            mark && *mark == starBoxOpened};
}

Claimable bossBox(Ledger& me, const StageRow& stage)
{
    const int* mark = entry(&me.mine<Campaign>().boss_reward.get(), stage.id);
    // The box needs one win, so the win itself, 0 or 1, is measured against 1.
    return {rewardOf(me.tables(), stage).boss_reward, boolClearStage(me, stage.id), 1, mark && *mark == bossBoxOpened};
}

// ---- What requests change

void takeOverLearned(Ledger& me, const Learned& told)
{
    // A value that the answer leaves out keeps what the ledger has, and a hero whom the player
    // doesn't have is passed over.
    Lord& lord = me.mine<Lord>();
    lord.lv = told.lord_lv.value_or(lord.lv);
    lord.exp = told.lord_exp.value_or(lord.exp);
    for (const HeroResult& now : told.hero_list)
        if (Hero* hero = me.mine<Heroes>().had.find(now.id)) {
            hero->lv = now.lv.value_or(hero->lv);
            hero->exp = now.exp.value_or(hero->exp);
            hero->sword = now.sword.value_or(hero->sword);
        }
}

std::int64_t Swept::expOnTop() const
{
    const auto told = std::ranges::find_if(hero_list, [](auto& hero) { return hero.vip_add_exp.has_value(); });
    return told == hero_list.end() ? 0 : *told->vip_add_exp;
}

const StageRow& stageOf(Ledger& me, DungeonType mode, const std::string& id)
{
    const StageRow& stage = me.need(findStage(me.tables(), id));
    // The id alone decides the table, so the mode asked for must be compared too: ELITE with BR2_3
    // is refused.
    me.require(stage.mode() == mode);
    return stage;
}

void requireTries(Ledger& me, const StageRow& stage, int battles)
{
    me.require(isStageOpen(me, stage), "copy_notOpen");
    me.require(me.count("P") >= std::int64_t(battles) * rewardOf(me.tables(), stage).P_win, shortageText("P"));
    me.require(triesOf(me, stage).retain() >= battles, "copy_noTries");
}

void endBattle(Ledger& me, const StageRow& stage, const BattleServerResult& result)
{
    me.grant(dropsOf(result));
    me.note("stage_battle", stage.id);
    // A loss takes no more stamina than he has: with 3 left and a P_failure of 6 he pays 3.
    if (!result.won())
        return me.pay({{"P", std::min<std::int64_t>(me.count("P"), rewardOf(me.tables(), stage).P_failure)}});
    countWins(me, stage, 1);
    // A first win starts from 0 and creates the entry that boolClearStage looks for; a later one
    // can only raise the stars. A result without stars counts as 1.
    change(me.mine<Campaign>().dungeon, stage.mode(), stage.id,
           [&](int& stars) { stars = std::max(stars, result.star.value_or(1)); });
}

void sweepStage(Ledger& me, const RushDungeon& sweep, const std::vector<Items>& drops)
{
    const StageRow& stage = stageOf(me, sweep.type, sweep.index);
    me.require(getStageStar(me, stage.id) == perfectClear, "copy_tips9");
    me.pay({{RAID_ID, sweep.times}});
    countWins(me, stage, sweep.times);
    // Clients count a long sweep as ten battles, also in the modes where it is shorter.
    const bool isLong = sweep.times > 1 && sweep.times == rulesOf(me.tables(), sweep.type).sweeping_num;
    // If sweeping_num is 5, a sweep of 5 is noted as 10 here, while tries, stamina and RAID_ID are
    // counted as 5.
    me.note("stage_battle", stage.id, isLong ? 10 : sweep.times);
    for (const Items& found : drops)
        me.grant(dropsOf({.item_list = found}));
}

void hearOfSweep(Ledger& me, const RushDungeon& sweep, const Swept& told)
{
    // The told levels and experience are set last, so that they stand over whatever the replayed
    // sweep has changed.
    sweepStage(me, sweep, told.item_list);
    takeOverLearned(me, told);
}

void resetStage(Ledger& me, const OfStage& asked)
{
    const StageRow& stage = stageOf(me, asked.type, asked.index);
    me.require(today(me, stage).num > 0, "copy_nothingToReset");
    me.require(resetsOf(me, stage).retain() > 0, "copy_tips5");
    // The price depends on the resets so far, so it is paid before their count goes up.
    me.pay({{"D", resetPrice(me, stage)}});
    // The new pair is built from the old reset count before it replaces it: 5 wins and 1 reset
    // become 0 and 2.
    change(me.mine<Campaign>().dayoff, stage.mode(), stage.id, [](StageToday& counted) {
        counted = {0, counted.reset + 1};
    });
}

Items openStarBox(Ledger& me, const OpenStarBox& asked, const std::optional<Items>& told)
{
    const Chapter& chapter = me.need(me.table<Chapter>().find(asked.chapter));
    me.require(chapter.type == asked.type);
    const Items content = open(me, starBox(me, chapter, asked.star), told);
    change(me.mine<Campaign>().box, chapter.type, chapter.id,
           [&](auto& marks) { marks[std::to_string(asked.star)] = starBoxOpened; });
    return content;
}

Items openBossBox(Ledger& me, const OpenBossBox& asked, const std::optional<Items>& told)
{
    const StageRow& stage = me.need(findStage(me.tables(), asked.index));
    me.require(stage.hasBoss());
    const Items content = open(me, bossBox(me, stage), told);
    // This map has no level for the mode, as stage ids already differ by their letter, so change()
    // doesn't fit it.
    auto marks = me.mine<Campaign>().boss_reward.get();
    marks[stage.id] = bossBoxOpened;
    me.mine<Campaign>().boss_reward = std::move(marks);
    return content;
}

void endCampaignDay(Ledger& me)
{
    auto& counted = me.mine<Campaign>().dayoff;
    // An empty map gives back tries and resets alike, because today() reads a missing stage as
    // zeros.
    counted = std::remove_cvref_t<decltype(counted.get())>();
}

}
