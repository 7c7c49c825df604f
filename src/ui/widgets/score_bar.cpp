/*
 * Puts chests along a progress bar, each at the share of the bar that its goal is of the highest
 * score. show() takes a new score, rebuilds the chests only if their number has changed, and
 * arrange() then brings states, goals and places up to date. Taps look the chest up in score_ by
 * its place.
 */
#include "ui/widgets/score_bar.h"

#include "ui/tips/tips_items.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/reward_box.h"

namespace vq
{

namespace
{

constexpr float barY = 13, barHeight = 18, chestSide = 58;

}

ScoreBar::ScoreBar(const Options& options)
    : bar_(add<QEProgressBar>(QEProgressBar::Options{.color = options.color, .animated = true})), boxes_(add<Node>())
{
}

void ScoreBar::show(Score score)
{
    // Has to be compared before the move replaces the old boxes.
    const bool others = score.boxes.size() != score_.boxes.size();
    score_ = std::move(score);
    if (others) {
        boxes_.removeAllChildren();
        for (std::size_t place = 0; place < score_.boxes.size(); ++place)
            addBox(place);
    }
    bar_.updateScale(static_cast<float>(score_.score) / static_cast<float>(score_.most));
    arrange();
}

// The further along, the finer the chest.
void ScoreBar::addBox(std::size_t place)
{
    static constexpr std::array chests{"boss", "gold", "silver", "wood"};
    // Of five chests the last gets index 0, "boss", and the first min(4, 3) = 3, "wood".
    const std::size_t fromLast = std::min(score_.boxes.size() - 1 - place, chests.size() - 1);
    // tapped() and arrange() reach these children by position: chest, plate, goal. Keep that
    // order.
    Node& spot = boxes_.add<Node>();
    auto& chest = spot.add<RewardBox>(RewardBox::Options{chests[fromLast]});
    chest.name(fmt::format("box_{}", place + 1)).size(chestSide, chestSide).pos(0, 6 + chestSide / 2);
    chest.onClick([this, place](const Touch&) { tapped(place); });
    spot.add<Sprite>("row_dark");
    spot.add<QELabel>(TextOptions{.size = "qe_16", .face = "bold"}).pos(0, 1);
}

void ScoreBar::tapped(std::size_t place)
{
    const Claimable& box = score_.boxes.at(place);
    if (box.ready())
        return score_.open(static_cast<int>(place) + 1);
    RewardTips tips{.text = box.taken ? tr("claim_taken") : tr(score_.how, box.goal)};
    for (const auto& [id, num] : box.reward)
        tips.items.push_back({.id = id, .num = num, .check = box.taken});
    showTips(*boxes_.children()[place]->children().front(), tips);
}

void ScoreBar::onResize()
{
    bar_.size(size().width, barHeight).pos(size().width / 2, barY);
    arrange();
}

void ScoreBar::arrange()
{
    // Going from the last chest to the first lets its limit hold for those before it. With a width
    // of 300, a most of 100 and a plate of 46, goal 100 gives 277 / 300 = 0.923; goal 50 then
    // stands at 138.5 instead of 150.
    float squeeze = 1; // so that the last chest ends with the bar, and all keep their distances
    for (std::size_t place = score_.boxes.size(); place-- > 0;) {
        const Claimable& box = score_.boxes[place];
        Node& spot = *boxes_.children()[place];
        auto& chest = static_cast<RewardBox&>(*spot.children()[0]);
        bindRedDot(chest.show(box.state()), {.offset = {-2, -14}}).setShow(box.ready());
        auto& goal = static_cast<QELabel&>(*spot.children()[2]);
        goal.plain(std::to_string(box.goal));
        const float plate = std::max(46.0f, goal.size().width + 14);
        spot.children()[1]->size(plate, 26);
        const float along = size().width * static_cast<float>(box.goal) / static_cast<float>(score_.most);
        // The lower bound of 1 keeps a goal of 0 from dividing by zero.
        squeeze = std::min(squeeze, (size().width - plate / 2) / std::max(1.0f, along));
        spot.pos(along * squeeze, barY);
    }
}

}
