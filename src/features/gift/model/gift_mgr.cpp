/*
 * Claims gifts, shows what they brought, and keeps the icons and the current growth target in step
 * with the player's data. The constructor gives each request its reaction to the answer and asks
 * for the payment period again after a payment or a new day. onLogin loads the gift data first and
 * then starts the followers, which read it at once and afterwards react to changes. A timer asks
 * for the next period when the running one ends.
 */
#include "gift/model/gift_mgr.h"

#include "bag/model/item_mgr.h"
#include "charge/model/charge_mgr.h"
#include "game/call_at.h"
#include "game/plot_event.h"
#include "hero/model/hero_mgr.h"
#include "hero/model/reveal.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "task/model/task_mgr.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

namespace
{

void takePeriod(Ledger& me, const Gifts::Period& told)
{
    Gifts::Period& period = me.mine<Gifts>().week_accumulated;
    takeOver(period, told);
    // The same step that onLogin takes after loading, so a period from an answer is treated like
    // one from the login.
    period.follow(me.now());
}

// Boxes open at once, so they aren't shown as boxes.
bool isBox(Game& game, const std::string& id)
{
    return kindOf(game.books, id).type == ItemType::BOX;
}

}

// clang-format off
GiftMgr::GiftMgr(Game& its)
    : MgrBase(its, "app.Mgr.GiftMgr"),
      requestGetFirstPayReward(*this, {.done = [this](auto&, auto& taken) {
          // The goods and the hero come from the table. The answer only decides the number for the
          // hero scene: to_ss_num if he was turned to soul, otherwise 0.
          const FirstTopUp& gift = firstTopUp(game.books);
          showRewards(game, {gift.reward});
          showRewards(game, {.items = {{std::to_string(firstWings(game.books)), 1}}, .style = IconType::FASHION});
          playHeroAction(game, {.id = gift.hero, .num = taken.to_soul ? gift.to_ss_num : 0});
      }}),
      requestGetTotalLoginReward(*this, {.done = [this](auto&, auto& taken) {
          showRewards(game, {goodsBesideHero(game.books, taken)});
          const auto& who = taken.h_list;
          // With a number above 0 the hero's id stands in hero, otherwise in id. If that is empty,
          // no hero came with the reward and no scene plays.
          if (const std::string& hero = who.num > 0 ? who.hero : who.id; !hero.empty())
              playHeroAction(game, {.id = hero, .num = who.num});
      }}),
      getNewLoginReward(*this, {.done = [this](auto& of, auto&) {
          showRewards(game, {game.books.table<NoviceDay>().at(std::to_string(of.index)).reward});
      }}),
      requestTotalPayment(*this, {.rule = [](Ledger& me, auto&, auto& told) { takePeriod(me, told); }, .silent = true}),
      requestGetTotalPaymentReward(*this, {.done = [this](auto&, auto& taken) {
          showRewards(game, {taken.item_list});
      }}),
      getTarget(*this, {.done = [this](auto& of, auto&) {
          // A copy, since boxes are erased from it and the table row must stay whole.
          Items shown = findTarget(game.device.tables, of.id)->reward;
          // Loops over a second copy, because erasing from the map being walked would break the
          // loop, and id is still needed after the erase. A reward of 2 boxes and 100 of something
          // else shows the 100 and opens the 2.
          for (const auto& [id, num] : Items(shown))
              if (isBox(game, id)) {
                  shown.erase(id);
                  game.get<UserItemMgr>().useItem(id, num);
              }
          showRewards(game, {std::move(shown)});
      }})
// clang-format on
{
    game.books.keep(*this, gifts, Books::Source::allOfIt);
    for (const char* event : {paymentSuccess, PlotEvent::NewDay})
        game.events.addTaskListener(*this, event, [this](const TaskEvent&) {
            // An answer that is on its way may not know of it yet.
            if (requestTotalPayment.waiting())
                requestTotalPayment({}, *this, [this](auto&) { requestTotalPayment(); });
            else
                requestTotalPayment();
        });
}

void GiftMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    // Has to come before the followers, which set icons and offers from this data as soon as they
    // start.
    game.books.load(Gifts::block, blocks.info);
    game.books.change([](Ledger& me) { me.mine<Gifts>().week_accumulated.follow(me.now()); });
    followIcons();
    followPeriod();
    if (game.device.config.OPEN_TARGET_GIFT)
        followTarget();
}

bool GiftMgr::canGetNewLoginGift() const
{
    return std::ranges::any_of(noviceSteps(game.books), &ActivityStep::waits);
}

// Icons and tabs stand for as long as there is something to be had.
void GiftMgr::followIcons()
{
    CommunicateUIMgr& icons = game.get<CommunicateUIMgr>();
    // A state that isn't known counts as 0, so the icon is offered then too.
    game.user.actorInfo.first_pay_gift.bind(
        *this, [&icons](const std::optional<int>& state) { icons.offer("GIFT", state.value_or(0) == 0); });
    const auto standForLogins = [this, &icons](auto&&...) {
        bool isLeft = false;
        // One login reward not yet taken is enough to keep the icon.
        for (int index = 1; index <= totalLogins; ++index)
            isLeft |= !isTotalLoginTaken(game.books, index);
        icons.offer("TOTALLOGIN", isLeft);
    };
    gifts.login_days_fn.bindUpdate(*this, standForLogins);
    // The binding above is for later updates; this call sets the icon for the state at login.
    standForLogins();
    const auto standForFirstDays = [this, &icons](auto&&...) {
        const auto isTaken = [](const ActivityStep& day) { return day.state == StepState::taken; };
        // all_of is true for an empty list, so without any steps the icon isn't offered.
        icons.offer("LOGINNOVICE", !std::ranges::all_of(noviceSteps(game.books), isTaken));
    };
    gifts.noobView.state.bindUpdate(*this, standForFirstDays);
    standForFirstDays();
}

void GiftMgr::followPeriod()
{
    gifts.week_accumulated.ends.bind(*this, [this](std::int64_t ends) {
        constexpr double aMoment = 2; // the server begins the next one by its own clock
        const bool runs = double(ends) > game.serverTime.now();
        // If the period ends at 1000, the next is asked for at 1002. For one that is already over
        // 0 is passed, not a time in the past.
        callAt(game, untilPeriodEnds_, runs ? double(ends) + aMoment : 0, [this] { requestTotalPayment(); });
        auto& offers = game.get<CommunicateUIMgr>().offers;
        // An end of 0 stands for no period at all, so the offer goes; any other end becomes the
        // offer's limit.
        if (ends == 0)
            offers.remove("CUMULATIVE_PAYMENT");
        else
            offers.set("CUMULATIVE_PAYMENT", {.until = double(ends)});
    });
}

void GiftMgr::followTarget()
{
    // A rule may change several things that a target asks for, so this looks when all of them have changed.
    const auto look = [this](auto&&...) {
        game.timers.performWithDelay(
            *this,
            [this] {
                const int next = nextTarget();
                // Written only on a real change, so those who watch the target aren't woken for
                // nothing.
                if (next != target)
                    target = next;
                // Everything before next is done. With target_id at 4 and targets 5 and 6 met,
                // next is 7 and 6 is sent, which covers both. While a request is under way nothing
                // is sent; a write to target_id brings another look.
                if (next - 1 > gifts.target_id && !passTarget_.waiting())
                    passTarget_({next - 1});
            },
            0);
    };
    for (const char* event : {UserLordMgr::LORD_LVUP, HeroEvent::ADD_NEW_HERO, TaskMgr::CHANGE_MAIN_TASK_ID})
        game.events.addTaskListener(*this, event, look);
    game.get<ActivityMgr>().welfare.lgu_award.list.bindUpdate(*this, look);
    gifts.target_id.bindWrites(*this, look);
    look();
}

int GiftMgr::nextTarget() const
{
    const auto isBehind = [this](const GrowthTarget& row) {
        // A target to be claimed is not passed over here even when it is met; it stays until
        // target_id moves beyond it. One with a LEVEL_GIFT also waits until the group reward for
        // its level has been taken.
        return row.action != GrowthTarget::Act::claim && isTargetMet(game.books, row) &&
               (row.pass_r != "LEVEL_GIFT" || game.get<ActivityMgr>().isGotGroupReward(row.lord_lv));
    };
    int id = gifts.target_id + 1;
    // Stops at the first target that isn't behind him, or at the end of the table. In the latter
    // case the result is one past the last row, and no target has that id.
    for (const GrowthTarget* row = nullptr; (row = findTarget(game.device.tables, id)) && isBehind(*row);)
        ++id;
    return id;
}

}
