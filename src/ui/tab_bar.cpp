/*
 * Lays tabs of one common size in a scrolling strip, across or down a side, and keeps at most one
 * chosen. Clicks and setSelectIndex both end in choose, which repaints the tabs, scrolls to the
 * chosen one and, where asked, raises clicked_. Setting new tabs builds the nodes anew and forgets
 * the choice.
 */
#include "ui/tab_bar.h"

#include "game/device.h"
#include "ui/look.h"

namespace vq
{

namespace
{

constexpr float sides = 14; // free at both ends of a tab
constexpr float iconGap = 6;
constexpr float iconRoom = 10; // above and below, together

}

QETabBar::QETabBar(const Options& options)
    : options_(options), strip_(Node::add<UIScrollView>(UIScrollView::Options{.direction = options.direction}))
{
    strip_.anchor(0, 0);
    if (options_.image.empty())
        options_.image = options_.direction == ScrollDirection::vertical ? "side_tab" : "tab";
    setTabs(options.texts, options.icons);
}

void QETabBar::setTabs(const std::vector<std::string>& texts, const std::vector<std::string>& icons)
{
    // tabs_ holds references to these nodes, so it has to be emptied along with them.
    strip_.content().removeAllChildren();
    tabs_.clear();
    index_ = -1;
    told_ = false;
    for (std::size_t i = 0; i < std::max(texts.size(), icons.size()); ++i)
        add(i < texts.size() ? texts[i] : "", i < icons.size() ? icons[i] : "");
    arrange();
}

void QETabBar::add(const std::string& text, const std::string& icon)
{
    Node& node = strip_.content().add<Node>();
    Sprite& face = node.add<Sprite>(options_.image);
    QELabel& label = node.add<QELabel>(TextOptions{.text = text, .size = options_.font, .face = "bold"});
    tabs_.push_back({node, face, label, icon.empty() ? nullptr : &node.add<Sprite>(icon)});
    // The index is fixed by the place in tabs_, so tabs can only be replaced all together.
    node.onClick([this, index = static_cast<int>(tabs_.size()) - 1](const Touch&) {
        if (!enabled_ || index == index_)
            return;
        Device::current().music.playEffect("click_button_public");
        choose(index, true);
    });
}

// All tabs get the length of the longest.
void QETabBar::arrange()
{
    const bool upright = options_.direction == ScrollDirection::vertical;
    Size each = upright ? Size{size().width, options_.least} : Size{options_.least, size().height};
    // Only shrinks: in a tab 50 high, an icon of 80 gets 40 / 80 = 0.5.
    auto iconScale = [&](const Tab& tab) { return std::min(1.0f, (each.height - iconRoom) / tab.icon->size().height); };
    auto partsWidth = [&](const Tab& tab) {
        const float text = tab.label.text().empty() ? 0 : tab.label.textSize().width;
        return text + (tab.icon ? tab.icon->size().width * iconScale(tab) + (text > 0 ? iconGap : 0) : 0);
    };
    if (!upright)
        for (const Tab& tab : tabs_)
            each.width = std::max(each.width, partsWidth(tab) + 2 * sides);

    const float count = static_cast<float>(tabs_.size());
    const float step = (upright ? each.height : each.width) + options_.interval;
    // No interval follows the last tab; the max keeps an empty bar at 0 instead of minus one
    // interval.
    const float length = std::max(0.0f, count * step - options_.interval);
    strip_.size(size());
    strip_.contentSize(upright ? Size{size().width, length} : Size{length, size().height});
    strip_.setScrollEnabled(length > (upright ? size().height : size().width));

    float start = 0;
    for (const Tab& tab : tabs_) {
        const float half = (upright ? each.height : each.width) / 2;
        // y grows upwards, so a side bar counts down from its length: three tabs of 60 with 5
        // between make 190 and stand at 160, 95 and 30.
        tab.node.size(each).pos(upright ? Vec2{each.width / 2, length - start - half}
                                        : Vec2{start + half, each.height / 2});
        tab.face.size(each).pos(each.width / 2, each.height / 2);
        // Along a side, a long word shrinks.
        const float fit = std::min(1.0f, (each.width - 2 * sides) / std::max(1.0f, partsWidth(tab)));
        // In a tab 120 wide, parts of 115 get a fit of 92 / 115 = 0.8, and left becomes 14.
        float left = (each.width - partsWidth(tab) * fit) / 2;
        if (tab.icon) {
            const float scale = iconScale(tab) * fit, width = tab.icon->size().width * scale;
            tab.icon->setScale(scale).pos(left + width / 2, each.height / 2);
            left += width + iconGap * fit;
        }
        tab.label.setScale(fit).pos(left + tab.label.textSize().width * fit / 2, each.height / 2);
        start += step;
    }
}

Node* QETabBar::getBtnByIndex(int index)
{
    return index >= 0 && static_cast<std::size_t>(index) < tabs_.size() ? &tabs_[static_cast<std::size_t>(index)].node
                                                                        : nullptr;
}

void QETabBar::setSelectIndex(int index)
{
    // Listeners hear of a choice made here only if none has been told since setTabs; later ones
    // just repaint and scroll.
    choose(index, !told_);
}

void QETabBar::choose(int index, bool tell)
{
    index_ = index;
    for (std::size_t i = 0; i < tabs_.size(); ++i) {
        const bool chosen = static_cast<int>(i) == index;
        const Tab& tab = tabs_[i];
        tab.face.picture(chosen ? options_.image + "_selected" : options_.image).size(tab.node.size());
        tab.label.color(colorOf(chosen ? "darkbrown" : "ricewhite"));
        tab.node.z(chosen);
    }
    const Node* const tab = getBtnByIndex(index);
    // An index without a tab, like -1, leaves none chosen and does not use up the first telling.
    if (!tab)
        return;
    strip_.scrollToNode(*tab, stage() ? 0.2 : 0);
    if (!tell)
        return;
    // Set before the raise, so that a listener which calls setSelectIndex in turn does not raise
    // it again.
    told_ = true;
    clicked_.raise(index);
}

}
