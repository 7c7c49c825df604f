#pragma once

#include "tour/visit.h"

#include <thread>

namespace vq
{

// A second player on a visit's server, with a whole game of his own that nobody sees. His time passes with the visit's,
// for as long as the visit's game lasts.
class Companion
{
public:
    Companion(Visit& visit, const std::string& account) : game(visit.device())
    {
        const Value made = visit.ask("TestAction.prepare", {{"name", account}}).at("info");
        pump_ = visit.game().stage.root().add<Node>();
        pump_->onFrame([this](float seconds) { step(seconds); });
        game.start();
        game.user.login({.uid = made.at("uid"), .pw = made.at("pw"), .reg = 0});
        visit.waitFor("the companion's way in", [this] {
            return game.scenes.getScene() && game.scenes.getScene()->getSceneId() == User::cityScene;
        });
    }
    ~Companion()
    {
        if (pump_)
            pump_->removeNow();
    }

    Game game;

private:
    // As in the visit, the clock stands still while the server answers.
    void step(double seconds)
    {
        game.update(seconds);
        while (game.network.waiting() > 0) {
            std::this_thread::sleep_for(std::chrono::microseconds(300));
            game.device.update(0);
            game.update(0);
        }
    }

    Weak<Node> pump_;
};

}
