/*
 * Turns an activity's row of data and callbacks into a page of claimable steps and a red dot.
 * registerActivity shares the row, so the page's factory and the dot's handlers keep it alive
 * together. The page asks the callbacks for its steps again after a watched change or when a
 * countdown ends, and rowOf chooses a step's button from its state. Page and dot both go by
 * isOver, so they agree on when the activity has ended.
 */
#include "activity/view/steps_page.h"

#include "seven_day/model/seven_day_mgr.h"
#include "ui/tips/tips.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

// Without an end the activity is never over. The end itself already counts: with an end of 500 it
// runs at 499 and is over at 500.
bool isOver(Game& game, const Activity& activity)
{
    const auto end = activity.ends ? activity.ends(game) : std::nullopt;
    return end && *end <= game.serverTime.now();
}

// The activity's own clock wins even when it gives nothing; the end isn't used in its place then.
std::optional<Activity::Clock> clockOf(Game& game, const Activity& activity)
{
    if (activity.clock)
        return activity.clock(game);
    const auto end = activity.ends ? activity.ends(game) : std::nullopt;
    if (!end)
        return {};
    return Activity::Clock{*end, [](double left) { return tr("activity_ends", getAtvTimerStr(left)); }};
}

std::string wordsOf(Game& game, const Activity& activity, const std::string& key)
{
    return activity.wordsOf ? activity.wordsOf(game, key) : key;
}

// What the activity is, how far the player has come and how long it runs; below that its steps, each with its rewards.
class StepsPage final : public View
{
public:
    StepsPage(Game& its, const Activity& activity) : View(its, "activity_steps"), activity_(activity) {}

    void build() override
    {
        const std::string name = wordsOf(game, activity_, activity_.name);
        setTitleName(name);
        part<Sprite>("sign").picture(activity_.picture);
        label("name").setString(name);
        fitInto(label("about").setString(wordsOf(game, activity_, activity_.about)), {size().width - roomBeside, 44});
        part<QERichText>("standing").onLink([this](const std::string& route) { game.routes.goTo(route); });
        button("rules").onClicked([this] { showRules(); }).visible(!activity_.rules.empty());
        list("steps").show(
            steps_, [this](ListRow& row, const ActivityStep& step) { showStep(row, step); },
            [this](const ActivityStep& a, const ActivityStep& b) { return placeOf(a) < placeOf(b); });
        RedDotWatch watch(game, *this, [this] { changed(); });
        activity_.watch(game, watch);
        button("ranking").visible(activity_.ranked && activity_.ranked(game));
        button("ranking").onClicked([this] { leaveFor(*this, "activity_gather", {{"tabIndex", "PAYMENT_RANKING"}}); });
        // The steps have to be in the list before it can scroll to one. The refresh comes last,
        // when the watch is already in place for its answer.
        showAll();
        pointAtFirst();
        if (activity_.refresh)
            activity_.refresh(game);
    }

private:
    static constexpr float roomBeside = 420; // the activity's description, kept free for sign, standing and time
    static constexpr float mostName = 420, besideName = 12;

    // Pairs compare by the first number, then by index. With inOrder the first is 0 throughout, so
    // step 2 stays before step 3; otherwise the order of the values in StepState decides, and
    // changing it moves the rows.
    std::pair<int, int> placeOf(const ActivityStep& step) const
    {
        return {activity_.inOrder ? 0 : static_cast<int>(step.state), step.index};
    }

    void showRules()
    {
        std::vector<std::string> lines;
        for (const std::string& rule : activity_.rules)
            lines.push_back(tr(rule));
        showTips(button("rules"), fmt::format("{}", fmt::join(lines, "<br/>")));
    }

    // One answer changes several things that the page shows, so it waits for the next frame and shows them once.
    void changed()
    {
        constexpr int refreshTag = 1;
        performWithDelay([this] { showAll(); }, 0, refreshTag);
    }

    void showAll()
    {
        steps_.updateTo(byIndex(activity_.steps(game)));
        label("empty").visible(steps_.empty());
        // Set before the name is shrunk, because the name's room is measured up to here. With the
        // name at x 100 and this text at 400, 400 - 100 - 12 leaves 288 of the 420 allowed.
        auto& standing = part<QERichText>("standing").setString(activity_.standing ? activity_.standing(game) : "");
        QELabel& name = label("name");
        name.shrink(std::min(mostName, standing.bounds().x - name.bounds().x - besideName));
        showTime();
    }

    void showTime()
    {
        auto& left = part<QECountdown>("left");
        // Once over, not even the activity's own clock is asked. With neither an end nor a clock
        // the time is hidden altogether.
        const auto clock = isOver(game, activity_) ? std::nullopt : clockOf(game, activity_);
        part<Node>("time").visible(clock || isOver(game, activity_));
        if (clock)
            left.format(clock->says).until(game.serverTime, clock->until, [this] { changed(); });
        else
            left.setString("activity_alreadyEnd");
    }

    void showStep(ListRow& row, const ActivityStep& step)
    {
        ClaimableRow it = rowOf(*this, activity_, step);
        it.timeIsUp = [this] { changed(); };
        row.name(fmt::format("step_{}", step.index));
        showClaimable(game, row, it);
    }

    // Called from build alone, so later changes don't move the list while the player reads it.
    void pointAtFirst()
    {
        if (!activity_.inOrder)
            return;
        for (const auto& [index, step] : steps_)
            if (step.waits())
                return list("steps").scrollToItem(std::to_string(index), QEScrollList::At::first);
    }

    const Activity& activity_;
    BindableArray<ActivityStep, int> steps_;
};

}

ClaimableRow rowOf(BaseView& page, const Activity& activity, const ActivityStep& step)
{
    ClaimableRow row{.title = tr(wordsOf(page.game, activity, activity.asks), step.target),
                     .picture = activity.picture,
                     .rewards = step.rewards};
    if (step.reached)
        row.progress = {*step.reached, step.target};
    if (step.left)
        row.note = tr(step.left > 0 ? "activity_left" : "activity_none_left", *step.left);
    row.until = step.until;

    // The order of the cases matters: a taken step stays claimed after the end, while a ready one
    // can't be claimed once it is late. A `left` without a value doesn't equal 0, so it doesn't
    // make a step late.
    const bool isLate = isOver(page.game, activity) || step.left == 0;
    if (step.state == StepState::taken) {
        row.control = ClaimControl::claimed;
    } else if (step.state == StepState::ended || isLate) {
        row.control = ClaimControl::ended;
        if (step.left == 0)
            row.words = "word_soldOut";
    } else if (step.state == StepState::ready) {
        row.control = ClaimControl::claim;
        row.calls = true;
        // The step is copied, since the list may be filled anew before the button is pressed. Page
        // and activity are held by reference and must outlive the row.
        row.act = [&page, &activity, step] { activity.claim(page.game, step); };
    } else if (activity.go.empty()) {
        row.control = ClaimControl::locked;
        row.words = "word_notReached";
    } else {
        row.words = activity.goWords;
        row.act = [&page, &activity] { leaveFor(page, activity.go); };
    }
    // Comes last so that the activity can change what was set above.
    if (activity.dress)
        activity.dress(page.game, step, row);
    return row;
}

void registerActivity(Features& features, Activity activity)
{
    // The page, the dot and their handlers speak of one row.
    const auto row = std::make_shared<const Activity>(std::move(activity));
    if (!row->page.empty())
        features.view(row->page, [row](Game& game) { return std::make_unique<StepsPage>(game, *row); });
    // While the feature is locked or the activity over, the dot stays dark and the steps aren't
    // even asked for.
    const auto waits = [row](Game& game) -> Value {
        return (row->unlock.empty() || game.unlocks.whyLocked(row->unlock).empty()) && !isOver(game, *row) &&
               std::ranges::any_of(row->steps(game), &ActivityStep::waits);
    };
    features.redDots.push_back({row->dot.id, row->dot.extId, waits, row->watch});
}

}
