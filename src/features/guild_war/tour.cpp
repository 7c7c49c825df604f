#include "guild_war/view/war_scene.h"
#include "tour/companion.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

GuildWarScene& awaitField(Visit& visit)
{
    const auto field = [&] { return dynamic_cast<GuildWarScene*>(visit.game().scenes.getScene()); };
    visit.waitFor(
        "the field", [&] { return field() != nullptr; }, 200);
    visit.wait();
    return *field();
}

void openPanel(Visit& visit)
{
    visit.tap("union");
    visit.tap(*visit.findText("word_chaoticBattlefield", "activities"));
}

const Walk before{"guild-war-before", "warLeader", [](Visit& visit) {
                      openPanel(visit);
                      visit.picture("soon");
                      visit.tap("guilds");
                      visit.picture("guilds");
                      visit.back();
                      visit.tap("warriors");
                      visit.picture("warriors");
                      visit.back();
                      visit.tap("rules");
                      visit.picture("rules");
                      visit.back();
                      visit.tap("store");
                      visit.picture("store");
                      visit.back();
                      visit.tap("formation", 2);
                      visit.picture("army");
                  }};

const Walk field{"guild-war-field", "warLeader", [](Visit& visit) {
                     visit.pass(301);
                     openPanel(visit);
                     visit.picture("panel");
                     visit.tap("enter");
                     GuildWarScene& scene = awaitField(visit);
                     visit.picture("camp");
                     visit.tap("size");
                     visit.picture("small-map");
                     visit.pass(warCampTime);
                     visit.wait(3);
                     visit.picture("open");
                     // A way out of the camp leads through its exit.
                     scene.map().playerRunTo({100, 100});
                     visit.wait(6);
                     visit.picture("outside");
                     visit.tapAt({700, 310}, 2);
                     visit.picture("march");
                     visit.tap("size");
                     visit.tapAt({796, 478}, 26);
                     visit.picture("crown-tower");
                 }};

}

}
