/*
 * Stages the opening march on the city map: a short camera move that reports its arrival, heroes
 * who set off at intervals with their soldiers, and a block of monsters to face them.
 * startAttackMonster schedules movelist for each hero and starts the pan at once, so walkers and
 * camera run side by side and keep together by timing alone. A leader stays at the end of his way,
 * while his soldiers fade out and are removed.
 */
#include "city/view/map/prologue_march.h"

#include "city/model/city_signs.h"
#include "city/view/map/army_square.h"
#include "city/view/map/city_view.h"
#include "city/view/map/walkers.h"
#include "game/game.h"
#include "game/plot_event.h"

namespace vq
{

namespace
{

// Who marches when the player has no formation yet, and the troop type that follows each. Any other hero leads mages.
constexpr std::pair<std::string_view, int> marchers[] = {{"H6", 4}, {"H17", 1}, {"H27", 2},
                                                         {"H5", 3}, {"H11", 4}, {"H28", 5}};
constexpr double heroGap = 3;

void movelist(CityView& map, const std::string& hero)
{
    using namespace step;
    const auto* known = std::ranges::find(marchers, hero, &std::pair<std::string_view, int>::first);
    const int troopType = known == std::end(marchers) ? 4 : known->second;
    map.army().dismissHero(hero);
    Walker& leader = map.add<Walker>("M" + hero, heroScale);
    leader.name("marching_" + hero);
    leader.moveSequence(wayFrom({1855, 1060}, {{300, 150}, {440, -220}}), {}, 0, true);
    for (const float file : {0, 1, 2})
        for (const float rank : {0, 1, 2}) {
            // The nine form a slanted block: file 1, rank 2 starts at {1795 - 75, 1000 + 17.5 -
            // 35} = {1720, 982.5}.
            const Vec2 start = Vec2{1795, 1000} + Vec2{-25, 17.5f} * file + Vec2{-25, -17.5f} * rank;
            map.add<Walker>(soldierModel(troopType), soldierScale)
                .moveSequence(wayFrom(start, {rightUp(200), rightDown(180)}));
        }
}

}

void moveHeroToB2(CityView& map)
{
    const auto tell = [&game = map.game] { game.events.dispatchEvent({PlotEvent::PreCityMoveComplete}); };
    map.lookAt({1645, 920}, {.seconds = 0.2, .scale = 0.8f, .then = tell});
}

void startAttackMonster(CityView& map, std::function<void()> done)
{
    std::vector<std::string> heroes = map.game.get<CitySigns>().paradeHeroes;
    if (heroes.empty())
        for (const auto& [hero, troopType] : marchers)
            heroes.emplace_back(hero);
    // exchange hands out the old delay and stores the next, so the heroes start after 0, 3, 6
    // seconds and so on.
    for (double delay = 0; const std::string& hero : heroes)
        map.performWithDelay([&map, hero] { movelist(map, hero); }, std::exchange(delay, delay + heroGap));

    // The story goes on from the end of the pan, so no finger may stop it.
    Sound steps = map.game.device.music.playEffect("soldier_7_move");
    steps.loop();
    const Hold marching([steps]() mutable { steps.stop(); });
    // About 391 units at 100 a second make 3.9 seconds. Both pans take this time, so the second,
    // only 124 units long, is slower.
    const double seconds = Vec2{350, 175}.length() / Walker::marching;
    const auto pan = [&map, marching, seconds](Vec2 by, std::function<void()> then) {
        map.translate(
            by, {.seconds = seconds, .locksTouch = true, .even = true, .meanwhile = marching, .then = std::move(then)});
    };
    pan({-350, -175}, [pan, done = std::move(done)] { pan({-87.5f, 87.5f}, done); });
}

Node& addEnemyFormation(Node& map, const std::string& monster, int rows, int columns, Vec2 spacing)
{
    Node& block = map.add<Node>();
    for (int row = 1; row <= rows; ++row)
        for (int column = 1; column <= columns; ++column) {
            // With the default spacing row 1, column 1 stands at {120, 0} and column 2 at {180,
            // 30}. The lower one has the higher z, 0 against -30, and so covers the one behind it.
            const Vec2 at = Vec2{float(row + column), float(column - row) / 2} * spacing;
            block.add<Figure>("M" + monster).face(Facing::back, true).pos(at).z(static_cast<int>(-at.y));
        }
    return block;
}

}
