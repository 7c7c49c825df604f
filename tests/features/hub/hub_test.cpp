/*
 * Plays the hub as a player would: a visit starts from a named scenario, enters the hub, puts the
 * lord at a chosen place, taps parts by name and lets time pass, then compares models, scenes and
 * what is on show. Requests for the campaign's map are caught in a list, so a test can check how
 * often it was asked for and with which parameters. Where a case needs it, server answers, tasks
 * or entries are set by hand. The reduced cases report one pack as not here, and a smaller scene
 * then has to offer the same dialogs.
 */
#include "activity/model/entry_mgr.h"
#include "bench/draw_frame.h"
#include "hub/view/townscape.h"
#include "server/engine/server.h"
#include "task/model/task_mgr.h"
#include "tour/hub_steps.h"
#include "walking/model/actor_animation.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

using State = NpcTask::State;

// Keeps what the campaign's map is asked to open at.
void watchCampaign(Visit& visit, std::vector<Value>& opened)
{
    // Takes the place of the route's target, so the map isn't opened and only the parameters are
    // kept. The list is held by reference and must live as long as routes are followed.
    visit.features.targets["view_dungeonmap"] = [&opened](Game&, const Value& params) { opened.push_back(params); };
}

// Goes through awaitHub on each call, so it can be used straight after a tap that leads back to
// the hub. The result is a grid cell, not a place in pixels.
Cell lordsCell(Visit& visit)
{
    return awaitHub(visit).map().getLordActor()->getGridPos();
}

TEST(Hub, PortalsLeadOnAndTheLordComesBackToWhereHeStood)
{
    Visit visit("lord60");
    std::vector<Value> opened;
    watchCampaign(visit, opened);
    enterHub(visit);
    standAt(visit, {760, 2900});
    visit.tap("portal_DUNGEON/tap", 0.1);
    EXPECT_TRUE(opened.empty()) << "he walks there first";
    visit.wait(2);
    EXPECT_EQ(opened.size(), 1u);
    // Read only after the portal has done its work, so this is the cell he must be found at when
    // he comes back from the main city.
    const Cell before = lordsCell(visit);

    visit.tap("mainCity", 2);
    enterHub(visit);
    EXPECT_EQ(lordsCell(visit), before);

    standAt(visit, {4300, 1420});
    visit.tap("portal_CITY/tap", 3);
    ASSERT_EQ(visit.game().scenes.getScene()->getSceneId(), User::cityScene);
    visit.game().routes.accessRoute(9);
    visit.wait(4);
    ASSERT_EQ(opened.size(), 2u);
    EXPECT_EQ(opened[1]["type"], 2);
    // This time he was led to the portal from another scene and not by a tap in the hub, and he
    // ends in the same column with y smaller by four.
    EXPECT_EQ(lordsCell(visit), (Cell{before.x, before.y - 4})) << "he stands on the portal";
}

// A tap on a friend who has just come would be one on the portal.
TEST(Hub, NobodyArrivesOnThePortalItself)
{
    Visit visit("lord60");
    const WalkingMap& map = enterHub(visit).map();
    for (const char* key : {CamelotPortal::CITY, CamelotPortal::DUNGEON}) {
        const auto& portal = dynamic_cast<const MapObject&>(visit.part(fmt::format("portal_{}", key)));
        // One call would prove little if the place varies from call to call, so each portal is
        // asked 300 times.
        for (int lord = 0; lord < 300; ++lord) {
            // The tap area is measured from the portal's own position, so the cell is turned into
            // map pixels and the portal's position is taken off before the two are compared.
            const Vec2 place = map.grid2Pixel(portal.getEnterPos(8)) - portal.pos();
            ASSERT_FALSE(portal.row.tapArea.contains(place)) << key << " " << place.x << " " << place.y;
        }
    }
}

// Ground that lies below other ground isn't drawn, and nothing may be missing for it.
TEST(Hub, TheGroundHasNoHoles)
{
    Visit visit("lord60");
    const Picture town = sketchTown(enterHub(visit).map(), 320);
    const std::vector<std::uint8_t> pixels = town.texture->read();
    const int width = town.texture->width(), height = town.texture->height(), rim = 4;
    // Guards the loop below: with a very flat picture it would look at few pixels or none and
    // still pass.
    ASSERT_GT(height, 250);
    // Leaves out a rim of four pixels on each side and looks at the alpha byte, the last of four
    // per pixel. With a width of 320, pixel (4, 4) has its alpha at (4 * 320 + 4) * 4 + 3 = 5139.
    // A value below 255 means that something shows through.
    for (int y = rim; y < height - rim; ++y)
        for (int x = rim; x < width - rim; ++x)
            ASSERT_EQ(pixels[std::size_t(y * width + x) * 4 + 3], 255) << x << " " << y;
}

TEST(Hub, AGiftThatIsFullSaysSo)
{
    Visit visit("lord60");
    // From here on this server refuses each pick-up, whatever the state of the box, so the test
    // needn't bring a second lord to fill it.
    visit.server().extend([](server::Actions& actions) {
        actions.on("FeedAction.pickUp", [](server::Call& call) { call.refuse("kingGift_full"); });
    });
    enterHub(visit);
    awaitGifts(visit, GiftState::Phase::running);
    KingGiftMgr& gifts = visit.get<KingGiftMgr>();
    // A box that opens at once isn't what this is about, so the first of another type is sought.
    // The search may find nothing, hence the check before the iterator is used.
    const auto shared =
        std::ranges::find_if(gifts.boxes, [](const auto& entry) { return entry.second.type != opensAtOnce; });
    ASSERT_NE(shared, gifts.boxes.end());
    gifts.open(shared->first);
    visit.wait();
    EXPECT_TRUE(visit.findText("kingGift_full"));
}

TEST(Hub, WhoIsLedAcrossTheWholeTownIsSoonThere)
{
    constexpr int wren = 10013;
    Visit visit("lord60");
    enterHub(visit);
    standAt(visit, {760, 2900});
    // Measured on the device's clock, which is also the one read at the end, and started only
    // after the lord has been put at his starting place.
    const double began = visit.device().clock.now();
    awaitHub(visit).runAndTalkWithNPCById(wren, {}, true);
    awaitNpcDialog(visit);
    EXPECT_LT(visit.device().clock.now() - began, 12);
}

TEST(Hub, ATalkHandsATaskInAndTheNextOneLeadsToItsStage)
{
    Visit visit("story_errand");
    std::vector<Value> opened;
    watchCampaign(visit, opened);
    // Puts him beside her first, so that the talk begins without a long walk, and stops on the
    // last page, where the answers that count are given.
    const auto talkToWren = [&] {
        standAt(visit, {5470, 3850});
        visit.tap("npc_10013/tap");
        awaitNpcDialog(visit);
        turnToLastPage(visit);
    };
    enterHub(visit);
    talkToWren();
    visit.tap("btn_npc_close");
    EXPECT_EQ(visit.get<TaskMgr>().getNowMQTask()->id, "MQ_172") << "only the last answer counts";
    // He is not moved and the dialog was closed just before, so this second tap must bring the
    // short greeting instead of the full one.
    visit.tap("npc_10013/tap");
    awaitNpcDialog(visit);
    EXPECT_NE(visit.findText("npc_back"), nullptr) << "she has greeted him a moment ago";
    visit.tap("btn_npc_close");

    talkToWren();
    // Hands in MQ_172. The dialog must stay and go on with MQ_180, which is why no second tap on
    // her follows.
    visit.tap("btn_task_1", 1);
    ASSERT_EQ(visit.get<TaskMgr>().getNowMQTask()->id, "MQ_180");
    awaitNpcDialog(visit);
    EXPECT_NE(visit.findText("task_dialog_MQ_180_1"), nullptr) << "the next task comes in the same talk";
    turnToLastPage(visit);
    // Has to be read before the answer below, because accepting the task sends him on to the
    // portal. It is the cell he must return to.
    const Cell besideWren = lordsCell(visit);
    visit.tap("btn_task_1", 3);
    EXPECT_EQ(visit.get<TaskMgr>().getNowMQTask()->state, TaskStep::accepted);
    ASSERT_EQ(opened.size(), 1u);
    EXPECT_EQ(opened[0]["lead_stage"], "BR2_3");
    EXPECT_EQ(opened[0]["lead_task"], "MQ_180");

    EXPECT_NE(lordsCell(visit), besideWren) << "he stands on the portal";
    visit.tap("mainCity", 2);
    enterHub(visit);
    EXPECT_EQ(lordsCell(visit), besideWren) << "and comes back to her";
}

TEST(Hub, GiftsComeAndGoWithTheirPeriodAndOnlyAnUnopenedOneIsGivenUp)
{
    Visit visit("lord60");
    const auto& boxes = visit.get<KingGiftMgr>().boxes;
    // Asks the server afresh each time instead of reading the player's own copy, so it shows
    // whether a place at the box was really taken or given up.
    const auto numOnServer = [&](int bid) {
        return visit.ask("FeedAction.kingBoxView")["info"]["box"][std::to_string(bid)]["num"];
    };
    enterHub(visit);
    awaitGifts(visit, GiftState::Phase::running);
    const int bid = tapGift(visit, 2);
    EXPECT_EQ(numOnServer(bid), 1);
    EXPECT_FALSE(visit.part<QEButton>("receive").getIsEnabled());
    visit.tap("frame_close");
    // The first closing only raises a question. The back key dismisses that question, so his place
    // is kept; only the confirmed closing brings the number from 1 to 0.
    visit.back();
    EXPECT_EQ(numOnServer(bid), 1) << "he stays after all";
    visit.tap("frame_close");
    visit.tap("btn_msgbox_confirm");
    EXPECT_EQ(numOnServer(bid), 0);

    ASSERT_EQ(tapGift(visit, 2), bid);
    // Now the wait is over and the button, locked before, can be used. Once the gift is received,
    // it must be gone from the map as well.
    visit.pass(31);
    visit.tap("receive", 4);
    EXPECT_EQ(visit.game().user.actorInfo.king_box_get, 1);
    EXPECT_EQ(visit.find(fmt::format("gift_{}", bid)), nullptr);
    visit.checkBooks();

    // The list is a reference into the manager, so its first entry is now one of the boxes left
    // after the received one has gone.
    const int other = boxes.begin()->first;
    ASSERT_NE(visit.find(fmt::format("gift_{}", other)), nullptr);
    const auto shared = std::ranges::find_if(boxes, [](const auto& it) { return it.second.type != opensAtOnce; });
    ASSERT_NE(shared, boxes.end());
    // Sent past the gift manager, so its copy can't change through the answer to a call of its
    // own. The number has to rise through the news that is waited for next.
    visit.ask("FeedAction.pickUp", {{"bid", shared->first}});
    visit.waitFor("the news of a lord at it", [&] { return shared->second.num == 1; });
    awaitGifts(visit, GiftState::Phase::none);
    EXPECT_EQ(visit.find(fmt::format("gift_{}", other)), nullptr);
    awaitGifts(visit, GiftState::Phase::running);
    // The old boxes went with their period. This makes sure that new ones have come before the
    // first is used by the line below.
    ASSERT_FALSE(boxes.empty());
    EXPECT_NE(visit.find(fmt::format("gift_{}", boxes.begin()->first)), nullptr) << "later boxes show";
}

TEST(Hub, TouchesComeBackHoweverTheCeremonyEnds)
{
    Visit visit("story_sword");
    // Tells whether touches get through by their effect: a tap on open ground must change the
    // lord's cell. If input is blocked, both readings are equal.
    const auto takesTaps = [&] {
        const Cell before = lordsCell(visit);
        visit.tapAt({700, 200});
        return lordsCell(visit) != before;
    };
    // Starts the ceremony from the same place each time. The sword must still be there, so this
    // can be used again only if the earlier ceremony didn't reach its end.
    const auto begin = [&](const HubPlace::Then& done) {
        CamelotScene& hub = enterHub(visit);
        standAt(visit, {1700, 3420});
        ASSERT_NE(visit.find("lost_sword"), nullptr);
        hub.doLordTakeSword(done);
    };
    int done = 0;
    begin([&] { ++done; });
    visit.wait(4);
    // Leaves the hub in the middle of the ceremony. The callback must not be called for a ceremony
    // that was broken off, so the counter stays at 0.
    visit.game().routes.goTo("main_city");
    visit.wait(2);
    EXPECT_EQ(done, 0);

    begin([&] { ++done; }); // by a tap
    visit.wait(0.3);
    awaitHub(visit).map().initPlayer({60, 110}); // his walk is cut short
    EXPECT_FALSE(takesTaps());
    // The counter is shared by both attempts, so exactly 1 means that the first one didn't report
    // late and the second reported once.
    visit.waitFor("the end of the ceremony", [&] { return done == 1; });
    EXPECT_EQ(visit.find("lost_sword"), nullptr);
    EXPECT_NE(awaitHub(visit).map().getLordActor()->look().wp, 0);
    EXPECT_TRUE(takesTaps());
}

TEST(Hub, ADrawnSwordIsGoneThoughTheTutorialGoesOn)
{
    Visit visit("story_novice");
    enterHub(visit);
    // The same place as in the test of the ceremony, where the sword is found, so its absence here
    // isn't a matter of where he stands.
    standAt(visit, {1700, 3420});
    EXPECT_EQ(visit.find("lost_sword"), nullptr);
}

TEST(Hub, RobotsFillUpInTimeAndNoneIsSentAway)
{
    Visit visit("lord60");
    CamelotScene& hub = enterHub(visit);
    const auto* person = &visit.part<MapObject>("npc_10001");
    // Both goals use the same person, which is enough for robots to have somewhere to go. The
    // pointer must stay valid while the robots are about.
    auto& robots = hub.add<Robots>(hub.map(), Robots::Goals{{10001, person}, {10002, person}});
    // The first number is how many are there at once, the second how many there may be in time. A
    // later update doesn't add any at once: after (8, 10) there are still 3.
    robots.updateRobot(3, 10);
    EXPECT_EQ(robots.count(), 3);
    robots.updateRobot(8, 10); // as after a lost connection
    EXPECT_EQ(robots.count(), 3);
    visit.pass(80);
    visit.waitFor(
        "ten robots", [&] { return robots.count() == 10; }, 70);
    // A lower limit doesn't take away those who have come: ten remain though the update now names
    // 5.
    robots.updateRobot(0, 5);
    visit.wait(1);
    EXPECT_EQ(robots.count(), 10);
}

TEST(Hub, AThrongTakesFewCallsAndTheTrackerKeepsClearOfTheLord)
{
    Visit visit(Visit::Options{.onPicture = [](auto&...) {}}); // so the atlases are real ones
    visit.enter("story_errand");
    WalkingMap& map = enterHub(visit).map();
    standAt(visit, {3280, 3020});
    // A square of 320 around the lord, moved into world coordinates so that it can be cut with the
    // tracker's bounds. An empty cut means that they don't overlap.
    const Rect around = map.getLordActor()->toWorld().around({-160, -100, 320, 320});
    EXPECT_TRUE(visit.part("task_main_rend").worldBounds().cutBy(around).empty());

    const auto calls = [&] {
        Window& window = *visit.device().window;
        drawFrame(window, visit.game().stage);
        return window.canvas().count().calls;
    };
    // The cost of the scene before the crowd comes. It is taken off at the end, so the limit
    // applies to the added avatars only.
    const int alone = calls();
    const auto free = map.grid.freeAround(map.getLordActor()->getGridPos(), 0, 9);
    for (int i = 0; i < 100; ++i) {
        constexpr int suits[] = {1, 2, 3, 4, 5, 7, 8, 10, 11, 12};
        const int suit = suits[i % 10], figure = 1000 * (1 + i % 3);
        // Mixes suits and figures, so the frame isn't cheap merely because all look alike. For i =
        // 4 the suit is 5 and the figure 2000, which gives the look {2005, 2, 1205, 2105}.
        const AvatarLook look{figure + suit, i % 4 == 0 ? 1 + i / 4 % 8 : 0, 1200 + suit, figure + 100 + suit};
        visit.waitFor("his suit", [&] { return visit.get<ActorAnimationManager>().prepare(look); });
        // Spreads the crowd over the free cells. As 37 and 100 share no factor, i * 37 % 100 takes
        // each value from 0 to 99 once; with 200 free cells, i = 3 gives 11 and so cell 22.
        map.addAvatar(free[free.size() * std::size_t(i * 37 % 100) / 100], {look, "Lord", i % 3 ? "" : "TT1"})
            .setDirection(Direction(1 + i % 8));
    }
    // Fewer than 60 more calls for 100 avatars can be had only if several of them are drawn in one
    // call.
    EXPECT_LT(calls() - alone, 60);
}

TEST(Hub, TheSmithsButtonIsLockedAtFirstAndThenLeadsToTheForge)
{
    for (const bool open : {false, true}) {
        Visit visit(open ? "lord19" : "story_errand");
        goToTransferTalkNPC(visit.game(), 10008);
        awaitNpcDialog(visit);
        visit.tap("btn_npc_entry", 0.5);
        // Where the forge is open the dialog gives way to another view; where it is locked the
        // dialog stays. In both cases some view must be on top.
        EXPECT_EQ(visit.views().get(NpcPage::view) == nullptr, open);
        EXPECT_NE(visit.views().top(), nullptr);
    }
}

TEST(Hub, TheGrandArenaHasAButtonOnlyWhereItIs)
{
    Visit visit("lord60");
    auto& entries = visit.get<ActivityEntryMgr>().entries;
    // Clears away what is open and opens the dialog anew, so that each answer follows from the
    // entry as it stands now and not from a button left over.
    const auto isOffered = [&] {
        visit.tidy();
        visit.open(NpcPage::talkView, NpcPage{.npcId = 10014});
        return visit.find("cross_entry") != nullptr;
    };
    EXPECT_TRUE(isOffered());
    entries.set("CROSS_ARENA", {.key = "CROSS_ARENA", .state = ActivityEntry::locked});
    EXPECT_TRUE(isOffered()) << "it says what opens it";
    entries.set("CROSS_ARENA", {.key = "CROSS_ARENA", .state = ActivityEntry::closed});
    EXPECT_FALSE(isOffered());
    entries.remove("CROSS_ARENA");
    EXPECT_TRUE(isOffered()) << "the server hasn't said yet";
}

TEST(Hub, OtherScenesLeadToAGiftAndToTheCampaign)
{
    Visit visit("lord60");
    std::vector<Value> opened;
    watchCampaign(visit, opened);
    goToDNFDungeon(visit.game());
    const Cell arrived = lordsCell(visit), portal = visit.part<MapObject>("portal_DUNGEON").getGridPos();
    // The larger of the two differences counts, so 10 columns and 3 rows off is a distance of 10
    // and still near enough.
    EXPECT_LE(std::max(std::abs(arrived.x - portal.x), std::abs(arrived.y - portal.y)), 10);
    EXPECT_EQ(opened.size(), 1u);

    visit.tap("mainCity", 2);
    awaitGifts(visit, GiftState::Phase::running);
    // These names refer into the manager's map, and the entry may be erased once the gift is
    // taken, so the box is read only before the wait.
    const auto& [bid, box] = *visit.get<KingGiftMgr>().boxes.begin();
    ASSERT_EQ(box.type, opensAtOnce);
    gotoKingGiftInOtherScene(visit.game(), box.pid);
    visit.waitFor(
        "the gift", [&] { return visit.game().user.actorInfo.king_box_get == 1; }, 60);
}

TEST(ReducedHub, ATalkOfTwoPagesLeadsToItsStage)
{
    Visit visit("lord60");
    std::vector<Value> opened;
    watchCampaign(visit, opened);
    // Says that the camelot pack isn't here while all others are, which is what brings up the
    // reduced hub. It must be set before the call that leads there.
    visit.features.facts[Fact::packHere] = [](Game&, const std::string& pack) { return pack != "camelot"; };
    visit.get<HubMgr>().tasks = std::map<int, std::vector<NpcTask>>{
        {10002, {{.id = "MQ_203", .state = State::accepted, .title = "Build", .stage = "BR1_1"}}}};
    runAndTalkWithNPCByIdInOtherScene(visit.game(), 10002);
    awaitNpcDialog(visit);
    // The first tap chooses the task from the list and shows its first line, the second turns to
    // the last page. Only the tap after the loop gives the answer that leads on.
    for (const char* line : {"task_dialog_MQ_203_1", "task_dialog_MQ_203_3"}) {
        visit.tap("btn_task_1");
        EXPECT_NE(visit.findText(line), nullptr) << line;
    }
    visit.tap("btn_task_1");
    visit.waitFor("the campaign", [&] { return !opened.empty(); });
    EXPECT_EQ(opened[0]["lead_stage"], "BR1_1");
}

TEST(ReducedHub, OpensTheSameDialogsWithoutAWalk)
{
    Visit visit("lord60");
    visit.features.facts[Fact::packHere] = [](Game&, const std::string& pack) { return pack != "camelot"; };
    goToArenaNPC(visit.game());
    EXPECT_EQ(visit.game().scenes.getScene()->getSceneId(), smallHubScene) << "without a loading picture";
    awaitNpcDialog(visit);
    EXPECT_NE(visit.findText("npc_name_10014"), nullptr);
    bool drawn = false;
    // There is no ceremony in this scene, so the callback must have run by the time the call
    // returns. The check follows without a wait.
    HubPlace::current(visit.game())->doLordTakeSword([&] { drawn = true; });
    EXPECT_TRUE(drawn);
}

TEST(ReducedHub, ATaskThatIsLockedLeavesTheOthersToChooseFrom)
{
    Visit visit("lord60");
    visit.features.facts[Fact::packHere] = [](Game&, const std::string& pack) { return pack != "camelot"; };
    visit.get<HubMgr>().tasks = std::map<int, std::vector<NpcTask>>{
        {10002,
         {{.id = "MQ_210", .title = "Later", .opensAt = 99}, {.id = "MQ_203", .main = false, .title = "Build"}}}};
    runAndTalkWithNPCByIdInOtherScene(visit.game(), 10002);
    awaitNpcDialog(visit);
    // The first task opens only at 99, so choosing it must leave the list up. The second tap
    // relies on that list and its numbering.
    visit.tap("btn_task_1");
    EXPECT_NE(visit.findText("Build"), nullptr);
    visit.tap("btn_task_2");
    EXPECT_NE(visit.findText("task_dialog_MQ_203_1"), nullptr);
}

TEST(HubPeople, SpeakOfThreeTasksAndShowTheMostPressing)
{
    Visit visit("lord60");
    HubMgr& hub = visit.get<HubMgr>();
    hub.tasks =
        std::map<int, std::vector<NpcTask>>{{10001,
                                             {{"a", true, State::offered},
                                              {"b", true, State::accepted},
                                              {"c", true, State::complete},
                                              {"d", false, State::accepted},
                                              {"e", false, State::complete}}},
                                            {10002, {{"f", true, State::offered}, {"g", false, State::accepted}}}};
    std::string listed;
    // Joins the ids in the order given, so one comparison checks choice and order: c and e are
    // complete, with the main task first, then comes b, accepted and main. The side task d and the
    // merely offered a fall outside the three.
    for (const NpcTask& task : hub.tasksOf(10001))
        listed += task.id;
    EXPECT_EQ(listed, "ceb");
    EXPECT_EQ(hub.markOf(10001), "task_yellow_question");
    // None of this person's tasks is complete, so the mark is the white one. Somebody without
    // tasks gets an empty name.
    EXPECT_EQ(hub.markOf(10002), "task_white_question");
    EXPECT_EQ(hub.markOf(10003), "");
}

}

}
