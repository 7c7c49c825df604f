#pragma once

#include "ui/view.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

// A page of a window and the tab that leads to it.
struct WindowTab {
    std::string text;
    std::string icon;
    std::string title; // of the window while the page stands there; none leaves it as it is
    std::string page;  // the path of the view that stands there
    ViewArgs args;     // what that is shown with

    std::function<bool()> shown; // without it the tab always is
    std::string unlock;          // the feature that has to be open for it; a locked tab says why it is
    std::vector<RedDotId> redDots;
};

// What a tabbed window is opened with.
struct AtTab {
    int tab = 0;   // counted from 0 over all tabs, also those that aren't shown
    ViewArgs args; // for its page, in place of those of the tab

    static void fields(auto& f) { f("tab", &AtTab::tab); }
};

// A dialog of several pages. Only the chosen one exists: it is built when it is chosen and goes, with all that was tied
// to it, when another one is.
//
//     void build() override
//     {
//         setTitleName("word_guild");
//         setTabs({{.text = "word_members", .page = "app.guild.view.Members"},
//                  {.text = "word_shop", .page = "app.guild.view.Shop", .unlock = "GUILD_SHOP"}});
//     }
class TabbedWindow : public View
{
public:
    explicit TabbedWindow(Game& its, std::string layoutName = "tabbed_window") : View(its, std::move(layoutName)) {}

    void show(const ViewArgs& args) override;

    // Null when it couldn't be built.
    View* page() const { return page_.get(); }

protected:
    void setTabs(std::vector<WindowTab> tabs) { tabs_ = std::move(tabs); }
    // Call it when a tab may have come or gone. The page stays, unless its own tab has gone.
    void updateTabs();
    // What the guide hears of a page beside the window and the tab.
    virtual Value tabFields() const { return Value::object(); }

    void onScaleOver() override;

    // For a window whose bar is not the layout's "tabs". A place counts the tabs that are shown.
    struct BarTab {
        const WindowTab& tab;
        bool locked;
    };
    virtual void makeBar(const std::vector<BarTab>& tabs);
    virtual void markPlace(std::size_t place);
    void tappedPlace(std::size_t place) { tapped(shown_.at(place)); }

private:
    std::string whyLocked(std::size_t tab) const;
    void fillBar();
    void tapped(std::size_t tab);
    void choose(std::size_t tab, const ViewArgs& args);
    void open(const std::string& path);
    void mark();
    void tellTab();

    std::vector<WindowTab> tabs_;
    std::vector<std::size_t> shown_; // those in the bar
    std::size_t chosen_ = 0;
    bool arrived_ = false;
    Weak<View> page_;
    Owner bar_; // for what the tabs in the bar listen to
};

}
