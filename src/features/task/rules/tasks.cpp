/*
 * Reads task ids and rows and moves the player's record from one task to the next. Accepting and
 * handing in check their conditions first; then setStateByInfo writes the new step, or rewardTask
 * grants the reward, removes the task and opens what follows. Main and branch tasks carry a step
 * and a count, whereas growth tasks are merely held or not, so they take a path of their own. Ids
 * are compared by number throughout, because the maps sort them as text.
 */
#include "task/rules/tasks.h"

#include "lord/rules/lord.h"

#include <charconv>

namespace vq
{

namespace
{

// Errands without a condition: they only have to be handed in.
constexpr std::array openComplete{150, 160, 161};

struct NoviceReward {
    static constexpr auto table = "novice_reward";
    Items reward;
    static void fields(auto& f) { f("reward", &NoviceReward::reward, needed); }
};

// Whatever isn't a main task lands among the branch tasks, so growth ids must be sorted out
// before, as rewardTask does.
TaskStates& listOf(Tasks& tasks, std::string_view id)
{
    return getTaskAtt(id) == TaskKind::main ? tasks.main_task : tasks.branch_task;
}

// The last key of the map won't do: as text, "GD_90" comes after "GD_120".
int highestNumber(const auto& held)
{
    int highest = 0;
    for (const auto& [id, state] : held)
        highest = std::max(highest, taskNumber(id));
    return highest;
}

// The client leaves out a story task's currencies, whose ids are single letters: the reply tells how many he has now.
void grantStoryReward(Ledger& me, Items reward)
{
    // Where the ledger doesn't decide, a reward of {"A": 100, "P": 5, "EXPL": 20} grants only P
    // and EXPL.
    if (!me.decides())
        std::erase_if(reward, [&](const auto& thing) { return thing.first.size() == 1 && thing.first != "P"; });
    me.grant(reward);
}

void openNextStoryTask(Ledger& me, const std::string& id, const TaskRow& row)
{
    // The id is still read after this, so it must not be a reference to the key that is erased
    // here. If no next task follows a main one, main_task stays empty, which mainId and isBehind
    // take for the end of the story.
    listOf(me.mine<Tasks>(), id).erase(id);
    if (getTaskAtt(id) == TaskKind::main && !row.next_id.empty()) {
        // handInTask accepts only complete story tasks, so an errand such as "MQ_150" has to start
        // as complete; it skips being accepted.
        const bool isErrand = std::ranges::count(openComplete, taskNumber(row.next_id)) > 0;
        setStateByInfo(me, row.next_id, {isErrand ? TaskStep::complete : TaskStep::offered});
    }
    // The empty state means offered, with a count of 0.
    if (const auto branches = branchesAfter(me.tables(), id); !branches.empty())
        setStateByInfo(me, branches.front(), {});
}

// The held ones slide along the table: the next is the row behind the highest of them.
void openNextGrowthTask(Ledger& me, const std::string& id)
{
    auto& held = me.mine<Tasks>().grow_task;
    // Taken before the erasing. With 10, 20 and 30 held and 30 handed in, the search starts behind
    // 30; taken afterwards it would start behind 20 and could give 30 again.
    const int highest = highestNumber(held);
    held.erase(id);
    const auto& rows = me.table<GrowthRow>();
    const auto next = std::ranges::find_if(rows, [&](const auto& it) { return taskNumber(it.id) > highest; });
    // At the end of the table nothing is added and the held ones dwindle. Once none is left,
    // isBehind reports all growth tasks as done.
    if (next != rows.end())
        held[next->id] = 1;
}

}

TaskKind getTaskAtt(std::string_view id)
{
    // The order must match TaskKind from main on; the 1 added below skips none. "BQ" is at index 1
    // and becomes 2, branch.
    constexpr std::array prefixes{"MQ", "BQ", "GD", "DQ"};
    const auto found = std::ranges::find(prefixes, id.substr(0, 2));
    return found == prefixes.end() ? TaskKind::none : static_cast<TaskKind>(found - prefixes.begin() + 1);
}

int taskNumber(std::string_view id)
{
    int number = 0;
    // The number starts behind the two letters and the underscore: "GD_120" gives 120. Shorter ids
    // give 0, and so does text that isn't a number, since from_chars then leaves the 0 untouched.
    if (id.size() > 3)
        std::from_chars(id.data() + 3, id.data() + id.size(), number);
    return number;
}

TaskRow::Goal TaskRow::goal() const
{
    // {"B3": 5, "num": 2} becomes key "B3", value 5, num 2. Without "num" or without params the
    // defaults of 1 remain. Should there be several other keys, the last in the map's order wins.
    Goal goal;
    for (const auto& [key, value] : params.empty() ? Counts() : params.back()) {
        if (key == "num")
            goal.num = value;
        else
            goal.key = key, goal.value = value;
    }
    return goal;
}

Items TaskRow::rewards() const
{
    Items all = reward;
    // Amounts are added, so an id that is in both reward and res gets the sum.
    for (const auto& [letter, amount] : res)
        all[letter] += amount;
    if (lord_exp > 0)
        all["EXPL"] += lord_exp;
    return all;
}

const StoryRow* storyRow(Tables& tables, std::string_view id)
{
    if (getTaskAtt(id) == TaskKind::main)
        return tables.get<MainRow>().find(id);
    return tables.get<BranchRow>().find(id);
}

const TaskRow* taskRow(Tables& tables, std::string_view id)
{
    if (getTaskAtt(id) == TaskKind::growth)
        return tables.get<GrowthRow>().find(id);
    return storyRow(tables, id);
}

Items noviceReward(Tables& tables)
{
    return tables.get<NoviceReward>().at("1").reward;
}

// The pointer leads into the map itself and is void once the task is erased. Growth ids aren't
// found here, which is why handInTask looks into grow_task separately.
const TaskState* Tasks::find(const std::string& id) const
{
    const TaskStates& list = getTaskAtt(id) == TaskKind::main ? main_task : branch_task;
    const auto found = list.find(id);
    return found == list.end() ? nullptr : &found->second;
}

std::string Tasks::mainId() const
{
    std::string latest;
    // If several are held, the highest number wins. The empty start counts as 0, and the >= lets
    // even a task numbered 0 replace it.
    for (const auto& [id, state] : main_task)
        if (getTaskAtt(id) == TaskKind::main && taskNumber(id) >= taskNumber(latest))
            latest = id;
    return latest;
}

std::vector<std::string> Tasks::storyIds() const
{
    std::vector<std::string> ids;
    for (const auto& [id, state] : branch_task)
        if (getTaskAtt(id) == TaskKind::branch)
            ids.push_back(id);
    std::ranges::sort(ids, {}, taskNumber);
    // Inserted after the sorting, so that the main task stays first whatever its number.
    if (std::string main = mainId(); !main.empty())
        ids.insert(ids.begin(), std::move(main));
    return ids;
}

bool Tasks::isBehind(std::string_view id) const
{
    if (getTaskAtt(id) == TaskKind::main) {
        const std::string now = mainId();
        return now.empty() || taskNumber(id) < taskNumber(now);
    }
    // With 10, 30 and 40 held, 20 is behind, 30 is not, and neither is 50. Branch tasks are never
    // reported as behind.
    return getTaskAtt(id) == TaskKind::growth &&
           (grow_task.empty() || (taskNumber(id) < highestNumber(grow_task) && !grow_task.contains(std::string(id))));
}

void setStateByInfo(Ledger& me, const std::string& id, const TaskState& told)
{
    // Only the step is taken over as told. The params are built anew under the key of the row's
    // goal, and stay empty if the row is missing or has none.
    TaskState state{told.fn};
    if (const StoryRow* row = storyRow(me.tables(), id); row && !row->params.empty()) {
        const TaskRow::Goal goal = row->goal();
        // For a goal of {"BR1_1": 2} this is 0 when offered, the told count when accepted, and 2
        // from complete on.
        const int count = told.fn == TaskStep::offered ? 0 : told.fn == TaskStep::accepted ? told.count() : goal.value;
        state.params = {{{goal.key, count}}};
    }
    listOf(me.mine<Tasks>(), id)[id] = std::move(state);
}

void acceptTask(Ledger& me, const std::string& id)
{
    const TaskState* held = me.mine<Tasks>().find(id);
    const StoryRow* row = storyRow(me.tables(), id);
    me.require(held && row && held->fn == TaskStep::offered, "task_not_offered");
    if (row)
        me.require(me.mine<Lord>().lv >= row->lord_lv, "task_too_early");
    setStateByInfo(me, id, {TaskStep::accepted});
}

void handInTask(Ledger& me, const std::string& id)
{
    const Tasks& tasks = me.mine<Tasks>();
    const TaskState* held = tasks.find(id);
    // A growth task only has to be held, as it has no step to look at; a story task must be
    // complete.
    me.require(tasks.grow_task.contains(id) || (held && held->fn == TaskStep::complete), "task_not_complete");
    rewardTask(me, id);
}

void rewardTask(Ledger& me, const std::string& id)
{
    // A server with newer tables may have tasks that the client doesn't know yet.
    static const TaskRow unknown;
    // With the empty row an unfamiliar task yields no reward and names no successor, but is still
    // removed.
    const TaskRow* found = taskRow(me.tables(), id);
    const TaskRow& row = found ? *found : unknown;
    if (getTaskAtt(id) == TaskKind::growth) {
        // Growth rewards are granted whole, currencies included, without the sifting that
        // grantStoryReward does.
        me.grant(row.rewards());
        return openNextGrowthTask(me, id);
    }
    grantStoryReward(me, row.rewards());
    if (getTaskAtt(id) == TaskKind::main && taskNumber(id) == MainTask::noviceReward)
        grantStoryReward(me, noviceReward(me.tables()));
    openNextStoryTask(me, id, row);
}

std::vector<std::string> branchesAfter(Tables& tables, std::string_view id)
{
    // The ids keep the order of the table, and openNextStoryTask opens the first of them.
    std::vector<std::string> ids;
    for (const auto& [branch, row] : tables.get<BranchRow>())
        if (row.task_id == id)
            ids.push_back(branch);
    return ids;
}

}
