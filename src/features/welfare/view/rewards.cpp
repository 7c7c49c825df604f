/*
 * Shows the welfare rewards: the row of days with the rewards for staying and the month card, a
 * tabbed window around them, and the offer of the card. The reward page reads the records of
 * ActivityMgr, turns them into steps and hands these to its two lists. A claim goes to the
 * manager, and the page follows through the records it watches rather than through the claim
 * itself.
 */
#include "charge/model/charge_mgr.h"
#include "seven_day/model/seven_day_mgr.h"
#include "ui/icons/icon.h"
#include "ui/lists/claimable_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/red_dot.h"
#include "ui/windows/tabbed_window.h"
#include "welfare/model/activity_mgr.h"
#include "welfare/view/pages.h"

namespace vq
{

namespace
{

// Both the name under which the page is registered and the one by which the tabbed window finds
// it, so the two have to stay the same.
constexpr auto rewardView = "app.Activity.view.ActivityRewardView";

// A reward for each of seven days in a row, the month card after them, and at the right what comes for staying.
class ActivityRewardView final : public View
{
public:
    explicit ActivityRewardView(Game& its) : View(its, "welfare_days"), mgr_(its.get<ActivityMgr>()) {}

    void build() override
    {
        fitInto(label("tip").setString("signIn_reward_tips1"), {270, 40});
        // Both lists draw from the arrays of this view, which are still empty here; showAll fills
        // them.
        list("days").show(days_, [this](ListRow& row, const ActivityStep& step) { showDay(row, step); });
        list("online").show(online_, [this](ListRow& row, const ActivityStep& step) { showOnline(row, step); });
        const Welfare& all = mgr_.welfare;
        // The moments are watched besides the lists, since a countdown can move while no reward
        // changes its code.
        RedDotWatch(game, *this, [this] { changed(); })
            .on(all.seven_day.list)
            .on(all.seven_day.opens)
            .on(all.online_reward.list)
            .on(all.online_reward.opens)
            .on(all.month_card.is_get);
        // Shows what is already known without waiting for the answer.
        showAll();
        // Changes to the rewards arrive through the watch above. The card's end_time is not
        // watched, so the card is drawn again once the answer is there.
        mgr_.viewActivity({}, *this, [this](const NoAnswer&) { showCard(); });
    }

private:
    // One answer changes several things that the page shows, so it waits for the next frame and shows them once.
    void changed()
    {
        constexpr int refreshTag = 1;
        performWithDelay([this] { showAll(); }, 0, refreshTag);
    }

    void showAll()
    {
        days_.updateTo(byIndex(dailySteps(mgr_.welfare)));
        online_.updateTo(byIndex(onlineSteps(mgr_.welfare)));
        showCard();
    }

    void showDay(ListRow& row, const ActivityStep& step)
    {
        // Makes the row findable as "day_1" and so on, whatever its place in the list.
        row.name(fmt::format("day_{}", step.index));
        row.label("day").tr("word_manyTimes", step.target);
        // Shows the first thing of the reward alone; a day without any gets an empty id and the
        // number 0. The conditional yields a copy, which the reference keeps alive until the end
        // of the method.
        const auto& [id, num] =
            step.rewards.empty() ? std::pair<const std::string, std::int64_t>() : *step.rewards.begin();
        row.part<QEIcons>("reward").show({.id = id, .num = num});
        fitInto(row.label("name").setString("item_name_" + id), {126, 36});
        Sprite& shine = row.picture("shine");
        // Rows are drawn again and again, so the old turning is stopped first; otherwise another
        // would be laid over it.
        shine.stopAll();
        shine.visible(step.waits());
        if (step.waits())
            shine.run(forever(rotateBy(12, 360)));
        showControl(row, step, WelfareKind::day);
    }

    void showOnline(ListRow& row, const ActivityStep& step)
    {
        row.name(fmt::format("online_{}", step.index));
        // Needs no check for emptiness, as onlineSteps puts one thing into each step.
        const auto& [id, num] = *step.rewards.begin();
        row.part<QEIcons>("reward").show({.id = id, .num = num});
        row.picture("badge").visible(mgr_.welfare.online_reward.doubled != 0);
        // Below two minutes the seconds are shown: 90 stays 90, while 600 becomes 10.
        row.label("time").tr(step.target < 120 ? "online_seconds" : "online_step",
                             step.target < 120 ? step.target : step.target / 60);
        showControl(row, step, WelfareKind::online);
    }

    // The part that days and online rewards share: highlight, tick, button, dot and countdown. The
    // kind goes into the order, since an index alone would not tell a day from an online reward.
    void showControl(ListRow& row, const ActivityStep& step, WelfareKind kind)
    {
        row.picture("back").picture(step.waits() ? "row_selected" : "row");
        row.picture("tick").visible(step.state == StepState::taken);
        // The step is captured as a copy, so the claim names the reward for which this row was
        // drawn, even if the arrays change before the tap.
        row.button("claim")
            .setLabelString("word_receive")
            .onClicked([this, kind, step] {
                mgr_.getReward({kind, step.index});
            })
            .visible(step.waits());
        row.part<QERedDot>("dot").setShow(step.waits());
        row.part<Node>("left").visible(step.until.has_value());
        if (step.until)
            row.part<QECountdown>("left").until(game.serverTime, *step.until);
        // Tapping the row itself explains only a locked reward; for the others it does nothing.
        row.onClicked([this, locked = step.state == StepState::locked] {
            if (locked)
                game.prompts->showMsg("msg_code_702");
        });
    }

    // The button has three states: receive while today's share waits, a disabled one once it was
    // taken, and buy when no card runs.
    void showCard()
    {
        const MonthCard& card = mgr_.welfare.month_card;
        const std::int64_t now = game.books.now();
        auto& left = part<QECountdown>("card_left");
        if (card.runs(now)) {
            left.format([](double seconds) { return tr("card_left", getAtvTimerStr(seconds)); });
            // When the time is up the page is shown again, and the button then offers to buy.
            left.until(game.serverTime, static_cast<double>(card.end_time->value_or(0)), [this] { changed(); });
            button("card_button").setIsEnabled(card.waits(now)).onClicked([this] {
                mgr_.getMonthCardReward(CardKind::normal);
            });
            button("card_button").setLabelString(card.waits(now) ? "word_receive" : "word_aReceive");
        } else {
            left.setString("card_days");
            // Has to be enabled again, because the same button may have been disabled while a card
            // was running.
            button("card_button").setIsEnabled(true).setLabelString("word_buy").onClicked([this] {
                leaveFor(*this, "activity_gather", {{"tabIndex", "MONTH_CARD"}});
            });
        }
    }

    ActivityMgr& mgr_;
    BindableArray<ActivityStep, int> days_, online_;
};

// Both kinds of rewards in a window of their own.
class ActivityMainView final : public TabbedWindow
{
public:
    explicit ActivityMainView(Game& its) : TabbedWindow(its) {}

    void build() override
    {
        setTitleName("word_reward");
        // The page and dot names have to match those under which they are registered; the first
        // pair is registered at the end of these pages.
        setTabs({{.text = "word_landingBonus",
                  .page = rewardView,
                  .redDots = {{RedDot::REWARD_ACTIVITIES, "activities_rwd_login_rwd"}}},
                 {.text = "word_growthReward",
                  .page = "app.Activity.view.ActivityGrowupView",
                  .redDots = {{RedDot::REWARD_ACTIVITIES, "activities_rwd_lord_lv_rwd"}}}});
    }
};

// What the month card gives, and the way to buy it.
class ActivityMonthCardView final : public View
{
public:
    explicit ActivityMonthCardView(Game& its) : View(its, "month_card"), mgr_(its.get<ActivityMgr>()) {}

    void build() override
    {
        const MonthCard::Offer& offer = mgr_.welfare.month_card.list;
        for (int line = 1; line <= 3; ++line)
            label(fmt::format("line_{}", line))
                .plain(
                    fmt::format("{}. {}", line, tr(fmt::format("package_tips{}", line), offer.D_daily, offer.days())));
        // Captures a copy of the offer though it is a reference here, so the purchase uses the id
        // and diamonds from when the page was built.
        button("buy").onClicked([this, offer] {
            ChargeMgr& store = game.get<ChargeMgr>();
            closeView();
            store.buyItem(offer.Android_id, offer.diamond);
        });
    }

private:
    ActivityMgr& mgr_;
};

}

void registerRewardPages(Features& features)
{
    features.view<ActivityRewardView>(rewardView);
    features.view<ActivityMainView>("app.Activity.view.ActivityMainView");
    features.view<ActivityMonthCardView>("app.Activity.view.ActivityMonthCardView");
    // Lit as soon as one reward of either row can be claimed; the month card has no part in it.
    features.redDots.push_back({RedDot::REWARD_ACTIVITIES, "activities_rwd_login_rwd",
                                [](Game& game) -> Value {
                                    const Welfare& all = game.get<ActivityMgr>().welfare;
                                    return std::ranges::any_of(onlineSteps(all), &ActivityStep::waits) ||
                                           std::ranges::any_of(dailySteps(all), &ActivityStep::waits);
                                },
                                [](Game& game, RedDotWatch& watch) {
                                    const Welfare& all = game.get<ActivityMgr>().welfare;
                                    // The lists are enough: when a reward's time comes,
                                    // InTurn::open changes its code there, while opens by itself
                                    // just feeds the countdown.
                                    watch.on(all.online_reward.list).on(all.seven_day.list);
                                }});
}

}
