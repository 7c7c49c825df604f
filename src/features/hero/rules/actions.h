/*
 * Ties each hero request to the name of its server action and, where one is given, to the rule
 * that changes the player's data. Rules that return the hero go through heroBy, which runs them
 * and then takes over the combat power from the answer.
 */
#pragma once

#include "hero/rules/growth.h"
#include "session/rules/agreed.h"

// What makes heroes stronger.

namespace vq
{

// Makes the agreed rule of a step out of the function that changes the hero. His combat power is then what the server
// tells.
template <auto rule>
inline constexpr auto heroBy = [](Ledger& me, const auto& asked, const auto& got) {
    // A rule that accepts the answer gets it, as endTraining and hearOfRank do. The return type
    // must stay a reference, or the power would be set on a copy.
    const auto step = [&]() -> Hero& {
        if constexpr (std::invocable<decltype(rule), Ledger&, decltype(asked), decltype(got)>)
            return rule(me, asked, got);
        else
            return rule(me, asked);
    };
    Hero& hero = step();
    hero.sword = got.sword.value_or(hero.sword);
};

namespace action
{

inline constexpr Agreed<SummonHero, Summoned> summonHero{"HeroAction.summonHero"};
// Inside this namespace the plain name would mean the constant being declared, hence the vq::
// before the rule.
inline constexpr Agreed<FeedHero, HeroPower> feedHero{"HeroAction.lvUp", heroBy<vq::feedHero>};
inline constexpr Agreed<OfHero, HeroPower> raiseStar{"HeroAction.lvUpStar", heroBy<vq::raiseStar>};
inline constexpr Agreed<TrainHero, Trained> trainHero{"HeroAction.breachHero", heroBy<endTraining>};

inline constexpr Agreed<OfSkill, SkillRaised> raiseSkill{"HeroAction.lvUpSkill", heroBy<vq::raiseSkill>};
inline constexpr Agreed<NoParams> endSkillRest{"HeroAction.delSkillCd"};
inline constexpr Agreed<OfSkill> activateTeamSkill{"HeroAction.activateSkill", vq::activateTeamSkill};

inline constexpr Agreed<WearItem, HeroPower> wearItem{"HeroAction.militarySet", heroBy<vq::wearItem>};
inline constexpr Agreed<OfHero, HeroPower> wearAll{"HeroAction.militarySetAll", heroBy<vq::wearAll>};
inline constexpr Agreed<OfHero, RankRisen> riseInRank{"HeroAction.militaryUpgrade", heroBy<hearOfRank>};
inline constexpr Agreed<ComposeItem> composeItem{"HeroAction.militaryCombine", vq::composeItem};
inline constexpr Agreed<ComposeAll> composeAll{"HeroAction.onePointCombine", vq::composeAll};

}

}
