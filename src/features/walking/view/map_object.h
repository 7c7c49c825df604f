#pragma once

#include "core/value.h"
#include "scene/node.h"
#include "walking/rules/path_finder.h"

namespace vq
{

class Game;
class WalkingMap;
struct TextOptions;

// How names are written on a map.
TextOptions nameStyle(const char* colour);

// Whatever stands on a cell of a walking map, with its feet at its position. It is drawn in front of what stands
// further north, not at all while it is out of sight, and its body shows through on a transparent cell.
//
//     auto& box = map.place<MapObject>(cell, giftRow);
class MapThing : public Node
{
public:
    // (0, 0) until it is placed.
    Cell getGridPos() const { return cell_; }
    // On the centre of a cell, or on this very map pixel.
    virtual void mapMoveTo(Cell cell);
    void mapMoveToPixel(Vec2 point);

    // It stands on another cell now.
    Signal<Cell> movedTo;

    // A map draws all shadows first, then all bodies by their rows, then the rest: nobody's name is covered by who
    // stands before him, and each pass keeps to few atlases.
    enum class Pass { shadows, bodies, marks, titles, names, signs }; // marks, such as health, always show
    // The parent for what belongs to a pass. The thing's own children are its body.
    Node& drawnWith(Pass pass);

protected:
    // What fades on a transparent cell; shadows and names don't.
    void setBody(Node& body);
    // Throws for a thing that is on no map.
    WalkingMap& map() const;
    void visit(Canvas& canvas, const Matrix& at, Color shade, Color below) override;

    bool onGround_ = false; // it lies under the actor layer

private:
    friend class WalkingMap;
    friend class ActorLayer;
    class Group;

    void fadeBody();
    bool inSight(const Matrix& at) const;
    // What its writing covers in these passes, in its parent's units.
    Rect writing(std::initializer_list<Pass> passes) const;
    // A name goes at once, and comes back when there has been room for a while, or it would flicker in a crowd.
    void fadeNames(bool covered, float seconds);
    bool isNamed() const { return roomFor_ > 0.5f; }

    WalkingMap* map_ = nullptr;
    Weak<Node> body_;
    Cell cell_;
    bool byRow_ = true; // its z follows its row
    float roomFor_ = 1; // seconds since another writing covered its names
    std::array<Node*, static_cast<std::size_t>(Pass::signs) + 1> groups_{};
    std::optional<Pass> pass_; // none outside an actor layer: all is drawn at once
};

// Holds what stands on a map, and draws it pass by pass. Children that are no MapThing go with the bodies.
class ActorLayer final : public Node
{
public:
    ActorLayer();

protected:
    void visit(Canvas& canvas, const Matrix& at, Color shade, Color below) override;

private:
    void shareRoomForNames(float seconds);

    std::vector<MapThing*> seen_;  // in this frame
    std::vector<MapThing*> named_; // from the front to the back
    std::vector<Rect> written_;
};

// A kind of thing on a map that the lord can go to.
struct MapObjectRow {
    std::string picture;   // a picture, an animation that loops, or a figure that stands; empty for a body of its own
    Vec2 pictureAt;        // where its centre stands, or a figure's feet
    bool onGround = false; // it lies under everything that stands

    Rect tapArea;          // around its feet; empty for none
    std::string event;     // that a tap raises
    std::string field;     // of the event, which names the object
    bool outlined = false; // while it is pressed

    // Where the lord stops: so many cells from it; with a spread, on any free cell from 1 to so many further away in
    // both axes.
    Cell stop;
    int spread = 0;
};

// A thing that a row describes: a person, a portal, a box. What else it shows is added to it as children.
class MapObject : public MapThing
{
public:
    // Its id is what its event says under the row's field.
    MapObject(Game& its, MapObjectRow kind, Value named = {});

    const MapObjectRow row;
    const Value id;
    // A Figure, a Sprite, or an empty node for the object's own picture.
    Node& body() { return body_; }

    // Where the lord stops for it. With no free cell around, that is its own.
    Cell getAreaPos() const;
    // A free cell at most `reach` away in both axes, for a lord who arrives through this thing. It lies outside the
    // thing's tap area, so that he can be tapped there himself.
    Cell getEnterPos(int reach) const;

protected:
    Game& game;

private:
    void takeTaps();

    Node& body_;
};

}
