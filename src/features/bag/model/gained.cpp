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

void showNewHero(Game& game, const std::string& id)
{
    showRewards(game, {{{id, 1}}, tr("bag_hero_joins", tr("hero_name_" + id)), IconType::HERO});
}

}
