#include "bag/model/gained.h"

namespace vq
{

void showRewards(Game& game, Rewards rewards)
{
    if (!rewards.items.empty())
        game.scenes.openSeq("app.gainReward.view.GainRewardView", std::move(rewards));
}

void showRewards(Game& game, Rewards rewards, Owner& owner, std::function<void()> done)
{
    if (rewards.items.empty())
        return done();
    // With the next frame: a scene may be in the middle of leaving.
    rewards.shown = Hold([game = Weak<Game>(game), owner = Weak<Owner>(owner), done = std::move(done)] {
        if (game && owner)
            game->timers.performWithDelay(*owner, done, 0);
    });
    showRewards(game, std::move(rewards));
}

}
