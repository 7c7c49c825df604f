/*
 * Shows a window with ways to grow, read from a table and sorted into tabs by group. build makes
 * the tabs, a tapped tab calls updateRight, and that has fill write a row for each entry of the
 * group. A row either leads on to its feature or names the lord's level that opens it.
 */
#include "overlay/view/game_help.h"

#include "ui/view.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

// One way to grow.
struct HelpEntry {
    static constexpr auto table = "f_help_system";

    int group = 0; // from 1
    int sort = 0;
    std::string name, describe, icon;
    std::string route;
    std::string unlock; // the feature whose level it waits for

    // Only `unlock` may be left out of a row of the table.
    static void fields(auto& f)
    {
        f("group", &HelpEntry::group, needed);
        f("sort", &HelpEntry::sort, needed);
        f("name", &HelpEntry::name, needed);
        f("describe", &HelpEntry::describe, needed);
        f("icon", &HelpEntry::icon, needed);
        f("route", &HelpEntry::route, needed);
        f("unlock", &HelpEntry::unlock);
    }
};

// How to get stronger: the themes on the left, and on the right the ways of one, each with a button that leads there.
class GameHelpView final : public View
{
public:
    explicit GameHelpView(Game& its) : View(its, "game_help"), entries_(its.device.tables.get<HelpEntry>()) {}

    void build() override
    {
        int groups = 0;
        // The highest group gives the number of tabs: if it is 3, the titles run from
        // "Help_Title_tips1" to "Help_Title_tips3".
        for (const auto& [tag, entry] : entries_)
            groups = std::max(groups, entry.group);
        std::vector<std::string> titles;
        for (int group = 1; group <= groups; ++group)
            titles.push_back(fmt::format("Help_Title_tips{}", group));
        auto& tabs = part<QETabBar>("tabs");
        tabs.setTabs(titles);
        // Tabs count from 0 and groups from 1. Nothing else fills the list, so the listener has to
        // be there before the first tab is selected.
        tabs.onTabClicked(*this, [this](int tab) { updateRight(tab + 1); });
        tabs.setSelectIndex(0);
    }

private:
    void updateRight(int group)
    {
        list("ways").show(
            entries_, [this](ListRow& row, const HelpEntry& entry) { fill(row, entry); },
            [](const HelpEntry& a, const HelpEntry& b) { return a.sort < b.sort; },
            [group](const HelpEntry& entry) { return entry.group == group; });
    }

    void fill(ListRow& row, const HelpEntry& entry)
    {
        const int level = game.unlocks.getConfigById(entry.unlock).lord_lv;
        const bool open = game.unlocks.reaches(Fact::lordLevel, level);
        row.picture("picture").picture(entry.icon);
        row.label("title").setString(entry.name);
        row.label("words").setString(entry.describe);
        row.button("go").visible(open);
        row.label("locked").tr("help_opens_at", level).visible(!open);
        row.button("go").onClicked([this, &entry] {
            // Taken before the view closes, because `game` is reached through the view.
            Routes& routes = game.routes;
            closeView();
            routes.goTo(entry.route);
        });
    }

    // The buttons keep references to entries of this table, so these have to stay in place while
    // the window is up.
    const Table<HelpEntry>& entries_;
};

}

void registerGameHelp(Features& features)
{
    features.view<GameHelpView>("app.communicateUI.GameHelpView");
}

}
