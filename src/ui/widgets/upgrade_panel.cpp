/*
 * Shows one upgrade step: a sheet with lines of present and next figures, and below it the price,
 * a gate condition and a button, or a limit text in their place when there is no further step.
 * show stores the step and lays everything out anew, as gate and price decide how much height is
 * left for the sheet; a resize takes the same path and draws the lines afresh. A press works on
 * the step stored at that moment.
 */
#include "ui/widgets/upgrade_panel.h"

#include "game/game.h"
#include "ui/look.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

// From the lower edge up.
constexpr float buttonHeight = 50, gateHeight = 24, costsHeight = 94;
constexpr float restAfterPress = 0.5f;

// Where the columns stand and how wide they may be, as parts of the width.
struct Columns {
    // The rooms are greatest widths, the others places. aloneAt is for the present figure when
    // there is no further step.
    float nameRoom, figureRoom, nowAt, arrowAt, nextAt, aloneAt;
};

// Short figures leave the names more room.
Columns columnsFor(const Upgrade& upgrade)
{
    const auto isShort = [](const Upgrade::Line& line) { return std::max(line.now.size(), line.next.size()) <= 6; };
    // A heading asks for the wide figure columns even over short figures. Length is counted in
    // bytes, markup included.
    if (upgrade.now.empty() && std::ranges::all_of(upgrade.lines, isShort))
        return {0.46f, 0.16f, 0.6f, 0.73f, 0.86f, 0.76f};
    return {0.26f, 0.3f, 0.44f, 0.62f, 0.81f, 0.68f};
}

}

UpgradePanel::UpgradePanel(const Options& options)
    : options_(options), sheet_(add<Sprite>("panel_light")), costs_(add<CostRow>(CostRow::Options{})),
      gate_(add<QELabel>(TextOptions{.size = "qe_18", .face = "bold"})),
      limit_(add<QELabel>(TextOptions{.color = "darkgreen", .face = "bold"})),
      button_(add<QEButton>(QEButton::Options{.limit = restAfterPress}))
{
    costs_.name("costs");
    button_.size(180, buttonHeight).name("go");
    size(420, 320);
}

void UpgradePanel::show(Game& game, Upgrade upgrade)
{
    upgrade_ = std::move(upgrade);
    const bool goesOn = upgrade_.atLimit.empty();
    costs_.show(game, goesOn ? upgrade_.price : Items(), upgrade_.access);
    gate_.setString(upgrade_.gate).color(colorOf(upgrade_.gateOpen ? "darkgreen" : "red")).visible(goesOn);
    limit_.setString(upgrade_.atLimit);
    button_.setLabelString(upgrade_.button).onClicked([this, &game] { pressed(game); }).visible(goesOn);
    onResize();
}

// Calls a copy of the step, as a new show would replace the stored function while it runs.
// `instead` goes past the price check but not past the gate; a shut gate only gives its text as a
// message.
void UpgradePanel::pressed(Game& game)
{
    // The step may show the panel anew.
    const auto step = upgrade_.instead ? upgrade_.instead : upgrade_.go;
    if (!upgrade_.gateOpen)
        game.prompts->showMsg(upgrade_.gate);
    else if ((upgrade_.instead || checkPrice(*this, game, upgrade_.price, upgrade_.access)) && step)
        step();
}

void UpgradePanel::onResize()
{
    const float width = size().width, middle = width / 2;
    const float costsFrom = buttonHeight + (upgrade_.gate.empty() ? 6 : gateHeight + 2);
    // With a price and no gate text the costs start at 50 + 6 = 56 and the sheet at 56 + 94 + 4 =
    // 154, which leaves it 166 of a height of 320. A limit text gets the same room as the costs.
    const float sheetFrom = costsFrom + (upgrade_.price.empty() && upgrade_.atLimit.empty() ? 0 : costsHeight) + 4;
    button_.pos(middle, buttonHeight / 2);
    gate_.shrink(width).pos(middle, buttonHeight + gateHeight / 2 + 2);
    costs_.size(width, costsHeight).pos(middle, costsFrom + costsHeight / 2);
    limit_.wrap(width - 40);
    limit_.pos(middle, sheetFrom * 0.66f);
    sheet_.anchor(0, 0).pos(0, sheetFrom).size(width, std::max(0.0f, size().height - sheetFrom));
    drawLines();
}

void UpgradePanel::drawLines()
{
    sheet_.removeAllChildren();
    const bool heading = !upgrade_.now.empty();
    const auto count = static_cast<float>(upgrade_.lines.size() + heading);
    // Lines move closer when they don't fit: 7 in a sheet 166 high get (166 - 12) / 7 = 22 instead
    // of 28. The first then stands at (166 + 22 * 6) / 2 = 149, which centres the block.
    const float step = std::min(options_.lineHeight, (sheet_.size().height - 12) / std::max(1.0f, count));
    float y = (sheet_.size().height + step * (count - 1)) / 2;
    if (heading) {
        drawLine({"", upgrade_.now, upgrade_.next}, y + 2, true);
        sheet_.add<Sprite>("line").size(size().width - 32, 2).pos(size().width / 2, y - step / 2 + 1);
        y -= step;
    }
    for (const Upgrade::Line& line : upgrade_.lines) {
        drawLine(line, y, false);
        y -= step;
    }
}

void UpgradePanel::drawLine(const Upgrade::Line& line, float y, bool heading)
{
    const float width = size().width;
    const auto put = [&](const std::string& text, float at, float room, const char* color) -> Node& {
        auto& words =
            sheet_.add<QERichText>(TextOptions{.size = "qe_18", .color = color, .face = heading ? "bold" : ""});
        words.setString(text).pos(at, y);
        // Too long a text is made smaller, but a short one is never enlarged: 96 wide in a room of
        // 0.16 * 420 = 67.2 gives 0.7. The inner max keeps an empty text from dividing by zero.
        return words.setScale(std::min(1.0f, room * width / std::max(1.0f, words.size().width)));
    };
    const bool goesOn = upgrade_.atLimit.empty();
    const auto [nameRoom, figureRoom, nowAt, arrowAt, nextAt, aloneAt] = columnsFor(upgrade_);
    put(line.name, 18, nameRoom, "darkorange").anchor(0, 0.5f);
    put(line.now, width * (goesOn ? nowAt : aloneAt), figureRoom, "brown");
    if (!goesOn || line.next.empty())
        return;
    put(line.next, width * nextAt, figureRoom, heading || line.next != line.now ? "darkgreen" : "brown");
    if (!heading)
        sheet_.add<Sprite>("arrow_green").size(20, 20).pos(width * arrowAt, y);
}

}
