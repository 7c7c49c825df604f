/*
 * Drives a walking map through a staged visit and checks what the player would see: routes, taps,
 * name plates, crowding, background pictures, looks and the traffic of the shared town. The
 * fixture writes a small map into a temporary pack, `enter` puts a scene with that map into a
 * game, and the tests tap or call the map and then wait. Where a test checks without waiting, the
 * effect has to be immediate. The last three tests join the town over a connection.
 */
#include "bench/draw_frame.h"
#include "lord/model/fashion_mgr.h"
#include "lord/model/lord_mgr.h"
#include "server/engine/server.h"
#include "tour/companion.h"
#include "ui/widgets/label.h"
#include "walking/model/actor_animation.h"
#include "walking/model/camelot_mgr.h"
#include "walking/view/walking.h"
#include "walking/view/walking_map.h"

#include <gmock/gmock.h>

#include <fstream>

namespace vq
{
namespace
{

using testing::ElementsAre;

// Under this policy positions travel as map pixels and a walk is told as its whole path. The
// default policy, used further down, tells the goal alone, in cells.
const MapPolicy likeTheHub{.mpt = "yard.mpt",
                           .unit = MapPolicy::Unit::netPixel,
                           .moves = MapPolicy::Moves::paths,
                           .hideRules = true,
                           .destinationFlag = true};

// A yard of 100 by 60 cells. A wall runs down column 20 from row 5 to row 15, row 30 is transparent, and nobody gets
// into the cell (90, 50).
class Yard : public testing::Test
{
protected:
    Yard()
    {
        WalkGrid grid({77, 32, 32, 100, 60, 3200, 1920});
        for (int row = 5; row <= 15; ++row)
            grid.set({20, row}, GridState::NO_WALKING);
        for (int column = 1; column <= 100; ++column)
            grid.set({column, 30}, GridState::TRANSPARENT);
        // The middle cell stays walkable while the free cells around it become walls, so a search
        // for it fails for want of a way in and not because the goal itself is blocked.
        for (const Cell wall : grid.freeAround({90, 50}, 0, 3))
            grid.set(wall, wall == Cell{90, 50} ? GridState::NORMAL : GridState::NO_WALKING);
        addFile("maps/yard.mpt", grid.write());
    }

    void addFile(const std::string& name, const std::string& bytes)
    {
        // The temporary stream closes at the end of its statement, so the bytes are written before
        // the pack is opened. The folder has to exist first, as a stream creates none.
        std::filesystem::create_directories((pack.path() / name).parent_path());
        std::ofstream(pack.path() / name) << bytes;
        visit.device().packs.open(pack.path());
    }

    static WalkingMap& enter(Game& game, const MapPolicy& policy, Cell cell)
    {
        // The scene owns the map, and handing over the pointer does not move the scene, so the
        // returned reference holds as long as that scene lives. An exception from a bad map leaves
        // before the scene is replaced.
        auto scene = std::make_unique<BaseScene>(game, "Yard");
        auto& map = scene->add<WalkingMap>(game, policy);
        map.initPlayer(cell);
        game.scenes.replaceScene(std::move(scene));
        return map;
    }

    // `at` is in the unit of the map's policy: {100, 100} is a pixel in cell (4, 4) for the hub,
    // while {10, 10} is itself a cell under the default policy.
    static MapActor stranger(const std::string& uid, MapPoint at, int gid = 0)
    {
        return {at, {.u = uid, .c = 2001, .n = uid}, "", gid};
    }

    void tap(WalkingMap& map, Cell cell) { visit.tapAt(map.getMapLayer().worldOf(map.grid2Pixel(cell)), 0.1); }

    // Members are destroyed in reverse order, so the folder outlives the visit that reads from it,
    // and `game` can be bound only after `visit` exists.
    TempFolder pack;
    Visit visit{"lordSmith"};
    Game& game = visit.game();
};

TEST_F(Yard, aTapSendsTheLordRoundTheWallAndTheCameraWithHim)
{
    WalkingMap& map = enter(game, likeTheHub, {17, 13});
    CamelotActor& lord = *map.getLordActor();
    std::vector<Pixel> told;
    map.actorMove.bind(map, [&](auto& points) { told = points; });

    // The wall at column 20 bars the straight way along row 13, so the path needs more than one
    // point. Cells count from 1 and measure 32 pixels, which puts the middle of the goal at 27 *
    // 32 + 16 = 880 and 12 * 32 + 16 = 400.
    tap(map, {28, 13});
    ASSERT_GT(told.size(), 1u);
    EXPECT_EQ(told.back(), (Pixel{880, 400}));
    EXPECT_TRUE(visit.find("flag"));
    lord.movedTo.bind(map, [&](Cell cell) { EXPECT_TRUE(map.grid.isWalkEnable(cell)); });
    visit.wait(4);
    EXPECT_EQ(lord.getGridPos(), (Cell{28, 13}));
    EXPECT_EQ(lord.z(), 13);
    EXPECT_EQ(lord.figure().move(), "stand");
    EXPECT_FALSE(visit.find("flag"));
    EXPECT_LT(distance(lord.worldPos(), {480, 240}), 1); // the map ends above

    // A walk that is replaced never arrives, and its sign goes with it.
    int arrived = 0;
    const Vec2 from = lord.pos();
    // The goal is 32 cells or 1024 pixels away. At 260 pixels a second he is still under way after
    // one second, so the later call replaces a walk in progress.
    map.playerRunTo(
        {60, 13}, [&] { ++arrived; }, true);
    visit.wait(1);
    EXPECT_NEAR(distance(lord.pos(), from), 260, 0.1);
    EXPECT_EQ(lord.getDirection(), DIR_EAST);
    EXPECT_TRUE(visit.find("findPath"));
    // Nobody can reach the enclosed cell, so its callback must not run either. A count of exactly
    // 10 at the end shows that only the walk to (36, 30) arrived.
    EXPECT_FALSE(map.playerRunTo({90, 50}, [&] { ++arrived; }));
    map.playerRunTo({36, 30}, [&] { arrived += 10; });
    EXPECT_FALSE(visit.find("findPath"));
    visit.wait(5);
    EXPECT_EQ(arrived, 10);
    EXPECT_EQ(lord.figure().opacity(), 200);
    EXPECT_EQ(lord.nameLabel().opacity(), 255);

    // These 20 rows, or 640 pixels, would take about two and a half seconds. Four pass and the
    // callback has not run, so the transfer has to cancel the walk.
    map.playerRunTo({36, 50}, [&] { ++arrived; });
    lord.showTransferEffect([&] { map.initPlayer({1, 60}); });
    visit.wait(4);
    EXPECT_EQ(arrived, 10);
    EXPECT_EQ(lord.figure().opacity(), 255);
    EXPECT_EQ(map.getMapLayer().pos(), Vec2());
    EXPECT_THAT(visit.device().pictures->missing(), testing::IsEmpty());
    EXPECT_THAT(visit.device().music.missing(), testing::IsEmpty());
}

TEST_F(Yard, anObjectTakesItsTapsAndNamesAFreeCell)
{
    WalkingMap& map = enter(game, likeTheHub, {17, 13});
    const MapObjectRow person{.picture = "model_10001",
                              .tapArea = {-60, 0, 120, 180},
                              .event = "tapped",
                              .field = "npc",
                              .outlined = true,
                              .spread = 1};
    auto& npc = map.place<MapObject>({21, 12}, person, 10001);
    std::vector<int> tapped;
    game.events.addTaskListener(map, "tapped",
                                [&](auto& tap) { tapped.push_back(tap.event.template get<int>("npc")); });
    const Vec2 chest = npc.worldOf({0, 80});
    visit.tapAt(chest);
    // Twelve pixels of drift are too many for a tap on an object, so the list keeps the single
    // entry from the tap before.
    visit.drag(chest, chest + Vec2{12, 0});
    EXPECT_THAT(tapped, ElementsAre(10001));
    EXPECT_EQ(map.getLordActor()->getGridPos(), (Cell{17, 13}));
    // On the map itself a finger may stray further, and it is still a tap.
    visit.drag({300, 100}, {315, 100});
    EXPECT_NE(map.getLordActor()->getGridPos(), (Cell{17, 13}));

    for (int i = 0; i < 20; ++i)
        EXPECT_EQ(npc.getAreaPos(), (Cell{22, 13}));
    // The cells around (90, 50) are walls, which leaves the object's own cell as the answer.
    npc.mapMoveTo({90, 50});
    EXPECT_EQ(npc.getAreaPos(), (Cell{90, 50}));
}

TEST_F(Yard, aNameThatAnotherWouldCoverFadesUntilThereIsRoom)
{
    WalkingMap& map = enter(game, likeTheHub, {17, 13});
    // These two stand one cell apart and their names collide: row 13 wins over row 12. The lord
    // wins over a neighbour in his own row.
    CamelotActor& behind = map.addAvatar({25, 12}, {.name = "Somebody"});
    CamelotActor& front = map.addAvatar({26, 13}, {.name = "Somebody", .title = "TT1"});
    CamelotActor& besideTheLord = map.addAvatar({18, 13}, {.name = "Somebody"});
    const auto isNamed = [](CamelotActor& avatar) { return avatar.nameLabel().parent()->opacity() > 0; };
    visit.wait();
    EXPECT_TRUE(isNamed(front) && isNamed(*map.getLordActor()));
    EXPECT_FALSE(isNamed(behind) || isNamed(besideTheLord));

    behind.say("Here I am!");
    visit.wait();
    EXPECT_TRUE(isNamed(behind));
    EXPECT_FALSE(isNamed(front));
    behind.mapMoveTo({40, 12});
    visit.wait(6);
    EXPECT_TRUE(isNamed(behind) && isNamed(front));
}

TEST_F(Yard, aFullMapHidesWhoMattersLeast)
{
    game.user.gid = 7;
    WalkingMap& map = enter(game, likeTheHub, {17, 13});
    Crowd& crowd = map.crowd;
    // With `late` there are 101 strangers for 100 places. Number 42, the only one with gid 8,
    // loses his, while the newcomer with gid 0 gets one.
    for (int i = 0; i < 100; ++i)
        crowd.createActor(stranger(std::to_string(i), {100, 100}, i == 42 ? 8 : 7));
    crowd.createActor(stranger("late", {100, 100}));
    EXPECT_EQ(crowd.shownCount(), 100);
    EXPECT_FALSE(crowd.find("42")->visible());
    EXPECT_TRUE(crowd.find("late")->visible());
    // A hidden actor stands at the end of his path at once, with no wait: x 1000 lies in column 32
    // and y 80 in row 3.
    crowd.onActorMove({.u = "42", .list = {{48, 48}, {1000, 80}}});
    EXPECT_EQ(crowd.find("42")->getGridPos(), (Cell{32, 3}));

    Settings& settings = visit.device().settings;
    settings.camelotOnlyGuild = true;
    // The 98 left with gid 7, number 42 and `late` now make exactly 100, so each has a place. The
    // count includes 42 although the setting keeps him out of sight.
    crowd.removeActor("0");
    EXPECT_EQ(crowd.shownCount(), 100);
    EXPECT_FALSE(crowd.find("42")->visible());
    EXPECT_TRUE(crowd.find("1")->visible());
    crowd.needShow = false;
    settings.camelotOnlyGuild = false;
    EXPECT_FALSE(crowd.find("1")->visible());
    crowd.needShow = true;
    EXPECT_TRUE(crowd.find("42")->visible());

    CamelotActor* kept = crowd.find("1");
    // The list replaces the crowd: whoever is missing from it goes, a uid given twice makes one
    // actor, and the user's own entry is skipped. The layer is left with the lord and two
    // strangers, and number 1 has to remain the same object.
    crowd.reconcile({stranger("1", {1000, 80}), stranger("new", {9, 9}), stranger("new", {9, 9}),
                     stranger(game.user.uid(), {9, 9})});
    EXPECT_THAT(crowd.getActorList(), ElementsAre("1", "new"));
    EXPECT_EQ(map.getActorLayer().children().size(), 3u);
    EXPECT_EQ(crowd.find("1"), kept);
    EXPECT_EQ(kept->getGridPos(), (Cell{32, 3}));
    EXPECT_EQ(map.getLordActor()->getGridPos(), (Cell{17, 13}));
}

TEST_F(Yard, aMapOfTargetsSpeaksInCellsAndQueuesMoves)
{
    WalkingMap& map = enter(game, {.mpt = "yard.mpt"}, {17, 13});
    std::vector<Pixel> told;
    map.actorMove.bind(map, [&](auto& points) { told = points; });
    tap(map, {28, 13});
    EXPECT_THAT(told, ElementsAre(Pixel{28, 13}));

    map.crowd.createActor(stranger("a", {10, 10}));
    CamelotActor& other = *map.crowd.find("a");
    std::vector<Cell> passed;
    other.movedTo.bind(map, [&](Cell cell) { passed.push_back(cell); });
    // Row 10 runs into the wall between columns 10 and 24, so the receiver has to find the way
    // round by itself. The second move waits for the first, hence (24, 10) is passed before he
    // ends at (16, 10). The list of two points does not move him.
    map.crowd.onActorMove({.u = "a", .list = {{1, 1}, {1, 1}, {24, 10}}});
    map.crowd.onActorMove({.u = "a", .list = {{1, 1}, {1, 1}, {16, 10}}});
    map.crowd.onActorMove({.u = "a", .list = {{1, 1}, {2, 2}}});
    // A message with the user's own uid moves the lord too, so he ends at (15, 15) and not at the
    // tapped (28, 13).
    map.crowd.onActorMove({.u = game.user.uid(), .list = {{15, 15}}});
    visit.wait(8);
    EXPECT_THAT(passed, testing::Contains(Cell{24, 10}));
    EXPECT_TRUE(std::ranges::all_of(passed, [&](Cell cell) { return map.grid.isWalkEnable(cell); }));
    EXPECT_EQ(other.getGridPos(), (Cell{16, 10}));
    EXPECT_EQ(map.getLordActor()->getGridPos(), (Cell{15, 15}));
    EXPECT_THROW(enter(game, {.mpt = "nowhere.mpt"}, {1, 1}), Error);
}

TEST_F(Yard, theBackgroundHasNoHoleAndLetsGoOfWhatIsFarOff)
{
    const auto nameOf = [](int, int row, int column) { return row == 0 && column == 6 ? "loading_siege" : "plain"; };
    WalkingMap& map = enter(game, {.mpt = "yard.mpt", .getMapCellName = nameOf}, {1, 60});
    visit.wait();
    Pictures& pictures = *visit.device().pictures;
    // Unused pictures have to go before the count is taken, or the figure would include some that
    // vanish later and the equality below would fail.
    pictures.releaseUnused();
    const std::size_t without = pictures.bytes();

    map.lookAtPixel({3200, 1920}, 0);
    drawFrame(*visit.device().window, game.stage);
    EXPECT_EQ(Canvas::current().count().quads, 3 * 2);
    EXPECT_GT(pictures.bytes(), without);
    map.lookAtPixel({0, 0}, 0);
    visit.wait();
    EXPECT_EQ(pictures.bytes(), without);
    // Near, but not yet in sight.
    map.lookAtPixel({2500, 1920}, 0);
    visit.wait();
    EXPECT_GT(pictures.bytes(), without);
}

TEST_F(Yard, aLookThatIsUnknownOrBrokenGivesWayToThePlainOne)
{
    // The argument is built before addFile writes, so the catalogue read here is still the old
    // one. The new one sends Actor_3009 to an atlas whose file this test does not write.
    addFile("pictures.json", [&] {
        Value catalogue = Value::parse(*visit.device().packs.read("pictures.json"));
        catalogue["puppets"]["Actor_3009"] = {"torn"};
        catalogue["atlases"]["torn"] = {{"file", "atlases/torn.webp"}};
        return catalogue.dump();
    }());
    Pictures& pictures = *visit.device().pictures;
    pictures.reload();
    auto& wardrobe = visit.get<ActorAnimationManager>();
    const auto names = [&](AvatarLook look) {
        const Outfit models = wardrobe.modelsOf(look);
        return fmt::format("{} {} {} {}", models.body, models.mount, models.wing, models.weapon);
    };
    // Numbers that cannot be used fall back within their series, 2006 to 2001 and 1206 to 1201,
    // and the others are kept. 9001 yields four empty names, so only the three separators remain.
    EXPECT_EQ(names({2006, 9, 1206, 2106}), "Actor_2001 Mounts_1 Wing_1201 Weapon_2101");
    EXPECT_EQ(names({2012, 501, 3205, 2100}), "Actor_2012 Mounts_501 Wing_1205 Weapon_2100");
    EXPECT_EQ(names({9001}), "   ");

    WalkingMap& map = enter(game, likeTheHub, {17, 13});
    CamelotActor& broken = map.addAvatar({15, 13}, {.look = {3009}, .title = "no such title"});
    CamelotActor& changing = map.addAvatar({16, 13}, {.look = {2008, 8}});
    EXPECT_FALSE(broken.figure().has("run"));
    EXPECT_TRUE(broken.child("placeholder")->visible());
    // The look changes and the manager lets go of everything before the first figures have loaded.
    // The later look has to win, without the mount of the first, and no placeholder may stay.
    changing.change({2005});
    wardrobe.releaseAll();
    visit.wait();
    EXPECT_EQ(names({3009}), "Actor_3001   ");
    for (CamelotActor* avatar : {&broken, &changing})
        EXPECT_TRUE(avatar->figure().has("run") && !avatar->child("placeholder")->visible());
    EXPECT_FALSE(changing.bbHaveMounts.get());

    const std::size_t withHis = pictures.bytes();
    changing.removeNow();
    visit.wait(20);
    EXPECT_LT(pictures.bytes(), withHis);

    visit.features.facts[Fact::packHere] = [](Game&, const std::string&) { return 0; };
    EXPECT_EQ(names({2012, 501, 0, 2110}), "Actor_1001 Mounts_1  Weapon_1100");
}

TEST_F(Yard, twoPlayersSeeEachOtherThroughACutSocket)
{
    Companion other(visit, "lord19");
    const std::string me = game.user.uid(), him = other.game.user.uid();
    std::vector<int> mostRobots;
    WalkingMap& mine = enter(game, likeTheHub, {17, 13});
    joinCamelot(mine, [&](const RobotNum& robots) { mostRobots.push_back(robots.robotMaxNum); });
    visit.waitFor("the entry", [&] { return mostRobots.size() == 1; });
    WalkingMap& his = enter(other.game, likeTheHub, {25, 8});
    joinCamelot(his, [](auto&) {});
    // The actor is looked up anew at each try, since he may not be there yet or may have been
    // replaced.
    const auto sees = [&](WalkingMap& map, const std::string& uid, Cell at) {
        visit.waitFor(
            "the other", [&] { return map.crowd.find(uid) && map.crowd.find(uid)->getGridPos() == at; }, 60);
    };
    sees(mine, him, {25, 8});
    sees(his, me, {17, 13});
    visit.waitFor("the robots' new numbers", [&] { return mostRobots.size() == 2; });
    EXPECT_EQ(mostRobots[1], mostRobots[0] - 1) << "one makes way for two players";
    EXPECT_EQ(mine.crowd.find(him)->nameLabel().text(), other.game.get<UserLordMgr>().getLordName());

    tap(mine, {28, 13});
    sees(his, me, {28, 13});
    const AvatarLook before = mine.getLordActor()->look();
    visit.get<LordFashionMgr>().buyLordFashion({1003});
    visit.waitFor("the new clothes", [&] { return his.crowd.find(me)->look() != before; });
    EXPECT_EQ(his.crowd.find(me)->look(), mine.getLordActor()->look());

    // Both lines are cut. What each does meanwhile shows when they are back.
    visit.ask("TestAction.fail", {{"how", "socket"}});
    const auto isCut = [](Game& of) { return !of.get<CamelotMgr>().session.connected(); };
    visit.waitFor("the cut", [&] { return isCut(game) && isCut(other.game); });
    // He walks while the line is cut, so his new place reaches me only after the connection is
    // back. The two children are the lord and him, not doubled by the return.
    his.playerRunTo({30, 4});
    sees(mine, him, {30, 4});
    EXPECT_EQ(mine.getActorLayer().children().size(), 2u);

    // In the background my game does not learn of his departure, so his actor stays until the
    // return to the foreground clears him away.
    game.enterBackground();
    visit.waitFor("my leaving", [&] { return !his.crowd.find(me); });
    other.game.user.enterCityScene();
    visit.waitFor("his leaving", [&] { return isCut(other.game); });
    EXPECT_TRUE(mine.crowd.find(him));
    game.enterForeground();
    visit.waitFor("the town without him", [&] { return !mine.crowd.find(him); });
}

TEST_F(Yard, theHubsFramesCarryWhatIsAgreed)
{
    // A server that notes the names in each frame, and answers with a message that is cut short and a whole one.
    const auto heard = std::make_shared<std::vector<std::string>>();
    const auto note = [heard](server::Call& call) {
        std::string& names = heard->emplace_back();
        for (const auto& [name, value] : call.params().items())
            names += name + " ";
        // This push carries one number where `hub::robots` carries two. The receiver has to take
        // the 3 as the minimum and read the absent maximum as 0, not drop the message.
        constexpr LinePush<hub::line, std::uint16_t> cutShort{SOCKET_STP::CAMELOT_ROBOT_NUM};
        call.push(call.uid(), cutShort, 3);
        call.push(call.uid(), hub::robots, {3, 10});
    };
    visit.server().extend([&](server::Actions& actions) {
        actions.on(hub::enter, note);
        actions.on(hub::walk, note);
        actions.on(hub::change, note);
    });
    WalkingMap& map = enter(game, likeTheHub, {17, 13});
    std::vector<int> least, most;
    joinCamelot(map, [&](const RobotNum& robots) {
        least.push_back(robots.robotMinNum);
        most.push_back(robots.robotMaxNum);
    });
    visit.waitFor("the entry", [&] { return most.size() == 2; });
    CamelotMgr& hub = visit.get<CamelotMgr>();
    // He is already in the town, so this sends no frame. Three frames are heard in all, and two
    // answers to each make six.
    hub.login();
    map.playerRunTo({18, 13});
    hub.actorChange({});
    visit.waitFor("all answers", [&] { return most.size() == 6; });
    EXPECT_THAT(least, testing::Each(3)) << "it stands in the short ones, too";
    EXPECT_THAT(most, ElementsAre(0, 10, 0, 10, 0, 10));
    EXPECT_THAT(*heard, ElementsAre("a c ct g gid lv m n stp title u ver vip w wp x y z ", "a ct pt stp z ",
                                    "a c ct g m n p stp vip w wp z "));
    EXPECT_EQ(hub.getLastPos(), (Pixel{50, 60}));
}

TEST_F(Yard, theServerBelievesNoFrame)
{
    Companion other(visit, "lord19");
    WalkingMap& mine = enter(game, likeTheHub, {17, 13});
    joinCamelot(mine, [](auto&) {});
    const auto type = [](SOCKET_STP stp) { return static_cast<int>(stp); };
    SocketBase line(visit.device().clock);
    mine.getActorLayer().onFrame([&](float) { line.update(); });
    Value frame{{"stp", type(SOCKET_STP::CAMELOT_ENTER)},
                {"u", "king"},
                {"n", "King"},
                {"c", 1012},
                {"m", 8},
                {"x", 40},
                {"y", 40}};
    // `frame` is captured by reference, so each connection sends it with the token that it holds
    // by then.
    line.onConnected(mine, [&] { line.sendMsg(frame); });
    line.init("127.0.0.1", game.user.getLowLevelBasicInfo().info.at("multiplayer_port"), SocketBase::Mode::binary);

    frame["access_token"] = "guessed";
    line.connect();
    visit.waitFor("the refusal", [&] { return line.getState() == SocketBase::State::closed; });
    EXPECT_THAT(mine.crowd.getActorList(), testing::IsEmpty());

    frame["access_token"] = other.game.network.token();
    line.connect();
    visit.waitFor("his entry", [&] { return !mine.crowd.getActorList().empty(); });
    // He appears under the uid that belongs to the token, not as `king`, and neither the claimed
    // 1012 nor the mount 8 shows in his look.
    const CamelotActor* avatar = mine.crowd.find(other.game.user.uid());
    ASSERT_TRUE(avatar);
    EXPECT_EQ(avatar->look(), (AvatarLook{.c = 1001, .wp = 1101}));
    // Five unusable values come before the good one, whose arrival shows that they did not close
    // the line. Pixel 200 falls in column 7 and 40 in row 2.
    for (const char* points : {"[]", "[[-1, 5]]", "[[70000, 5]]", "[1, 2]", "7", "[[200, 40]]"})
        line.sendMsg({{"stp", type(SOCKET_STP::CAMELOT_MOVE)}, {"pt", Value::parse(points)}});
    visit.waitFor("the one good move", [&] { return avatar->getGridPos() == Cell{7, 2}; });
    // `line` is destroyed at the end of this test, before the map that the fixture holds, so the
    // callback that refers to it has to be replaced first.
    mine.getActorLayer().onFrame([](float) {});
}

}
}
