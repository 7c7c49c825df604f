/*
 * Plays the mail window as a player does, by taps and typed words, while other test players write
 * to him on the same server. The tests then look at three things that must agree: the client's
 * mailbox, what is on the screen, and the red dot of each kind of mail. News from the server
 * reaches the client only as time runs, so a wait follows each letter from outside. Where the
 * order of arrival matters, UnsteadyLine holds answers back.
 */
#include "lord/model/lord_mgr.h"
#include "mail/model/mail_mgr.h"
#include "server/engine/server.h"
#include "serverlib/test_server.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "ui/lists/list.h"
#include "ui/widgets/text_input.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

bool isLit(Visit& visit, MSG_TYPE type)
{
    return visit.game().redDots.state(RedDot::MAIL, fmt::format("mail_msg_{}", int(type))).get();
}

TEST(MailPlay, LettersAreReadEmptiedAndThrownAway)
{
    Visit visit("correspondent");
    const auto& box = visit.get<MailMgr>().box;
    // Counted before a letter is emptied, as the sum at the end is compared with it.
    const std::int64_t diamonds = visit.game().books.count("D");
    EXPECT_TRUE(isLit(visit, MSG_TYPE::SYSTEM));
    visit.tap("reduceMore");
    visit.tap("mail");
    visit.tap("letters/shelf5");
    visit.tap("letters/1");
    // The letter still holds things, so this tap brings up a message; confirming that leaves the
    // letter where it is, and it can be emptied next.
    visit.tap("delete");
    EXPECT_TRUE(visit.findText("mail_tips3"));
    visit.tap("btn_msgbox_confirm");
    visit.tap("take", 1.5);
    visit.tapAt({20, 300}, 2);
    EXPECT_EQ(visit.get<MailMgr>().shown->mail, "2") << "the next one with things in it opens by itself";
    visit.tap("letters/1");
    // A letter arriving now must not make the window jump on to letter 2, which still has things
    // in it.
    TestPlayer other(visit.server(), "lord60");
    other.call("MailAction.writeMail", {{"fid", visit.game().user.uid()}, {"content", "Hello!"}, {"type", "1"}});
    visit.wait();
    EXPECT_EQ(visit.get<MailMgr>().shown->mail, "1") << "an empty one stays open, whatever else comes";
    visit.tap("letters/2");
    visit.tap("take", 1.5);
    visit.tapAt({20, 300}, 2);
    // 150 come from letter 1 and 30 from letter 2.
    EXPECT_EQ(visit.game().books.count("D"), diamonds + 150 + 30);
    EXPECT_FALSE(isLit(visit, MSG_TYPE::SYSTEM));

    // Letter 2 is the open one. When it goes, letter 1 takes its place on the screen, and when
    // that goes too nothing is shown and the id is empty.
    visit.tap("delete");
    visit.tap("btn_msgbox_confirm");
    EXPECT_EQ(visit.get<MailMgr>().shown->mail, "1");
    visit.tap("delete");
    visit.tap("btn_msgbox_confirm");
    EXPECT_TRUE(box.mail.system.empty());
    EXPECT_EQ(visit.get<MailMgr>().shown->mail, "");
}

// His uid and his world are told apart, as other servers do.
TEST(MailPlay, AnAnswerToAnotherWorldGoesIntoItsTalk)
{
    // Made with options, the visit signs nobody in yet. The account and the handler can thus be
    // set up before enter.
    Visit visit{Visit::Options{}};
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("traveller's friend", [](server::Call& call) {
            call.begin("lord60");
            call.mine<Mailbox>().file("77", {.type = MSG_TYPE::MAIL, .preview = "Hello", .fname = "Ysolde"}).w = 3;
        });
        actions.on(action::writeMail, [](server::Call& call, const WriteMail& said) {
            // The client must join uid 77 and world 3 into the address "77_3", or the request
            // fails here.
            call.require(said.fid == "77_3");
            MailSent talk;
            // Filed under the bare uid again, as the talk already is; the answer then carries the
            // envelope the server now holds.
            static_cast<Envelope&>(talk) = call.mine<Mailbox>().file(
                "77", {.type = MSG_TYPE::MAIL, .date = call.now(), .fn = Envelope::read, .preview = said.content});
            return talk;
        });
    });
    visit.enter("traveller's friend");
    const auto& talks = visit.get<MailMgr>().box.mail.talks;
    visit.get<MailMgr>().writeMail({.content = "And to you", .fid = addressOf("77", talks.get("77"))});
    visit.wait();
    // A client that filed its answer under "77_3" would have two talks here, and the old one would
    // still say "Hello".
    EXPECT_EQ(talks.size(), 1u);
    EXPECT_EQ(talks.get("77").preview, "And to you");
}

TEST(MailPlay, OwnWordsLeaveUnreadWhatHasNotBeenRead)
{
    Visit visit("lord60");
    TestPlayer friendly(visit.server(), "lord60"), other(visit.server(), "lord60");
    const auto writeTo = [&](const TestPlayer& reader) {
        visit.get<MailMgr>().writeMail({.content = "Thank you!", .fid = reader.info["lord"]["uid"]});
        visit.wait();
    };
    // His own words to someone who has not written count as read, so no dot lights up.
    writeTo(other);
    EXPECT_FALSE(isLit(visit, MSG_TYPE::MAIL));
    friendly.call("MailAction.writeMail", {{"fid", visit.game().user.uid()}, {"content", "Help!"}, {"type", "1"}});
    visit.wait();
    // The answer goes into the same talk as the unread "Help!". Its envelope must not be marked
    // read just because the last words are his own.
    writeTo(friendly);
    EXPECT_TRUE(isLit(visit, MSG_TYPE::MAIL));
    visit.checkBooks();
}

TEST(MailPlay, AFriendIsFoundWrittenToAndHeard)
{
    Visit visit("lord60");
    TestPlayer other(visit.server(), "lord60");
    const std::string uid = other.info["lord"]["uid"], me = visit.get<UserLordMgr>().lord.uid;
    // Waits after sending, so that the client has had time to hear of the letter before the next
    // step.
    const auto say = [&](const std::string& words) {
        other.call("MailAction.writeMail", {{"fid", me}, {"content", words}, {"type", "1"}});
        visit.wait();
    };
    visit.tap("reduceMore");
    visit.tap("mail");
    visit.tap("letters/shelf2");
    const std::string name = other.info["lord"]["name"];
    visit.part<QETextInput>("search").typed(name);
    visit.wait();
    visit.tapText(name);
    visit.part<QETextInput>("words_input").setText("Shall we?");
    visit.tap("send");
    EXPECT_EQ(visit.part<QETextInput>("words_input").getText(), "");
    EXPECT_EQ(visit.part<QEScrollList>("said").getCounts(), 1u);

    say("Gladly!");
    EXPECT_EQ(visit.part<QEScrollList>("said").getCounts(), 2u);
    EXPECT_FALSE(isLit(visit, MSG_TYPE::MAIL)) << "he is looking at it";
    // Every answer now takes two seconds, and the second letter comes while the client is still
    // fetching the first. Both must end up in the list: two before and two new make four.
    UnsteadyLine::of(visit.device()).mishap = [](auto&) { return UnsteadyLine::Mishap{.late = 2}; };
    say("Now?");
    say("Or tomorrow?");
    visit.wait(5);
    EXPECT_EQ(visit.part<QEScrollList>("said").getCounts(), 4u) << "the second came while he was told of the first";
    // The line is steady again before the next part, whose waits are too short for late answers.
    UnsteadyLine::of(visit.device()).mishap = {};
    visit.back();
    visit.wait();
    // The talk has been left, so the same kind of letter that stayed dark above must light the dot
    // now.
    say("Where are you?");
    EXPECT_TRUE(isLit(visit, MSG_TYPE::MAIL));
    visit.checkBooks();

    visit.tap("letters/shelf0");
    visit.tap("letters/" + uid);
    visit.wait();
    // Here the answer about "There you are." is three seconds under way while he leaves the talk
    // and "And off again?" comes in. When it arrives it must not put out the dot for the newer
    // letter.
    UnsteadyLine::of(visit.device()).mishap = [](auto&) { return UnsteadyLine::Mishap{.late = 3}; };
    say("There you are.");
    visit.back();
    say("And off again?");
    visit.wait(5);
    EXPECT_TRUE(isLit(visit, MSG_TYPE::MAIL)) << "the late answer knows only of the one before";
    UnsteadyLine::of(visit.device()).mishap = {};
    visit.checkBooks();
}

}

}
