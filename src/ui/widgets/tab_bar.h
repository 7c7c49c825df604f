#pragma once

#include "ui/lists/scroll_view.h"
#include "ui/widgets/label.h"

namespace vq
{

// A strip of tabs of which one is chosen; choosing it shows its page. The strip scrolls where they don't fit. Tabs
// count from 0.
class QETabBar : public Node
{
public:
    struct Options {
        std::vector<std::string> texts; // keys or finished texts, one a tab
        std::vector<std::string> icons; // pictures in front of them, or alone where the text is empty
        ScrollDirection direction = ScrollDirection::horizontal;
        std::string image; // instead of that for the direction; "_selected" behind its name is the chosen tab's
        float interval = 4;
        float least = 110; // length of a tab
        std::string font = "qe_20";

        static void fields(auto& f)
        {
            f("texts", &Options::texts);
            f("icons", &Options::icons);
            f("direction", &Options::direction);
            f("image", &Options::image);
            f("interval", &Options::interval);
            f("least", &Options::least);
            f("font", &Options::font);
        }
    };
    explicit QETabBar(const Options& options);

    // Other tabs than those of the layout. None is chosen then.
    void setTabs(const std::vector<std::string>& texts, const std::vector<std::string>& icons = {});

    // Follows each tap on another tab, and the first choice by code: a view listens, then chooses its first tab, and
    // gets its first page that way. Later choices by code only move the mark.
    void onTabClicked(Owner& owner, std::function<void(int index)> step) { clicked_.bind(owner, std::move(step)); }
    void setSelectIndex(int index);
    int getSelectIndex() const { return index_; }
    // The next choice by code counts as the first again.
    void reInitParams() { told_ = false; }

    // The tabs stay as they are, but taps on them don't count.
    void setTouchEnabled(bool enabled) { enabled_ = enabled; }
    // A tab to hang a mark on; null when there is none.
    Node* getBtnByIndex(int index);

protected:
    void onResize() override { arrange(); }

private:
    struct Tab {
        Node& node;
        Sprite& face;
        QELabel& label;
        Sprite* icon;
    };

    void add(const std::string& text, const std::string& icon);
    void arrange();
    void choose(int index, bool tell);

    Options options_;
    UIScrollView& strip_;
    std::vector<Tab> tabs_;
    Signal<int> clicked_;
    int index_ = -1;
    bool told_ = false;
    bool enabled_ = true;
};

}
