/*
 * Fills the screen with models in a grid, one page for each stop of the walk "figures". A stop
 * makes a Parade, which lays a ground over the current scene and gives each model the next cell,
 * row by row. The Parade is gone when the stop returns, but its nodes belong to the scene and
 * stay. Columns and rows are chosen for the number of models: beyond the last cell the places go
 * on below the screen.
 */
#include "showcase.h"

#include "game/game.h"
#include "scene/figure.h"
#include "scene/gpu/filters.h"
#include "scene/sprite.h"
#include "scene/text/label.h"

namespace vq
{

namespace
{

// A meadow over the whole screen, on which figures stand in rows from the top left.
class Parade
{
public:
    // The cells divide a screen of 960 by 640, the size that the ground gets too: 8 columns and 4
    // rows give cells of 120 by 160.
    Parade(Game& game, int columns, int rows, float scale)
        : ground_(game.scenes.getScene()->addChild(std::make_unique<Sprite>("plain"), aboveAll)),
          columns_(columns), cell_{960.0f / static_cast<float>(columns), 640.0f / static_cast<float>(rows)},
          scale_(scale)
    {
        ground_.size(960, 640).anchor(0, 0).color(rgb(0x8fb868));
    }

    Figure& add(std::string_view model, const std::string& caption = {}, std::string_view camp = {})
    {
        // Asked for once and used for both figure and caption, as each call of nextPlace moves on
        // by a cell.
        const Vec2 place = nextPlace();
        Figure& figure = ground_.add<Figure>(model, camp);
        figure.setScale(scale_).pos(place.x, place.y + 16);
        ground_.add<Label>(caption, 11.0f, rgb(0x203010)).pos(place.x, place.y + 7);
        // Returned so that callers can dress, turn or hold the figure in the same statement.
        return figure;
    }

    // All of a family: "MH" and 31 are "MH1" to "MH31".
    void addAll(std::string_view family, int last, int first = 1, std::string_view camp = {})
    {
        // Both ends count, so 10001 to 10015 are 15 figures. The last number comes first in the
        // parameters, because the first one has a default.
        for (int number = first; number <= last; ++number)
            add(fmt::format("{}{}", family, number), std::to_string(number), camp);
    }

    void addStill(std::string_view model)
    {
        // Anchored at the middle of its lower edge, the picture stands on the bottom of its cell.
        // There is no caption to leave room for.
        ground_.add<Sprite>(stillOf(model)).anchor(0.5f, 0).setScale(scale_).pos(nextPlace());
    }

private:
    static constexpr int aboveAll = 100000;

    // The bottom middle of the next free cell. With cells of 120 by 160 in 8 columns, cell 9 lies
    // in column 1 and row 1, which gives x = 120 * 1.5 = 180 and y = 640 - 160 * 2 = 320. The row
    // is an integer division, done before the cast.
    Vec2 nextPlace()
    {
        const int cell = count_++;
        return {cell_.x * (static_cast<float>(cell % columns_) + 0.5f),
                640 - cell_.y * static_cast<float>(cell / columns_ + 1)};
    }

    Node& ground_;
    int columns_;
    Vec2 cell_;
    float scale_;
    int count_ = 0;
};

// Each move at two moments, seen from the front and the back.
void moves(Game& game, std::string_view model, float scale)
{
    // Two sides, two moments and ten moves fill the 40 cells exactly, so each row is one side at
    // one moment. Another move needs another column.
    Parade parade(game, 10, 4, scale);
    for (const Facing facing : {Facing::front, Facing::back})
        for (const double part : {0.33, 0.65})
            for (const char* move :
                 {"stand", "walk", "run", "attack", "skill", "hurt", "hurt2", "float", "cheer", "dead"}) {
                Figure& figure = parade.add(model, move).face(facing);
                // The moment is a part of the move's own length, so short and long moves are
                // caught equally far on: a length of 1.2 is held at 0.78 for 0.65.
                figure.hold(move, figure.lengthOf(move) * part);
            }
}

// Ten suits, as many as wardrobe and stills have columns, so that each lord gets a row. The
// numbers have gaps, hence a list and no range.
constexpr std::array suits{1, 2, 3, 4, 5, 7, 8, 10, 11, 12};
constexpr std::array stable{1, 2, 3, 4, 5, 6, 7, 8, 501, 502, 503, 504, 505, 506, 507, 512};

void wardrobe(Game& game)
{
    Parade parade(game, 10, 4, 0.8f);
    // Lord 2000 in suit 3 is Actor_2003 with Weapon_2103 and Wing_1203. Wings are numbered without
    // the lord, so the first two lords share them.
    for (const int lord : {1000, 2000, 3000})
        for (const int suit : suits)
            parade.add(fmt::format("Actor_{}", lord + suit), std::to_string(lord + suit))
                .wear(Gear::weapon, fmt::format("Weapon_{}", lord + 100 + suit))
                .wear(Gear::wing, lord == 3000 ? "" : fmt::format("Wing_{}", 1200 + suit));
    for (int direction = 1; direction <= 8; ++direction)
        parade.add("Actor_1001", std::to_string(direction))
            .wear(Gear::wing, "Wing_1201")
            .faceDirection(direction)
            .hold("run");
}

void mounts(Game& game)
{
    Parade parade(game, 8, 3, 0.74f);
    // The remainder deals the riders out in turn: mount 1 carries Actor_2001, mount 501 carries
    // Actor_1001. These 16 and the 8 directions below fill the grid.
    for (const int mount : stable)
        parade.add(fmt::format("Actor_{}001", mount % 3 + 1), std::to_string(mount))
            .wear(Gear::mount, fmt::format("Mounts_{}", mount));
    // Each direction is held a little later in the run, from 0.12 to 0.96, so the legs differ.
    for (int direction = 1; direction <= 8; ++direction)
        parade.add("Actor_3001").wear(Gear::mount, "Mounts_1").faceDirection(direction).hold("run", direction * 0.12);
}

void stills(Game& game)
{
    Parade parade(game, 10, 5, 0.75f);
    for (const int lord : {1000, 2000, 3000})
        for (const int suit : suits)
            parade.addStill(fmt::format("Actor_{}", lord + suit));
    for (const int mount : stable)
        parade.addStill(fmt::format("Mounts_{}", mount));
    for (const char* model : {"horse", "dragon", "coach"})
        parade.addStill(model);
}

void looks(Game& game)
{
    Parade parade(game, 6, 2, 1.7f);
    for (const char* model : {"MH5", "MH24"}) {
        parade.add(model, "grey").filter(greyFilter());
        parade.add(model, "ice").filter(shaderFilter("blue"));
        parade.add(model, "gold").filter(shaderFilter("gold"));
        parade.add(model, "hue").filter(hueFilter());
        parade.add(model, "outline").hold("attack", 0.42).filter(outlineFilter());
        parade.add(model, "fading").opacity(128);
    }
}

void busts(Game& game, std::initializer_list<std::tuple<const char*, int, int>> families)
{
    Parade parade(game, 8, 4, 0.44f);
    // The tuples name the first number before the last, and addAll takes them the other way round.
    for (const auto& [family, first, last] : families)
        parade.addAll(family, last, first);
}

void figureRooms(Visit& visit)
{
    visit.stop("heroes", [](Game& game) { Parade(game, 8, 4, 1.15f).addAll("MH", 31); });
    visit.stop("heroes-from-behind", [](Game& game) {
        Parade parade(game, 8, 4, 1.15f);
        // addAll returns no figures to turn, so the family is gone through here.
        for (int hero = 1; hero <= 31; ++hero)
            parade.add(fmt::format("MH{}", hero)).face(Facing::back);
    });
    // Each bust has a page of its own, so a phone holds no more than a third of them.
    visit.stop("hero-busts", [](Game& game) { busts(game, {{"hero_bust_H", 1, 11}}); });
    visit.stop("hero-busts-middle", [](Game& game) { busts(game, {{"hero_bust_H", 12, 21}}); });
    visit.stop("hero-busts-late", [](Game& game) { busts(game, {{"hero_bust_H", 22, 31}}); });
    visit.stop("creep-busts", [](Game& game) { busts(game, {{"creeps_bust_CH", 1, 13}, {"creeps_bust_SH", 1, 1}}); });
    visit.stop("other-busts", [](Game& game) {
        busts(game, {{"npc_bust_", 10001, 10015},
                     {"lord_bust_", 1001, 1001},
                     {"lord_bust_", 2001, 2001},
                     {"lord_bust_", 3001, 3001}});
    });
    visit.stop("large", [](Game& game) {
        Parade parade(game, 4, 2, 0.9f);
        for (const char* who : {"MH1", "MH5", "MH10", "MH15", "MH23", "MH28", "MH30", "Actor_2001"})
            parade.add(fmt::format("large_{}", who));
    });
    visit.stop("armies", [](Game& game) {
        Parade parade(game, 15, 5, 1.15f);
        // The 1 is spelled out only because the camp stands behind it in the parameters.
        parade.addAll("MS", 20, 1, "blue");
        parade.addAll("MS", 20, 1, "red");
        parade.addAll("MC", 25);
        parade.addAll("folk_", 6);
    });
    visit.stop("others", [](Game& game) {
        Parade parade(game, 9, 4, 1);
        parade.addAll("MCH", 13);
        parade.addAll("model_", 10015, 10001);
        for (const char* model : {"MSH1", "horse", "wolf", "boar", "dragon", "catapult", "coach"})
            parade.add(model, model);
    });
    visit.stop("moves-hero", [](Game& game) { moves(game, "MH5", 0.95f); });
    visit.stop("moves-witch", [](Game& game) { moves(game, "MH1", 0.95f); });
    visit.stop("moves-soldier", [](Game& game) { moves(game, "MS7", 1.4f); });
    visit.stop("moves-rider", [](Game& game) { moves(game, "MS13", 1.4f); });
    visit.stop("moves-beast", [](Game& game) { moves(game, "dragon", 0.9f); });
    visit.stop("wardrobe", [](Game& game) { wardrobe(game); });
    visit.stop("mounts", [](Game& game) { mounts(game); });
    visit.stop("stills", [](Game& game) { stills(game); });
    visit.stop("looks", [](Game& game) { looks(game); });
}

const Walk figuresWalk = showcase("figures", figureRooms);

}

}
