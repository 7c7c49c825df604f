#include "activity/view/steps_page.h"

#include "seven_day/model/seven_day_mgr.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

bool isOver(Game& game, const Activity& activity)
{
    const auto end = activity.ends ? activity.ends(game) : std::nullopt;
    return end && *end <= game.serverTime.now();
}

class StepsPage final : public View
{
public:
    StepsPage(Game& its, const Activity& activity) : View(its, "activity_steps"), activity_(activity) {}

    void build() override
    {
        setTitleName(activity_.name);
        part<Sprite>("sign").picture(activity_.picture);
        label("name").setString(activity_.name);
        fitInto(label("about").setString(activity_.about), {roomForWords, 44});
        list("steps").show(
            steps_, [this](ListRow& row, const ActivityStep& step) { showStep(row, step); },
            [this](const ActivityStep& a, const ActivityStep& b) { return placeOf(a) < placeOf(b); });
        RedDotWatch watch(game, *this, [this] { changed(); });
        activity_.watch(game, watch);
        showAll();
        pointAtFirst();
        if (activity_.refresh)
            activity_.refresh(game);
    }

private:
    static constexpr float roomForWords = 430;

    std::pair<int, int> placeOf(const ActivityStep& step) const
    {
        return {activity_.inOrder ? 0 : static_cast<int>(step.state), step.index};
    }

    // One answer changes many things.
    void changed()
    {
        if (!std::exchange(isStale_, true))
            performWithDelay([this] { showAll(); }, 0);
    }

    void showAll()
    {
        isStale_ = false;
        steps_.updateTo(byIndex(activity_.steps(game)));
        label("empty").visible(steps_.empty());
        part<QERichText>("standing").setString(activity_.standing ? activity_.standing(game) : "");

        const auto end = activity_.ends ? activity_.ends(game) : std::nullopt;
        auto& left = part<QECountdown>("left");
        part<Node>("time").visible(end.has_value());
        if (!end)
            return;
        if (isOver(game, activity_)) {
            left.setString("activity_alreadyEnd");
            return;
        }
        left.format([](double seconds) { return tr("activity_ends", getAtvTimerStr(seconds)); });
        left.until(game.serverTime, *end, [this] { changed(); });
    }

    void showStep(ListRow& row, const ActivityStep& step)
    {
        ClaimableRow it = rowOf(*this, activity_, step);
        it.timeIsUp = [this] { changed(); };
        row.name(fmt::format("step_{}", step.index));
        showClaimable(game, row, it);
    }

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
    bool isStale_ = false;
};

}

ClaimableRow rowOf(BaseView& page, const Activity& activity, const ActivityStep& step)
{
    ClaimableRow row{.title = tr(activity.asks, step.target), .picture = activity.picture, .rewards = step.rewards};
    if (step.reached)
        row.progress = {*step.reached, step.target};
    if (step.left)
        row.note = tr(step.left > 0 ? "activity_left" : "activity_none_left", *step.left);
    row.until = step.until;

    const bool isLate = isOver(page.game, activity) || step.left == 0;
    if (step.state == StepState::taken) {
        row.control = ClaimControl::claimed;
    } else if (step.state == StepState::ended || isLate) {
        row.control = ClaimControl::ended;
        if (step.left == 0)
            row.words = "word_soldOut";
    } else if (step.state == StepState::ready) {
        row.control = ClaimControl::claim;
        row.act = [&page, &activity, step] { activity.claim(page.game, step); };
    } else if (activity.go.empty() || !page.game.routes.leadsAnywhere(activity.go)) {
        row.control = ClaimControl::locked;
        row.words = "word_notReached";
    } else {
        row.words = activity.goWords;
        row.act = [&page, &activity] { leaveFor(page, activity.go); };
    }
    if (activity.dress)
        activity.dress(page.game, step, row);
    return row;
}

void registerActivity(Features& features, Activity activity)
{
    // The page, the dot and their handlers speak of one row.
    const auto row = std::make_shared<const Activity>(std::move(activity));
    features.views[row->page] = [row](Game& game) { return std::make_unique<StepsPage>(game, *row); };
    const auto waits = [row](Game& game) -> Value {
        return (row->unlock.empty() || game.unlocks.whyLocked(row->unlock).empty()) && !isOver(game, *row) &&
               std::ranges::any_of(row->steps(game), &ActivityStep::waits);
    };
    features.redDots.push_back({row->dot.id, row->dot.extId, waits, row->watch});
}

}
