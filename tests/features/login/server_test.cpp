/*
 * Signs players in to a running server and checks what they get, what is refused and what is kept.
 * A TestPlayer holds its account and the token of its last sign-in, and call sends an action with
 * them unless a test passes others. Most tests therefore alter a copy of the account, or send a
 * second sign-in by hand, and then ask IndexAction.run whether the token still opens the castle.
 * The rest cover the typed form of the answer, a stop during a call, ordered failures and the
 * client's own data.
 */
#include "campaign/rules/campaign.h"
#include "city/rules/city.h"
#include "hero/rules/hero.h"
#include "mail/rules/mail.h"
#include "serverlib/test_server.h"
#include "session/rules/session.h"
#include "task/rules/tasks.h"
#include "vip/rules/vip.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

namespace vq
{

TEST(SignIn, aGuestGetsALordAndEverythingTheClientAsksFor)
{
    TestServer server;
    TestPlayer guest(server);
    for (const char* block : {"lord", "maincity", "soldier_list", "heroView", "bagView", "task_data", "dungeonView",
                              "techView", "vipView", "getAllMail", "client_data", "fourteenpayView"})
        EXPECT_TRUE(guest.info.contains(block)) << block;
    EXPECT_FALSE(guest.info.contains("group"));
    EXPECT_EQ(guest.info["lord"]["lv"], 1);
    EXPECT_EQ(guest.info["lord"]["fashion"], 1001);
    EXPECT_EQ(guest.info["maincity"]["building_list"]["1"]["build_id"], "B1");
    EXPECT_EQ(guest.info["task_data"]["main_task"]["MQ_10"]["fn"], 1);
    EXPECT_EQ(guest.info["user_info"]["score"].size(), 6u);
    EXPECT_GT(guest.info["broadcast_port"], 0);

    // Signing in once more must find the same lord and not found another.
    const Value again = guest.signIn();
    EXPECT_EQ(again["info"]["have_lord"], 1);
    EXPECT_EQ(guest.call("IndexAction.run")["info"]["lord"], guest.info["lord"]);
}

TEST(SignIn, whoEntersWhileTheServerStopsStillGetsHisAnswer)
{
    // The server is held by a pointer so that the test can destroy it while a call is still under
    // way.
    auto server = std::make_unique<TestServer>();
    TestPlayer guest(*server);
    std::promise<void> isAsked;
    server->extend([&](server::Actions& all) {
        all.on("enterSlowly", [&](server::Call& call) {
            // This tells the test that the call has reached the server. A promise can be set only
            // once, so the action serves a single call.
            isAsked.set_value();
            // The pause keeps the call open until the server has begun to stop, so that enter
            // comes in the middle of it.
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            call.enter();
        });
    });
    auto answer = std::async(std::launch::async, [&] { return guest.call("enterSlowly"); });
    // Without this wait the server might be gone before the call had arrived.
    isAsked.get_future().wait();
    server.reset();
    EXPECT_EQ(answer.get()["msg"], "success");
}

TEST(SignIn, onlyTheRightSecretAndTokenOpenAnAccount)
{
    TestServer server;
    TestPlayer ann(server);
    const std::string old = ann.token;
    // The copy is spoiled and ann's own account stays right, since she signs in with it again
    // below.
    auto account = ann.account;
    account["pw"] = "guess";
    EXPECT_EQ(ann.call("IndexAction.index", account)["msg"], "msg_code_5");
    account["pw"] = "";
    EXPECT_EQ(ann.call("IndexAction.index", account)["msg"], "msg_code_1");
    // An unknown account is answered just like a wrong secret.
    EXPECT_EQ(ann.call("IndexAction.index", {{"uid", "nobody"}, {"pw", "x"}})["msg"], "msg_code_5");
    // The refused attempts haven't cost her the token that she had.
    EXPECT_EQ(ann.call("IndexAction.run")["msg"], "success");
    ann.signIn();
    // The new sign-in has replaced the old token, and a token that lacks one character is as wrong
    // as none.
    for (const std::string& token : {old, std::string(), std::string("' OR 1=1 --"), ann.token.substr(1)})
        EXPECT_EQ(ann.call("IndexAction.run", {{"access_token", token}})["msg"], "err_code_3") << token;
}

TEST(SignIn, anAccountOfANetworkOpensOnlyToItsTokenAndThatOpensNoOther)
{
    TestServer server;
    TestPlayer guest(server);
    const std::string id = guest.account["uid"], own = guest.info["lord"]["uid"];
    // The guest's own uid is used as the id in the network, so the two accounts differ only in how
    // they are entered.
    const auto signIn = [&](const std::string& token) {
        return guest.call("IndexAction.index", {{"uid", id}, {"pw", id}, {"session", "1"}, {"pf_access_token", token}});
    };
    // The right token leads to a lord, but not to the guest's, although the id is the same.
    const Value lord = signIn(standInToken(id))["info"]["uid_w"];
    EXPECT_TRUE(lord.is_string() && lord != own);
    EXPECT_EQ(signIn(id)["msg"], "msg_code_5");
    // A token that is valid for one id doesn't open another.
    EXPECT_EQ(signIn(standInToken("another"))["msg"], "msg_code_5");
    // Writing the network's name before the id doesn't lead to its account by way of the plain
    // sign-in.
    EXPECT_NE(guest.call("IndexAction.index", {{"uid", "facebook\n" + id}, {"pw", standInToken(id)}})["msg"],
              "success");
}

TEST(SignIn, whoOnlyLookedInWithAnAccountCanStillLinkHisCastleToIt)
{
    TestServer server;
    TestPlayer guest(server), other(server);
    const TestPlayer::Params google{{"uid", "ann"}, {"pw", "ann"}, {"reg", "1"}};
    const TestPlayer::Params binding{{"bind_uid", "ann"}, {"type", "GP"}, {"pf_access_token", ""}};
    const Value look = guest.call("IndexAction.index", google)["info"];
    // The account now exists and has a token but no castle, and that is why it can still be
    // linked.
    EXPECT_EQ(look["have_lord"], 0);
    EXPECT_EQ(guest.call("UserAction.MbAccountsBinding", binding)["msg"], "success");
    EXPECT_EQ(guest.call("IndexAction.run",
                         {{"access_token", look["access_token"].get<std::string>()}, {"lord", "1001"}})["msg"],
              "err_code_3")
        << "he would found a castle that no sign-in leads to";
    const Value linked = guest.call("IndexAction.index", google)["info"];
    EXPECT_EQ(linked["uid_w"], guest.info["lord"]["uid"]);
    EXPECT_EQ(linked["have_lord"], 1);
    // Now that a castle belongs to the account, nobody else can link his own to it.
    EXPECT_EQ(other.call("UserAction.MbAccountsBinding", binding)["msg"], "setting_account_taken");
}

TEST(SignIn, aRepeatThatComesLateLeavesThePlayerHisToken)
{
    TestServer server;
    TestPlayer ann(server);
    ann.account["act_unique_version"] = "150000000042";
    ann.signIn();
    // The same request, with the same act_unique_version, arrives a second time and its answer is
    // dropped. Had it brought a new token, the one that ann holds would be refused on the next
    // line.
    ann.call("IndexAction.index", ann.account);
    EXPECT_EQ(ann.call("IndexAction.run")["msg"], "success");
}

// Reads a block into its record and writes it back. A name that the record doesn't know, or a
// value that it would write differently, makes the two unequal. A block that is missing altogether
// throws at once.
template <class Block>
void expectTyped(const Value& info)
{
    Value block = info.at(Block::block);
    block.erase("equip");                              // the bag's names again what the client takes from the lord's
    for (const char* coolDown : {"skill_cd", "clean"}) // the heroes' manager reads these beside the record
        block.erase(coolDown);
    EXPECT_EQ(writeRecord(readRecord<Block>(block, Block::block)), block);
}

TEST(SignIn, everyBlockIsWhatTheClientReads)
{
    TestServer server;
    // The types can't be deduced from the argument, so they are given by calling operator() by
    // name. The fold then checks one block after the other.
    const auto check = []<class... Blocks>(const Value& info) { (expectTyped<Blocks>(info), ...); };
    for (const char* account : {"", "lord60"})
        check.operator()<Lord, City, SoldierList, Technologies, Heroes, Bag, Tasks, Campaign, VipTime, Mailbox,
                         ClientData>(TestPlayer(server, account).info);
}

TEST(SignIn, aPreparedLordHasComeFar)
{
    TestServer server;
    TestPlayer lord(server, "lord60");
    EXPECT_EQ(lord.info["lord"]["lv"], 60);
    EXPECT_GT(lord.info["user_info"]["score"]["D"], 100000);
    EXPECT_TRUE(lord.info["heroView"]["had"].contains("H1"));
    EXPECT_EQ(lord.call("TestAction.prepare", {{"name", "nobody"}})["msg"], "msg_code_1");
}

TEST(SignIn, aNameFromElsewhereIsBroughtUnderTheRules)
{
    TestServer server;
    TestPlayer first(server);
    // Each pair holds the name given and the name expected; an empty one stands for any other
    // name. 90 letters are cut to 20 and spaces are trimmed. The second Kay gets another name
    // because the account before him has it.
    const std::pair<std::string, std::string> names[] = {
        {std::string(90, 'a'), std::string(20, 'a')}, {"  Kay ", "Kay"}, {"<b>", ""}, {"Kay", ""}, {"lord4763464", ""}};
    for (int number = 0; const auto& [given, kept] : names) {
        TestPlayer::Params account{{"uid", std::to_string(++number)}, {"pw", "secret"}, {"reg", "1"}, {"name", given}};
        // The token of each new account is put into the same player, so the next call is answered
        // for that account.
        first.token = first.call("IndexAction.index", account)["info"].value("access_token", "");
        const std::string name = first.call("IndexAction.run")["info"]["lord"]["name"];
        EXPECT_FALSE(name.empty()) << given;
        if (kept.empty())
            EXPECT_NE(name, given);
        else
            EXPECT_EQ(name, kept);
    }
}

TEST(Server, doesNotStartWithoutTheGamesTables)
{
    EXPECT_THROW(server::Server({.content = "nowhere"}), Error);
}

TEST(TestActions, spoilAnswersAndMoveTheClock)
{
    TestServer server;
    TestPlayer player(server);
    for (const char* how : {"500", "half", "no json"}) {
        player.call("TestAction.fail", {{"how", how}, {"times", "1"}});
        // Only one failure is ordered, so this call suffers it and the next one is answered
        // properly.
        EXPECT_ANY_THROW(player.call("IndexAction.run")) << how;
        EXPECT_EQ(player.call("IndexAction.run")["msg"], "success");
    }
    const std::int64_t before = player.call("IndexAction.run")["time"];
    player.call("TestAction.pass", {{"seconds", "86400"}});
    // Real time passes between the calls too, so the difference may be more than a day.
    EXPECT_GE(player.call("IndexAction.run")["time"], before + 86400);
}

TEST(ClientData, isKeptAndTakesTheGuideFromAnyRequest)
{
    TestServer server;
    TestPlayer player(server);
    player.call("UserAction.setClientData", {{"type", "tips"}, {"key", "a"}, {"value", "7"}});
    player.call("UserAction.setClientData", {{"type", "tips"}, {"key", "b"}, {"value", "seven {"}});
    // Without a key the type itself becomes the name, and the value goes under state as a number.
    player.call("UserAction.setClientData", {{"type", "1"}, {"fn", "2"}});
    // The guide's step travels with an unrelated request and is kept under task.
    player.call("UserAction.serverInfo", {{"guide_id", "30"}});
    player.call("UserAction.delClientData", {{"type", "tips"}, {"key", "a"}});
    const auto kept = [&] { return player.call("IndexAction.run")["info"]["client_data"]; };
    const Value expected = Value::parse(R"({"tips": {"b": "seven {"}, "state": {"1": 2}, "task": 30})");
    EXPECT_EQ(kept(), expected);
    EXPECT_EQ(player.call("UserAction.setClientData",
                          {{"type", "tips"}, {"key", "c"}, {"value", std::string(100000, 'x')}})["msg"],
              "msg_code_1");
    // This answer isn't looked at; that nothing was kept shows in the comparison at the end.
    player.call("UserAction.setClientData", {{"type", "tips"}, {"key", "d"}, {"value", std::string(90000, '[')}});
    // The value is well formed and short, so its 31 levels of nesting are the reason for the
    // refusal.
    const std::string deep = std::string(31, '[') + std::string(31, ']');
    EXPECT_EQ(player.call("UserAction.setClientData", {{"type", "tips"}, {"key", "e"}, {"value", deep}})["msg"],
              "msg_code_1");
    EXPECT_EQ(kept(), expected) << "a refused call leaves no trace";
}

}
