#pragma once

#include "core/holds.h"
#include "core/signal.h"
#include "scene/action.h"
#include "scene/gpu/canvas.h"
#include "scene/touch.h"

#include <limits>
#include <string>
#include <vector>

namespace vq
{

class Stage;

// Something on the stage: a place, a size and a look, and children that follow it. A node is owned by its parent;
// whoever else keeps one keeps a Weak<Node>. What is bound to a node ends when it leaves for good.
class Node : public Owner
{
public:
    Node() = default;
    Node(const Node&) = delete;
    Node& operator=(const Node&) = delete;
    virtual ~Node();

    // ---- The tree

    // Makes a child. Children stand in the order of their z, then of their arrival; those below 0 stand behind the
    // node.
    template <class T = Node, class... Args>
    T& add(Args&&... args)
    {
        return static_cast<T&>(addChild(std::make_unique<T>(std::forward<Args>(args)...)));
    }
    Node& addChild(std::unique_ptr<Node> child, int z = 0);

    // A child goes in front of its siblings of the same z.
    void toFront(Node& child);

    Node* parent() const { return parent_; }
    Stage* stage() const { return stage_; }
    const std::vector<std::unique_ptr<Node>>& children() const { return children_; }
    int z() const { return z_; }
    Node& z(int order);

    // The nearest descendant of that name, children first; null when there is none.
    Node* child(std::string_view name) const;
    const std::string& name() const;
    Node& name(std::string text);
    // Whether a layout has made and named it, and not the widget that it stands in.
    bool isLaidOut() const { return laidOut_; }
    void markLaidOut() { laidOut_ = true; }

    // Leaves for good at the next step of the stage; until then the node stays where it is, visible and touchable.
    void removeSelf();
    // Leaves for good at once. What is running on the node may finish its call. A node whose tree is leaving already
    // leaves with it.
    void removeNow();
    void removeAllChildren();
    // Moves below another parent and stays where it is on the screen, with its bindings, actions and children.
    Node& changeParent(Node& parent);
    std::unique_ptr<Node> detach();

    enum class Life { enter, exit, cleanup };
    // Any number of others may watch a node come on stage, leave it, and leave for good.
    Signal<Life>& life();

    // ---- Place and look. Setters can be chained.

    Vec2 pos() const { return position_; }
    Node& pos(Vec2 place)
    {
        position_ = place;
        moved_ = true;
        return *this;
    }
    Node& pos(float x, float y) { return pos(Vec2{x, y}); }
    // The point of the node that stands at its position and around which it turns: (0, 0) left bottom, (1, 1) right
    // top.
    Vec2 anchor() const { return anchor_; }
    Node& anchor(Vec2 point);
    Node& anchor(float x, float y) { return anchor(Vec2{x, y}); }
    const Size& size() const { return size_; }
    Node& size(Size size);
    Node& size(float width, float height) { return size(Size{width, height}); }
    Vec2 scale() const { return scale_; }
    Node& setScale(float both) { return setScale(both, both); }
    Node& setScale(float x, float y)
    {
        scale_ = {x, y};
        moved_ = true;
        return *this;
    }
    float rotation() const { return rotation_; }
    Node& rotation(float degrees)
    {
        rotation_ = degrees;
        moved_ = true;
        return *this;
    }
    bool visible() const { return visible_; }
    Node& visible(bool shown)
    {
        visible_ = shown;
        return *this;
    }
    // 0 to 255. Descendants fade with the node.
    float opacity() const { return opacity_; }
    Node& opacity(float value)
    {
        opacity_ = value;
        return *this;
    }
    // Multiplied with the picture's own colours. It stays with the node unless it is told to reach its descendants.
    Color color() const { return color_; }
    Node& color(Color value)
    {
        color_ = value;
        return *this;
    }
    Node& colorReachesChildren(bool reaches)
    {
        colorReaches_ = reaches;
        return *this;
    }
    // A look for the node and its descendants; an empty filter takes it off again.
    Node& filter(Filter look);

    // ---- Coordinates. The world is the stage's own, in design units.

    Matrix toParent() const;
    Matrix toWorld() const;
    Vec2 worldOf(Vec2 inside) const { return toWorld().apply(inside); }
    Vec2 fromWorld(Vec2 world) const { return toWorld().unapply(world); }
    // The position in world coordinates.
    Vec2 worldPos() const { return parent_ ? parent_->worldOf(position_) : position_; }
    // The node alone, in its parent's units.
    Rect bounds() const { return toParent().around({0, 0, size_.width, size_.height}); }
    // The node with all visible descendants, in world coordinates.
    Rect worldBounds() const { return boundsAt(toWorld()); }
    // The same for a node that stands at `at`.
    Rect boundsAt(const Matrix& at) const;
    bool containsWorld(Vec2 world, float margin = 0) const;

    // Draws the node with its descendants below what stands at `above`. The stage does it every frame.
    void render(Canvas& canvas, const Matrix& above = Matrix(), Color shadeAbove = Color());

    // ---- Time. Nothing runs while the node isn't on stage.

    static constexpr int noTag = std::numeric_limits<int>::min();
    // An action with a tag replaces the one that runs under it.
    void run(ActionPtr action, int tag = noTag);
    void stop(int tag);
    void stopAll();
    bool running(int tag) const;
    bool running() const { return !running_.empty(); }
    // For an action in the middle of its step: whether it was stopped by what it just did.
    bool interrupted() const
    {
        return stepping_ >= 0 && (!stage_ || running_[static_cast<std::size_t>(stepping_)].over);
    }
    void performWithDelay(std::function<void()> step, double seconds, int tag = noTag);
    // Calls again and again, first after one interval; with `times` that often.
    void schedule(std::function<void()> step, double interval, int times = 0, int tag = noTag);
    // Called every frame with the seconds since the last one. A node has one such step.
    void onFrame(std::function<void(float seconds)> step);

    enum class Reach { node, tree };
    // Actions and frame steps wait while anybody keeps a hold; siblings run on.
    [[nodiscard]] Hold pause(Reach reach = Reach::tree);
    bool paused() const { return holds_ > 0 || pausedTree_; }

    // ---- Touch. A node takes part once somebody listens; what lies below it then gets nothing, see Touch.

    // Sees every phase; whoever answers "began" with true gets the rest of this touch.
    void onTouch(TouchHandler handler);
    // The same before the node's children; false at "began" keeps the touch from the node and its children.
    void onTouchFirst(TouchHandler handler);
    // Nothing below the node can be touched through it.
    Node& stopTouches();
    // A tap that strays no more than 20 units.
    void onClick(std::function<void(const Touch&)> step);
    // A press: `step` comes every half second while it lasts, or once for a short one; `end` hears how often it came.
    void onLongClick(std::function<void()> step, std::function<void(int steps)> end = {});
    Node& enableTouch(bool enabled);
    bool takesTouches() const { return touchEnabled_ && extras_ && !extras_->touch.empty(); }
    // Whether nodes below the touched one stay untouched; true at first.
    Node& swallowTouch(bool swallows);

    // Touches so far outside the node still count as on it.
    Node& touchMargin(float units);

    // A key that is released goes from the front to the back until somebody answers true.
    void onKey(std::function<bool(const std::string& key)> handler);

protected:
    virtual void onEnter() {}
    virtual void onExit() {}
    virtual void onCleanup() {}
    virtual void onResize() {}

    // Draws the node itself. `shade` is its colour and opacity with all that comes from above, not premultiplied.
    virtual void draw(Canvas&, const Matrix&, Color) {}
    // Draws the node with its children, for those that put something around them: a clip, a mask, a texture.
    virtual void visit(Canvas& canvas, const Matrix& at, Color shade, Color below);
    // All that the node itself draws, for those that reach beyond their size.
    virtual Rect ownBoundsAt(const Matrix& at) const { return at.around({0, 0, size_.width, size_.height}); }
    // Whether a point of the world can touch or show what is inside: false outside a clip.
    virtual bool admits(Vec2) const { return true; }

private:
    friend class Stage;
    friend class Touches;

    struct Running {
        ActionPtr action;
        double elapsed = 0;
        int tag = noTag;
        bool begun = false;
        bool over = false;
    };

    // What most nodes never need.
    struct Extras {
        std::string name;
        Signal<Life> life;
        Filter filter;
        std::function<void(float)> frame;
        std::function<bool(const std::string&)> key;
        std::vector<std::shared_ptr<TouchHandler>> touch, touchFirst;
        float touchMargin = 0;
        bool swallows = true;
    };

    Extras& extras();
    void renderTree(Canvas& canvas, const Matrix& at, Color shade);
    void updateLocal() const;
    void enter(Stage& stage);
    void exit();
    void cleanup();
    bool onItsWayOut() const { return leaving_ || (parent_ && parent_->onItsWayOut()); }
    void refreshPause(bool above);
    void keepBusy();
    void step(float seconds);
    void sortChildren();

    Node* parent_ = nullptr;
    Stage* stage_ = nullptr;
    std::vector<std::unique_ptr<Node>> children_;
    std::unique_ptr<Extras> extras_;
    std::vector<Running> running_;

    Vec2 position_;
    Vec2 scale_{1, 1};
    Vec2 anchor_{0.5f, 0.5f};
    Size size_;
    float rotation_ = 0;
    float opacity_ = 255;
    mutable Matrix local_;
    Color color_;
    int z_ = 0;
    int behind_ = 0;          // how many children stand behind the node
    int busyAt_ = -1;         // the node's place in the stage's list of nodes with something to do
    int stepping_ = -1;       // which of the running actions is being carried out
    int holds_ = 0;           // on this node alone
    int treeHolds_ = 0;       // on its whole tree
    bool pausedTree_ = false; // by a hold on the tree here or above
    mutable bool moved_ = true;
    bool visible_ = true;
    bool colorReaches_ = false;
    bool touchEnabled_ = true;
    bool laidOut_ = false;
    bool unsorted_ = false;
    bool leaving_ = false; // with its whole tree
};

}
