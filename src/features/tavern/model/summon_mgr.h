#pragma once

#include "game/server_action.h"
#include "tavern/rules/actions.h"

namespace vq
{

// An event: a summon of this `type` has brought `num` prizes.
inline constexpr const char* PUB_DRAW = "PUB_DRAW";

// The tavern: what is left of the day's summons, and the summons themselves. It keeps the bubble over the building and
// the phone's notice up to date.
class SummonMgr final : public MgrBase
{
public:
    static constexpr const char* key = "summonMgr";
    explicit SummonMgr(Game& its);

    // Nothing until the server has told. It is written again when a summon becomes free.
    Observable<std::optional<SummonAllowance>> allowance;
    // Asks for it, unless it is known.
    void requestSummonView();

    bool isFree(SummonType type) const;
    // The draws that gold can still buy today.
    int getCurSummonNum() const;
    // The key of what stands against a summon for gold; null when nothing does.
    const char* obstacleTo(SummonType type) const;

    const Request<action::lottery> requestSummon;

private:
    void take(const SummonInfo& info);
    void take(SummonType type, const Drawn& drawn);
    void publish(const SummonAllowance& fresh);

    const Request<action::viewLottery> viewLottery_;
    Owner waiting_; // for the next free summon
};

}
