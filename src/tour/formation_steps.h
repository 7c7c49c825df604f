#pragma once

#include "formation/model/formation_mgr.h"
#include "tour/visit.h"

// Steps that walks and tests take on the way into a battle.

namespace vq
{

inline void dragTeam(Visit& visit, const std::string& from, const std::string& to)
{
    const auto middle = [&](const std::string& path) {
        const Node& node = visit.part(path);
        return node.worldOf({node.size().width / 2, node.size().height / 2});
    };
    // Out of the list so slowly that it begins as a long press, whatever the direction.
    visit.drag(middle(from), middle(to), from.find('/') == std::string::npos ? 0.4 : 5);
}

// The screen before a battle against the test server's partners of this level.
inline void openSparring(Visit& visit, int level, BattleRequest battle = {})
{
    battle.order = {.battle_type = BattleType::eveDebug, .b_id = std::to_string(level)};
    const EnemyFormation enemy{
        {{1, {"H7", "S1"}}, {2, {"H13", "S3"}}, {3, {"H8", "S5"}}, {5, {"H1", "S4", 1}}, {9, {"H16", "S2", 2}}},
        410 * level};
    visit.get<FormationMgr>().toOpenView(FormationPath::eFormationPreWar,
                                         {.battle = std::move(battle), .enemy = enemy});
    visit.wait();
}

inline void watchUntil(Visit& visit, const char* view)
{
    visit.waitFor(
        view, [&] { return visit.views().get(view) != nullptr; }, 200);
}

}
