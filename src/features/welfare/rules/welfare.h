#pragma once

#include "activity/rules/steps.h"
#include "core/bindable_array.h"
#include "core/observable.h"

// What the realm gives to those who come back: rewards for the time that they stay, for each day, for the lord's level,
// and the daily share of a month card.

namespace vq
{

// How the reply says that a reward stands. For a level's reward, 2 also means that it was taken.
namespace WelfareCode
{
inline constexpr int locked = 0, ready = 1, next = 2, taken = 3;
}

// Rewards of which each opens some time after the one before was taken.
template <class Reward>
struct InTurn {
    int id = 0;                        // the last one taken
    std::int64_t next_time = 0;        // seconds until the next one opens, as of the answer
    Observable<std::int64_t> opens{0}; // when that is, on the server's clock; 0 while nothing counts
    int doubled = 0;
    BindableArray<Reward, int> list;

    void follow(std::int64_t now);
    // Opens the next reward, whose time has come.
    void open();
    void take(int index, std::int64_t untilNext, std::int64_t now);

    static void fields(auto& f)
    {
        f("id", &InTurn::id);
        f("next_time", &InTurn::next_time, apart, within(0, 1'000'000'000));
        f("opens", &InTurn::opens, clientOnly);
        f("double", &InTurn::doubled);
        f("list", &InTurn::list);
    }
};

struct OnlineReward {
    int get = WelfareCode::locked;
    std::string item_id;
    std::int64_t item_num = 1;
    std::int64_t time = 0; // seconds online that it takes

    static void fields(auto& f)
    {
        f("get", &OnlineReward::get);
        f("item_id", &OnlineReward::item_id, needed);
        f("item_num", &OnlineReward::item_num, apart, within(0, mostOfAnything)); // grows with the lord
        f("time", &OnlineReward::time, within(0, 1'000'000'000));
    }
};

// For a day in a row of seven, or for a level.
struct WelfareReward {
    int get = WelfareCode::locked;
    int condition = 1;
    Items reward;

    static void fields(auto& f)
    {
        f("get", &WelfareReward::get);
        f("condition", &WelfareReward::condition);
        f("reward", &WelfareReward::reward, apart, within(0, mostOfAnything)); // gold grows with the lord
    }
};

enum class CardKind { normal = 1, vip };

// A month card: diamonds at once, and a share of things on each day for which it runs.
struct MonthCard {
    // What is sold.
    struct Offer {
        std::string Android_id; // by which stores name it
        double price = 0;
        int diamond = 0, usual_giving_diamond = 0; // given at once
        std::int64_t duration_time = 0;            // seconds
        Items item;                                // given each day
        std::int64_t D_daily = 0;                  // the diamonds among them

        int days() const { return static_cast<int>((duration_time + 43'200) / 86'400); }

        static void fields(auto& f)
        {
            f("Android_id", &Offer::Android_id);
            f("price", &Offer::price);
            f("diamond", &Offer::diamond);
            f("usual_giving_diamond", &Offer::usual_giving_diamond);
            f("duration_time", &Offer::duration_time, within(0, 1'000'000'000));
            f("item", &Offer::item, within(0, mostOfAnything));
            f("D_daily", &Offer::D_daily);
        }
    };

    Observable<int> can_buy{0};                       // 1 before the first one, and shortly before it ends
    Observable<int> is_get{0};                        // 1 once today's share was taken
    Observable<std::optional<std::int64_t>> end_time; // none before he has one
    std::int64_t next_time = 0;                       // anything but 0 once today's share was taken
    Offer list;

    bool runs(std::int64_t now) const { return end_time->value_or(0) > now; }
    bool waits(std::int64_t now) const { return runs(now) && is_get == 0 && next_time == 0; }

    static void fields(auto& f)
    {
        f("can_buy", &MonthCard::can_buy);
        f("is_get", &MonthCard::is_get);
        f("end_time", &MonthCard::end_time);
        f("next_time", &MonthCard::next_time, apart);
        f("list", &MonthCard::list);
    }
};

struct MonthCardTold {
    MonthCard month_card;
    static void fields(auto& f) { f("month_card", &MonthCardTold::month_card); }
};

struct Welfare {
    static constexpr auto block = "accumulateReward";

    struct Growth {
        BindableArray<WelfareReward, int> list; // by lord level
        static void fields(auto& f) { f("list", &Growth::list); }
    };

    InTurn<OnlineReward> online_reward;
    InTurn<WelfareReward> seven_day;
    Growth lgu_award;
    MonthCard month_card, month_card2; // the normal one and the one for VIPs

    const MonthCard& card(CardKind kind) const { return kind == CardKind::normal ? month_card : month_card2; }
    MonthCard& card(CardKind kind) { return kind == CardKind::normal ? month_card : month_card2; }

    static void fields(auto& f)
    {
        f("online_reward", &Welfare::online_reward);
        f("seven_day", &Welfare::seven_day);
        f("lgu_award", &Welfare::lgu_award);
        f("month_card", &Welfare::month_card);
        f("month_card2", &Welfare::month_card2);
    }
};

std::vector<ActivityStep> onlineSteps(const Welfare& all);
std::vector<ActivityStep> dailySteps(const Welfare& all);
std::vector<ActivityStep> growthSteps(const Welfare& all);

// ---- Claims

enum class WelfareKind { online = 1, day, growth, card, vipCard };

struct WelfareOrder {
    WelfareKind type = WelfareKind::online;
    std::optional<int> index; // the online reward, the day or the level

    static void fields(auto& f)
    {
        f("type", &WelfareOrder::type, needed);
        f("index", &WelfareOrder::index);
    }
};
struct WelfareTaken {
    Items item_list;
    std::int64_t next_time = 0;
    std::optional<int> id; // which one that was

    static void fields(auto& f)
    {
        f("item_list", &WelfareTaken::item_list, within(0, mostOfAnything));
        f("next_time", &WelfareTaken::next_time, within(0, 1'000'000'000));
        f("id", &WelfareTaken::id, unread);
    }
};
// What a claim changes in the client's records.
void takeWelfare(Ledger& me, const WelfareOrder& order, const WelfareTaken& got);
// He has reached a level: its reward opens, and those below it.
void openGrowth(Ledger& me, int level);

}
