#pragma once

#include "session/rules/ledger.h"

// The story's tasks and the growth tasks: their rows, the player's record of them, and what accepting and handing in
// change. An id is a kind and a number: "MQ_10", "BQ_30", "GD_120". Tasks are ordered by their numbers.

namespace vq
{

enum class TaskKind { none, main, branch, growth, daily };
TaskKind getTaskAtt(std::string_view id);
// 0 for what is no task's id.
int taskNumber(std::string_view id);

// The main tasks at which the game opens up.
namespace MainTask
{
inline constexpr int beforeHub = 80;
inline constexpr int firstEquipment = 170;
inline constexpr int noviceReward = 171;
inline constexpr int lastOfTutorial = 172;
inline constexpr int castle = 203;       // it is done by way of the first growth tasks
inline constexpr int lastOfStory = 2000; // after it the people of the hub greet the lord with other words
}

// She is at the lord's side wherever he goes, so nobody has to walk to her.
inline constexpr int guideNpc = 10015;

enum class TaskStep { offered = 1, accepted, complete, rewarded };

// What a main or branch task asks for.
enum class StoryType {
    stage = 1,
    talk,
    build,
    harvest, // a resource, or trained soldiers
    levelUp, // of a building
    train,
    wear,
    promotion,
    recruit,
    arena = 21,
    stageAgain = 23,
};

// By the key of what is counted: {"BR1_1": 2}. It travels in a list; every task has one at most.
using Counts = std::map<std::string, int>;

// What rows of all three tables have.
struct TaskRow {
    std::vector<int> type;
    std::vector<Counts> params;
    int lord_lv = 0;
    std::int64_t lord_exp = 0;
    Items reward, res;
    std::string next_id;

    struct Goal {
        std::string key; // a stage, a building, a hero ...; empty where anything will do
        int value = 1;   // how many, or which level
        int num = 1;     // of a growth task: how many at that level
    };
    Goal goal() const;
    // Experience, resources and items together.
    Items rewards() const;

    static void fields(auto& f)
    {
        f("type", &TaskRow::type, needed);
        f("params", &TaskRow::params);
        f("lord_lv", &TaskRow::lord_lv);
        f("lord_exp", &TaskRow::lord_exp);
        f("reward", &TaskRow::reward);
        f("res", &TaskRow::res);
        f("next_id", &TaskRow::next_id);
    }
};

struct StoryRow : TaskRow {
    std::string task_id; // whose reward opens it
    int npc_a = 0;       // gives it
    int npc_b = 0;       // takes it back

    StoryType asks() const { return static_cast<StoryType>(type.empty() ? 0 : type.front()); }

    static void fields(auto& f)
    {
        TaskRow::fields(f);
        f("task_id", &StoryRow::task_id);
        f("npc_a", &StoryRow::npc_a);
        f("npc_b", &StoryRow::npc_b);
    }
};
struct MainRow : StoryRow {
    static constexpr auto table = "task_main";
};
struct BranchRow : StoryRow {
    static constexpr auto table = "task_branch";
};

// What a growth task measures; see measures.h.
enum class GrowthType {
    buildings = 5,
    heroRank = 8,
    heroStars = 10,
    heroLevel,
    lordLevel,
    research = 15,
    equipStrength = 17,
    equipQuality,
    heroSkill = 20,
    soldierLevel = 33,
};

struct GrowthRow : TaskRow {
    static constexpr auto table = "task_growth";

    enum class Sort { city = 1, heroes, lord };
    Sort sort = Sort::city;

    GrowthType asks() const { return static_cast<GrowthType>(type.empty() ? 0 : type.front()); }

    static void fields(auto& f)
    {
        TaskRow::fields(f);
        f("sort", &GrowthRow::sort, needed);
    }
};

// Null for an id without a row.
const StoryRow* storyRow(Tables& tables, std::string_view id);
const TaskRow* taskRow(Tables& tables, std::string_view id);

// What comes on top of the reward of MainTask::noviceReward.
Items noviceReward(Tables& tables);

struct TaskState {
    TaskStep fn = TaskStep::offered;
    std::vector<Counts> params; // how far its condition has come

    int count() const { return params.empty() || params.back().empty() ? 0 : params.back().begin()->second; }
    bool operator==(const TaskState&) const = default;

    static void fields(auto& f)
    {
        f("fn", &TaskState::fn);
        f("params", &TaskState::params);
    }
};
using TaskStates = std::map<std::string, TaskState>;

// The tasks that the player holds.
struct Tasks {
    static constexpr auto block = "task_data";

    TaskStates main_task; // one, until the story is over
    TaskStates branch_task;
    std::map<std::string, Value> grow_task; // the value means nothing

    // Of a main or branch task; null unless it is held.
    const TaskState* find(const std::string& id) const;
    // Empty once the story is over.
    std::string mainId() const;
    // The ids of all main and branch tasks: the main one first, then by number.
    std::vector<std::string> storyIds() const;
    // Whether a main or growth task lies behind the player.
    bool isBehind(std::string_view id) const;

    static void fields(auto& f)
    {
        f("main_task", &Tasks::main_task);
        f("branch_task", &Tasks::branch_task);
        f("grow_task", &Tasks::grow_task);
    }
};

// What accepting and handing in are asked with.
struct OfTask {
    std::string id;
    TaskKind type = TaskKind::none;

    static void fields(auto& f)
    {
        f("id", &OfTask::id, needed);
        f("type", &OfTask::type, needed);
    }
};

// And what they answer.
struct TaskAnswer : TaskState {
    std::string task_id;
    int type = 0;
    std::optional<std::int64_t> sword; // after a reward

    static void fields(auto& f)
    {
        TaskState::fields(f);
        f("task_id", &TaskAnswer::task_id);
        f("type", &TaskAnswer::type);
        f("sword", &TaskAnswer::sword);
    }
};

// Puts a main or branch task into a state, whether it was held or not. Its count is that of `told` only while it is
// worked on: nothing before, and all that was asked for afterwards.
void setStateByInfo(Ledger& me, const std::string& id, const TaskState& told);

void acceptTask(Ledger& me, const std::string& id);
// Gives the reward and opens what follows. That a growth task's goal is reached is the server's to check.
void handInTask(Ledger& me, const std::string& id);
// The same without any question, for a server that finishes and rewards a task in one go.
void rewardTask(Ledger& me, const std::string& id);

// The branch tasks that a task's reward opens. Only the first comes by itself; of the others the server tells.
std::vector<std::string> branchesAfter(Tables& tables, std::string_view id);

}
