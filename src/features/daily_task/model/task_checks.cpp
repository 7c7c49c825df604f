#include "daily_task/model/task_checks.h"

#include "game/game.h"

namespace vq
{

namespace
{

TaskCheckRecord recordOf(CheckType type, const TaskType::Heard& heard, const Event& event)
{
    TaskCheckRecord record{type, heard.counts, event.fields};
    if (heard.counts == 0) {
        const Value carried = record.payload("num");
        record.num = event.get<std::int64_t>("num", carried.is_number() ? carried.get<std::int64_t>() : 1);
    }
    return record;
}

}

TaskCheckMgr::TaskCheckMgr(Game& its) : ModuleBase(its)
{
    for (const TaskType& type : taskTypes())
        for (const TaskType::Heard& heard : type.heard)
            game.events.addTaskListener(*this, heard.event, [this, &type, &heard](const TaskEvent& it) {
                checked.raise(recordOf(type.type, heard, it.event));
            });
}

}
