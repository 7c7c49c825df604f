#pragma once

#include "battle/rules/battle_order.h"
#include "campaign/rules/stages.h"
#include "session/rules/claimable.h"

// How far a player has come in the campaign, and what takes him further.

namespace vq
{

inline constexpr auto RAID_ID = "BS1"; // one for each battle that is swept

struct StageToday {
    int num = 0;   // battles since the last reset
    int reset = 0; // bought resets

    bool operator==(const StageToday&) const = default;

    static void fields(auto& f)
    {
        f("num", &StageToday::num, within(0, 1'000'000));
        f("reset", &StageToday::reset, within(0, 1'000'000));
    }
};

// The three modes stand under their prefixes.
struct Campaign {
    static constexpr auto block = "dungeonView";
    static constexpr auto lasts = "dungeon";

    template <class T>
    using ByMode = Observable<std::map<std::string, std::map<std::string, T>>>;

    ByMode<int> dungeon; // stars by stage; one that stands here has been won
    ByMode<StageToday> dayoff;
    ByMode<std::map<std::string, int>> box;             // by chapter and stars: 1 when it was opened
    Observable<std::map<std::string, int>> boss_reward; // by stage: 2 when its box was opened
    std::int64_t day = 0;                               // of `dayoff`

    static void fields(auto& f)
    {
        f("dungeon", &Campaign::dungeon);
        f("dayoff", &Campaign::dayoff);
        f("box", &Campaign::box);
        f("boss_reward", &Campaign::boss_reward);
        f("day", &Campaign::day, serverOnly);
    }
};

// ---- Stages and chapters

// Both only look at what was won, so they read no table. For an id that no mode knows they say false and 0.
bool boolClearStage(Ledger& me, std::string_view stage);
int getStageStar(Ledger& me, std::string_view stage);

// Whether the stages before it have been won.
bool bolStageUnlock(Ledger& me, const StageRow& stage);
// The same with its chapter reached: he may fight there.
bool isStageOpen(Ledger& me, const StageRow& stage);

struct ChapterLock {
    bool is_open = false;
    bool lv_reached = false;
    std::optional<DungeonType> min_d_type; // the lowest mode in which a stage is still to be won

    bool reached() const { return is_open && lv_reached && !min_d_type; }
};
ChapterLock lockOf(Ledger& me, const Chapter& chapter);
// The chapters for which this was the last stage that had to be won. Some may still wait for the lord's level.
std::vector<const Chapter*> openedBy(Ledger& me, const StageRow& stage);

int starsOf(Ledger& me, const Chapter& chapter);
// The fewest stars among its stages; 0 until all have been won.
int gradeOf(Ledger& me, const Chapter& chapter);

// The last chapter in which he has won a stage, or the one after it, if all stages of the last are won and the next is
// reached.
const Chapter& getCurFightChapter(Ledger& me, DungeonType mode);
// The stage after the last that he has won, or the chapter's last stage. Null while that is locked.
const StageRow* getCurFightStage(Ledger& me, const Chapter& chapter);

// ---- A day's tries

struct Allowance {
    int cur = 0, total = 0;
    int retain() const { return total - cur; }
};
Allowance triesOf(Ledger& me, const StageRow& stage);
Allowance resetsOf(Ledger& me, const StageRow& stage);
int resetPrice(Ledger& me, const StageRow& stage);

// ---- Boxes

Claimable starBox(Ledger& me, const Chapter& chapter, int stars);
Claimable bossBox(Ledger& me, const StageRow& stage);

// ---- Requests

struct OfStage {
    DungeonType type = DungeonType::NOR;
    std::string index;

    static void fields(auto& f)
    {
        f("type", &OfStage::type, needed);
        f("index", &OfStage::index, needed);
    }
};

struct RushDungeon {
    std::string index;
    DungeonType type = DungeonType::NOR;
    int times = 1;

    static void fields(auto& f)
    {
        f("index", &RushDungeon::index, needed);
        f("type", &RushDungeon::type, needed);
        f("times", &RushDungeon::times, needed);
    }
};

struct OpenStarBox {
    DungeonType type = DungeonType::NOR;
    std::string chapter;
    int star = 0;

    static void fields(auto& f)
    {
        f("type", &OpenStarBox::type, needed);
        f("chapter", &OpenStarBox::chapter, needed);
        f("star", &OpenStarBox::star, needed);
    }
};

struct OpenBossBox {
    std::string index;
    static void fields(auto& f) { f("index", &OpenBossBox::index, needed); }
};

// Where lord and heroes stand after a battle or a sweep. Only the server knows what comes on top of a stage's
// experience, so the client takes this over.
struct Learned {
    std::optional<int> lord_lv;
    std::optional<std::int64_t> lord_exp;
    std::vector<HeroResult> hero_list;

    static void fields(auto& f)
    {
        f("lord_lv", &Learned::lord_lv, within(1, 999));
        f("lord_exp", &Learned::lord_exp, within(0, mostOfAnything));
        f("hero_list", &Learned::hero_list);
    }
};
void takeOverLearned(Ledger& me, const Learned& told);

struct Swept : Learned {
    std::vector<Items> item_list; // of each battle
    Value surpriseBox;            // that his heroes have found, if any

    // What each hero got of one battle beyond the stage's own experience.
    std::int64_t expOnTop() const;

    static void fields(auto& f)
    {
        Learned::fields(f);
        f("item_list", &Swept::item_list, within(0, mostOfAnything));
        f("surpriseBox", &Swept::surpriseBox);
    }
};

// ---- What they change

// Refuses an id that the mode doesn't know.
const StageRow& stageOf(Ledger& me, DungeonType mode, const std::string& id);
// Refuses unless the stage is open, and stamina and tries suffice for so many battles.
void requireTries(Ledger& me, const StageRow& stage, int battles);

// A lost battle costs less stamina, counts as no try and leaves the stars.
void endBattle(Ledger& me, const StageRow& stage, const BattleServerResult& result);
// `drops` has an entry for each battle.
void sweepStage(Ledger& me, const RushDungeon& sweep, const std::vector<Items>& drops);
void hearOfSweep(Ledger& me, const RushDungeon& sweep, const Swept& told);
void resetStage(Ledger& me, const OfStage& asked);
// The client hands in what the server says the box held.
Items openStarBox(Ledger& me, const OpenStarBox& asked, const std::optional<Items>& told = {});
Items openBossBox(Ledger& me, const OpenBossBox& asked, const std::optional<Items>& told = {});
void endCampaignDay(Ledger& me);

}
