#pragma once

#include "bag/rules/requests.h"
#include "core/observable.h"
#include "session/rules/claimable.h"

// VIP is a level earned with points; its privileges hold while VIP time runs. SVIP is earned by buying diamonds.

namespace vq
{

// The privileges of a level.
struct VipEffects {
    double dead = 0;                    // the share of fallen soldiers that is saved
    int add_expedition_time = 0;        // more resets of the expedition a day
    double add_exp_speed = 0;           // of the building that makes experience
    int non_eq_intensify_cool_time = 0; // 1: the forge needs no rest
    int vip_draw = 0;                   // draws a day
    int free_time = 300;                // seconds that are left of a job when it can be finished for nothing
    double hero_exp = 0;
    int power_time = 0; // stamina potions a day
    int isres_challenge_buy_time = 0;
    int add_purchase_num = 0; // more resets of a stage
    int add_elite_purchase_num = 0;
    int non_skill_upgrade_cool_time = 0; // 1: heroes' skills need no rest
    int revenge_num = 0;
    int dungeon_num = 0; // resets of the challenge dungeon; holds without VIP time too
    int fairy_open = 0;

    static void fields(auto& f)
    {
        f("dead", &VipEffects::dead);
        f("add_expedition_time", &VipEffects::add_expedition_time);
        f("add_exp_speed", &VipEffects::add_exp_speed);
        f("non_eq_intensify_cool_time", &VipEffects::non_eq_intensify_cool_time);
        f("vip_draw", &VipEffects::vip_draw);
        f("free_time", &VipEffects::free_time);
        f("hero_exp", &VipEffects::hero_exp);
        f("power_time", &VipEffects::power_time);
        f("isres_challenge_buy_time", &VipEffects::isres_challenge_buy_time);
        f("add_purchase_num", &VipEffects::add_purchase_num);
        f("add_elite_purchase_num", &VipEffects::add_elite_purchase_num);
        f("non_skill_upgrade_cool_time", &VipEffects::non_skill_upgrade_cool_time);
        f("revenge_num", &VipEffects::revenge_num);
        f("dungeon_num", &VipEffects::dungeon_num);
        f("fairy_open", &VipEffects::fairy_open);
    }
};

// One privilege as players are told of it: its key, its place among all of them from 1, and how much of it there is.
struct Privilege {
    std::string key;
    int place = 0;
    double value = 0;
};
// Those that a level has.
std::vector<Privilege> privilegesOf(const VipEffects& effects);

// A level, from "0".
struct VipLevel {
    static constexpr auto table = "payment_vip_effect";

    int need_score = 0;
    int login_score = 0;                 // points for a day's first visit
    int continue_score = 0;              // and more for each day in a row before it
    Items item;                          // the gift for reaching it
    std::int64_t giving_time = 0;        // and the seconds of VIP time
    std::int64_t gift_duration_time = 0; // for which the gift can be claimed; 0 for ever
    VipEffects effect;

    static void fields(auto& f)
    {
        f("need_score", &VipLevel::need_score, needed);
        f("login_score", &VipLevel::login_score, needed);
        f("continue_score", &VipLevel::continue_score, needed);
        f("item", &VipLevel::item);
        f("giving_time", &VipLevel::giving_time);
        f("gift_duration_time", &VipLevel::gift_duration_time);
        f("effect", &VipLevel::effect, needed);
    }
};
int getMaxVipLv(Tables& tables);
// VIP points for a day's first visit, after so many days in a row with this one.
int loginPoints(Tables& tables, int level, int days);
// A level beyond the table is the highest.
const VipLevel& vipLevel(Tables& tables, int level);
// How far he has come on the way through all levels, from 0 to 1.
double vipProgress(Tables& tables, int level, int score);
// The lowest level with so many more resets of the expedition, and at least one.
std::optional<int> getNextExpeditionTimeLv(Tables& tables, int resets);

// A level of SVIP, from "1".
struct SvipLevel {
    static constexpr auto table = "payment_svip";

    // How it helps with forging sockets.
    struct Effect {
        int success_lv = 0; // forging up to this level never fails
        int Bottom_lv = 0;  // and no failure takes the sockets below this one

        static void fields(auto& f)
        {
            f("success_lv", &Effect::success_lv);
            f("Bottom_lv", &Effect::Bottom_lv);
        }
    };

    std::int64_t D_payment = 0; // diamonds bought in all
    std::int64_t vip_time = 0;  // given each day
    Effect effect;
    Items reward;

    static void fields(auto& f)
    {
        f("D_payment", &SvipLevel::D_payment, needed);
        f("vip_time", &SvipLevel::vip_time, needed);
        f("effect", &SvipLevel::effect, needed);
        f("reward", &SvipLevel::reward, needed);
    }
};
// An empty row for a level that has none.
const SvipLevel& getConfigBySvipLv(Tables& tables, int level);

enum class VipGiftState { NON, NOR, GOT }; // not to be had, waits, was claimed

// The gift for a VIP level.
struct VipGift {
    int fn = 0;                        // a VipGiftState
    std::optional<std::int64_t> until; // the last moment to claim it, if there is one

    VipGiftState state() const { return static_cast<VipGiftState>(fn); }

    static void fields(auto& f)
    {
        f("fn", &VipGift::fn);
        f("until", &VipGift::until);
    }
};

// What both sides keep beside level and points, which stand in the player's `user_info`. It never travels as it is.
struct Vip {
    static constexpr auto block = "vip";

    Observable<std::int64_t> until{0}; // the end of his VIP time, on the server's clock
    Observable<int> svip_lv{0};
    Observable<std::int64_t> diamond_charge{0}; // bought in all
    BindableArray<int, int> reward_state;       // of SVIP levels: 2 for those whose reward he has
    BindableArray<VipGift, int> gifts;          // by VIP level
    Observable<int> lotteryNum{0};              // draws that he has left today

    static void fields(auto& f)
    {
        f("until", &Vip::until);
        f("svip_lv", &Vip::svip_lv, within(0, 999));
        f("diamond_charge", &Vip::diamond_charge);
        f("reward_state", &Vip::reward_state);
        f("gifts", &Vip::gifts);
        f("lotteryNum", &Vip::lotteryNum);
    }
};

bool checkVipEnabled(Ledger& me);
// His level while VIP time runs, else 0.
int validVipLevel(Ledger& me);
// The privileges that he has now: without VIP time, those of level 0.
const VipEffects& vipEffects(Ledger& me);
// Those of his level, with or without time.
const VipEffects& getStaticEffects(Ledger& me);

// One item of VIP time or points.
struct UseVipItem {
    std::string item_id;
    std::optional<int> type; // 1 buys it on the spot

    static void fields(auto& f)
    {
        f("item_id", &UseVipItem::item_id, needed);
        f("type", &UseVipItem::type);
    }
};
// Takes the item, or its price.
const ItemKind& takeVipItem(Ledger& me, const UseVipItem& use, ItemType type);

struct VipTime {
    static constexpr auto block = "vipView";

    std::int64_t vip_time = 0; // seconds left

    static void fields(auto& f) { f("vip_time", &VipTime::vip_time, within(0, 1'000'000'000)); }
};

// How replies tell where he stands. The rest is as it was.
struct VipStanding {
    std::optional<int> vip_lv, vip_score;
    std::optional<std::int64_t> vip_time; // seconds left

    static void fields(auto& f)
    {
        f("vip_lv", &VipStanding::vip_lv);
        f("vip_score", &VipStanding::vip_score);
        f("vip_time", &VipStanding::vip_time);
    }
};
VipStanding vipStanding(Ledger& me);
void takeOverStanding(Ledger& me, const VipStanding& told);
void takeOverTime(Ledger& me, const VipTime& left);
template <ItemType type>
void useVipItem(Ledger& me, const UseVipItem& use, const VipStanding& told)
{
    takeVipItem(me, use, type);
    takeOverStanding(me, told);
}

struct SvipStanding {
    int svip_lv = 0;
    std::int64_t diamond_charge = 0;
    std::map<int, int> reward_state;

    static void fields(auto& f)
    {
        f("svip_lv", &SvipStanding::svip_lv, within(0, 999));
        f("diamond_charge", &SvipStanding::diamond_charge);
        f("reward_state", &SvipStanding::reward_state);
    }
};
void takeOverSvip(Ledger& me, const SvipStanding& told);

// Each level that the points reach brings its VIP time and opens its gift.
void addVipTime(Ledger& me, std::int64_t seconds);
void addVipScore(Ledger& me, int points);

// ---- Gifts and draws. What is in them the server says.

// By VIP or SVIP level.
struct OfLevel {
    int index = 0;
    static void fields(auto& f) { f("index", &OfLevel::index, needed); }
};
struct VipGiftContent {
    Items item_list;
    static void fields(auto& f) { f("item_list", &VipGiftContent::item_list, within(0, mostOfAnything)); }
};

// Whether the gift waits for him. To claim it, he needs VIP time besides.
bool isWaiting(const VipGift& gift, std::int64_t now);
bool bolCanGetVipGiftReward(const Vip& vip, std::int64_t now);
void takeVipGift(Ledger& me, const OfLevel& of, const VipGiftContent& its);

// Whether the reward of a level that he has reached wasn't taken yet. One that the server hasn't told of counts as not
// taken.
bool isSvipRewardWaiting(const Vip& vip, int level);
bool bolCanGetSvipReward(const Vip& vip);
void takeSvipReward(Ledger& me, const OfLevel& of, const Claimed& its);

struct VipGiftsTold {
    struct Gift {
        int fn = 0;
        std::optional<std::int64_t> last_time; // seconds left to claim it

        static void fields(auto& f)
        {
            f("fn", &Gift::fn, within(0, 2));
            f("last_time", &Gift::last_time, within(0, 1'000'000'000));
        }
    };
    std::map<int, Gift> list;
    int last_lotteryNum = 0;

    static void fields(auto& f)
    {
        f("list", &VipGiftsTold::list);
        f("last_lotteryNum", &VipGiftsTold::last_lotteryNum, within(0, 1'000'000));
    }
};
VipGiftsTold vipGiftsTold(Ledger& me);
void takeOverGifts(Ledger& me, const VipGiftsTold& told);

struct LotteryKind {
    int type = 0;
    static void fields(auto& f) { f("type", &LotteryKind::type); }
};
struct LotteryPrize {
    std::string item_id;
    std::int64_t item_num = 1;

    static void fields(auto& f)
    {
        f("item_id", &LotteryPrize::item_id, needed);
        f("item_num", &LotteryPrize::item_num, within(0, mostOfAnything));
    }
};
void takeLotteryPrize(Ledger& me, const LotteryKind& kind, const VipGiftContent& won);

}
