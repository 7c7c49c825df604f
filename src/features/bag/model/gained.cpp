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
    if (!gained.hero_idu.empty() && gained.reward_list.empty())
        showRewards(game,
                    {{{gained.hero_idu, 1}}, tr("bag_hero_joins", tr("hero_name_" + gained.hero_idu)), IconType::HERO});
    showRewards(game, {gained.reward_list});
}

}
