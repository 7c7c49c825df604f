/*
 * Walks through the store window as two different players and takes pictures on the way. The first
 * goes from tab to tab, buying or refreshing, while the second only tries a single purchase among
 * the deals. Both wait for the store view before they tap, and look up the offers to buy in
 * StoreMgr as they go, so the walks hold no fixed offer ids.
 */
#include "store/model/store_mgr.h"
#include "tour/tower_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk store{"store", "shopper", [](Visit& visit) {
                     visit.game().routes.goTo("Shop");
                     awaitView(visit, storeView);
                     visit.picture("deals");
                     // The shelf must hold at least one offer here, as back() has no meaning on an
                     // empty one.
                     visit.tap("offers/" + visit.get<StoreMgr>().deals.shelf->offers.back().id + "/buy");
                     visit.picture("question");
                     visit.tap("btn_msgbox_confirm", 5);
                     visit.tap("refresh");
                     visit.picture("other-deals");
                     visit.tapTab("word_HEROSTORE");
                     visit.picture("heroes");
                     visit.tap("way");
                     visit.picture("way-to-hero");
                     visit.tapAt({480, 620});
                     // Each refresh is confirmed before the next, so the picture shows the heroes
                     // after the fourth.
                     for (int times = 0; times < 4; ++times) {
                         visit.tap("refresh");
                         visit.tap("btn_msgbox_confirm");
                     }
                     visit.picture("other-heroes");
                     visit.tapTab("word_STONESTORE");
                     visit.picture("soul-stones");
                     // The number is the offer's type, from which the page names its cards, and
                     // not the place in the list.
                     visit.tap("slot_1/buy");
                     visit.tap("btn_msgbox_confirm", 5);
                     visit.picture("more-stones");
                     visit.tapTab("word_MESTERYSTORE");
                     visit.picture("mystery");
                     visit.tap("offers/" + visit.get<StoreMgr>().mystery.shelf->offers.front().id + "/buy");
                     visit.tap("btn_msgbox_confirm", 5);
                     visit.picture("bought");
                 }};

// Only the deals are open to him, and he has no clovers.
const Walk young{"store-young", "day1", [](Visit& visit) {
                     visit.game().routes.goTo("Shop");
                     awaitView(visit, storeView);
                     visit.picture("");
                     // No confirmation is tapped after this, so the last picture shows what the
                     // tap on buy itself led to.
                     visit.tap("offers/" + visit.get<StoreMgr>().deals.shelf->offers.back().id + "/buy", 2);
                     visit.picture("short");
                 }};

}

}
