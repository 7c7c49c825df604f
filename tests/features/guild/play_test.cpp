/*
 * Plays the guild's windows as a user does: a Visit taps parts and texts of the running client,
 * while a TestPlayer acts on the same server as somebody else. The tests then compare what is
 * shown, what the client's managers hold and what the server tells. Many of them make client and
 * server disagree on purpose, through another lord's act, a late answer or an action that a test
 * replaces with extend, and check that the client catches up. Requests and news need time to
 * arrive, so a wait or waitFor stands between an act and its check.
 */
#include "bag/model/item_mgr.h"
#include "city/model/city_mgr.h"
#include "city/rules/actions.h"
#include "guild/model/boss_mgr.h"
#include "guild/model/guild_mgr.h"
#include "guild/model/help_mgr.h"
#include "guild/model/tech_mgr.h"
#include "mail/model/mail_mgr.h"
#include "server/engine/server.h"
#include "serverlib/test_server.h"
#include "tour/formation_steps.h"
#include "tour/stand_in.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "ui/lists/list.h"
#include "ui/widgets/drop_down.h"
#include "ui/widgets/text_input.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

std::string uidOf(const TestPlayer& lord)
{
    return lord.info["lord"]["uid"];
}

// Holds a row until it is lifted, and lets go of it over another.
void carry(Visit& visit, Vec2 from, std::string_view to)
{
    // The steps can't be shortened: the finger must rest for 1.2 seconds before the row is lifted,
    // so the target is looked up only after that. The move gets a moment of its own before the
    // finger goes up at the same place.
    Stage& stage = visit.game().stage;
    stage.touchBegan(0, from);
    visit.wait(1.2);
    const Vec2 there = visit.part(to).worldBounds().centre();
    stage.touchMoved(0, there);
    visit.wait(0.1);
    stage.touchEnded(0, there);
    visit.wait();
}

std::string gidOf(Visit& visit)
{
    // Taken from what the client knows, so it needs the guild's info to have arrived.
    return std::to_string(visit.get<GuildMgr>().info.group.gid.get());
}

}

TEST(GuildPlaying, theLeaderLetsAnotherPlayerInCarriesHimToAPostAndRemovesHim)
{
    Visit visit("guildLeader");
    auto& guild = visit.get<GuildMgr>();
    TestPlayer other(visit.server(), "guildFounder"); // an older account would make the whole world older
    visit.tap("union");
    // The door must ask first, or the other lord would be in at once and there would be no
    // applicant to admit.
    guild.setWait({1});
    visit.wait();
    other.call("GroupAction.join", {{"gid", gidOf(visit)}, {"s_id", "1"}});

    visit.tapText("word_administration");
    visit.tapText("word_examine");
    visit.tap("applicants/" + uidOf(other));
    visit.tap("admit");
    const auto home = [&] { return other.call("GroupAction.myGroup")["info"]; };
    // The client's own count must have followed the admission without being asked for again; the
    // other lord's answer gives the server's.
    EXPECT_EQ(home()["group"]["member"], guild.info.group.member.get());
    visit.tap("frame_close");
    visit.tap("frame_close");

    visit.tap(*visit.findText("word_members", "services"));
    visit.tap("members/3000");
    // Looked up before each carry, since a row that has been given a post stands elsewhere.
    const auto row = [&] { return visit.findText("guildFounder", "members")->worldBounds().centre(); };
    carry(visit, row(), "posts/3"); // where he is already
    EXPECT_EQ(home()["status"], 1);
    // The top place stands for the leader's post, which can't be given this way, so he hears that
    // it needs a transfer. The next place down gives post 8.
    carry(visit, row(), "posts/0");
    EXPECT_TRUE(visit.findText("guild_transfer_only"));
    carry(visit, row(), "posts/1");
    EXPECT_EQ(home()["status"], 8);

    // With his new post he is listed under another heading than the one opened above.
    visit.tap("members/1000");
    visit.tap("members/1001/other");
    visit.tapText("word_remove");
    visit.tapText("word_ok");
    EXPECT_EQ(home()["isMember"], 0);
}

TEST(GuildPlaying, whoHasGoneMeanwhileLeavesTheLists)
{
    Visit visit("guildLife");
    auto& helps = visit.get<GuildHelpMgr>();
    TestPlayer other(visit.server(), "city_busy");
    const Value guild{{"gid", gidOf(visit)}, {"s_id", "1"}};
    // Opens the door, so that the join below makes him a member without anybody agreeing.
    visit.get<GuildMgr>().setWait({0});
    visit.wait();
    other.call("GroupAction.join", guild);
    // Help can only be asked for a job that is running; this account has one in its building
    // queue, and the request names it by its number.
    const Value queue = other.call("UserAction.getMainCity")["info"]["queue"]["1"];
    other.call("GroupAction.askGroupHelp",
               {{"type", "1"}, {"build_idu", std::to_string(queue["build_idu"].get<int>())}});
    visit.waitFor("his call", [&] { return helps.help->help_list.contains(uidOf(other)); });
    helps.helpAll();
    visit.wait();
    ASSERT_EQ(helps.othersWaiting(), 0);

    // Nobody tells that he has gone, and with him what he has asked for.
    helps.openHelp();
    visit.wait();
    // Makes the client believe in a request that the server doesn't have: a copy gets one with
    // room for a single helper and is then put back whole. That stands for a lord who has left
    // without the client hearing of it.
    GuildHelp known = helps.help.get();
    known.help_list[uidOf(other)].emplace_back().max = 1;
    helps.help = known;
    visit.tap("help_all");
    EXPECT_TRUE(visit.findText("guild_help_tips1"));
    // The refused help must also clear the stale request, or it would be counted as waiting for
    // ever.
    EXPECT_EQ(helps.othersWaiting(), 0);
    visit.tidy();

    other.call("GroupAction.doQuit");
    visit.get<GuildMgr>().setWait({1});
    visit.wait();
    other.call("GroupAction.join", guild);
    visit.tap("union");
    visit.tapText("word_administration");
    visit.tapText("word_examine");
    visit.tap("applicants/" + uidOf(other));
    // He withdraws while his row is still on the leader's screen, so the tap on admit comes too
    // late. The refusal has to take the row away too.
    other.call("GroupAction.cancelJoin", guild);
    visit.tap("admit");
    EXPECT_TRUE(visit.findText("guild_not_applied"));
    EXPECT_FALSE(visit.find("applicants/" + uidOf(other)));
}

// The news may come after an answer that has told of the shorter job.
TEST(GuildPlaying, aHelpThatIsKnownAlreadyCountsOnce)
{
    Visit visit("guildLife");
    CityMgr& city = visit.get<CityMgr>();
    // A copy, so its end stays what it was before any help and serves as the measure for both
    // halves.
    const Job job = city.town().getTimeQueue().front();
    const auto awaitNextSecond = [&] {
        const double now = visit.device().clock.now();
        // Stops 0.2 seconds after the next full second: from 5.7 it waits 0.5 and reaches 6.2,
        // which leaves 0.8 before the second is over.
        visit.wait(std::floor(now) + 1.2 - now);
    };
    awaitNextSecond(); // all of it happens within one
    city.refresh();
    visit.wait(0.1);
    // Claims that somebody has taken 60 seconds off this very job. The building and level must fit
    // the job too, so they are copied from it.
    HelpNews news{.fid = visit.game().user.uid(), .name = "Bob", .idu = job.slot, .type = 1, .save_time = 60};
    news.b_id = job.subject, news.b_lv = job.amount;
    std::string told;
    visit.get<GuildHelpMgr>().news.bind(visit.game(), [&](const std::string& words) { told = words; });
    const auto hear = [&] {
        // Emptied first, so that the wait ends with this news and not with what an earlier one
        // left.
        told.clear();
        visit.ask("TestAction.push", {{"stp", int(push::memberHelped.type)}, {"info", writeRecord(news).dump()}});
        visit.waitFor(
            "the news", [&] { return !told.empty(); }, 0.6);
    };
    const auto end = [&] { return city.town().job(job.kind, job.slot)->end; };
    hear();
    visit.wait(0.1);
    // The city was refreshed in the same second, so its answer counts as knowing of the help
    // already. Taking off 60 seconds again would end the job too early.
    EXPECT_EQ(end(), job.end);

    // Nor is it taken for known where the answer that is under way is older.
    visit.server().extend([&job](server::Actions& actions) {
        // Shortens the job on the server without telling anybody; the news is pushed separately.
        actions.on("Test.help", [&job](server::Call& call) { setEnd(call, job.kind, job.slot, job.end - 60); });
    });
    awaitNextSecond();
    city.sendGetUserSoldierMsgToServer();
    visit.wait(0.1);
    // Holds back only the answer about the city. It was asked for before the job is shortened but
    // is still on its way 0.1 seconds later, so it brings the old end.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.late = request.url.ends_with(action::viewCity.name) ? 0.3 : 0};
    };
    city.refresh();
    visit.wait(0.1);
    visit.ask("Test.help");
    hear();
    visit.wait();
    // Exactly one help must count: with an end at 1000 the result is 940, neither 1000, as the old
    // answer says, nor 880.
    EXPECT_EQ(end(), job.end - 60);
}

TEST(GuildPlaying, aTechnologyThatOthersHaveFilledTakesNoMore)
{
    Visit visit("guildLife");
    int given = 0;
    visit.server().extend([&given](server::Actions& actions) {
        // Tells as experience whatever `given` holds at that moment, so the view changes as soon
        // as a donation has been tried.
        actions.on("GroupAction.techView", [&given](server::Call& call) {
            call.answer({{"tech_list", {{"UT1", {{"lv", 0}, {"exp", given}}}}},
                         {"need_item", {{"UT1", {{"1", {{"id", "G"}, {"num", 1}}}}}}}});
        });
        actions.on("GroupAction.doDonate", [&given](server::Call& call) {
            // Refuses and fills the technology in one step, as if others had been quicker. The
            // client has shown an empty one until then.
            given = 1'000'000;
            call.refuse("guild_tech_full");
        });
    });
    visit.open(GuildTechMgr::TECHNOLOGY);
    visit.wait();
    visit.tap("ordinary");
    EXPECT_TRUE(visit.findText("guild_tech_full"));
    // The refusal alone is not enough: the window must look again and offer to study instead of to
    // donate.
    EXPECT_FALSE(visit.find("ordinary"));
    EXPECT_TRUE(visit.find("study"));
}

TEST(GuildPlaying, whoHasHadAllHisHelpWaitsForNoMore)
{
    Visit visit("guildLife");
    visit.server().extend([](server::Actions& actions) {
        actions.on("GroupAction.checkGroupHelp", [](server::Call& call) {
            GuildHelp told;
            // Two requests from two lords, one short of a single helper and one that has had all
            // ten. Only the first may be counted or shown.
            for (const int helps : {9, 10}) {
                HelpRequest& one = told.help_list[std::to_string(helps)].emplace_back();
                one.type = 1, one.build_id = "B3", one.lv = 2, one.current = helps, one.max = 10;
            }
            call.answer(writeRecord(told));
        });
    });
    auto& helps = visit.get<GuildHelpMgr>();
    helps.openHelp();
    visit.wait();
    EXPECT_EQ(helps.othersWaiting(), 1);
    EXPECT_TRUE(visit.findText("9/10"));
    EXPECT_FALSE(visit.findText("10/10"));
}

// The visit's end compares when each job is over.
class Goddess : public testing::TestWithParam<bool>
{
};

TEST_P(Goddess, helpsWithWhatHasMovedAndOnlyWhileHeHasAGuild)
{
    Visit visit{Visit::Options{}};
    TestPlayer leader(visit.server(), "guildLife");
    leader.call("GroupAction.setWait", {{"wait", "0"}});
    // Each level needs time before the next can be begun, hence 600 seconds after each raise.
    for (int level = 1; level <= 2; ++level) { // she comes twice at the second one
        EXPECT_EQ(leader.call("GroupAction.lvUpGodness")["info"]["god_lv"], level);
        visit.pass(600);
    }
    const int gid = leader.call("GroupAction.myGroup")["info"]["group"]["gid"];
    // He enters only now, after the leader's guild has its goddess and an open door.
    visit.enter("city_busy");
    auto& helps = visit.get<GuildHelpMgr>();
    const auto join = [&] {
        visit.get<GuildMgr>().joinGuild({gid, 1});
        visit.waitFor("the guild", [&] { return visit.get<GuildMgr>().isMember(); });
    };
    join();
    for (const Job& job : visit.get<CityMgr>().town().getTimeQueue())
        helps.askFor({1, job.slot});
    visit.wait();
    // Gives a copy of what the client knows at the moment of the call, so it has to be called
    // again after each change. It throws if he has no requests at all.
    const auto asked = [&] { return helps.help->help_list.at(visit.game().user.uid()); };
    ASSERT_EQ(asked().size(), 2u);
    // Moves a building whose job has been asked for. The request names the building by its place,
    // so it must follow to 82 or the help would go to nothing.
    visit.get<CityMgr>().move(asked()[1].idu, 82, helps);
    visit.wait(8);
    EXPECT_EQ(asked()[1].idu, 82);
    visit.checkBooks();

    // Help that he has asked for with one job doesn't count for the next job in that building.
    CityMgr& city = visit.get<CityMgr>();
    // Ends the job at 82 at once and begins the next one there, so two different jobs share one
    // place.
    const auto raiseEarly = [&] {
        city.finishNow(city.town().job(JobKind::build, 82).value(), helps);
        visit.wait();
        city.upgrade(82, false, helps);
        visit.wait();
    };
    // The first raise ends the job that was asked for, and its request with it; asking anew brings
    // the count back to two. The second raise ends that job as well, and since nobody asks for its
    // successor one request remains.
    raiseEarly();
    helps.askFor({1, 82});
    visit.wait();
    ASSERT_EQ(asked().size(), 2u);
    raiseEarly();
    EXPECT_EQ(asked().size(), 1u);
    // Type 2 is a study, named by the institute's place. Another study that is bought at once must
    // not end this request.
    helps.askFor({2, city.town().slotOf(BuildId::institute)});
    visit.wait();
    city.study("TC3", true, helps);
    visit.wait();
    EXPECT_EQ(asked().size(), 2u) << "another study that is done at once ends nothing";
    visit.wait(8);
    visit.checkBooks();
    visit.get<GuildMgr>().doQuit();
    visit.waitFor("the way out", [&] { return !visit.get<GuildMgr>().isMember(); });
    // Runs once staying in the game and once signing in again while he has no guild, so the client
    // learns in two ways that no help is due. In both the jobs run on for 400 seconds without the
    // goddess before he joins again.
    const bool signsInWithoutOne = GetParam();
    if (signsInWithoutOne)
        visit.comeBack();
    visit.pass(400);
    join();
    visit.pass(300);
}
INSTANTIATE_TEST_SUITE_P(GuildPlaying, Goddess, testing::Bool());

// The server only fights with the teams that it is sent.
TEST(GuildPlaying, theFormationAgainstTheBossIsSavedAfterTheFight)
{
    Visit visit("guildLife");
    auto& bosses = visit.get<GuildBossMgr>();
    bosses.summonGroupBoss({1});
    visit.wait();
    bosses.challengeGuildBoss();
    visit.wait();
    // Asks the server and not the client, since what counts is what has been stored.
    const auto saved = [&] {
        const Value all = visit.ask("AttackAction.viewFormation", {{"type", 0}})["info"]["formation"];
        return placementOf(readWire<FormationEntry>(all["1"]));
    };
    Placement teams = saved();
    // Takes the first occupied place and moves its team to 9, or to 7 if 9 is taken, so the drag
    // ends on a place without a team rather than swapping two.
    const int from = teams.begin()->first, to = teams.contains(9) ? 7 : 9;
    dragTeam(visit, fmt::format("slot{}", from), fmt::format("slot{}", to));
    visit.tap("duel");
    watchUntil(visit, UserBattleMgr::resultView);
    // The expected result is built by hand: extract removes the team from its old place and it is
    // put at the new one, while the others stay.
    teams[to] = teams.extract(from).mapped();
    EXPECT_EQ(saved(), teams);
}

// A victory's own window shows it, unless he has left the fight before.
TEST(GuildPlaying, whatAFightWithTheBossHasPaidIsToldOnce)
{
    Visit visit("guildLife");
    auto& bosses = visit.get<GuildBossMgr>();
    int winner = 0;
    // Decides the fight as `winner` says at that moment and pays the same seven items either way,
    // so the three runs differ only in what is shown.
    standIn(visit, BattleType::pveBoss, {.settle = [&winner](server::Call& call, auto&, BattleServerResult& result) {
                result.win = winner;
                call.grant(result.item_list = {{"FS1", 7}});
            }});
    bosses.summonGroupBoss({1});
    visit.wait();
    // Fights once and says whether the reward window is open back at the boss. Staying means
    // watching to the result and closing it; otherwise he leaves through the pause.
    const auto isToldAfter = [&](int won, bool stays) {
        winner = won;
        bosses.challengeGuildBoss();
        visit.wait();
        visit.tap("duel", 5);
        if (stays)
            watchUntil(visit, UserBattleMgr::resultView), visit.wait(5);
        else
            visit.tap("pause");
        visit.tap(stays ? "close" : "quit");
        watchUntil(visit, GuildBossMgr::BOSS);
        visit.wait();
        const bool isTold = visit.views().get("app.gainReward.view.GainRewardView") != nullptr;
        // Closes the reward window too, or the next run would find the one from this run.
        visit.views().closeAll();
        visit.wait();
        return isTold;
    };
    // A defeat's window doesn't show the payment, so the reward window must. A victory that he has
    // watched needs no second telling, but one that he has left does.
    EXPECT_TRUE(isToldAfter(enemyCamp, true));
    EXPECT_FALSE(isToldAfter(ownCamp, true));
    EXPECT_TRUE(isToldAfter(ownCamp, false));
}

TEST(GuildPlaying, aDoorThatHasJustClosedIsShownClosed)
{
    Visit visit("guildFounder");
    TestPlayer leader(visit.server(), "guildLeader");
    leader.call("GroupAction.setWait", {{"wait", "0"}});
    visit.tap("union");
    visit.tap("close"); // what a guild brings
    visit.part<QETextInput>("search").setText("Evening Star");
    visit.tap("find");
    ASSERT_TRUE(visit.findText("guild_door_open"));
    // Changes the door after the client has found the guild, so what stands on the screen is out
    // of date.
    leader.call("GroupAction.setWait", {{"wait", "1"}});
    // The answer to this application waits instead of letting him in, and from that the client
    // must see that the door asks now. The second tap withdraws.
    visit.tap("upper");
    EXPECT_TRUE(visit.findText("guild_door_asks"));
    visit.tap("upper");
    EXPECT_TRUE(visit.findText("guild_door_asks")) << "also after he has withdrawn";
}

TEST(GuildPlaying, whoAppliesWithQuickTapsHasAppliedAndWithdrawsOnlyLater)
{
    Visit visit("guildFounder");
    visit.tap("union");
    visit.tap("close"); // what a guild brings
    // Keeps the place and not the part, because the same button changes from applying to
    // withdrawing.
    const Vec2 apply = visit.part("upper").worldBounds().centre();
    // Four taps, 0.3 seconds apart. The first applies, and the others must not be taken for the
    // wish to withdraw.
    for (int taps = 0; taps < 4; ++taps)
        visit.tapAt(apply, 0.3);
    EXPECT_TRUE(visit.findText("word_withdraw"));
    visit.wait(0.3);
    visit.tapAt(apply);
    EXPECT_TRUE(visit.findText("word_apply"));
}

TEST(GuildPlaying, whoAppliesToOneGuildAfterTheOtherNeedNotRestBetween)
{
    Visit visit("guildFounder");
    visit.tap("union");
    visit.tap("close");       // what a guild brings
    visit.tap("frame_close"); // that he may found one
    const Vec2 apply = visit.part("upper").worldBounds().centre();
    // Makes every answer 0.1 seconds late while the taps follow each other after 0.2, so he goes
    // on to the next guild almost at once.
    UnsteadyLine::of(visit.device()).mishap = [](auto&) { return UnsteadyLine::Mishap{.late = 0.1}; };
    for (const char* guild : {"guilds/1", "guilds/2", "guilds/3"}) {
        visit.tapAt(visit.part(guild).worldBounds().centre(), 0.2);
        // The button stays in one place for all three guilds, so a rest after each tap must hold
        // for the guild and not for the button, or the second and third would be lost.
        visit.tapAt(apply, 0.2);
    }
    visit.wait();
    for (const char* applied : {"guilds/1/applied", "guilds/2/applied", "guilds/3/applied"})
        EXPECT_TRUE(visit.find(applied)) << applied;
}

TEST(GuildPlaying, theWordAboutFoundingGoesWithTheListThatItStandsAbove)
{
    Visit visit("guildFounder");
    visit.tap("union");
    visit.tap("close"); // what a guild brings
    ASSERT_TRUE(visit.findText("union_join_tips1"));
    // Closes the list from code, as something other than a tap would. Nothing may stay behind, so
    // there is no top window.
    visit.get<GuildMgr>().getView(GuildMgr::LIST)->closeView();
    visit.wait();
    EXPECT_FALSE(visit.views().top());
}

TEST(GuildPlaying, aChosenBossStaysChosenWhateverIsHeardOfIt)
{
    Visit visit("guildLife");
    visit.server().extend([](server::Actions& actions) {
        actions.on("GroupAction.groupBossView", [](server::Call& call) {
            // Levels go up to 5 and the list begins with the highest, so index 0 is level 5 and
            // index 2 is level 3.
            call.answer(writeRecord(GuildBossView{500, {.now_level = 4, .max_level = 5, .revive_time = 300}}));
        });
    });
    visit.tap("union");
    visit.tapText("word_guildBoss");
    auto& levels = visit.part<QEDropDownList>("levels");
    ASSERT_EQ(levels.getCurSelectIndex(), 0) << "the highest";
    levels.onItemSelect(2);
    const auto hear = [&](const Value& news) {
        visit.ask("TestAction.push", {{"stp", int(SOCKET_STP::GUILD_BOSS)}, {"info", news.dump()}});
        visit.wait();
        return levels.getCurSelectIndex();
    };
    const double revives = visit.get<GuildBossMgr>().revives;
    // News of the boss's death has no level in it, so neither the choice nor the time of its
    // return may be touched.
    EXPECT_EQ(hear({{"boss_hp", 0}}), 2);
    EXPECT_EQ(visit.get<GuildBossMgr>().revives, revives) << "news changes only what it tells";
    visit.get<GuildBossMgr>().addSummonBoss();
    visit.wait();
    EXPECT_EQ(levels.getCurSelectIndex(), 2);
    // A new boss at level 4 is the one case that moves the choice: 5 minus 4 is index 1.
    EXPECT_EQ(hear({{"boss_hp", 9}, {"boss_hp_max", 9}, {"boss_time", 60}, {"now_level", 4}}), 1) << "another one";
    EXPECT_TRUE(visit.part<QEButton>("inspire").getIsEnabled());
    // One second more than the 60 that the boss had, and no news comes to tell of its end.
    visit.wait(61);
    EXPECT_FALSE(visit.part<QEButton>("inspire").getIsEnabled()) << "it has gone, and there is nobody to rally against";
}

// What another server may say: a level above our table, a flag with anything in its place, and of a building that was
// helped only where it stands. A level that nobody tells is the first.
TEST(GuildPlaying, itsWindowsTakeWhatOurTablesDoNotHave)
{
    Visit visit("guildLife");
    Value flags = Value::object();
    // Puts an object where a plain mark might be expected. Being listed is enough: such a flag
    // must show no price.
    for (const auto& [flag, price] : guildRules(visit.device().tables).flag_price)
        flags[flag] = {{"since", price}};
    visit.server().extend([&](server::Actions& actions) {
        const auto answer = [&actions](const char* action, Value info) {
            actions.on(action, [info = std::move(info)](server::Call& call) { call.answer(info); });
        };
        answer("GroupAction.techView", R"({"tech_list": {"UT1": {"lv": 999, "exp": 5}}})"_json);
        answer("GroupAction.viewGroupImg", {{"img_list", flags}});
        // The first entry gives only the place, 1, from which the name of B1 has to be found. The
        // second names its technology but no level, and is shown with level 1.
        answer("GroupAction.checkHelpLog",
               R"({"help_log": [{"name": "Bob", "type": 1, "idu": "1", "lv": 7, "time": 5},
                                {"name": "Ann", "type": 2, "tech_id": "TC1", "time": 4}]})"_json);
    });
    visit.open(GuildTechMgr::TECHNOLOGY);
    visit.wait();
    EXPECT_TRUE(visit.findText("institute_tips3")) << "there is nothing more to learn";
    visit.open("app.View.Guild.GuildFlagManageView");
    visit.wait();
    visit.tap("flags/5");
    EXPECT_FALSE(visit.find("price"));
    visit.open(GuildHelpMgr::LOG);
    visit.wait();
    EXPECT_TRUE(visit.findText(tr("goddess_helpYouBuild", tr("city_at_level", tr("build_name_B1"), 7))));
    EXPECT_TRUE(visit.findText(tr("goddess_helpYouBuild", tr("city_at_level", tr("Research_name_TC1"), 1))));
}

TEST(GuildPlaying, whatOthersHaveJustDonatedSummonsABoss)
{
    Visit visit("guildLeader");
    std::int64_t points = 0;
    visit.server().extend([&points](server::Actions& actions) {
        actions.on("GroupAction.groupBossView", [&points](server::Call& call) {
            call.answer(writeRecord(GuildBossView{points, {.now_level = 1, .max_level = 1}}));
        });
    });
    visit.tap("union");
    visit.tapText("word_guildBoss");
    visit.tap("summon");
    // The guild has no points yet, so the summons stops here.
    EXPECT_TRUE(visit.findText("msg_code_235"));
    // Just as many points as are needed, given behind the client's back. The window stays open, so
    // the next tap must ask again instead of trusting what it knew.
    points = bossRules(visit.device().tables).need_score;
    visit.tap("summon");
    EXPECT_TRUE(visit.find("btn_msgbox_confirm"));
}

// Only a letter tells of it, and not every server writes one.
TEST(GuildPlaying, whoIsGivenAPostWhileHisWindowIsOpenCanUseIt)
{
    Visit visit("guildFounder");
    TestPlayer leader(visit.server(), "guildLeader");
    leader.call("GroupAction.setWait", {{"wait", "0"}});
    const int gid = leader.call("GroupAction.myGroup")["info"]["group"]["gid"];
    auto& guild = visit.get<GuildMgr>();
    guild.joinGuild({gid, 1});
    visit.wait();
    visit.open(GuildBossMgr::BOSS);
    visit.tap("more_summons");
    EXPECT_TRUE(visit.findText("union_boss_tips6"));

    // The post is given on the server while the boss window is open, and the window must not keep
    // his old rights.
    leader.call("GroupAction.setGrade", {{"fid", visit.game().user.uid()}, {"grade", "8"}});
    visit.waitFor("the news", [&] { return guild.may(GuildRight::summonBoss); });
    // Sets the client back to what it knew before, as if the letter had never come. The tap must
    // then find out by itself, which the last check confirms.
    guild.info.status = Post::member;
    visit.tap("more_summons");
    EXPECT_TRUE(visit.findText("guild_more_summons"));
    EXPECT_EQ(guild.info.status, Post::vicePresident);
}

TEST(GuildPlaying, aBossWhoseSummonsNobodyHeardIsFoughtAllTheSame)
{
    Visit visit("guildLife");
    auto& bosses = visit.get<GuildBossMgr>();
    bosses.getGroupActivityView();
    visit.wait();
    // Goes around the manager, so the client gets no word of the boss; that it believes there is
    // none is asserted next.
    visit.ask("GroupAction.summonGroupBoss", {{"level", 1}}); // the server tells only the others
    ASSERT_FALSE(bosses.isUp());
    bosses.challengeGuildBoss();
    visit.wait();
    visit.tap("duel", 5);
    // The client may not mistake a fight with a boss it didn't know of for the replay of an old
    // one.
    EXPECT_FALSE(visit.findText("battle_replay_title")) << "the server fights it, but nobody has seen it before";
    EXPECT_TRUE(visit.findText("battle_auto_title"));
}

TEST(GuildPlaying, whoIsRemovedLosesTheGuildsWindowsAndHearsWhy)
{
    Visit visit("guildFounder");
    auto& guild = visit.get<GuildMgr>();
    TestPlayer leader(visit.server(), "guildLeader");
    const std::string gid = std::to_string(leader.call("GroupAction.myGroup")["info"]["group"]["gid"].get<int>());
    const std::string me = visit.game().user.uid();
    // The application only waits, so that being let in later reaches the client as news.
    leader.call("GroupAction.setWait", {{"wait", "1"}});
    guild.joinGuild({std::stoi(gid), 1});
    visit.wait();
    EXPECT_FALSE(guild.isMember());
    leader.call("GroupAction.agreeJoin", {{"fid_arr", me}});
    visit.waitFor("the news", [&] { return guild.info.isAgree == 1; });

    visit.tap("union");
    EXPECT_TRUE(visit.findText("guild_joinAss"));
    visit.tapText("word_ok");
    // The user's own gid is held apart from the guild's info and must change along with it, here
    // and when he is removed.
    EXPECT_EQ(visit.game().user.gid, std::stoi(gid));
    visit.tapText("word_administration");

    leader.call("GroupAction.doKick", {{"fid", me}});
    visit.waitFor("the end", [&] { return !guild.isMember(); });
    visit.wait();
    EXPECT_TRUE(visit.findText("guild_tips1"));
    // The guild's window goes by itself, though he has touched nothing, and the reason stands in
    // its place.
    EXPECT_FALSE(visit.findText("word_administration"));
    EXPECT_EQ(visit.game().user.gid, 0);
    visit.tapText("word_ok");
    // The same icon now leads to joining, which shows that nothing of the old guild is left in the
    // client.
    visit.tap("union");
    EXPECT_TRUE(visit.findText("word_joinAlliance"));
}

TEST(GuildPlaying, aGuildIsRecommendedAsSoonAsItsIconComes)
{
    // Starts without an account, since the server must learn how to prepare "riser" before he
    // enters.
    Visit visit{Visit::Options{}};
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("riser", [](server::Call& call) { call.grant({{"EXPL4", 3}}); });
    });
    visit.enter("riser");
    // The recommendation is there before the icon that is to carry it, so it must wait and not get
    // lost.
    visit.get<GuildMgr>().recommended = GuildCard{.gid = 7, .g_name = "Silver Heron"};
    ASSERT_EQ(visit.find("union"), nullptr);
    // Using the three items brings the icon, and the card must appear at it without another
    // request from the test.
    visit.get<UserItemMgr>().useItem("EXPL4", 3);
    visit.waitFor("the guild's icon", [&] { return visit.find("union") != nullptr; });
    EXPECT_TRUE(visit.findText("Silver Heron", "union"));
    visit.wait(2);
    visit.tap("union/close");
    EXPECT_FALSE(visit.findText("Silver Heron", "union"));
}

}
