#pragma once

#include "core/record.h"

namespace vq
{

class Game;

// A way to a place of the game: what has to hold first, and what is there.
struct Route {
    static constexpr auto table = "jump_entry";

    std::string to;          // continues on another route, with the parameters given here
    bool bigPackage = false; // the large pack has to be here; if not, the window for its download opens
    std::string unlock;      // a feature that has to be open
    std::string buy;         // a row of buy_unlock
    std::string building;    // has to stand in the city
    std::string inside;      // leads on only from within this scene
    std::string scene;       // the player is taken there first
    std::string target;      // a view to open, or a name that a feature answers for
    Value params = Value::object();

    static void fields(auto& f)
    {
        f("to", &Route::to);
        f("bigPackage", &Route::bigPackage);
        f("unlock", &Route::unlock);
        f("buy", &Route::buy);
        f("building", &Route::building);
        f("inside", &Route::inside);
        f("scene", &Route::scene);
        f("target", &Route::target);
        f("params", &Route::params);
    }
};

// Leads the player from any screen to any other, by the name of a route: goTo("summon").
class Routes
{
public:
    explicit Routes(Game& game) : game_(game) {}

    // Whether the way was free. If not, the player has been told why.
    bool goTo(std::string_view key, Value params = Value::object());
    // Whether there is such a place, open or not. An updated table may name one that this program doesn't know.
    bool leadsAnywhere(std::string_view key) const;
    // The ways to get an item, by the numbers that the item tables have for them.
    bool accessRoute(int accessId, Value params = Value::object()) { return goTo(std::to_string(accessId), params); }

private:
    bool isBuilt(const Route& route) const;
    bool passes(const Route& route);
    std::string whyClosed(const Route& route) const;
    bool lead(const Route& route, const Value& params);

    Game& game_;
};

}
