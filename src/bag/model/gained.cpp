#include "bag/model/gained.h"

namespace vq
{

void showRewards(Game& game, Rewards rewards)
{
    BaseScene* scene = game.scenes.getScene();
    if (scene && !rewards.items.empty())
        scene->views.openSeq("app.gainReward.view.GainRewardView", std::move(rewards));
    else if (rewards.done)
        rewards.done();
}

void showGained(Game& game, const Gained& gained)
{
    showRewards(game, {gained.reward_list});
}

}
