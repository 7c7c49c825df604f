#pragma once

#include "core/digest.h"
#include "game/plot_event.h"
#include "login/model/login_mgr.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"

namespace vq
{

// A second player on a visit's server, with a whole game of his own that nobody sees. His time passes with the visit's.
// At his end his books are compared, too.
class Companion
{
public:
    // As a new account of that kind; without a name as a newcomer, who signs up like anybody.
    explicit Companion(Visit& visit, const std::string& account = {}) : game(visit.device()), visit_(visit)
    {
        visit.passed.bind(life_, [this](double seconds) { step(seconds); });
        game.start();
        Owner choosing;
        game.events.addTaskListener(choosing, PlotEvent::PrePlayStory, [this](const TaskEvent&) {
            if (!game.user.hasSelectLord())
                game.user.initData({{"lord", Visit::firstLord}});
        });
        game.user.login(accountFor(account));
        visit.waitFor("the companion's way in", [this] {
            return game.scenes.getScene() && game.scenes.getScene()->getSceneId() == User::cityScene;
        });
    }
    ~Companion()
    {
        if (!guard("check of the companion's books", [this] { visit_.checkBooks(game); }))
            Visit::complain("the companion's books can't be checked");
    }

    template <class M>
    M& get()
    {
        return game.get<M>();
    }

    Game game;

private:
    LoginData accountFor(const std::string& account) const
    {
        if (account.empty())
            return {.uid = randomHex(8), .name = LoginMgr::guestName(), .pw = randomHex(8)};
        const Value made = visit_.ask("TestAction.prepare", {{"name", account}}).at("info");
        return {.uid = made.at("uid"), .pw = made.at("pw"), .reg = 0};
    }

    // As in the visit, the clock stands still while the server answers.
    void step(double seconds)
    {
        game.update(seconds);
        while (UnsteadyLine::of(game.device).isAsked()) {
            game.device.update(0);
            game.update(0);
        }
    }

    Visit& visit_;
    Owner life_;
};

}
