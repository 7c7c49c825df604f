/*
 * Scripted walks through what guild members do together: helping, technologies, the boss and the
 * gifts. They mostly tap what a player would tap, and call a manager directly to ask for help and
 * to leave a battle. pass() and wait() stand between a cause and the picture of its effect, so
 * they belong to the order of the steps as much as the taps do. rowOf() picks a technology by its
 * state at that moment, which keeps the learning walk free of fixed row numbers for the two it
 * needs.
 */
#include "city/model/city_mgr.h"
#include "guild/model/help_mgr.h"
#include "guild/model/tech_mgr.h"
#include "tour/formation_steps.h"
#include "tour/walk.h"
#include "ui/lists/list.h"

namespace vq
{

namespace
{

// The player asks for help with all that is under way, helps others, and raises the goddess.
const Walk helping{"guild-help", "guildLife", [](Visit& visit) {
                       visit.pass(3600);
                       visit.tap("help_all_members");
                       visit.picture("thanks");
                       visit.tap("union");
                       visit.tapText("word_gHelp");
                       visit.picture("nobody-asks");
                       visit.tap("rules");
                       visit.picture("rules");
                       visit.back();
                       // Two windows lie on top of each other here, the help and the guild's home,
                       // and both must go before the city's jobs are seen to.
                       visit.tap("frame_close");
                       visit.tap("frame_close");
                       // The town has a name of its own here because a temporary written into the
                       // loop's head could be gone before its jobs are walked.
                       const Town town = visit.get<CityMgr>().town();
                       // A job is asked for only if its kind can be helped at all and the manager
                       // agrees for this very job. The comma ties the wait to the request, so
                       // there is one wait after each request and none for a job that is passed
                       // over.
                       for (const Job& job : town.jobs())
                           if (rowOf(job.kind).help != 0 && visit.get<CityMgr>().canGetHelp(job))
                               visit.get<CityMgr>().askForHelp(job), visit.wait(3);
                       visit.picture("asked");
                       // The help window was pictured above while nobody asked; time goes by
                       // before it is opened a second time.
                       visit.pass(1200);
                       visit.tap("union");
                       visit.tapText("word_gHelp");
                       visit.picture("requests");
                       visit.tap("raise");
                       visit.picture("raise");
                       // Raising is put as a question first, so the picture of the rest afterwards
                       // depends on this tap.
                       visit.tap("btn_msgbox_confirm");
                       visit.picture("rests");
                       visit.tap("record");
                       visit.picture("record");
                       visit.stop("unopened-goddess", [&](Game&) { visit.open("app.View.Guild.GuildAssInsView"); });
                   }};

// The row of a technology that has all its stars, or of one that hasn't.
std::string rowOf(Visit& visit, bool full)
{
    // The progress is read from the manager at each call, so a call after a donation sees what the
    // donation has changed.
    const TechProgresses& all = visit.get<GuildTechMgr>().studies->tech_list;
    // The lowest number that fits wins. UT1 to UT9 are tried, and the row's key is 1000 more than
    // the number: UT3 gives technologies/1003.
    for (int number = 1; number < 10; ++number) {
        const std::string id = fmt::format("UT{}", number);
        // A technology without an entry in the list is judged by a default progress, so it can
        // still be found as one that isn't full.
        const TechProgress progress = all.contains(id) ? all.at(id) : TechProgress();
        if (isFull(visit.device().tables.get<GuildTechnology>().at(id), progress) == full)
            return fmt::format("technologies/{}", 1000 + number);
    }
    // Nothing fitted. The walk taps whatever comes back, so it needs a guild with a technology of
    // either sort among the nine.
    return {};
}

// Donations fill a technology; then it is studied, and the city is better off. Honour is spent in the store.
const Walk learning{"guild-technology", "guildLife", [](Visit& visit) {
                        visit.tap("union");
                        visit.tapText("guild_TechnologyDonation");
                        visit.picture("begin");
                        visit.tap(rowOf(visit, false));
                        visit.tap("ordinary", 2);
                        visit.picture("given");
                        // Asked anew, because the donation just made may have filled a technology
                        // that wasn't full before.
                        visit.tap(rowOf(visit, true));
                        visit.picture("full");
                        visit.tap("study");
                        visit.picture("study");
                        // The study takes time, which has to pass before the picture of what was
                        // learnt.
                        visit.pass(700);
                        visit.wait();
                        visit.picture("learnt");
                        // This key lies outside 1001 to 1009, so rowOf() could never have given
                        // it.
                        visit.tap("technologies/2000");
                        visit.picture("closed");
                        visit.tap("ranking");
                        visit.picture("donors");
                        // The first tap closes the donors, the second the technologies, which
                        // brings back the guild's home with its services.
                        visit.tap("frame_close");
                        visit.tap("frame_close");
                        visit.tap(*visit.findText("word_Shop", "services"));
                        visit.picture("store");
                    }};

// A boss is summoned and fought, with some help from the others.
const Walk bossFight{"guild-boss", "guildLife", [](Visit& visit) {
                         visit.tap("union");
                         visit.tapText("word_guildBoss");
                         visit.picture("nobody");
                         visit.tap("overview");
                         visit.picture("levels");
                         visit.back();
                         visit.tap("rank_4");
                         visit.picture("place");
                         visit.tap("back");
                         // The question comes only if the guild has the points that a summons
                         // needs; with too few, the window shows a message instead.
                         visit.tap("summon");
                         visit.picture("question");
                         visit.tapText("word_ok");
                         visit.picture("summoned");
                         visit.open("app.Activity.view.ActivityEntryView");
                         // Only the lookup matters here; the card that it finds isn't used.
                         visit.part("cards/UNIONBARRIER");
                         visit.picture("in-events");
                         // Closes the events, which were opened over the boss window, so that
                         // "inspire" can be reached again.
                         visit.tap("frame_close");
                         visit.tap("inspire");
                         visit.tap("btn_msgbox_confirm");
                         visit.picture("inspired");
                         visit.pass(1200);
                         visit.tap("harm");
                         visit.picture("harm");
                         visit.tap("frame_close");
                         // The button is enabled only while a boss is up, so the fight has to come
                         // after the summons.
                         visit.tap("fight");
                         visit.picture("formation");
                         visit.tap("duel");
                         // The length of the battle isn't fixed here: the walk watches until the
                         // result window is there, then waits a little more before the picture.
                         watchUntil(visit, UserBattleMgr::resultView);
                         visit.wait(5);
                         visit.picture("result");
                         // The battle is left through its manager and not by a tap; the wait lets
                         // the scene change back before the last picture.
                         visit.get<UserBattleMgr>().quitBattleScene();
                         visit.wait(6);
                         visit.picture("back");
                     }};

const Walk gifts{"guild-gifts", "guildGifts", [](Visit& visit) {
                     visit.tap("union");
                     visit.picture("home");
                     visit.tap(*visit.findText("union_gift", "activities"));
                     visit.picture("waiting");
                     // The key of the gift isn't written down here but read from the list once it
                     // is shown, and put into the path of that row's claim button.
                     visit.tap(fmt::format("gifts/{}/claim", visit.part<QEScrollList>("gifts").getFirstKey()), 4);
                     visit.picture("opened");
                     visit.tap("clear");
                     visit.picture("cleared");
                     visit.tap("frame_close");
                     visit.tap(*visit.findText("word_dailyActivity", "activities"));
                     visit.picture("wheel");
                     visit.tap("begin", 3);
                     visit.picture("turning");
                     // The wheel is pictured while it turns; the treasure shows only after it has
                     // come to rest.
                     visit.wait(8);
                     visit.picture("treasure");
                 }};

}

}
