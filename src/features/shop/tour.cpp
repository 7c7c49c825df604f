/*
 * Walks three players through the exchange shops and takes a picture at each stage. The first
 * buys, then refreshes ten times; the second has no coins; the third finds the shops locked. Each
 * step relies on the screen that the step before it left, so their order matters.
 */
#include "tour/tower_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk shops{"shops", "coinCollector", [](Visit& visit) {
                     visit.game().routes.goTo("exchange_store");
                     awaitView(visit, "app.View.store.ExchangeShopView");
                     visit.picture("exchange");
                     visit.tapTab("panel_key_2", "shops");
                     visit.tap("go");
                     awaitView(visit, ChallengeDungeonMgr::SHOP);
                     visit.picture("towers");
                     // The card is found by the id of the first offer on the shelf at this moment,
                     // so the shelf must have arrived and must not be empty.
                     visit.tap("offers/" + visit.get<ChallengeDungeonMgr>().shop.shelf->offers.front().id + "/buy");
                     visit.picture("bought");
                     visit.wait(4);
                     visit.picture("sold-out");
                     visit.tap("refresh");
                     visit.picture("question");
                     visit.tap("btn_msgbox_confirm");
                     visit.picture("other-goods");
                     // With the refresh above this makes ten. Each needs a price, because a free
                     // one asks no question to confirm.
                     for (int more = 0; more < 9; ++more) {
                         visit.tap("refresh");
                         visit.tap("btn_msgbox_confirm");
                     }
                     visit.picture("no-more");
                 }};

// Before he has earned a coin.
const Walk poor{"shops-poor", "lord19", [](Visit& visit) {
                    visit.game().routes.goTo("dungeon_shop");
                    visit.wait(2);
                    visit.picture("no-coins");
                }};

// And before any shop is open to him.
const Walk young{"shops-locked", "recruit", [](Visit& visit) {
                     visit.game().routes.goTo("exchange_store");
                     visit.wait();
                     visit.picture("locked");
                 }};

}

}
