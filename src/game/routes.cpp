/*
 * Leads the player along a named route. goTo() follows `to` from row to row, tests the conditions
 * of each route it meets and gathers parameters on the way. At the last route lead() calls a
 * feature's answer or opens a view, after a change of scene if the route asks for one.
 * leadsAnywhere() follows the same chain without testing conditions or moving the player.
 */
#include "game/routes.h"

#include "core/log.h"
#include "game/game.h"

namespace vq
{

namespace
{

constexpr const char* downloadView = "app.View.BigPackage.BigPackageMainView";

// A parameter that is null in the row has to be given by whoever calls goTo: which lord, or which box.
bool tellsEnough(const Route& route, const Value& params)
{
    // Needs the parameters after goTo() has merged them, when each key of the row is present.
    return std::ranges::none_of(route.params.items(),
                                [&](const auto& it) { return it.value().is_null() && params.at(it.key()).is_null(); });
}

}

bool Routes::goTo(std::string_view key, Value params)
{
    const Table<Route>& routes = game_.device.tables.get<Route>();
    // An updated table may lead in a circle.
    for (std::size_t steps = 0; steps < routes.size(); ++steps) {
        const Route* route = routes.find(key);
        if (!route)
            break;
        if (!passes(*route))
            return false;
        Value all = route->params;
        // The caller's values win: a row with {id: null, tab: 1} and a call with {id: 7} give {id:
        // 7, tab: 1}. On the next route these win in turn.
        all.update(params);
        if (route->to.empty()) {
            if (!tellsEnough(*route, all))
                break;
            return lead(*route, all);
        }
        key = route->to;
        params = std::move(all);
    }
    printInfo("the route {} leads nowhere", key);
    return false;
}

bool Routes::leadsAnywhere(std::string_view key) const
{
    const Table<Route>& routes = game_.device.tables.get<Route>();
    const Route* route = routes.find(key);
    for (std::size_t steps = 0; route && !route->to.empty() && steps < routes.size(); ++steps)
        route = routes.find(route->to);
    // A circle ends the loop on a route that still has a `to`, and an unknown name ends it on
    // null; neither counts as a place.
    return route && route->to.empty() && isBuilt(*route);
}

bool Routes::isBuilt(const Route& route) const
{
    const Features& features = game_.device.features;
    // An empty target or scene asks for nothing. A target may be known as a feature's name or as a
    // view.
    return (route.target.empty() || features.targets.contains(route.target) || features.views.contains(route.target)) &&
           (route.scene.empty() || features.scenes.contains(route.scene));
}

bool Routes::passes(const Route& route)
{
    if (route.bigPackage && !game_.unlocks.reaches(Fact::packHere, 1, "big")) {
        game_.scenes.getScene()->views.open(downloadView);
        return false;
    }
    const std::string why = whyClosed(route);
    if (!why.empty())
        game_.prompts->showMsg(why);
    return why.empty();
}

std::string Routes::whyClosed(const Route& route) const
{
    const Unlocks& unlocks = game_.unlocks;
    // The first reason found is the one the player reads, so the order of these tests matters.
    std::string why;
    if (!route.unlock.empty())
        why = unlocks.whyLocked(route.unlock);
    if (why.empty() && !route.buy.empty())
        why = unlocks.whyNotForSale(route.buy);
    if (why.empty() && !route.building.empty() && !unlocks.reaches(Fact::buildingLevel, 1, route.building))
        why = tr("notUnlock_architecture");
    return why;
}

bool Routes::lead(const Route& route, const Value& params)
{
    const Features& features = game_.device.features;
    const std::string here = game_.unlocks.placeOf(game_.scenes.getScene()->getSceneId());
    if (!route.inside.empty() && route.inside != here)
        return false;

    const ViewArgs args = params.empty() ? ViewArgs() : ViewArgs(params);
    // May run only after the scene has changed, so it holds its own copy of the parameters. A
    // feature's answer goes before a view of the same name.
    std::function<void()> arrive;
    if (const auto answer = features.targets.find(route.target); answer != features.targets.end())
        arrive = [this, &answer = answer->second, params] { answer(game_, params); };
    else if (features.views.contains(route.target))
        arrive = [this, &route, args] { game_.scenes.getScene()->views.open(route.target, args); };

    const bool travels = !route.scene.empty() && route.scene != here;
    // Tested before anything moves, so that nobody is taken to a scene where the target is
    // unknown. Without travel, an empty target is fine and nothing opens.
    if (travels ? !isBuilt(route) : !route.target.empty() && !arrive) {
        printInfo("nobody answers for the route to {}{}", route.scene, route.target);
        return false;
    }
    if (travels) {
        // The step asks for the current scene when it runs, so the view opens in the new scene and
        // not in the one being left.
        if (arrive)
            game_.scenes.openViewInNextScene(route.scene, std::move(arrive));
        game_.scenes.enterNextScene(route.scene, args);
    } else if (arrive) {
        arrive();
    }
    return true;
}

}
