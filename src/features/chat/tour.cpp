/*
 * Walks through the chat as a player would and takes pictures on the way: of talk, a refusal, the
 * marquee, a call to a gift, a robbed guild member and an invitation. Each Walk holds steps that
 * tap, write and wait through the Visit. Their order matters, since an open window holds back the
 * marquee and a pause after talking blocks the send button. The helpers before the walks write a
 * message, wait for the first talk or raise a notice.
 */
#include "chat/model/chat_mgr.h"
#include "island/model/journal_mgr.h"
#include "tour/companion.h"
#include "tour/hub_steps.h"
#include "tour/island_steps.h"
#include "tour/walk.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

void write(Visit& visit, const std::string& words)
{
    visit.part<QETextInput>("words").setText(words);
    visit.tap("send", 1);
}

// What the world has said comes over a line of its own.
void awaitTalk(Visit& visit)
{
    visit.waitFor("the world's talk",
                  [&] { return !visit.get<ChatMgr>().at(CHAT_CHANNEL_TYPE::WORLD).messages->empty(); });
    // The manager holds the messages before the views show them, as those lay out their lines on a
    // later frame.
    visit.wait();
}

void announce(Visit& visit)
{
    // Raised in this client's own manager, so the walk needn't wait for a real one. The priority
    // lets it into the marquee, and `replay` stays at 1, so it runs through once.
    visit.get<ChatMgr>().announce(
        {.type = int(SYSTEM_MSG_TYPE::START_KING_GIFT), .priority = 2, .told = {{"minutes", 10}}});
}

// Talks to the world and to the guild, while another lord listens and answers.
const Walk talking{"chat", "guildLeader", [](Visit& visit) {
                       // The line on the main screen is hidden while its channel is empty, so a
                       // picture taken earlier could miss it.
                       awaitTalk(visit);
                       visit.picture("line");
                       Companion other(visit, "lord60");
                       visit.tap("chat");
                       visit.picture("world");
                       write(visit, "Who has seen my <b>horse</b>?");
                       visit.picture("said");
                       // The companion has a game and a ChatMgr of his own. Nothing is left to do
                       // once his words are sent, hence the empty callback.
                       other.game.get<ChatMgr>().send(CHAT_CHANNEL_TYPE::WORLD, "It's in my garden. It eats the roses.",
                                                      other.game, [] {});
                       // Longer than the 3 seconds of CHAT_SEND_LIMIT_SECOND, so that the words to
                       // the guild below aren't stopped by the pause after the first message.
                       visit.wait(4);
                       visit.picture("answered");
                       visit.tapTab("word_guild");
                       write(visit, "Supper at eight!");
                       visit.picture("guild");
                       visit.tap("frame_close");
                       visit.picture("guild-line");
                   }};

const Walk news{"chat-news", "lord60", [](Visit& visit) {
                    visit.comeBack(86400);
                    visit.wait(2);
                    visit.tap("glass", 1);         // the day's greeting
                    if (visit.find("frame_close")) // and the new lord's gifts
                        visit.tap("frame_close", 1);
                    // Only after the windows are closed, since the marquee doesn't start while one
                    // is open.
                    announce(visit);
                    // At 75 units a second the news has moved at most 300 units from the right
                    // edge by now, so the picture catches it on its way.
                    visit.wait(4);
                    visit.picture("marquee");
                    visit.tap("chat");
                    visit.tapTab("word_guild");
                    visit.picture("no-guild");
                    visit.tapTab("word_world");
                    visit.picture("day");
                    visit.tap("frame_close");
                    sailToIslands(visit);
                    // The islands are a scene with a marquee of its own, so a fresh notice shows
                    // where it stands there.
                    announce(visit);
                    visit.wait(4);
                    visit.picture("islands");
                }};

const Walk young{"chat-young", Walk::guest, [](Visit& visit) {
                     awaitTalk(visit);
                     visit.tap("chat");
                     // The refusal comes as a prompt before anything is sent, and the words stay
                     // in the input.
                     write(visit, "Good morning!");
                     visit.picture("refused");
                 }};

// Stands at a gift of the King, and calls others to it. What he says stands over his head.
const Walk calling{"chat-gift", "lord60", [](Visit& visit) {
                       enterHub(visit);
                       // The gift has to be running before it is tapped.
                       awaitGifts(visit, GiftState::Phase::running);
                       tapGift(visit, 2);
                       visit.tap("world", 2);
                       visit.picture("called");
                       visit.tap("frame_close");
                       visit.tap("btn_msgbox_confirm"); // he leaves it to them
                       visit.tap("chat");
                       visit.picture("gift");
                       write(visit, "Over here, by the fountain!");
                       // The window has to go first, or it would cover the speaker on the map.
                       visit.tap("frame_close");
                       visit.picture("speech");
                   }};

// Somebody of the guild was robbed.
const Walk revenge{"chat-revenge", "islandAlly", [](Visit& visit) {
                       visit.wait(2);
                       visit.pass(86400);
                       visit.get<IslandJournalMgr>().readCalls({.type = IslandLog::help});
                       visit.wait(2);
                       // There may be several of these windows, or none; each would lie over the
                       // button that the picture is for.
                       while (visit.views().get("app.city.view.AttacedTipView")) // he was attacked, too
                           visit.back();
                       visit.picture("button");
                       visit.tap("help_revenge");
                       visit.picture("question");
                       if (visit.find("frame_close")) // the robber may be too strong for him
                           visit.tap("frame_close");
                       visit.tap("chat");
                       visit.tapTab("word_guild");
                       visit.picture("calls");
                   }};

const Walk friends{"chat-friends", "lord60", [](Visit& visit) {
                       visit.comeBack(86400);
                       visit.wait(2);
                       visit.tap("glass", 3);         // the day's greeting
                       // Up to two windows may follow the greeting, so the same check comes twice
                       // and does nothing where none is open.
                       if (visit.find("frame_close")) // and the new lord's gifts
                           visit.tap("frame_close", 1);
                       if (visit.find("frame_close")) // and the new lord's gifts
                           visit.tap("frame_close", 1);
                       enterHub(visit);
                       visit.picture("invitation");
                       visit.tap("invite");
                   }};

}

}
