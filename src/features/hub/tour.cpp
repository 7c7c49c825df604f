/*
 * Leads a visitor through the hub and takes named pictures on the way. Each function plays one
 * walk from its start: it brings the game to a state, taps or calls what a player would set off,
 * waits, and takes a picture. The waits are part of the script, since many pictures show something
 * that is still under way. The table at the end ties each function to a name and to the state it
 * begins with.
 */
#include "tour/hub_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// A look at each of the people where he stands, and at what lies between them.
void sights(Visit& visit)
{
    // The map has to be there before standAt can place the lord on it.
    enterHub(visit);
    const std::pair<const char*, Pixel> places[] = {
        {"palace", {1810, 900}},       {"falls", {1640, 2000}},        {"gate", {2900, 1400}},
        {"pond", {3750, 1480}},        {"church", {4150, 960}},        {"forge", {4800, 1260}},
        {"wizard", {3950, 1930}},      {"behind-tower", {3870, 1860}}, {"inn", {5050, 2080}},
        {"park", {4750, 2760}},        {"market", {3280, 3020}},       {"farm", {1560, 3330}},
        {"stone-circle", {640, 2900}}, {"towers", {1560, 4420}},       {"arena", {3290, 4040}},
        {"lake", {4600, 4130}},        {"camp", {5400, 3920}}};
    for (const auto& [name, place] : places) {
        standAt(visit, place);
        visit.picture(name);
    }
}

void people(Visit& visit)
{
    WalkingMap& map = enterHub(visit).map();
    visit.picture("arrival");
    standAt(visit, {4480, 1400});
    // Places count y from the top, while the map's layer wants it flipped, hence getFlipY.
    visit.tapAt(map.getMapLayer().worldOf({4700, map.grid.getFlipY(1290)}), 0.4);
    visit.picture("walking");
    visit.wait(1);
    visit.tap("npc_10008/tap");
    awaitNpcDialog(visit);
    visit.picture("smith");
    visit.tap("btn_npc_close");
    // Three ways to reach a person are tried in turn: a tap on her, a call with an id, and a route
    // by its key. Each dialog is closed before the next way begins.
    runAndTalkWithNPCByIdInOtherScene(visit.game(), 10001);
    visit.wait(7);
    visit.picture("led");
    awaitNpcDialog(visit);
    visit.picture("king");
    visit.tap("btn_npc_close");
    visit.game().routes.goTo("dnf_npc");
    visit.wait(0.4);
    // Taken before the dialog is awaited, as the change of place would be over by then.
    visit.picture("vanishing");
    awaitNpcDialog(visit);
    visit.picture("warden");
    visit.tap("btn_npc_close");
    standAt(visit, {4300, 1420});
    visit.tap("portal_CITY/tap", 3);
    visit.picture("home");
}

// A task is handed in, and the next one taken.
void errand(Visit& visit)
{
    enterHub(visit);
    standAt(visit, {5470, 3850});
    visit.picture("mark");
    visit.tap("npc_10013/tap");
    awaitNpcDialog(visit);
    visit.picture("hand-in");
    turnToLastPage(visit);
    visit.picture("reward");
    visit.tap("btn_task_1", 4); // and she goes on
    // Nobody is tapped again here: the next dialog has to follow from the hand-in by itself.
    awaitNpcDialog(visit);
    turnToLastPage(visit);
    visit.picture("offer");
    visit.tap("btn_task_1", 4);
    visit.picture("portal");
}

// The story waits until the lord has grown.
void waiting(Visit& visit)
{
    runAndTalkWithNPCByIdInOtherScene(visit.game(), 10004);
    awaitNpcDialog(visit);
    visit.picture("offer");
    visit.tap("btn_task_1");
    visit.picture("level");
}

void gifts(Visit& visit)
{
    // The announcement shows only before a period starts, so the hub is entered in the coming
    // phase and the running one is awaited inside.
    awaitGifts(visit, GiftState::Phase::coming);
    enterHub(visit);
    visit.picture("announced");
    awaitGifts(visit, GiftState::Phase::running);
    tapGift(visit, opensAtOnce);
    visit.picture("token");
    visit.wait(3);
    tapGift(visit, 3);
    // The box of type 3 gets 24 + 36 = 60 seconds before its reward is taken, with a picture while
    // it still waits.
    visit.wait(24);
    visit.picture("waiting");
    visit.wait(36);
    visit.picture("ready");
    visit.tap("receive");
    visit.picture("opened");
    visit.wait(3);
    tapGift(visit, 4);
    // Closing the frame at a box that still waits brings up a question, and the lord leaves it
    // once that is confirmed.
    visit.tap("frame_close");
    visit.picture("leaving");
    visit.tap("btn_msgbox_confirm");
    visit.picture("left");
}

void sword(Visit& visit)
{
    CamelotScene& hub = enterHub(visit);
    standAt(visit, {1480, 3440});
    visit.picture("stone");
    hub.doLordTakeSword({});
    // The waits add up to 5.5, 7.3 and 11.3 seconds. A SwordCeremony strains from 3 to 6 seconds
    // after stepUp and ends at about 9.2, so a change to its times needs one here too.
    visit.wait(5.5);
    visit.picture("pulling");
    visit.wait(1.8);
    visit.picture("drawn");
    visit.wait(4);
    visit.picture("after");
}

// The hub's pack is missing, and the dialogs that no talk opens.
void reduced(Visit& visit)
{
    // Set before the talk is asked for, so that the way there already finds the pack missing.
    // Other packs still count as present.
    visit.features.facts[Fact::packHere] = [](Game&, const std::string& pack) { return pack != "camelot"; };
    runAndTalkWithNPCByIdInOtherScene(visit.game(), 10007);
    awaitNpcDialog(visit);
    visit.picture("dialog");
    visit.tap("btn_npc_close");
    visit.picture("city");

    const std::vector<NpcTask> tasks{{.main = false, .title = "Warm Milk for Everybody"},
                                     {.state = NpcTask::State::complete, .title = "The First Shard"},
                                     {.main = false, .state = NpcTask::State::accepted, .title = "A Missing Mattress"}};
    const auto says = [](int npc) { return tr(fmt::format("npc_dialog_{}", npc)); };
    // From here on the pages are filled by hand and opened directly, so they don't depend on the
    // tasks that the lord has.
    visit.open(NpcPage::taskView, NpcPage{.npcId = 10009, .content = says(10009), .tasks = tasks});
    visit.picture("task-list");
    visit.tap("btn_task_1");
    visit.open(NpcPage::receiveView, NpcPage{.npcId = 10013,
                                             .content = says(10013),
                                             .reply = "After them!",
                                             .reward = {{"EXPL", 40}, {"G", 500}, {"PW1", 1}}});
    visit.picture("one-page");
    visit.tap("btn_task_1");
    visit.open(NpcPage::talkView, NpcPage{.npcId = 10014, .content = says(10014)});
    visit.picture("greeting");
}

// The functions above are private to this file, so a new one is reached only through a row here.
const Walk walks[] = {
    {"hub-people", "lord60", people},
    {"hub-gifts", "lord60", gifts},
    {"hub-sword", "story_sword", sword},
    {"hub-errand", "story_errand", errand},
    {"hub-reduced", "lord60", reduced},
    {"hub-waiting", "story_busy", waiting},
    {"hub-sights", "lord60", sights, {1136, 640}},
};

}

}
