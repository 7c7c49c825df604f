/*
 * Walks through the rankings and takes pictures on the way: the first list, a further page, a
 * lord's profile, then another kind and the other tab. The steps build on each other.
 */
#include "tour/pull.h"
#include "tour/walk.h"
#include "ui/lists/list.h"

namespace vq
{

namespace
{

const Walk ranking{"ranking", "lord60", [](Visit& visit) {
                       visit.tap("reduceMore");
                       visit.tap("ranking");
                       visit.picture("power");
                       // Pulling at the list's end asks for more rows, so the walk waits before
                       // the next picture.
                       visit.part<QEScrollList>("ranks/rows").toBottom();
                       pullUp(visit, "ranks/rows");
                       visit.wait();
                       visit.picture("next-page");
                       visit.tap("rows/25", 1.5);
                       visit.picture("profile");
                       visit.tap("frame_close");
                       visit.tapTab("word_castleClass", "kinds");
                       visit.picture("castles");
                       visit.tapTab("word_warZone");
                       visit.picture("realms");
                   }};

}

}
