#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "session/rules/agreed.h"
#include "session/rules/claimable.h"

// A festival: for two weeks all is about one theme, then its rewards are given out, and the next theme begins. A theme
// is a row of this table, a banner and its texts.

namespace vq
{

// The `pack` of a festival's coins in the table of items. They don't lie in the bag, and are lost when the festival
// ends.
inline constexpr int festivePack = 98;

// ---- The table

struct ThemeStep {
    std::int64_t condition = 1;
    Items reward;

    static void fields(auto& f)
    {
        f("condition", &ThemeStep::condition, needed);
        f("reward", &ThemeStep::reward, needed);
    }
};

struct ThemeGood {
    Items sell_item, consume_item;
    int limit = 1; // purchases in the whole festival

    static void fields(auto& f)
    {
        f("sell_item", &ThemeGood::sell_item, needed);
        f("consume_item", &ThemeGood::consume_item, needed);
        f("limit", &ThemeGood::limit, needed);
    }
};

// Something that is sold for diamonds, as often as one likes, and always with a gift.
struct MountBox {
    Items item_receive, gift;
    int price = 0, original_price = 0;

    static void fields(auto& f)
    {
        f("item_receive", &MountBox::item_receive, needed);
        f("gift", &MountBox::gift, needed);
        f("price", &MountBox::price, needed);
        f("original_price", &MountBox::original_price, needed);
    }
};

// What the tasks of a festival can be about is numbered: see `measures` on the server, and `taskWays` for where they
// lead. All count from its beginning. `collection` is the common goal of the whole world.
inline constexpr int collection = 8, lastThemeKind = 13;

struct Theme {
    static constexpr auto table = "themeactivity";

    std::string coin;                           // only worth something in this festival
    int daily = 0;                              // coins that come with each daily task and each reward for staying
    std::map<int, std::vector<ThemeStep>> task; // by kind, the smallest condition first
    std::vector<Items> rank;                    // what the first places get
    Items like_reward;                          // for each lord that one admires
    int like_limit = 0;
    int consume = 1;            // coins for a turn of the wheel
    std::vector<Items> lottery; // one thing in each slot
    std::vector<ThemeGood> store, mount_store;
    std::vector<MountBox> mount_box_price;
    bool eggs = false;

    const std::vector<ThemeStep>& steps(int kind) const;

    static void fields(auto& f)
    {
        f("coin", &Theme::coin, needed);
        f("daily", &Theme::daily);
        f("task", &Theme::task, needed);
        f("rank", &Theme::rank);
        f("like_reward", &Theme::like_reward);
        f("like_limit", &Theme::like_limit);
        f("consume", &Theme::consume);
        f("lottery", &Theme::lottery);
        f("store", &Theme::store);
        f("mount_store", &Theme::mount_store);
        f("mount_box_price", &Theme::mount_box_price);
        f("eggs", &Theme::eggs);
    }
};

// What an egg can hold.
struct EggPrize {
    static constexpr auto table = "themeactivity_new_lottery";

    int type = 0;
    Items reward;
    int odds = 1; // compared with the others of its egg

    static void fields(auto& f)
    {
        f("type", &EggPrize::type, needed);
        f("reward", &EggPrize::reward, needed);
        f("odds", &EggPrize::odds);
    }
};

// ---- What both sides know of the festival that runs

// Running until `end_time`; until `reward_time` what was reached can still be claimed.
struct ThemeTimes {
    std::int64_t start_time = 0, end_time = 0, reward_time = 0;

    bool runs(std::int64_t now) const { return start_time <= now && now < end_time; }

    static void fields(auto& f)
    {
        f("start_time", &ThemeTimes::start_time);
        f("end_time", &ThemeTimes::end_time);
        f("reward_time", &ThemeTimes::reward_time);
    }
};
struct ThemePeriod : ThemeTimes {
    std::string theme_id;

    static void fields(auto& f)
    {
        ThemeTimes::fields(f);
        f("theme_id", &ThemePeriod::theme_id);
    }
};

struct ThemeProgress {
    static constexpr int claimed = 2;

    std::int64_t num = 0;
    std::map<int, int> got; // by step, from 1

    static void fields(auto& f)
    {
        f("num", &ThemeProgress::num, apart);
        f("got", &ThemeProgress::got);
    }
};

struct ThemeState {
    BindableArray<ThemeProgress, int> task; // by kind
    BindableArray<std::int64_t> coins;
    BindableArray<int, int> shop, shop2; // purchases by row, from 1

    static void fields(auto& f)
    {
        f("task", &ThemeState::task);
        f("coins", &ThemeState::coins, within(0, mostOfAnything));
        f("shop", &ThemeState::shop);
        f("shop2", &ThemeState::shop2);
    }
};

// Somebody has added to the common goal.
struct ThemeNews {
    Value key = 1; // which words tell of it
    std::string name;
    std::int64_t num = 0;

    static void fields(auto& f)
    {
        f("key", &ThemeNews::key);
        f("name", &ThemeNews::name);
        f("num", &ThemeNews::num);
    }
    bool operator==(const ThemeNews&) const = default;
};

struct ThemeRanking {
    struct Lord {
        std::string uid_w, name, g_name;
        int head = 0;
        std::int64_t num = 0;
        int like = 0;

        static void fields(auto& f)
        {
            f("uid_w", &Lord::uid_w), f("name", &Lord::name), f("g_name", &Lord::g_name);
            f("head", &Lord::head), f("num", &Lord::num), f("like", &Lord::like);
        }
        bool operator==(const Lord&) const = default;
    };

    std::vector<Lord> rank; // the best first
    int my_rank = 0;        // 0 for none
    std::int64_t num = 0;   // his own score
    int like_num = 0;       // lords whom he has admired
    int reward = 0;         // 2 once he has had that of his place

    static void fields(auto& f)
    {
        f("rank", &ThemeRanking::rank);
        f("my_rank", &ThemeRanking::my_rank);
        f("num", &ThemeRanking::num);
        f("like_num", &ThemeRanking::like_num);
        f("reward", &ThemeRanking::reward);
    }
    bool operator==(const ThemeRanking&) const = default;
};

// The ranking is open until `reward_time`. From then to `end_time` places are paid and lords admired.
struct ThemeRankTime {
    std::int64_t start_time = 0, reward_time = 0, end_time = 0;

    static void fields(auto& f)
    {
        f("start_time", &ThemeRankTime::start_time);
        f("reward_time", &ThemeRankTime::reward_time);
        f("end_time", &ThemeRankTime::end_time);
    }
};

struct ThemeActivity {
    static constexpr auto block = "theme";

    struct BoxSale {
        std::int64_t start = 0, end = 0;
        static void fields(auto& f) { f("start", &BoxSale::start), f("end", &BoxSale::end); }
    };

    std::string theme_id;
    Observable<ThemePeriod> time_arr;
    std::map<int, ThemeTimes> task_time_arr; // the kinds of tasks that there are
    ThemeState state;
    Observable<std::int64_t> sum{0}; // coins that the whole world has collected
    Observable<std::vector<ThemeNews>> log;
    ThemeRankTime rank_time;
    Observable<ThemeRanking> base_data;
    std::int64_t eggs_start = 0, eggs_end = 0, king_start = 0, king_end = 0;
    std::string king_s_1, king_s_2; // "12:00": when the king's gifts come
    BoxSale shop1;

    std::int64_t round = -1; // of all festivals, by the server's count

    // The common goal has times of its own; all other tasks have those of the festival.
    const ThemeTimes& timesOf(int kind) const;
    // The next moment at which something of it begins or ends; 0 when none is left.
    std::int64_t turnsAfter(std::int64_t now) const;

    static void fields(auto& f)
    {
        f("theme_id", &ThemeActivity::theme_id, apart);
        f("time_arr", &ThemeActivity::time_arr, apart);
        f("task_time_arr", &ThemeActivity::task_time_arr, apart);
        f("state", &ThemeActivity::state);
        f("sum", &ThemeActivity::sum, apart);
        f("log", &ThemeActivity::log, apart);
        f("rank_time", &ThemeActivity::rank_time, apart);
        f("base_data", &ThemeActivity::base_data, apart);
        f("eggs_start", &ThemeActivity::eggs_start, apart), f("eggs_end", &ThemeActivity::eggs_end, apart);
        f("king_start", &ThemeActivity::king_start, apart), f("king_end", &ThemeActivity::king_end, apart);
        f("king_s_1", &ThemeActivity::king_s_1, apart), f("king_s_2", &ThemeActivity::king_s_2, apart);
        f("shop1", &ThemeActivity::shop1, apart);
        f("round", &ThemeActivity::round, serverOnly);
    }
};

// ---- What is asked and answered

struct OfThemeStep {
    int type = 0, index = 1;

    static void fields(auto& f)
    {
        f("type", &OfThemeStep::type, needed);
        f("index", &OfThemeStep::index, needed);
    }
};

inline constexpr int mostBoxesAtOnce = 99;
enum class ThemeShopType { store = 1, mountBox, mountStore };
struct BuyInTheme {
    ThemeShopType type = ThemeShopType::store;
    int id = 1, num = 1;

    static void fields(auto& f)
    {
        f("type", &BuyInTheme::type, needed);
        f("id", &BuyInTheme::id, needed);
        f("num", &BuyInTheme::num, needed);
    }
};

enum class Egg { silver = 1, gold };
struct BreakEgg {
    Egg type = Egg::silver;
    static void fields(auto& f) { f("type", &BreakEgg::type, needed); }
};
struct InTheEgg {
    Items reward;
    static void fields(auto& f) { f("reward", &InTheEgg::reward, within(0, mostOfAnything)); }
};
struct EggLog {
    static constexpr auto block = "eggLog";

    struct Entry {
        Items reward;
        Egg type = Egg::silver;
        static void fields(auto& f) { f("reward", &Entry::reward), f("type", &Entry::type); }
    };
    std::vector<Entry> log; // the newest first

    static void fields(auto& f) { f("log", &EggLog::log); }
};

struct WheelStop : Claimed {
    int index = 1; // the slot, from 1

    static void fields(auto& f)
    {
        Claimed::fields(f);
        f("index", &WheelStop::index, needed);
    }
};

struct OfRanked {
    std::string uid_w;
    static void fields(auto& f) { f("uid_w", &OfRanked::uid_w, needed); }
};
struct Liked {
    int like_num = 0;
    static void fields(auto& f) { f("like_num", &Liked::like_num); }
};

// ---- What they change

// Null for a theme that this program doesn't know.
const Theme* themeOf(Ledger& me);

// The deed of finding some of a festival's coins, by coin.
inline constexpr auto foundCoins = "festival_coins";
// The coins that come with a daily task's reward or one for staying, as long as the festival runs.
Items coinsOfTheDay(Ledger& me);

Claimable themeStep(Ledger& me, const OfThemeStep& which);
void claimThemeStep(Ledger& me, const OfThemeStep& which, const Claimed& got);

// What a purchase gives, and what it takes.
Items themeGoods(Ledger& me, const BuyInTheme& order);
void buyInTheme(Ledger& me, const BuyInTheme& order, const Claimed& got);

inline constexpr int hammersForAnEgg = 5;
const char* hammerFor(Egg egg);
void breakThemeEgg(Ledger& me, const BreakEgg& egg, const InTheEgg& got);
void turnThemeWheel(Ledger& me, const NoParams&, const WheelStop& stop);

inline constexpr int rankedPlaces = 20;
// What waits for the player's place; nothing before the ranking is closed.
Claimable themePlace(Ledger& me);
void takeThemePlace(Ledger& me);
void likeInTheme(Ledger& me, const OfRanked& whom);

// The king's gifts of the festival: those that stand now, or the next ones.
struct NextGift {
    bool isHere = false;
    std::int64_t until = 0; // 0 when none will come any more
};
NextGift nextKingGift(const ThemeActivity& festival, std::int64_t now);

}
