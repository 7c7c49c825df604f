#pragma once

#include "scene/node.h"

// People and beasts that move by their joints:
//
//     Figure& knight = field.add<Figure>("MS1", "blue");
//     knight.face(Facing::back).play("attack", [&] { knight.loop("stand"); });
//     dialog.add<Figure>(bustOf("H5"));
//
// Models: heroes "MH5", creeps "MCH1", "MSH1", the same for showing large "large_MH5" (front only); soldiers "MS1" with
// a camp, monsters "MC1"; lords "Actor_1001"; the hub's people "model_10001"; townsfolk "folk_1" to "folk_6"; beasts
// "horse", "wolf", "dragon", "catapult", "coach"; busts, see bustOf.
//
// Moves: "stand", "run", "walk", "attack", "skill", "hurt", "hurt2", "dead", "float", "cheer", "work", "fun", "idle".

namespace vq
{

// Unless it is mirrored, a figure seen from the front looks down to the left, from the back up to the right, and from
// the side to the left.
enum class Facing : std::uint8_t { front, back, side };

// What a lord has on beside his clothes, each a model of its own: "Weapon_1101", "Wing_1201", "Mounts_1".
enum class Gear : std::uint8_t { weapon, wing, mount };

// One node, however many parts it has. Its feet stand at its position, and its size is that of the figure at rest;
// given another size, it is fitted in. Filters, colour and opacity work on it as on one picture, and it stands still
// while the node is paused. It needs the node's frame step itself, so don't call onFrame on it.
class Figure : public Node
{
public:
    // In a layout: { "figure": "guard", "model": "MS1", "camp": "blue", "move": "run", "anchor": "bottom" }
    struct Options {
        std::string model;
        std::string camp;
        std::string move = "stand";
        bool back = false;
        bool mirrored = false;
        static void fields(auto& f)
        {
            f("model", &Options::model);
            f("camp", &Options::camp);
            f("move", &Options::move);
            f("back", &Options::back);
            f("mirrored", &Options::mirrored);
        }
    };

    // It starts out standing, seen from the front. Without a model it shows nothing.
    explicit Figure(std::string_view model = {}, std::string_view camp = {});
    explicit Figure(const Options& options);
    ~Figure() override;

    // ---- What it wears. Each may change in the middle of a move.

    // The camp, "blue" or "red", counts for the models that have camps' colours; they are blue unless told. A model
    // that nobody knows shows nothing and counts as a missing picture.
    Figure& costume(std::string_view model, std::string_view camp = {});
    // An empty model takes it off. On a mount all moves keep their names.
    Figure& wear(Gear gear, std::string_view model);
    static bool exists(std::string_view model);

    Figure& face(Facing facing, bool mirrored = false);
    // One of the eight directions of a map: 1 is north, 3 east, and so on around the clock.
    Figure& faceDirection(int direction);
    // The nearest of them to a way on the screen.
    Figure& faceAlong(Vec2 way);
    Facing facing() const { return facing_; }
    bool mirrored() const { return mirrored_; }

    // ---- What it does. A new move replaces the one that plays, whose end is then never told.

    // For ever. The move that already goes round isn't started anew.
    Figure& loop(std::string_view move);
    // The last pose stays. A move that it doesn't have is a moment of standing.
    Figure& play(std::string_view move, std::function<void()> done = {}) { return play(move, 1, std::move(done)); }
    Figure& play(std::string_view move, int times, std::function<void()> done = {});
    // Stands still in the pose so many seconds into a move.
    Figure& hold(std::string_view move, double seconds = 0);
    // Goes on by so many seconds, so that a crowd doesn't move as one.
    Figure& skip(double seconds);
    // Its own factor on time; 0 freezes it.
    Figure& speed(float factor);

    const std::string& move() const { return move_; }
    bool has(std::string_view move) const;
    // In seconds, a whole number of frames of 1/24 s; 0 for a move that it doesn't have.
    double lengthOf(std::string_view move) const;

    // Where "feet", "chest", "head", "top" (above the hat) or "hand" (the weapon's) is now, in the node's own units:
    // the place for a child, or for worldOf.
    Vec2 point(std::string_view name) const;

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;
    Rect ownBoundsAt(const Matrix& at) const override;

private:
    struct State;

    void dressed();

    std::unique_ptr<State> state_;
    std::string move_;
    Facing facing_ = Facing::front;
    bool mirrored_ = false;
};

// The model of a speaker's bust, 400 by 300, which breathes and blinks: of a hero "H5", a creep "CH1", one of the
// story's people "10015", or "self", the player's lord with this head. Who has none gets "bust_default". There is a
// still picture of the same name.
std::string bustOf(std::string_view id, int lordImageId = 1001);

// The name of a model's still picture, for lists and icons.
// The feet stand at its middle, an eighth above its edge.
std::string stillOf(std::string_view model, std::string_view camp = {});

}
