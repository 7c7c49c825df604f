/*
 * Follows mounts through three layers: the rules computed from the content tables, the server's
 * refusals, and whole visits in which a client trains, advances and exchanges by taps. The visits
 * hold on to the client's stable and lord and watch them change, together with the red dots, the
 * books and the events sent out. The last tests disturb the line, so that the stable is refused or
 * late at the sign-in and has to be fetched when its window is asked for.
 */
#include "core/time_text.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/outfit.h"
#include "lord/rules/power.h"
#include "mount/model/mount_mgr.h"
#include "serverlib/test_server.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// Gives the rules their tables without a server or a client. The tables are tied to the packs
// before any pack is open, so they can read their rows only later; a test may therefore lay
// another pack on top before it first asks for a row.
class MountRules : public testing::Test
{
protected:
    MountRules() { packs.open(inSource("content")); }

    Packs packs;
    Tables tables{packs};
};

}

TEST_F(MountRules, everyMountOwnedAddsAndStarsReplaceEachOther)
{
    Stable stable{.gr_d = 3, .add_ = LordAttributes{.t_attack = 12}};
    // With grade 3 the mounts of grades 1, 2 and 3 all count, 35 + 50 + 75 = 160, and not just the
    // one last reached. What training added is kept apart in "added".
    EXPECT_EQ(mountBonus(tables, stable).base.t_attack, 35 + 50 + 75);
    EXPECT_EQ(mountBonus(tables, stable).added.t_attack, 12);
    stable.sp_.set("MT2_501", 3);
    // The special mount with its three stars goes into "added": 12 + 60 + 60 = 132.
    EXPECT_EQ(mountBonus(tables, stable).added.t_attack, 12 + 60 + 60);
    EXPECT_EQ(starAttributes(tables, "MT2_503", 5).t_wisdom, 250);
    EXPECT_EQ(getRisingStarConsume(tables, "MT2_501", 1), (Items{{"MTIT2_501", 1500}}));
    // There is no sixth star, and so no price; an empty list must not be taken for a free star.
    EXPECT_TRUE(getRisingStarConsume(tables, "MT2_501", 6).empty());
}

TEST_F(MountRules, anOfferIncludesBothItsEnds)
{
    const MountKind& ram = tables.get<MountKind>().at("MT2_505");
    const auto start = static_cast<std::int64_t>(changeTimeToSec("2016-03-01 00:00:00")), end = start + 14 * 24 * 3600;
    // Tries the second on either side of each end. The offer lasts 14 days, or 1,209,600 seconds,
    // and holds at both 0 and 1,209,600; a failure prints the distance from the start.
    for (const auto& [now, offered] : {std::pair{start - 1, false}, {start, true}, {end, true}, {end + 1, false}})
        EXPECT_EQ(ram.onOfferAt(now), offered) << now - start;
}

TEST_F(MountRules, aStoreMayLackSomeMounts)
{
    // Opened on top of the content the fixture has opened. Where the store's pack says something
    // about a row it wins, and the other fields keep their values.
    packs.open(inSource("content/channels/RU"));
    EXPECT_TRUE(tables.get<MountKind>().at("MT2_504").if_mb_on);
    EXPECT_FALSE(tables.get<MountKind>().at("MT2_512").if_mb_on);
    EXPECT_EQ(tables.get<MountKind>().at("MT2_512").t_wisdom, 160) << "the rest of the row stays";
}

TEST(MountServer, sellsWhatItsStoresPlayersSee)
{
    const std::pair<const char*, const char*> stores[] = {{"", "msg_code_8"}, {"Russia", "msg_code_713"}};
    for (const auto& [channel, refusal] : stores) {
        // Each store gets a server of its own, and the same rider asks for the same mount, so only
        // the channel can make the answers differ.
        TestServer server({}, channel);
        TestPlayer rider(server, "rider");
        EXPECT_EQ(rider.call("RideAction.exchange", {{"mount_id", "MT2_512"}})["msg"], refusal) << channel;
    }
}

TEST(MountServer, refusesAndChangesNothing)
{
    TestServer server;
    const std::tuple<const char*, const char*, TestPlayer::Params, const char*> cases[] = {
        {"", "RideAction.mounts", {{"type", "1"}, {"grade", "1"}}, "lord_too_low"},
        {"firstRider", "RideAction.train", {{"type", "0"}}, "lord_too_low"},
        {"firstRider", "RideAction.exchange", {{"mount_id", "MT2_504"}}, "mount_tips8"}, // while the world is young
        {"rider", "RideAction.inhance", {}, "mount_untrained"},
        {"rider", "RideAction.mounts", {{"type", "1"}, {"grade", "2"}}, "msg_code_1"},
        {"rider", "RideAction.mounts", {{"type", "2"}, {"mount_id", "MT2_501"}}, "msg_code_1"},
        {"rider", "RideAction.exchange", {{"mount_id", "MT1_2"}}, "msg_code_1"},
        {"rider", "RideAction.exchange", {{"mount_id", "MT2_502"}}, "msg_code_8"},
        {"rider", "RideAction.exchange", {{"mount_id", "MT2_506"}}, "msg_code_713"},
        {"rider", "RideAction.specialStar", {{"rideID", "MT2_501"}}, "msg_code_1"},
        {"masterRider", "RideAction.train", {{"type", "1"}}, "mount_trained_out"},
        {"masterRider", "RideAction.inhance", {}, "msg_code_118"},
        {"masterRider", "RideAction.exchange", {{"mount_id", "MT2_501"}}, "mount_owned"},
        {"masterRider", "RideAction.specialStar", {{"rideID", "MT2_501"}}, "mount_tips19"}};
    // One player for each account, made when its first row comes up and used again for the others.
    // Rows of one account therefore build on each other and rely on the refusals before them
    // having changed nothing.
    std::map<std::string, TestPlayer> players;
    for (const auto& [account, action, params, refusal] : cases) {
        TestPlayer& player = players.try_emplace(account, server, account).first->second;
        const Value before = player.call("RideAction.view")["info"];
        EXPECT_EQ(player.call(action, params)["msg"], refusal) << account << " " << action;
        const Value after = player.call("RideAction.view")["info"];
        // Compares the fields that hold the mounts, their training and the one being ridden; at()
        // throws if the view lacks one, so a renamed field cannot pass unnoticed.
        for (const char* field : {"gr_d", "bl_n", "sp_", "add_", "on"})
            EXPECT_EQ(after.at(field), before.at(field)) << action;
    }
}

// The visit ends by comparing the client's books with the server's.
TEST(Stable, fromTheFirstRideToTheFirstStar)
{
    Visit visit("rider");
    Game& game = visit.game();
    MountMgr& mounts = visit.get<MountMgr>();
    const Stable& stable = mounts.mountInfo;
    const Lord& lord = visit.get<UserLordMgr>().lord;
    const auto lit = [&](RedDot id, const char* name) { return game.redDots.state(id, name).get(); };
    std::vector<bool> firstRides;
    int advances = 0;
    // Listens before the first ride, as the event says whether that ride ended the guide: true for
    // mounting, false for the rest that follows.
    game.events.addTaskListener(game, PlotEvent::LordMountChange, [&](const TaskEvent& it) {
        firstRides.push_back(it.event.get<bool>("bFstGuideRideEnd"));
    });
    game.events.addTaskListener(game, MountMgr::MOUNT_ENHANCE, [&](const TaskEvent&) { ++advances; });

    game.routes.goTo("mount");
    visit.wait();
    EXPECT_TRUE(mounts.bolGuideFstMountRide());
    visit.tap("btn_lord_mount_ride");
    EXPECT_EQ(lord.mount.get(), "MT1_1");
    visit.tap("rest");
    EXPECT_EQ(firstRides, (std::vector{true, false}));

    const std::int64_t herbs = game.books.count("MT4"), carrots = game.books.count("MT3"), sword = lord.sword;
    // The attributes before any training, so that the sum after advancing can be made up from its
    // parts.
    const LordAttributes before = lordAttributes(game.books);
    EXPECT_TRUE(lit(RedDot::LORD_MOUNT, "train"));
    const Vec2 train = visit.part("train").worldPos();
    // Taps quickly, at a place looked up once; each of the three must still count and cost its 8
    // herbs, 24 in all.
    for (int tap = 0; tap < 3; ++tap)
        visit.tapAt(train, 0.15);
    EXPECT_EQ(game.books.count("MT4"), herbs - 3 * 8);
    // Stops at the first failed check too. A tap that trained nothing would otherwise keep this
    // loop going without end.
    while (bolCultureMount(game.books) && !testing::Test::HasFailure()) {
        const std::int64_t had = stable.bl_n;
        visit.tap("rapid");
        EXPECT_GT(stable.bl_n.get(), had);
    }
    EXPECT_EQ(stable.bl_n.get(), 10'000) << "rapid training stops at the need";
    EXPECT_FALSE(lit(RedDot::LORD_MOUNT, "train"));
    EXPECT_TRUE(lit(RedDot::LORD_MOUNT, "advanced"));
    visit.tap("advance");
    EXPECT_EQ(advances, 1);
    EXPECT_EQ(game.books.count("MT3"), carrots - 50);
    EXPECT_EQ(lord.mount.get(), "MT1_2");
    // Advancing keeps what training added and gives the new mount's 50 to each attribute on top.
    EXPECT_EQ(lordAttributes(game.books), before + stable.add_.get() + (LordAttributes{50, 50, 50, 50}));
    EXPECT_GT(lord.sword.get(), sword);

    const std::int64_t tokens = game.books.count("MTIT2_501");
    EXPECT_TRUE(lit(RedDot::LORD_SPECIAL_MOUNT, "exchange"));
    visit.tapTab("mount_special");
    // The same button serves two steps: first it gets the mount for 1,000 tokens, and after
    // "accept" it buys the first star for 1,500. The dot moves from "exchange" to "breach"
    // accordingly, and 2,500 tokens are gone at the end.
    visit.tap("upgrade/go");
    visit.tap("accept");
    EXPECT_FALSE(lit(RedDot::LORD_SPECIAL_MOUNT, "exchange"));
    EXPECT_TRUE(lit(RedDot::LORD_SPECIAL_MOUNT, "breach"));
    visit.tap("upgrade/go");
    EXPECT_EQ(starsOf(stable, "MT2_501"), 1);
    EXPECT_EQ(game.books.count("MTIT2_501"), tokens - 1000 - 1500);

    visit.comeBack();
    EXPECT_EQ(visit.get<MountMgr>().mountInfo.on.get(), "MT2_501");
    // Cuts off the four characters up to the underscore: "MT2_501" must give "large_Mounts_501"
    // and "MT1_1" "large_Mounts_1".
    for (const auto& [id, mount] : visit.device().tables.get<MountKind>())
        EXPECT_EQ(largeOutfitOf({}, mount.number()).mount, "large_Mounts_" + id.substr(4)) << "each has its own figure";
}

TEST(Stable, whoTrainsOnInAHurryAdvancesOnlyWhenHeHasSeenThatHeCan)
{
    Visit visit("rider");
    const Stable& stable = visit.get<MountMgr>().mountInfo;
    visit.tap("lord");
    visit.tap("to_mount");
    const Vec2 both = visit.part("train").worldOf({20, 25}); // "Advance" comes there, too
    const int grade = stable.gr_d;
    // Taps on until the other button appears under the finger; the limit of 100 ends the loop if
    // it never does.
    for (int taps = 0; taps < 100 && !visit.find("advance"); ++taps)
        visit.tapAt(both, 0.3);
    // These three taps already hit "advance" but come in the same rhythm as the training, so they
    // must not count.
    for (int taps = 0; taps < 3; ++taps)
        visit.tapAt(both, 0.3);
    EXPECT_TRUE(visit.find("advance"));
    EXPECT_EQ(stable.gr_d, grade);
    // Makes the pause longer than the one between the taps so far; after it a tap is taken as
    // meant.
    visit.wait(0.3);
    for (int taps = 0; taps < 4; ++taps)
        visit.tapAt(both, 0.3);
    EXPECT_EQ(stable.gr_d, grade + 1);
    // Four taps gave one grade and no training: the first that counts advances, and those after it
    // must not go into the next mount.
    EXPECT_EQ(stable.bl_n, 0) << "nor does he train the next one unseen";
}

TEST(StableTroubles, aStableThatDidNotComeAtTheSignInIsAskedForAtItsDoor)
{
    Visit visit(Visit::Options{});
    // Counts down only for requests that ask for the stable, since the address is checked first.
    // The sign-in uses up one refusal, the first opening the other, and the third request gets
    // through.
    int refusals = 2;
    // Set before enter, because the stable is asked for during the sign-in.
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.refused = request.url.ends_with("RideAction.view") && refusals-- > 0};
    };
    visit.enter("masterRider");
    MountMgr& mounts = visit.get<MountMgr>();
    EXPECT_EQ(refusals, 1);
    mounts.openMountView();
    visit.wait(0.3);
    EXPECT_EQ(refusals, 0);
    // A refused stable opens no window, and the next try has to ask again.
    EXPECT_FALSE(mounts.getView(MountMgr::window));
    mounts.openMountView();
    visit.wait();
    EXPECT_TRUE(mounts.getView(MountMgr::window));
    EXPECT_EQ(mounts.mountInfo.gr_d.get(), 8);
}

TEST(StableTroubles, aStableThatIsStillOnItsWayOpensWhenItHasCome)
{
    Visit visit(Visit::Options{});
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        // Holds back just the stable, six seconds beyond the time the sign-in is ready to wait, so
        // he enters without it.
        return UnsteadyLine::Mishap{.late = request.url.ends_with("RideAction.view") ? User::loginPatience + 6 : 0};
    };
    visit.enter("masterRider");
    MountMgr& mounts = visit.get<MountMgr>();
    mounts.openMountView();
    EXPECT_FALSE(mounts.getView(MountMgr::window));
    // The window was asked for once and is not asked for again: the client has to remember the
    // wish and open it when the stable arrives.
    visit.waitFor("the stable", [&] { return mounts.getView(MountMgr::window) != nullptr; });
}

}
