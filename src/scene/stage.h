#pragma once

#include "scene/node.h"

namespace vq
{

// Where the nodes live: it passes time to them, brings them touches and keys, and draws them. It needs no window, so a
// test can play on one.
class Stage
{
public:
    explicit Stage(Size size);
    Stage(const Stage&) = delete;
    Stage& operator=(const Stage&) = delete;
    ~Stage();

    Node& root() { return *root_; }
    const Size& size() const { return size_; }
    Vec2 centre() const { return {size_.width / 2, size_.height / 2}; }
    // `covered` is what the phone covers at each edge: with a notch, a rounded corner, a sign of its own.
    void resize(Size size, const Insets& covered = {});
    // Whatever is read or tapped stays in here; pictures behind it reach the edges of the screen.
    Rect safeArea() const;
    // What is covered of a node: of one that fills the screen. A smaller one stands in the safe area as a whole.
    Insets coveredIn(const Size& node) const { return node == size_ ? covered_ : Insets(); }

    // Lets time pass: actions and frame steps run, nodes that asked to leave go.
    void step(double seconds);
    void draw(Canvas& canvas);

    // How fast time passes for the nodes; sounds follow it too.
    float timeFactor() const { return timeFactor_; }
    void timeFactor(float factor) { timeFactor_ = factor; }

    void touchBegan(int finger, Vec2 at);
    void touchMoved(int finger, Vec2 at) { touches_.moved(finger, at); }
    void touchEnded(int finger, Vec2 at);
    void touchCancelled(int finger) { touches_.cancel(finger); }
    // Something else stands now where the player has just tapped. The second half of a double tap was meant for what
    // he saw there, so it is lost. Whoever taps on purpose needs longer, or taps once more.
    void loseDoubleTap() { lastTouch_.answered = true; }
    // A request goes out. If it is a tap that sends it, the second half of a double tap is lost, too: it would ask for
    // the same again, or for what the answer has put there.
    void asksServer() { lastTouch_.answered |= lastTouch_.ago == 0; }
    // But it counts where repeating is meant, as with potions. Said by such a step when it has sent its request.
    void keepDoubleTap() { lastTouch_.answered = false; }
    // A turn of the mouse wheel scrolls the list below the pointer, and stands in for two fingers that move apart
    // (above 0) or together.
    void wheel(Vec2 at, float turn);
    // A whole tap, for tests, tours and guides.
    void tap(Vec2 at);
    // While anybody keeps one of these, no touch begins, and those under way are cancelled.
    [[nodiscard]] Hold lockTouch() { return touchLock_.take(); }
    bool touchLocked() const { return touchLock_.held(); }

    // A key that was released: "back", "menu" or its name. True when some node answered it.
    bool key(const std::string& key);

private:
    friend class Node;

    bool offerKey(Node& node, const std::string& key);
    bool isSecondHalf(Vec2 at) const;

    struct LastTouch {
        Vec2 at;
        double ago = 0; // since the finger was lifted
        bool answered = false;
    };

    // What filled the screen goes on filling it, and what stood in its middle stays there.
    static void follow(Node& node, const Size& before, const Size& now);

    Size size_;
    Insets covered_;
    Touches touches_;
    LastTouch lastTouch_;
    Holds touchLock_;
    std::vector<Node*> busy_;
    std::vector<Weak<Node>> leaving_;
    std::vector<std::unique_ptr<Node>> gone_; // may still be finishing a call; destroyed with the next step
    std::unique_ptr<Node> root_;
    float timeFactor_ = 1;
};

}
