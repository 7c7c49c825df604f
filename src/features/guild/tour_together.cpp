#include "city/model/city_mgr.h"
#include "guild/model/help_mgr.h"
#include "guild/model/tech_mgr.h"
#include "tour/city_visit.h"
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
                       visit.tapText("word_help");
                       visit.picture("nobody-asks");
                       visit.tap("rules");
                       visit.picture("rules");
                       visit.back();
                       visit.tap("frame_close");
                       visit.tap("frame_close");
                       const Town town = visit.get<CityMgr>().town();
                       for (const Job& job : town.jobs())
                           if (rowOf(job.kind).help != 0 && visit.get<CityMgr>().canGetHelp(job))
                               visit.get<CityMgr>().askForHelp(job), visit.wait(3);
                       visit.picture("asked");
                       visit.pass(1200);
                       visit.tap("union");
                       visit.tapText("word_help");
                       visit.picture("requests");
                       visit.tap("raise");
                       visit.picture("raise");
                       visit.tap("btn_msgbox_confirm");
                       visit.picture("rests");
                       visit.tap("record");
                       visit.picture("record");
                       visit.stop("unopened-goddess", [&](Game&) { visit.open("app.View.Guild.GuildAssInsView"); });
                   }};

// The row of a technology that has all its stars, or of one that hasn't.
std::string rowOf(Visit& visit, bool full)
{
    const TechProgresses& all = visit.get<GuildTechMgr>().studies->tech_list;
    for (int number = 1; number < 10; ++number) {
        const std::string id = fmt::format("UT{}", number);
        const TechProgress progress = all.contains(id) ? all.at(id) : TechProgress();
        if (isFull(visit.device().tables.get<GuildTechnology>().at(id), progress) == full)
            return fmt::format("technologies/{}", 1000 + number);
    }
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
                        visit.tap(rowOf(visit, true));
                        visit.picture("full");
                        visit.tap("study");
                        visit.picture("study");
                        visit.pass(700);
                        visit.wait();
                        visit.picture("learnt");
                        visit.tap("technologies/2000");
                        visit.picture("closed");
                        visit.tap("ranking");
                        visit.picture("donors");
                        visit.tap("frame_close");
                        visit.tap("frame_close");
                        visit.tap(*visit.findText("word_Shop", "services"));
                        visit.picture("store");
                    }};

}

}
