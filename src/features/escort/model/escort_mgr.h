#pragma once

#include "escort/rules/actions.h"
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

    const Request<action::viewEscortLoad> getEscortViewInfo;
    const Request<action::refreshEscortBox> refreshBox;
    const Request<action::buyEscortBox> buyBox{*this};
    const Request<action::buyEscortGold> buyEscortGold;
    const Request<action::inviteEscort> inviteUser{*this};
    const Request<action::viewEscortPrey> getRobViewInfo{*this};
    const Request<action::endEscortRest> clearTime;

private:
    void change(const EscortLoadNews& told);

    const Request<action::viewEscort> getViewInfo_;
    double told_ = 0;
};

}
