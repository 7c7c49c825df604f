/*
 * Keeps the tree of nodes: who owns whom, who is on stage, and how place, colour and fading pass
 * down when it is drawn. A node added below one on stage enters with its subtree; one that leaves
 * for good goes through exit(), is unlinked and then cleaned up. Handlers called on the way may
 * change the tree, so the walks go by index and check again. Sorting and the local matrix are put
 * off behind the flags unsorted_ and moved_ until they are needed.
 */
#include "scene/node.h"

#include "scene/stage.h"
#include "scene/turn.h"

namespace vq
{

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
    // With 0 the child keeps the z that it already has.
    if (z != 0)
        added.z_ = z;
    // Appending keeps the order unless the last child has a higher z. A child below 0 always asks
    // for a sort, because behind_ is counted there.
    unsorted_ = unsorted_ || (!children_.empty() && children_.back()->z_ > added.z_) || added.z_ < 0;
    children_.push_back(std::move(child));
    added.refreshPause(pausedTree_);
    // While this node is leaving it still has its stage, but a child that entered now could miss
    // the walk in exit().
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
    // The child goes to the very end, and the sort, which keeps equals in order, brings it back to
    // its own z: A, B, C at 0 and D at 1 become B, C, D, A and then B, C, A, D.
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
    // Allows four places of shifting per child, so 400 for 100 children; once that is spent, the
    // whole sort takes over. upper_bound() puts a child behind its equals, so both ways keep the
    // order of arrival.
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
    // Comes before the unlinking, so that the handlers still find the parent. The place among the
    // siblings is looked up afterwards, as they may have changed it.
    if (stage_)
        exit();
    auto& siblings = parent_->children_;
    auto place =
        std::find_if(siblings.begin(), siblings.end(), [this](const auto& node) { return node.get() == this; });
    std::unique_ptr<Node> self = std::move(*place);
    siblings.erase(place);
    // Taking a child out leaves the rest in order, but one below 0 makes behind_ too high.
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
    // Kept here because detach() clears stage_.
    Stage* const stage = stage_;
    std::unique_ptr<Node> self = detach();
    // exit() has reset the flag. Set again, it keeps children from being removed one by one while
    // cleanup() walks over them.
    leaving_ = true;
    cleanup();
    // The stage takes over the node, so that a call still running on it can finish. Without a
    // stage it is destroyed on return.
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
    // Worked out while the old parent is still there. Only the position is converted; scale and
    // rotation stay as they are and now count below the new parent.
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
    // As in enter(). A child that is leaving already is skipped: what it has called may have brought us here.
    for (bool some = true; std::exchange(some, false);)
        for (std::size_t i = children_.size(); i-- > 0;)
            if (i < children_.size() && children_[i]->stage_ && !children_[i]->leaving_) {
                some = true;
                children_[i]->exit();
            }
    // By now the children have left, last to first, and the node still has its stage for onExit().
    stage_->touches_.forget(*this);
    guard("node that leaves", [this] { onExit(); });
    if (extras_)
        extras_->life.raise(Life::exit);
    // The slot is emptied and not erased, so the places that other nodes remember in busyAt_ stay
    // right.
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
    // Comes after the handlers, so that what is bound to the node can still hear of the cleanup.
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
    // The anchor is a share of the size, so the local matrix depends on it.
    moved_ = true;
    onResize();
    return *this;
}

Node& Node::filter(Filter look)
{
    // An empty filter needs no Extras made just to hold it.
    if (look.shade || extras_)
        extras().filter = std::move(look);
    return *this;
}

void Node::updateLocal() const
{
    const auto [sine, cosine] = rotation_ != 0 ? Turn(-rotation_) : Turn();
    // The anchor point must land on the position: for 100 by 40, anchored in the middle, unturned,
    // at scale 2 and position (200, 100), the offset is (200 - 100, 100 - 40) = (100, 60).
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
    // Tested in the node's own units, so the margin scales with it: 10 at scale 2 reaches 20 units
    // of the world.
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
        // Negative opacity counts as 0. Alpha 128 at opacity 128 gives 64; at 0 the whole subtree
        // is skipped, since descendants take this alpha too.
        shade.a = static_cast<std::uint8_t>(static_cast<float>(shade.a) * std::max(0.0f, opacity_) / 255 + 0.5f);
        if (shade.a == 0)
            return;
    }

    const Filter* const look = extras_ && extras_->filter.shade ? &extras_->filter : nullptr;
    if (!look)
        return renderTree(canvas, at, shade);
    if (look->reach > 0) {
        // The alpha is taken out of the shade and put on the finished layer, so that overlapping
        // parts fade as one picture and don't show through each other.
        const Color faded = Color().withAlpha(std::exchange(shade.a, std::uint8_t{255})).premultiplied();
        const Rect seen = boundsAt(at).grownBy(look->reach);
        canvas.pushClip(seen);
        canvas.beginLayer(seen.grownBy(look->reach)); // at its edge the filter looks as far again
        renderTree(canvas, at, shade);
        canvas.endLayer(Blend::normal, look, faded);
        return canvas.popClip();
    }
    // A filter inside another replaces it for this subtree, and the outer one is put back
    // afterwards.
    const Filter* const outer = canvas.filter();
    canvas.setFilter(look);
    renderTree(canvas, at, shade);
    canvas.setFilter(outer);
}

void Node::renderTree(Canvas& canvas, const Matrix& at, Color shade)
{
    // Without children visit() isn't called, so an override of it takes effect only on nodes that
    // have some.
    if (children_.empty())
        return draw(canvas, at, shade);
    Color below;
    if (colorReaches_)
        below = shade;
    // Fading always reaches the children, the colour only when colorReaches_ is set.
    below.a = shade.a;
    visit(canvas, at, shade, below);
}

void Node::visit(Canvas& canvas, const Matrix& at, Color shade, Color below)
{
    // Must come before behind_ is read. With z of -2, -1, 0 and 3 it is 2: two children are drawn,
    // then the node, then the other two.
    if (unsorted_)
        sortChildren();
    const std::size_t behind = static_cast<std::size_t>(behind_);
    for (std::size_t i = 0; i < behind; ++i)
        children_[i]->render(canvas, at, below);
    draw(canvas, at, shade);
    for (std::size_t i = behind; i < children_.size(); ++i)
        children_[i]->render(canvas, at, below);
}

}
