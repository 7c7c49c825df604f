#pragma once

#include "lord/model/lord_mgr.h"
#include "ui/view.h"
#include "ui/widgets/red_dot.h"

// What the lord's windows share.

namespace vq
{

class QEProgressBar;

inline constexpr const char* lordMainView = "app.lord.view.LordMainView";
inline constexpr const char* lordSkillPage = "app.lord.view.LordSkillPage";
inline constexpr const char* lordAttributePage = "app.lord.view.LordAttributePage";
inline constexpr const char* lordEquipPage = "app.lord.view.LordEquipPage";
inline constexpr const char* lordUseExpView = "app.lord.view.LordUseExpView";

void registerLordMainView(Features& features);
void registerLordPages(Features& features);
void registerLordSkills(Features& features);
void registerForgingHouse(Features& features);
void registerLevelUp(Features& features);
void registerLordNews(Features& features);
void registerLordName(Features& features);
void registerTitles(Features& features);
void registerStatistics(Features& features);
void registerProfile(Features& features);

// A window of the lord's, with his manager and the tables at hand.
class LordView : public View
{
public:
    LordView(Game& its, std::string layout)
        : View(its, std::move(layout)), mgr(its.get<UserLordMgr>()), lord(mgr.lord), tables(its.device.tables)
    {
    }

protected:
    UserLordMgr& mgr;
    const Lord& lord;
    Tables& tables;
};

// Stands a lord on the middle of a node's lower edge, as high as the node, in place of whoever stood there.
void showLord(Node& place, const LordLook& look, std::string_view greeting = "cheer");

// Fills a bar with his way through his level, and follows it. A new level first fills it up.
void followExperience(Game& game, QEProgressBar& bar);

// Plays an animation once on the middle of a node.
Sprite& flash(Node& on, std::string_view animation, float scale = 1);

// A title's picture with its name on the band, in place of what the node showed.
void showTitle(Node& place, const std::string& id, bool owned = true);

// Tells about one of the player's pieces, with the button that puts it on or takes it off.
void showEquipTips(Game& game, Node& beside, const std::string& idu);

// The red dot of a slot for one kind of work.
RedDotId forgeDot(ForgeWork work, int slot);

// A line of a sheet of figures. Without a value it heads those below it.
struct SheetRow {
    std::string text; // a key or a finished text
    std::string value;
    std::string added; // in green behind the value
    std::string sign;  // a picture in front
};
// For a list whose rows have the layout "sheet_row".
void showSheet(QEScrollList& list, std::vector<SheetRow> rows);
// The lord's four, each with what is added to it.
std::vector<SheetRow> attributeRows(const LordAttributes& base, const LordAttributes& added);

}
