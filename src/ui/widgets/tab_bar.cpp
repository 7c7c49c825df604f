#include "ui/widgets/tab_bar.h"

#include "game/device.h"
#include "ui/look.h"

#include <numeric>

namespace vq
{

namespace
{

constexpr float tabSides = 24;      // free at both ends of a tab, so that a red dot covers no letter
constexpr float leastLeft = 8;      // at the left end where room is scarce; the right one, with the red dot, stays
constexpr float mostSmaller = 0.2f; // so much smaller texts may get before the strip scrolls
constexpr float tabIconGap = 6;
constexpr float iconRoom = 10;  // above and below, together
constexpr float foldedRoom = 8; // the same for a text of several lines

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
    node.onClick([this, index = static_cast<int>(tabs_.size()) - 1](const Touch&) {
        if (!enabled_ || index == index_)
            return;
        Device::current().music.playEffect("click_button_public");
        choose(index, true);
    });
}

// All tabs get the length of the longest. Where the strip is too short for that, each gets its own length, a little
// more or less so that they fill the strip. Where much is missing, the strip scrolls.
void QETabBar::arrange()
{
    const bool upright = options_.direction == ScrollDirection::vertical;
    const float height = upright ? options_.least : size().height;
    auto iconScale = [&](const Tab& tab) { return std::min(1.0f, (height - iconRoom) / tab.icon->size().height); };
    auto partsWidth = [&](const Tab& tab) {
        const float text = tab.label.text().empty() ? 0 : tab.label.textSize().width;
        return text + (tab.icon ? tab.icon->size().width * iconScale(tab) + (text > 0 ? tabIconGap : 0) : 0);
    };

    const float room = upright ? size().height : size().width, count = static_cast<float>(tabs_.size());
    std::vector<float> lengths;
    for (const Tab& tab : tabs_)
        tab.label.shrink(0);
    for (const Tab& tab : tabs_)
        lengths.push_back(upright ? height : std::max(options_.least, partsWidth(tab) + 2 * tabSides));
    auto whole = [&] { return std::accumulate(lengths.begin(), lengths.end(), (count - 1) * options_.interval); };
    const float left = room - whole();
    const float longest = tabs_.empty() ? 0 : std::ranges::max(lengths);
    const bool alike = upright || count * (longest + options_.interval) - options_.interval <= room;
    for (float& length : lengths)
        length = alike ? longest : length + std::max(leastLeft - tabSides, left / count);
    float words = 0;
    for (const Tab& tab : tabs_)
        words += partsWidth(tab);
    if (const float over = whole() - room; !upright && over > 0 && over <= mostSmaller * words)
        for (std::size_t i = 0; i < tabs_.size(); ++i)
            lengths[i] -= over * partsWidth(tabs_[i]) / words;

    const float end = std::max(0.0f, whole());
    strip_.size(size());
    strip_.contentSize(upright ? Size{size().width, end} : Size{end, size().height});
    strip_.setScrollEnabled(end > room + 1);

    float start = 0;
    for (std::size_t i = 0; i < tabs_.size(); ++i) {
        const Tab& tab = tabs_[i];
        const float half = lengths[i] / 2, width = upright ? size().width : lengths[i];
        tab.node.size(width, height)
            .pos(upright ? Vec2{width / 2, end - start - half} : Vec2{start + half, height / 2});
        tab.face.size(width, height).pos(width / 2, height / 2);
        // What is too long for its tab takes two lines, and a long word shrinks.
        const float inside = width - leastLeft - tabSides, over = partsWidth(tab) - inside;
        if (over > 0 && tab.label.textSize().width > over)
            tab.label.shrink(tab.label.textSize().width - over, height - foldedRoom);
        const float fit = std::min(1.0f, inside / std::max(1.0f, partsWidth(tab)));
        const float parts = partsWidth(tab) * fit;
        float at = std::min((width - parts) / 2, width - tabSides - parts);
        if (tab.icon) {
            const float scale = iconScale(tab) * fit, iconWidth = tab.icon->size().width * scale;
            tab.icon->setScale(scale).pos(at + iconWidth / 2, height / 2);
            at += iconWidth + tabIconGap * fit;
        }
        tab.label.setScale(fit).pos(at + tab.label.textSize().width * fit / 2, height / 2);
        start += lengths[i] + options_.interval;
    }
}

Node* QETabBar::getBtnByIndex(int index)
{
    return index >= 0 && static_cast<std::size_t>(index) < tabs_.size() ? &tabs_[static_cast<std::size_t>(index)].node
                                                                        : nullptr;
}

void QETabBar::setSelectIndex(int index)
{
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
    if (!tab)
        return;
    // In the middle, with its neighbours beside it, the player sees that there are more.
    const Vec2 fromTop{tab->pos().x, strip_.content().size().height - tab->pos().y};
    strip_.scrollTo(strip_.scrolled()); // ends its way to another tab: a tap may have found that locked
    strip_.scrollTo(fromTop - size().vec() * 0.5f, stage() ? 0.2 : 0);
    if (!tell)
        return;
    told_ = true;
    clicked_.raise(index);
}

}
