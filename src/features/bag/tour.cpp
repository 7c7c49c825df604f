/*
 * Walks through the bag's windows as a player would, taking pictures at the steps worth seeing.
 * The functions get a Visit and drive it by taps on named nodes, or by calls into the game where a
 * window is to be opened directly. pickSome and useFromBag are steps that several walks share, and
 * the table at the end gives the walks their names and starting states. The order of taps matters,
 * since each one acts on what the one before has opened.
 */
#include "bag/model/gained.h"
#include "bag/model/item_mgr.h"
#include "tour/walk.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

void firstHero(Visit& visit)
{
    // Calls the manager directly instead of tapping through the bag, so that only the hero's
    // arrival is shown.
    visit.stop(
        "joins", [](Game& game) { game.get<UserItemMgr>().useItem("HC5", 1); }, 2);
}

// Two of three things in sight.
void pickSome(Visit& visit)
{
    auto& list = visit.part<QEScrollList>("goods");
    for (const auto& [key, goods] : visit.get<UserItemMgr>().goods)
        if (const Node* cell = list.getItem(key);
            cell && list.containsWorld(cell->worldBounds().centre()) && key.size() % 3 != 0)
            visit.tap(*cell, 0);
    // One wait serves all the taps above.
    visit.wait();
}

void pages(Visit& visit)
{
    visit.tap("btn_bag");
    visit.picture("all");
    visit.tapTab("word_lordEqu");
    visit.picture("equipment");
    for (const auto& [key, goods] : visit.get<UserItemMgr>().goods)
        if (goods.id == "EQ6_2")
            visit.tap("goods/" + key);
    visit.picture("equipment-other");
    visit.tap("sell");
    visit.picture("equipment-sell");
    visit.tap("frame_close");
    visit.tapTab("word_rankEq");
    visit.picture("ranks");
    visit.tapTab("word_materialScience");
    visit.picture("materials");
    visit.tapTab("word_other");
    visit.tap("goods/RES16");
    visit.picture("packs");
    visit.tap("use");
    visit.picture("packs-use");
    visit.tap("frame_close");
    visit.tap("sell");
    visit.picture("packs-sell");
}

void sale(Visit& visit)
{
    visit.tap("btn_bag");
    visit.tapTab("word_batchSale");
    visit.picture("");
    pickSome(visit);
    visit.picture("picked");
    // The sale needs no confirmation here, unlike taking apart, which asks a question after the
    // same button.
    visit.tap("go");
    visit.picture("sold");
}

void takingApart(Visit& visit)
{
    visit.tap("reduceMore");
    visit.tap("equip_resolve");
    visit.picture("");
    // The window opens on its first tab, rank equipment, so the lord's has to be chosen before
    // picking.
    visit.tapTab("word_lordEqu");
    visit.picture("lord");
    pickSome(visit);
    visit.picture("picked");
    visit.tap("go");
    visit.picture("question");
    visit.tap("btn_msgbox_confirm");
    visit.picture("done");
}

void useFromBag(Visit& visit, const std::string& item)
{
    // Clears up what an earlier use has left open, so that the way through the bag starts from the
    // same place.
    visit.tidy();
    visit.tap("btn_bag");
    visit.tap("goods/" + item);
    visit.tap("use");
    // Some items are used at once, while others first open a window with this button.
    if (visit.find("ok"))
        visit.tap("ok");
}

void uses(Visit& visit)
{
    // This item asks for a hero first, so it is confirmed below, after H1 has been chosen.
    useFromBag(visit, "EXPH4");
    visit.picture("heroes");
    visit.tap("heroes/H1");
    visit.tap("ok");
    visit.picture("heroes-fed");
    for (const auto& [name, item] :
         {std::pair{"box", "PARCEL2"}, {"pack", "RES16"}, {"box-and-word", "PARCEL5"}, {"card", "HC5"}}) {
        useFromBag(visit, item);
        visit.picture(name);
    }
    visit.stop("buy", [](Game& game) { game.routes.accessRoute(7, {{"item", "FS2"}}); });
    visit.tap("ok");
    visit.stop("buy-limited", [](Game& game) { game.routes.accessRoute(7, {{"item", "PW2"}}); });
    visit.tap("ok");
}

void diamonds(Visit& visit)
{
    // Always 120 more than the player holds, whatever the starting state: with 50 diamonds it asks
    // for 170. So the confirmation must end in a shortage.
    const int tooMany = static_cast<int>(visit.game().user.getItem("D")) + 120;
    const auto hurry = [tooMany] { return Spending{tooMany, "Let the builders work through the night?", "tour"}; };
    // The last argument is what would follow a successful payment; nothing has to happen here.
    visit.stop("", [&](Game& game) { spendDiamonds(game, hurry, game, [] {}); });
    visit.tap("btn_msgbox_confirm");
    visit.picture("short");
}

// What the player is given: a few things, something rare, a heap, and a hero.
void given(Visit& visit)
{
    const std::pair<const char*, Rewards> gifts[] = {{"few", {.items = {{"D", 100}, {"G", 100000}, {"RES3", 2}}}},
                                                     {"rare", {.items = {{"H5S", 20}, {"EQ6_2", 1}}}},
                                                     {"heap",
                                                      {.items = {{"D", 10},
                                                                 {"G", 5000},
                                                                 {"W", 5000},
                                                                 {"PW1", 5},
                                                                 {"BS1", 20},
                                                                 {"MT1", 3},
                                                                 {"MT2", 40},
                                                                 {"RES3", 2},
                                                                 {"H1S", 5}}}},
                                                     {"hero", {.items = {{"H5", 1}}, .style = IconType::HERO}}};
    for (const auto& [name, gift] : gifts) {
        showRewards(visit.game(), gift);
        // Gives the reward time to appear before the picture is taken. The tap afterwards comes
        // before the next gift is shown.
        visit.wait(0.9);
        visit.picture(name);
        visit.tapAt(visit.game().stage.centre(), 1);
    }
}

// The guest serves the walks of the first hero and of the missing diamonds; the others start from
// lord60, and those among them that open the bag expect certain goods in it.
const Walk walks[] = {
    {"bag", "lord60", pages},         {"bag-sale", "lord60", sale},         {"bag-apart", "lord60", takingApart},
    {"bag-use", "lord60", uses},      {"bag-hero", Walk::guest, firstHero}, {"bag-diamonds", Walk::guest, diamonds},
    {"bag-rewards", "lord60", given},
};

}

}
