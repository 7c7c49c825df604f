/*
 * Pairs the name of each administrators' request with its record types and, for the gifts, the
 * change to the ledger.
 */
#pragma once

#include "developer/rules/cheats.h"
#include "session/rules/agreed.h"
#include "task/rules/tasks.h"

// What only accounts of administrators may ask.

namespace vq::action
{

inline constexpr Agreed<AddProps, AddedProps> addProps{"CheatAction.qwtas", vq::addProps};
inline constexpr Agreed<AddSoldiers, AddSoldiers> addSoldiers{
    "CheatAction.rshadf", [](Ledger& me, const AddSoldiers&, const AddSoldiers& added) {
        // The id and number come from the server's answer, not from the question.
        vq::addSoldiers(me, added.soldier_id, added.soldier_num);
    }};

inline constexpr Agreed<OfTask> skipTask{"TaskAction.test"};
inline constexpr Agreed<StageToTry> tryStage{"AttackAction.testPK"};

}
