#pragma once

#include "game/server_action.h"
#include "walking/model/map_session.h"
#include "walking/rules/walk_grid.h"
#include "world_boss/rules/actions.h"
#include "world_boss/rules/messages.h"

namespace vq
{

// The giants of the realm: when they come, what their last visits brought, and the line to the map on which all lords
// fight the one who is there. What stands on that map belongs to its scene.
class WorldBossMgr final : public MgrBase
{
public:
    static constexpr const char* key = "WorldBossMgr";
    static constexpr const char* scene = "WorldBossScene";
    static constexpr const char *SELECT = "app.WorldBoss.view.BossSelectView",
                                *RECORD = "app.WorldBoss.view.WorldBossFighhtLogView",
                                *REWARDS = "app.WorldBoss.view.RewardDetailsView",
                                *SPOILS = "app.WorldBoss.view.WorldBossDistributionView",
                                *CHEST = "app.WorldBoss.view.WorldBossBoxView",
                                *ALLOTTED = "app.WorldBoss.view.BossDistributionLogView";
    explicit WorldBossMgr(Game& its);

    // ---- The giants. Every window that lists them asks anew.

    const Request<action::viewWorldBosses> view;
    BindableArray<WorldBoss, int> bosses; // by number
    Observable<int> inspired{0};          // so often, against the one who is there
    // Null while none can be fought.
    const WorldBoss* present() const;

    const Request<action::viewBossRecord> ranking;
    // Whether there is a record that the player hasn't read yet.
    bool isUnread(int number) const;
    void markRead(int number);

    // ---- The guild's chests

    // Asks what a visit has brought the guild, and shows it.
    void openSpoils(int number) { rewardView_({number}); }
    BindableArray<BossChests> chests; // that are left of it
    int spoilsOf = 0;                 // whose visit that was
    const Request<action::viewChestsAllotted> rewardLog;
    const Request<action::allotChest> rewardAllot;

    // ---- Fighting

    // Asks who is there, and leads the player to him.
    void directGoToScene();
    // False when nobody is there; the player has been told so.
    bool enterScene();

    // The price has been agreed to.
    const Request<action::inspireHunter> inspire;
    const Request<action::reviveHunter> revive;
    // On the server's clock, until when the lord rests; 0 while he can strike.
    Observable<double> revives{0};

    // ---- The map's line. It enters at each connection.

    void login();
    void leave() { session_.close(); }
    void actorMove(const std::vector<Pixel>& points);
    void attackBoss(const std::string& kind);

    // The player is told of a refusal; `step` never hears of it.
    template <class Told>
    void on(Owner& owner, const LinePush<giants::line, Told>& message,
            std::type_identity_t<std::function<void(const Told& told)>> step)
    {
        session_.on(owner, message, [this, step = std::move(step)](const Told& told) {
            std::uint16_t word = BossWord::none;
            if constexpr (requires { told.langid; })
                word = told.langid;
            if (word == BossWord::none)
                return step(told);
            const std::string own = fmt::format("world_boss_{}", word);
            game.prompts->showMsg(game.device.language.hasKey(own) ? own : fmt::format("msg_code_{}", word));
        });
    }

private:
    void take(const WorldBosses& told);
    void countDown(const std::string& chest);

    const Request<action::viewBossSpoils> rewardView_;
    MapSession<giants::line> session_;
    std::string host_;
    int port_ = 0;
};

}
