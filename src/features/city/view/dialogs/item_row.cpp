/*
 * Fills one list row in a single pass from the player's stock and a price, and hands the same
 * callback to both buttons, of which one shows at a time.
 */
#include "city/view/dialogs/item_row.h"

#include "game/game.h"
#include "ui/icons/icon.h"
#include "ui/look.h"
#include "ui/tips/tips_items.h"

namespace vq
{

void showItemRow(ListRow& row, Game& game, const std::string& id, std::int64_t price, std::function<void()> use)
{
    const std::int64_t held = game.books.count(id);
    const bool forSale = held == 0 && price > 0;
    row.part<QEIcons>("icon").show({.id = id, .num = held});
    row.label("name").tr("item_name_" + id);
    row.label("about").plain(itemDescription(id)).wrap(row.size().width - 290);
    // With none held and no price this button stays, disabled; with 3 held it is enabled, whatever
    // the price.
    row.button("use").onClicked(use).setIsEnabled(held > 0).visible(!forSale);
    row.button("buy").onClicked(use).setLabelString(textOf(price)).visible(forSale);
    row.button("buy").label().color(colorOf(game.user.checkItem("D", price) ? "white" : "red"));
    row.part<Node>("bar").visible(false);
    row.part<Node>("chosen").visible(false);
}

}
