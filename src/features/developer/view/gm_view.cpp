/*
 * Lists items, soldiers and usage reports under tabs, and gives the chosen things to the player. A
 * tab leads through showGroup to entriesOf, which turns game tables or usage records into entries,
 * and fill draws each as a wide line of text or as a button. A button passes its id and the typed
 * count to GmMgr, which asks the server, or shows a sample of art text. The last function
 * registers the manager and the windows of all the developers' tools.
 */
#include "bag/rules/items.h"
#include "city/rules/city_tables.h"
#include "developer/model/gm_mgr.h"
#include "developer/view/developer.h"
#include "game/usage_report.h"
#include "ui/look.h"
#include "ui/view.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/tab_bar.h"
#include "ui/widgets/text_input.h"

#include <regex>

namespace vq
{

namespace
{

// A heading, a button that gives something, or a line of a report.
struct GmEntry {
    enum class Kind { heading, adder, line, artText };

    Kind kind = Kind::heading;
    std::string text;
    // Empty for headings, lines and the art text. fill relies on this: a button without an id
    // shows the sample instead of giving something.
    std::string id;
    int quality = 1; // gives the letters their colour
};
using GmEntries = std::vector<GmEntry>;

struct GmSection {
    const char* title;
    std::vector<int> types; // of items
};
// The index is the number of the tab, so the pages must stand in the order of the first three
// titles in groups.
const std::vector<GmSection> itemPages[] = {
    {{"word_rankEq", {3}}, {"gm_content_tips3", {2}}, {"gm_content_tips2", {4}}},
    {{"word_lordEqu", {5}}, {"gm_content_tips1", {37}}, {"gm_content_tips12", {36}}},
    {{"gm_content_tips4", {27, 28, 29, 30, 31, 32}},
     {"gm_content_tips5", {34, 20, 21}},
     {"gm_content_tips6", {13, 14, 15, 16}},
     {"gm_content_tips7", {17}},
     {"gm_content_tips8", {19, 33, 35}},
     {"gm_content_tips9", {40, 41}},
     {"gm_content_tips10", {43, 44}},
     {"gm_content_tips11", {39, 18}}},
};

// The position of a title is the number its tab hands to showGroup.
constexpr const char* groups[] = {"gm_title_1", "gm_title_2", "gm_title_3",   "gm_title_4",
                                  "gm_images",  "gm_folders", "dev_art_texts"};
// Starts at 3 because tabs 0 to 2 are the item pages. The names must follow the order of groups; a
// new tab put in between shifts them.
enum Group { soldiers = 3, images, folders, artTexts };

GmEntries itemsOf(const Table<ItemKind>& items, const std::vector<GmSection>& sections)
{
    GmEntries all;
    for (const GmSection& section : sections) {
        all.push_back({.text = section.title});
        std::vector<std::pair<int, std::string>> found; // by quality
        // Goes through the whole table once for each section, so the entries stay under their own
        // heading whatever the order of the table.
        for (const auto& [id, kind] : items)
            if (std::ranges::find(section.types, int(kind.type)) != section.types.end())
                found.emplace_back(kind.quality, id);
        // Lowest quality first. Being stable, the sort leaves items of equal quality in the order
        // of the table.
        std::ranges::stable_sort(found, {}, &std::pair<int, std::string>::first);
        for (const auto& [quality, id] : found)
            all.push_back({GmEntry::Kind::adder, "item_name_" + id, id, quality});
    }
    return all;
}

GmEntries soldiersOf(const Table<RecruitRow>& rows)
{
    GmEntries all;
    // One heading for each grade from 1 to 4, even if no soldier follows it. Only rows of level 1
    // are taken, and the quality stays at its default of 1.
    for (int grade = 1; grade <= 4; ++grade) {
        all.push_back({.text = fmt::format("gm_enlistee_{}", grade)});
        for (const auto& [key, row] : rows)
            if (row.lv == 1 && row.grade == grade)
                all.push_back({GmEntry::Kind::adder, "arms_name_" + row.soldier_id, row.soldier_id});
    }
    return all;
}

// The pictures and sounds that were asked for, the most wanted first.
GmEntries usedImages(const Value& used)
{
    std::vector<std::pair<int, std::string>> found;
    for (const auto& [name, use] : used.items()) {
        // Fields that are missing count as 0 or as empty text, so an incomplete record still gets
        // its line.
        const int times = use.value("n", 0);
        const std::string kind = use.value("tp", "");
        // A frame is told with its url, anything else with its size. The size is divided by 1024
        // without a remainder: 2047 becomes 1.
        const std::string how = kind == "frame" ? tr("gm_frame_used", times, kind, use.value("url", ""))
                                                : tr("gm_file_used", times, kind, use.value("fs", 0) / 1024);
        found.emplace_back(times, fmt::format("{}  {}", name, how));
    }
    std::ranges::stable_sort(found, std::greater(), &std::pair<int, std::string>::first);
    GmEntries all;
    for (const auto& [times, text] : found)
        all.push_back({GmEntry::Kind::line, text});
    return all;
}

GmEntries linesOf(const std::string& report)
{
    GmEntries all;
    // getline yields no extra row for a line break at the very end, and an empty report gives no
    // rows.
    std::istringstream lines(report);
    for (std::string line; std::getline(lines, line);)
        all.push_back({GmEntry::Kind::line, line});
    return all;
}

// What administrators can give themselves, and what developers want to know of the pictures.
class GMView final : public View
{
public:
    explicit GMView(Game& its) : View(its, "gm_view") {}

    void build() override
    {
        auto& tabs = part<QETabBar>("tabs");
        tabs.setTabs({std::begin(groups), std::end(groups)});
        tabs.onTabClicked(*this, [this](int group) { showGroup(group); });
        auto& records = part<QECheckBoxGroup>("records");
        // Set before the listener is attached, so that showing the present state does not count as
        // a change by the user.
        records.setCheckedAt(0, game.device.usage.logsFileInfo());
        records.onSelectChanged(*this, [this](int, bool on) { game.device.usage.logFileInfo(on); });
        button("report").onClicked([this] { printFolderLog(game); });
        // Comes last, so that the handler is in place when the first tab is chosen.
        tabs.setSelectIndex(0);
    }

private:
    void showGroup(int group)
    {
        // Every change of tab puts the count back to 1, so a large number is not carried over to
        // other things.
        part<QETextInput>("count").setText("1");
        part<Node>("amount").visible(group != images && group != folders);
        part<Node>("records").visible(group == images);
        part<Node>("report").visible(group == folders);
        if (group == images)
            saveFileUsedInfo(game);
        list("entries").show(entriesOf(group), [this](ListRow& row, const GmEntry& entry) { fill(row, entry); });
    }

    GmEntries entriesOf(int group) const
    {
        Tables& tables = game.device.tables;
        switch (group) {
        case soldiers:
            return soldiersOf(tables.get<RecruitRow>());
        case images:
            return usedImages(game.device.usage.getFileUsedInfo());
        case folders:
            return linesOf(game.device.usage.folderReport());
        case artTexts:
            return {{.text = "dev_art_texts"}, {GmEntry::Kind::artText, "dev_art_text"}};
        default:
            // Only 0, 1 and 2 may arrive here, as itemPages has three pages. A new tab that shows
            // no items needs its own case above.
            return itemsOf(tables.get<ItemKind>(), itemPages[group]);
        }
    }

    void fill(ListRow& row, const GmEntry& entry)
    {
        const bool wide = entry.kind == GmEntry::Kind::heading || entry.kind == GmEntry::Kind::line;
        const float width = list("entries").size().width;
        // Headings and lines take the full width, buttons a third of it: in a list 900 wide, three
        // buttons of 300 fit side by side.
        row.size(wide ? width : width / 3, wide ? 32 : 50);
        // Both parts are set either way, so the look does not depend on what the row showed
        // before.
        row.label("words").visible(wide);
        row.button("add").visible(!wide);
        if (wide) {
            row.label("words")
                .setString(entry.text)
                .color(colorOf(entry.kind == GmEntry::Kind::heading ? "darkorange" : "brown"));
            return;
        }
        row.button("add").setLabelString(entry.text).label().color(getColorByQuality(entry.quality));
        // The entry is copied into the handler, which runs long after the reference given to fill
        // may have ended.
        row.button("add").onClicked([this, entry] { entry.id.empty() ? showArtText() : give(entry.id); });
    }

    void give(const std::string& id)
    {
        // Made once and kept, since building a regex is costly. The whole id must match: "S12" is
        // a soldier, while "12" and "S12a" are asked for as items.
        static const std::regex soldier("S[0-9]+");
        // Reads the number at the start of the text: "12x" gives 12, and text without one gives 0.
        const int count = std::atoi(part<QETextInput>("count").getText().c_str());
        auto& manager = game.get<GmMgr>();
        if (std::regex_match(id, soldier))
            manager.addSoldier({id, count});
        else
            manager.addProps({id, count});
    }

    // The count field serves as the source of the text here, so a fresh tab shows "1" until
    // something else is typed.
    void showArtText()
    {
        constexpr int aboveAll = 999999;
        // Takes away the sample before, so that two never lie on top of each other.
        if (sample_)
            sample_->removeNow();
        sample_ = add<QELabel>(TextOptions{.text = part<QETextInput>("count").getText(),
                                           .color = "white",
                                           .outline = "black",
                                           .outlineWidth = 1,
                                           .paint = "paint_gold"});
        sample_->pos(size().width / 2, size().height / 2).z(aboveAll);
    }

    Weak<Node> sample_;
};

}

void registerGmView(Features& features)
{
    features.view<GMView>(gmView);
}

// GmMgr is registered here because openGm and the give buttons fetch it from the game.
void registerDeveloperTools(Features& features)
{
    features.manager<GmMgr>();
    registerConsole(features);
    registerDebugDot(features);
    registerAccess(features);
    registerGmView(features);
}

}
