#pragma once

#include "formation/rules/formation.h"
#include "session/rules/agreed.h"

// What a new account asks before it has a lord.

namespace vq
{

struct StoryTask {
    std::string task_id;
    static void fields(auto& f) { f("task_id", &StoryTask::task_id, needed); }
};

// Whose heroes stand on parade: 0 for those of the story.
struct OfParade {
    int type = 0;
    static void fields(auto& f) { f("type", &OfParade::type, needed); }
};

namespace action
{

// What a fight starts from is read by the simulation.
inline constexpr Agreed<NoParams, Value> beginStoryBattle{"AttackAction.cAttackPreInfo"};
inline constexpr AgreedView<OfParade, FormationRecord> viewParade{"AttackAction.cViewForm"};
inline constexpr Agreed<StoryTask> passStoryTask{"TaskAction.setTask"};

}

}
