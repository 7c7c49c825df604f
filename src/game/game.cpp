#include "game/game.h"

#include "core/days.h"
#include "game/plot_event.h"

namespace vq
{

Game::Game(Device& its)
    : device(its), timers(device.clock), serverTime(device.clock), tracking(device),
      stage(device.window ? device.window->size() : Size{960, 640}), prompts(device.features.prompts(*this)),
      loading([this](bool held) { prompts->showLoading(held); }), network(*this, *device.http), broadcast(device.clock),
      books(device.tables, serverTime), controls(events), scenes(*this), user(*this), unlocks(*this), redDots(*this),
      routes(*this)
{
    if (device.window)
        device.window->fit(stage);
}

Game::~Game()
{
    // Nothing may call back into what is half gone.
    Owner::end();
    stage.root().removeAllChildren();
    stage.step(0);
}

void Game::start()
{
    constexpr int crashLevel = 20;
    if (const std::string crash = device.platform->checkCrashReport(); !crash.empty())
        device.log.fault(crash + "\n", crashLevel);
    const auto update = device.features.scenes.find("UpdateScene");
    if (!device.config.UPDATE_FROMSERVER || update == device.features.scenes.end())
        return signIn();
    scenes.replaceScene(update->second.make(*this, {}));
}

void Game::signIn()
{
    const Hold ready([game = Weak<Game>(this)] {
        if (!game)
            return;
        game->device.installed.loads();
        game->scenes.loginGame();
        // Once it has been drawn.
        game->timers.performWithDelay(
            *game, [&device = game->device] { device.installed.started(); }, 0);
    });
    guard("silent sign-in", [&] { device.platform->fastLogin(ready); });
}

void Game::update(double seconds)
{
    broadcast.update();
    timers.update();
    watchDay();
    redDots.update();
    device.music.setTimeFactor(std::min(1.0f, stage.timeFactor())); // a fast fight doesn't make sounds higher
    stage.step(seconds);
    device.log.deliver([this](const std::string& text, int level) {
        if (device.config.isDeveloperBuild())
            prompts->showMsg(text.substr(0, text.find('\n')));
        if (device.config.IS_REPORT_BUG)
            network.sendErrorMsgToServer("\nVORQUILL ERROR: " + text, level);
    });
}

// A reply may set the clock back a little, and over midnight. That day doesn't begin twice.
void Game::watchDay()
{
    if (!serverTime.known())
        return;
    const std::int64_t today = dayOf(serverTime.now());
    if (day_ && today <= *day_)
        return;
    if (std::exchange(day_, today))
        events.dispatchEvent({PlotEvent::NewDay, {{"day", today}}});
}

void Game::enterBackground()
{
    device.music.pauseAllMusic();
    timers.enterBackground();
    events.dispatchEvent({PlotEvent::EnterBackground});
}

void Game::enterForeground()
{
    device.music.resumeAllMusic();
    // Before the player has entered, no absence is too long: sign-in, film and siege are as he left them.
    if (timers.isPaused() && user.uid().empty())
        timers.ignoreForeground();
    if (!timers.enterForeground())
        return restart("err_away");
    events.dispatchEvent({PlotEvent::EnterForeground});
}

}
