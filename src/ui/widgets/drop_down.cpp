/*
 * Shows the choice made in a row, and opens the list of choices on a sheet that catches taps
 * beside it. list_ refers to that sheet, so it also tells whether the list is open, and removing
 * the sheet takes the list along. A tapped entry closes the list and goes through `onItemSelect`,
 * which tells listeners only of a change.
 */
#include "ui/widgets/drop_down.h"

#include "game/device.h"
#include "scene/stage.h"

namespace vq
{

namespace
{

constexpr float sides = 14;
constexpr float arrowRoom = 34;
constexpr int openZ = 100;

// A choice in the list.
Value rowLayout(float height)
{
    Value row = Value::parse(R"({ "children": [
        { "picture": "back", "source": "row", "at": ["centre", "centre"], "size": ["full", "full"] },
        { "label": "text", "anchor": "left", "at": ["left+14", "centre"], "color": "brown" } ] })");
    row["size"] = {"full", height};
    return row;
}

}

QEDropDownList::QEDropDownList(const Options& options)
    : options_(options), face_(add<Sprite>("input")),
      label_(add<QELabel>(TextOptions{.text = options.text, .color = "brown", .align = "left"})),
      arrow_(add<Sprite>("open_list"))
{
    label_.anchor(0, 0.5f);
    size(220, 40);
    onClick([this](const Touch&) {
        Device::current().music.playEffect("click_button_public");
        showDropDownList(!list_);
    });
}

void QEDropDownList::onResize()
{
    const auto [width, height] = size();
    face_.size(size()).pos(width / 2, height / 2);
    arrow_.pos(width - arrowRoom / 2 - 4, height / 2);
    // At a width of 220 the text gets 172: 14 go to the margin and 34 to the arrow.
    label_.shrink(width - sides - arrowRoom).pos(sides, height / 2);
}

void QEDropDownList::setTexts(std::vector<std::string> texts)
{
    options_.texts = std::move(texts);
    // An open list would still show the old texts.
    showDropDownList(false);
    setCurSelectIndex(-1);
}

void QEDropDownList::onItemSelect(int index)
{
    if (index == index_)
        return;
    setCurSelectIndex(index);
    selected_.raise(index);
}

void QEDropDownList::setCurSelectIndex(int index)
{
    index_ = index;
    // An index outside the texts, such as -1, shows the text for no choice, but is still kept in
    // index_.
    const bool chosen = index >= 0 && static_cast<std::size_t>(index) < options_.texts.size();
    label_.setString(chosen ? options_.texts[static_cast<std::size_t>(index)] : options_.text);
}

void QEDropDownList::showDropDownList(bool open)
{
    // This also keeps the removal below from meeting an empty list_.
    if (open == bool(list_))
        return;
    arrow_.rotation(open ? 180 : 0);
    z(open ? openZ : 0);
    if (!open)
        return std::exchange(list_, {})->removeSelf();

    // A tap beside the list closes it, and so does the back key.
    Node& sheet = add<Node>();
    list_ = sheet;
    // Centred on the row and twice the stage in size, it covers the screen wherever on it the row
    // stands.
    sheet.size(stage()->size().width * 2, stage()->size().height * 2).pos(size().width / 2, size().height / 2).z(-1);
    sheet.onTouch([this](Touch& touch) {
        if (touch.began())
            showDropDownList(false);
        return true;
    });
    sheet.onKey([this](const std::string& key) {
        if (key == "back")
            showDropDownList(false);
        return key == "back";
    });

    const float rowHeight = size().height;
    // With rows 40 high and room for 6, 3 texts make 120 and 10 texts make 240.
    const float height =
        rowHeight * std::min(static_cast<float>(options_.texts.size()), static_cast<float>(options_.rows));
    auto& list = sheet.add<QEScrollList>(QEScrollList::Options{.row = rowLayout(rowHeight), .bar = true});
    // Above the row where there is no room below it.
    const bool below = worldOf({}).y > height;
    list.anchor(0, below ? 1 : 0).size(size().width, height);
    list.pos(sheet.fromWorld(worldOf({0, below ? 0 : size().height})));
    list.show(options_.texts, [this](ListRow& row, const std::string& text) {
        const int index = std::stoi(row.key());
        row.label("text").setString(text).shrink(row.size().width - 2 * sides);
        row.picture("back").picture(index == index_ ? "row_selected" : "row").size(row.size());
        row.onClicked([this, index] {
            // Closed before the choice is told, so a listener meets a closed list.
            showDropDownList(false);
            onItemSelect(index);
        });
    });
    list.scrollToItem(std::to_string(index_));
}

}
