#pragma once

#include "battle/model/battle_mgr.h"
#include "island/rules/actions.h"

namespace vq
{

// The player's season in the world challenge.
class WorldChallengeMgr final : public MgrBase
{
public:
    static constexpr const char* key = "worldChallenge";
    static constexpr const char *mainView = "app.View.resIsland.IslandWorldChallengeView",
                                *rewardView = "app.View.resIsland.IslandWcgRewardView";
    explicit WorldChallengeMgr(Game& its);

    // As the server has last told it; nothing before that.
    Observable<std::optional<WorldChallenge>> season;
    // The merit that the player had before his last battle, until the window has shown what that has brought.
    std::optional<std::int64_t> meritBefore;

    void look() { look_({ViewChallenge::look}); }
    void look(Owner& owner, std::function<void()> then);
    // Whether new challengers are due, by the server's last answer. Before their time they cost diamonds.
    bool othersAreDue() const;
    // Sends for other challengers.
    const Request<action::viewChallenge> renew;
    const Request<action::buyChallengeTry> buyTry;
    void challenge(int section, int index);

private:
    void take(WorldChallenge told);
    // The price of new challengers. Where the server hasn't said when they are due, it is the most that they can cost.
    std::int64_t priceOfOthers() const;

    bool tellsRenewal_ = false; // whether the last answer says when new challengers are due
    const Request<action::viewChallenge> look_;
};

}
