#include "activity/view/activity.h"

#include "activity/view/hubs.h"
#include "interior/model/interior_mgr.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

// A tab of the window, under the key of its row in the unlock table, which gives its name, picture and place. It
// stands once its page is there.
struct ActivityTab {
    static constexpr auto table = "activity_tab";

    std::string page;
    bool offered = false; // only while its key is among the overlay's offers
    std::vector<RedDotId> red_dots;

    static void fields(auto& f)
    {
        f("page", &ActivityTab::page, needed);
        f("offered", &ActivityTab::offered);
        f("red_dots", &ActivityTab::red_dots);
    }
};

struct AtActivity {
    std::string tabIndex; // its key
    static void fields(auto& f) { f("tabIndex", &AtActivity::tabIndex); }
};

// The activities: a strip of round tabs that scrolls, and below it the chosen one's panel. Unless it is told a tab, it
// opens where something waits.
class ActivitySetsView final : public TabbedWindow
{
public:
    explicit ActivitySetsView(Game& its) : TabbedWindow(its, "activity_sets") {}

    void build() override
    {
        game.get<UserLordMgr>().celebrateAfter(*this);
        findTabs();
        setTabs(tabs_);
        button("earlier").onClicked([this] { list("strip").scrollBy({-tabWidth, 0}, 0.2); });
        button("later").onClicked([this] { list("strip").scrollBy({tabWidth, 0}, 0.2); });
        list("strip").onScroll(*this, [this] { checkBoarder(); });
    }

    void show(const ViewArgs& args) override
    {
        const auto wanted = std::ranges::find(keys_, args.as<AtActivity>().tabIndex);
        followsDots_ = wanted == keys_.end();
        TabbedWindow::show(AtTab{followsDots_ ? int(getOpenViewByRd()) : int(wanted - keys_.begin())});
        part<Node>("shut").visible(!page());
        if (!page() && !keys_.empty())
            label("why").setString(game.unlocks.whyLocked(keys_.front()));
        if (game.unlocks.whyLocked("IATASK").empty())
            game.get<IaTaskMgr>().enterView();
    }

private:
    static constexpr float tabWidth = 130;

    void findTabs()
    {
        tabs_.clear(), keys_.clear();
        for (const std::string& key : game.unlocks.getActivitySetsIcon()) {
            const ActivityTab* tab = game.device.tables.get<ActivityTab>().find(key);
            if (!tab || (tab->offered && !game.get<CommunicateUIMgr>().offers.contains(key)))
                continue;
            const FunctionUnlock& feature = game.unlocks.getConfigById(key);
            keys_.push_back(key);
            tabs_.push_back({.text = feature.name,
                             .icon = feature.click_icon,
                             .title = feature.name,
                             .page = tab->page,
                             .unlock = key,
                             .redDots = tab->red_dots});
        }
    }

    // The first open tab with a red dot, or else the one that stands there.
    std::size_t getOpenViewByRd()
    {
        const auto isLit = [&](const RedDotId& dot) { return game.redDots.state(dot.id, dot.extId).get(); };
        for (std::size_t place = 0; place < tabs_.size(); ++place)
            if (std::ranges::any_of(tabs_[place].redDots, isLit) && game.unlocks.whyLocked(keys_[place]).empty())
                return place;
        return marked_.value_or(0);
    }

    // What was asked for at the opening may have lit a dot meanwhile.
    void onScaleOver() override
    {
        if (followsDots_ && page())
            tappedPlace(getOpenViewByRd());
        TabbedWindow::onScaleOver();
    }

    void makeBar(const std::vector<BarTab>& tabs) override
    {
        list("strip").show(tabs, [this](ListRow& row, const BarTab& tab) { showTab(row, tab); });
        checkBoarder();
    }

    void showTab(ListRow& row, const BarTab& it)
    {
        const std::size_t place = std::stoul(row.key());
        const bool chosen = place == marked_;
        row.name(keys_[place]);
        row.picture("sign").picture(it.tab.icon).color(it.locked ? rgb(0x808080) : Color());
        row.picture("sign").setScale(chosen ? 0.92f : 0.8f);
        row.picture("ring").visible(chosen);
        row.picture("lock").visible(it.locked);
        row.label("caption").setString(it.tab.text).opacity(chosen ? 255 : 170);
        auto& dot = row.part<QERedDot>("dot");
        dot.reSet();
        for (const RedDotId& id : it.tab.redDots)
            dot.bindRdId(id);
        row.onClicked([this, place] { tappedPlace(place); });
    }

    void markPlace(std::size_t place) override
    {
        if (!page() || std::exchange(marked_, place) == place)
            return;
        part<Node>("shut").visible(false);
        list("strip").refresh();
        list("strip").scrollToItem(std::to_string(place));
        game.stage.loseDoubleTap(); // another tab may lie under the finger now
    }

    void checkBoarder()
    {
        const bool atStart = list("strip").isSideLeft(), atEnd = list("strip").isSideRight();
        button("earlier").setIsEnabled(!atStart).visible(!atStart || !atEnd);
        button("later").setIsEnabled(!atEnd).visible(!atStart || !atEnd);
    }

    std::vector<WindowTab> tabs_;
    std::vector<std::string> keys_;
    bool followsDots_ = false;
    std::optional<std::size_t> marked_;
};

}

void registerActivities(Features& features)
{
    features.view<ActivitySetsView>("app.Activity.view.ActivitySetsView");
    registerHubs(features);
}

}
