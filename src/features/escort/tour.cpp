/*
 * Walks the escort's road from the cart to the far end, then opens the chests, with a picture at
 * each stop.
 */
#include "escort/model/escort_mgr.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk escort{"escort", "lord60", [](Visit& visit) {
                      visit.game().routes.goTo("escort");
                      // The scene may come some time after goTo returns, and dragging before that
                      // would miss the map.
                      visit.waitFor("the road", [&] {
                          return visit.game().scenes.getScene()->getSceneId() == EscortTreasureMgr::scene;
                      });
                      visit.wait(2);
                      visit.picture("cart");
                      // Twelve drags of 840 units make 10080, more than the road's 7000, so the
                      // last picture shows its end.
                      for (int drag = 0; drag < 12; ++drag)
                          visit.drag({900, 320}, {60, 320});
                      visit.wait(1);
                      visit.picture("end-of-the-road");
                      visit.open(EscortTreasureMgr::chooseBox);
                      visit.wait();
                      visit.picture("chests");
                  }};

}

}
