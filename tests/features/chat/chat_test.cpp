/*
 * Checks how the game keeps, shows and sends chat messages. The ChatMessages tests call
 * addMessages on a plain list; the Chat tests run a game against a server and look at the stored
 * messages, the red dots and the marquee. Words go out through ChatMgr and come back over the
 * chat's line, or over ordinary requests once that line is given up. Notices are mostly handed to
 * announce directly, without a server. Since messages arrive later than they are sent, the tests
 * wait before they look.
 */
#include "chat/model/chat_mgr.h"
#include "guild/model/guild_mgr.h"
#include "server/engine/server.h"
#include "server/features/chat/notices.h"
#include "tour/companion.h"
#include "ui/lists/list.h"
#include "ui/widgets/text_input.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace vq
{

namespace
{

using testing::ElementsAre;

// Sets just the three fields by which addMessages tells messages apart; the others keep their
// defaults.
ChatRecord at(std::int64_t time, SYSTEM_MSG_TYPE type = SYSTEM_MSG_TYPE::WORDS, const std::string& uid = "1")
{
    return {.type = int(type), .mtime = time, .uid_w = uid};
}

std::vector<std::int64_t> timesOf(const std::vector<ChatRecord>& all)
{
    std::vector<std::int64_t> times;
    for (const ChatRecord& each : all)
        times.push_back(each.mtime);
    return times;
}

std::vector<std::string> wordsOf(Game& game, CHAT_CHANNEL_TYPE channel = CHAT_CHANNEL_TYPE::WORLD)
{
    std::vector<std::string> words;
    for (const ChatRecord& each : game.get<ChatMgr>().at(channel).messages.get())
        words.push_back(each.content);
    return words;
}

void say(Game& game, const std::string& words)
{
    game.get<ChatMgr>().send(CHAT_CHANNEL_TYPE::WORLD, words, game, [] {});
}

}

TEST(ChatMessages, differInTimeKindOrSender)
{
    using enum SYSTEM_MSG_TYPE;
    std::vector<ChatRecord> all;
    // Five go in and four stay: the last is the same as the third in time, kind and sender. The
    // result counts what was added, not what was given.
    EXPECT_EQ(addMessages(all, {at(100), at(200, GUILD_WORDS), at(200), at(200, WORDS, "2"), at(200)}), 4u);
    EXPECT_THAT(timesOf(all), ElementsAre(100, 200, 200, 200));
    EXPECT_EQ(addMessages(all, {at(100), at(200)}), 0u) << "known already";
    // A message that comes late is put in its place by time, between 100 and 200, and not at the
    // end.
    addMessages(all, {at(150)});
    EXPECT_THAT(timesOf(all), ElementsAre(100, 150, 200, 200, 200));
}

TEST(ChatMessages, theNewestStayHoweverLateTheOthersCome)
{
    std::vector<ChatRecord> all;
    // Fills the list to its limit with times from 1000 on. Then 5 is older than all that is there
    // and is dropped, while 2000 is added and pushes 1000 out, so the count is 1 and the front is
    // 1001. This needs a limit of at most 1000, or 2000 would be in the list already.
    for (int i = 0; i < int(CHAT_MAX_STORE_MSG); ++i)
        addMessages(all, {at(1000 + i)});
    EXPECT_EQ(addMessages(all, {at(5), at(2000)}), 1u);
    EXPECT_EQ(all.size(), CHAT_MAX_STORE_MSG);
    EXPECT_EQ(all.front().mtime, 1001);
    EXPECT_EQ(all.back().mtime, 2000);
}

TEST(Chat, twoLordsTalkAndFollowALink)
{
    Visit visit("lord60");
    Companion other(visit, "guildLeader");
    visit.tap("chat");
    visit.part<QETextInput>("words").setText("Who has <b>seen</b> {1}?");
    visit.tap("send");
    // Makes a condition that waitFor can ask again and again. It wants the words exactly once, so
    // a message that is stored twice fails as well as one that is missing. The markup and the {1}
    // must arrive as they were typed.
    const auto heard = [](Game& game, const std::string& words) {
        return [&game, words] { return std::ranges::count(wordsOf(game), words) == 1; };
    };
    visit.waitFor("the words to arrive", heard(other.game, "Who has <b>seen</b> {1}?"));
    EXPECT_TRUE(heard(visit.game(), "Who has <b>seen</b> {1}?")());
    EXPECT_EQ(visit.part<QETextInput>("words").getText(), "");
    EXPECT_FALSE(visit.part<QEButton>("send").getIsEnabled()) << "one thing at a time";
    visit.wait(3);
    // The text box is still empty here, so it is the time since the last message that held the
    // button back.
    EXPECT_TRUE(visit.part<QEButton>("send").getIsEnabled());

    // An advertisement leads into the guild of whoever wrote it.
    other.game.network.sendMsgToServer(other.game, "GroupAction.groupReAdv", {{"content", "Soup for all!"}},
                                       [](const ServerReply& reply) { EXPECT_TRUE(reply.success()); });
    visit.waitFor("the advertisement", heard(visit.game(), "Soup for all!"));
    visit.wait();
    visit.tapText("word_join");
    EXPECT_TRUE(visit.findText("guild_tips19")) << "he has applied there";
}

TEST(Chat, onlyWhatWasLookedAtIsRead)
{
    Visit visit("guildLeader");
    const auto calls = [&](CHAT_CHANNEL_TYPE channel) {
        return visit.game().redDots.state(RedDot::CHAT_MSG, fmt::format("channel_{}", int(channel))).get();
    };
    visit.tap("chat");
    // The window stands on the world channel while the news comes in, so that counts as read at
    // once. The guild's dot lights up and goes out when its tab is opened.
    for (const CHAT_CHANNEL_TYPE channel : chatChannels)
        visit.get<ChatMgr>().announce({.chat_type = channel, .type = int(SYSTEM_MSG_TYPE::GUILD_BOSS_ESCAPE)});
    visit.wait();
    EXPECT_FALSE(calls(CHAT_CHANNEL_TYPE::WORLD));
    visit.tap("frame_close");
    EXPECT_TRUE(calls(CHAT_CHANNEL_TYPE::GUILD));
    visit.tap("chat");
    visit.tapTab("word_guild");
    EXPECT_FALSE(calls(CHAT_CHANNEL_TYPE::GUILD));
}

TEST(Chat, newsWaitsUntilNoWindowIsOpen)
{
    Visit visit("lord60");
    const auto announce = [&] {
        visit.get<ChatMgr>().announce(
            {.type = int(SYSTEM_MSG_TYPE::START_KING_GIFT), .priority = 2, .told = {{"minutes", 10}}});
        visit.wait();
    };
    visit.tap("btn_bag");
    announce();
    EXPECT_FALSE(visit.find("marquee/bar"));
    visit.tap("frame_close");
    EXPECT_TRUE(visit.find("marquee/bar"));
    visit.tap("btn_bag");
    EXPECT_FALSE(visit.find("marquee/bar")) << "not even while it runs";
    visit.tap("frame_close");
    EXPECT_TRUE(visit.find("marquee/bar"));
    visit.wait(30);
    EXPECT_FALSE(visit.find("marquee/bar"));

    visit.tap("btn_bag");
    announce();
    // The notice grows 310 seconds old behind the open bag, which is too old to be shown when the
    // bag is closed.
    visit.pass(310);
    visit.tap("frame_close");
    EXPECT_FALSE(visit.find("marquee/bar")) << "that is no news any more";
}

// Whatever a server announces: the call to a guild war is shown to every member of a guild and to nobody else, and all
// other news to everybody.
TEST(Chat, nobodyIsCalledToWhatIsClosedToHim)
{
    // Tells whether the marquee showed the notice. The wait at the end lets it run out, or the
    // next call would see the bar of the one before.
    const auto announce = [](Visit& visit, SYSTEM_MSG_TYPE type) {
        visit.get<ChatMgr>().announce({.type = int(type), .priority = 2});
        visit.wait();
        const bool runs = visit.find("marquee/bar") != nullptr;
        visit.wait(30); // until it is over
        return runs;
    };
    Visit young;
    EXPECT_FALSE(announce(young, SYSTEM_MSG_TYPE::GUILD_WAR_ATV));
    EXPECT_TRUE(announce(young, SYSTEM_MSG_TYPE::ARENA_BILL_NEAR));
    EXPECT_TRUE(announce(young, SYSTEM_MSG_TYPE::WORLD_BOSS_ACTIVITY));

    // Entered by hand further down, since the server must know youngMember before he can enter. He
    // is in a guild but has level 12, so the call reaches him for his guild and not for a high
    // level.
    Visit visit{Visit::Options{}};
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("youngMember", [](server::Call& call) {
            call.begin("guildLeader");
            call.mine<Lord>().lv = 12;
        });
    });
    visit.enter("youngMember");
    EXPECT_TRUE(announce(visit, SYSTEM_MSG_TYPE::GUILD_WAR_ATV));
    visit.tap("btn_bag");
    // The notice comes while the bag hides it, and he leaves his guild before closing the bag. It
    // must not appear then, so his guild has to be looked at when it is shown, not just when it
    // arrives.
    announce(visit, SYSTEM_MSG_TYPE::GUILD_WAR_ATV);
    visit.get<GuildMgr>().doDisMiss();
    visit.wait();
    visit.tap("frame_close");
    EXPECT_FALSE(visit.find("marquee/bar")) << "without a guild it is no war of his";
    EXPECT_FALSE(announce(visit, SYSTEM_MSG_TYPE::GUILD_WAR_ATV));
}

TEST(Chat, goesOnWithoutItsLine)
{
    Visit visit(Visit::Options{});
    visit.server().extend([](server::Actions& actions) {
        // The port is replaced in the answer to entering, so the game tries its chat line where it
        // gets no chat, and has to give it up.
        actions.onEnter([](server::Call& call) { call.answer({{"chat_port", 1}}); });
    });
    visit.enter("guildLeader");
    ChatMgr& chat = visit.get<ChatMgr>();
    const auto saysSo = [&] {
        const auto& all = chat.at(CHAT_CHANNEL_TYPE::GUILD).messages.get();
        return !all.empty() && all.back().kind() == SYSTEM_MSG_TYPE::NET_ERROR;
    };
    visit.waitFor("the chat to give its line up", saysSo, 90);
    EXPECT_EQ(visit.views().top(), nullptr) << "nobody has to confirm that";
    say(visit.game(), "Can you hear me?");
    visit.wait(1);
    EXPECT_THAT(wordsOf(visit.game()), testing::Contains("Can you hear me?"));

    // No answer has to say again where the words went.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        UnsteadyLine::Mishap mishap;
        // The answer comes back without its channel. The game must remember where it sent the
        // words: they belong in the guild's list and must not slip into the world's.
        if (request.url.ends_with(action::sayInChat.name))
            mishap.retold = [](const std::string& answer) {
                Value told = Value::parse(answer);
                told["info"].erase("chat_type");
                return told.dump();
            };
        return mishap;
    };
    // Without this pause the second message would come too soon after the first.
    visit.wait(CHAT_SEND_LIMIT_SECOND);
    chat.send(CHAT_CHANNEL_TYPE::GUILD, "Only among us", visit.game(), [] {});
    visit.wait(1);
    EXPECT_THAT(wordsOf(visit.game()), testing::Not(testing::Contains("Only among us")));
    EXPECT_THAT(wordsOf(visit.game(), CHAT_CHANNEL_TYPE::GUILD), testing::Contains("Only among us"));

    visit.ask("TestAction.fail", {{"how", "500"}, {"times", 3}});
    visit.wait(40);
    EXPECT_FALSE(visit.game().over());
    EXPECT_EQ(visit.views().top(), nullptr) << "a question that gets lost is asked again, without a word";
}

TEST(Chat, remembersWhetherToTranslate)
{
    Visit visit("lord60");
    visit.tap("chat");
    visit.tap("translate");
    EXPECT_TRUE(visit.get<ChatMgr>().translates);
    visit.comeBack();
    visit.wait(1);
    EXPECT_TRUE(visit.get<ChatMgr>().translates);

    // The first word is lost in a gap, and waits until after the second.
    visit.get<ChatMgr>().setTranslateState(false);
    visit.wait(1);
    // As many setClientData requests are lost as the game makes tries, so the first change can't
    // get through by trying again at once. The second, made half a second later, is the newer one,
    // and the first must not overwrite it when it is sent at last. The url is tested before lost
    // is lowered, so other requests don't use it up.
    int lost = GameNetworkEx::tries;
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.lost = request.url.ends_with("setClientData") && lost-- > 0};
    };
    visit.get<ChatMgr>().setTranslateState(true);
    visit.wait(0.5);
    visit.get<ChatMgr>().setTranslateState(false);
    visit.wait(5);
    visit.comeBack();
    visit.wait(1);
    EXPECT_FALSE(visit.get<ChatMgr>().translates);
}

TEST(Chat, aBusyHourCostsNoMemory)
{
    Visit visit("lord60");
    visit.server().extend([](server::Actions& actions) {
        actions.on("Test.chatter", [](server::Call& call) {
            for (int i = 0; i < 500; ++i)
                server::raiseNotice(call, {.type = SYSTEM_MSG_TYPE::CITY_UP_LV});
        });
    });
    ChatMgr& chat = visit.get<ChatMgr>();
    int told = 0;
    visit.wait(1);
    // Ten calls of 500 notices make 5000 writes to wait for. Counting starts after a second's
    // wait, so that what comes at the start isn't taken for chatter. The size of the list couldn't
    // tell when all have come, as it stops at its limit.
    chat.at(CHAT_CHANNEL_TYPE::WORLD).messages.bindWrites(visit.game(), [&](const auto&) { ++told; });
    for (int i = 0; i < 10; ++i)
        visit.ask("Test.chatter");
    visit.waitFor("all to arrive", [&] { return told >= 5000; });
    EXPECT_EQ(chat.at(CHAT_CHANNEL_TYPE::WORLD).messages->size(), CHAT_MAX_STORE_MSG);
    std::size_t headlines = 0;
    // Takes the waiting headlines out one by one until none is left. They are held to a limit of
    // their own, apart from the messages above.
    while (chat.takeHeadline())
        ++headlines;
    EXPECT_LE(headlines, CHAT_MAX_STORE_MSG);
}

}
