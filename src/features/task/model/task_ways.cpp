/*
 * Turns a task into text for the player and into his next move through the game. followTask first
 * lets isSettledOnTheSpot decide whether a request to TaskMgr is enough; otherwise it sends him to
 * a building, a screen, a stage or a person, depending on the task's row and step. The goal read
 * from the row drives both the descriptions and the destinations. Nothing is remembered between
 * calls, so the step and opensAt of the task passed in decide the way.
 */
#include "task/model/task_ways.h"

#include "city/model/city_mgr.h"
#include "hub/model/hub_mgr.h"
#include "hub/model/hub_ways.h"
#include "hub/rules/people.h"

namespace vq
{

namespace
{

// As a goal's key it stands for buildings of whatever kind. It is no building's id, so goGrow has
// to catch it before goRaise looks for a slot.
constexpr auto anyBuilding = "build";

// What is to be built or raised, or the rank or quality that is to be reached; the other types need no word for it.
std::string thingOf(GrowthType type, const TaskRow::Goal& goal)
{
    // Only buildings have a separate text for several: {"B3": 5, "num": 2} takes
    // "task_goal_many_B3", with "num" 1 it is "build_name_B3". Rank and quality are named by the
    // goal's value, not by its key.
    switch (type) {
    case GrowthType::buildings:
        return tr((goal.num > 1 ? "task_goal_many_" : "build_name_") + goal.key);
    case GrowthType::soldierLevel:
        return tr("arms_name_" + goal.key);
    case GrowthType::heroRank:
        return tr(fmt::format("rank_name_RK{}", goal.value));
    case GrowthType::equipQuality:
        return tr(fmt::format("seven_quality_{}", goal.value));
    default:
        return {};
    }
}

std::string describeGoal(const GrowthRow& row)
{
    const TaskRow::Goal goal = row.goal();
    // Level 1 has wordings of its own. Type 5 with value 1 and num 1 gives "task_goal_5_first",
    // with value 4 and num 3 "task_goal_5_many"; thing, value and num are passed to each form in
    // that order.
    const char* form = goal.value == 1 ? (goal.num == 1 ? "first" : "firsts") : (goal.num == 1 ? "one" : "many");
    return tr(fmt::format("task_goal_{}_{}", static_cast<int>(row.asks()), form), thingOf(row.asks(), goal), goal.value,
              goal.num);
}

// ---- The city

void pointAt(Game& game, const std::string& kind, int slot = 0)
{
    game.routes.goTo("city_building", {{"id", kind}, {"slot", slot}, {"arrow", true}});
}

// The building of a kind that lacks least to a level, or else a plot for one more.
int slotToRaise(const Town& town, const std::string& kind, int level)
{
    // 0 means that none has been found yet. With levels 3, 7 and 10 and a wanted level of 8, the
    // slot with 7 wins; of equal ones the first stays, as the comparison is strict.
    int best = 0;
    for (const auto& [slot, building] : town.city.building_list)
        if (building.build_id == kind && town.getBuildLvByIdu(slot) < level &&
            (!best || town.getBuildLvByIdu(slot) > town.getBuildLvByIdu(best)))
            best = slot;
    const BuildingRow* row = town.tables.building(kind);
    // A plot is looked for only when no building lacks the level, the kind has a row and slotOf
    // finds a slot for it. Otherwise best goes back as it is, which may be 0.
    if (best || !row || !town.slotOf(kind))
        return best;
    // The first plot in the table's order that has the kind's type, is open and stands empty.
    for (const auto& [id, plot] : town.tables.slots)
        if (const int slot = std::stoi(id); plot.type == row->type && town.slotIsOpen(slot) && !town.at(slot))
            return slot;
    return 0;
}

// For StoryType::build the goal holds just the key, so its level is the default 1. A building at
// level 1 or above then lacks nothing, and the search goes on to a free plot.
void goRaise(Game& game, const TaskRow::Goal& goal)
{
    pointAt(game, goal.key, slotToRaise(game.get<CityMgr>().town(), goal.key, goal.value));
}

// Where a kind of soldiers is trained, or a resource is made.
std::string makerOf(const Town& town, const std::string& what)
{
    // Soldiers are asked for first; what is no kind of soldiers is taken for a resource and sought
    // among the buildings' effects. If no building makes it, the castle is shown.
    if (const auto soldiers = town.soldierKind(what))
        return soldiers->build_id;
    const auto& rows = town.tables.buildings;
    const auto maker = std::ranges::find_if(rows, [&](const auto& it) { return it.row.effect.p_target == what; });
    return maker == rows.end() ? BuildId::castle : maker->row.build_id;
}

// ---- Where tasks are done

void goToStage(Game& game, const std::string& id, const std::string& stage)
{
    // The callback copies stage and id, so it doesn't depend on the caller's strings when the hub
    // place is handed to it.
    const TaskMgr& tasks = game.get<TaskMgr>();
    if (tasks.isUnLockCamelot())
        goToTransferDungeon(game, [=](HubPlace& hub) { hub.runToTransferMatrix3({stage, id}); });
    else
        game.routes.goTo("dungeon", {{"lead_stage", stage}, {"lead_task", id}, {"bAutoOpen", true}});
}

void goDo(Game& game, const std::string& id, const StoryRow& row)
{
    // The switch has no default: a type outside the enum leads nowhere, just as a talk does.
    const TaskRow::Goal goal = row.goal();
    switch (row.asks()) {
    case StoryType::stage:
    case StoryType::stageAgain:
        return goToStage(game, id, goal.key);
    case StoryType::build:
        return goRaise(game, {goal.key});
    case StoryType::levelUp:
        return goRaise(game, goal);
    case StoryType::harvest:
    case StoryType::train:
        return pointAt(game, makerOf(game.get<CityMgr>().town(), goal.key));
    case StoryType::wear:
    case StoryType::promotion:
        game.routes.goTo(goal.key == "EQ" ? "lord" : "hero");
        return;
    case StoryType::recruit:
        game.routes.goTo("summon");
        return;
    case StoryType::arena:
        return goToArenaNPC(game, true);
    case StoryType::talk:
        return;
    }
}

void goGrow(Game& game, const GrowthRow& row)
{
    // The order matters. Tasks of heroes and lord leave first, then those whose key names no
    // building: soldiers and research have fixed buildings to point at. What remains has a
    // building's id as its key, which goRaise needs.
    if (row.sort != GrowthRow::Sort::city)
        game.routes.goTo(row.sort == GrowthRow::Sort::heroes ? "hero" : "lord");
    else if (row.asks() == GrowthType::soldierLevel)
        pointAt(game, "B23");
    else if (row.asks() == GrowthType::research)
        pointAt(game, "B19");
    else if (row.goal().key == anyBuilding)
        game.routes.goTo("main_city");
    else
        goRaise(game, row.goal());
}

// To whoever offers the task or takes it in. In the first hour the guide explains his dialog, and it begins with a
// greeting.
void walkTo(Game& game, int npc, const std::string& task)
{
    if (game.get<TaskMgr>().isGuideTaskOver())
        game.get<HubMgr>().comeFor(task);
    const NpcRow* row = game.device.tables.get<NpcRow>().find(std::to_string(npc));
    if (!row || row->castle != NpcRow::hub)
        game.prompts->showMsg("task_far_away");
    else if (HubPlace* hub = HubPlace::current(game))
        hub->runAndTalkWithNPCById(npc, {}, true);
    else
        enterCamelot(game, EnterPoint::normal, [npc](HubPlace& there) { there.runAndTalkWithNPCById(npc, {}, true); });
}

// One that the lord is too low for leads to where it will be done: there he gains what he lacks.
bool isUnderWay(const Task& task)
{
    // Counting a task that is still too early as under way keeps followTask from sending an accept
    // request, which acceptTask would refuse with "task_too_early".
    return task.state == TaskStep::accepted || (task.state == TaskStep::offered && task.opensAt > 0);
}

}

std::string titleOf(const Task& task)
{
    return tr(task.kind() == TaskKind::growth ? fmt::format("task_type_{}", task.type) : "task_name_" + task.id);
}

std::string descriptionOf(Game& game, const Task& task)
{
    // A growth row's condition is the fallback only if the language lacks this key; without such a
    // row the key is translated in either case.
    const std::string key = "task_desc_" + task.id;
    const GrowthRow* row = game.device.tables.get<GrowthRow>().find(task.id);
    return row && !game.device.language.hasKey(key) ? describeGoal(*row) : tr(key);
}

std::pair<int, int> countOf(const Task& task)
{
    // The type is compared only for branch tasks because the numbers overlap: 8 is
    // StoryType::promotion there, but GrowthType::heroRank in a growth task, which keeps its real
    // count.
    const bool isStep = task.kind() == TaskKind::main ||
                        (task.kind() == TaskKind::branch && task.type == static_cast<int>(StoryType::promotion));
    return isStep ? std::pair(int(task.state >= TaskStep::complete), 1) : std::pair(task.done, task.needed);
}

int npcOf(Game& game, const Task& task)
{
    const StoryRow* row = storyRow(game.device.tables, task.id);
    return !row ? 0 : task.state == TaskStep::offered ? row->npc_a : row->npc_b;
}

bool isSettledOnTheSpot(Game& game, const Task& task)
{
    return !isUnderWay(task) && (task.kind() == TaskKind::growth || npcOf(game, task) == guideNpc);
}

void followTask(Game& game, const Task& task)
{
    TaskMgr& tasks = game.get<TaskMgr>();
    const StoryRow* story = storyRow(game.device.tables, task.id);
    const GrowthRow* growth = game.device.tables.get<GrowthRow>().find(task.id);
    if (task.state == TaskStep::rewarded)
        return;
    // Growth tasks still under way fail this test and go on to goGrow. Of those that pass,
    // complete ones are handed in and the others accepted.
    if (isSettledOnTheSpot(game, task))
        task.isComplete() ? tasks.getTaskRewardRequest(task.id, tasks) : tasks.acceptTaskRequest(task.id, tasks);
    else if (growth)
        goGrow(game, *growth);
    else if (story && isUnderWay(task))
        goDo(game, task.id, *story);
    else if (story)
        walkTo(game, npcOf(game, task), task.id);
}

}
