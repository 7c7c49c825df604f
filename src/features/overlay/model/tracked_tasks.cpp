/*
 * Turns a task into the words, colours and flags of a tracker's row, by the rules of two trackers.
 * Each first sorts out the tasks that get no row or a special one, then takes the common line from
 * openLine and corrects only its light. Nothing is kept between calls.
 */
#include "overlay/model/tracked_tasks.h"

#include "game/lang_manager.h"

namespace vq
{

namespace
{

using Kind = TrackedTask::Kind;
using State = TrackedTask::State;

// Types of main tasks.
constexpr int stage = 1, build = 3, raiseBuilding = 5, train = 6, stageAgain = 23;

// These numbers count for main tasks only, so both callers check the kind too.
bool leadsToBattle(const TrackedTask& task)
{
    return task.type == stage || task.type == stageAgain;
}

// Growth tasks are named by type, such as "task_type_4", the others by id, such as
// "task_name_MQ_0".
std::string nameOf(const TrackedTask& task)
{
    return tr(task.kind == Kind::growth ? fmt::format("task_type_{}", task.type) : "task_name_" + task.id);
}

// What both trackers say of an open task.
TaskLine openLine(const TrackedTask& task)
{
    // In the order of State, which begins at 1, hence the index less 1 below.
    constexpr std::pair<const char*, const char*> states[] = {{"task_fn_1", "ricewhite"},
                                                              {"task_fn_2", "lightblue"},
                                                              {"word_receive", "grassgreen"},
                                                              {"task_fn_4", "ricewhite"}};
    const bool complete = task.state == State::complete;
    const auto [word, colour] = states[static_cast<int>(task.state) - 1];
    TaskLine line{
        .title = fmt::format("{} ({})", nameOf(task), tr(complete && task.kind == Kind::growth ? "task_fn_4" : word)),
        .description = task.description.empty() ? tr("task_desc_" + task.id) : task.description,
        .titleColor = colour,
        .gift = complete,
        .light = task.kind == Kind::main ? task.state != State::accepted : complete};
    if (const auto& progress = task.progress) {
        // A complete growth task counts as full whatever its progress says: 1 of 3 is shown as
        // (3/3).
        const int done = complete && task.kind == Kind::growth ? progress->needed : progress->done;
        line.description += fmt::format(" ({}/{})", std::min(done, progress->needed), progress->needed);
    }
    return line;
}

}

std::optional<TaskLine> lineInList(const TrackedTask& task, bool guideOver)
{
    if (task.heldBack || (task.opensAt > 0 && task.kind != Kind::main))
        return {};
    if (task.opensAt > 0)
        return TaskLine{nameOf(task), tr("word_unlockL", task.opensAt), "gray", "lightred"};
    TaskLine line = openLine(task);
    // Only adds light: a main task shines throughout the guide, and later if it leads to battle or
    // its state asks for it.
    line.light |= task.kind == Kind::main && (!guideOver || leadsToBattle(task));
    return line;
}

std::optional<TaskLine> lineInPanel(const TrackedTask& task, bool guideOver, bool inCity)
{
    const bool main = task.kind == Kind::main;
    if (task.opensAt > 0 && !main)
        return {};
    if (task.opensAt > 0)
        return TaskLine{.title = fmt::format("{} ({})", nameOf(task), tr("word_locked")),
                        .description = tr("task_desc_" + task.id),
                        .titleColor = "lightred",
                        .tappable = false};
    // This is an empty line and not the lack of one, so the caller still gets a value.
    if (main ? inCity && task.type == raiseBuilding && task.state == State::accepted : task.heldBack)
        return TaskLine{};
    TaskLine line = openLine(task);
    line.light |= main && !guideOver && leadsToBattle(task);
    // Takes the light from a branch task until the guide is over, even if it is complete.
    line.light &= task.kind != Kind::branch || guideOver;
    return line;
}

bool needsTheMap(const TrackedTask& task)
{
    return task.type >= build && task.type <= train;
}

}
