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
    // Something has been opened or closed. A second tap in the same place was meant for what the player saw there, so
    // it is lost: any for a quarter of a second, and for half a second one that would press something else than the
    // first. A third one counts, and so does a drag after that quarter. The cross of the next window, the next line of
    // a talk and the next row of a list count as the same as the first.
    void loseDoubleTap();
    // A request goes out. If it is a tap that sends it, a second one is lost for a quarter of a second, too: it would
    // ask for the same again, or for what the answer has put there.
    void asksServer();
    // Lets the second tap on the same button count all the same, for steps that are meant to be repeated, as with
    // potions. Called by such a step when it has sent its request.
    void keepDoubleTap() { lastTouch_.shut = 0; }
    // Until the finger has rested for half a second, or has tapped in vain for more than a second, further taps in
    // this place press nothing in this list but the same button, or another one of its name. For buttons that are
    // tapped again and again while others take their place. What opens in front of the list can be tapped as ever.
    void keepToThis(const Node& list) { kept_ = {lastTouch_, list}; }
    // For as long, further taps in this place press nothing at all in this node. For something that costs and has come
    // up there, while the player may be tapping on without having seen it.
    void keepOff(const Node& node) { kept_ = {{.at = lastTouch_.at}, node}; }
    // To be called as a touch begins. In the place of the player's last tap it may press only the same button again, or
    // another one of its name. Returns whether it is in that place.
    bool narrowToLastTap(Vec2 at);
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

    // The player's last tap. A touch that lockTouch has cancelled doesn't count.
    struct LastTouch {
        Vec2 at;
        Weak<const Node> holder;
        std::string name;                   // of the holder
        double ago = 0;                     // since the finger was lifted
        double shut = 0, shutForOthers = 0; // seconds in which a second tap is lost: any, and one on another node

        // Whether a second tap on this node does what the player means: it is the same, or one of the same name has
        // come in its place.
        bool meant(const Node* node) const;
    };

    // What keepToThis or keepOff has asked for. The later call replaces the earlier one.
    struct Kept {
        LastTouch to;        // the tap that may be repeated; without a holder, none may
        Weak<const Node> in; // the node in which that holds
        double rest = 0;     // since the finger was last lifted there, also after a tap that was lost
        double vain = 0;     // since the last touch that wasn't lost for it, or since something opened or closed
    };

    // What filled the screen goes on filling it, and what stood in its middle stays there.
    static void follow(Node& node, const Size& before, const Size& now);

    Size size_;
    Insets covered_;
    Touches touches_;
    LastTouch lastTouch_;
    Kept kept_;
    bool isNarrowed_ = false; // narrowToLastTap was called for the touch that is beginning
    Holds touchLock_;
    std::vector<Node*> busy_;
    std::vector<Weak<Node>> leaving_;
    std::vector<std::unique_ptr<Node>> gone_; // may still be finishing a call; destroyed with the next step
    std::unique_ptr<Node> root_;
    float timeFactor_ = 1;
};

}
