/*
 * Builds a row or column of tick boxes or radio buttons and keeps their state in boxes_. A tap
 * goes through press() to setCheckedAt(), which changes the state and lets refresh() redraw the
 * marks; then changed_ tells the listeners. Data from outside enters at setCheckedAt() and so
 * makes no sound and raises no signal.
 */
#include "ui/widgets/check_box.h"

#include "game/device.h"

namespace vq
{

namespace
{

constexpr float wordGap = 8;
constexpr float disabledOpacity = 120;

}

QECheckBoxGroup::QECheckBoxGroup(const Options& options) : radio_(options.radio), row_(add<Node>())
{
    Vec2 end;
    Size whole;
    for (const std::string& text : options.texts) {
        Node& node = row_.add<Node>();
        Sprite& mark = node.add<Sprite>(radio_ ? "radio" : "check");
        // boxes_ gets its new entry at the end of the loop, so its size is the index of the box
        // being made. Texts beyond the end of `colors` take the common color.
        const std::string& color =
            boxes_.size() < options.colors.size() ? options.colors[boxes_.size()] : options.color;
        QELabel& words =
            node.add<QELabel>(TextOptions{.text = text, .size = options.font, .color = color, .align = "left"});
        const float textStart = mark.size().width + wordGap;
        node.size(text.empty() ? mark.size().width : textStart + words.textSize().width,
                  std::max(mark.size().height, words.textSize().height));
        mark.pos(mark.size().width / 2, node.size().height / 2);
        words.anchor(0, 0.5f).pos(textStart, node.size().height / 2);
        // Columns grow downwards from the top, which is known once all are there.
        node.anchor(0, 1).pos(end);
        // In a column end.y runs below zero. Two boxes 30 high with a gap of 24 have their tops at
        // 0 and -54, so the height is 30 + 54 = 84; the loop below lifts them to 84 and 30, and
        // the last one ends at 0.
        whole = {std::max(whole.width, end.x + node.size().width), std::max(whole.height, node.size().height - end.y)};
        end += options.column ? Vec2{0, -node.size().height - options.gap} : Vec2{node.size().width + options.gap, 0};

        node.onClick([this, index = static_cast<int>(boxes_.size())](const Touch&) { press(index); });
        boxes_.push_back({&node, &mark});
    }
    for (const Box& box : boxes_)
        box.node->pos(box.node->pos() + Vec2{0, whole.height});
    if (radio_ && !boxes_.empty())
        boxes_.front().checked = true;
    row_.anchor(0, 0.5f).size(whole);
    size(whole);
    refresh();
}

// Words that are too long for the place make everything smaller.
void QECheckBoxGroup::onResize()
{
    // A row 400 wide in a place of 300 is scaled to 0.75; one that fits keeps its size. The inner
    // max avoids a division by zero when there are no boxes.
    row_.pos(0, size().height / 2).setScale(std::min(1.0f, size().width / std::max(1.0f, row_.size().width)));
}

QECheckBoxGroup& QECheckBoxGroup::onSelectChanged(Owner& owner, std::function<void(int, bool)> handler)
{
    changed_.bind(owner, std::move(handler));
    return *this;
}

void QECheckBoxGroup::press(int index)
{
    const Box& box = boxAt(index);
    // A tap on the chosen radio button does nothing, so the player can't leave the group without a
    // choice.
    if (!box.enabled || (radio_ && box.checked))
        return;
    Device::current().music.playEffect("click_button_public");
    setCheckedAt(index, !box.checked);
    // `box` refers into boxes_, so this is already the new state.
    changed_.raise(index, box.checked);
}

QECheckBoxGroup& QECheckBoxGroup::setCheckedAt(int index, bool checked)
{
    // at() throws for an index out of range before anything has changed.
    Box& chosen = boxes_.at(static_cast<std::size_t>(index));
    if (radio_ && checked)
        for (Box& box : boxes_)
            box.checked = false;
    chosen.checked = checked;
    refresh();
    return *this;
}

std::vector<int> QECheckBoxGroup::getSelectedInfo() const
{
    std::vector<int> chosen;
    for (int i = 0; i < static_cast<int>(boxes_.size()); ++i)
        if (boxAt(i).checked)
            chosen.push_back(i);
    return chosen;
}

QECheckBoxGroup& QECheckBoxGroup::setEnabledAt(int index, bool enabled)
{
    boxes_.at(static_cast<std::size_t>(index)).enabled = enabled;
    refresh();
    return *this;
}

void QECheckBoxGroup::refresh()
{
    const std::string picture = radio_ ? "radio" : "check";
    for (const Box& box : boxes_) {
        box.mark->picture(picture + (box.checked ? "_on" : ""));
        box.node->opacity(box.enabled ? 255 : disabledOpacity);
    }
}

}
