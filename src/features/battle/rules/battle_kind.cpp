/*
 * Looks rows up by the type's number written as text; the fallback is static, so the returned
 * reference outlives the call.
 */
#include "battle/rules/battle_kind.h"

namespace vq
{

const BattleKind& battleKind(Tables& tables, BattleType type)
{
    static const BattleKind plain;
    const BattleKind* row = tables.get<BattleKind>().find(std::to_string(static_cast<int>(type)));
    return row ? *row : plain;
}

const FightingReport* fightingReport(Tables& tables, BattleType type)
{
    return tables.get<FightingReport>().find(std::to_string(static_cast<int>(type)));
}

}
