#pragma once

#include "hero/rules/attributes.h"
#include "hero/rules/requests.h"
#include "session/rules/ledger.h"

// Every way in which a player gains a hero or makes him stronger. Each step keeps the hero's combat power up to date.

namespace vq
{

// ---- For other features

// He joins the player. False when he is there already, which changes nothing.
bool gainHero(Ledger& me, const std::string& id);
// As far as the lord's level allows. Gives the levels that he rose by.
int giveExp(Ledger& me, const std::string& id, std::int64_t exp);
// The team of team.h with what the lord adds to its soldiers and to the hero's health. His attack and defence are left
// out: the fight adds those to every hero by itself, from the camp's lord_property.
Value heroTeam(Ledger& me, const Hero& hero, int teamPos);
// What the lord adds to a hero.
Attributes lordsShare(Ledger& me, const std::string& id);
// The heroes' share of the player's combat power: that of those who stand in his first formation.
std::int64_t heroesStrength(Ledger& me);

// ---- Soul stones

// Those that call a hero (star 1) or give him a star; 0 beyond the last.
std::int64_t soulStonesFor(Tables& tables, const std::string& id, int quality, int star);
// The stones of a hero that the player holds, and those that the next step takes: calling him, or his next star.
struct SoulStones {
    std::string item;
    std::int64_t held = 0, needed = 0;
    bool suffice() const { return needed > 0 && held >= needed; }
};
SoulStones soulStonesOf(Ledger& me, const std::string& id);
// Whether players can gain him yet.
bool isOpenHero(Tables& tables, const std::string& id);

// ---- Breaking through to the next quality

// One stretch of the training: "2_3" is the third of a hero of quality 2.
struct TrainingStage {
    static constexpr auto table = "hero_advance";

    int lower_limit = 0, upper_limit = 0; // of his `brech`, both included
    int train_limit = 0;                  // which completes it
    int train_add = 1;
    Items train_consume;
    double direct_advance_odds = 0; // that one training completes it at once
    int advance_star = 1;           // what he has afterwards

    static void fields(auto& f)
    {
        f("lower_limit", &TrainingStage::lower_limit, needed);
        f("upper_limit", &TrainingStage::upper_limit, needed);
        f("train_limit", &TrainingStage::train_limit, needed);
        f("train_add", &TrainingStage::train_add);
        f("train_consume", &TrainingStage::train_consume, needed);
        f("direct_advance_odds", &TrainingStage::direct_advance_odds);
        f("advance_star", &TrainingStage::advance_star, needed);
    }
};
struct Training {
    int number = 0; // of the stage, from 1
    const TrainingStage* stage = nullptr;
};
// Without a stage at the highest quality.
Training trainingOf(Tables& tables, const Hero& hero);

// ---- The steps

Hero& summonHero(Ledger& me, const SummonHero& asked);
Hero& feedHero(Ledger& me, const FeedHero& meal);
Hero& raiseStar(Ledger& me, const OfHero& asked);
// The cool-down is the server's business.
Hero& raiseSkill(Ledger& me, const OfSkill& asked);
void activateTeamSkill(Ledger& me, const OfSkill& asked);
Hero& wearItem(Ledger& me, const WearItem& asked);
Hero& wearAll(Ledger& me, const OfHero& asked);
Hero& riseInRank(Ledger& me, const OfHero& asked);
// The same, with the rank and the places for items as the server tells them.
Hero& hearOfRank(Ledger& me, const OfHero& asked, const RankRisen& told);
void composeItem(Ledger& me, const ComposeItem& asked);
void composeAll(Ledger& me, const ComposeAll& asked);
// What the server's dice have made of a training.
Hero& endTraining(Ledger& me, const TrainHero& asked, const Trained& outcome);

// The SVIP level from which missing materials can be bought while composing.
inline constexpr int svipOfBuying = 7;

}
