#include "arena/model/arena_mgr.h"
#include "tour/tower_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk arenaWalk{"arena", "gladiator", [](Visit& visit) {
                         visit.game().routes.goTo("ARENA");
                         awaitView(visit, "app.arena.view.ArenaMainView");
                         visit.wait(2);
                         visit.picture("main");
                     }};

const Walk grandArena{"arena-grand", "gladiator", [](Visit& visit) {
                          visit.game().routes.goTo("CROSS_ARENA");
                          awaitView(visit, "app.CrossArena.view.CrossArenaMainView");
                          visit.wait(2);
                          visit.picture("main");
                      }};

}

}
