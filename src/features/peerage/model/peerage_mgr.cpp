/*
 * Keeps the lord's title and prestige as the server tells them. Answers about them and pushed
 * gains both end in told, which sets `nobility`; a gain is also announced on the event bus and,
 * once the guide is over, opened as news.
 */
#include "peerage/model/peerage_mgr.h"

#include "bag/model/gained.h"
#include "game/pushes.h"
#include "task/model/task_mgr.h"

namespace vq
{

// clang-format off
PeerageMgr::PeerageMgr(Game& its)
    : MgrBase(its, "app.Mgr.PeerageMgr"),
      getNobilityView(*this, {.done = [this](auto&, auto& view) { told(view.nobility); }}),
      showNobility(*this, {.done = [this](auto& order, auto&) { told({nobility->lv, nobility->exp, order.show}); }}),
      nobilityShop(*this, {.done = [this](auto&, auto& bought) { showRewards(game, {bought.item_list}); }}),
      viewAtLogin_(*this, {.done = [this](auto&, auto& view) { told(view.nobility); }, .silent = true})
// clang-format on
{
    onPush(*this, push::commonRefresh, [this](const Value& info) {
        if (readWire<CommonRefresh>(info).type == static_cast<int>(COM_REFRESH_TYPE::PEERAGE_ADD))
            gained(readWire<PrestigeGained>(info));
    });
}

// The sign-in doesn't wait for it.
void PeerageMgr::onLogin(const LoginBlocks&, Hold)
{
    viewAtLogin_();
}

void PeerageMgr::told(Nobility now)
{
    // A title outside the table is brought into it: 0 becomes 1.
    now.lv = std::clamp(now.lv, 1, topPeerage(game.device.tables));
    nobility = now;
}

void PeerageMgr::gained(const PrestigeGained& gain)
{
    // `exp` already includes the gain. If title 2 needs 100, then 120 after a gain of 50 means 70
    // before: former 1, reached 2.
    const int former = peerageAt(game.device.tables, gain.exp - gain.add_exp);
    const int reached = peerageAt(game.device.tables, gain.exp);
    // Before the event, so that its listeners find the new standing.
    told({reached, gain.exp, gain.show});
    game.events.dispatchEvent(
        {GET_LORD_PRESTIGE, {{"isGetNewPeerage", reached > former}, {"peerLv", gain.lv}, {"addExp", gain.add_exp}}});
    if (game.get<TaskMgr>().isGuideTaskOver())
        game.scenes.openSeq(newsView, PrestigeNews{reached, gain.add_exp, former});
}

}
