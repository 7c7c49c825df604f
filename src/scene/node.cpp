#include "scene/node.h"

#include "scene/stage.h"
#include "scene/turn.h"

namespace vq
{

namespace
{

constexpr float clickTolerance = 20;
constexpr float pressTolerance = 10;
constexpr double pressInterval = 0.5;
constexpr int pressTag = 999;

}

Node::~Node() = default;

Node::Extras& Node::extras()
{
    if (!extras_)
        extras_ = std::make_unique<Extras>();
    return *extras_;
}

Node& Node::addChild(std::unique_ptr<Node> child, int z)
{
    require(child && !child->parent_, "a node has one parent");
    Node& added = *child;
    added.parent_ = this;
    if (z != 0)
        added.z_ = z;
    unsorted_ = unsorted_ || (!children_.empty() && children_.back()->z_ > added.z_) || added.z_ < 0;
    children_.push_back(std::move(child));
    added.refreshPause(pausedTree_);
    if (stage_ && !onItsWayOut())
        added.enter(*stage_);
    return added;
}

void Node::toFront(Node& child)
{
    auto place =
        std::find_if(children_.begin(), children_.end(), [&](const auto& each) { return each.get() == &child; });
    if (place == children_.end())
        return;
    std::rotate(place, place + 1, children_.end());
    unsorted_ = true;
}

Node& Node::z(int order)
{
    if (z_ != order && parent_)
        parent_->unsorted_ = true;
    z_ = order;
    return *this;
}

void Node::sortChildren()
{
    // Mostly a walker has passed a few of his neighbours. Moving him takes no memory, which a whole sort does.
    const auto lower = [](const auto& a, const auto& b) { return a->z_ < b->z_; };
    std::ptrdiff_t effort = 4 * std::ssize(children_);
    auto sorted = children_.begin();
    while (effort > 0 && (sorted = std::is_sorted_until(sorted, children_.end(), lower)) != children_.end()) {
        const auto place = std::upper_bound(children_.begin(), sorted, *sorted, lower);
        effort -= sorted - place;
        std::rotate(place, sorted, sorted + 1);
    }
    if (effort <= 0)
        std::stable_sort(children_.begin(), children_.end(), lower);
    behind_ = static_cast<int>(
        std::count_if(children_.begin(), children_.end(), [](const auto& child) { return child->z_ < 0; }));
    unsorted_ = false;
}

const std::string& Node::name() const
{
    static const std::string none;
    return extras_ ? extras_->name : none;
}

Node& Node::name(std::string text)
{
    extras().name = std::move(text);
    return *this;
}

Node* Node::child(std::string_view name) const
{
    for (const auto& child : children_)
        if (child->name() == name)
            return child.get();
    for (const auto& child : children_)
        if (Node* found = child->child(name))
            return found;
    return nullptr;
}

std::unique_ptr<Node> Node::detach()
{
    require(parent_ && !leaving_, "a node without a parent, or on its way out, can't be detached");
    if (stage_)
        exit();
    auto& siblings = parent_->children_;
    auto place =
        std::find_if(siblings.begin(), siblings.end(), [this](const auto& node) { return node.get() == this; });
    std::unique_ptr<Node> self = std::move(*place);
    siblings.erase(place);
    parent_->unsorted_ = parent_->unsorted_ || z_ < 0;
    parent_ = nullptr;
    refreshPause(false);
    return self;
}

void Node::removeSelf()
{
    if (!parent_)
        return;
    if (stage_)
        stage_->leaving_.emplace_back(this);
    else
        removeNow();
}

void Node::removeNow()
{
    if (!parent_)
        return;
    if (onItsWayOut()) {
        if (stage_) // it may only be changing its place
            stage_->leaving_.emplace_back(this);
        return;
    }
    Stage* const stage = stage_;
    std::unique_ptr<Node> self = detach();
    leaving_ = true;
    cleanup();
    if (stage)
        stage->gone_.push_back(std::move(self));
}

void Node::removeAllChildren()
{
    // A child that leaves may take others with it.
    std::vector<Weak<Node>> all;
    for (const auto& child : children_)
        all.emplace_back(child.get());
    for (const auto& child : all)
        if (child)
            child->removeNow();
}

Node& Node::changeParent(Node& parent)
{
    if (parent_ == &parent)
        return *this;
    if (!parent_)
        return *this;
    const Vec2 place = parent.fromWorld(worldPos());
    parent.addChild(detach());
    return pos(place);
}

Signal<Node::Life>& Node::life()
{
    return extras().life;
}

void Node::enter(Stage& stage)
{
    stage_ = &stage;
    keepBusy();
    guard("node that enters", [this] { onEnter(); });
    if (extras_)
        extras_->life.raise(Life::enter);
    // Whoever hears of it may change the order of the children, so this ends when none is left.
    for (bool some = true; std::exchange(some, false);)
        for (std::size_t i = 0; stage_ && i < children_.size(); ++i)
            if (!children_[i]->stage_) {
                some = true;
                children_[i]->enter(stage);
            }
}

void Node::exit()
{
    leaving_ = true;
    // As above. One that is leaving already may be what takes the others along.
    for (bool some = true; std::exchange(some, false);)
        for (std::size_t i = children_.size(); i-- > 0;)
            if (i < children_.size() && children_[i]->stage_ && !children_[i]->leaving_) {
                some = true;
                children_[i]->exit();
            }
    stage_->touches_.forget(*this);
    guard("node that leaves", [this] { onExit(); });
    if (extras_)
        extras_->life.raise(Life::exit);
    if (busyAt_ >= 0)
        stage_->busy_[static_cast<std::size_t>(busyAt_)] = nullptr;
    busyAt_ = -1;
    stage_ = nullptr;
    leaving_ = false;
}

void Node::cleanup()
{
    for (std::size_t i = 0; i < children_.size(); ++i)
        children_[i]->cleanup();
    guard("node that is cleaned up", [this] { onCleanup(); });
    if (extras_)
        extras_->life.raise(Life::cleanup);
    stopAll();
    Owner::end();
}

Node& Node::anchor(Vec2 point)
{
    anchor_ = point;
    moved_ = true;
    return *this;
}

Node& Node::size(Size size)
{
    if (size_ == size)
        return *this;
    size_ = size;
    moved_ = true;
    onResize();
    return *this;
}

Node& Node::filter(Filter look)
{
    if (look.shade || extras_)
        extras().filter = std::move(look);
    return *this;
}

void Node::updateLocal() const
{
    const auto [sine, cosine] = rotation_ != 0 ? Turn(-rotation_) : Turn();
    const float x = anchor_.x * size_.width, y = anchor_.y * size_.height;
    local_.a = cosine * scale_.x;
    local_.b = sine * scale_.x;
    local_.c = -sine * scale_.y;
    local_.d = cosine * scale_.y;
    local_.tx = position_.x - local_.a * x - local_.c * y;
    local_.ty = position_.y - local_.b * x - local_.d * y;
    moved_ = false;
}

Matrix Node::toParent() const
{
    if (moved_)
        updateLocal();
    return local_;
}

Matrix Node::toWorld() const
{
    Matrix matrix = toParent();
    for (const Node* node = parent_; node; node = node->parent_)
        matrix = node->toParent() * matrix;
    return matrix;
}

bool Node::containsWorld(Vec2 world, float margin) const
{
    return Rect{-margin, -margin, size_.width + 2 * margin, size_.height + 2 * margin}.contains(fromWorld(world));
}

Rect Node::boundsAt(const Matrix& at) const
{
    Rect all = ownBoundsAt(at);
    for (const auto& child : children_)
        if (child->visible_)
            all = all.unitedWith(child->boundsAt(at * child->toParent()));
    return all;
}

void Node::render(Canvas& canvas, const Matrix& above, Color shadeAbove)
{
    if (!visible_)
        return;
    if (moved_)
        updateLocal();
    const Matrix at = above * local_;
    Color shade = shadeAbove == Color() ? color_ : color_ * shadeAbove;
    if (opacity_ < 255) {
        shade.a = static_cast<std::uint8_t>(static_cast<float>(shade.a) * std::max(0.0f, opacity_) / 255 + 0.5f);
        if (shade.a == 0)
            return;
    }

    const Filter* const look = extras_ && extras_->filter.shade ? &extras_->filter : nullptr;
    if (!look)
        return renderTree(canvas, at, shade);
    if (look->reach > 0) {
        const Color faded = Color().withAlpha(std::exchange(shade.a, std::uint8_t{255})).premultiplied();
        const Rect seen = boundsAt(at).grownBy(look->reach);
        canvas.pushClip(seen);
        canvas.beginLayer(seen.grownBy(look->reach)); // so far the look sees
        renderTree(canvas, at, shade);
        canvas.endLayer(Blend::normal, look, faded);
        return canvas.popClip();
    }
    const Filter* const outer = canvas.filter();
    canvas.setFilter(look);
    renderTree(canvas, at, shade);
    canvas.setFilter(outer);
}

void Node::renderTree(Canvas& canvas, const Matrix& at, Color shade)
{
    if (children_.empty())
        return draw(canvas, at, shade);
    Color below;
    if (colorReaches_)
        below = shade;
    below.a = shade.a;
    visit(canvas, at, shade, below);
}

void Node::visit(Canvas& canvas, const Matrix& at, Color shade, Color below)
{
    if (unsorted_)
        sortChildren();
    const std::size_t behind = static_cast<std::size_t>(behind_);
    for (std::size_t i = 0; i < behind; ++i)
        children_[i]->render(canvas, at, below);
    draw(canvas, at, shade);
    for (std::size_t i = behind; i < children_.size(); ++i)
        children_[i]->render(canvas, at, below);
}

// ---- Time

namespace
{
// What an action holds may start or stop others when it goes, so it goes once the list is in order again.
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

// ---- Touch

void Node::onTouch(TouchHandler handler)
{
    extras().touch.push_back(std::make_shared<TouchHandler>(std::move(handler)));
}

Node& Node::stopTouches()
{
    onTouch([](Touch&) { return true; });
    return *this;
}

void Node::onTouchFirst(TouchHandler handler)
{
    extras().touchFirst.push_back(std::make_shared<TouchHandler>(std::move(handler)));
}

void Node::onClick(std::function<void(const Touch&)> step)
{
    onTouch([step = std::move(step), armed = false](Touch& touch) mutable {
        if (touch.began())
            armed = true;
        else if (touch.cancelled() || distance(touch.at(), touch.finger.start) > clickTolerance)
            armed = false;
        if (touch.ended() && std::exchange(armed, false))
            step(touch);
        return true;
    });
}

void Node::onLongClick(std::function<void()> step, std::function<void(int)> end)
{
    struct Press {
        bool held = false;
        int steps = 0;
    };
    auto press = std::make_shared<Press>();
    onTouch([this, press, step = std::move(step), end = std::move(end)](Touch& touch) {
        auto letGo = [&] {
            press->held = false;
            stop(pressTag);
        };
        if (touch.began()) {
            *press = {true, 0};
            schedule(
                [press, step] {
                    ++press->steps;
                    step();
                },
                pressInterval, 0, pressTag);
        } else if (touch.cancelled() || distance(touch.at(), touch.finger.start) > pressTolerance) {
            letGo();
        } else if (touch.ended() && press->held) {
            letGo();
            if (press->steps == 0) {
                press->steps = 1;
                step();
            }
            if (end)
                end(press->steps);
        }
        return true;
    });
}

Node& Node::enableTouch(bool enabled)
{
    touchEnabled_ = enabled;
    if (!enabled && stage_)
        stage_->touches_.forget(*this);
    return *this;
}

Node& Node::swallowTouch(bool swallows)
{
    extras().swallows = swallows;
    return *this;
}

Node& Node::touchMargin(float units)
{
    extras().touchMargin = units;
    return *this;
}

void Node::onKey(std::function<bool(const std::string&)> handler)
{
    extras().key = std::move(handler);
}

}
