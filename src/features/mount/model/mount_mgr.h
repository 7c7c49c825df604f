#pragma once

#include "game/server_action.h"
#include "mount/rules/actions.h"

namespace vq
{

// The player's stable, and all that he can do there.
class MountMgr final : public MgrBase
{
public:
    static constexpr const char* key = "mountMgr";
    static constexpr const char* window = "app.View.Mount.LordMountView";
    explicit MountMgr(Game& its);

    // On the game's event bus after each step to a new grade, with the answer as `data`.
    static constexpr auto MOUNT_ENHANCE = "EVENT_MOUNT_INHANCE";

    Stable mountInfo;

    // A stable that didn't come with the sign-in is asked for first.
    void openMountView(MountType tab = MountType::normal);

    bool bolCanExchangeSpecialMount() const;
    bool bolCanBreachSpecialMount() const;
    // For the guide: he has one mount only, and hasn't got on it yet, or has.
    bool bolGuideFstMountRide() const;
    bool bolGuideFstMountRideEnd() const;

    const Request<action::trainMount> trainMount;
    const Request<action::advanceMount> enhanceMount;
    const Request<action::exchangeMount> exchangeMount;
    const Request<action::raiseMount> riseStarMount;
    const Request<action::rideMount> rideMount;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void loaded();
    void cheer();
    void mounted();
    void advanced(const MountAdvanced& after);

    const Request<action::viewStable> view_;
    bool loaded_ = false;
    Owner opening_; // asks for the window. The manager asks at the sign-in, and hears each answer only once
};

}
