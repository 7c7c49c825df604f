/*
 * Runs a window with a bar of tabs and the page of the chosen one. Tabs are known by their index
 * in tabs_, while the bar counts places in shown_, so clicks are translated on the way in and
 * marks on the way out. A new choice goes through choose, which builds the page, shows it, marks
 * its tab and reports it to the guide.
 */
#include "ui/windows/tabbed_window.h"

#include "game/plot_event.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

// The bar is filled first because the search runs over shown_. A wanted tab that is hidden, locked
// or out of range, even a negative one, gives way to the first open tab, which is shown with its
// own args. If none is open, no page is chosen.
void TabbedWindow::show(const ViewArgs& args)
{
    fillBar();
    const auto at = args.as<AtTab>();
    auto open = [&](std::size_t tab) { return whyLocked(tab).empty(); };
    const auto wanted = std::ranges::find(shown_, static_cast<std::size_t>(at.tab));
    if (wanted != shown_.end() && open(*wanted))
        choose(*wanted, at.args);
    else if (const auto first = std::ranges::find_if(shown_, open); first != shown_.end())
        choose(*first, {});
}

void TabbedWindow::updateTabs()
{
    fillBar();
    if (std::ranges::find(shown_, chosen_) == shown_.end())
        show({});
    else
        mark();
}

std::string TabbedWindow::whyLocked(std::size_t tab) const
{
    const std::string& feature = tabs_[tab].unlock;
    return feature.empty() ? feature : game.unlocks.whyLocked(feature);
}

void TabbedWindow::fillBar()
{
    shown_.clear();
    std::vector<BarTab> inBar;
    for (std::size_t i = 0; i < tabs_.size(); ++i)
        if (!tabs_[i].shown || tabs_[i].shown()) {
            shown_.push_back(i);
            inBar.push_back({tabs_[i], !whyLocked(i).empty()});
        }
    makeBar(inBar);
}

void TabbedWindow::makeBar(const std::vector<BarTab>& tabs)
{
    std::vector<std::string> texts, icons;
    for (const auto& [tab, locked] : tabs) {
        texts.push_back(tab.text);
        icons.push_back(locked ? "icon_lock" : tab.icon);
    }
    auto& bar = part<QETabBar>("tabs");
    bar.setTabs(texts, icons);
    // The bar is made anew at each refill, so the earlier listener is let go first; otherwise one
    // tap would be handled twice.
    bar_.endTies();
    bar.onTabClicked(bar_, [this](int place) { tappedPlace(static_cast<std::size_t>(place)); });
    for (std::size_t place = 0; place < tabs.size(); ++place)
        if (const auto& redDots = tabs[place].tab.redDots; !redDots.empty())
            bindRedDot(*bar.getBtnByIndex(static_cast<int>(place)), {redDots, {-12, -12}});
}

void TabbedWindow::markPlace(std::size_t place)
{
    part<QETabBar>("tabs").setSelectIndex(static_cast<int>(place));
}

void TabbedWindow::tapped(std::size_t tab)
{
    const std::string lock = whyLocked(tab);
    if (!lock.empty())
        game.prompts->showMsg(lock);
    if (lock.empty() && tab != chosen_)
        choose(tab, {});
    else
        mark();
}

void TabbedWindow::choose(std::size_t tab, const ViewArgs& args)
{
    const WindowTab& chosen = tabs_[tab];
    if (!chosen.title.empty())
        setTitleName(chosen.title);
    const bool built = guard("page", [&] {
        // Choosing the same tab again only shows its page with the new args. chosen_ starts at 0,
        // so it is the missing page_ that gets tab 0 built the first time.
        if (tab != std::exchange(chosen_, tab) || !page_)
            open(chosen.page);
        page_->show(args.empty() ? chosen.args : args);
    });
    if (!built)
        game.prompts->showMsg("err_view");
    mark();
    tellTab();
}

// A page chosen before this moment was held back by tellTab and is reported now.
void TabbedWindow::onScaleOver()
{
    arrived_ = true;
    tellTab();
}

// The guide points at the page that it is told of, so the window has to stand still by then.
void TabbedWindow::tellTab()
{
    if (!arrived_ || !page_)
        return;
    Value fields = tabFields();
    fields.update({{"view", path()}, {"index", chosen_}});
    game.events.dispatchEvent({PlotEvent::ViewTabBarChange, fields});
}

// The page that stood there goes with all that was tied to it.
void TabbedWindow::open(const std::string& path)
{
    if (page_)
        page_->removeNow();
    page_ = &addPage(part<Node>("page"), path);
}

// The bar shows the page that is there.
void TabbedWindow::mark()
{
    // With tab 1 of four hidden, shown_ is {0, 2, 3}, so tab 2 stands at place 1.
    markPlace(static_cast<std::size_t>(std::ranges::find(shown_, chosen_) - shown_.begin()));
}

}
