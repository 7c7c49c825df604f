#pragma once

#include "activity/rules/steps.h"
#include "core/bindable_array.h"
#include "core/observable.h"
#include "session/rules/agreed.h"

// What the game gives for coming back and for topping up, and the targets that lead a new lord through his first
// levels.

namespace vq
{

// These stand in the basic information by themselves, without a block around them.
struct Gifts {
    static constexpr auto block = "gifts";
    static constexpr int taken = 2; // the state of a reward; how the others stand is worked out

    // For each of a new account's first days.
    struct Novice {
        Observable<int> login_days{0};
        BindableArray<int, int> state; // by day

        static void fields(auto& f)
        {
            f("login_days", &Novice::login_days);
            f("state", &Novice::state);
        }
    };

    // For the diamonds topped up in a week. Another one follows, with other rewards.
    struct Period {
        int activity_key = 0; // its number; 0 while none runs
        int svip = 0;         // the level at its beginning, which says what can be won
        Observable<std::int64_t> total_buy{0};
        std::int64_t last_time = 0;       // seconds left, as of the answer; less than 0 when it is over
        Observable<std::int64_t> ends{0}; // on the server's clock
        BindableArray<int, int> list;     // by the reward's place in the whole period

        void follow(std::int64_t now) { ends = activity_key > 0 && last_time >= 0 ? now + last_time : 0; }

        static void fields(auto& f)
        {
            f("activity_key", &Period::activity_key, apart);
            f("svip", &Period::svip);
            f("total_buy", &Period::total_buy);
            f("last_time", &Period::last_time, apart, within(-1, 1'000'000'000));
            f("ends", &Period::ends, clientOnly);
            f("list", &Period::list);
        }
    };

    Observable<int> login_days{0};
    BindableArray<int, int> login_days_fn; // by reward, from 1; none when nothing is left to take
    Novice noobView;
    Period week_accumulated;
    Observable<int> target_id{0};     // the last target that the server was told of
    std::int64_t day = -1, week = -1; // of the last visit, and the one in which the period runs

    static void fields(auto& f)
    {
        f("login_days", &Gifts::login_days);
        f("login_days_fn", &Gifts::login_days_fn);
        f("noobView", &Gifts::noobView);
        f("week_accumulated", &Gifts::week_accumulated);
        f("target_id", &Gifts::target_id);
        f("day", &Gifts::day, serverOnly);
        f("week", &Gifts::week, serverOnly);
    }
};

struct GiftIndex {
    int index = 0;
    static void fields(auto& f) { f("index", &GiftIndex::index, needed); }
};

// ---- The first top-up: a hero, wings and some goods, once

struct FirstTopUp {
    static constexpr auto table = "payment_first_giving";

    int giving_fashion = 0; // the wings' id without its thousands, which name the lord's figure
    int to_ss_num = 0;      // soul stones for whoever has the hero
    std::string hero;
    Items reward;

    static void fields(auto& f)
    {
        f("giving_fashion", &FirstTopUp::giving_fashion, needed);
        f("to_ss_num", &FirstTopUp::to_ss_num, needed);
        f("hero", &FirstTopUp::hero, needed);
        f("reward", &FirstTopUp::reward, needed);
    }
};
const FirstTopUp& firstTopUp(Ledger& me);
// The wings for the lord's own figure.
int firstWings(Ledger& me);

struct FirstTopUpTaken {
    bool to_soul = false; // the hero was there already, and comes as soul stones
    std::optional<std::int64_t> sword;

    static void fields(auto& f)
    {
        f("to_soul", &FirstTopUpTaken::to_soul);
        f("sword", &FirstTopUpTaken::sword);
    }
};
void takeFirstTopUp(Ledger& me, const NoParams&, const FirstTopUpTaken& told);

// ---- Days on which he has come

// A hero and some goods for so many days, or for whoever has such a VIP level.
struct TotalLogin {
    static constexpr auto table = "payment_login";

    int condition_day = 0, condition_vip = 0, condition_svip = 0;
    std::string giving_hero;
    int to_ss_num = 0;
    Items reward;

    static void fields(auto& f)
    {
        f("condition_day", &TotalLogin::condition_day, needed);
        f("condition_vip", &TotalLogin::condition_vip, needed);
        f("condition_svip", &TotalLogin::condition_svip, needed);
        f("giving_hero", &TotalLogin::giving_hero, needed);
        f("to_ss_num", &TotalLogin::to_ss_num, needed);
        f("reward", &TotalLogin::reward, needed);
    }
};
inline constexpr int totalLogins = 3;
const TotalLogin& totalLogin(Ledger& me, int index);
bool reachesTotalLogin(Ledger& me, int index);
bool isTotalLoginTaken(Ledger& me, int index);
bool canGetTotalLogin(Ledger& me, int index);
// How far along the bar so many days are: each reward is a quarter of it, and the last one fills it.
double totalLoginRate(Ledger& me, int days);

struct TotalLoginTaken {
    // The hero, or the soul stones of one who was there already.
    struct Who {
        std::string hero_idu, id;
        std::optional<std::int64_t> sword;
        std::string hero;
        int num = 0;

        static void fields(auto& f)
        {
            f("hero_idu", &Who::hero_idu, orZero);
            f("id", &Who::id, orZero);
            f("sword", &Who::sword);
            f("hero", &Who::hero, orZero);
            f("num", &Who::num);
        }
    };
    Items item_list;
    Who h_list;

    static void fields(auto& f)
    {
        f("item_list", &TotalLoginTaken::item_list, within(0, mostOfAnything));
        f("h_list", &TotalLoginTaken::h_list);
    }
};
// The goods that come beside the hero. A server may list his soul stones among them, too: those are left out here.
Items goodsBesideHero(Ledger& me, const TotalLoginTaken& got);
void takeTotalLogin(Ledger& me, const GiftIndex& of, const TotalLoginTaken& got);

struct NoviceDay {
    static constexpr auto table = "payment_login_novice";
    Items reward;
    static void fields(auto& f) { f("reward", &NoviceDay::reward, needed); }
};
std::vector<ActivityStep> noviceSteps(Ledger& me);
void takeNoviceDay(Ledger& me, const GiftIndex& of);

// ---- Diamonds topped up in a week

// By its period and its place there: "1_7".
struct PeriodReward {
    static constexpr auto table = "period_payment2";

    std::int64_t diamond_prcie = 0;
    int need_lord_lv = 1;
    int need_svip_lv_min = 0, need_svip_lv_max = 0;
    Items reward;

    static void fields(auto& f)
    {
        f("diamond_prcie", &PeriodReward::diamond_prcie, needed);
        f("need_lord_lv", &PeriodReward::need_lord_lv, needed);
        f("need_svip_lv_min", &PeriodReward::need_svip_lv_min, needed);
        f("need_svip_lv_max", &PeriodReward::need_svip_lv_max, needed);
        f("reward", &PeriodReward::reward, needed);
    }
};
int lastPeriod(Tables& tables);
std::vector<ActivityStep> periodSteps(Ledger& me);

struct PeriodRewardTaken {
    Items item_list;
    static void fields(auto& f) { f("item_list", &PeriodRewardTaken::item_list, within(0, mostOfAnything)); }
};
void takePeriodReward(Ledger& me, const GiftIndex& of, const PeriodRewardTaken& got);

// ---- Targets

struct GrowthTarget {
    static constexpr auto table = "target";

    enum class Act { none = 1, go, claim }; // the first two are passed without a reward

    Act action = Act::none;
    std::string name; // of its text and its picture
    int lord_lv = 1;
    std::string hero, task_id; // whom he has to have, and what he has to have done
    std::string pass_r;        // where its button leads
    Items reward;

    static void fields(auto& f)
    {
        f("action", &GrowthTarget::action, needed);
        f("name", &GrowthTarget::name, needed);
        f("lord_lv", &GrowthTarget::lord_lv, needed);
        f("hero", &GrowthTarget::hero);
        f("task_id", &GrowthTarget::task_id);
        f("pass_r", &GrowthTarget::pass_r);
        f("reward", &GrowthTarget::reward);
    }
};
// Null after the last.
const GrowthTarget* findTarget(Tables& tables, int id);
bool isTargetMet(Ledger& me, const GrowthTarget& target);

struct TargetId {
    int id = 0;
    static void fields(auto& f) { f("id", &TargetId::id, needed); }
};
// Passes all targets up to this one. Only the last of them may be one whose reward he has to claim.
void passTargets(Ledger& me, const TargetId& upTo);

}
