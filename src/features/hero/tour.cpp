/*
 * Taps through the hero windows as a player would and takes pictures on the way. Each function is
 * one walk that starts from the hero button, and the table at the end gives it its name. Steps
 * follow the state the earlier ones left, so their order matters. Several waits are chosen to fall
 * in the middle of an animation, so they have to move along with the timings of the celebration
 * and the compose panel.
 */
#include "hero/view/item_access.h"
#include "hero/view/windows.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

constexpr double result = 3; // until its button is there

void openHero(Visit& visit, const std::string& id)
{
    visit.tap("hero");
    visit.tap("heroes/" + id);
}

void list(Visit& visit)
{
    visit.tap("hero");
    visit.picture("");
    visit.tapTab("hero_def");
    visit.picture("defence");
    visit.tap("heroes/H4");
    visit.picture("stranger");
    visit.tapTab("word_legion");
    visit.picture("stranger-team");
    visit.tap("soul");
    visit.picture("where-to-get");
    visit.tap("frame_close");
    visit.tap("frame_close");
    visit.tap("heroes/H7/summon", 2);
    visit.picture("summoned");
}

void pages(Visit& visit)
{
    openHero(visit, "H5");
    visit.tap("book");
    visit.picture("skills");
    visit.tap("skills/0/icon");
    visit.picture("skill-tip");
    visit.tapTab("word_attribute");
    visit.picture("attributes");
    visit.tap("help");
    visit.picture("help");
    visit.tap("frame_close");
    visit.tapTab("word_legion");
    visit.picture("team");
    visit.tap("emblem");
    visit.picture("ranks");
    visit.tap("frame_close");
    // Turns on three heroes from H5, so which hero the last picture shows depends on the order of
    // the list.
    for (int turns = 0; turns < 3; ++turns)
        visit.tap("after");
    visit.picture("dwarf");
}

void feedAndLearn(Visit& visit)
{
    openHero(visit, "H1");
    visit.tap("feed");
    visit.picture("items");
    visit.tap("EXPH2", 0.5);
    visit.picture("last-one");
    visit.tap("EXPH3");
    visit.picture("how-many");
    visit.tap("ok", 1.3);
    visit.picture("gains");
    visit.tap("btn_hero_skl_lv_up", 0.3);
    visit.tap("btn_hero_skl_lv_up", 0.3);
    visit.picture("skill");
    visit.tap("hurry");
    visit.picture("hurry");
    visit.tap("btn_msgbox_confirm");
    visit.tapTab("word_legion");
    visit.picture("to-activate");
    visit.tap("btn_hero_team_skl_lv_up");
}

void star(Visit& visit)
{
    openHero(visit, "H2");
    visit.tap("btn_hero_soul_stone");
    visit.picture("");
    visit.tap("upgrade/go", result);
    visit.picture("result");
    // The star flies for 0.5 seconds and its flash then lasts 0.6, so 0.7 seconds into the
    // celebration the burst is in full view.
    visit.tap("ok", 0.7);
    visit.picture("burst");
    visit.wait();
    visit.tap("breach");
    visit.picture("too-early-to-train");
}

void breakthrough(Visit& visit)
{
    openHero(visit, "H5");
    visit.tap("breach");
    visit.tap("once", 0.5);
    visit.picture("");
    // Training ends when the breakthrough closes the window and its button can't be found any
    // more. The player must hold enough stones to get there: without them a tap only brings a
    // message and the window stays.
    while (visit.find("rapid"))
        visit.tap("rapid");
    visit.wait(result);
    visit.picture("result");
    visit.tap("ok");
    visit.tapTab("word_legion");
    visit.picture("team");
}

void rank(Visit& visit)
{
    openHero(visit, "H1");
    visit.picture("");
    visit.tap("btn_military_1");
    visit.picture("item");
    visit.tap("btn_set");
    visit.tap("btn_quickWear");
    visit.picture("dressed");
    visit.open(rankUpView, std::string("H1"));
    visit.picture("question");
    visit.tap("frame_close");
    visit.tap("btn_quickLvUp", result);
    visit.picture("result");
    // In the melting, the fire is lit after 1 second and the emblem changes after 2, so 1.7
    // catches the forge between them.
    visit.tap("btn_quickLvUp_confirm", 1.7);
    visit.picture("forge");
    visit.wait(3);
    visit.picture("risen");
}

void compose(Visit& visit)
{
    // Fixed stages take the place of the real lookup, and are set before any window can ask for
    // them. The last one leaves its remaining fields at their defaults.
    visit.get<HeroMgr>().stagesDropping = [](const std::string&) {
        return std::vector<StageWay>{{"BR3_4", "The Miller's Ford", true, 100, [] {}},
                                     {"BRE3_2", "Goblin Hollow", true, 3, [] {}},
                                     {"BRH7_1", "The Sunken Chapel"}};
    };
    openHero(visit, "H14");
    visit.tap("btn_military_1");
    visit.picture("");
    // The materials fly for 0.5 seconds, so 0.4 still finds them in the air.
    visit.tap("compose", 0.4);
    visit.picture("flying");
    visit.wait();
    visit.tap("btn_set");
    visit.tap("btn_military_3");
    visit.tap("materials/MR2_15");
    visit.tap("materials/MRIT2_1");
    visit.picture("material");
}

void all(Visit& visit)
{
    visit.tap("hero");
    visit.picture("list");
    visit.tap("heroes/H15");
    visit.picture("");
}

const Walk walks[] = {
    {"hero-list", "collector", list},           {"hero-pages", "collector", pages},
    {"hero-feed", "collector", feedAndLearn},   {"hero-star", "collector", star},
    {"hero-breach", "collector", breakthrough}, {"hero-rank", "collector", rank},
    {"hero-compose", "collector", compose},     {"hero-wide", "lord60", all, {1136, 640}},
};

}

}
