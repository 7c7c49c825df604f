/*
 * Judges the player's tasks by what he has done and tells him of those that moved. accept and
 * handIn change a task at his request; tellProgress, set to run after each action, has review
 * judge the accepted story tasks again and sends the changed ones. judge takes the deeds since the
 * tally that beginTally stored, or what standingOf sees, whichever is more. Growth tasks are
 * judged when they are handed in. holdTask and holdGrowthTasks set tasks directly, for new and
 * prepared accounts.
 */
#include "server/features/tasks/tasks.h"

#include "city/rules/town.h"
#include "core/exp_levels.h"
#include "lord/rules/power.h"
#include "server/engine/actions.h"
#include "server/features/lord/lord.h"
#include "task/rules/actions.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

constexpr std::size_t growthTasksAtOnce = 4;

// The deeds that count for a type of task, under the key of its condition. Other types go by what can be seen.
struct Counted {
    StoryType type;
    const char* deed;
    bool anyKey = false;
};
// A type may stand here more than once, and its deeds are added up: harvest tasks count both
// "harvest" and "train".
constexpr Counted counted[] = {
    {StoryType::stage, "stage"},       {StoryType::stageAgain, "stage"}, {StoryType::harvest, "harvest"},
    {StoryType::harvest, "train"},     {StoryType::train, "drill"},      {StoryType::wear, "wear"},
    {StoryType::arena, "arena", true},
};

// How many such deeds the player had done when he accepted each task.
struct TaskTallies {
    static constexpr auto block = "task_tallies";
    // A task without an entry is measured from zero, so all earlier deeds count for it.
    std::map<std::string, std::int64_t> before;
    static void fields(auto& f) { f("before", &TaskTallies::before); }
};

// A condition names one kind of soldiers and means their barracks, as its words do: all who are trained there count.
std::vector<std::string> keysFor(Call& call, const std::string& asked)
{
    // Looks for the barracks that train the asked kind and gives all their kinds; a key that no
    // barracks train is given back alone.
    for (const char* barracks : BARRACK_BUILD) {
        std::vector<std::string> trained;
        for (const CityTables::Trainable& kind : cityTables(call.tables()).getCanTrainedSoldier(barracks))
            trained.push_back(kind.id);
        if (std::ranges::count(trained, asked) > 0)
            return trained;
    }
    return {asked};
}

std::int64_t deedsFor(Call& call, const StoryRow& row)
{
    // Stays 0 for a type that is not in the table, and judge then goes by standingOf alone.
    std::int64_t sum = 0;
    for (const Counted& it : counted)
        if (it.type == row.asks())
            for (const std::string& key : it.anyKey ? std::vector<std::string>{""} : keysFor(call, row.goal().key))
                sum += call.deeds(it.deed, key);
    return sum;
}

// The story never asks again for a single thing that was done already.
void beginTally(Call& call, const std::string& id)
{
    const StoryRow& row = call.need(storyRow(call.tables(), id));
    // A main task with a goal of 1 gets no tally, so a deed done before it was accepted completes
    // it.
    if (getTaskAtt(id) != TaskKind::main || row.goal().value > 1)
        call.mine<TaskTallies>().before[id] = deedsFor(call, row);
}

// With 5 deeds in the tally, 7 now and a goal of 3, the count is 2 and the task stays accepted, if
// standingOf gives no more. At 8 deeds it is complete, and further ones leave the count at 3. The
// clamp comes before the cast to int, so a large sum is cut to the goal first.
TaskState judge(Call& call, const std::string& id, const StoryRow& row)
{
    const auto& before = call.mine<TaskTallies>().before;
    const std::int64_t done = deedsFor(call, row) - (before.contains(id) ? before.at(id) : 0);
    const TaskRow::Goal goal = row.goal();
    const int count =
        static_cast<int>(std::clamp<std::int64_t>(std::max<std::int64_t>(done, standingOf(call, row)), 0, goal.value));
    return {count < goal.value ? TaskStep::accepted : TaskStep::complete, {{{goal.key, count}}}};
}

void tellState(Call& call, const std::string& id)
{
    call.tell("task", id, writeRecord(*call.mine<Tasks>().find(id)));
}

// Brings the accepted tasks up to date, and gives those that have moved.
std::vector<std::string> review(Call& call)
{
    const Tasks& tasks = call.mine<Tasks>();
    std::vector<std::string> moved;
    for (const std::string& id : tasks.storyIds()) {
        // A copy, since setStateByInfo below changes the held state and the two are compared.
        const TaskState was = *tasks.find(id);
        const StoryRow* row = storyRow(call.tables(), id);
        // Once complete, a task is not judged again, so it stays complete even if its condition no
        // longer holds.
        if (!row || was.fn != TaskStep::accepted)
            continue;
        setStateByInfo(call, id, judge(call, id, *row));
        if (*tasks.find(id) != was)
            moved.push_back(id);
    }
    return moved;
}

void tellProgress(Call& call)
{
    for (const std::string& id : review(call))
        tellState(call, id);
}

void requireKnown(Call& call, const OfTask& task)
{
    call.require(task.type == getTaskAtt(task.id) && taskRow(call.tables(), task.id));
}

// Who is sent to harvest finds something there.
void ripen(Call& call, const std::string& letter)
{
    const Town town = townOf(call);
    // Setting the start back by twice harvestWait puts a running production well past its wait;
    // what is ripe already is left alone.
    for (const auto& [slot, building] : town.city.building_list)
        if (const auto made = town.productionAt(slot); made && made->letter == letter && !made->ripe)
            call.mine<City>().building_list.find(slot)->start_time = call.now() - 2 * Production::harvestWait;
}

TaskAnswer accept(Call& call, const OfTask& task)
{
    requireKnown(call, task);
    acceptTask(call, task.id);
    if (const StoryRow* row = storyRow(call.tables(), task.id); row->asks() == StoryType::harvest)
        ripen(call, row->goal().key);
    // Belongs after acceptTask and before tellProgress: review judges the new task at once, and
    // without its tally would count old deeds.
    beginTally(call, task.id);
    tellProgress(call);
    return {*call.mine<Tasks>().find(task.id), task.id, static_cast<int>(task.type)};
}

TaskAnswer handIn(Call& call, const OfTask& task)
{
    requireKnown(call, task);
    if (const GrowthRow* row = call.table<GrowthRow>().find(task.id))
        call.require(getGrowthTaskState(call, *row).met, "task_not_complete");
    handInTask(call, task.id);
    call.mine<TaskTallies>().before.erase(task.id);
    // A branch that is already held keeps its state, whatever step it has reached. New ones are
    // told here, since review tells only of accepted tasks that moved.
    for (const std::string& branch : branchesAfter(call.tables(), task.id))
        if (!call.mine<Tasks>().find(branch)) {
            setStateByInfo(call, branch, {});
            tellState(call, branch);
        }
    return {{TaskStep::rewarded}, task.id, static_cast<int>(task.type), swordOf(call)};
}

void addPreparedTasks(Actions& actions)
{
    actions.prepared("schooled", [](Call& call) { call.mine<Tasks>() = {}; });
    actions.prepared("story_recruit", [](Call& call) {
        call.begin("recruit");
        holdTask(call, "MQ_30", TaskStep::accepted);
    });
    actions.prepared("story_side", [](Call& call) {
        call.begin("conqueror");
        holdTask(call, "BQ_40");
    });
    actions.prepared("story_novice", [](Call& call) {
        setLordLevel(call, 5);
        holdTask(call, "MQ_171", TaskStep::complete);
    });
    actions.prepared("story_sword", [](Call& call) { holdTask(call, "MQ_161", TaskStep::complete); });
    actions.prepared("story_errand", [](Call& call) {
        call.begin("explorer");
        setLordLevel(call, 6);
        holdTask(call, "MQ_172", TaskStep::complete);
    });
    actions.prepared("story_mount", [](Call& call) {
        setLordLevel(call, 6);
        holdTask(call, "MQ_180", TaskStep::complete);
    });
    actions.prepared("story_castle", [](Call& call) {
        setLordLevel(call, 8);
        call.grant({{"W", 9000}, {"S", 9000}});
        holdTask(call, "MQ_203");
        holdGrowthTasks(call, "GD_10");
    });
    actions.prepared("story_end", [](Call& call) {
        call.begin("conqueror");
        holdTask(call, fmt::format("MQ_{}", MainTask::lastOfStory), TaskStep::complete);
    });
    // Tasks in every state, and a main task that he is too young for.
    actions.prepared("story_busy", [](Call& call) {
        setLordLevel(call, 21);
        holdTask(call, "MQ_710");
        holdTask(call, "BQ_40", TaskStep::accepted);
        holdTask(call, "BQ_80");
        holdTask(call, "BQ_140", TaskStep::complete);
        holdGrowthTasks(call, "GD_60");
    });
}

}

std::string heroAwaited(Call& call)
{
    const StoryRow* row = storyRow(call.tables(), call.mine<Tasks>().mainId());
    // Only the main task is looked at, and the answer turns empty once standingOf sees the hero.
    return row && row->asks() == StoryType::recruit && standingOf(call, *row) == 0 ? row->goal().key : "";
}

void holdTask(Call& call, const std::string& id, TaskStep step)
{
    // There is one main task at a time, so the old one goes; branch tasks are added beside those
    // held.
    if (getTaskAtt(id) == TaskKind::main)
        call.mine<Tasks>().main_task.clear();
    setStateByInfo(call, id, {step});
    beginTally(call, id);
}

void holdGrowthTasks(Call& call, std::string_view first)
{
    auto& held = call.mine<Tasks>().grow_task;
    held.clear();
    // Compared by number, since as text "GD_9" would come after "GD_10". Takes the first four that
    // fit in the table's order.
    for (const auto& [id, row] : call.table<GrowthRow>())
        if (taskNumber(id) >= taskNumber(first) && held.size() < growthTasksAtOnce)
            held[id] = 1;
}

void addTasks(Actions& actions)
{
    actions.onEnter(review);
    actions.block<Tasks>();
    actions.afterEach(tellProgress);
    actions.on(action::acceptTask, accept);
    actions.on(action::handInTask, handIn);
    actions.newAccount([](Call& call) {
        // Takes the first row, so the table must not be empty.
        holdTask(call, call.table<MainRow>().begin()->id);
        holdGrowthTasks(call, {});
    });
    addPreparedTasks(actions);
}

}
