#pragma once

#include "core/owner.h"
#include "scene/geometry.h"

#include <functional>
#include <memory>
#include <vector>

namespace vq
{

class Node;
class Stage;

struct Finger {
    int id = 0;
    Vec2 at;        // where it is now, in world coordinates
    Vec2 before;    // where it was at the phase before
    Vec2 start;     // where it came down
    float turn = 0; // of the mouse wheel, for the one that stands in for its pointer; above 0 away from the player
    Vec2 speed{};   // of late, in units a second; none once it has rested for a moment
};

// One phase of one finger, as a node gets it.
class Touch
{
public:
    enum class Phase { began, moved, ended, cancelled };

    Phase phase = Phase::began;
    Finger finger;
    // All fingers that the handler holds, this one included, for pinching and turning.
    std::vector<Finger> fingers;

    bool began() const { return phase == Phase::began; }
    bool moved() const { return phase == Phase::moved; }
    bool ended() const { return phase == Phase::ended; }
    bool cancelled() const { return phase == Phase::cancelled; }
    Vec2 at() const { return finger.at; }
    // One of those that stand in for the mouse wheel: one at the pointer that tells the turn, then two that pinch.
    bool byWheel() const { return finger.id < 0; }

    // Said at "began": the nodes below may take part in this touch as well.
    void passOn() { passedOn_ = true; }
    // Said at "moved": from now on the touch is this handler's alone; all others get "cancelled". A list takes the
    // touch from its rows this way once it is dragged. Said at "began" by a handler that comes first, it keeps the
    // touch from all that stands inside the node.
    void takeOver() { takenOver_ = true; }

private:
    friend class Touches;
    bool passedOn_ = false;
    bool takenOver_ = false;
};

using TouchHandler = std::function<bool(Touch&)>;

// Brings the fingers to the nodes. "ended" or "cancelled" always arrives, also when a node leaves in the middle.
class Touches
{
public:
    void began(Node& root, int finger, Vec2 at, float turn = 0);
    void moved(int finger, Vec2 at);
    void ended(int finger, Vec2 at);
    void cancel(int finger);
    void cancelAll();
    // Who has a finger's touch; of several the one farthest behind, and null when nobody has.
    const Node* holder(int finger);
    // Unless the finger drags something, its touch ends as "cancelled".
    void allowOnlyDrag(int finger);
    // Whether it would end so if the finger were lifted now.
    bool onlyDrags(int finger);
    // Time goes by for the fingers, which their speeds are measured in.
    void pass(float seconds);
    // The node is leaving or no longer takes touches.
    void forget(Node& node);

private:
    // One handler that takes part in one finger's touch.
    struct Part {
        Weak<Node> node;
        std::shared_ptr<TouchHandler> handler;
    };
    struct Held {
        Finger finger;
        std::vector<Part> parts;
        bool over = false;  // it may end while it is still being offered
        bool taken = false; // at its beginning
        bool onlyDrags = false;
        Vec2 step{};       // its way since the last frame
        Vec2 way{};        // and that of the frames before, of which older ones count less
        float seconds = 0; // that this way took
        float rest = 0;    // since it last moved
    };

    bool offer(Node& node, Held& held);
    bool ask(Node& node, const std::vector<std::shared_ptr<TouchHandler>>& handlers, Held& held, bool& passedOn);
    void tell(int finger, Touch::Phase phase);
    bool deliver(const Part& part, Touch::Phase phase, const Finger& finger, bool* passedOn = nullptr);
    Held* find(int finger);

    std::vector<std::shared_ptr<Held>> held_;
};

}
