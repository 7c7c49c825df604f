/*
 * Deals gift boxes over the places in each period of the day and lets lords gather at them for a
 * share that depends on how many came. The deal is shared by all lords: runningDeal makes a new
 * one when a period is first met. A box goes from pickUp, which starts its wait, through joining
 * lords and passers-by to getBox, while leave takes a lord out again. Those who have viewed the
 * boxes are told after each of these steps.
 */
#include "core/days.h"
#include "hub/rules/actions.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/chat/notices.h"
#include "session/rules/session.h"

#include <numeric>

namespace vq::server
{

namespace
{

constexpr const char *boxIsGone = "kingGift_gone", *noMoreBoxes = "M_box_tips27";

// Seconds after the wait in which a share is safe. Whoever leaves it longer, or has vanished, makes room for the next.
constexpr int timeToTake = 30;

// num counts the waiting lords and also the passers-by, who aren't in the list, so it can exceed
// the length of waiting. Once the box is opened, it is the measure of the share for those who
// still wait.
struct Box {
    int type = 0, pid = 0;
    std::vector<std::string> waiting; // lords who have picked it up, and neither taken their share nor left
    int num = 0;
    std::int64_t end_time = 0; // 0 while nobody waits
    bool opened = false;       // it is there only for those who still wait

    bool isHeldBy(const std::string& uid) const { return std::ranges::find(waiting, uid) != waiting.end(); }

    static void fields(auto& f)
    {
        f("type", &Box::type), f("pid", &Box::pid), f("waiting", &Box::waiting), f("num", &Box::num);
        f("end_time", &Box::end_time), f("opened", &Box::opened);
    }
};

// The boxes of the last period. They are dealt when the first lord looks for them.
struct Deal {
    static constexpr auto block = "kingBoxes";

    std::int64_t start = 0;
    int lastBid = 0;
    std::map<int, Box> boxes;
    std::map<std::string, bool> watchers; // who hears of changes

    static void fields(auto& f)
    {
        f("start", &Deal::start), f("lastBid", &Deal::lastBid), f("boxes", &Deal::boxes);
        f("watchers", &Deal::watchers);
    }
};

struct GiftPlace {
    int pid = 0;
    static void fields(auto& f) { f("pid", &GiftPlace::pid, needed); }
};

// The day for which a lord's count of boxes holds.
struct CountedDay {
    static constexpr auto block = "kingBoxDay";
    std::int64_t day = 0;
    static void fields(auto& f) { f("day", &CountedDay::day); }
};

void beginDay(Call& call)
{
    if (isNewDay(call, call.mine<CountedDay>().day))
        call.mine<ActorInfo>().king_box_get = 0;
}

GiftPeriods periodsToday(Call& call)
{
    const GiftRule& rule = giftRule(call.tables());
    GiftPeriods periods;
    for (const int seconds : rule.starts) {
        // Starts are seconds into the day: 43200 with lasts 1800 runs from 12 to 12.5 hours after
        // the day's start. The pairs 20 and 10 are minutes before it, hence 1200 and 600 seconds.
        const std::int64_t start = dayStart(double(call.now())) + seconds;
        periods.emplace(periods.size() + 1,
                        GiftPeriod{start, start + rule.lasts, {{20, start - 1200}, {10, start - 600}}});
    }
    return periods;
}

void dealBoxes(Call& call, Deal& deal)
{
    const auto players = std::ssize(call.lords());
    std::vector<int> free(call.table<GiftPoint>().size());
    std::iota(free.begin(), free.end(), 1);
    deal.boxes.clear();
    deal.watchers.clear();
    for (const auto& [id, band] : call.table<GiftBand>())
        if (players >= band.player_min && players <= band.player_max)
            for (const auto& [type, count] : band.type_and_num)
                for (int i = 0; i < count && !free.empty(); ++i) {
                    // The chosen place moves to the back and is cut off, so none is used twice: of
                    // 1, 2, 3 with index 0 chosen, place 1 is used and 3, 2 remain.
                    std::swap(free[Call::roll(free.size())], free.back());
                    // lastBid isn't set back, so a number from an earlier deal, in a late job or
                    // request, finds no box of this one.
                    deal.boxes[++deal.lastBid] = {type, free.back()};
                    free.pop_back();
                }
    raiseNotice(call, {.type = SYSTEM_MSG_TYPE::KING_GIFT_BEGINS});
}

// Null between the periods.
Deal* runningDeal(Call& call)
{
    const GiftState state = checkKingBoxState(periodsToday(call), double(call.now()));
    if (state.phase != GiftState::Phase::running)
        return nullptr;
    Deal& deal = call.shared<Deal>();
    const std::int64_t start = state.until - giftRule(call.tables()).lasts;
    // A period is known by its start, which is its end less its length. The new start is stored in
    // the same step as the comparison, so later calls in the period deal nothing.
    if (std::exchange(deal.start, start) != start)
        dealBoxes(call, deal);
    return &deal;
}

// The box with this number. Once it is opened, and after the period's end, it is there only for those who still wait at
// it.
Box& boxOf(Call& call, int bid)
{
    // Asked first, as it may deal anew and so replace the boxes searched below.
    const bool running = runningDeal(call) != nullptr;
    std::map<int, Box>& boxes = call.shared<Deal>().boxes;
    const auto found = boxes.find(bid);
    call.require(found != boxes.end() && (found->second.isHeldBy(call.uid()) || (running && !found->second.opened)),
                 boxIsGone);
    return found->second;
}

const GiftKind& kindOf(Call& call, const Box& box)
{
    return call.table<GiftKind>().at(std::to_string(box.type));
}

void tellAbout(Call& call, int bid, const Box& box)
{
    for (const auto& [uid, watches] : call.shared<Deal>().watchers)
        call.push(uid, push::kingBox, {bid, box.num, box.opened && !box.isHeldBy(uid)});
}

KingBoxes viewBoxes(Call& call)
{
    std::map<int, KingBox> standing;
    if (Deal* deal = runningDeal(call)) {
        deal->watchers[call.uid()] = true;
        for (const auto& [bid, box] : deal->boxes)
            if (!box.opened || box.isHeldBy(call.uid()))
                standing[bid] = {box.type, box.pid, box.num};
    }
    return {standing};
}

// The lords whom nobody plays come by too, so that a small world fills its boxes now and then.
void awaitPasserBy(Call& call, int bid, const Box& box)
{
    const GiftKind& kind = kindOf(call, box);
    const auto usualGap = static_cast<std::size_t>(kind.open_time / kind.limit);
    // With open_time 600 and limit 10 the usual gap is 60 seconds, and the next one comes after 31
    // to 91. The job carries end_time to mark this one wait.
    call.later(std::int64_t(usualGap / 2 + 1 + Call::roll(usualGap + 1)), "king_box.passer_by",
               {{"bid", bid}, {"end_time", box.end_time}});
}

void passBy(Call& call)
{
    const auto wait = call.read<PickedUp>();
    std::map<int, Box>& boxes = call.shared<Deal>().boxes;
    const auto found = boxes.find(wait.bid);
    if (found == boxes.end())
        return;
    Box& box = found->second;
    // Another end_time means that the wait it belonged to is over: leave sets 0, a new pickUp sets
    // its own. Returning without a new job ends the chain.
    if (box.opened || box.end_time != wait.end_time || call.now() >= box.end_time || box.num >= kindOf(call, box).limit)
        return;
    ++box.num;
    tellAbout(call, wait.bid, box);
    awaitPasserBy(call, wait.bid, box);
}

void leave(Call& call, int bid, Box& box)
{
    if (std::erase(box.waiting, call.uid()) == 0)
        return;
    // When the last waiting lord goes, the passers-by go with him. An opened box at which others
    // still wait keeps its num, as their share rests on it.
    if (box.waiting.empty())
        box.num = 0, box.end_time = 0;
    else if (!box.opened)
        --box.num;
    tellAbout(call, bid, box);
}

// Nobody waits at two boxes.
void leaveOthers(Call& call, int bid)
{
    for (auto& [other, box] : call.shared<Deal>().boxes)
        if (other != bid)
            leave(call, other, box);
}

PickedUp pickUp(Call& call, const BoxId& asked)
{
    const int bid = asked.bid;
    Box& box = boxOf(call, bid);
    call.require(box.type != opensAtOnce);
    call.require(mayTakeBox(call), noMoreBoxes);
    if (!box.isHeldBy(call.uid())) {
        // With end_time 1000 the place is free from 1030. This comes before the check of the
        // limit, or a full box left behind would stay closed to others.
        if (!box.waiting.empty() && call.now() >= box.end_time + timeToTake)
            box.waiting.clear(), box.num = 0;
        call.require(box.num < kindOf(call, box).limit, "kingGift_full");
        if (box.waiting.empty()) {
            box.end_time = call.now() + kindOf(call, box).open_time;
            awaitPasserBy(call, bid, box);
        }
        // Comes after the last refusal, so that whoever is turned away keeps the place he has
        // elsewhere.
        leaveOthers(call, bid);
        box.waiting.push_back(call.uid());
        ++box.num;
        tellAbout(call, bid, box);
    }
    return {bid, box.end_time, box.num};
}

BoxContents getBox(Call& call, const BoxId& asked)
{
    Box& box = boxOf(call, asked.bid);
    const GiftKind& kind = kindOf(call, box);
    call.require(mayTakeBox(call), noMoreBoxes);
    if (box.type == opensAtOnce)
        box.num = 1;
    else
        call.require(box.isHeldBy(call.uid()) && (box.num >= kind.limit || call.now() >= box.end_time),
                     "kingGift_early");
    const BoxContents contents{rewardOf(kind, box.num)};
    takeBox(call, asked, contents);
    // num stays, so the others who wait can still open the box and have their share worked out
    // from the same number. Nobody new joins them, as boxOf admits only holders to an opened box.
    std::erase(box.waiting, call.uid());
    box.opened = true;
    tellAbout(call, asked.bid, box);
    return contents;
}

// Refuses nothing: for a box that is gone, or one he doesn't wait at, nothing happens.
void abandon(Call& call, const BoxId& asked)
{
    std::map<int, Box>& boxes = call.shared<Deal>().boxes;
    const auto found = boxes.find(asked.bid);
    if (found != boxes.end())
        leave(call, asked.bid, found->second);
}

// Who waits at a gift calls others to it.
Value callToGift(Call& call, const Value& asked)
{
    const int pid = call.read<GiftPlace>(asked).pid;
    for (const auto& [bid, box] : call.shared<Deal>().boxes)
        if (box.pid == pid && box.isHeldBy(call.uid()) && !box.opened)
            return {{"pid", pid}, {"bType", box.type}, {"curNum", box.num}, {"limit", kindOf(call, box).limit}};
    call.refuse(boxIsGone);
}

}

void addKingGifts(Actions& actions)
{
    (*actions.common<ChatCalls>())[SYSTEM_MSG_TYPE::GRAB_SHARE_GIFT] = callToGift;
    // The pointer isn't needed; the call is there to deal the boxes and raise the notice even if
    // no lord looks.
    actions.common<ChatRounds>()->push_back([](Call& call) { runningDeal(call); });
    actions.beforeEach(beginDay);
    actions.onEnter([](Call& call) { call.answer({{giftPeriodsField, writeRecord(periodsToday(call))}}); });
    actions.on(action::viewKingBoxes, viewBoxes);
    actions.on(action::pickUpKingBox, pickUp);
    actions.on(action::openKingBox, getBox);
    actions.on(action::abandonKingBox, abandon);
    actions.job("king_box.passer_by", passBy);
}

}
