#pragma once

#include "game/server_action.h"
#include "interior/rules/actions.h"

namespace vq
{

// The affairs of state: a few timed jobs, of which one runs at a time. Once the list is here, it follows the server's
// redraws by itself.
class IaTaskMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "IaTaskMgr";
    explicit IaTaskMgr(Game& its);

    Interior info;
    Observable<double> redrawAt{0};   // on the server's clock; 0 until the list is here
    Observable<bool> finished{false}; // the running one is over, and its reward waits

    // Asks for the list; the player isn't kept waiting.
    void enterView() { look_({RefreshInterior::Kind::look}); }
    // Pays for new ones.
    void refreshView() { redraw_({RefreshInterior::Kind::redraw}); }
    bool holdsPrecious() const;

    const Request<action::acceptInterior> acceptTask;
    const Request<action::speedInterior> speedUp{*this};
    const Request<action::claimInterior> getReward;

private:
    void listCame();
    void lookIn(double seconds);
    void watchRunning();

    const Request<action::viewInterior> look_;
    const Request<action::redrawInterior> redraw_;
    Owner untilRedraw_, untilFinished_;
};

}
