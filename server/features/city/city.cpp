#include "city/rules/army.h"
#include "city/rules/attack_log.h"
#include "city/rules/town.h"
#include "city/rules/works.h"
#include "hero/rules/hero.h"
#include "server/engine/day.h"
#include "server/features/city/prepared.h"
#include "server/features/features.h"

namespace vq::server
{

namespace
{

// The city as it travels: each producer is told of its buff, also of one that has ended but made part of what waits.
Value mainCity(Call& call)
{
    measurePool(call); // nobody else knows when VIP time ended
    const Town town = townOf(call);
    City sent = town.city;
    for (const auto& [item, gain] : town.buffs.gain_list)
        for (const auto& [slot, building] : town.city.building_list) {
            const auto made = town.productionAt(slot);
            if (gain.end_time <= building.start_time || !made || made->letter != town.tables.letterBuffedBy(item))
                continue;
            const double room = double(made->h_limit) - town.rowAt(slot)->effect.h_limit;
            const ProductionBuff buff{gain.start_time, gain.end_time - call.now(), made->buff_speed, room};
            auto& told = sent.building_list.find(slot)->effect;
            if (!told || told->buff->left_time < buff.left_time)
                told = {buff};
        }
    return writeRecord(sent);
}

// When the job of a kind at a slot ends; now, if it was done at once.
std::int64_t endOf(Call& call, JobKind kind, int slot)
{
    const auto job = townOf(call).job(kind, slot);
    return job ? job->end : call.now();
}

BuildingSite siteAt(Call& call, int slot)
{
    const Building& building = *call.mine<City>().building_list.find(slot);
    return {slot, building.build_id, building.build_lv};
}

CastleReport productionReport(const Town& town)
{
    CastleReport report{.type = viewProduction, .tech_add = Properties()};
    for (const auto& [slot, building] : town.city.building_list)
        if (const auto made = town.productionAt(slot))
            (*report.tech_add)[made->letter] += made->tech_speed;
    return report;
}

CastleReport buffReport(Call& call)
{
    const Town town = townOf(call);
    CastleReport report{.type = viewBuffs};
    auto& list = report.gain_list.emplace();
    for (const auto& [item, kind] : town.tables.items) {
        const Gain gain = town.buffs.gain_list.get(item);
        if (gain.end_time > call.now() || (town.tables.buffOf(item) && call.count(item) > 0))
            list[item] = {gain.end_time > call.now() ? gain : Gain(), call.count(item)};
    }
    return report;
}

void useItem(Call& call)
{
    const auto order = call.read<UseOnCity>();
    const std::int64_t end = useOnCity(call, order);
    if (order.type != UseOnCity::buff)
        return call.answer(writeRecord(Scheduled{end}));
    const Gain gain = call.mine<CityBuffs>().gain_list.get(order.item_id);
    call.answer(writeRecord(Scheduled{.gain = BuffGained{gain, order.item_id, call.count(order.item_id)}}));
}

void viewPool(Call& call)
{
    const Town town = townOf(call);
    call.require(town.levelOf(BuildId::expPool) > 0, "city_condition_unmet");
    const auto holds = double(town.expPool().produce);
    measurePool(call, holds);
    Value heroes = Value::object();
    for (const auto& [id, hero] : call.mine<Heroes>().had)
        heroes[id] = {{"hero_idu", id}, {"lv", writeRecord(hero.lv)}, {"exp", writeRecord(hero.exp)}};
    call.answer({{"produce", holds}, {"hero_list", heroes}});
}

// The day on which the stores were last measured against their limits.
struct Stocktaking {
    static constexpr auto block = "stocktaking";
    std::optional<std::int64_t> day;
    static void fields(auto& f) { f("day", &Stocktaking::day); }
};

// What lies above the warehouse's limit when a day ends is lost.
void spill(Call& call)
{
    const std::int64_t today = dayOf(call);
    if (std::exchange(call.mine<Stocktaking>().day, today).value_or(today) == today)
        return;
    const Town town = townOf(call);
    for (const char* letter : resourceLetters)
        if (const std::int64_t over = town.purse.get(letter) - town.getStoreLimit(letter); over > 0)
            call.pay({{letter, over}});
}

// An action whose answer says no more than that it went well.
template <class Order>
Actions::Handler running(void (*rule)(Ledger&, const Order&))
{
    return [rule](Call& call) { rule(call, call.read<Order>()); };
}

void addBuildings(Actions& actions)
{
    actions.on("UserAction.getMainCity", [](Call& call) { call.answer(mainCity(call)); });
    actions.on("BuildingAction.add", [](Call& call) {
        const auto order = call.read<NewBuilding>();
        addBuilding(call, order);
        BuildingSite site = siteAt(call, order.index);
        site.start_time = call.now(), site.time = endOf(call, JobKind::build, order.index);
        call.answer(writeRecord(Scheduled{.building = site}));
    });
    actions.on("BuildingAction.buildingUpgrade", [](Call& call) {
        const auto order = call.read<UpgradeBuilding>();
        upgradeBuilding(call, order);
        call.answer(
            writeRecord(Scheduled{endOf(call, JobKind::build, order.build_idu), siteAt(call, order.build_idu)}));
    });
    actions.on("BuildingAction.immediatelyBuildingUpgrade", running(upgradeNow));
    actions.on("BuildingAction.freeBuild", running(freeBuild));
    actions.on("BuildingAction.move", running(moveBuilding));
    actions.on("BuildingAction.agreeDelet", running(demolish));
    actions.on("BuildingAction.win", running(harvest));
    actions.on("BuildingAction.buySecondQueue", [](Call& call) {
        buySecondQueue(call, call.read<BuyQueue>());
        call.answer(writeRecord(Scheduled{call.mine<City>().queue.get(2).queue_time}));
    });
    actions.on("BuildingAction.buildUseItem", useItem);
    actions.on("BuildingAction.viewBuilding", [](Call& call) {
        const auto type = call.read<SlotAndType>().type;
        call.require(type == viewProduction || type == viewBuffs);
        call.answer(writeRecord(type == viewBuffs ? buffReport(call) : productionReport(townOf(call))));
    });
}

void addArmy(Actions& actions)
{
    actions.on("UserAction.getUserSoldier", [](Call& call) {
        call.answer({{SoldierList::block, writeRecord(call.mine<SoldierList>())}});
    });
    actions.on("UserAction.getSoldierAddition", [](Call& call) {
        for (const SoldierKind& kind : townOf(call).getAllSoldier())
            call.answer({{kind.id, writeRecord(SoldierAddition{soldierAddition(call, kind.id)})}});
    });
    actions.on("BuildingAction.trainSoldier", running(trainSoldiers));
    actions.on("BuildingAction.finishTrain", running(finishTraining));
    actions.on("BuildingAction.cureSoldier", running(cureSoldiers));
    actions.on("BuildingAction.finishCure", running(finishCure));
    actions.on("BuildingAction.soldierLvUp", [](Call& call) {
        const auto order = call.read<UpgradeSoldier>();
        upgradeSoldier(call, order);
        call.answer(writeRecord(Scheduled{endOf(call, JobKind::soldierUpgrade, order.build_idu)}));
    });
    actions.on("BuildingAction.fireSoldier", [](Call& call) {
        fireSoldiers(call, call.read<FireSoldier>());
        const std::int64_t end = endOf(call, JobKind::cure, townOf(call).slotOf(BuildId::hospital));
        call.answer(writeRecord(Dismissed{std::max<std::int64_t>(end - call.now(), 0)}));
    });
}

void addLearning(Actions& actions)
{
    actions.on("BuildingAction.techView", [](Call& call) { call.answer(writeRecord(call.mine<Technologies>())); });
    actions.on("BuildingAction.studyTech", running(studyTech));
    actions.on("BuildingAction.immediatelyStudyTech", running(studyNow));
    actions.on("BuildingAction.expPoolView", viewPool);
    actions.on("BuildingAction.expPoolUse", [](Call& call) {
        pourExp(call, call.read<PourExp>());
        call.answer(writeRecord(Poured{double(townOf(call).expPool().produce)}));
    });
}

}

void addCity(Actions& actions)
{
    actions.keep<City>();
    actions.keep<CityBuffs>();
    actions.keep<Patients>();
    actions.block<SoldierList>();
    actions.block<Technologies>();
    actions.block<AttackLog>();
    actions.onEnter([](Call& call) { call.answer({{City::block, mainCity(call)}}); });
    actions.beforeEach(spill);
    addBuildings(actions);
    addArmy(actions);
    addLearning(actions);
    actions.on("UserAction.statIos",
               [](Call& call) { call.note("rate", std::to_string(call.read<Evaluation>().type)); });
    addPreparedCities(actions);
}

}
