#pragma once

#include "game/server_action.h"
#include "launch/rules/actions.h"

namespace vq
{

// What a young world offers in its first weeks: the activities of its window, the races, and the top-ups of fourteen
// days. Their icons and tabs stand as long as there is something to do or to claim.
class NewServerActivityMgr final : public MgrBase
{
public:
    static constexpr const char* key = "newServerActivityMgr";
    explicit NewServerActivityMgr(Game& its);

    BindableArray<Launch> launches; // by the keys that servers give them
    // Asks how all of them stand now.
    void updateData();

    const Request<action::claimLaunch> getReward;

    void onLogin(const LoginBlocks& login, Hold hold) override;

private:
    void dropAllBut(const LaunchEntries& told);
    void take(const LaunchEntries& told);
    void progressed();
    void markTaken(const ClaimLaunch& claimed);
    void follow();

    const Request<action::viewLaunch> view_;
    const Request<action::viewLaunchTopUps> viewTopUps_;
    bool hasWindow_ = false;
    bool isYoung_ = false; // there is still something to do or to collect
    Owner untilNextEnd_;
};

// The rewards of the world's opening days, of which each waits for one day.
class ServerStartMgr final : public MgrBase
{
public:
    static constexpr const char* key = "ServerStartMgr";
    explicit ServerStartMgr(Game& its);

    BindableArray<ActivityStep, int> days;
    int today() const;  // 1 is that on which the world was opened
    double dayEnds = 0; // on the server's clock

    const Request<action::viewOpeningDays> getUserData;
    const Request<action::claimOpeningDay> getReward;

    void onLogin(const LoginBlocks& login, Hold hold) override;

private:
    void beginDay();
    void take(const OpeningDays& told);

    double opened_ = 0;
};

}
