/*
 * Sets up the shop: its manager, its main view and the per-scene desktop store step.
 */
#include "charge/view/charge.h"

#include "charge/model/charge_mgr.h"
#include "charge/view/pages.h"

namespace vq
{

void registerCharge(Features& features)
{
    features.manager<ChargeMgr>(true);
    registerChargeMain(features);
    features.inEveryScene.push_back(openDesktopStore);
}

}
