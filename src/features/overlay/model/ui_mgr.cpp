/*
 * Keeps what the overlay's views share and decides which icons stand.
 */
#include "overlay/model/ui_mgr.h"

#include "game/game.h"

namespace vq
{

CommunicateUIMgr::CommunicateUIMgr(Game& its)
    : MgrBase(its, "app.Mgr.CommunicateUIMgr"), hiding_([this](bool held) { hidden = held; })
{
    // Developers go from world to world.
    if (game.device.config.isDeveloperBuild())
        offers.set("SVCH", {});
    if (!game.device.config.GROUP_PAGE_URL.empty())
        offers.set("FACEBOOK", {});
}

void CommunicateUIMgr::offer(const std::string& icon, bool isThere)
{
    // An entry that is already there stays as it is, so a plain offer doesn't wipe out a countdown
    // or picture set by its feature.
    if (!isThere)
        offers.remove(icon);
    else if (!offers.contains(icon))
        offers.set(icon, {});
}

void CommunicateUIMgr::clearMore(Node& whose, std::function<void()> then)
{
    // With the row away `then` runs at once, otherwise after the 0.3 seconds of its slide, as a
    // delayed call of `whose`.
    if (!moreOpen)
        return then();
    moreOpen = false;
    whose.performWithDelay(std::move(then), moreSlide);
}

Node* CommunicateUIMgr::getIcon(std::string_view name) const
{
    const auto found = icons.find(name);
    return found == icons.end() ? nullptr : found->second.get();
}

std::vector<std::string> CommunicateUIMgr::getCfgByDir(IconBar bar, std::string_view sceneId) const
{
    std::vector<std::string> keys = game.unlocks.getKeyByDirection(bar, sceneId);
    std::erase_if(keys, [this](const std::string& each) { return !stands(each); });
    return keys;
}

bool CommunicateUIMgr::stands(const std::string& iconKey) const
{
    // An icon needs a row in the table and must pass each test: offer, store and unlocking.
    const MainIcon* icon = game.device.tables.get<MainIcon>().find(iconKey);
    return icon && (!icon->offered || offers.contains(iconKey)) &&
           (icon->channel.empty() || icon->channel == game.device.platform->channelType()) &&
           game.unlocks.whyLocked(iconKey).empty();
}

}
