#include "lord/model/lord_mgr.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

void buy(Visit& visit)
{
    visit.tap("buy");
    visit.tap("accept", 1.2);
}

void dandy(Visit& visit)
{
    visit.tap("lord");
    visit.tap("to_fashion");
    visit.picture("");
    visit.tapTab("word_strengthen");
    visit.picture("nothing-owned");
    visit.tapTab("word_pokedex");
    for (const char* slot : {"suits/1/wing", "suits/1/clothes", "suits/1/sword"})
        visit.tap(slot);
    visit.picture("tried-on");
    visit.tap("buy");
    visit.picture("offer");
    visit.tap("accept", 1.2);
    for (const char* slot : {"suits/1/clothes", "suits/1/wing"}) {
        visit.tap(slot);
        buy(visit);
    }
    visit.picture("whole");
    const Vec2 wing = visit.part("suits/1/wing").worldPos();
    visit.drag(wing, wing, 1.2);
    visit.picture("tip");
    visit.tapTab("word_strengthen");
    visit.tap("upgrade/go");
    visit.tap("upgrade/go", 0.2);
    visit.picture("strengthened");
    visit.tap("frame_close", 4);

    visit.tap("lord");
    visit.tap("to_lord_suit");
    visit.picture("suits");
    visit.tap("cards/suit_2");
    visit.picture("suit");
    visit.tap("activate");
    visit.tap("pieces/2003");
    visit.tap("activate");
    visit.tap("pieces/2004");
    visit.tap("activate");
    visit.tap("pieces/2005");
    visit.picture("suit-short");
}

void collector(Visit& visit)
{
    visit.tap("lord");
    visit.tap("to_fashion");
    for (const char* slot : {"suits/5/wing", "suits/5/clothes", "suits/5/sword"})
        visit.tap(slot);
    visit.tap("save", 1.5);
    visit.tap("summary");
    visit.picture("limited");
    visit.tapTab("word_strengthen");
    visit.tap("suits/0/clothes");
    visit.picture("at-limit");
    visit.tap("frame_close");
    visit.tap("lord");
    visit.picture("lord");
    visit.tap("to_lord_suit");
    visit.tap("cards/suit_2");
    visit.tap("activate");
    visit.picture("suit-whole");
    visit.tidy();
    visit.game().routes.goTo("check_lord", {{"fid_w", "200_1"}});
    visit.wait(3);
    visit.tapTab("word_FASHION");
    visit.picture("profile");
}

const Walk walks[] = {{"wardrobe-dandy", "dandy", dandy}, {"wardrobe-collector", "collector", collector}};

}

}
