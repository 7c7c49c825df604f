/*
 * Checks the server's side of the mail through its requests, and below that the mailbox and the
 * shortening of previews as plain code without a server. Writer wraps the requests so that a test
 * gets either the verdict or the content. The list carries envelopes, with a preview and a read
 * state, while the words themselves come from reading a single talk or letter. Mail is told apart
 * by a type in the form of text: "0" for letters with things, "1" for talks between lords, "2" for
 * the guild and "5" for game masters.
 */
#include "mail/model/mail_mgr.h"
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// A player who speaks to the mail actions in short: says gives back the verdict in "msg", asks the
// content in "info". A test that uses asks does not see a refusal as such, so what may be refused
// goes through says.
struct Writer : TestPlayer {
    using TestPlayer::TestPlayer;

    std::string uid() { return info["lord"]["uid"]; }
    std::string says(const std::string& action, Params params) { return call("MailAction." + action, params)["msg"]; }
    Value asks(const std::string& action, Params params = {}) { return call("MailAction." + action, params)["info"]; }
    std::string write(const std::string& to, const std::string& words, const std::string& type = "1")
    {
        return says("writeMail", {{"fid", to}, {"content", words}, {"type", type}});
    }
    // A type that does not occur gives an empty object, so a test can count or search it without
    // asking first.
    Value list(const std::string& type) { return asks("getAllMail")["mail"].value(type, Value::object()); }
    void wait(int seconds) { call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }
};

TEST(Mail, WhatOneWritesStandsInTheTalkOfBoth)
{
    TestServer server;
    Writer anna(server, "lord60"), bert(server, "lord60");
    // Looks like markup and a placeholder on purpose: the words must reach the other as they were
    // typed.
    const std::string markup = "word_ok <color=red>{1}</color>";
    ASSERT_EQ(anna.write(bert.uid(), markup), "success");

    Value got = bert.list("1")[anna.uid()];
    EXPECT_EQ(got["preview"], markup);
    EXPECT_EQ(got["fn"], Envelope::unread);
    // One message gives two envelopes, unread for the reader and read for the writer.
    EXPECT_EQ(anna.list("1")[bert.uid()]["fn"], Envelope::read);
    EXPECT_FALSE(got.contains("con")) << "the envelope says no more than its outside";

    // The mark that turns the writing direction and the line break at the end are taken out, which
    // leaves "And you?".
    ASSERT_EQ(bert.write(anna.uid(), "And\u202e you?\n"), "success");
    const Value talk = anna.asks("readMail", {{"mail", bert.uid()}, {"type", "1"}})["con"];
    ASSERT_EQ(talk.size(), 2u);
    EXPECT_EQ(talk[0]["sender"], anna.uid());
    EXPECT_EQ(talk[1]["content"], "And you?");
    // Reading the talk just above is what marks it as read; bert's answer had come in since anna
    // wrote.
    EXPECT_EQ(anna.list("1")[bert.uid()]["fn"], Envelope::read);
}

TEST(Mail, LordsWhomNobodyPlaysAnswerInThePlayersLanguage)
{
    TestServer server;
    Writer lord(server, "correspondent");
    lord.account["lang"] = "de";
    // The player signed in when he was made, before the language was set, so he signs in again for
    // the server to learn it.
    lord.signIn();
    const std::string neighbour = lord.list("1").begin().key();
    ASSERT_EQ(lord.write(neighbour, "DANKE, Nachbar!"), "success");
    // The answer is not there at once; an hour is given for it to come.
    lord.wait(3600);
    const std::string answer = lord.asks("readMail", {{"mail", neighbour}, {"type", "1"}})["con"].back()["content"];
    // Which answer comes is left open, so any of three German beginnings will do.
    EXPECT_TRUE(answer.starts_with("Gern ") || answer.starts_with("Keine ") || answer.starts_with("Jederzeit"))
        << answer;
}

TEST(Mail, RefusesWhatCantBeWritten)
{
    TestServer server;
    Writer anna(server, "lord60"), bert(server, "lord60");
    EXPECT_EQ(anna.write(anna.uid(), "me"), "mail_nobody");
    EXPECT_EQ(anna.write("nobody_9", "you"), "mail_nobody");
    EXPECT_EQ(anna.write(anna.uid(), "all", "2"), "mail_no_guild");
    EXPECT_NE(anna.write("GM9", "help", "5"), "success");
    EXPECT_NE(anna.write(bert.uid(), " \n "), "success");
    // The limit itself is still allowed: one character more is refused, and exactly longestMessage
    // goes through in the next line.
    EXPECT_NE(anna.write(bert.uid(), std::string(longestMessage + 1, 'a')), "success");
    EXPECT_EQ(anna.write(bert.uid(), std::string(longestMessage, 'a')), "success");
    EXPECT_EQ(bert.list("1").size(), 1u);
}

TEST(Mail, ThingsComeOutOnceAndALetterGoesOnlyWithoutThem)
{
    TestServer server;
    Writer lord(server, "correspondent");
    // A letter is named by id and type, but throwing away takes a list of ids for each type, here
    // id "1" of type "0".
    const TestPlayer::Params letter{{"mail", "1"}, {"type", "0"}}, away{{"mail_json", R"({"0":["1"]})"}};
    EXPECT_EQ(lord.says("delMail", away), "mail_tips3");
    // Naming an item takes out just that one, so the letter still waits with the rest. The next
    // request names none and gets what is left, and a third finds nothing.
    const Value one = lord.asks("getMailReward", {{"mail", "1"}, {"type", "0"}, {"itemid", "D"}});
    EXPECT_EQ(one["reward"], Value({{"D", 150}}));
    EXPECT_EQ(one["reward_fn"], Envelope::waits);
    EXPECT_EQ(lord.asks("getMailReward", letter)["reward"], Value({{"MT1", 150}}));
    EXPECT_EQ(lord.says("getMailReward", letter), "mail_taken");
    EXPECT_EQ(lord.says("delMail", away), "success");
    EXPECT_EQ(lord.says("readMail", letter), "mail_gone");
    // The other letter of this account is untouched.
    EXPECT_EQ(lord.list("0").size(), 1u);
}

TEST(Mail, FriendsAndGameMastersAnswerOnce)
{
    TestServer server;
    Writer lord(server, "lord60"), other(server, "lord60");
    const Value friends = lord.call("FriendAction.run")["info"]["friends_game"];
    EXPECT_TRUE(friends.contains(other.uid()));
    EXPECT_FALSE(friends.contains(lord.uid()));
    EXPECT_GT(friends.size(), 5u);
    // Any friend but the other player will do; the loop keeps the last one it meets.
    std::string invented;
    for (const auto& [uid, any] : friends.items())
        if (uid != other.uid())
            invented = uid;

    lord.write(invented, "Hello!");
    lord.write(invented, "Are you there?");
    lord.write("GM2", "It rains too much.", "5");
    lord.wait(3600);
    const Value talk = lord.asks("readMail", {{"mail", invented}, {"type", "1"}})["con"];
    // Two messages and a single answer make three: the second message, sent before the answer
    // came, brings none of its own.
    ASSERT_EQ(talk.size(), 3u);
    EXPECT_EQ(talk[2]["sender"], invented);
    const Value asked = lord.asks("readMail", {{"mail", "GM2"}, {"type", "5"}})["con"];
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_EQ(asked[1]["sender"], gameMaster);

    EXPECT_EQ(lord.says("delMail", {{"mail_json", R"({"5":["GM2"]})"}}), "success");
    // Throwing away a talk with a game master empties it but keeps its place, so all four masters
    // can still be written to.
    EXPECT_EQ(lord.list("5").size(), 4u);
    EXPECT_EQ(lord.list("5")["GM2"]["preview"], "");
    EXPECT_EQ(lord.asks("readMail", {{"mail", "GM2"}, {"type", "5"}})["con"].size(), 0u);
}

TEST(Mailbox, AFullOneLetsGoOfTheOldestThatIsReadAndEmpty)
{
    Mailbox box;
    // Fills the box to its limit with read, empty letters named after their dates. Letter 1 stays
    // unread and letter 2 still holds something, so 3 is the oldest that may go.
    for (std::int64_t date = 1; box.count() < mostMail; ++date) {
        Envelope letter{.date = date, .fn = Envelope::read};
        if (date == 1)
            letter.fn = Envelope::unread;
        if (date == 2)
            letter.reward_fn = Envelope::waits;
        box.file(std::to_string(date), letter);
    }
    box.file("new", {.date = 1000});
    EXPECT_EQ(box.count(), mostMail);
    EXPECT_TRUE(box.mail.system.contains("1") && box.mail.system.contains("2") && box.mail.system.contains("new"));
    EXPECT_FALSE(box.mail.system.contains("3"));
    // Letter 4 would be the next to go. Filing under a name that is already there replaces the
    // envelope and must push nothing out.
    box.file("new", {.date = 1001, .fn = Envelope::read});
    EXPECT_TRUE(box.mail.system.contains("4")) << "a talk that goes on takes no further place";
}

TEST(Preview, IsCutBetweenCharacters)
{
    EXPECT_EQ(shortened(std::string(86, 'a'), 86), std::string(86, 'a'));
    // The limit counts what is kept of the text; the dots come on top, so the result is 89 long.
    EXPECT_EQ(shortened(std::string(100, 'a'), 86), std::string(86, 'a') + "...");
    std::string thai, cut;
    for (int i = 0; i < 100; ++i)
        thai += "ก";
    // This letter takes three bytes in UTF-8. Of the 86 allowed bytes, 28 letters fill 84, and the
    // two left over would cut the next one apart.
    for (int i = 0; i < 28; ++i)
        cut += "ก";
    EXPECT_EQ(shortened(thai, 86), cut + "...");
}

}

}
