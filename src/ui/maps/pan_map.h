#pragma once

#include "scene/pinch.h"

#include <optional>

namespace vq
{

// A map larger than the screen, which the player drags, flings and pinches; a mouse does the same with its button and
// wheel. What is added to it stands in map units, from its left bottom. It is seen through its parent, whose size is
// the window, and no edge of it comes into sight. A drag that begins on a child takes the touch away from that child.
//
//     PanMap& map = add<PanMap>(PanMap::Options{.size = {3804, 2372}, .least = 0.6f, .most = 1.5f});
//     map.tapped.bind(*this, [this](Vec2 point) { walkTo(point); });
//     map.lookAt(castle.pos(), {.seconds = 0.5, .then = [this] { openGate(); }});
class PanMap : public Node
{
public:
    // A touch that strays further is no tap, and pans.
    static constexpr float tapReach = 10;

    struct Options {
        Size size;
        float least = 1; // the limits of a pinch
        float most = 1;
        float reach = tapReach;
    };
    explicit PanMap(Options options);

    // A tap that no child took, at this point of the map.
    Signal<Vec2> tapped;
    // Every phase of every finger, also of those that a child has.
    Signal<const Touch&> touched;

    // ---- The camera. A move ends the one before it, and so does a drag.

    struct Move {
        double seconds = 0;         // 0 is at once
        float scale = 0;            // 0 keeps it
        Vec2 screen{0.5f, 0.5f};    // where the point is to show, in parts of the window
        bool force = false;         // past the borders if need be; the next touch brings the map back
        bool locksTouch = false;    // the map and all on it take no touches meanwhile
        bool even = false;          // at one speed; otherwise it sets off and arrives softly
        Hold meanwhile;             // let go when the move arrives or is ended
        std::function<void()> then; // only when it arrives
    };
    void lookAt(Vec2 point) { lookAt(point, Move()); }
    void lookAt(Vec2 point, Move move);
    // Shifts the map by so many units of the window.
    void translate(Vec2 by, Move move);
    // How far lookAt would shift it, borders apart.
    Vec2 getLookAtTranslate(Vec2 point, const Move& move) const;
    void stopMove();
    bool moving() const;

    // The point of the map in the middle of the window, and all of it that is in sight.
    Vec2 getLookAt() const { return inSight().centre(); }
    Rect inSight() const;

    // Makes room for things around a point of the map that keep their size at any scale, as buttons do. `boxes` are
    // their places in units of the window, from the point. The map moves the shortest way to where nothing covers them.
    // If its borders don't let it go there, it is enlarged as much as it must be. Where whole boxes find no room, a
    // little of their edges may be covered, but they stay on the screen. Gives the scale that the map will have.
    float makeRoom(Vec2 around, const std::vector<Rect>& boxes, double seconds);

    // Remembers the camera for the way back, unless one is remembered already: so the outermost of several counts.
    void presaveMovePoint();
    void clearSavedPoint() { saved_.reset(); }
    std::optional<float> savedScale() const;
    // Goes back to it and forgets it. False when none is remembered.
    bool undoLookAt(std::function<void()> then = {});

    // Brings the edges out of sight at once; for the parent to call when its size has changed.
    void checkBorder();
    // Whether fingers move the map; taps count either way.
    void setMoveEnabled(bool enabled) { movable_ = enabled; }

protected:
    // At which the map still fills the window.
    float smallestScale() const;

private:
    struct Camera {
        Vec2 corner; // where the map's left bottom stands in the window
        float scale = 1;
    };

    Size window() const;
    Camera camera() const { return {pos(), scale().x}; }
    Camera withinBorders(Camera wanted) const;
    void show(Camera camera);
    void moveCamera(Camera to, Move move);
    bool follow(Touch& touch);
    void drag(Touch& touch);
    void fling(const Finger& finger);

    Options options_;
    Pinch pinch_;
    std::optional<Camera> saved_;
    Holds locks_;
    bool movable_ = true;
    bool dragged_ = false; // this touch is no tap any more
    bool pinched_ = false; // nor a fling
};

}
