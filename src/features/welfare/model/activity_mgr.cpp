/*
 * Keeps the welfare records up to date between the server's answers. Writes to an opening or
 * ending time set a timed call, and that call changes the records when the moment comes. Coming
 * home, a new day, a purchase or a return to the foreground asks the server for the whole state
 * again. Rewards of several kinds are taken through one request, which shows what was gained or,
 * if refused, asks anew.
 */
#include "welfare/model/activity_mgr.h"

#include "activity/rules/young_world.h"
#include "bag/model/gained.h"
#include "charge/model/charge_mgr.h"
#include "game/call_at.h"
#include "game/plot_event.h"
#include "game/scene_ids.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

// clang-format off
ActivityMgr::ActivityMgr(Game& its)
    : MgrBase(its, "app.Activity.ActivityMgr"),
      viewActivity(*this, {.rule = [](Ledger& me, auto&, auto&) {
          Welfare& all = me.mine<Welfare>();
          all.online_reward.follow(me.now());
          all.seven_day.follow(me.now());
      }, .silent = true}),
      getReward(*this,
                {.done = [this](auto& order, auto& got) {
                     // Only the reward for staying raises this event, while the gains are shown
                     // for every kind.
                     if (order.type == WelfareKind::online)
                         game.events.dispatchEvent({ONLINE_REWARD});
                     showRewards(game, {got.item_list});
                 },
                 .refused = [this](auto&, const ServerReply& reply) {
                     showRefusal(game, reply.msg);
                     viewActivity(); // the same button would be refused again
                 }})
// clang-format on
{
    keepLater(welfare);
    // Runs at each write of the time, so the timer and the offer move together. A time above 0
    // puts up the offer until then; 0 takes it down.
    welfare.online_reward.opens.bindWrites(*this, [this](std::int64_t opens) {
        follow(opens, untilOnline_, [](Ledger& me) { me.mine<Welfare>().online_reward.open(); });
        auto& offers = game.get<CommunicateUIMgr>().offers;
        if (opens > 0)
            offers.set("ACTIVITY_GATHER", {.until = static_cast<double>(opens)});
        else
            offers.remove("ACTIVITY_GATHER");
    });
    welfare.seven_day.opens.bindWrites(*this, [this](std::int64_t opens) {
        follow(opens, untilDay_, [](Ledger& me) { me.mine<Welfare>().seven_day.open(); });
    });
    // Each card has its own owner for its timer, so that setting one does not disturb the other.
    followCard(&Welfare::month_card, untilCardEnds_);
    followCard(&Welfare::month_card2, untilVipCardEnds_);
    game.events.addTaskListener(*this, PlotEvent::EnterScene, [this](const TaskEvent& entry) {
        if (isHome(entry.event.get<std::string>("scene")))
            viewActivity();
    });
    game.events.addTaskListener(*this, UserLordMgr::LORD_LVUP, [this](const TaskEvent&) { openForLevel(); });
    // Until the server has said when a card may be renewed, it is not for sale again.
    game.events.addTaskListener(*this, paymentSuccess, [this](const TaskEvent& purchase) {
        // Other products give no kind here and leave both cards as they are.
        if (const auto card = cardKindOf(purchase.event.get<std::string>("itemId")))
            game.books.change([&](Ledger& me) { me.mine<Welfare>().card(*card).can_buy = 0; });
    });
    for (const char* event : {PlotEvent::NewDay, paymentSuccess, PlotEvent::EnterForeground})
        game.events.addTaskListener(*this, event, [this](const TaskEvent&) {
            // These events can come before anyone has logged in, and without a user there is
            // nothing to ask for.
            if (!game.user.uid().empty())
                viewActivity();
        });
}

void ActivityMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    fewerDiamonds_ = isYoungWorld(blocks.info);
}

std::vector<ActivityStep> ActivityMgr::growthSteps() const
{
    // The qualifier picks the free function; without it the name would find this method. The steps
    // are a local copy, so the smaller rewards do not reach the records.
    std::vector<ActivityStep> steps = vq::growthSteps(welfare);
    if (fewerDiamonds_)
        for (ActivityStep& step : steps)
            step.rewards = withFewerDiamonds(game.device.tables, YoungWorld::growth, step.rewards);
    return steps;
}

// One that has run out is as none, and can be bought again.
void ActivityMgr::followCard(MonthCard Welfare::*card, Owner& waiting)
{
    (welfare.*card).end_time.bindWrites(*this, [this, card, &waiting](const std::optional<std::int64_t>& end) {
        // A missing end counts as 0, and one that has passed is handed on as 0 too. At time 1000,
        // an end of 1500 stays 1500, but 900 becomes 0.
        const std::int64_t moment = end.value_or(0);
        callAt(game, waiting, moment > game.books.now() ? double(moment) : 0, [this, card] {
            // Clearing the end is itself a write, so the binding above runs once more, now with 0.
            game.books.change([card](Ledger& me) { (me.mine<Welfare>().*card).end_time = std::nullopt; });
            viewActivity();
        });
    });
}

void ActivityMgr::follow(std::int64_t opens, Owner& waiting, std::function<void(Ledger&)> open)
{
    // The change is moved into the call, because it has to outlive this method.
    callAt(game, waiting, static_cast<double>(opens), [this, open = std::move(open)] { game.books.change(open); });
}

void ActivityMgr::openForLevel()
{
    const int level = game.get<UserLordMgr>().lord.lv;
    // Keeps the last match in the list's order; 0 means none. At level 12, with 5 already taken
    // and 10 and 15 locked, it ends as 10.
    int opened = 0;
    for (const auto& [needed, reward] : welfare.lgu_award.list)
        if (needed <= level && reward.get == WelfareCode::locked)
            opened = needed;
    if (opened == 0)
        return;
    game.books.change([&](Ledger& me) { openGrowth(me, level); });
    // Raised after the change, so listeners find the new state. It comes once even if several
    // levels opened together.
    grown.raise(opened);
}

void ActivityMgr::getMonthCardReward(CardKind kind) const
{
    getReward({kind == CardKind::normal ? WelfareKind::card : WelfareKind::vipCard});
}

std::optional<CardKind> ActivityMgr::cardKindOf(std::string_view storeId) const
{
    // An empty id is turned away first, or it would match a card whose own product id is still
    // empty.
    for (const CardKind kind : {CardKind::normal, CardKind::vip})
        if (!storeId.empty() && welfare.card(kind).list.Android_id == storeId)
            return kind;
    return {};
}

bool ActivityMgr::isGotGroupReward(int level) const
{
    // Relies on the order of the codes: next and whatever ranks above it count as taken.
    return welfare.lgu_award.list.get(level).get >= WelfareCode::next;
}

}
