/*
 * Draws a rank place from three sprites: a frame, the item and a sign. show() chooses pictures and
 * visibility from the slot's state and the brief option, then lays the sprites out by the node's
 * width through onResize().
 */
#include "hero/view/rank_slot.h"

#include "core/levels.h"
#include "game/game.h"
#include "hero/rules/ranks.h"
#include "scene/gpu/filters.h"

namespace vq
{

HeroMitItem::HeroMitItem(const Options& options)
    : brief_(options.brief), frame_(add<Sprite>()), item_(add<Sprite>()), sign_(add<Sprite>())
{
    size(64, 64);
}

void HeroMitItem::show(Game& game, const Hero& hero, int position)
{
    // By state, from NO_ITEM on.
    constexpr std::array signs{"hero_gray_ask", "hero_yellow_add", "hero_green_add", "", "hero_yellow_ask"};
    Tables& tables = game.device.tables;
    state_ = slotState(tables, game.books.mine<Bag>(), hero, position);
    const bool worn = state_ == MitState::HAS_USER;
    const std::string& item = rankOf(tables, hero).item(position);
    const MilitaryQuality* rank = reachedRow(tables.get<MilitaryQuality>(), hero.military_lv);

    // A worn item's frame has the quality of the hero's present rank, not that of the item.
    frame_.picture(worn && rank ? fmt::format("mit_qlt_{}", rank->quality) : "mit_empty");
    if (item_.visible(!item.empty() && (worn || !brief_)).visible())
        item_.picture(item + "_80_80").filter(worn ? Filter() : greyFilter()).opacity(worn ? 255 : 150);
    if (sign_.visible(!worn && !(brief_ && state_ == MitState::NO_ITEM)).visible())
        sign_.picture(signs.at(static_cast<std::size_t>(state_) - 1));
    onResize();
}

void HeroMitItem::onResize()
{
    const Vec2 middle = size().vec() * 0.5f;
    // At a side of 64 the sign measures 28.8 and is centred at (51.04, 12.96), in a corner; in
    // brief form it measures 51.2 and sits in the middle.
    const float side = size().width, sign = brief_ ? side * 0.8f : side * 0.45f;
    frame_.size(side, side).pos(middle);
    item_.size(side * 0.9f, side * 0.9f).pos(middle);
    sign_.size(sign, sign).pos(brief_ ? middle : Vec2{side - sign * 0.45f, sign * 0.45f});
}

}
