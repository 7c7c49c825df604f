#pragma once

namespace vq
{

struct Features;

// The developers' test battles, with their editor and the panel of battle rules. Players' builds open none of it.
void registerTestBattle(Features& features);

inline constexpr const char* testFormationView = "app.battle.debug.FormationView";
inline constexpr const char* battleRulesView = "app.battle.debug.BattleRuleSetting";
struct TestSide {
    bool pvp = false, enemy = false;
};
void registerTestFormation(Features& features);
void registerBattleRules(Features& features);

}
