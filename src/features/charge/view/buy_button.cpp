/*
 * Ties a button's label, enabled state and click to what ChargeMgr and the purchases say about one
 * product.
 */
#include "charge/view/buy_button.h"

#include "charge/model/charge_mgr.h"
#include "game/purchases.h"
#include "ui/widgets/button.h"

namespace vq
{

void sellWith(QEButton& button, Game& game, const Product& product, int diamonds)
{
    ChargeMgr& charge = game.get<ChargeMgr>();
    // The click comes after this call has returned, so it keeps its own id.
    const std::string id = product.Android_id;
    button.setLabelString(game.device.purchases->isUnderWay(id) ? "charge_paying" : charge.priceOf(product))
        .setIsEnabled(charge.whyNot(id).empty())
        .onClicked([&charge, id, diamonds] { charge.buyItem(id, diamonds); });
}

}
