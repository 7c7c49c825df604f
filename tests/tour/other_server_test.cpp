/*
 * Plays a scripted server against the game's managers and checks that replies with odd, missing or
 * differently typed fields are still understood. The fixture signs a lord in, and a test then
 * calls a manager, which puts a request into the fake HTTP queue. The test answers that request by
 * its action's name and compares what the managers, the purse and the books hold afterwards. A
 * manager has to be called before its answer is given, since an answer without a waiting request
 * fails the test.
 */
#include "app/features.h"
#include "chat/model/chat_mgr.h"
#include "city/model/city_mgr.h"
#include "city/view/dialogs/jobs.h"
#include "daily_task/model/daily_mgr.h"
#include "expedition/model/expedition_mgr.h"
#include "game/game_fixture.h"
#include "game/plot_event.h"
#include "gift/model/gift_mgr.h"
#include "guild/model/boss_mgr.h"
#include "guild/model/guild_mgr.h"
#include "guild/model/help_mgr.h"
#include "hero/model/hero_mgr.h"
#include "island/model/challenge_mgr.h"
#include "island/model/island_mgr.h"
#include "island/model/journal_mgr.h"
#include "island/model/prizes_mgr.h"
#include "launch/model/launch_mgr.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/lord_mgr.h"
#include "mail/model/mail_mgr.h"
#include "places.h"
#include "prologue/model/story_mgr.h"
#include "session/model/client_data_mgr.h"
#include "store/model/store_mgr.h"
#include "task/model/task_mgr.h"
#include "tower/model/tower_mgr.h"
#include "vip/model/vip_mgr.h"
#include "wardrobe/model/suit_mgr.h"

namespace vq
{

// A server that keeps to what is agreed and has none of our own server's habits.
class OtherServer : public GameTest
{
protected:
    // Managers and content packs are chosen before enter(), which starts the game anew and signs
    // in.
    OtherServer()
    {
        features.managers = allFeatures().managers;
        options.packs = {inSource("content")};
        enter(R"({"msg": "success"})");
        // What the sign-in left in the record is thrown away here, so that a test reads only what
        // it caused itself.
        took();
    }

    // Signs in. All that the managers ask for on the way is answered with `others`.
    void enter(const std::string& others)
    {
        // The old game and device are let go before start() brings new ones, so a test may call
        // enter() again for a fresh session with the same lord and a full purse.
        game.reset();
        device.reset();
        start();
        game->user.login({.uid = "ann", .pw = "secret"});
        // Signing in takes two answers: this one with the token and the word that a lord exists,
        // the next one with his data.
        http->answer(
            R"({"msg": "success", "info": {"access_token": "t", "have_lord": 1, "uid_w": "7_2", "appsid": "qe-4"}})");
        // The lord starts with 500 D at level 40. The three grow_task values are an object, a text
        // and a list on purpose, and branch_task is an empty list where main_task is an object.
        http->answer(R"({"msg": "success", "time": 1000, "info": {
            "user_info": {"score": {"D": 500}, "vip_lv": 3}, "app_id": "qe-4", "zone": {"name": "East"},
            "lord": {"uid": "7_2", "name": "Ann", "lv": 40},
            "task_data": {"main_task": {"MQ_5": {"fn": 1}}, "branch_task": [],
                          "grow_task": {"GD_20": {"seen": true}, "GD_30": "yes", "GD_40": []}}}})");
        for (int rounds = 0; rounds < 5; ++rounds) // managers ask for more, one after the other
            while (http->waiting() > 0)
                http->answer(others);
        // Faults logged up to here are the baseline for expectPeace(), so whatever the replies in
        // `others` cause during the sign-in isn't held against the test.
        faults_ = device->log.faults();
    }

    // Answers the newest request, which has to be of this action.
    void answer(const std::string& action, const std::string& body)
    {
        // Looks from the newest request to the oldest: with two waiting it tries place 1, then
        // place 0. The "=" before the action makes the whole name count, so a longer name with the
        // same ending doesn't match.
        for (std::size_t place = http->waiting(); place-- > 0;)
            if (http->asked(place).url.ends_with("=" + action))
                return http->answer(body, place);
        // This marks the test as failed but doesn't stop it, so the checks after it still run and
        // may fail as a consequence.
        ADD_FAILURE() << action << " wasn't asked for";
    }
    // Wraps `info` into a successful reply. It is pasted in as raw JSON, so "[]" and "null" are as
    // welcome as an object. The time is 1000 as at the sign-in, which is why moments such as 900
    // lie in the past and 2000 in the future.
    void tell(const std::string& action, const std::string& info)
    {
        answer(action, R"({"msg": "success", "time": 1000, "info": )" + info + "}");
    }
    // Nothing was lost, nobody was disturbed, and the session goes on.
    void expectPeace()
    {
        // Reading took() uses it up, so a test that expects masks has to read them before it comes
        // here.
        EXPECT_EQ(took(), "");
        EXPECT_EQ(device->log.faults(), faults_);
        EXPECT_FALSE(game->over());
    }

private:
    int faults_ = 0;
};

TEST_F(OtherServer, whatIsOnlyHandedBackStaysAsItCame)
{
    // The zone is compared as the whole JSON object, not by its name alone.
    EXPECT_EQ(game->user.actorInfo.zone, R"({"name": "East"})"_json);
    game->user.taskLog("plot", 2);
    // The application's id from the sign-in goes out again inside the log's data_json, under "a".
    EXPECT_EQ(Value::parse(http->asked().form.at("data_json"))["a"], "qe-4");
    EXPECT_EQ(game->get<TaskMgr>().record.grow_task.size(), 3u) << "their values mean nothing";
    expectPeace();
}

TEST_F(OtherServer, whatNobodyReadsMayBeAnsweredWithAnything)
{
    // "OK" is no JSON at all, while others are JSON without a usable msg or info. After each of
    // them both requests must have ended without a new fault in the log.
    for (const char* body : {"", "OK", "[]", "{}", R"({"msg": 5})", R"({"info": 7})"}) {
        game->user.taskLog("plot", 2);
        answer("ClientAction.loadingLog", body);
        game->get<LoginStoryMgr>().setTask("MQ_1");
        answer("TaskAction.setTask", body);
        expectPeace();
    }
}

TEST_F(OtherServer, whatIsOnlyLookedAtEndsNoSession)
{
    // Each body answers whatever the managers ask for during a sign-in: without msg, with a number
    // as msg, with a list as info, and with fields of the wrong type inside a proper info.
    for (const char* body :
         {"{}", R"({"msg": 5})", R"({"msg": "success", "info": ["NPC"]})",
          R"({"msg": "success", "info": {"diamond_charge": {"D": "many"}, "list": 7, "last_time": {}}})"}) {
        enter(body);
        // Other things may have been recorded on the way, so only a box is looked for.
        EXPECT_EQ(took().find("box"), std::string::npos) << "the session ends after " << body;
        // The 500 D come from the sign-in itself, and a balance such as "many" must not replace
        // them.
        EXPECT_EQ(game->user.getItem("D"), 500) << body;
    }
}

TEST_F(OtherServer, aSuitsPartsAndTheDaysBoxesAreKnownByTheirKeys)
{
    auto& suits = game->get<SuitMgr>();
    // The sign-in's own requests are answered already, so the hook is called once more to have a
    // request waiting for tell().
    suits.onLogin({}, {});
    // One part has an object as its value and the other a text. Both count, because the key alone
    // says that the part is owned, which makes 2.
    tell("CombienAction.run", R"({"pokedex": {"suit_1": {"1001": {"at": 5}, "1002": "yes"}}})");
    EXPECT_EQ(suits.suits.pokedex.get("suit_1").size(), 2u);
    EXPECT_EQ(took(), "mask; no mask; ");
    expectPeace();
}

TEST_F(OtherServer, theDamageDoneToTheGuildsBossComesWithWhateverElseTheReplyTells)
{
    HarmRank rank;
    // The callback copies the ranking out when the answer arrives, so `rank` stays empty until
    // tell() has run.
    game->get<GuildBossMgr>().checkBossHarmRank({}, *game, [&](const HarmRank& told) { rank = told; });
    // The rows lie under "0" and "1" right beside my_rank, task and money, and just those two may
    // become rows. Numbers come both as text and as numbers: my_rank "1" is read as 1.
    tell("GroupAction.groupBossOutputRank",
         R"({"0": {"name": "Bob", "output_num": "90"}, "1": {"name": "Ann", "output_num": 70},
             "my_rank": "1", "task": {"MQ_5": {"fn": 2}}, "money": {"D": 4}})");
    ASSERT_EQ(rank.rows.size(), 2u);
    EXPECT_EQ(rank.rows[0].name, "Bob");
    EXPECT_EQ(rank.my_rank, 1);
    EXPECT_EQ(took(), "mask; no mask; ");
    expectPeace();
}

TEST_F(OtherServer, aYoungFounderHasPaidThoughTheAnswerOnlyTellsOfHisGuild)
{
    // Founding a guild costs a lord of level 19 200 D, 500 down to 300, and one of level 20
    // nothing. The reply names no balance, so the price has to be taken off on the game's side.
    // Signing in anew for each level fills the purse up to 500 again.
    for (const auto& [level, left] : std::map<int, int>{{19, 300}, {20, 500}}) {
        enter(R"({"msg": "success"})");
        // Set by hand, because the sign-in makes him level 40.
        game->get<UserLordMgr>().lord.lv = level;
        game->get<GuildMgr>().createGuild({"Dawnwatch"});
        tell("GroupAction.create", R"({"isMember": 1, "status": 9, "group": {"gid": 5, "g_name": "Dawnwatch"}})");
        EXPECT_EQ(game->user.getItem("D"), left) << "at level " << level;
    }
}

TEST_F(OtherServer, ofAnIslandsGuardsOnlyTheLevelMayBeTold)
{
    auto& islands = game->get<ResIslandMgr>();
    islands.unlockFog({"F_84"});
    // The three points differ in what "occupy" holds: a level without a name, an empty list, and a
    // full entry of a lord who holds the point.
    tell("ResourceIslandAction.IslandUnlockCloud",
         R"({"builds": {"IS_W01": {"occupied_by": 0, "occupy": {"lv": 12}},
                        "IS_G01": {"occupied_by": 0, "occupy": []},
                        "IS_G02": {"occupied_by": 1, "occupy": {"name": "Bob", "lv": 30}}}})");
    ASSERT_EQ(islands.island.builds.size(), 3u);
    // Nobody holds this point, so lord() gives null, yet the level of its guards can still be read
    // from occupy.
    EXPECT_EQ(islands.pointAt("IS_W01")->lord(), nullptr);
    EXPECT_EQ(islands.pointAt("IS_W01")->occupy->lv, 12);
    // An empty list leaves an entry with level 0 and not a missing one, so occupy can be followed
    // here too.
    EXPECT_EQ(islands.pointAt("IS_G01")->occupy->lv, 0);
    EXPECT_EQ(islands.pointAt("IS_G02")->lord()->name, "Bob");
    EXPECT_EQ(took(), "mask; no mask; ");
    expectPeace();
}

TEST_F(OtherServer, theIslandsJournalTellsOfThoseWhomNobodyPlays)
{
    auto& journal = game->get<IslandJournalMgr>();
    std::size_t battles = 0;
    journal.read({}, *game, [&](const auto& page) { battles = page.island_log.size(); });
    // The first attacker has "NPC" where the second has numerals as uid and head, and the second
    // has no img. Neither may make the page lose an entry.
    tell("ResourceIslandAction.IslandLog",
         R"({"page": 1, "island_log": {"1": {"offensive": {"uid": "NPC", "name": "NPC", "head": "NPC", "img": "NPC"}},
                                       "2": {"offensive": {"uid": "9", "name": "Bob", "head": "1002"}}}})");
    EXPECT_EQ(battles, 2u);
    EXPECT_EQ(took(), "mask; no mask; ");
    expectPeace();
}

TEST_F(OtherServer, expeditionCoinsReachThePurse)
{
    game->get<ExpeditionMgr>().openShop();
    // The reply calls the coins ed_gold and sends them as text; in the purse they are found as
    // EPG, as the number 340.
    tell("AttackExpeditionAction.view", R"({"pass": 2, "ed_gold": "340"})");
    EXPECT_EQ(game->user.getItem("EPG"), 340);
}

TEST_F(OtherServer, whatIsGivenAndWhatFollowsIsWhatTheAnswerSays)
{
    auto& gifts = game->get<GiftMgr>();
    // A reference, so the checks further down see the heroes as they are after each answer.
    const auto& heroes = game->get<HeroMgr>().heroes.had;
    gifts.requestGetTotalLoginReward({1});
    // The reply names the hero H27 and also 20 of H27S. He joins with sword 777, and the H27S are
    // not booked, while the 7 SF sent as text are.
    tell("FeedAction.getAccuLoginReward",
         R"({"item_list": {"SF": "7", "H27S": 20}, "h_list": {"hero_idu": "H27", "id": "H27", "sword": 777}})");
    EXPECT_EQ(game->books.count("SF"), 7);
    EXPECT_EQ(game->books.count("H27S"), 0) << "his stones come only in his place";
    EXPECT_EQ(heroes.get("H27").sword, 777);
    gifts.requestGetFirstPayReward();
    // This reply names no hero, yet the sword 888 has to end up on H7, so the game itself must
    // know whom the reward brings.
    tell("FeedAction.getFirstPayReward", R"({"to_soul": 0, "sword": "888", "lord_sword": 999})");
    EXPECT_EQ(heroes.get("H7").sword, 888);

    game->get<IslandPrizesMgr>().takeTask({"IT_5"});
    // Here the lord's new level comes with the reward: he was 40 since the sign-in and is 41
    // afterwards.
    tell("ResourceIslandAction.getIslandTaskReward", R"({"reward_list": {"FS1": 3}, "exp": 5000000, "lv": 41})");
    EXPECT_EQ(game->books.count("FS1"), 3);
    EXPECT_EQ(game->get<UserLordMgr>().lord.lv, 41);
}

TEST_F(OtherServer, whatWasBoughtInTheStoreIsGoneWhateverStandsForIt)
{
    auto& heroes = game->get<StoreMgr>().heroes;
    heroes.load();
    // What was bought is told by the keys "1" and "2" of buy_arr; the object and the text behind
    // them mean nothing. Both offers therefore have 0 left.
    tell("ShopAction.heroStoreView", R"({"list": [1, 2], "buy_arr": {"1": {"at": 5}, "2": "yes"}})");
    ASSERT_EQ(heroes.shelf->offers.size(), 2u);
    for (const ShopOffer& offer : heroes.shelf->offers)
        EXPECT_EQ(offer.left(), 0) << offer.id;
    EXPECT_EQ(took(), "mask; no mask; ");
    expectPeace();
}

TEST_F(OtherServer, wordsGoIntoTheTalkWithWhoeverGetsThem)
{
    auto& mail = game->get<MailMgr>();
    mail.writeMail({.content = "hello", .fid = "9_1"});
    // The first letter is written without a name, so "Bob" can only come from the reply.
    tell("MailAction.writeMail", R"({"mail": 58123, "fname": "Bob", "date": 1000})");
    ASSERT_EQ(mail.box.mail.talks.size(), 1u);
    EXPECT_EQ(mail.box.mail.talks.get("9_1").fname, "Bob");
    mail.writeMail({.content = "hello", .fid = "7_1", .fname = "Ann"});
    // This reply has no fname, so the name given with the letter has to be kept for the talk.
    tell("MailAction.writeMail", R"({"mail": 58124})");
    EXPECT_EQ(mail.box.mail.talks.get("7_1").fname, "Ann") << "whoever writes knows to whom";
    mail.getAllMail();
    // The list holds objects keyed by sender or letter. The entry without a type goes to the
    // system mail and the one of type 1 to the talks.
    tell("MailAction.getAllMail",
         R"({"mail": [{"4": {"preview": "welcome"}}, {"9_1": {"type": 1, "preview": "hello"}}]})");
    EXPECT_TRUE(mail.box.mail.system.contains("4"));
    EXPECT_TRUE(mail.box.mail.talks.contains("9_1"));
}

TEST_F(OtherServer, whoHadTheChatTranslatedFindsItSoHoweverThatIsKept)
{
    // The flag is kept as the text "1" and is in place before the event, which is what makes the
    // chat look for it.
    game->get<ClientDataMgr>().data.set("state", {{"1", "1"}});
    game->events.dispatchEvent({PlotEvent::EnterCity, {{"isFirst", true}}});
    EXPECT_TRUE(game->get<ChatMgr>().translates);
}

TEST_F(OtherServer, aPoolThatWasMeasuredLongAgoHasFilledAtTheSpeedOfHisVipTime)
{
    // The pool was measured at 500 and is loaded before the VIP time arrives. That later news must
    // leave the 500 untouched.
    const Value town =
        R"({"building_list": {"27": {"build_id": "B16", "build_lv": 5, "s_t_p": 500, "left": 70}}})"_json;
    game->books.load(City::block, town);
    static_cast<ModuleBase&>(game->get<VipMgr>()).onLogin({{{VipTime::block, {{"vip_time", 3600}}}}}, {});
    // vip_time is a length and not a moment: 3600 becomes the present time plus 3600.
    EXPECT_EQ(game->get<VipMgr>().vip.until, game->books.now() + 3600);
    EXPECT_EQ(game->get<CityMgr>().city.building_list.get(27).s_t_p, 500);
}

TEST_F(OtherServer, aHarvestCountsOnceWhoeverTellsOfIt)
{
    game->books.load(City::block, R"({"building_list": {"3": {"build_id": "B3", "build_lv": 5, "start_time": 400},
                                                        "4": {"build_id": "B3", "build_lv": 5, "start_time": 400}}})"_json);
    CityMgr& city = game->get<CityMgr>();
    const std::int64_t made = city.productionAt(3)->amount;
    // With a yield of 0 the sums below would hold without any harvest, so the test stops here in
    // that case.
    ASSERT_GT(made, 0);
    // Both houses have the same kind, level and start, so each gives `made`. The purse shows the
    // sum at once, before the server has answered.
    city.harvest(3);
    city.harvest(4);
    EXPECT_EQ(game->user.getItem("W"), 2 * made);
    // After this wait a request for the harvest is there to be answered. Its empty reply neither
    // adds the yield again nor takes it back.
    pass(1.1);
    tell("BuildingAction.win", "{}");
    EXPECT_EQ(game->user.getItem("W"), 2 * made);

    // Loading the house with its old start_time gives it something to harvest again.
    game->books.load(City::block,
                     R"({"building_list": {"3": {"build_id": "B3", "build_lv": 5, "start_time": 400}}})"_json);
    city.harvest(3);
    pass(1.1);
    // This time the reply states a balance, which replaces the sum counted on the game's side: W
    // is 7, not 7 more.
    tell("BuildingAction.win", R"({"money": {"W": 7}})");
    EXPECT_EQ(game->user.getItem("W"), 7);
}

TEST_F(OtherServer, whatAnAnswerLeavesOutStaysAsItWas)
{
    const char* const view = "ResourceIslandAction.worldChallengeView";
    auto& contest = game->get<WorldChallengeMgr>();
    contest.look();
    tell(view, R"({"merit": 5, "challenge_list": {"2": [{"name": "Bob"}]}, "end_time": 9000})");
    contest.look();
    // The second look brings a new merit but neither the list nor the end, so 9 replaces 5 while
    // Bob's entry and 9000 stay.
    tell(view, R"({"merit": 9, "can_challenge_num": 2})");
    EXPECT_EQ(contest.season->value().merit, 9);
    EXPECT_EQ(contest.season->value().challenge_list->at(2).size(), 1u);
    EXPECT_EQ(contest.season->value().end_time, 9000);

    auto& mail = game->get<MailMgr>();
    // The letter waits with things to collect. The reply to reading it tells only its content, so
    // it becomes read and still holds them.
    mail.box.mail.system.set("4", {{.reward_fn = Envelope::waits}});
    mail.readMail({"4", MSG_TYPE::SYSTEM});
    tell("MailAction.readMail", R"({"content": "welcome"})");
    EXPECT_TRUE(mail.box.mail.system.get("4").holdsThings());
    EXPECT_EQ(mail.box.mail.system.get("4").fn, Envelope::read);

    auto& heroes = game->get<HeroMgr>();
    heroes.heroes.had.set("H1", {.id = "H1", .lv = 30, .star = 5, .brech = 7, .skills = {{"SK503_H1", 3}}});
    heroes.breachHero({"H1"});
    // The reply speaks of quality alone; brech must stay 7 rather than fall back to a default.
    tell("HeroAction.breachHero", R"({"quality": 1})");
    EXPECT_EQ(heroes.heroes.had.get("H1").brech, 7);
    heroes.lvUpSkill({"H1", "SK503_H1"});
    tell("HeroAction.lvUpSkill", R"({"cd_time": 500})");
    // The second reply has no cd_time, so the 500 from the first one must still stand. The
    // tolerance of 2 allows for a clock that has moved a little.
    heroes.lvUpSkill({"H1", "SK503_H1"});
    tell("HeroAction.lvUpSkill", R"({"sword": 90})");
    EXPECT_NEAR(double(heroes.getSkillCdTime()), 500, 2);
}

TEST_F(OtherServer, zeroSaysThatNobodyWorksInAHouse)
{
    CityMgr& city = game->get<CityMgr>();
    // An idle house is told in several ways: an empty list, a soldier "0", or a tech "0". Place 6
    // with the build_id "0" and place 7 with an empty list are free, so four of the six entries
    // are houses.
    game->books.load(City::block, R"({"building_list": {
        "1": {"build_id": "B1", "build_lv": 5, "curetime": 0, "train": []},
        "3": {"build_id": "B7", "build_lv": 5, "curetime": 0, "train": {"soldier_id": "0", "num": 0, "time": 0}},
        "4": {"build_id": "B8", "build_lv": 5, "curetime": 0, "train": {"soldier_id": "", "num": 0, "time": 0}},
        "5": {"build_id": "B17", "build_lv": 5, "curetime": "0", "tech_id": "0", "end_time": 0},
        "6": {"build_id": "0", "build_lv": 0}, "7": []}})"_json);
    EXPECT_EQ(city.city.building_list.size(), 4u) << "a free place isn't built on";
    EXPECT_TRUE(city.town().jobs().empty());
    EXPECT_EQ(pictureOf({.kind = JobKind::train, .subject = "0"}), "B7_trainFinish")
        << "and whoever they are, they show";
    expectPeace();
}

TEST_F(OtherServer, whatLastsStaysWhenAnAnswerTellsNothingOfIt)
{
    CityMgr& city = game->get<CityMgr>();
    // One house and one running job: it began at 900 and has 5000 to go by, while the server's
    // time is 1000.
    game->books.load(City::block, R"({"building_list": {"1": {"build_id": "B1", "build_lv": 5}},
                                      "queue": {"1": {"build_idu": 1, "start_time": 900, "time": 5000}}})"_json);
    // The sum is 0, but the level 3 belongs to the kind of soldier and must outlast an empty army.
    game->books.load(SoldierList::block, R"({"S1": {"soldier_id": "S1", "lv": 3, "sum": 0}})"_json);
    // One refresh sends both requests, and both get the same info. None of the five says anything
    // about a house, a job or a soldier, empty lists included.
    for (const char* info : {"[]", "{}", R"({"money": {"D": 400}})", R"({"building_list": [], "queue": []})", "null"}) {
        city.refresh();
        tell("UserAction.getMainCity", info);
        tell("UserAction.getUserSoldier", info);
        EXPECT_EQ(city.city.building_list.size(), 1u) << info;
        EXPECT_EQ(city.town().jobs().size(), 1u) << info;
        EXPECT_EQ(city.town().soldierLv("S1"), 3) << info;
    }
    // The 400 were told in two answers and are a balance, so 500 became 400 once and nothing was
    // added or taken twice.
    EXPECT_EQ(game->user.getItem("D"), 400);

    SuitMgr& armoury = game->get<SuitMgr>();
    game->books.load(Pokedex::block, R"({"pokedex": {"suit_2": {"2001": 1}}})"_json);
    int opened = 0;
    // answer() is used because tell() would add an info, and the first of these replies must have
    // none. The view has to open both times.
    for (const char* body : {R"({"msg": "success"})", R"({"msg": "success", "info": []})"}) {
        armoury.openViewHandle({}, *game, [&](auto&) { ++opened; });
        answer("LordAction.PokedexView", body);
    }
    EXPECT_EQ(opened, 2);
    EXPECT_EQ(armoury.suits.getPartNum("suit_2"), 1);
    EXPECT_EQ(took(), "mask; no mask; mask; no mask; ");
    expectPeace();
}

// Here an empty answer counts: he may have been put out of his guild without having heard of it.
TEST_F(OtherServer, whoHasNoGuildMayBeToldSoWithNothing)
{
    auto& guild = game->get<GuildMgr>();
    for (const char* info : {"[]", "{}", R"({"isMember": 0})"}) {
        // Set again in each round, since the round before has taken the membership away.
        guild.info.isMember = 1;
        while (http->waiting() > 0) // what a member asks for
            http->answer(R"({"msg": "no"})");
        guild.refreshGuildMainInfo();
        tell("GroupAction.myGroup", info);
        EXPECT_FALSE(guild.isMember()) << info;
    }
}

TEST_F(OtherServer, whatMayCostOrTellsABalanceWaitsForItsTurn)
{
    auto& towers = game->get<ChallengeDungeonMgr>();
    // Three calls in a row, but just one request may wait at a time. The next goes out once the
    // one before is answered, in the order of the calls, and a refusal frees the way as well.
    towers.buyTimes();
    towers.enter("DNF1");
    towers.shop.load();
    for (const char* next : {"DnfAction.buyTimes", "DnfAction.view", "DnfAction.viewShop"}) {
        ASSERT_EQ(http->waiting(), 1u) << next;
        EXPECT_TRUE(http->asked().url.ends_with(next)) << http->asked().url;
        http->answer(R"({"msg": "no"})");
    }
}

TEST_F(OtherServer, othersToChallengeAreDueOnlyWhenTheServerHasJustSaidSo)
{
    auto& contest = game->get<WorldChallengeMgr>();
    // The cases run on one manager, one after the other, at the time 1000. Having heard 900 he is
    // due; the reply with nothing but merit makes him not due, although 900 has passed; 950 makes
    // him due again and 2000 doesn't.
    for (const auto& [info, due] : {std::pair(R"({"challenge_list": {"2": []}, "next_refresh_time": 900})", true),
                                    {R"({"merit": 9})", false},
                                    {R"({"next_refresh_time": 950})", true},
                                    {R"({"challenge_list": {"2": []}, "next_refresh_time": 2000})", false}}) {
        contest.look();
        tell("ResourceIslandAction.worldChallengeView", info);
        EXPECT_EQ(contest.othersAreDue(), due) << info;
    }
}

TEST_F(OtherServer, aForgeThatDoesNotSayWhetherItIsFreeRests)
{
    LordEquipMgr& smith = game->get<LordEquipMgr>();
    smith.forgingView({});
    // Without "clean" the forge counts as blocked, and after the later reply with "clean" 0 it
    // doesn't, though cd is 600 in both.
    tell("BuildingAction.forgingView", R"({"cd": 600})");
    EXPECT_TRUE(smith.forgeRest->blocked);
    smith.doForging({.equip_idu = "a", .type = ForgeWork::strengthen});
    answer("BuildingAction.doForging", R"({"msg": "no"})");
    smith.forgingView({});
    tell("BuildingAction.forgingView", R"({"cd": 600, "clean": 0})");
    EXPECT_FALSE(smith.forgeRest->blocked);
}

TEST_F(OtherServer, aShopThatHasNothingLeftShowsNothing)
{
    auto& shop = game->get<ChallengeDungeonMgr>().shop;
    shop.load();
    tell("DnfAction.viewShop", R"({"store_id_list": [{"id": 1, "b_num": 0}, {"id": 2, "b_num": 1}]})");
    EXPECT_EQ(shop.shelf->offers.size(), 2u);
    shop.load();
    // An empty list that is really sent clears the shelf, unlike a list that a reply leaves out.
    tell("DnfAction.viewShop", R"({"store_id_list": []})");
    EXPECT_TRUE(shop.shelf->offers.empty());
}

TEST_F(OtherServer, aMonthCardIsNoneOfTheFirstWeeksActivities)
{
    auto& launch = game->get<NewServerActivityMgr>();
    launch.updateData();
    // The card has an end_time and a list much like an activity, but it must not be taken for one.
    tell("FeedAction.newServerActView",
         R"({"month_card": {"end_time": 5, "next_time": 0, "list": {"D": 100, "day": 30}}})");
    EXPECT_TRUE(launch.launches.empty());
    expectPeace();
}

}
