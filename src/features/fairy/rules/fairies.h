#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "session/rules/ledger.h"

#include <optional>

// Fairies: five callers bring them for lotus blossoms, they wait to be collected, live in a warehouse, learn from each
// other, and help a hero who has room for them.

namespace vq
{

inline constexpr const char *lotusBlossom = "FA", *fairyDust = "FAIRY12";
inline constexpr const char *sleepyFairy = "FAIRY10",   // goes back to the pond, and pays for it
    *fairyLetter = "FAIRY11";                           // others learn from it, and that is all it is good for
inline constexpr int fairyCallers = 5, kingsCaller = 4; // in whose place the Fairy King calls
inline constexpr int mostWaitingFairies = 15;
inline constexpr int fairyCells = 40; // of the warehouse
inline constexpr int fairySlots = 8;  // of a hero

// What an id such as "FAIRY3_4" says.
struct FairyGrade {
    std::string kind;
    int quality = 0; // 2 to 5; 0 for what no hero wears

    static FairyGrade of(const std::string& id);
};

struct Fairy {
    std::string id;
    std::string idu; // her own key
    int lv = 1;
    std::int64_t exp = 0; // all of it, since level 1
    bool locked = false;

    static void fields(auto& f)
    {
        f("id", &Fairy::id, needed);
        f("idu", &Fairy::idu);
        f("lv", &Fairy::lv, within(0, 999));
        f("exp", &Fairy::exp, within(0, mostOfAnything));
        f("locked", &Fairy::locked);
    }
};
// The order in the warehouse: letters first, then the better ones.
bool livesBefore(const Fairy& a, const Fairy& b);

// All of the player's fairies but those whom his heroes wear.
struct Fairies {
    static constexpr auto block = "fairies";

    BindableArray<Fairy> FairyView;                     // waiting to be collected, by key
    BindableArray<Fairy> FairyStore;                    // in the warehouse
    Observable<std::map<std::string, int>> FairySummon; // by caller, "1" to "5": 1 while he is awake
    Observable<int> FairyStoreMax{0};                   // open cells
    Observable<int> FairyKing{0};                       // 1 while the Fairy King is invited
    std::int64_t born = 0;                              // how many keys fairies have been given so far

    static void fields(auto& f)
    {
        f("FairyView", &Fairies::FairyView);
        f("FairyStore", &Fairies::FairyStore);
        f("FairySummon", &Fairies::FairySummon);
        f("FairyStoreMax", &Fairies::FairyStoreMax, within(0, fairyCells));
        f("FairyKing", &Fairies::FairyKing);
        f("born", &Fairies::born, serverOnly);
    }

    bool mayWait() const { return std::ssize(FairyView) < mostWaitingFairies; }
    bool hasRoom() const { return std::ssize(FairyStore) < FairyStoreMax.get(); }
    bool isAwake(int caller) const;
};

// ---- Calling

// One outcome of a call.
struct FairyDraw {
    Items item;
    int fairy_lv = 1;
    int odds = 0;
    double next_odds = 0; // that the next caller wakes
    Items consume;

    static void fields(auto& f)
    {
        f("item", &FairyDraw::item, needed);
        f("fairy_lv", &FairyDraw::fairy_lv);
        f("odds", &FairyDraw::odds, needed);
        f("next_odds", &FairyDraw::next_odds);
        f("consume", &FairyDraw::consume);
    }
};
using FairyDraws = std::vector<FairyDraw>;

const FairyDraws& callerDraws(Tables& tables, int caller);
FairyDraws kingsDraws(Tables& tables);
const Items& priceOfCall(Tables& tables, int caller);

// What the Fairy King costs, and what he leaves behind.
struct KingsCall {
    static constexpr auto table = "fairy_king_summon_reward";

    int king_summon_diamond = 0;
    Items king_summon_reward;

    static void fields(auto& f)
    {
        f("king_summon_diamond", &KingsCall::king_summon_diamond, needed);
        f("king_summon_reward", &KingsCall::king_summon_reward);
    }
};
const KingsCall& kingsCall(Tables& tables);

// What a sleepy one leaves when she is collected.
const Items& farewellOf(Tables& tables, const std::string& id);

// ---- The warehouse

int firstFairyCells(Tables& tables);
// Diamonds for all cells up to this one.
int priceOfCells(Tables& tables, int open, int upTo);

// ---- Learning

int topFairyLevel(Tables& tables, int quality); // 0 for those who don't learn
// The experience with which a level begins.
std::int64_t fairyExpAt(Tables& tables, int quality, int level);
bool canLearn(Tables& tables, const Fairy& fairy);
// Her, with the experience of those she learned from. What is beyond the highest level is lost.
Fairy taught(Tables& tables, Fairy pupil, const std::vector<Fairy>& teachers);

// Who learns from whom when the player leaves it to the house: the best who can, from all others that aren't locked,
// the weakest first, until she has learned everything.
struct FairyLesson {
    Fairy pupil;
    std::vector<Fairy> teachers;
};
std::optional<FairyLesson> lessonForAll(Tables& tables, const BindableArray<Fairy>& store);

// ---- Heroes

// The hero's level that opens a slot, 1 to 8.
int fairySlotOpensAt(Tables& tables, int slot);

// ---- The exchange

struct FairyOffer {
    static constexpr auto table = "fairystore_item";

    std::string consume_type;
    int consume_num = 0;
    int fairy_lv = 1;
    int num = 1;

    static void fields(auto& f)
    {
        f("consume_type", &FairyOffer::consume_type, needed);
        f("consume_num", &FairyOffer::consume_num, needed);
        f("fairy_lv", &FairyOffer::fairy_lv);
        f("num", &FairyOffer::num);
    }
};

// ---- What is asked and answered

struct CallFairy {
    enum Type : int { automatic = 1, one, king };

    Type type = one;
    std::optional<int> summon_index; // the caller

    static void fields(auto& f)
    {
        f("type", &CallFairy::type, needed);
        f("summon_index", &CallFairy::summon_index);
    }
};

struct OfFairy {
    std::string idu;
    static void fields(auto& f) { f("idu", &OfFairy::idu, needed); }
};

struct OpenCells {
    int num = 0; // the last of them
    static void fields(auto& f) { f("num", &OpenCells::num, needed); }
};

struct CombineFairies {
    enum Type : int { pair = 1, all };

    Type type = all;
    std::optional<std::string> eat, food; // who learns, and from whom

    static void fields(auto& f)
    {
        f("type", &CombineFairies::type, needed);
        f("eat", &CombineFairies::eat);
        f("food", &CombineFairies::food);
    }
};

struct FairyOfHero {
    std::string hero_idu;
    int pos = 0;
    std::string fairy_idu;

    static void fields(auto& f)
    {
        f("hero_idu", &FairyOfHero::hero_idu, needed);
        f("pos", &FairyOfHero::pos, needed);
        f("fairy_idu", &FairyOfHero::fairy_idu, needed);
    }
};

struct MoveFairy {
    std::string hero_idu;
    int pos1 = 0, pos2 = 0;

    static void fields(auto& f)
    {
        f("hero_idu", &MoveFairy::hero_idu, needed);
        f("pos1", &MoveFairy::pos1, needed);
        f("pos2", &MoveFairy::pos2, needed);
    }
};

struct ExchangeFairy {
    std::string fairy_id;
    int num = 1;

    static void fields(auto& f)
    {
        f("fairy_id", &ExchangeFairy::fairy_id, needed);
        f("num", &ExchangeFairy::num);
    }
};

// What an answer tells of the fairies: whole parts of the record, each taking the place of the old one.
struct FairyNews {
    std::optional<std::map<std::string, Fairy>> FairyView, FairyStore;
    std::optional<std::map<std::string, int>> FairySummon;
    std::optional<int> FairyStoreMax, FairyKing;
    std::optional<std::int64_t> FairyPiece;       // fairy dust
    std::optional<std::int64_t> FAnum;            // lotus blossoms
    std::optional<std::int64_t> demon, sold_gold; // sleepy ones who left at once, and what they paid
    std::optional<std::int64_t> sword;            // the hero's combat power

    static void fields(auto& f)
    {
        f("FairyView", &FairyNews::FairyView);
        f("FairyStore", &FairyNews::FairyStore);
        f("FairySummon", &FairyNews::FairySummon);
        f("FairyStoreMax", &FairyNews::FairyStoreMax);
        f("FairyKing", &FairyNews::FairyKing);
        f("FairyPiece", &FairyNews::FairyPiece);
        f("FAnum", &FairyNews::FAnum);
        f("demon", &FairyNews::demon);
        f("sold_gold", &FairyNews::sold_gold);
        f("sword", &FairyNews::sword);
    }
};
void hearOfFairies(Ledger& me, const FairyNews& news);

// ---- What both sides work out

// Opens all cells up to one, for diamonds.
void openFairyCells(Ledger& me, const OpenCells& order);
void lockFairy(Ledger& me, const OfFairy& order);
void unlockFairy(Ledger& me, const OfFairy& order);
// Of those who have just been collected, the sleepy ones pay.
void sayFarewell(Ledger& me, const std::vector<Fairy>& collected);
// Takes a fairy to a hero. Gives back whom she replaces.
std::optional<Fairy> wearFairy(Ledger& me, const FairyOfHero& order, const Fairy& fairy);
std::optional<Fairy> takeOffFairy(Ledger& me, const FairyOfHero& order);
void moveFairy(Ledger& me, const MoveFairy& order);

}
