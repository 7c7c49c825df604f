#pragma once

#include "core/signal.h"
#include "daily_task/rules/checks.h"
#include "game/module_base.h"

namespace vq
{

// Hears what the player does anywhere in the game, and tells the daily and the seven-day tasks. A feature only raises
// its event.
class TaskCheckMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "taskCheckMgr";
    explicit TaskCheckMgr(Game& its);

    Signal<const TaskCheckRecord&> checked;

private:
    void follow(CheckType type, const std::string& event, std::int64_t counts);
};

}
