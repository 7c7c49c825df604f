/*
 * Opens the reward screen when there are items to show, and otherwise calls done at once, so that
 * whoever waits for it goes on.
 */
#include "bag/model/gained.h"

namespace vq
{

void showRewards(Game& game, Rewards rewards)
{
    if (!rewards.items.empty())
        game.scenes.openSeq("app.gainReward.view.GainRewardView", std::move(rewards));
    else if (rewards.done)
        rewards.done();
}

void showGained(Game& game, const Gained& gained)
{
    showRewards(game, {gained.reward_list});
}

}
