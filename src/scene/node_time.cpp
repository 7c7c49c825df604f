#include "scene/node.h"

#include "scene/stage.h"

// What a node does as time passes: its actions and its frame step, and their pauses.

namespace vq
{

namespace
{
// Actions that are over are destroyed once the list is in order again, as what they hold may then start or stop others.
template <class Running>
void dropOver(std::vector<Running>& running)
{
    std::vector<Running> gone;
    for (Running& each : running)
        if (each.over)
            gone.push_back(std::move(each));
    std::erase_if(running, [](const Running& each) { return each.over; });
}
}

void Node::keepBusy()
{
    if (!stage_ || busyAt_ >= 0 || (running_.empty() && !(extras_ && extras_->frame)))
        return;
    busyAt_ = static_cast<int>(stage_->busy_.size());
    stage_->busy_.push_back(this);
}

void Node::run(ActionPtr action, int tag)
{
    if (tag != noTag)
        stop(tag);
    running_.push_back({std::move(action), 0, tag});
    keepBusy();
}

void Node::stop(int tag)
{
    for (Running& each : running_)
        each.over = each.over || each.tag == tag;
    if (stepping_ < 0)
        dropOver(running_);
}

void Node::stopAll()
{
    for (Running& each : running_)
        each.over = true;
    if (stepping_ < 0)
        dropOver(running_);
}

bool Node::running(int tag) const
{
    return std::any_of(running_.begin(), running_.end(),
                       [&](const Running& each) { return each.tag == tag && !each.over; });
}

void Node::step(float seconds)
{
    // An action may start and stop others, its own included, or take the node off the stage.
    bool someOver = false;
    const std::size_t count = running_.size();
    for (std::size_t i = 0; i < count && stage_; ++i) {
        if (!running_[i].over) {
            stepping_ = static_cast<int>(i);
            Action& action = *running_[i].action;
            const double elapsed = running_[i].elapsed += seconds;
            const bool ended = elapsed >= action.duration();
            const bool good = guard("action", [&] {
                if (!std::exchange(running_[i].begun, true))
                    action.begin(*this);
                action.at(*this, ended ? action.duration() : elapsed);
            });
            running_[i].over = running_[i].over || ended || !good;
        }
        someOver = someOver || running_[i].over;
    }
    if (stage_ && extras_ && extras_->frame) {
        // It may end or replace itself, so it is taken out meanwhile. A copy would forget what it has counted.
        constexpr auto standIn = [](float) {};
        auto frame = std::exchange(extras_->frame, standIn);
        guard("frame step", [&] { frame(seconds); });
        if (extras_->frame.target<std::remove_const_t<decltype(standIn)>>())
            extras_->frame = std::move(frame);
    }
    stepping_ = -1;
    if (someOver || !stage_)
        dropOver(running_);
}

void Node::performWithDelay(std::function<void()> step, double seconds, int tag)
{
    run(sequence(wait(seconds), call(std::move(step))), tag);
}

void Node::schedule(std::function<void()> step, double interval, int times, int tag)
{
    ActionPtr round = sequence(wait(interval), call(std::move(step)));
    run(times > 0 ? repeat(times, std::move(round)) : forever(std::move(round)), tag);
}

void Node::onFrame(std::function<void(float)> step)
{
    extras().frame = std::move(step);
    keepBusy();
}

Hold Node::pause(Reach reach)
{
    auto add = [reach](Node& node, int change) {
        (reach == Reach::tree ? node.treeHolds_ : node.holds_) += change;
        node.refreshPause(node.parent_ && node.parent_->pausedTree_);
    };
    add(*this, 1);
    return Hold([add, node = Weak<Node>(this)] {
        if (node)
            add(*node, -1);
    });
}

void Node::refreshPause(bool above)
{
    const bool paused = above || treeHolds_ > 0;
    if (paused == pausedTree_)
        return;
    pausedTree_ = paused;
    for (const auto& child : children_)
        child->refreshPause(paused);
}

}
