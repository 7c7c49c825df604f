#pragma once

#include "game/red_dots.h"
#include "game/view_args.h"
#include "session/rules/unlocks.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

namespace vq
{

class Game;
class BaseView;
class BaseScene;
class GameScene;
class ModuleBase;
class Prompts;
struct WidgetKind;

// All that the program knows how to make, by name. Each feature has one function that adds its own; app calls them all
// at the start, and from then on nothing here changes.
struct Features {
    struct Manager {
        std::function<std::unique_ptr<ModuleBase>(Game&)> make;
        bool atLogin = false; // takes part in loading the player's data
    };
    struct Scene {
        std::function<std::unique_ptr<BaseScene>(Game&, const ViewArgs&)> make;
        std::vector<std::string> resources; // pictures and atlases loaded while the loading picture is shown
        std::vector<std::string> ahead;     // those of its windows, loaded while the player looks around
        std::function<std::vector<std::string>(Game&, const ViewArgs&)> resourcesOf; // more, for this visit
    };

    std::map<std::string, Manager, std::less<>> managers;
    std::map<std::string, std::function<std::unique_ptr<BaseView>(Game&)>, std::less<>> views;
    std::map<std::string, Scene, std::less<>> scenes;
    std::function<std::unique_ptr<Prompts>(Game&)> prompts;
    // Kinds of parts for layouts, beside the common ones; see registerWidget in ui/layout.h.
    std::map<std::string, std::shared_ptr<const WidgetKind>, std::less<>> widgets;

    // Each is called whenever a scene of the game proper is entered.
    std::vector<std::function<void(GameScene&)>> inEveryScene;
    // Opens or closes the developers' console, at the backquote key.
    std::function<void(Game&)> console;

    // `of` says which task, building or pack is meant.
    using Answer = std::function<int(Game&, const std::string& of)>;
    std::map<Fact, Answer> facts;
    std::vector<RedDotRow> redDots;
    // Places that a route can't just open as a view.
    using Target = std::function<void(Game&, const Value& params)>;
    std::map<std::string, Target, std::less<>> targets;

    // A manager class names its key: `static constexpr const char* key = "mailMgr";`
    template <class M>
    void manager(bool atLogin = false)
    {
        manager<M>(atLogin, make<ModuleBase, M>);
    }
    template <class M>
    void manager(bool atLogin, std::function<std::unique_ptr<ModuleBase>(Game&)> create)
    {
        add(managers, M::key, {std::move(create), atLogin});
    }
    template <class V>
    void view(const std::string& path)
    {
        add(views, path, make<BaseView, V>);
    }
    // A view whose constructor needs more than the game.
    void view(const std::string& path, std::function<std::unique_ptr<BaseView>(Game&)> make)
    {
        add(views, path, std::move(make));
    }
    template <class S>
    void scene(const std::string& name, std::vector<std::string> resources = {}, std::vector<std::string> ahead = {})
    {
        add(scenes, name, {make<BaseScene, S, const ViewArgs&>, std::move(resources), std::move(ahead)});
    }
    // Whoever owns a fact answers for it.
    void fact(Fact fact, Answer answer)
    {
        require(facts.emplace(fact, std::move(answer)).second, "two features answer for one fact");
    }
    // By the name that table jump_entry has for it.
    void target(const std::string& name, Target open) { add(targets, name, std::move(open)); }

private:
    // A second one of the same name would take the first one's place without a word.
    template <class Made>
    static void add(std::map<std::string, Made, std::less<>>& all, const std::string& name,
                    std::type_identity_t<Made> made)
    {
        require(all.emplace(name, std::move(made)).second, "two parts of the program are called " + name);
    }
    template <class Base, class Made, class... Args>
    static std::unique_ptr<Base> make(Game& game, Args... args)
    {
        return std::unique_ptr<Base>(new Made(game, args...));
    }
};

}
