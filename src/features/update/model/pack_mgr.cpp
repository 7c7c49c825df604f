/*
 * Keeps the large pack on offer until the whole pack is here and its reward is booked, checking
 * again when the pack's state or the player's download record changes.
 */
#include "update/model/pack_mgr.h"

#include "bag/model/gained.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

PackMgr::PackMgr(Game& its)
    : MgrBase(its, "app.View.BigPackage"),
      getReward(*this, {.done = [this](auto&, auto& told) { showRewards(game, {told.reward_list}); }})
{
}

void PackMgr::onLogin(const LoginBlocks&, Hold)
{
    game.user.actorInfo.download.bind(*this, [this](int) { offer(); });
    game.get<LargePack>().state.bindWrites(*this, [this](LargePack::State) { offer(); });
}

// Level, pack and missing reward must all hold here, whereas offer leaves the level out.
bool PackMgr::rewardWaits() const
{
    return game.unlocks.reaches(Fact::lordLevel, unlockLevel) && game.get<LargePack>().isHere(mainPart) &&
           !hasPackReward(game.books);
}

void PackMgr::offer()
{
    const bool isOver = game.get<LargePack>().isHere(mainPart) && hasPackReward(game.books);
    game.get<CommunicateUIMgr>().offer("DOWNLOAD_REWARD", !isOver);
}

}
