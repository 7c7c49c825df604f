/*
 * Shows what can be done about a job before it starts, while it runs and when it waits to be
 * collected, and lays out its costs. Both offer and follow begin with reset, which ends the
 * ticking for an earlier job, and then give the same two buttons new texts and handlers. The
 * diamond button gets its price as a function, which asks the town again at each call. While a job
 * runs, a repeated tick renews the time above the start button. showCosts works apart from the
 * buttons.
 */
#include "city/view/dialogs/job_buttons.h"

#include "city/model/city_mgr.h"
#include "city/view/dialogs/jobs.h"
#include "core/time_text.h"
#include "ui/widgets/resource_num.h"

namespace vq
{

namespace
{

constexpr Size buttonSize{160, 50};
constexpr int tickTag = 9105;

}

JobButtons::JobButtons(const Options& options)
    : options_(options), now_(add<QEUseDiamondBtn>(QEUseDiamondBtn::Options())),
      caption_(add<QELabel>(TextOptions{.size = "qe_18", .color = "brown", .face = "bold", .shrink = 170})),
      start_(add<QEButton>()), clock_(add<Sprite>("icon_clock")),
      time_(add<QELabel>(TextOptions{.size = "qe_18", .color = "darkgreen", .face = "bold"}))
{
    now_.name("now");
    start_.name("start").size(buttonSize);
    clock_.size(24, 24);
    // Two buttons of 160 and a gap of 30 make 350; the 28 above their 50 hold the caption and the
    // time.
    size(2 * buttonSize.width + 30, buttonSize.height + 28);
}

void JobButtons::onResize()
{
    const float right = size().width - buttonSize.width / 2, above = buttonSize.height + 14;
    now_.pos(buttonSize.width / 2, buttonSize.height / 2);
    caption_.pos(now_.pos().x, above);
    start_.pos(right, buttonSize.height / 2);
    clock_.pos(right - 48, above);
    // Anchored at its left edge, the time grows to the right, away from the clock.
    time_.anchor(0, 0.5f).pos(right - 30, above);
}

void JobButtons::reset(bool enabled, bool timed)
{
    // Has to come before the new content: a tick left from follow would write the old job's time
    // over it.
    stop(tickTag);
    now_.setIsEnabled(enabled).visible(timed);
    start_.setIsEnabled(enabled);
    caption_.visible(timed);
    clock_.visible(timed);
    time_.visible(timed);
}

void JobButtons::showTime(std::int64_t seconds)
{
    time_.plain(getTimeString(double(seconds)));
}

void JobButtons::offer(Game& game, const std::optional<Plan>& plan, std::function<void(bool)> start)
{
    reset(plan.has_value(), true);
    showTime(plan ? plan->need_time : 0);
    // A plan without time and resources counts as free: its offer stays an empty Spending, and the
    // click calls start directly.
    const bool priced = plan && (plan->need_time > 0 || !plan->need_res.empty());
    caption_.setString(options_.quickText);
    now_.setOffer([this, &city = game.get<CityMgr>(), plan = priced ? plan : std::nullopt] {
        if (!plan)
            return Spending();
        const auto price = int(city.town().getNeedDiamond(*plan));
        return Spending{.num = price,
                        .tips = tr(options_.question, price),
                        .promptKey = options_.promptKey,
                        .about = plan->need_res}; // differs for each level: the question ends when that has changed
    });
    if (priced && !plan->firstUnmet(true)) // nobody is asked for diamonds, or to get more, for what they can't buy
        now_.onBought(game, [start] { start(true); });
    else
        now_.onClicked([start] { start(true); });
    start_.setLabelString(options_.text).onClicked([start] { start(false); });
}

void JobButtons::follow(Game& game, const Job& job, std::function<void()> finished)
{
    CityMgr& city = game.get<CityMgr>();
    const bool running = job.left(city.town().now) > 0;
    reset(true, running);
    if (!running) {
        start_.setLabelString("word_collect").onClicked([&city, job, finished] {
            city.collect(job);
            if (finished)
                finished();
        });
        return;
    }
    caption_.setString(rowOf(job.kind).finish);
    start_.setLabelString("castle_acceleration").onClicked([&city, job] { city.openSpeedUpView(job); });
    now_.onBought(game, [this, &city, job, finished] { city.finishNow(job, *this, finished); });
    now_.setOffer([this, &game, job] {
        Spending offer = priceToFinish(game, job);
        offer.promptKey = options_.finishKey.empty() ? options_.promptKey : options_.finishKey;
        return offer;
    });
    const auto tick = [this, &city, job] { showTime(job.left(city.town().now)); };
    // Called once by hand, so that the time is right before the scheduled ticks begin.
    tick();
    schedule(tick, 0.25, 0, tickTag);
}

void showCosts(Node& row, Game& game, const Items& costs)
{
    constexpr Size cell{158, 40};
    // A row 500 wide takes int(500 / 158) = 3 to a line; the fourth, with shown at 3, goes to
    // column 0 of the next line, 42 lower. The minimum of 1 keeps the divisions by it valid.
    const int perLine = std::max(int(row.size().width / cell.width), 1);
    int shown = 0;
    for (const char* letter : resourceLetters) {
        // Widgets from an earlier call are found by their letter; one whose resource is no longer
        // among the costs is hidden and takes up no place.
        auto* widget = static_cast<QEResourceNumBtn*>(row.child(letter));
        if (widget)
            widget->visible(costs.contains(letter));
        if (!costs.contains(letter))
            continue;
        if (!widget) {
            widget = &row.add<QEResourceNumBtn>(QEResourceNumBtn::Options());
            widget->name(letter).size(cell).anchor(0, 1);
        }
        widget->setNeed(game, letter, costs.at(letter));
        widget->pos(float(shown % perLine) * cell.width,
                    row.size().height - float(shown / perLine) * (cell.height + 2));
        ++shown;
    }
}

}
