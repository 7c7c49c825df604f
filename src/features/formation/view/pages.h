#pragma once

#include "formation/rules/lineup.h"
#include "ui/icons/icon.h"
#include "ui/view.h"

// The windows and parts of the formation, for each other.

namespace vq
{

inline constexpr const char* compareView = "app.battle.formation.view.FormationCompareView";
inline constexpr const char* heroInBattleView = "app.battle.formation.view.HeroInBattleInfoView";

struct CompareArgs {
    std::shared_ptr<Lineup> lineup;
    EnemyFormation enemy;
};
struct HeroInBattleArgs {
    std::shared_ptr<Lineup> lineup;
    std::string idu; // who is shown first; else the first who has a red dot
};

void registerFormationView(Features& features);
void registerCompareView(Features& features);
void registerHeroInBattleView(Features& features);

// Connects the part "skills" of a screen: the lord's three slots, and beside a tapped one the skills to choose from.
void showLordSkills(View& screen, std::map<std::string, Value> unused);

IconData headOf(const Hero& hero);
// Which soldiers beat which.
void openSoldierIntro(Game& game);

}
