/*
 * Plays the city map through its widgets: it taps buildings, drags, moves the camera and lets time
 * pass, then looks for nodes, texts and windows by name. A case that needs a game builds its own
 * Visit, so no state goes from one to the next. The helpers at the top read a ring's entries and
 * try with a touch whether its buttons can be reached. Camera moves and answers take time, so
 * cases wait before they look, and some times are chosen to fall in the middle of a move.
 */
#include "chat/model/chat_mgr.h"
#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "city/rules/build_choices.h"
#include "city/view/dialogs/effect_desc.h"
#include "city/view/map/army_square.h"
#include "city/view/map/building_offers.h"
#include "city/view/map/city_view.h"
#include "city/view/map/map_windows.h"
#include "city/view/map/prologue_march.h"
#include "city/view/map/walkers.h"
#include "core/days.h"
#include "game/plot_event.h"
#include "guild/model/guild_mgr.h"
#include "hero/model/hero_mgr.h"
#include "lord/rules/lord.h"
#include "overlay/model/ui_mgr.h"
#include "server/engine/server.h"
#include "tour/city_visit.h"
#include "ui/notices/harvest_view.h"
#include "ui/widgets/button.h"

#include <gmock/gmock.h>

namespace vq
{

using testing::ElementsAre;

namespace
{

// Asks for the entries without opening the ring. Names are joined in their order, so one
// comparison covers the choice and the order.
std::string ringAt(Visit& visit, std::string_view place)
{
    std::string names;
    for (const RingEntry& entry : ringOf(visit.game(), slotAt(visit, place)))
        names += (names.empty() ? "" : " ") + entry.name;
    return names;
}

// Gives an empty string for a plot on which the map shows no building.
std::string kindAt(Visit& visit, int slot)
{
    const BuildingBase* building = cityMap(visit).getBuilding(slot);
    return building ? building->build_id : "";
}

// Whether a finger that comes down on the middle of a node gets to it.
bool isInReach(Visit& visit, Node& node)
{
    bool reached = false;
    // The feeler lies on top of the node's other children, so it hears of the touch unless
    // something outside the node takes it first.
    Node& feeler = node.addChild(std::make_unique<Node>(), std::numeric_limits<int>::max());
    // The assignment yields true, so the handler returns false and leaves the touch unclaimed.
    feeler.size(2, 2).pos(node.size().vec() * 0.5f).onTouch([&](Touch&) { return !(reached = true); });
    visit.game().stage.touchBegan(0, feeler.worldPos());
    visit.game().stage.touchCancelled(0);
    // Has to go before the function returns, because its handler holds a reference to the local
    // `reached`.
    feeler.removeNow();
    return reached;
}

// The buttons of the open ring that lie under something else.
std::string coveredInRing(Visit& visit)
{
    std::string covered;
    // Counted within the condition below. The count is at least 1 there, so it doesn't affect the
    // outcome of the test.
    int buttons = 0;
    for (const auto& child : visit.part("ring").children())
        if (auto* button = dynamic_cast<QEButton*>(child.get()); button && ++buttons && !isInReach(visit, *button))
            covered += button->name() + " ";
    // An empty result means that everything can be reached. A ring with fewer than two buttons
    // gets a text instead, so that a ring that failed to open can't pass for an uncovered one.
    return buttons > 1 ? covered : "it has no buttons";
}

// All that can stand on the map.
void fillOverlay(Visit& visit)
{
    using Kind = TrackedTask::Kind;
    // Three lines of tasks and a running announcement, so that the overlay takes up much room when
    // the rings are tried.
    visit.get<CommunicateUIMgr>().tracked = TrackedTasks{
        {{.id = "MQ_30"}, {.kind = Kind::growth, .description = "Three lines"}, {.kind = Kind::branch, .id = "BQ_0"}}};
    visit.get<ChatMgr>().announce(
        {.type = int(SYSTEM_MSG_TYPE::START_KING_GIFT), .priority = 2, .replay = 1000, .told = {{"minutes", 10}}});
    visit.wait();
}

}

TEST(CityMap, theCastleGrowsBeforeThePlayersEyes)
{
    Visit visit("lord60");
    BuildingBase& castle = *cityMap(visit).getBuilding(slotAt(visit, "B1"));
    const std::size_t palace = castle.age();
    // The look changes in steps of level: level 2 still has look 0, and level 3 begins look 1.
    EXPECT_EQ(palace, 4u);
    EXPECT_EQ(castle.ageAt(2), 0u);
    EXPECT_EQ(castle.ageAt(3), 1u);

    // Puts the castle back to its first look, so that the refresh has something to make up for.
    castle.comeOfAge(0);
    // With a window open the change must wait, or the player would miss it.
    visit.tap("btn_bag");
    castle.refresh();
    visit.wait(3);
    EXPECT_EQ(castle.age(), 0u) << "a window lies over it";
    visit.views().closeAll();
    visit.wait(3);
    EXPECT_EQ(castle.age(), palace);
}

TEST(CityMap, theLargestTroopsStandFirstInSquaresOfNine)
{
    // 25 men fill two squares and leave 7 for a third, and they come before the 4 although listed
    // later. A troop of 0 gets no square.
    EXPECT_THAT(squaresOf({{1, 4}, {2, 25}, {3, 0}}),
                ElementsAre(Square{2, 9}, Square{2, 9}, Square{2, 7}, Square{1, 4}));
    // A thousand men would need 112 squares. The ground holds 20, so the largest troop takes them
    // all and the other five men don't appear.
    EXPECT_EQ(squaresOf({{1, 5}, {4, 1000}}), std::vector(20, Square{4, 9}));
}

TEST(CityMap, everyMarchEndsAtTheParadeGround)
{
    const std::pair<int, Vec2> ends[] = {{41, {0, -40}},     {42, {-221.1f, 80}},   {43, {-200, -160}},
                                         {44, {-470, -35}},  {45, {-569.9f, -335}}, {46, {-801.1f, -230}},
                                         {47, {-780, -450}}, {48, {-1040, -340}}};
    // The last point of the way is compared, which leaves the bends before it free to change.
    for (const auto& [slot, end] : ends)
        EXPECT_LT(distance(marchFrom(slot, {}).back(), end), 0.1) << slot;
}

TEST(CityMap, aRingOffersWhatTheBuildingCanDoNow)
{
    Visit visit("city_busy");
    // Entries stand in the order of the ring. Where a job runs, as in B2 or B7, speed-ups take the
    // place of the upgrade.
    const std::pair<const char*, const char*> rings[] = {
        {"B1", "buildingInfo upgrade production gains"},
        {"B2", "buildingInfo speedUp_imme speedUp_item defence"},
        {"B7", "buildingInfo train speedUp_item speedUp_imme"},
        {"B9", "buildingInfo upgrade train"},
        {"B12", "buildingInfo synthesis"},
        {"B17", "buildingInfo speedUp_item speedUp_imme"},
        {"B18", "buildingInfo upgrade help"},
        {"B19", "buildingInfo study speedUp_item speedUp_imme"},
        {"B21", "buildingInfo fairies"},
        {"B22", "buildingInfo strengthen advance"},
    };
    for (const auto& [kind, ring] : rings)
        EXPECT_EQ(ringAt(visit, kind), ring) << kind;

    tapBuilding(visit, "B9");
    EXPECT_TRUE(visit.find("ring/train"));
    // The guide's name and the ring's name must lead to the same node.
    EXPECT_EQ(visit.find("btn_enter_build_3"), visit.find("ring/train"));
    tapBuilding(visit, "B9");
    EXPECT_FALSE(visit.find("ring")) << "a second tap lets it go";
    tapBuilding(visit, "B9");
    visit.back();
    EXPECT_FALSE(visit.find("ring")) << "and so does the back key";

    tapBuilding(visit, "B7");
    // The whole length of the job is more than what is left of it, so it is surely over.
    visit.pass(static_cast<double>(visit.get<CityMgr>().workAt(slotAt(visit, "B7"))->total));
    visit.wait();
    EXPECT_FALSE(visit.find("ring/speedUp_item")) << "an open ring follows the end of the job";
    EXPECT_TRUE(visit.find("ring/train"));
}

TEST(CityMap, eachButtonOfARingTakesItsTapWhereverItOpens)
{
    // Shapes from 4:3 to more than 2:1, as the overlay's parts move with the window's edges.
    for (const auto [width, height] : {std::pair{960, 640}, {1136, 640}, {1386, 640}, {1024, 768}}) {
        Visit visit({.window = {.width = width, .height = height, .hidden = true}});
        for (const char* account : {"lord60", "story_busy", "story_castle"}) {
            visit.enter(account);
            // Comparing with a string_view compares the text; two plain pointers would be compared
            // by address.
            if (account != std::string_view("lord60"))
                raiseCastle(visit);
            CityView& map = cityMap(visit);
            for (const float zoom : {CityView::MIN_SCALE, CityView::DEF_SCALE, CityView::MAX_SCALE}) {
                // Filled anew for each zoom, so that tasks and announcement are there while the
                // rings are tried.
                fillOverlay(visit);
                for (const auto& [slot, building] : visit.get<CityMgr>().city.building_list) {
                    if (building.build_id == BuildId::tavern)
                        continue;
                    map.lookAt(map.middleOf(slot), {.scale = zoom});
                    map.select(slot);
                    // Gives the camera and the ring time to settle; a button on its way could be
                    // covered for a moment.
                    visit.wait(0.7);
                    EXPECT_EQ(coveredInRing(visit), "") << account << " " << width << " " << zoom << " " << slot;
                }
                // Makes sure that the overlay was there. Without it the checks above would prove
                // nothing.
                EXPECT_TRUE(visit.find("task_main_rend") && visit.find("marquee/bar"));
            }
        }
    }
}

TEST(CityMap, aRingLeavesRoomForWhatComesBackWithIt)
{
    Visit visit("lord60");
    CityView& map = cityMap(visit);
    fillOverlay(visit);
    // A place is named by the kind of building or by the number of its plot.
    for (const char* place : {"B1", "61"}) {
        const int slot = slotAt(visit, place);
        // Starts far from the building, so that the route needs a real journey of the camera.
        map.lookAt({3800, 2300}, {.scale = CityView::DEF_SCALE});
        visit.game().routes.goTo("city_building", {{"slot", slot}}); // the overlay hides on the way
        visit.wait(1.5);
        // By now the overlay has come back, and the ring must have been placed with it in mind.
        EXPECT_EQ(coveredInRing(visit), "") << place;

        map.unselectAllBuildings();
        visit.tap("reduceMore"); // the second row of icons hides the chat
        // The second way has no journey: the camera is there already, and the icons stand in a
        // different arrangement.
        lookAtBuilding(visit, place, CityView::DEF_SCALE);
        map.select(slot);
        visit.wait(1.5);
        EXPECT_EQ(coveredInRing(visit), "") << place;
    }
}

TEST(CityMap, aRingThatChangesBringsNobodyBackWhoLooksElsewhere)
{
    Visit visit("city_busy");
    CityView& map = cityMap(visit);
    CityMgr& city = visit.get<CityMgr>();
    const int wall = slotAt(visit, "B2");
    map.select(wall);
    ASSERT_TRUE(visit.find("ring/speedUp_imme"));
    map.lookAt(map.getLookAt() - Vec2{900, 0});
    // Read back instead of computed, since the map may have stopped the camera at its edge.
    const Vec2 elsewhere = map.getLookAt();
    // Ends the construction while the ring is open, so that it exchanges its speed-ups for the
    // upgrade.
    city.finishNow(*city.town().constructionAt(wall), city, [] {});
    visit.wait(1);
    EXPECT_TRUE(visit.find("ring/upgrade"));
    // Placing the new buttons must not pull the camera back to the wall.
    EXPECT_EQ(map.getLookAt(), elsewhere);
}

TEST(CityMap, aRingKeepsItsTapsAndItsSize)
{
    Visit visit("lord60");
    CityMgr& city = visit.get<CityMgr>();
    int harvested = 0;
    // Counts harvests by their signal, so that a tap which falls through the button is noticed.
    city.harvested.bind(city, [&](int, const std::string&, std::int64_t) { ++harvested; });
    lookAtBuilding(visit, "66", CityView::MIN_SCALE);
    cityMap(visit).select(66);
    visit.wait();
    Node& button = visit.part("ring/upgrade");
    const Rect before = button.worldBounds();
    // The case rests on this: at the smallest zoom the button covers the harvest bubble of the
    // neighbour on plot 65.
    ASSERT_TRUE(visit.part("signs_65/harvest").worldBounds().contains(before.centre()));
    cityMap(visit).lookAt(cityMap(visit).getLookAt(), {.scale = 1});
    visit.wait();
    // The ring hangs on the map but makes up for its scale, so a button keeps its width in the
    // window.
    EXPECT_NEAR(button.worldBounds().width, before.width, 1);
    lookAtBuilding(visit, "66", CityView::MIN_SCALE);
    visit.wait(0.1);
    // Tapped a tenth of a second after the zoom, when button and bubble lie over each other again.
    visit.tap(button);
    EXPECT_EQ(harvested, 0) << "the neighbour's field lies below";
}

TEST(CityMap, aRaisedBuildingOpensOnceItHasAskedForHelp)
{
    Visit visit("city_busy");
    // One is being raised and the other does research. In both the first tap spends the offer of
    // help, and the next one opens the ring.
    for (const char* place : {"B2", "B19"}) {
        tapBuilding(visit, place);
        EXPECT_TRUE(visit.views().top()) << "without a guild he is shown some";
        visit.views().closeAll();
        visit.wait();
        tapBuilding(visit, place);
        EXPECT_TRUE(visit.find("ring/speedUp_imme"));
        visit.back();
    }
    visit.get<GuildMgr>().createGuild({"Gulls of the Bay", ""});
    visit.wait();
    ASSERT_TRUE(visit.get<GuildMgr>().isMember());
    // The offer was used up without a guild, and joining one makes it valid again.
    EXPECT_TRUE(offerOf(visit.game(), slotAt(visit, "B2"))) << "now there is somebody to ask";
}

TEST(CityMap, anOpenWheelFollowsTheCastle)
{
    Visit visit{Visit::Options()};
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("hamlet", [](server::Call& call) {
            // A lord and a castle just small enough that B4 is still locked, with resources for
            // the castle's next level.
            call.mine<Lord>().lv = 4;
            call.mine<City>().building_list.set(66, {"B11", 1});
            call.grant({{"S", 2000}, {"W", 2000}});
        });
    });
    visit.enter("hamlet");
    CityMgr& city = visit.get<CityMgr>();
    city.upgrade(castleSlot, false, city);
    visit.wait();
    // Opened on B4 while the castle is under construction, so its button starts out disabled.
    visit.views().open(buildSelectView, BuildSelectArgs{69, "B4"});
    visit.wait();
    EXPECT_FALSE(visit.part<QEButton>("choose").getIsEnabled());
    // The castle's level rises with the wheel open. The same window must enable the button and
    // stay on B4.
    visit.pass(static_cast<double>(city.town().constructionAt(castleSlot).value().total));
    visit.wait();
    EXPECT_TRUE(visit.findText("build_name_B4"));
    EXPECT_TRUE(visit.part<QEButton>("choose").getIsEnabled());
}

TEST(CityMap, theRingAndTheDescriptionFollowTheBuilding)
{
    Visit visit("city_busy");
    CityMgr& city = visit.get<CityMgr>();
    const int wall = slotAt(visit, "B2");
    // Job and price are worked out anew at each call, because both change with the speed-up.
    const auto job = [&] { return city.town().constructionAt(wall).value(); };
    const auto price = [&] { return city.town().getNeedDiamond(job()); };
    // Spends the offer of help first, or the tap on the wall would take that up instead of opening
    // the ring.
    tapBubble(visit, "B2", "help");
    visit.views().closeAll();
    visit.wait();
    tapBuilding(visit, "B2");
    const std::int64_t before = price();
    city.speedUp(job(), "SPDB1", 9, city);
    visit.wait();
    ASSERT_LT(price(), before);
    visit.tap("ring/speedUp_imme", 0.3);
    // The open ring has to ask for the price after the speed-up, not the one from when it opened.
    EXPECT_TRUE(visit.findText(tr("word_uI", price())));
    visit.back();

    tapRing(visit, "B2", "buildingInfo");
    // The second entry of the description holds a value that grows with the building's level.
    const auto figure = [&] { return initEffectDesc(city.town(), wall).at(1).markup; };
    const std::string old = figure();
    EXPECT_TRUE(visit.findText(old));
    visit.pass(static_cast<double>(job().left(city.town().now)));
    visit.wait();
    EXPECT_NE(figure(), old);
    // The window was opened before the level rose, so it must have rewritten itself.
    EXPECT_TRUE(visit.findText(figure()));
}

TEST(CityMap, recruitsAreFetchedAlsoWhileTheirBarracksIsRaised)
{
    Visit visit("city_busy");
    CityMgr& city = visit.get<CityMgr>();
    const int range = slotAt(visit, "B8");
    visit.pass(240); // until a crew is free
    // The range holds recruits ready to be fetched while builders are at work on it.
    city.upgrade(range, false, city);
    visit.wait();
    ASSERT_TRUE(city.town().constructionAt(range));
    tapBubble(visit, "B8", "collect");
    // workAt tells of the work inside and constructionAt of the builders, so fetching the recruits
    // empties the first while the second may go on.
    EXPECT_FALSE(city.workAt(range));
}

TEST(CityMap, aNewPlayerBuildsByTapsAndLockedThingsSaySo)
{
    Visit visit;
    int cameraBack = 0;
    Owner listener;
    // Bound before the first tap, so that each completed return of the camera is counted from the
    // start.
    visit.game().events.addTaskListener(listener, PlotEvent::CameraComplete, [&](const TaskEvent&) { ++cameraBack; });

    tapBuilding(visit, "61");
    EXPECT_TRUE(visit.findText("word_constructionU"));
    EXPECT_FALSE(visit.views().get(buildSelectView));
    visit.wait(3);
    tapBuilding(visit, "B22");
    EXPECT_TRUE(visit.findText("Opens at lord level 18."));
    EXPECT_FALSE(visit.find("ring"));

    std::string offered;
    // Kind, unlock level and number in one line, such as B4:2x2. The levels rise from 1 to 4 along
    // the list, so a changed order fails as well.
    for (const BuildChoice& choice : choicesFor(visit.get<CityMgr>().town(), SlotType::resources))
        offered += fmt::format("{}:{}x{} ", choice.build_id, choice.unlock_lv, choice.build_num);
    EXPECT_EQ(offered, "B3:1x2 B6:1x2 B11:1x1 B4:2x2 B5:4x2 ");

    tapBuilding(visit, "69");
    // The overlay makes way for the wheel and must come back when the wheel closes.
    EXPECT_TRUE(visit.get<CommunicateUIMgr>().hidden.get());
    visit.drag({600, 400}, {600, 380});
    EXPECT_TRUE(visit.findText("build_name_B6")) << "the shortest drag turns it by one";
    // The place is noted beforehand, because after the first tap a different button may lie there.
    const Vec2 construct = visit.part("btn_build_ok").worldBounds().centre();
    // A quick double tap and a slower one: neither may go through the page that the first tap
    // opens.
    for (const double apart : {0.1, 0.3}) {
        visit.tapAt(construct, apart), visit.tapAt(construct);
        ASSERT_TRUE(visit.views().get(buildSelectView)) << "a second tap begins nothing that he hasn't read";
        EXPECT_FALSE(visit.find("btn_msgbox_confirm"));
        visit.tap("back");
        EXPECT_TRUE(visit.find("btn_build_ok")) << "back leads to the wheel first";
    }
    visit.tap("btn_build_ok");
    visit.tap("btn_build_imed");
    EXPECT_FALSE(visit.views().get(buildSelectView));
    EXPECT_FALSE(visit.get<CommunicateUIMgr>().hidden.get());
    EXPECT_FLOAT_EQ(cityMap(visit).scale().x, CityView::DEF_SCALE);
    // The journey to the wheel and back reports once, at its end.
    EXPECT_EQ(cameraBack, 1);
    EXPECT_EQ(kindAt(visit, 69), "B6");
    // The building stands at once but is still under construction, so the next tap goes to the
    // free finish.
    EXPECT_TRUE(visit.find("scaffold"));

    tapBuilding(visit, "69");
    EXPECT_EQ(visit.get<CityMgr>().town().levelOf("B6"), 1) << "a tap on the building pressed its free button";
    EXPECT_FALSE(visit.find("scaffold"));
    EXPECT_FALSE(visit.find("ring"));

    // A new field has nothing to fetch until harvestWait has passed.
    EXPECT_FALSE(visit.find("signs_69/harvest"));
    visit.pass(Production::harvestWait);
    visit.wait(2);
    EXPECT_TRUE(visit.find("signs_69/harvest"));
}

TEST(CityMap, theWayToAKindEndsOnItsWheel)
{
    Visit visit;
    visit.get<CityMgr>().openBuildSelectView("B9");
    // Interrupts the first journey after a fifth of a second, so that the second one must take
    // over its state.
    visit.wait(0.2);
    visit.get<CityMgr>().openBuildSelectView("B11");
    visit.wait();
    EXPECT_TRUE(visit.find("way_arrow"));
    EXPECT_FALSE(visit.get<CommunicateUIMgr>().hidden.get()) << "the first move was cut short";
    // The map itself says which free plot it recommends for the kind; the tap needs it as text.
    tapBuilding(visit, std::to_string(cityMap(visit).getBuildingBuildArea("B11")));
    EXPECT_FALSE(visit.find("way_arrow"));
    EXPECT_TRUE(visit.findText("build_name_B11"));
}

TEST(CityMap, aSweepHarvestsAllItPassesAndOpensNoRing)
{
    Visit visit("lord60");
    // Records the plots in the order of harvest, for the sweep must take them in the order of the
    // finger.
    CityMgr& city = visit.get<CityMgr>();
    std::vector<int> harvested;
    city.harvested.bind(city, [&](int slot, const std::string&, std::int64_t) { harvested.push_back(slot); });
    lookAtBuilding(visit, "74");
    visit.wait();
    const auto bubble = [&](int slot) {
        return visit.part(fmt::format("signs_{}/harvest", slot)).worldBounds().centre();
    };
    // Measured before the drag, as harvested bubbles vanish and their nodes could no longer be
    // asked.
    const Vec2 last = bubble(75);
    visit.drag(bubble(73), bubble(74));
    // Follows the sweep directly and must count as a harvest of 75, not open that building's ring.
    visit.tapAt(last);
    EXPECT_THAT(harvested, ElementsAre(73, 74, 75));
    EXPECT_FALSE(visit.find("ring"));
    visit.wait(2);
    // With its bubble gone, the same building answers a tap with its ring.
    tapBuilding(visit, "74");
    EXPECT_TRUE(visit.find("ring"));
}

TEST(CityMap, theGuideFindsABubbleAtOnePlaceWhileItWobbles)
{
    Visit visit("lord60");
    lookAtBuilding(visit, "74");
    visit.wait();
    // The guide needs a fixed target, so the node with this name has to stay where it is, whatever
    // the bubble does.
    const Matrix place = visit.part("btn_city_harvest_74").toWorld();
    // Sixty steps of a tenth make six seconds, and the matrix must be equal at each of them, not
    // just at the end.
    for (int tenths = 0; tenths < 60; ++tenths) {
        visit.pass(0.1);
        ASSERT_EQ(visit.part("btn_city_harvest_74").toWorld(), place) << tenths;
    }
}

TEST(CityMap, aBuildingMovesOnlyToAPlotOfItsType)
{
    Visit visit{Visit::Options()};
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("new_stables", [](server::Call& call) {
            // Young stables look different from the grown barracks, which makes it visible below
            // whether the look moved along.
            call.begin("lord60");
            call.mine<City>().building_list.find(townOf(call).slotOf("B9"))->build_lv = 1;
        });
    });
    visit.enter("new_stables");
    const int barracks = slotAt(visit, "B7"), stables = slotAt(visit, "B9");
    visit.game().routes.goTo("city_move");
    // The castle can't be picked for a move and says so; the choice stays open for the next tap.
    tapBuilding(visit, "B1");
    EXPECT_TRUE(visit.findText("castle_selectArchitecture"));
    tapBuilding(visit, "B7");
    // Neither a plot of another type nor the building's own may bring up the question, so the
    // moving window stays on top.
    for (const char* place : {"B20", "B7"})
        tapBuilding(visit, place);
    EXPECT_EQ(visit.views().top(), visit.views().get(moveBuildView));
    tapBuilding(visit, "B9");
    visit.tap("btn_msgbox_confirm", 0.3);
    EXPECT_EQ(kindAt(visit, barracks), "B9");
    EXPECT_EQ(kindAt(visit, stables), "B7");
    // The stables now stand where the barracks were, so the younger look has to be found on that
    // plot.
    EXPECT_LT(cityMap(visit).getBuilding(barracks)->age(), cityMap(visit).getBuilding(stables)->age())
        << "each takes its look along";
    visit.wait();
    EXPECT_FALSE(visit.find("banner"));
    EXPECT_FALSE(visit.find("outline"));

    visit.game().routes.goTo("city_move");
    // Leaving the game ends the choice. Otherwise the player would come back to a half-made move.
    visit.game().enterBackground();
    visit.game().enterForeground();
    visit.wait();
    EXPECT_FALSE(cityMap(visit).isMoving());
    EXPECT_FALSE(visit.find("banner"));
}

TEST(CityMap, whileTheGuideLeadsTheCameraGoesToTheRingAndBack)
{
    Visit visit("lord60");
    // Set before the tap, since the journey is chosen when the ring opens.
    visit.get<CitySigns>().guided = true;
    tapBuilding(visit, "B20");
    EXPECT_EQ(cityMap(visit).scale().x, 1);
    // While the guide leads, the back key asks about leaving instead of closing the ring, as it
    // does elsewhere.
    visit.game().stage.key("back");
    visit.wait();
    visit.back(); // from the question whether he wants to leave
    EXPECT_TRUE(visit.find("btn_enter_build_2")) << "the guide waits for it";
    // Letting the building go must return the camera to the usual scale.
    cityMap(visit).unselectAllBuildings();
    visit.wait();
    EXPECT_FLOAT_EQ(cityMap(visit).scale().x, CityView::DEF_SCALE);
}

TEST(CityMap, aBuildingIsLetGoOnAWayThroughTheTavern)
{
    Visit visit("lord60");
    tapBuilding(visit, "B1");
    ASSERT_TRUE(visit.find("ring"));
    // The route passes the tavern and opens another window. The castle must not still be selected
    // when that is closed.
    visit.game().routes.goTo("summon");
    visit.wait(2);
    visit.views().closeAll();
    visit.wait();
    EXPECT_FALSE(visit.find("ring"));
}

// The first tap opens the ring, and one of its buttons can come to lie right under the finger. A
// second tap shortly after is meant for the building and must not press it.
TEST(CityMap, aSecondTapOnABuildingPressesNoButtonThatHasComeUnderTheFinger)
{
    Visit visit("lord60");
    CityView& map = cityMap(visit);
    int covered = 0;
    for (const char* place : {"B1", "B2", "B7", "B22"}) {
        tapBuilding(visit, place);
        // Points at which a button lies over the very building that it belongs to; three heights
        // are tried on each button.
        std::vector<Vec2> onIt;
        for (const auto& button : visit.part("ring").children())
            for (const float y : {20.0f, 50.0f, 90.0f})
                if (const Vec2 at = button->worldOf({50, y});
                    dynamic_cast<QEButton*>(button.get()) &&
                    map.buildingUnder(map.fromWorld(at)) == map.getBuilding(slotAt(visit, place)))
                    onIt.push_back(at);
        for (const Vec2 at : onIt) {
            map.unselectAllBuildings();
            visit.wait();
            // The same spot selects the building now. The next tap follows 0.35 seconds later,
            // when a button is there.
            visit.tapAt(at, 0.35);
            visit.tapAt(at);
            EXPECT_FALSE(visit.views().top()) << place;
            visit.views().closeAll();
            ++covered;
        }
        map.unselectAllBuildings();
    }
    // Without a single such point the loop would have checked nothing.
    EXPECT_GT(covered, 0);
}

TEST(CityMap, aTapOnTheParadeShowsTheSoldiersOrTheHeroes)
{
    Visit visit("lord60");
    // Takes a point of the map, brings the camera there and returns the window that the tap has
    // opened, or null. Closing the windows first keeps an earlier one from being taken for the
    // answer.
    const auto tapped = [&](Vec2 point) {
        visit.views().closeAll();
        visit.wait();
        cityMap(visit).lookAt(point);
        visit.tapAt(cityMap(visit).worldOf(point));
        return visit.views().top();
    };
    const BaseView* army = tapped({1200, 700});
    EXPECT_TRUE(army && army == visit.views().get("app.city.view.ArmyCountView"));
    for (const Vec2 hero : {Vec2{1700, 900}, {1860, 845}}) {
        const BaseView* heroes = tapped(hero);
        EXPECT_TRUE(heroes && heroes == visit.views().get(HeroMgr::browseView));
    }
    // A little to the left of the soldiers the ground is empty, which bounds the area that reacts.
    EXPECT_FALSE(tapped({1000, 700}));
}

TEST(CityMap, theMerchantIsSilentUntilHeSells)
{
    Visit visit{Visit::Options()};
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("new_world", [](server::Call& call) {
            call.begin("lord60");
            // The world began 60 seconds less than four days ago, so the fourth day is completed
            // by the pass below.
            call.mine<ActorInfo>().s_start_time = call.now() - 4 * secondsADay + 60;
        });
    });
    // Speech nodes exist while he is silent, so their visibility counts and not their number.
    const auto cries = [&] {
        const auto& all = visit.part("shopkeeper/speech").children();
        return std::ranges::any_of(all, [](const auto& cry) { return cry->visible(); });
    };
    visit.enter();
    EXPECT_FALSE(cries()) << "the lord is too young";
    visit.enter("new_world");
    EXPECT_FALSE(cries()) << "the world is too young";
    visit.tap("shopkeeper");
    EXPECT_TRUE(visit.findText(tr("unlock_day", 4)));
    visit.pass(60);
    // His first cry may take a few seconds after the shop has opened.
    visit.wait(15);
    EXPECT_TRUE(cries());
}

TEST(CityMap, theSecondCrewDozesOnItsIconWhileItIsHired)
{
    Visit visit("lord60");
    CityMgr& city = visit.get<CityMgr>();
    EXPECT_FALSE(visit.find("second_queue/idle"));
    city.buySecondQueue();
    visit.wait();
    EXPECT_TRUE(visit.find("second_queue/idle"));
    // One second beyond the hired time, to be clear of the last moment.
    visit.pass(static_cast<double>(city.town().getQueueFinishTime() + 1));
    visit.wait();
    EXPECT_FALSE(visit.find("second_queue/idle"));
}

TEST(CityMap, aHarvestFliesInFivePiecesOrAboveAThousandInTen)
{
    Visit visit;
    // The two amounts lie on either side of the limit: 1000 still makes 5 pieces, 1001 makes 10.
    for (const auto& [amount, pieces] : {std::pair{1000, 5u}, {1001, 10u}}) {
        // A weak reference, because the view removes itself when the flight ends, and the last
        // check asks for just that.
        const Weak<HarvestView> flight =
            visit.game().scenes.getScene()->add<HarvestView>(visit.game(), HarvestView::Flight{"G", amount});
        visit.wait(1.1);
        ASSERT_TRUE(flight);
        EXPECT_EQ(flight->children().size(), pieces);
        visit.wait(0.8);
        EXPECT_FALSE(flight);
    }
}

TEST(CityMap, theHeroesMarchOnAfterTheCameraHasStopped)
{
    Visit visit;
    visit.wait();                                                     // for his own formation, which is put aside here
    visit.get<CitySigns>().paradeHeroes = std::vector<std::string>(); // without a formation, six of the story march
    bool done = false;
    startAttackMonster(cityMap(visit), [&] { done = true; });
    // Just short of the camera's stop; 0.7 seconds later, at 8.2, the callback has to have come.
    visit.wait(7.5);
    EXPECT_FALSE(done);
    visit.wait(0.7);
    EXPECT_TRUE(done);
    EXPECT_TRUE(cityMap(visit).child("marching_H27"));
    EXPECT_FALSE(cityMap(visit).child("marching_H5"));
    // The callback marks the end of the camera's move, not of the march, so H28 still sets out
    // after it.
    visit.wait(7);
    EXPECT_TRUE(cityMap(visit).child("marching_H28"));
}

}
