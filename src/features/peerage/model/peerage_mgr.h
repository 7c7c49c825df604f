#pragma once

#include "game/server_action.h"
#include "peerage/rules/actions.h"

namespace vq
{

// What the news of a gain is opened with.
struct PrestigeNews {
    int lv = 1;
    std::int64_t addExp = 0;
    int formerLv = 1; // below `lv` when the gain has brought a new title
};

// The lord's title and prestige, as the server last told them, and what he can ask for as a peer.
class PeerageMgr final : public MgrBase
{
public:
    static constexpr const char* key = "PeerageMgr";
    static constexpr const char* newsView = "app.View.Peerage.AddPeerageValueView";
    explicit PeerageMgr(Game& its);

    // On the game's event bus after each gain: isGetNewPeerage, peerLv, addExp.
    static constexpr auto GET_LORD_PRESTIGE = "get_lord_prestige";

    Observable<Nobility> nobility;

    const Request<action::viewNobility> getNobilityView;
    const Request<action::showNobility> showNobility;
    const Request<action::buyAsPeer> nobilityShop;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void told(Nobility now);
    void gained(const PrestigeGained& gain);

    const Request<action::viewNobility> viewAtLogin_;
};

}
