#pragma once

#include "core/observable.h"
#include "hub/rules/people.h"
#include "session/rules/ledger.h"

// The king's gifts: boxes that stand in the hub twice a day. The more lords wait at one, the more each of them gets.

namespace vq
{

// A kind of box, under its type.
struct GiftKind {
    static constexpr auto table = "camelot_gift";

    int limit = 1;               // so many lords fill it
    int open_time = 0;           // seconds from the first one until it opens anyway
    std::map<int, Items> reward; // what comes on top from so many lords on

    static void fields(auto& f)
    {
        f("limit", &GiftKind::limit, needed), f("open_time", &GiftKind::open_time), f("reward", &GiftKind::reward);
    }
};
inline constexpr int opensAtOnce = 1; // the type that nobody waits at

// How many boxes of each type a world of so many players gets.
struct GiftBand {
    static constexpr auto table = "camelot_gift_general";

    int player_min = 0, player_max = 0;
    std::map<int, int> type_and_num;

    static void fields(auto& f)
    {
        f("player_min", &GiftBand::player_min), f("player_max", &GiftBand::player_max);
        f("type_and_num", &GiftBand::type_and_num, needed);
    }
};

struct GiftRule {
    static constexpr auto table = "camelot_gift_rule";

    int get_num_limit = 0;   // boxes a day for one lord
    std::vector<int> starts; // seconds into the server's day
    int lasts = 0;

    static void fields(auto& f)
    {
        f("get_num_limit", &GiftRule::get_num_limit, needed);
        f("starts", &GiftRule::starts), f("lasts", &GiftRule::lasts);
    }
};
const GiftRule& giftRule(Tables& tables);

// Where boxes can stand, under a box's `pid`.
struct GiftPoint : NetPoint {
    static constexpr auto table = "camelot_point";
};

// A time in which boxes stand, on the server's clock.
struct GiftPeriod {
    std::int64_t start = 0, end = 0;
    std::map<int, std::int64_t> notice; // when it is announced, by the minutes before

    static void fields(auto& f)
    {
        f("start", &GiftPeriod::start), f("end", &GiftPeriod::end), f("notice", &GiftPeriod::notice);
    }
};
using GiftPeriods = std::map<int, GiftPeriod>;
inline constexpr auto giftPeriodsField = "king_box_time";

// What the gifts are doing at a moment, and until when.
struct GiftState {
    enum class Phase { none, coming, running };
    Phase phase = Phase::none;
    std::int64_t until = 0; // 0 when no period is ahead
};
GiftState checkKingBoxState(const GiftPeriods& periods, double now);

struct KingBox {
    int type = 0;
    Observable<int> pid{0};
    Observable<int> num{0}; // lords who wait at it

    static void fields(auto& f) { f("type", &KingBox::type), f("pid", &KingBox::pid), f("num", &KingBox::num); }
};

// ---- What is asked and answered

struct KingBoxes {
    std::optional<std::map<int, KingBox>> box;
    static void fields(auto& f) { f("box", &KingBoxes::box); }
};
struct BoxId {
    int bid = 0;
    static void fields(auto& f) { f("bid", &BoxId::bid, needed); }
};
struct PickedUp {
    int bid = 0;
    std::int64_t end_time = 0;
    int num = 0;
    static void fields(auto& f)
    {
        f("bid", &PickedUp::bid), f("end_time", &PickedUp::end_time), f("num", &PickedUp::num);
    }
};
struct BoxContents {
    Items reward_list;
    static void fields(auto& f) { f("reward_list", &BoxContents::reward_list, within(0, 1'000'000'000)); }
};
struct BoxNews {
    int bid = 0, num = 0, del = 0;
    static void fields(auto& f) { f("bid", &BoxNews::bid), f("num", &BoxNews::num), f("del", &BoxNews::del); }
};

// 1 for a type without a row.
int getLimitByType(Tables& tables, int type);
// All tiers that so many lords have reached.
Items rewardOf(const GiftKind& kind, int lords);
bool mayTakeBox(Ledger& me);
void takeBox(Ledger& me, const BoxId&, const BoxContents& contents);

}
