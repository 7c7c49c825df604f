/*
 * Plays prepared accounts through the hints of the device's own table and checks which one
 * MicroGuideMgr holds as current, and which it still has to give. The first tests follow chains by
 * tapping, and look at what is saved and at idle time. The GrownLord tests register an account
 * raised to a level on the server, enter it, and then wait for hints by name, touching others away
 * where they may come first. An account has to be entered before comeBackWithHints(), and both
 * before a hint is expected.
 */
#include "city/rules/army.h"
#include "guide/model/weak_mgr.h"
#include "lord/rules/lord.h"
#include "server/engine/server.h"
#include "server/features/lord/lord.h"
#include "server/features/tasks/tasks.h"
#include "tour/campaign_steps.h"
#include "tour/guide_steps.h"
#include "tour/hub_steps.h"
#include "tour/unsteady_line.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(WeakGuide, AChainComesBackUntilItsLastHintIsFollowedAndThenNeverAgain)
{
    Visit visit("lord19");
    comeBackWithHints(visit);
    const auto hint = [&] { return visit.get<MicroGuideMgr>().current(); };

    visit.tap("btn_menu_lord", 1.5);
    ASSERT_EQ(hint(), "MG2");
    visit.tapTab("word_attribute");
    // The touch puts MG2 away but doesn't count as following it, so it is back as soon as the
    // equipment tab is opened.
    EXPECT_FALSE(visit.find("guide_hint")) << "any touch ends it, and goes through";
    visit.tapTab("word_equipment");
    ASSERT_EQ(hint(), "MG2");
    visit.tap("btn_lord_equip");
    EXPECT_TRUE(visit.find("btn_lord_equip_wear"));
    // Following the last hint saves the whole chain under the player's uid, MG1 as well, though he
    // never tapped it here.
    EXPECT_EQ(visit.device().local.getData(MicroGuideMgr::LOCAL_CASH_KEY)["data"][visit.game().user.uid()],
              Value::array({"MG1", "MG2"}));

    visit.tap("btn_lord_equip_wear", 1.5);
    ASSERT_EQ(hint(), "MG17") << "something done for the first time";
    visit.tap("guide_dialog");

    visit.comeBack();
    EXPECT_FALSE(visit.get<MicroGuideMgr>().bolExistMgId("MG2"));
    EXPECT_FALSE(visit.get<MicroGuideMgr>().bolExistMgId("MG17"));
    EXPECT_TRUE(visit.get<MicroGuideMgr>().bolExistMgId("MG5"));
    EXPECT_EQ(visit.device().log.faults(), 0);
}

// A hint whose control isn't there when its window opens would end unseen, and one that points beside it would never
// count as followed.
TEST(WeakGuide, HintsLeadThroughTheirWindows)
{
    struct Road {
        const char *account, *route;
        std::vector<std::string> steps; // a hint that he follows, or a control that he taps by himself
    };
    const Road roads[] = {
        {"lord19", "challenge_dungeon", {"MG37", "MG38"}},
        {"firstRider", "mount", {"MG33", "MG34"}},
        {"apprentice", "hero", {"MG7", "MG9", "MG10", "btn_quickLvUp_confirm", "MG13", "frame_close", "MG15", "MG16"}},
    };
    Visit visit(Visit::Options{});
    for (const Road& road : roads) {
        visit.enter(road.account);
        comeBackWithHints(visit);
        visit.game().routes.goTo(road.route);
        visit.wait(2);
        for (const std::string& step : road.steps) {
            // A step found in the table is a hint, and the first entry of its actionParam is the
            // control to tap. Any other step is itself the control, and then no hint may be
            // showing.
            const WeakRow* hint = visit.device().tables.get<WeakRow>().find(step);
            const std::string control = hint ? hint->actionParam.front() : step;
            visit.waitFor(control, [&] { return visit.find(control) != nullptr; });
            ASSERT_EQ(visit.get<MicroGuideMgr>().current(), hint ? step : "") << step;
            visit.tap(control, 4);
        }
        // Each road ends with a hint, so the last step can be asked for by its id: once followed,
        // it is no longer to come.
        EXPECT_FALSE(visit.get<MicroGuideMgr>().bolExistMgId(road.steps.back()));
    }
}

TEST(WeakGuide, AYoungLordInHisCityIsOnlyCalledWhenHeIsIdleAndThenEachTime)
{
    Visit visit("story_castle");
    comeBackWithHints(visit);
    const auto hint = [&] { return visit.get<MicroGuideMgr>().current(); };
    EXPECT_FALSE(visit.get<MicroGuideMgr>().bolExistMgId("MG3"));
    for (int round = 0; round < 2; ++round) {
        // 280 seconds are too few and 320 in all are enough. The drag ends the hint and starts the
        // count again, so the second round is quiet at 280 too. That round leaves its hint
        // standing, for the change of scene below to take away.
        visit.pass(280);
        visit.wait();
        EXPECT_EQ(hint(), "");
        visit.pass(40);
        visit.wait();
        EXPECT_EQ(hint(), "MG31");
        if (round == 0)
            visit.drag({400, 300}, {440, 300});
    }

    visit.game().user.enterCityScene();
    visit.wait();
    EXPECT_EQ(hint(), "") << "it goes with its scene";
}

// A prepared account that has come to another level, and what each hint needs besides.
class GrownLord : public testing::Test
{
protected:
    Visit visit{Visit::Options{}};

    // The count gives each call a new name, so a test can enter the same account twice from its
    // prepared state. The inner lambda copies what it needs, since it is registered here and run
    // by the server. more comes after the level and can rely on it.
    void enter(const std::string& account, int level, const std::function<void(server::Call&)>& more = {})
    {
        const std::string name = fmt::format("grown-{}", ++count_);
        visit.server().extend([&](server::Actions& actions) {
            actions.prepared(name, [=](server::Call& call) {
                call.begin(account);
                server::setLordLevel(call, level);
                if (more)
                    more(call);
            });
        });
        visit.enter(name);
        comeBackWithHints(visit);
    }

    // It comes by itself, and is to be seen.
    void expectHint(const std::string& id)
    {
        const auto isThere = [&] { return visit.get<MicroGuideMgr>().current() == id; };
        visit.waitFor(id, isThere, 10);
        // Looks again after a wait, so a hint that vanishes at once, or is current without being
        // drawn, fails.
        visit.wait();
        EXPECT_TRUE(isThere() && (visit.find("guide_hint") || visit.find("guide_dialog"))) << id;
    }

    // Others may come first, and any touch ends one.
    void awaitHint(const std::string& id, Vec2 beside = {480, 300})
    {
        // The condition acts as well as asks: while another hint is current it touches that one
        // away, and the wait goes on until the right one comes. beside should be a place where a
        // short drag does nothing else in the open window.
        visit.waitFor(id, [&] {
            const std::string& current = visit.get<MicroGuideMgr>().current();
            if (!current.empty() && current != id)
                touchBeside(beside);
            return current == id;
        });
        expectHint(id);
    }

    void touchBeside(Vec2 at = {480, 300}) { visit.drag(at, at + Vec2{20, 0}); }

private:
    int count_ = 0;
};

TEST_F(GrownLord, IsCalledInHisCityToWhatHisHeroesAndSoldiersCanDo)
{
    enter("apprentice", 26, [](server::Call& call) { server::holdGrowthTasks(call, "GD_621"); });
    // These come one after another, each once the one before it is touched away.
    for (const char* id : {"MG3", "MG6", "MG11"}) {
        expectHint(id);
        touchBeside();
    }
    expectHint("MG26");
    visit.tap("guide_dialog");
    visit.tap("btn_hero");
    expectHint("MG7");
    touchBeside({80, 120});
    expectHint("MG12");
}

TEST_F(GrownLord, IsShownTheSoldiersWhomHisTaskIsAbout)
{
    struct Arms {
        const char *task, *soldier, *hint;
    };
    for (const Arms& arms : {Arms{"GD_621", "S1", "MG27"}, {"GD_631", "S2", "MG28"}, {"GD_641", "S3", "MG29"}}) {
        enter("city_young", 22, [arms](server::Call& call) {
            server::holdGrowthTasks(call, arms.task);
            soldiersOf(call, arms.soldier).lv = 1;
        });
        visit.open("app.city.view.TrainingGroundView");
        expectHint(arms.hint);
    }
}

TEST_F(GrownLord, IsLedFromTheNewsToWhatHeCanWear)
{
    enter("recruit", 26);
    touchBeside();
    // The new piece is put into the ledger on the client alone and taken out again below, before
    // the server is asked for anything.
    visit.device().config.SKIP_GUIDE = false; // his first piece leads to its window
    visit.game().books.change([](Ledger& me) { me.mine<Lord>().equip_bag.set("found", {"EQ1_1"}); });
    awaitHint("MG1");
    visit.tap("btn_float_msg_ok");
    expectHint("MG2");
    visit.tap("frame_close");
    visit.game().books.change([](Ledger& me) { me.mine<Lord>().equip_bag.remove("found"); });

    visit.server().extend([](server::Actions& actions) {
        actions.on("TestAction.honour", [](server::Call& call) { server::grantTitles(call, "arena_rank", 1); });
    });
    visit.ask("TestAction.honour");
    awaitHint("MG20");

    enter("recruit", 26); // which has earned him his first
    // The titles arrive 1.5 seconds late, so MG21 has to wait for them and not miss its chance
    // when the window opens.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.late = request.url.ends_with("LordAction.lordTitleView") ? 1.5 : 0};
    };
    visit.game().routes.goTo("lord_titles", {{"id", "TT30"}});
    awaitHint("MG21");
}

TEST_F(GrownLord, IsToldWhatHisFirstSkillsAreGoodFor)
{
    enter("apprentice", 26);
    visit.tap("btn_menu_lord", 1.5);
    visit.tapTab("word_skill");
    expectHint("MG5");
    visit.tap("tiers/0/skill_1");
    visit.tapText("word_unlock");
    visit.tap("btn_msgbox_confirm", 1.5);
    expectHint("MG18");
    visit.tap("guide_dialog");
    visit.tap("frame_close");

    visit.game().routes.goTo("hero");
    visit.wait(2);
    visit.tap("btn_hero_list_head", 2);
    visit.tapTab("word_attribute");
    awaitHint("MG14", {840, 70});
    visit.tap("btn_hero_team_skl_tab");
    awaitHint("MG16", {840, 70});
    visit.tap("btn_hero_team_skl_lv_up", 2);
    awaitHint("MG19", {840, 70});
}

TEST_F(GrownLord, HearsOfTheTowersAndOfWhatToDoWhenHeIsIdle)
{
    enter("recruit", 26);
    enterHub(visit);
    for (const char* place : {"MG36", "MG42"}) {
        expectHint(place);
        visit.tap("guide_dialog");
    }
    // More idle time than the 300 or so that a hint for the idle needs.
    visit.pass(320);
    expectHint("MG39");

    enter("story_busy", 21);
    visit.pass(320);
    expectHint("MG32"); // and none points at the task that he is too young for
}

TEST_F(GrownLord, IsSentToTheIslandsAndOnTheExpedition)
{
    enter("recruit", 26);
    awaitHint("MG47");
    visit.tap("leftEntry", 2);
    awaitHint("MG41");

    // One island won makes the difference: the same account is now called by MG49 and not by MG47.
    enter("recruit", 26, [](server::Call& call) { call.mine<ActorInfo>().island_win = 1; });
    awaitHint("MG49");
    visit.game().routes.goTo("expedition");
    awaitHint("MG50");
    visit.tap("guide_dialog");
    visit.tap("frame_close");
    visit.tap("leftEntry", 2);
    awaitHint("MG51");
}

TEST_F(GrownLord, IsRemindedWhenHeIsIdleOfWhatWaitsForHim)
{
    enter("guildLeader", 61);
    visit.pass(320);
    awaitHint("MG52");
}

// Whatever the table has can be said one day: none is filtered out, and nothing is asked that is never so.
TEST_F(GrownLord, MayHearEveryHintOfTheTable)
{
    // bolExistMgId() is false for hints already followed and for those that don't suit the lord,
    // so this account must be new to the hints and old enough for each of them.
    enter("recruit", 26);
    for (const auto& [id, row] : visit.device().tables.get<WeakRow>())
        EXPECT_TRUE(visit.get<MicroGuideMgr>().bolExistMgId(id)) << id;
}

TEST_F(GrownLord, IsShownTheAutomaticFightInItsBattle)
{
    enter("explorer", 10);
    visit.game().routes.goTo("dungeon", {{"lead_stage", "BR2_2"}, {"bAutoOpen", true}});
    visit.wait(2);
    for (const char* control : {"btn_battlefield_BR2_2", "btn_enter_dungeon"})
        visit.tap(control, 1.5);
    startFight(visit);
    expectHint("MG30");
}

}

}
