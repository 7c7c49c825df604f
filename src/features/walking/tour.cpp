/*
 * Plays two scenes on the hub's map and takes pictures of them. company runs a second game beside
 * the visit's own and watches its lord through the first map's crowd, waiting for each change to
 * show there before going on; looks puts avatars straight onto the map. Both place everybody
 * relative to the cell of the visit's own lord.
 */
#include "lord/model/fashion_mgr.h"
#include "tour/companion.h"
#include "tour/hub_steps.h"
#include "tour/walk.h"

#include <random>

namespace vq
{

namespace
{

// A second player comes, walks, dresses anew, speaks and goes.
void company(Visit& visit)
{
    WalkingMap& map = enterHub(visit).map();
    standAt(visit, {1810, 1130});
    const Cell here = map.getLordActor()->getGridPos();
    Companion other(visit, "lordSmith");
    other.game.get<HubMgr>().lastCell = {here.x + 9, here.y + 1};
    other.game.routes.goTo("camelot");
    // Looks him up afresh each time instead of keeping him, so the same call tells when he has
    // come and when he is gone.
    const auto him = [&] { return map.crowd.find(other.game.user.uid()); };
    visit.waitFor("the other player", him);

    dynamic_cast<CamelotScene&>(*other.game.scenes.getScene()).map().playerRunTo({here.x - 6, here.y});
    // The order was given in the other game, so the 0.6 seconds count only from when he runs on
    // this map.
    visit.waitFor("his walk", [&] { return him()->getState() == CamelotActor::STATE_RUN; });
    visit.wait(0.6);
    visit.picture("comes");

    for (const int piece : {1003, 1103, 1203})
        other.game.get<LordFashionMgr>().buyLordFashion({piece});
    visit.waitFor("his new suit", [&] { return him()->look().w != 0; });
    visit.wait(2);
    // say takes its words as plain text, so the tags belong in the picture as they are written.
    him()->say("Do you like my wings? They cost me <b>all</b> my silk.");
    visit.picture("dressed");

    other.game.user.enterCityScene();
    visit.waitFor("his leaving", [&] { return !him(); });
    visit.picture("gone");
}

// Each direction, on foot and mounted, and one whose look this game doesn't know. Then a throng of them.
void looks(Visit& visit)
{
    WalkingMap& map = enterHub(visit).map();
    standAt(visit, {1810, 1130});
    const Cell here = map.getLordActor()->getGridPos();
    const ActorOptions lords[] = {
        {{1005, 0, 1205, 1105}, "Northward"},     {{2008, 4, 2208, 2108}, "Wolfrider", "TT10"},
        {{3011, 0, 3211, 3111}, "Dawn", "TT1"},   {{1012, 8, 0, 1112}, "Dragonlord"},
        {{2002, 0, 2202, 2102}, "Fern", "TT30"},  {{3007, 503, 0, 3107}, "Snowdrift"},
        {{1006, 9, 1206, 1109}, "Old-fashioned"}, {{9001}, "Stranger"}};
    for (int i = 0; const ActorOptions& lord : lords) {
        constexpr int columns[] = {-10, -5, 5, 10};
        // The first four stand three rows above the lord and the next four three rows below, and
        // the columns leave his own free. Number 5 stands at -5, +3.
        CamelotActor& avatar = map.addAvatar({here.x + columns[i % 4], here.y - 3 + i / 4 * 6}, lord);
        // Directions count from 1, so the raised i runs through all eight of them.
        avatar.setDirection(static_cast<Direction>(++i));
        // Without a path he runs on the spot.
        avatar.changeState(CamelotActor::STATE_RUN);
    }
    visit.wait(1.2);
    visit.picture("all");

    const auto free = map.grid.freeAround(here, 0, 14);
    // Never seeded, so the numbers are the same in every run.
    std::minstd_rand chance;
    // The remainder by 7 leaves out the last entry, the stranger. Looks and directions pair up
    // anew until 56, so no two of the 40 are alike in both.
    for (std::size_t i = 0; i < 40; ++i)
        map.addAvatar(free[chance() % free.size()], lords[i % 7]).setDirection(static_cast<Direction>(1 + i % 8));
    visit.wait();
    visit.picture("throng");
}

const Walk walks[] = {{"walking-company", "lord60", company}, {"walking-looks", "lord60", looks}};

}

}
