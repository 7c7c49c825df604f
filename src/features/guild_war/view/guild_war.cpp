/*
 * Hands the guild war's manager, battlefield scene, shop window, panel and other windows to the
 * feature registry in one call.
 */
#include "guild_war/view/guild_war.h"

#include "guild_war/view/war_scene.h"
#include "shop/view/shop.h"

namespace vq
{

void registerGuildWar(Features& features)
{
    features.manager<GuildWarMgr>();
    features.scene<GuildWarScene>(GuildWarMgr::SCENE, {"hub_floors*", "hub_things*", "guild_war*"});
    registerShopWindow(features, GuildWarMgr::SHOP);
    registerWarPanel(features);
    registerWarWindows(features);
}

}
