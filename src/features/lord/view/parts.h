#pragma once

#include "lord/model/lord_mgr.h"
#include "lord/rules/equipment.h"
#include "ui/view.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/stars.h"
#include "ui/widgets/upgrade_panel.h"

// What the lord's windows share.

namespace vq
{

class QECountdown;
class QEProgressBar;
struct LordAttribute;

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

// What a profile says that its lord wears.
LordLook lookOf(const ProfileLord& other);

// Fills a bar with his way through his level, and follows it. A new level first fills it up.
void followExperience(Game& game, QEProgressBar& bar);

// Plays an animation once on the middle of a node.
Sprite& flash(Node& on, std::string_view animation, float scale = 1);

// The hammer falls on a piece so many times, and sparks fly.
void strikeAnvil(Node& hammer, Node& piece, int blows);

// A title's picture with its name on the band, in place of what the node showed.
void showTitle(Node& place, const std::string& id, bool owned = true);

// Tells about one of the player's pieces, with the button that puts it on or takes it off.
void showEquipTips(Game& game, Node& beside, const std::string& idu, bool withButton = true);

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
void showSheet(QEScrollList& list, std::vector<SheetRow> rows, int columns = 1);
// The lord's four, each with what is added to it.
std::vector<SheetRow> attributeRows(const LordAttributes& base, const LordAttributes& added);

// ---- For the windows of his gear

// The four in the order in which gear shows them.
inline constexpr std::array gearAttributeKinds{lordAttributeKinds[3], lordAttributeKinds[1], lordAttributeKinds[2],
                                               lordAttributeKinds[0]};
// A sheet of the four: what something gives, and in green what comes on top. Without a base it has the green alone.
void showAttributes(QEScrollList& list, const std::optional<LordAttributes>& base, const LordAttributes& bonus,
                    int columns = 1);
// Markup for where there is room for one line: the sign and the amount of each that isn't 0.
std::string attributesInLine(const LordAttributes& gives);
std::vector<LordAttribute> attributeTips(const LordAttributes& base, const LordAttributes& added = {});

// For an UpgradePanel: a bonus as it is and as it would be.
std::vector<Upgrade::Line> compareAttributes(const LordAttributes& now, const LordAttributes& next);

// Two buttons that move a strip by a step, each disabled at its end.
void connectArrows(UIScrollView& strip, QEButton& earlier, QEButton& later, float step);

// Most gear comes with the large pack. Without that the route "big_package" offers its download.
bool hasBigPackage(Game& game);
// Counts down the days and hours of a sale.
void showTimeLeft(Game& game, QECountdown& countdown, double end);

}
