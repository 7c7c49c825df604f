/*
 * Offers a finger that comes down to the nodes under it, remembers the handlers that want it and
 * sends them its later phases. The tree is searched at the beginning alone; after that the
 * finger's list of parts decides who is told. Handlers may end touches, start others or remove
 * nodes while they run, so lists are copied or detached before the calls, and a moving finger is
 * looked up again after them.
 */
#include "scene/touch.h"

#include "scene/node.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory_resource>

namespace vq
{

Touches::Held* Touches::find(int finger)
{
    auto found = std::find_if(held_.begin(), held_.end(), [&](const auto& held) { return held->finger.id == finger; });
    return found == held_.end() ? nullptr : found->get();
}

void Touches::began(Node& root, int finger, Vec2 at, float turn)
{
    cancel(finger);
    const auto held = std::make_shared<Held>(Held{{finger, at, at, at, turn}, {}});
    // It is listed before it is offered, since handlers are shown the fingers in held_ and may
    // cancel this one at once. The local pointer keeps it alive then.
    held_.push_back(held);
    offer(root, *held);
    if (held->parts.empty())
        std::erase(held_, held);
}

// Offers a touch to a node's tree from the front to the back. True when nothing further below may have it.
bool Touches::offer(Node& node, Held& held)
{
    const Vec2 at = held.finger.at;
    if (!node.visible_ || !node.stage_ || !node.admits(at))
        return false;
    const bool hit = node.touchEnabled_ && node.extras_ && node.containsWorld(at, node.extras_->touchMargin);
    if (!hit && node.children_.empty())
        return false;
    bool passedOn = false;
    // These handlers guard the whole tree of the node: if none wants the touch, neither the
    // children nor the node's other handlers are asked, and the search goes on below the node.
    if (hit && !node.extras_->touchFirst.empty() && !ask(node, node.extras_->touchFirst, held, passedOn))
        return false;
    if (held.taken)
        return true;

    if (node.unsorted_)
        node.sortChildren();
    // A handler may remove children or the node itself, so both are checked again before each
    // child.
    const Weak<Node> self(&node);
    auto offerTo = [&](int from, int to) {
        for (int i = to; i-- > from;)
            if (self && static_cast<std::size_t>(i) < node.children_.size() &&
                offer(*node.children_[static_cast<std::size_t>(i)], held))
                return true;
        return false;
    };
    const int behind = node.behind_;
    if (offerTo(behind, static_cast<int>(node.children_.size())))
        return true;
    // Asked between the children in front and those behind. A passOn from the first handlers still
    // counts here.
    if (hit && self && ask(node, node.extras_->touch, held, passedOn) && !passedOn && node.extras_->swallows)
        return true;
    return self && offerTo(0, behind);
}

// True when at least one of the handlers wants the touch.
bool Touches::ask(Node& node, const std::vector<std::shared_ptr<TouchHandler>>& handlers, Held& held, bool& passedOn)
{
    const auto asked = handlers; // a handler may add others
    bool wanted = false;
    for (const auto& handler : asked) {
        const Part part{Weak<Node>(&node), handler};
        if (held.over || !deliver(part, Touch::Phase::began, held.finger, &passedOn))
            continue;
        // The touch ended while this handler was saying yes. It was not among the parts yet, so
        // tell missed it.
        if (held.over)
            deliver(part, Touch::Phase::cancelled, held.finger);
        else
            held.parts.push_back(part);
        wanted = true;
    }
    return wanted;
}

bool Touches::deliver(const Part& part, Touch::Phase phase, const Finger& finger, bool* passedOn)
{
    // The list's memory is handed from one touch to the next, as a dragging finger comes by in every frame.
    thread_local std::vector<Finger> spare;
    Touch touch;
    // A delivery from inside a handler finds spare empty, so the two lists do not mix.
    touch.fingers.swap(spare);
    touch.fingers.clear();
    touch.phase = phase;
    touch.finger = finger;
    for (const auto& held : held_)
        if (held->finger.id == finger.id || std::any_of(held->parts.begin(), held->parts.end(),
                                                        [&](const Part& p) { return p.handler == part.handler; }))
            touch.fingers.push_back(held->finger);
    bool answer = false;
    guard("touch", [&] { answer = (*part.handler)(touch); });
    touch.fingers.swap(spare);
    if (passedOn) {
        *passedOn = *passedOn || touch.passedOn_;
        if (Held* held = find(finger.id))
            held->taken = held->taken || touch.takenOver_;
    }
    // After the beginning a handler's own answer is ignored; moved learns from this whether it
    // takes over.
    return phase == Touch::Phase::began ? answer : touch.takenOver_;
}

void Touches::moved(int finger, Vec2 at)
{
    Held* held = find(finger);
    if (!held || held->finger.at == at)
        return;
    held->finger.before = std::exchange(held->finger.at, at);
    held->step += at - held->finger.before;
    std::array<std::byte, 8 * sizeof(Part)> room;
    std::pmr::monotonic_buffer_resource onStack(room.data(), room.size());
    const std::pmr::vector<Part> parts(held->parts.begin(), held->parts.end(), &onStack);
    for (const Part& part : parts) {
        // Any handler may end the touch for some or all.
        held = find(finger);
        if (!held)
            return;
        if (!part.node || std::none_of(held->parts.begin(), held->parts.end(),
                                       [&](const Part& p) { return p.handler == part.handler; }))
            continue;
        if (!deliver(part, Touch::Phase::moved, held->finger))
            continue;
        held = find(finger);
        if (!held)
            return;
        held->onlyDrags = false;
        if (held->parts.size() == 1 && held->parts[0].handler == part.handler)
            return;
        // The others leave the list before they are told, so that holder already names the new
        // one. They get a copy of the finger, as held may be gone after the first call.
        const auto others = std::exchange(held->parts, {part});
        const Finger now = held->finger;
        for (const Part& other : others)
            if (other.handler != part.handler && other.node)
                deliver(other, Touch::Phase::cancelled, now);
        return;
    }
}

// A frame may bring many small steps of a finger or none, so its speed is taken over several of them.
void Touches::pass(float seconds)
{
    constexpr float memory = 0.04f, longestRest = 0.08f;
    if (seconds <= 0)
        return;
    for (const auto& held : held_) {
        held->rest = held->step == Vec2() ? held->rest + seconds : 0;
        const float kept = held->rest > longestRest ? 0 : std::exp(-seconds / memory);
        // Way and time fade by the same factor, so a steady speed stays as it is. Steps of 10 in
        // frames of 0.02 seconds give 500; one empty frame after two of them lowers it to about
        // 247, and a rest of more than 0.08 seconds to 0.
        held->way = held->way * kept + std::exchange(held->step, {});
        held->seconds = held->seconds * kept + seconds;
        held->finger.speed = held->way * (1 / held->seconds);
    }
}

void Touches::ended(int finger, Vec2 at)
{
    Held* held = find(finger);
    if (!held)
        return;
    held->finger.before = std::exchange(held->finger.at, at);
    // A handler that took over during a move has cleared onlyDrags.
    tell(finger, held->onlyDrags ? Touch::Phase::cancelled : Touch::Phase::ended);
}

const Node* Touches::holder(int finger)
{
    const Held* held = find(finger);
    return held && !held->parts.empty() ? held->parts.back().node.get() : nullptr;
}

void Touches::allowOnlyDrag(int finger)
{
    if (Held* held = find(finger))
        held->onlyDrags = true;
}

bool Touches::onlyDrags(int finger)
{
    const Held* held = find(finger);
    return held && held->onlyDrags;
}

void Touches::cancel(int finger)
{
    tell(finger, Touch::Phase::cancelled);
}

// The last phase of a finger. It is forgotten first, so that a handler can start anew.
void Touches::tell(int finger, Touch::Phase phase)
{
    auto found = std::find_if(held_.begin(), held_.end(), [&](const auto& held) { return held->finger.id == finger; });
    if (found == held_.end())
        return;
    const std::shared_ptr<Held> held = *found;
    held_.erase(found);
    // Stops ask from adding handlers when the touch ends while it is still being offered.
    held->over = true;
    for (const Part& part : held->parts)
        if (part.node)
            deliver(part, phase, held->finger);
}

void Touches::cancelAll()
{
    // The front is read anew each time, as handlers may change the list. A touch that one of them
    // begins meanwhile is cancelled too.
    while (!held_.empty())
        cancel(held_.front()->finger.id);
}

void Touches::forget(Node& node)
{
    if (!node.extras_)
        return;
    // Collected first and told afterwards, since a handler may change held_ or the parts. The
    // fingers stay held, also for handlers of other nodes.
    std::vector<std::pair<Part, Finger>> told;
    for (const auto& held : held_)
        std::erase_if(held->parts, [&](const Part& part) {
            if (part.node != &node)
                return false;
            told.emplace_back(part, held->finger);
            return true;
        });
    for (const auto& [part, finger] : told)
        deliver(part, Touch::Phase::cancelled, finger);
}

}
