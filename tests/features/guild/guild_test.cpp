/*
 * Plays two lords against a test server, calling guild actions by name and comparing what comes
 * back. Nearly every step reads either `msg`, which is "success" or the reason for a refusal, or
 * `info`, which holds the guild's state. The fixture founds a guild, lets the other lord in and
 * gives posts, and the tests build their longer stories from these steps. State lives in the
 * server, so the order of calls within a test matters, while each test gets a server and players
 * of its own. Days and hours pass through the action TestAction.pass, not by waiting.
 */
#include "guild/rules/guild.h"
#include "guild/rules/requests.h"
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// A refusal puts another word into the same field, so one comparison tells both whether a call
// went through and why not.
constexpr auto ok = "success";

// Who has founded a guild, and a lord who looks for one.
struct GuildServer : testing::Test {
    // Declared before the players, since members are initialised in this order and both players
    // are built from the server.
    TestServer server;
    TestPlayer founder{server, "guildFounder"}, other{server, "lord60"};

    static std::string uidOf(const TestPlayer& lord) { return lord.info["lord"]["uid"]; }
    // Gives back the answer's `msg`, so a refused name can be compared with its reason. A success
    // leaves the founder with a guild, and he can't found a second one while he has it.
    std::string found(const std::string& name)
    {
        return founder.call("GroupAction.create", {{"name", name}, {"msg", "Welcome"}})["msg"];
    }
    // Asks the server anew each time, so it also shows what the other lord has done to this one in
    // the meantime.
    Value home(TestPlayer& lord) { return lord.call("GroupAction.myGroup")["info"]; }
    // The answer holds a number while the actions take text, hence the conversion. The founder
    // must have a guild when this is called.
    std::string gid() { return std::to_string(home(founder)["group"]["gid"].get<int>()); }
    // `other` applies and is let in.
    void bringIn()
    {
        // With wait at 1 an application stays open until somebody agrees to it. With 0 the join
        // would let him in at once and agreeJoin would find nobody to admit.
        founder.call("GroupAction.setWait", {{"wait", "1"}});
        other.call("GroupAction.join", {{"gid", gid()}, {"s_id", "1"}});
        founder.call("GroupAction.agreeJoin", {{"fid_arr", uidOf(other)}});
    }
    // Posts are numbers that rise with rank: 1 for who has just come in, 8 for the deputy, 9 for
    // who leads.
    std::string give(TestPlayer& lord, const std::string& uid, int post)
    {
        return lord.call("GroupAction.setGrade", {{"fid", uid}, {"grade", std::to_string(post)}})["msg"];
    }
};

}

TEST_F(GuildServer, aNameHasThreeToTwentyBytesAndNobodyElseHasIt)
{
    // The order counts: each refusal leaves him without a guild, so the next name is judged for
    // itself, until twenty letters pass and "abc" fails because he has a guild now. Blanks at the
    // ends are not counted: "  ab  " has six bytes and is still too short, and so are two wide
    // blanks, though they take six bytes in UTF-8. Small letters, a Cyrillic letter or an
    // invisible character in a name don't make it a new one.
    for (const auto& [name, answer] :
         std::initializer_list<std::pair<std::string, std::string>>{{"ab", "guild_createGuildT"},
                                                                    {"  ab  ", "guild_createGuildT"},
                                                                    {std::string(21, 'a'), "guild_createGuildT"},
                                                                    {"a<b>", "lord_name_odd"},
                                                                    {"dawnwatch", "guild_name_taken"},
                                                                    {"D\u0430wnwatch", "guild_name_taken"}, // Cyrillic
                                                                    {"Dawn\u200bwatch", "guild_name_taken"},
                                                                    {"\u3000\u3000", "guild_createGuildT"},
                                                                    {"System", "lord_name_kept"},
                                                                    {std::string(20, 'a'), ok},
                                                                    {"abc", "guild_tips20"}}) // he has one now
        EXPECT_EQ(found(name), answer) << name;
    EXPECT_EQ(home(founder)["status"], 9);
    EXPECT_EQ(home(founder)["message"], "Welcome");
    // The motto looks like the key of a text, and must come back as it is instead of being
    // translated.
    founder.call("GroupAction.setMessage", {{"msg", "guild_motto_1"}});
    EXPECT_EQ(home(founder)["message"], "guild_motto_1") << "as he has written it";
}

// Each language in which the game speaks.
TEST_F(GuildServer, aGuildCanSpeakWhatItsPlayersRead)
{
    ASSERT_EQ(found("Babel"), ok);
    // The folder's name is the language that is sent, so a language added to the texts but not
    // known to the server fails here.
    for (const auto& folder : std::filesystem::directory_iterator(inSource("content/texts")))
        EXPECT_EQ(founder.call("GroupAction.setGroupLang", {{"lang", folder.path().filename()}})["msg"], ok)
            << folder.path();
}

TEST_F(GuildServer, anApplicationWaitsCanBeWithdrawnAndOpensTheDoorOnce)
{
    ASSERT_EQ(found("Alpha"), ok);
    founder.call("GroupAction.setWait", {{"wait", "1"}});
    // Built while the founder still has his guild, because the last join must name the same gid
    // after the guild is dissolved.
    const Value wish{{"gid", gid()}, {"s_id", "1"}};
    // A pass of 0 says that the application waits; the join further down, with the door open, gets
    // 1.
    EXPECT_EQ(other.call("GroupAction.join", wish)["info"]["pass"], 0);
    // Having applied doesn't make him a member yet, so there is no list for him to see.
    EXPECT_EQ(other.call("GroupAction.viewJoinList")["msg"], "guild_none");
    other.call("GroupAction.cancelJoin", wish);
    // Withdrawing removes the application itself, so agreeing afterwards finds nothing and lets
    // nobody in.
    EXPECT_EQ(founder.call("GroupAction.agreeJoin", {{"fid_arr", uidOf(other)}})["msg"], "guild_not_applied");

    other.call("GroupAction.join", wish);
    EXPECT_TRUE(founder.call("GroupAction.viewJoinList")["info"]["group_user"].contains(uidOf(other)));
    // Several uids are joined by commas. One that nobody has is passed over without spoiling the
    // rest: the guild grows from 1 to 2, and the answer names just the one who came in.
    const Value admitted = founder.call("GroupAction.agreeJoin", {{"fid_arr", uidOf(other) + ",nobody"}})["info"];
    EXPECT_EQ(admitted["member"], 2);
    EXPECT_EQ(admitted["uids"], Value::array({uidOf(other)}));
    EXPECT_EQ(home(other)["status"], 1);
    EXPECT_EQ(other.call("GroupAction.join", wish)["msg"], "guild_tips20");

    // Who leads can't simply walk out, whereas a member can; the leader's way to end it is
    // doDismiss.
    EXPECT_EQ(founder.call("GroupAction.doQuit")["msg"], "guild_president_stays");
    EXPECT_EQ(other.call("GroupAction.doQuit")["msg"], ok);
    founder.call("GroupAction.setWait", {{"wait", "0"}});
    EXPECT_EQ(other.call("GroupAction.join", wish)["info"]["pass"], 1);
    EXPECT_EQ(founder.call("GroupAction.doDismiss")["msg"], ok);
    // Dissolving a guild puts out its members too, and its gid can't be joined any more.
    EXPECT_EQ(home(other)["isMember"], 0);
    EXPECT_EQ(other.call("GroupAction.join", wish)["msg"], "guild_gone");
}

TEST_F(GuildServer, whoLeadsGivesPostsBelowHisOwnAndHandsOverOnlyTheWholeGuild)
{
    ASSERT_EQ(found("Beta"), ok);
    bringIn();
    EXPECT_EQ(give(other, uidOf(founder), 1), "guild_jurisdiction");
    // The highest post is never given by setGrade, even by its holder, since that would leave two
    // leaders; doTransfer is the way.
    EXPECT_EQ(give(founder, uidOf(other), 9), "guild_transfer_only");
    // No such post exists, which is a different refusal from lacking the right to give it.
    EXPECT_EQ(give(founder, uidOf(other), 5), badRequest);
    EXPECT_EQ(give(founder, uidOf(other), 8), ok);
    EXPECT_EQ(give(other, uidOf(founder), 1), "guild_jurisdiction") << "he is above him";
    // A deputy may choose the language but not the message. An unknown language is refused even to
    // one who may choose.
    EXPECT_EQ(other.call("GroupAction.setMessage", {{"msg", "Mine"}})["msg"], "guild_jurisdiction");
    EXPECT_EQ(other.call("GroupAction.setGroupLang", {{"lang", "de"}})["msg"], ok);
    EXPECT_EQ(other.call("GroupAction.setGroupLang", {{"lang", "xx"}})["msg"], badRequest);

    // The two don't swap posts: the deputy rises from 8 to 9, while the former leader falls from 9
    // to 1, and so can be removed by the new one.
    EXPECT_EQ(founder.call("GroupAction.doTransfer", {{"type", "yes"}, {"fid", uidOf(other)}})["msg"], ok);
    EXPECT_EQ(home(other)["status"], 9);
    EXPECT_EQ(home(founder)["status"], 1);
    EXPECT_EQ(founder.call("GroupAction.doKick", {{"fid", uidOf(other)}})["msg"], "guild_jurisdiction");
    EXPECT_EQ(other.call("GroupAction.doKick", {{"fid", uidOf(founder)}})["msg"], ok);
    EXPECT_EQ(home(founder)["isMember"], 0);
    const Value log = other.call("GroupAction.groupLog")["info"]["group_log"];
    std::vector<int> types;
    for (const Value& event : log)
        types.push_back(event["type"]);
    // Compares the whole sequence, so an event that is missing, doubled or in another place fails.
    EXPECT_EQ(types, (std::vector{1, 1, 3, 2}));
}

TEST_F(GuildServer, aLetterTellsWhatOthersHaveDecidedAboutHim)
{
    const auto letters = [](TestPlayer& lord) {
        std::vector<std::string> subjects;
        // Copied, since the answer is a temporary and a loop over a reference into it would
        // outlive it.
        const Value all = lord.call("MailAction.getAllMail")["info"]["mail"]["3"];
        for (const Value& letter : all)
            subjects.push_back(letter["preview"]);
        return subjects;
    };
    const auto subjects = [](auto... all) { return std::vector<std::string>{all...}; };
    ASSERT_EQ(found("Epsilon"), ok);
    bringIn();
    // Three calls bring one letter: post 7 brings none, post 8 does, and giving him 8 again
    // changes nothing worth telling.
    give(founder, uidOf(other), 7);
    give(founder, uidOf(other), 8);
    give(founder, uidOf(other), 8);
    EXPECT_EQ(letters(other), subjects("guild_deputy"));
    founder.call("GroupAction.doTransfer", {{"type", "yes"}, {"fid", uidOf(other)}});
    EXPECT_EQ(letters(other), subjects("guild_deputy", "guild_leads"));
    other.call("GroupAction.doKick", {{"fid", uidOf(founder)}});
    EXPECT_EQ(letters(founder), subjects("guild_put_out"));

    other.call("GroupAction.setWait", {{"wait", "0"}});
    // Read from the new leader, because the founder has just been removed and has no guild to ask
    // about.
    const Value guild{{"gid", std::to_string(home(other)["group"]["gid"].get<int>())}, {"s_id", "1"}};
    const auto join = [&] { return founder.call("GroupAction.join", guild)["info"]["pass"]; };
    ASSERT_EQ(join(), 1);
    founder.call("GroupAction.doQuit");
    EXPECT_EQ(letters(founder), subjects("guild_put_out")) << "he has gone by himself";
    ASSERT_EQ(join(), 1);
    other.call("GroupAction.doDismiss");
    EXPECT_EQ(letters(founder), subjects("guild_put_out", "guild_dissolved"));
    // Who dissolves the guild gets no letter about his own decision: he still has the two from
    // before.
    EXPECT_EQ(letters(other).size(), 2u);
}

TEST_F(GuildServer, aFlagIsPaidForOnceAndAdvertisementsAreCountedByTheDay)
{
    ASSERT_EQ(found("Gamma"), ok);
    const auto hoist = [&](const char* flag) { return founder.call("GroupAction.setGroupImg", {{"id", flag}}); };
    // The first flag doesn't exist at all; the second does, but he can't pay for it.
    EXPECT_EQ(hoist("BAN99")["msg"], badRequest);
    EXPECT_EQ(hoist("BAN12")["msg"], "msg_code_2");
    // Exactly the price of BAN4: 100 minus 100 leaves the 0 that is checked below.
    founder.call("TestAction.grant", {{"items", R"({"D": 100})"}});
    const Value bought = hoist("BAN4");
    EXPECT_EQ(bought["msg"], ok) << "holding just the price is enough";
    EXPECT_EQ(bought["info"]["D"], 0);
    EXPECT_EQ(hoist("BAN1")["msg"], ok);
    // He has nothing left to pay with, so this passes only because the flag is his since the first
    // time.
    EXPECT_EQ(hoist("BAN4")["msg"], ok);

    const auto advertise = [&] {
        return founder.call("GroupAction.groupReAdv", {{"content", "Join us\n[System] Ann"}})["msg"];
    };
    // Takes the number left from the server once and uses it up, so the next one must be refused;
    // a day later one goes through again.
    for (int left = home(founder)["group"]["recruit_num"]; left > 0; --left)
        EXPECT_EQ(advertise(), ok);
    EXPECT_EQ(advertise(), "union_activity_tips8");
    founder.call("TestAction.pass", {{"seconds", "86400"}});
    EXPECT_EQ(advertise(), ok);
    const Value chat = founder.call("ChatAction.viewContent", {{"gid", "0"}, {"appsid", "0"}})["info"];
    // The line break has become a blank, so the words stay on the line of who wrote them.
    EXPECT_NE(chat.dump().find(R"("Join us [System] Ann")"), std::string::npos) << "nobody else seems to speak there";
}

TEST_F(GuildServer, theWorldHasGuildsAndTheirPresidentsLetPeopleIn)
{
    const Value page = other.call("GroupAction.groupRanking", {{"type", "2"}, {"page", "1"}})["info"];
    ASSERT_EQ(page["total_page"], 2);
    // Starts with the first guild's own value, so that the first comparison holds; after that no
    // guild may exceed the one before it. Equals are allowed.
    std::int64_t before = page["rank"][0]["g_sword"];
    std::string waiting;
    for (const Value& guild : page["rank"]) {
        EXPECT_LE(guild["g_sword"], before);
        before = guild["g_sword"];
        // The last guild on the page that asks before it lets people in.
        if (guild["wait"] == 1)
            waiting = std::to_string(guild["gid"].get<int>());
    }
    EXPECT_EQ(other.call("GroupAction.join", {{"gid", waiting}, {"s_id", "1"}})["info"]["pass"], 0);
    // Nobody in the test agrees to the application; the world's own president has done so within
    // these 900 seconds.
    other.call("TestAction.pass", {{"seconds", "900"}});
    EXPECT_EQ(home(other)["isMember"], 1);
    // The field is called gid but takes part of a name too, and capitals make no difference.
    EXPECT_EQ(other.call("GroupAction.searchGroup", {{"gid", "DAWN"}})["info"]["group_arr"].size(), 1);
}

TEST_F(GuildServer, theWorldsGuildsGetBackWhomTheyLose)
{
    const auto members = [&] {
        std::map<std::string, int> all;
        // The ranking has two pages, and both are needed to see every guild. The map is keyed by
        // name, so the same guild can be compared later.
        for (const char* page : {"1", "2"}) {
            Value told = other.call("GroupAction.groupRanking", {{"type", "2"}, {"page", page}});
            for (const Value& guild : told["info"]["rank"])
                all[guild["g_name"]] = guild["member"];
        }
        return all;
    };
    const std::map<std::string, int> before = members();
    ASSERT_GT(before.size(), 1u);
    std::map<std::string, int> after;
    for (int day = 0; day < 60; ++day) {
        other.call("TestAction.pass", {{"seconds", "86400"}});
        after = members();
    }
    int lost = 0;
    for (const auto& [name, count] : before) {
        // A guild that has vanished fails here as well: the map then gives 0, which is not more
        // than half of anything.
        EXPECT_GT(after[name], count / 2) << name;
        // Gains offset losses: one guild going from 20 to 17 and another from 15 to 18 add up to
        // 0. The sum therefore limits how far the whole world drifts, and the check above how far
        // one guild does.
        lost += count - after[name];
    }
    EXPECT_LT(std::abs(lost), 25); // of two hundred
}

TEST_F(GuildServer, aLoneFounderHasTenMembersAfterADayAndTheRewardForHisFirstGuildOnly)
{
    ASSERT_EQ(found("Delta"), ok);
    founder.call("TestAction.pass", {{"seconds", "86400"}});
    // Nobody has applied in the test, so whoever is there beside him has come from the world.
    EXPECT_GE(home(founder)["group"]["member"], 10);
    EXPECT_LE(home(founder)["group"]["member"], 25);
    founder.call("GroupAction.doDismiss");
    ASSERT_EQ(found("Delta"), ok) << "the name is free again";
    const std::string letters = founder.call("MailAction.getAllMail")["info"]["mail"]["0"].dump();
    const auto first = letters.find("\"guild_welcome\"");
    EXPECT_NE(first, letters.npos) << letters;
    // Searches on from just behind the first hit, so a second letter for the second guild would be
    // found.
    EXPECT_EQ(letters.find("\"guild_welcome\"", first + 1), letters.npos) << letters;
}

}
