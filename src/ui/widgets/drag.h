#pragma once

#include "scene/node.h"

namespace vq
{

// A box with the object that lies on it, if any. The object stands beside its box on the same parent, above it.
class QEDragItem : public Owner
{
public:
    // Tells kinds of boxes apart, as their owner likes.
    int group = -1;
    int index = -1;
    // Makes a copy of the object. If it is set, the box shows the copy while its object is dragged.
    std::function<std::unique_ptr<Node>()> copy;
    // Hears while a dragged object is over the box, so that it can light up.
    std::function<void(bool over)> lit;

    Node* getDragBox() const { return box_.get(); }
    Node* getDragObj() const { return object_.get(); }
    // Lays a new object on the box, or none; the one before leaves for good.
    void setDragObj(std::unique_ptr<Node> object);

private:
    friend class QEDrag;
    QEDragItem(Node& box, int above) : box_(box), above_(above) {}

    bool holds(Vec2 at) const;
    // Brings an object here from wherever it is.
    void seat(Node& object);

    Weak<Node> box_, object_;
    int above_;
};

// A sheet over the screen on which the player carries objects from box to box. The owner of the boxes is asked before
// an object is lifted and before it is put down, and hears of the rest. What the sheet doesn't take goes to the nodes
// below it.
class QEDrag : public Node
{
public:
    enum class Step {
        eDragUpBefore, // true lifts the object
        eDragUpAfter,
        eDragMoveBefore, // the object is about to leave its box
        eDragMove,
        eDragDownBefore, // true puts it down on `tagItem`; without one it goes back whatever the answer
        eDragDownAfter,
        eDragOnClicked, // it was only a tap
    };
    struct Event {
        Step step;
        QEDragItem& dragItem;
        Vec2 pos; // of the finger, in world coordinates
        QEDragItem* tagItem = nullptr;
        bool longpress = false;
    };

    struct Options {
        bool exchange = false;    // an object dropped on an occupied box changes places with the one there
        float touchOffsetDis = 0; // a finger that has gone this far drags; until then it taps
    };
    explicit QEDrag(const Options& options);
    QEDrag() : QEDrag(Options()) {}

    void registerStateChange(std::function<bool(const Event&)> change) { change_ = std::move(change); }

    // An object may be laid on the box now or later.
    QEDragItem& addDragItem(Node& box, std::unique_ptr<Node> object = nullptr, int group = -1, int above = 1);
    // The object stays where it lies.
    void removeDragItem(const QEDragItem& item);
    const std::vector<std::unique_ptr<QEDragItem>>& getDragItems() const { return items_; }
    QEDragItem* find(const Node& box) const;
    // A touch on this node lifts nothing.
    void addHinder(Node& node) { hinders_.emplace_back(node); }
    // Takes the objects away too, for boxes that are laid out anew.
    void removeDragAll();

protected:
    void onEnter() override;

    // The three parts of a touch. The first tells whether it is for the sheet.
    virtual bool touchBegan(Touch& touch);
    virtual void touchMoved(Touch& touch);
    virtual void touchEnded(const Touch& touch);

    // The boxes at a place that have something to lift; they may overlap.
    std::vector<Weak<QEDragItem>> occupied(Vec2 at) const;
    bool lift(QEDragItem& item, Vec2 at, bool longpress = false);
    bool lifted() const { return bool(source_); }
    bool tell(const Event& event) const { return change_ && change_(event); }

private:
    void carry(Vec2 at);
    void drop(Vec2 at);
    bool dropOn(QEDragItem& target, Vec2 at);
    void putBack();
    void light(const Vec2* at) const;

    Options options_;
    std::function<bool(const Event&)> change_;
    std::vector<std::unique_ptr<QEDragItem>> items_;
    std::vector<Weak<Node>> hinders_;

    int finger_ = none;
    static constexpr int none = -1;
    Weak<QEDragItem> source_; // where the lifted object belongs
    Weak<Node> carried_;      // the object once it has left its box
    Vec2 grip_;               // from the finger to the object
};

// The sheet of the formation screens. Heroes that aren't placed yet stand in a list which the same finger scrolls, so
// one of them is lifted only when the finger leaves the list, or rests.
class QEDragForFormation : public QEDrag
{
public:
    enum DRAG_GROUP { LIST_HERO, FMT_BOX, RECYCLE_BOX };

    QEDragForFormation() : QEDrag({.exchange = true, .touchOffsetDis = 15}) {}

protected:
    bool touchBegan(Touch& touch) override;
    void touchMoved(Touch& touch) override;
    void touchEnded(const Touch& touch) override;
    // Whether a finger that has gone this way wants to take something out of the list, and not to scroll it.
    virtual bool leavesList(Vec2 way) const;

private:
    Weak<QEDragItem> waiting_; // the hero of the list under a finger that hasn't made up its mind
};

}
