#pragma once

#include "escort/rules/escort.h"
#include "game/server_action.h"

namespace vq
{

// The carts that cross the land with treasure, and all that can be asked about them.
class EscortTreasureMgr final : public MgrBase
{
public:
    static constexpr const char* key = "escortTreasureMgr";
    static constexpr auto scene = "EscortTreasureScene", chooseBox = "app.View.EscortTreasure.ChooseBoxView";
    explicit EscortTreasureMgr(Game& its);

    // Nothing until the server has told.
    Observable<std::optional<EscortView>> view;
    Observable<std::optional<EscortLoad>> load;
    // The moment that is so many of the view's seconds away.
    double momentIn(std::int64_t seconds) const { return told_ + double(seconds); }

    // To the road, when the server lets him.
    void enter();

    const ServerAction<NoParams, EscortLoad> getEscortViewInfo;
    const ServerAction<NoParams, Value> refreshBox;
    const ServerAction<EscortBox> buyBox;
    const ServerAction<EscortGold, Value> buyEscortGold;
    const ServerAction<OfEscortPlayer> inviteUser;
    const ServerAction<OfEscortPlayer, Value> getRobViewInfo;
    const ServerAction<NoParams> clearTime;

private:
    void patchLoad(const Value& told);

    const ServerAction<NoParams, EscortView> getViewInfo_;
    double told_ = 0;
};

}
