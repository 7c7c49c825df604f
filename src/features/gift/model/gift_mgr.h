#pragma once

#include "game/server_action.h"
#include "gift/rules/actions.h"

namespace vq
{

// The gifts for the first top-up, for days on which the player comes, and for a week's top-ups; and the target that a
// young lord has before him.
class GiftMgr final : public MgrBase
{
public:
    static constexpr const char* key = "GiftMgr";
    static constexpr const char *firstPayView = "app.View.Gift.FirstPayGiftView",
                                *totalLoginView = "app.View.Gift.TotalLoginView",
                                *noviceView = "app.View.Gift.NewLoginGiftView",
                                *periodView = "app.View.Gift.TotalPaymentView";
    explicit GiftMgr(Game& its);

    Gifts gifts;

    const Request<action::takeFirstTopUp> requestGetFirstPayReward;
    const Request<action::takeTotalLogin> requestGetTotalLoginReward;
    const Request<action::takeNoviceDay> getNewLoginReward;
    // Ask for the week's top-ups anew, and take one of their rewards.
    const Request<action::viewPeriod> requestTotalPayment;
    const Request<action::takePeriodReward> requestGetTotalPaymentReward;

    // The target that he works on; beyond the last one he is done. Those without a reward pass by themselves.
    Observable<int> target{0};
    const Request<action::passTargets> getTarget;

    bool canGetNewLoginGift() const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void followIcons();
    void followPeriod();
    void followTarget();
    int nextTarget() const;

    const Request<action::passTargets> passTarget_{*this, {.silent = true}};
    Owner untilPeriodEnds_;
};

}
