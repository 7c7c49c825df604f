/*
 * Walks through the windows of the fairies and takes pictures on the way. The first walk calls,
 * keeps house and exchanges in that order, and each part starts in the window where the one before
 * it ended. The other two go straight to a window by its route and look at a house without fairies
 * and at one without room. The names of parts and cells must fit what is on the screen at that
 * moment, so steps can't be moved freely.
 */
#include "fairy/model/sprite_mgr.h"
#include "tour/city_visit.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

Vec2 centreOf(Visit& visit, std::string_view path)
{
    return visit.part(path).worldPos();
}

// Both places are worked out before the drag begins, so what moves during it doesn't change where
// it ends. The wait comes before the next step reads the screen.
void drag(Visit& visit, std::string_view from, std::string_view to)
{
    visit.drag(centreOf(visit, from), centreOf(visit, to));
    visit.wait(1);
}

void callAndCollect(Visit& visit)
{
    visit.picture("pond");
    visit.tap("caller_1", 2);
    // Needs a waiting fairy with exactly this key, so it depends on the state in which the walk
    // starts.
    visit.tap("waiting/f0000007/pad", 0.3); // she is sleepy
    visit.picture("farewell");
    visit.wait(3);
    visit.tap("king");
    visit.picture("king");
    // The picture after this one shows the king, so the question has to be confirmed first.
    visit.tap("btn_msgbox_confirm");
    visit.picture("king-is-here");
    visit.tap("caller_4", 2);
    visit.tap("automatic", 3);
    visit.picture("automatic");
    visit.tap("collect", 0.3);
    visit.picture("collected");
    visit.wait(3);
}

void keepHouse(Visit& visit)
{
    visit.tap("warehouse");
    visit.picture("warehouse");
    // Cells are named by their place, not by the fairy in them. Once one has been dressed, the
    // same number may mean another fairy.
    drag(visit, "cells/2/seat", "seat_1");
    visit.picture("dressed");
    drag(visit, "cells/5/seat", "seat_2");
    visit.picture("one-of-a-kind");
    // The fairy now sits on seat_4, from where a later step takes her back to the warehouse.
    drag(visit, "seat_1", "seat_4");
    visit.tap("cells/2/seat");
    visit.picture("tips");
    visit.tapAt(visit.game().stage.centre() - Vec2{0, 300});
    drag(visit, "cells/1/seat", "cells/2/seat");
    visit.picture("lesson");
    // Confirms the lesson that the drag from cell 1 to cell 2 has asked about.
    visit.tap("btn_msgbox_confirm");
    visit.tap("lock");
    visit.tap("cells/2/seat");
    visit.tap("combine");
    visit.picture("all-lessons");
    visit.tap("btn_msgbox_confirm");
    visit.tap("cells/11/seat");
    visit.picture("more-room");
    visit.tap("btn_msgbox_confirm");
    drag(visit, "seat_4", "cells/4/seat");
    visit.picture("in-order");
}

void exchange(Visit& visit)
{
    // The walk comes here from the warehouse, and has to go back to the callers before it can tap
    // the exchange.
    visit.tap("summon");
    visit.tap("exchange");
    visit.picture("exchange");
    // The part is named by the id of the offer, so the table of offers must hold FAIRY4_5.
    visit.tap("offers/FAIRY4_5/buy", 0.6);
    visit.picture("exchanged");
    visit.wait(3);
}

const Walk fairyWalks[] = {{"fairies", "fairyFriend",
                            [](Visit& visit) {
                                tapRing(visit, "B21", "fairies");
                                visit.wait(1.5);
                                callAndCollect(visit);
                                keepHouse(visit);
                                exchange(visit);
                            }},
                           {"fairies-none", "lord19",
                            [](Visit& visit) {
                                // This walk taps a caller's bed and opens the warehouse, but
                                // confirms nothing.
                                visit.game().routes.goTo("city_fairies");
                                visit.wait(1.5);
                                visit.picture("pond");
                                visit.tap("bed_2");
                                visit.picture("asleep");
                                visit.tap("warehouse");
                                visit.picture("warehouse");
                            }},
                           {"fairies-full", "fairyHouse", [](Visit& visit) {
                                visit.game().routes.goTo("fairy_warehouse");
                                visit.wait(1.5);
                                // Goes from one cell to another like a lesson, yet the picture
                                // after it is of a scrolled list.
                                visit.drag(centreOf(visit, "cells/9/seat"), centreOf(visit, "cells/1/seat"));
                                visit.wait(1);
                                visit.picture("scrolled");
                                visit.tap("summon");
                                visit.tap("collect", 0.5);
                                visit.picture("no-room");
                            }}};

}

}
