#pragma once

#include "battle/rules/battle_order.h"
#include "lord/rules/player_picture.h"
#include "session/rules/agreed.h"
#include "shop/rules/shop.h"
#include "walking/rules/messages.h"

// The arenas: ladders on which lords take each other's places. One is for the lords of a world, the other for those of
// all worlds. Each has an ArenaKind, which says how they differ.

namespace vq
{

struct ArenaKind; // rules/actions.h

// ---- Tables

struct ArenaRules {
    static constexpr auto table = "arena_challenge"; // by the arena's feature

    int free_time = 0, buy_limit_num = 0; // tries a day, and how many more are for sale
    int cool_time = 0;                    // seconds of rest after a defeat
    int refresh_cool_time = 0;            // until there are other opponents
    int limit_rank = 0;                   // the last place
    std::string coin;                     // what battles pay
    int score_win = 0, score_failure = 0; // so many
    int admired_num = 0;                  // a day
    Items admired_reward;                 // for who admires
    int opponents = 0;                    // at a time
    int settles = 0;                      // the hour of the day

    static void fields(auto& f)
    {
        f("free_time", &ArenaRules::free_time, needed);
        f("buy_limit_num", &ArenaRules::buy_limit_num, needed);
        f("cool_time", &ArenaRules::cool_time, needed);
        f("refresh_cool_time", &ArenaRules::refresh_cool_time);
        f("limit_rank", &ArenaRules::limit_rank, needed);
        f("coin", &ArenaRules::coin, needed);
        f("score_win", &ArenaRules::score_win, needed);
        f("score_failure", &ArenaRules::score_failure, needed);
        f("admired_num", &ArenaRules::admired_num, needed);
        f("admired_reward", &ArenaRules::admired_reward, needed);
        f("opponents", &ArenaRules::opponents, needed);
        f("settles", &ArenaRules::settles, needed);
    }
};
const ArenaRules& arenaRules(Tables& tables, const ArenaKind& arena);

// Diamonds for one more try, when so many were bought today.
struct ArenaTryPrice {
    static constexpr auto table = "arena_buy";

    int min = 0, max = 0; // the purchases that cost this
    int price = 0;

    static void fields(auto& f)
    {
        f("min", &ArenaTryPrice::min, needed);
        f("max", &ArenaTryPrice::max, needed);
        f("price", &ArenaTryPrice::price, needed);
    }
};
int getPriceByNum(Tables& tables, int bought);
void payForTry(Ledger& me, int bought);

// The stretches of a ladder: the computer's fighters go by them, and so does how far away an opponent may stand.
struct ArenaSection {
    static constexpr auto table = "arena_refresh_rule";

    int lower_ranking = 1, higher_ranking = 1;
    int lower_section = 1, higher_section = 1; // places up and down

    static void fields(auto& f)
    {
        f("lower_ranking", &ArenaSection::lower_ranking, needed);
        f("higher_ranking", &ArenaSection::higher_ranking, needed);
        f("lower_section", &ArenaSection::lower_section, needed);
        f("higher_section", &ArenaSection::higher_section, needed);
    }
};
// The number of the stretch, from 1; the last one without a place, and 0 for a place in none.
int getSectionByRank(Tables& tables, std::optional<int> rank);
// The key of the name under which the computer fights from a place.
std::string arenaNpcName(Tables& tables, std::optional<int> rank);

// What the places from one to another are paid at each settlement.
struct ArenaReward {
    int start_rank = 1, end_rank = 1;
    Items reward, res; // coins and the like, and resources

    bool holds(int rank) const { return rank >= start_rank && rank <= end_rank; }
    Items all() const;

    static void fields(auto& f)
    {
        f("start_rank", &ArenaReward::start_rank, needed);
        f("end_rank", &ArenaReward::end_rank, needed);
        f("reward", &ArenaReward::reward, needed);
        f("res", &ArenaReward::res);
    }
};
const Table<ArenaReward>& arenaRewards(Tables& tables, const ArenaKind& arena);

// ---- Who stands there

// A server says only what the arena shows of him.
struct ArenaFighter {
    std::string uid, name;
    int rank = 0; // 0: he has no place yet
    std::int64_t sword = 0;
    std::optional<std::string> npc_id; // the computer's
    std::optional<int> fashion_id, wing_id, weapon_id;
    std::optional<std::string> mounts_id;
    std::optional<int> lv, head;
    std::optional<std::string> img;

    AvatarLook look() const;
    PlayerPicture picture() const { return {.img = img.value_or(""), .head = head.value_or(0)}; }

    static void fields(auto& f)
    {
        f("uid", &ArenaFighter::uid);
        f("name", &ArenaFighter::name);
        f("rank", &ArenaFighter::rank, within(0, 1'000'000));
        f("sword", &ArenaFighter::sword);
        f("npc_id", &ArenaFighter::npc_id, orZero);
        f("fashion_id", &ArenaFighter::fashion_id);
        f("wing_id", &ArenaFighter::wing_id);
        f("weapon_id", &ArenaFighter::weapon_id);
        f("mounts_id", &ArenaFighter::mounts_id, orZero);
        f("lv", &ArenaFighter::lv);
        f("head", &ArenaFighter::head);
        f("img", &ArenaFighter::img, orZero);
    }
};

struct ArenaSelf : ArenaFighter {
    int attack_num = 0, buy_num = 0; // tries left, and bought today
    std::optional<std::int64_t> scores, scores2;

    static void fields(auto& f)
    {
        ArenaFighter::fields(f);
        f("attack_num", &ArenaSelf::attack_num, within(0, 1'000'000));
        f("buy_num", &ArenaSelf::buy_num, within(0, 1'000'000));
        f("scores", &ArenaSelf::scores);
        f("scores2", &ArenaSelf::scores2);
    }
};

using ArenaFighters = std::map<int, ArenaFighter>; // by place

// Where the player stands, and whom he can meet. All times are seconds that are left.
struct ArenaInfo {
    std::optional<ArenaSelf> my_info;
    std::optional<ArenaFighters> list_rank, pk_list; // the opponents at home, and across servers
    std::optional<std::vector<ArenaFighter>> top3;
    std::optional<std::int64_t> rank_time, pk_time, refresh_time; // to the settlement, of rest, to other opponents
    Value close_time;                                             // there while the arena is closed
    int can_buy = 0;
    int need_diamond = 0;

    const ArenaFighters& opponents() const;

    static void fields(auto& f)
    {
        f("my_info", &ArenaInfo::my_info);
        f("list_rank", &ArenaInfo::list_rank);
        f("pk_list", &ArenaInfo::pk_list);
        f("top3", &ArenaInfo::top3);
        f("rank_time", &ArenaInfo::rank_time, within(0, 366 * 86400));
        f("pk_time", &ArenaInfo::pk_time, within(0, 366 * 86400));
        f("refresh_time", &ArenaInfo::refresh_time, within(0, 366 * 86400));
        f("close_time", &ArenaInfo::close_time, orZero);
        f("can_buy", &ArenaInfo::can_buy);
        f("need_diamond", &ArenaInfo::need_diamond);
    }
};

// Only who has this place or a better one can attack the first three.
inline constexpr int podiumOpensAt = 20;
inline bool opensPodium(int rank)
{
    return rank > 0 && rank <= podiumOpensAt;
}

// The opponents as they stand to the left and the right of the player's view, three on each side. Worse places go left
// and better ones right; what one side has too many the other takes.
std::array<std::vector<const ArenaFighter*>, 2> arenaGroups(const ArenaFighters& opponents, int ownRank);

// ---- Requests

struct OtherOpponents {
    ArenaFighters list_rank;
    std::int64_t refresh_time = 0;

    static void fields(auto& f)
    {
        f("list_rank", &OtherOpponents::list_rank);
        f("refresh_time", &OtherOpponents::refresh_time, within(0, 366 * 86400));
    }
};

struct ArenaTries {
    int attack_num = 0, need_diamond = 0, can_buy = 0;

    static void fields(auto& f)
    {
        f("attack_num", &ArenaTries::attack_num, within(0, 1'000'000));
        f("need_diamond", &ArenaTries::need_diamond);
        f("can_buy", &ArenaTries::can_buy);
    }
};

struct OfArenaPlace {
    int rank = 0;
    static void fields(auto& f) { f("rank", &OfArenaPlace::rank, needed); }
};
struct Admired {
    Items item_list;
    int rank = 0;
    int rank_admired = 0; // by how many by now

    static void fields(auto& f)
    {
        f("item_list", &Admired::item_list, within(0, mostOfAnything));
        f("rank", &Admired::rank);
        f("rank_admired", &Admired::rank_admired);
    }
};

struct ArenaRankPage {
    std::optional<int> page;
    static void fields(auto& f) { f("page", &ArenaRankPage::page); }
};
struct ArenaRanked : PlayerPicture {
    std::string uid, name;
    int rank = 0, lv = 1;
    std::int64_t sword = 0;
    std::optional<int> gain_admired; // of the first three

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("uid", &ArenaRanked::uid);
        f("name", &ArenaRanked::name);
        f("rank", &ArenaRanked::rank);
        f("lv", &ArenaRanked::lv);
        f("sword", &ArenaRanked::sword);
        f("gain_admired", &ArenaRanked::gain_admired);
    }
};
struct ArenaRanking {
    std::map<int, ArenaRanked> rank;
    int page = 1, total_page = 1;
    int myRank = 0;

    static void fields(auto& f)
    {
        f("rank", &ArenaRanking::rank);
        f("page", &ArenaRanking::page);
        f("total_page", &ArenaRanking::total_page);
        f("myRank", &ArenaRanking::myRank);
    }
};

// ---- Battles to read of

struct ArenaSide {
    std::string uid, name;
    std::optional<int> rank;
    std::optional<std::string> npc_id;

    static void fields(auto& f)
    {
        f("uid", &ArenaSide::uid);
        f("name", &ArenaSide::name);
        f("rank", &ArenaSide::rank);
        f("npc_id", &ArenaSide::npc_id, orZero);
    }
};

struct ArenaBattle {
    static constexpr int placesStay = 1, placesChange = 2;

    std::int64_t time = 0;
    std::string pk_key; // under which it can be watched
    int win = 0;        // the camp: that of the attacker is 1
    int rank_change = 0;
    ArenaSide offensive, defensive; // the attacker with the place that he has afterwards

    static void fields(auto& f)
    {
        f("time", &ArenaBattle::time);
        f("pk_key", &ArenaBattle::pk_key);
        f("win", &ArenaBattle::win);
        f("rank_change", &ArenaBattle::rank_change);
        f("offensive", &ArenaBattle::offensive);
        f("defensive", &ArenaBattle::defensive);
    }
};
struct ArenaLog {
    std::vector<ArenaBattle> arenaLog, top3_log, new10_log; // the player's own, those of the first three, the latest

    static void fields(auto& f)
    {
        f("arenaLog", &ArenaLog::arenaLog);
        f("top3_log", &ArenaLog::top3_log);
        f("new10_log", &ArenaLog::new10_log);
    }
};

// ---- What follows for the player

// His place in his own world's arena; 0 for none. Its shop, tasks and prestige ask for it.
struct ArenaPlace {
    static constexpr auto block = "arenaPlace";

    Observable<int> rank{0};
    static void fields(auto& f) { f("rank", &ArenaPlace::rank); }
};

// What an arena tells of him: his place, and the points that its shops take.
void hearOfArena(Ledger& me, const ArenaKind& arena, const ArenaInfo& told);

// He has fought: what he gets for it, and the count of his battles.
void settleArenaBattle(Ledger& me, const ArenaKind& arena, const BattleServerResult& result);
// So many diamonds end the rest at once.
std::int64_t arenaRestPrice(Ledger& me, std::int64_t seconds);
void endRest(Ledger& me, std::int64_t restsUntil);

// A new day has begun: he may admire somebody again.
void beginArenaDay(Ledger& me, const ArenaKind& arena);
bool canAdmire(Ledger& me, const ArenaKind& arena);
void admire(Ledger& me, const ArenaKind& arena, const Admired& admired);

// ---- Shops

inline constexpr ShopWire heroArenaShop{.shop = "ARENASTORE",
                                        .view = "AttackArenaAction.arenaStore",
                                        .buy = "AttackArenaAction.buyItem",
                                        .coinsLeft = "scores",
                                        .tellsGoods = true,
                                        .byItem = true,
                                        .page = 1};
// Its best goods are for those who stand high.
std::optional<ShopNeed> lackingPlace(Ledger& me, const ShopGood& good);
inline constexpr ShopWire hallowArenaShop{.shop = "HALLOWSTORE",
                                          .view = heroArenaShop.view,
                                          .buy = heroArenaShop.buy,
                                          .coinsLeft = "scores2",
                                          .tellsGoods = true,
                                          .byItem = true,
                                          .page = 2,
                                          .need = lackingPlace};
inline constexpr ShopWire itemCrossArenaShop{.shop = "CROSS_ARENASRORE",
                                             .view = "ArenaAction.store",
                                             .buy = "ArenaAction.buyItem",
                                             .coinsLeft = "scores",
                                             .tellsGoods = true,
                                             .byItem = true,
                                             .page = 1};

}
