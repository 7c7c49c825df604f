/*
 * Lets an administrator change his own game or announce something: props, soldiers, a story task
 * done, a trial fight, a notice. Each of these handlers calls requireAdministrator before it does
 * anything else. The mark it looks for is set by the prepared step "administrator", and on
 * entering the client is told of it.
 */
#include "developer/rules/actions.h"

#include "campaign/rules/enemies.h"
#include "campaign/rules/stages.h"
#include "city/rules/city_tables.h"
#include "server/engine/actions.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "server/features/tasks/tasks.h"

namespace vq::server
{

namespace
{

// The most that one request may add, of props or of soldiers.
constexpr std::int64_t mostAtOnce = 1'000'000'000;

struct Administrator {
    static constexpr auto block = "administrator";
    bool is = false;
    static void fields(auto& f) { f("is", &Administrator::is); }
};

void requireAdministrator(Call& call)
{
    call.require(call.mine<Administrator>().is);
}

AddedProps giveProps(Call& call, const AddProps& wanted)
{
    requireAdministrator(call);
    call.require(call.table<ItemKind>().find(wanted.item_id) && wanted.num >= 0 && wanted.num <= mostAtOnce);
    const auto& bag = call.mine<Lord>().equip_bag;
    // A copy, because bag is a reference and shows the new pieces once addProps has run. Keys
    // missing from the copy are the new ones, so the answer lists equipment only; for other props
    // it stays empty.
    const std::map<std::string, LordEquip> before(bag.begin(), bag.end());
    addProps(call, wanted, {});
    AddedProps added;
    for (const auto& [key, piece] : bag)
        if (!before.contains(key))
            added.equips[key] = piece;
    return added;
}

AddSoldiers giveSoldiers(Call& call, const AddSoldiers& wanted)
{
    requireAdministrator(call);
    // A soldier is known by its recruit row: for "X" there must be a row "X_1".
    call.require(call.table<RecruitRow>().find(wanted.soldier_id + "_1") && wanted.soldier_num >= 0 &&
                 wanted.soldier_num <= mostAtOnce);
    addSoldiers(call, wanted.soldier_id, wanted.soldier_num);
    return wanted;
}

// What the story asks for counts as done. The reward is still his to fetch.
void skipTask(Call& call, const OfTask& asked)
{
    requireAdministrator(call);
    const std::string& id = asked.id;
    const TaskState* held = call.mine<Tasks>().find(id);
    // Refused when he doesn't hold the task, or it is complete or further on, so a step never goes
    // back.
    call.require(held && held->fn < TaskStep::complete, "task_not_offered");
    setStateByInfo(call, id, {TaskStep::complete});
    // Looked up anew, so that the client is told the record as setStateByInfo left it.
    call.tell("task", id, writeRecord(*call.mine<Tasks>().find(id)));
}

// Whether his first formation would win a stage, for no price and no reward.
void tryStage(Call& call, const StageToTry& asked, const AutoFight& fightOut)
{
    requireAdministrator(call);
    const StageRow& stage = call.need(findStage(call.tables(), asked.id.value_or("")));
    const BattleSide guards{.teams = enemyTeams(call.tables(), stage.host), .lord = {{"sword", stage.power}}};
    const BattleSide own = armyOf(call, FormationProxyType::PRESET);
    // A win answers with nothing more; a defeat is told as the refusal "battle_defeat".
    call.require(fightOut(call, startOf(BattleType::eveDebug, own, guards, 1)).won(), "battle_defeat");
}

}

void addCheats(Actions& actions)
{
    actions.keep<Administrator>();
    // With a task to skip.
    actions.prepared("administrator", [](Call& call) {
        call.mine<Administrator>().is = true;
        holdTask(call, "BQ_80", TaskStep::accepted);
    });
    actions.onEnter([](Call& call) {
        if (call.mine<Administrator>().is)
            call.answer({{"admin", 1}});
    });
    actions.on(action::addProps, giveProps);
    actions.on(action::addSoldiers, giveSoldiers);
    actions.on(action::skipTask, skipTask);
    actions.on(action::tryStage, [fightOut = autoFightOf(actions)](Call& call, const StageToTry& asked) {
        tryStage(call, asked, fightOut);
    });
    actions.on(action::raiseNotice, [](Call& call, const SendSystemMessage& order) {
        requireAdministrator(call);
        // Without a gid the notice goes to the whole world, in the name of the administrator's
        // lord.
        raiseNotice(call, {.type = SYSTEM_MSG_TYPE(order.type), .id = order.id});
    });
}

}
