/*
 * Lays out an icon, an amount, a green extra and a plus button in one row, and repaints amount and
 * button as the player's holdings change. setNeed fills the row and ties it to one id; onResize
 * places the parts from left to right.
 */
#include "ui/widgets/resource_num.h"

#include "game/game.h"
#include "ui/look.h"
#include "ui/widgets/cost_row.h"

namespace vq
{

namespace
{

constexpr Size purseSize{190, 40};
constexpr float purseGap = 8;
constexpr float amountWidth = 66; // so that the buttons of several stand below each other

}

QEResourceNumBtn::QEResourceNumBtn(const Options& options)
    : options_(options), icon_(add<Sprite>()),
      number_(add<QELabel>(TextOptions{.size = options.font, .color = options.color})),
      extra_(add<QELabel>(TextOptions{.size = options.font, .color = "green"})),
      more_(add<QEButton>(QEButton::Options{.image = "plus"}))
{
    size(purseSize);
}

void QEResourceNumBtn::setNeed(Game& game, const std::string& id, std::int64_t num, std::int64_t add)
{
    // Only money and resources are painted this small.
    icon_.picture(Pictures::current().has(id + "_40_40") ? id + "_40_40" : id + "_80_80");
    icon_.size(purseSize.height, purseSize.height);
    number_.plain(convertNumber(static_cast<double>(num)));
    extra_.plain(add > 0 ? "(+" + convertNumber(static_cast<double>(add)) + ")" : "");
    more_.onClicked([&game, id, num] { showWayTo(game, id, num); });
    // Without this the id of an earlier call would go on colouring the new amount.
    purse_.end();
    bindHeld(game, purse_, id, [this, num](std::int64_t held) {
        // With options_.button off, the amount counts as covered whatever is held.
        const bool enough = !options_.button || held >= num;
        number_.color(colorOf(enough ? options_.color : "red"));
        more_.visible(!enough);
    });
    // New texts have new widths, so the row is laid out again though its size is the same.
    onResize();
}

void QEResourceNumBtn::onResize()
{
    const float middle = size().height / 2, words = icon_.size().width + purseGap;
    icon_.pos(icon_.size().width / 2, middle);
    number_.anchor(0, 0.5f).pos(words, middle);
    extra_.anchor(0, 0.5f).pos(words + number_.size().width + purseGap, middle);
    const float end = (extra_.text().empty() ? number_ : extra_).bounds().right() + purseGap;
    // With words at 48, the button starts at 48 + 66 = 114; a number 80 wide ends at 128 and
    // pushes it to 136.
    more_.pos(std::max(words + amountWidth, end) + more_.size().width / 2, middle);
}

}
