#include "developer/rules/cheats.h"

#include "campaign/rules/enemies.h"
#include "campaign/rules/stages.h"
#include "city/rules/city_tables.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "server/features/features.h"
#include "server/features/tasks/tasks.h"

namespace vq::server
{

namespace
{

constexpr std::int64_t mostAtOnce = 1'000'000'000;

struct Administrator {
    static constexpr auto block = "administrator";
    bool is = false;
    static void fields(auto& f) { f("is", &Administrator::is); }
};

struct StageToTry {
    std::string id;
    static void fields(auto& f) { f("id", &StageToTry::id, needed); }
};

// A handler that other players are refused.
Actions::Handler forAdministrators(Actions::Handler handler)
{
    return [handler = std::move(handler)](Call& call) {
        call.require(call.mine<Administrator>().is);
        handler(call);
    };
}

void giveProps(Call& call)
{
    const auto wanted = call.read<AddProps>();
    call.require(call.table<ItemKind>().find(wanted.item_id) && wanted.num >= 0 && wanted.num <= mostAtOnce);
    const std::map<std::string, LordEquip> before(call.mine<Lord>().equip_bag.begin(),
                                                  call.mine<Lord>().equip_bag.end());
    addProps(call, wanted, {});
    for (const auto& [key, piece] : call.mine<Lord>().equip_bag)
        if (!before.contains(key))
            call.tell("equips", key, writeRecord(piece));
}

void giveSoldiers(Call& call)
{
    const auto wanted = call.read<AddSoldiers>();
    call.require(call.table<RecruitRow>().find(wanted.soldier_id + "_1") && wanted.soldier_num >= 0 &&
                 wanted.soldier_num <= mostAtOnce);
    addSoldiers(call, wanted.soldier_id, wanted.soldier_num);
    call.answer(writeRecord(wanted));
}

// What the story asks for counts as done. The reward is still his to fetch.
void skipTask(Call& call)
{
    const std::string id = call.read<OfTask>().id;
    const TaskState* held = call.mine<Tasks>().find(id);
    call.require(held && held->fn < TaskStep::complete, "task_not_offered");
    setStateByInfo(call, id, {TaskStep::complete});
    call.tell("task", id, writeRecord(*call.mine<Tasks>().find(id)));
}

// Whether his first formation would win a stage, for no price and no reward.
void tryStage(Call& call, const AutoFight& fightOut)
{
    const StageRow& stage = call.need(findStage(call.tables(), call.read<StageToTry>().id));
    const BattleSide guards{.teams = enemyTeams(call.tables(), stage.host), .lord = {{"sword", stage.power}}};
    const BattleSide own = armyOf(call, FormationProxyType::PRESET);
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
    actions.on("CheatAction.qwtas", forAdministrators(giveProps));
    actions.on("CheatAction.rshadf", forAdministrators(giveSoldiers));
    actions.on("TaskAction.test", forAdministrators(skipTask));
    actions.on("ChatAction.sendSystemMessage", forAdministrators([](Call& call) {
                   const auto order = call.read<SendSystemMessage>();
                   raiseNotice(call, {.type = SYSTEM_MSG_TYPE(order.type), .id = order.id});
               }));
    actions.on("AttackAction.testPK",
               forAdministrators([fightOut = autoFightOf(actions)](Call& call) { tryStage(call, fightOut); }));
}

}
