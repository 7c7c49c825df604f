/*
 * Walks through the peerage with two accounts and takes pictures on the way: one rises by winning
 * battles and buys in the store, the other looks at the ladder and then at the badge in the hub.
 */
#include "tour/hub_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// The game ships without the peerage.
void enterPeerage(Visit& visit, const std::string& account)
{
    visit.configure({{"PEERAGE", true}});
    visit.enter(account);
    visit.tap("lord");
    visit.tap("to_peerage");
}

void winBattles(Visit& visit)
{
    visit.ask("TestAction.note", {{"deed", "stage"}, {"what", "BR1_1"}, {"times", 200}});
    visit.waitFor("the news", [&] { return visit.find("flag") != nullptr; });
    visit.wait(1.2);
}

void rise(Visit& visit)
{
    enterPeerage(visit, "peer");
    visit.picture("ladder");
    winBattles(visit);
    visit.picture("prestige");
    // The news has to be closed first: winBattles waits for its flag, and one still standing would
    // end the second wait at once.
    visit.tap("close");
    winBattles(visit);
    visit.picture("new-title");
    visit.tap("close");
    visit.tap("shop");
    visit.tap("offers/11/buy");
    visit.picture("shop");
    visit.wait(2);
    visit.tap("offers/10/buy", 0.7);
    visit.picture("bought");
}

void atTheTop(Visit& visit)
{
    enterPeerage(visit, "highestPeer");
    visit.picture("ladder");
    visit.tidy();
    enterHub(visit);
    visit.wait(8); // until nobody stands before him
    visit.picture("badge");
}

const Walk peerageWalks[] = {{"peerage", Walk::atSignIn, rise}, {"peerage-top", Walk::atSignIn, atTheTop}};

}

}
