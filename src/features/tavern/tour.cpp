/*
 * Walks through the tavern as a player would, tapping named parts and taking pictures on the way.
 * Two of the walks summon for gold and for diamonds, and the third plays single reveals without
 * the tavern. After a summon the walk hands over to watchCards, which returns only once "return"
 * is in sight, so the steps after it can start from the result.
 */
#include "hero/model/reveal.h"
#include "tavern/model/summon_mgr.h"
#include "tour/city_visit.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// Greets every hero that the lot brings, until the last card has turned.
void watchCards(Visit& visit)
{
    const auto inSight = [&](const char* name) { return visit.find(name) != nullptr; };
    while (true) {
        visit.waitFor("a hero or the last card", [&] { return inSight("tip") || inSight("return"); });
        if (!inSight("tip"))
            return visit.wait();
        visit.tap("tip", 1.6);
        // A hero who was there already opens a second window above his reveal, and that one goes
        // first.
        if (inSight("taken"))
            visit.tap("taken");
        visit.tap("ok");
    }
}

void gold(Visit& visit)
{
    lookAtBuilding(visit, "B15");
    visit.wait(3);
    visit.picture("bubble");
    tapBubble(visit, "B15", "summon");
    visit.picture("offers");
    visit.tap("gold_prizes");
    visit.picture("prizes");
    visit.tap("frame_close");
    visit.tap("gold_one", 1.9);
    visit.picture("show");
    watchCards(visit);
    visit.picture("one");
    visit.tap("return");
    visit.tap("gold_ten");
    watchCards(visit);
    visit.tap("gold_again");
    visit.picture("limit");
    visit.wait(2);
    visit.tap("return");
    visit.picture("waiting");
    // The number is read once and counted down here. The first pass starts from the offers and
    // taps "gold_one"; later ones find "return" still there after the cards and summon again from
    // the result.
    for (int left = visit.get<SummonMgr>().getCurSummonNum(); left > 0; --left) {
        visit.tap(visit.find("return") ? "gold_again" : "gold_one");
        watchCards(visit);
    }
    visit.tap("gold_again");
    visit.picture("used-up");
    visit.wait(2);
    visit.tap("return");
    visit.tap("close");
    visit.picture("left");
}

void diamonds(Visit& visit)
{
    tapBuilding(visit, "B15");
    visit.tap("top_prizes");
    visit.picture("prizes");
    visit.tap("frame_close");
    visit.tap("top_ten");
    visit.picture("question");
    visit.tap("btn_msgbox_confirm", 4.2);
    visit.picture("dealing");
    watchCards(visit);
    visit.picture("ten");
}

// The reveal of one hero by itself, since nobody can choose whom a summon brings.
void reveal(Visit& visit)
{
    visit.wait(3);
    playHeroAction(visit.game(), {"H15"});
    visit.wait(1);
    visit.picture("shadow");
    visit.wait(1);
    visit.picture("");
    visit.tap("tip", 1.6);
    visit.picture("scroll");
    visit.tap("ok");
    // A number above 0 brings up the window of stones at the end, which the first reveal did not
    // show.
    playHeroAction(visit.game(), {"H2", 30});
    visit.wait(2);
    visit.tap("tip", 1.6);
    visit.picture("again");
}

const Walk walks[] = {
    {"tavern-gold", "patron", gold},
    {"tavern-diamonds", "patron", diamonds, {1136, 640}},
    {"tavern-reveal", "patron", reveal},
};

}

}
