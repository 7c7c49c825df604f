/*
 * Scripted walks through the guild windows: a lord who joins and founds, a leader at work, and the
 * windows that have to be opened by their view names. Each Walk hands its function a Visit, which
 * taps, types and takes named pictures in the order written. A step relies on the window that the
 * steps before it have left open, so moving or dropping one upsets those that follow.
 */
#include "guild/model/guild_mgr.h"
#include "tour/walk.h"
#include "ui/lists/list.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// A lord without a guild is shown what one is good for, applies, thinks better of it, and founds his own.
const Walk founding{"guild-founding", "guildFounder", [](Visit& visit) {
                        // 86400 seconds make a day, so the greeting and the gifts of a new day are
                        // what the walk has to get past first.
                        visit.comeBack(86400);
                        visit.wait(1.5);
                        visit.tap("glass", 1);         // the day's greeting
                        // The window is looked for before it is closed, so the walk goes on
                        // whether or not it has come up.
                        if (visit.find("frame_close")) // and the new lord's gifts
                            visit.tap("frame_close", 1);
                        visit.picture("recommended");
                        visit.tap("union");
                        visit.picture("goods");
                        visit.tapText("word_joinAlliance");
                        visit.picture("free");
                        visit.tap("frame_close");
                        visit.picture("guilds");
                        visit.tapText("Silver Heron");
                        visit.tap("upper");
                        visit.picture("applied");
                        // The same part as was tapped before the last picture: the first tap
                        // applied, this one takes the application back.
                        visit.tap("upper");
                        visit.part<QETextInput>("search").setText("bell");
                        visit.tap("find");
                        visit.picture("found");
                        visit.tap("lower");
                        visit.picture("founding");
                        // The name has to keep within shortestGuildName and longestGuildName, or
                        // CreateGuildView shows a message and no question follows.
                        visit.part<QETextInput>("name").setText("Evening Star");
                        visit.part<QETextInput>("notice").setText("Supper at eight.");
                        visit.tap("found");
                        visit.picture("question");
                        // This answers the question that CreateGuildView asks before founding; the
                        // second word_ok, below, closes the message that comes once the guild
                        // exists.
                        visit.tapText("word_ok");
                        visit.picture("founded");
                        visit.tapText("word_ok");
                        visit.picture("home");
                    }};

const Walk leading{"guild-leading", "guildLeader", [](Visit& visit) {
                       visit.tap("union");
                       visit.picture("home");
                       visit.tap("advertise");
                       visit.picture("advertisement");
                       visit.tap("send");
                       visit.tap("choose_language");
                       visit.picture("languages");
                       // A path names a list, then the key of a row in it and, where needed, a
                       // part of that row, as in members/3001/other.
                       visit.tap("languages/de");
                       visit.tap("choose");
                       visit.tap("write_notice");
                       visit.picture("notice");
                       visit.tap("save");
                       visit.tap(*visit.findText("word_members", "services"));
                       visit.picture("posts");
                       visit.tap("members/3000");
                       visit.picture("members");
                       visit.tap("members/3001/other");
                       visit.picture("member");
                       visit.back();
                       visit.tap("frame_close");
                       visit.tapText("word_journal");
                       visit.picture("journal");
                       visit.tap("back");
                       visit.tapText("word_administration");
                       visit.picture("office");
                       visit.tapText("word_gBanner");
                       visit.picture("flags");
                       visit.tap("flags/5");
                       visit.picture("flag-for-sale");
                       visit.tap("frame_close");
                       visit.tapText("word_examine");
                       visit.picture("applicants");
                       // The applicants have to be ticked first, since "admit" does nothing while
                       // nobody is.
                       visit.tap("all");
                       visit.tap("admit");
                       visit.picture("let-in");
                   }};

// Windows that nothing in the game opens.
const Walk unused{"guild-unopened", "guildFounder", [](Visit& visit) {
                      visit.stop("word", [](Game& game) {
                          // GuildTipsView reads its argument as a std::string, so the text key is
                          // passed as one and not as a bare literal.
                          game.get<GuildMgr>().openView("app.View.Guild.GuildTipsView", std::string("guild_tips4"));
                      });
                      visit.stop("reasons", [&](Game&) { visit.open("app.View.Guild.GuildGoodsView"); });
                      visit.stop("reasons-to-read", [&](Game&) { visit.open("app.View.Guild.GuildJoinInsView"); });
                      // Founds the guild without the window and its question, with an empty
                      // notice. The wait gives the answer time to come before the posts are
                      // opened.
                      visit.game().get<GuildMgr>().createGuild({"Alone", ""});
                      visit.wait();
                      visit.stop("posts", [&](Game&) { visit.open("app.View.Guild.GuildPostView"); });
                  }};

}

}
