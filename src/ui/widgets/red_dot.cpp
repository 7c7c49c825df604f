/*
 * Shows a mark on a node while a red dot that it follows is lit, or while a view has switched it
 * on by hand. follow() turns the ids into observables of the game and ties refresh() to them;
 * refresh() sets the visibility and has make() build the picture at the first showing. bindRedDot
 * finds or adds the mark of a node and hands it the ids.
 */
#include "ui/widgets/red_dot.h"

#include "game/game.h"
#include "ui/widgets/button.h"

#include <algorithm>
#include <numbers>

namespace vq
{

namespace
{

constexpr int markLevel = 100;
constexpr Vec2 buttonInset{-6, -6}; // the corners of a button are round
constexpr float arrowGap = 10;      // between the target and the tip at rest
constexpr float arrowScale = 0.7f;
constexpr double bobTime = 0.5, turnTime = 0.2, flyTime = 0.5;

// Null while no scene stands above the node; the ids then light nothing until onEnter follows
// again.
Game* gameOf(const Node& node)
{
    for (Node* above = node.parent(); above; above = above->parent())
        if (auto* scene = dynamic_cast<BaseScene*>(above))
            return &scene->game;
    return nullptr;
}

}

QERedDot::QERedDot(const Options& options) : ids_(options.ids)
{
    visible(false);
}

void QERedDot::make()
{
    add<Sprite>("red_dot").pos(size().width / 2, size().height / 2);
}

void QERedDot::bindRdId(const RedDotId& id)
{
    if (std::ranges::find(ids_, id) == ids_.end())
        ids_.push_back(id);
    follow();
}

void QERedDot::unbindRdId(const RedDotId& id)
{
    std::erase(ids_, id);
    follow();
}

void QERedDot::reSet()
{
    ids_.clear();
    byHand_ = false;
    follow();
}

void QERedDot::setShow(bool show)
{
    byHand_ = show;
    refresh();
}

void QERedDot::follow()
{
    // The old ties end before lit_ is rebuilt, or ids that were taken out would still call
    // refresh().
    following_.end();
    lit_.clear();
    if (Game* game = gameOf(*this))
        for (const RedDotId& id : ids_)
            lit_.push_back(&game->redDots.state(id.id, id.extId));
    for (const Observable<bool>* lit : lit_)
        lit->bindWrites(following_, [this](bool) { refresh(); });
    refresh();
}

void QERedDot::refresh()
{
    const bool shown = byHand_ || std::ranges::any_of(lit_, [](const auto* lit) { return lit->get(); });
    // made_ changes only once shown is true, so a mark that stays dark gets no sprite.
    if (shown && !std::exchange(made_, true))
        make();
    visible(shown);
}

void GuideArrow::make()
{
    const float across =
        (options_.dir == Side::above || options_.dir == Side::below ? options_.target.height : options_.target.width);
    // For a target 60 high and Side::above, the tip rests 30 + 10 = 40 from the middle, and the
    // bob carries it to the edge and back.
    rest_ = {size().width / 2, size().height / 2 + across / 2 + arrowGap};
    arrow_ = &add<Sprite>(options_.picture);
    arrow_->anchor(0.5f, 0).setScale(arrowScale).pos(rest_);
    // The node turns with its arrow: right is 2, so 90 * (2 - 1) = 90 degrees.
    rotation(90 * (static_cast<float>(options_.dir) - 1));
    bob();
}

void GuideArrow::bob()
{
    arrow_->run(forever(sequence(moveBy(bobTime, {0, -arrowGap}), moveBy(bobTime, {0, arrowGap}))));
}

void GuideArrow::flyTo(Vec2 place)
{
    const std::optional<Vec2> from = std::exchange(last_, place);
    if (!from || !arrow_) {
        pos(place);
        return;
    }
    stopAll();
    arrow_->stopAll();
    // moveBy counts from where the arrow is, so after a bob cut short it must start from rest_
    // again, or it would drift.
    arrow_->pos(rest_);
    // An arrow without rotation points down.
    const Vec2 way = place - *from;
    // A flight to the right gives 90 + 180 = 270, which remainder makes -90, the shorter turn.
    const float angle = std::remainder(std::atan2(way.x, way.y) * 180 / std::numbers::pi_v<float> + 180, 360.0f);
    run(sequence(rotateTo(turnTime, angle), moveTo(flyTime, place), rotateTo(turnTime, 0), call([this] { bob(); })));
}

QERedDot* getBindRedDot(const Node& node)
{
    for (const auto& child : node.children())
        if (auto* mark = dynamic_cast<QERedDot*>(child.get()))
            return mark;
    return nullptr;
}

QERedDot& bindRedDot(Node& node, const RedDotMark& mark)
{
    // A mark that is already there keeps its place and kind; offset and arrow count only for a new
    // one.
    QERedDot* bound = getBindRedDot(node);
    if (!bound) {
        const Size size = node.size();
        Vec2 place = mark.offset;
        if (mark.arrow) {
            bound = &node.add<GuideArrow>(GuideArrow::Options{.dir = *mark.arrow, .target = size});
            place += {size.width / 2, size.height / 2};
        } else {
            bound = &node.add<QERedDot>();
            place += {size.width, size.height};
            if (dynamic_cast<QEButton*>(&node))
                place += buttonInset;
        }
        bound->pos(place).z(markLevel);
    }
    for (const RedDotId& id : mark.ids)
        bound->bindRdId(id);
    return *bound;
}

void removeBindRedDot(Node& node)
{
    if (QERedDot* mark = getBindRedDot(node))
        mark->removeNow();
}

}
