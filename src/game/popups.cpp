/*
 * Runs the step at once when no popup is there, else looks again after the cleanup of the one it
 * found.
 */
#include "game/popups.h"

namespace vq
{

void afterPopups(Game& game, Owner& owner, std::function<void()> step)
{
    BaseView* popup = game.scenes.popup();
    if (!popup)
        return step();
    popup->life().bind(owner, [&game, &owner, step = std::move(step)](Node::Life life) {
        if (life == Node::Life::cleanup)
            game.timers.performWithDelay(
                owner, [&game, &owner, step] { afterPopups(game, owner, step); }, 0);
    });
}

}
