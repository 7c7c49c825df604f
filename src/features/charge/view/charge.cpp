#include "charge/view/charge.h"

#include "charge/model/charge_mgr.h"
#include "charge/view/pages.h"
#include "game/lang_manager.h"

namespace vq
{

std::string productName(const std::string& id, const Product& product)
{
    return product.type == "payment" ? tr("recharge_tips4", product.diamond) : tr(product.type + "_" + id);
}

void registerCharge(Features& features)
{
    features.manager<ChargeMgr>(true);
    registerChargeMain(features);
    features.inEveryScene.push_back(openDesktopStore);
}

}
