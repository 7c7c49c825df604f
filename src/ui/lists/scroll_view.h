#pragma once

#include "core/record.h"
#include "scene/clip.h"
#include "scene/sprite.h"

namespace vq
{

enum class ScrollDirection { both, vertical, horizontal };
constexpr auto wordsOf(ScrollDirection)
{
    return std::array{"both", "vertical", "horizontal"};
}

// A window onto something larger that the player drags about. After a fast drag the content glides on, the faster the
// longer, until it has lost its speed or a finger stops it. Past an edge it follows the finger half as far, and springs
// back. What a touch hits inside gets it too, until the touch turns out to be a drag.
//
// Where the content stands is said by `scrolled`: how far it has gone from its beginning, right and down. At (0, 0) its
// left top corner is in the view's. It fades out where there is more to see.
class UIScrollView : public ClipRect
{
public:
    struct Options {
        ScrollDirection direction = ScrollDirection::vertical;
        float length = 0; // of the content along the direction; the view's own when it is 0
        bool bounce = true;
        bool bar = false; // shows where the player is while the content moves

        static void fields(auto& f)
        {
            f("direction", &Options::direction);
            f("length", &Options::length);
            f("bounce", &Options::bounce);
            f("bar", &Options::bar);
        }
    };
    explicit UIScrollView(const Options& options);
    UIScrollView() : UIScrollView(Options()) {}

    // What scrolls. A layout's children of the view stand here.
    Node& content() { return content_; }
    void contentSize(Size size);
    // Puts the content's children one below the other, the first on top, and makes the content as long as they need.
    void stack(float gap = 0);

    Vec2 scrolled() const { return scrolled_; }
    // With a time the content glides there, unless it is on its way already; `then` follows its arrival.
    void scrollTo(Vec2 place, double seconds = 0, std::function<void()> then = {});
    void scrollBy(Vec2 way, double seconds = 0, std::function<void()> then = {});
    void toBottom() { scrollTo(farthest()); }
    // Just as far as a node of the content needs to be seen whole.
    void scrollToNode(const Node& node, double seconds = 0);

    // Whether nothing of the content is hidden on that side.
    bool isSideLeft() const { return scrolled_.x <= nearly; }
    bool isSideRight() const { return scrolled_.x >= farthest().x - nearly; }
    bool isSideTop() const { return scrolled_.y <= nearly; }
    // The other way round: whether there is more to see below.
    bool isSideBottom() const { return scrolled_.y < farthest().y - nearly; }

    // Follows every change of `scrolled` and of the content's size, for arrows that lead to more.
    void onScroll(Owner& owner, std::function<void()> step) { moved_.bind(owner, std::move(step)); }
    // The player pulled so far past an edge, right and down, and let go; the content is still there.
    void onPulled(Owner& owner, std::function<void(Vec2 past)> step) { pulled_.bind(owner, std::move(step)); }

    // Switches the dragging only: what is inside can still be touched.
    void setScrollEnabled(bool enabled);

protected:
    // A drag has ended at this speed, in units a second; the content glides on or springs back.
    virtual void release(Vec2 speed);
    // The mouse wheel was turned by so many notches towards the end of the content.
    virtual void roll(float notches);
    virtual void contentMoved() {}
    void onResize() override;

    bool vertical() const { return direction_ != ScrollDirection::horizontal; }
    // A finger is on the content.
    bool held() const { return finger_ != none; }
    // The last place before the content springs back.
    Vec2 farthest() const;
    // Moves the content when the part above what is in sight has changed its length. Call `contentSize` afterwards: it
    // tells of the change.
    void shift(Vec2 way);
    // Nobody moves the content any more; what is past an edge springs back.
    virtual void settle();
    // Whether the content fades out at an edge beyond which there is more. Whole pages don't need that.
    void showMore(bool shown) { showsMore_ = shown; }
    Insets fade() const override;

    // The content is on its way by itself.
    static constexpr int slideTag = 4130;
    // A slower finger lets go of the content where it is.
    static constexpr float flickSpeed = 300;

private:
    static constexpr float nearly = 0.5f;

    bool touched(Touch& touch);
    void drag(Touch& touch);
    bool follows(Vec2 way) const;
    bool leftToInner(Vec2 way) const;
    bool isSure(const Touch& touch) const;
    Vec2 along(Vec2 way) const;
    Vec2 wayOf(Vec2 from, Vec2 to) const;
    Vec2 pulledBy(Vec2 way) const;
    Vec2 inside(Vec2 place) const;
    void place(Vec2 scrolled);
    void tell();
    void slide(Vec2 way, double seconds, Ease kind, std::function<void()> then);
    void showBar(bool shown);

    Node& content_;
    ScrollDirection direction_;
    float length_;
    bool bounce_;
    Sprite* bar_ = nullptr;
    Vec2 scrolled_;
    Vec2 told_; // `scrolled_` when it was last told
    Signal<> moved_;
    Signal<Vec2> pulled_;

    bool enabled_ = true;
    bool showsMore_ = true;
    int finger_ = none; // the one that the content follows
    static constexpr int none = -1;
    bool dragged_ = false;
    bool gliding_ = false;     // after a flick
    Weak<UIScrollView> inner_; // a view inside this one that the same finger is on
};

}
