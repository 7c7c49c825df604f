/*
 * Ties the requests about buildings, soldiers, technologies and the pool of experience to the
 * rules that carry them out, and shapes the answers. A handler lets the rule run first and then
 * asks townOf or the lord's blocks again, so the answer shows the state after the order. Before
 * each request spill takes what a finished day left above the store limits. On entering, the
 * client gets the whole city and the moment when the day ends.
 */
#include "city/rules/actions.h"
#include "city/rules/army.h"
#include "city/rules/attack_log.h"
#include "city/rules/town.h"
#include "core/days.h"
#include "hero/rules/hero.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/city/prepared.h"

namespace vq::server
{

namespace
{

// The city as it travels: each producer is told of its buff, also of one that has ended but made part of what waits.
City mainCity(Call& call)
{
    measurePool(call); // counts it up to the end of VIP time, of which no request tells
    const Town town = townOf(call);
    City sent = town.city;
    for (const auto& [item, gain] : town.buffs.gain_list)
        for (const auto& [slot, building] : town.city.building_list) {
            const auto made = town.productionAt(slot);
            // A buff that ended before the producer's start_time has no part in what waits. With a
            // start at 100 and now 200, one that ended at 90 is skipped, while one that ended at
            // 150 is sent with -50 left.
            if (gain.end_time <= building.start_time || !made || made->letter != town.tables.letterBuffedBy(item))
                continue;
            // How far the limit now stands above the building's own row: 1500 against 1000 gives
            // 500.
            const double room = double(made->h_limit) - town.rowAt(slot)->effect.h_limit;
            const ProductionBuff buff{gain.start_time, gain.end_time - call.now(), made->buff_speed, room};
            auto& told = sent.building_list.find(slot)->effect;
            // Where several buffs touch one producer, the one that lasts longest is told.
            if (!told || told->buff->left_time < buff.left_time)
                told = {buff};
        }
    return sent;
}

// When the job of a kind at a slot ends; now, if it was done at once.
std::int64_t endOf(Call& call, JobKind kind, int slot)
{
    const auto job = townOf(call).job(kind, slot);
    return job ? job->end : call.now();
}

BuildingSite siteAt(Call& call, int slot)
{
    // The slot must be built on, as the result of find is used unchecked. Call this only after a
    // rule has accepted the slot.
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
        // Listed while it runs, even if he has none of the item left, or when he holds a buff item
        // that isn't running. In the second case an empty Gain goes out instead of the ended one.
        if (gain.end_time > call.now() || (town.tables.buffOf(item) && call.count(item) > 0))
            list[item] = {gain.end_time > call.now() ? gain : Gain(), call.count(item)};
    }
    return report;
}

CityAnswer<Scheduled> useItem(Call& call, const UseOnCity& order)
{
    const std::int64_t end = useOnCity(call, order);
    // For anything but a buff the end is the whole answer. A buff's gain and the count of items
    // are read after the use, so both include it.
    if (order.type != UseOnCity::buff)
        return {{end}};
    const Gain gain = call.mine<CityBuffs>().gain_list.get(order.item_id);
    return {{.gain = BuffGained{gain, order.item_id, call.count(order.item_id)}}};
}

PoolReport viewPool(Call& call)
{
    const Town town = townOf(call);
    call.require(town.levelOf(BuildId::expPool) > 0, "city_condition_unmet");
    const auto holds = double(town.expPool().produce);
    // Given the same amount that is answered below, so that what is noted and what the client sees
    // agree.
    measurePool(call, holds);
    Value heroes = Value::object();
    for (const auto& [id, hero] : call.mine<Heroes>().had)
        heroes[id] = {{"hero_idu", id}, {"lv", writeRecord(hero.lv)}, {"exp", writeRecord(hero.exp)}};
    return {holds, std::move(heroes)};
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
    // Notes today and looks at the day noted before. With none noted, as at a lord's first
    // request, nothing is lost. If day 10 was noted and today is 12, the stores are cut once, not
    // twice.
    if (std::exchange(call.mine<Stocktaking>().day, today).value_or(today) == today)
        return;
    const Town town = townOf(call);
    // With 1200 in store and a limit of 1000, he pays 200. A store at or under its limit is left
    // alone.
    for (const char* letter : resourceLetters)
        if (const std::int64_t over = town.purse.get(letter) - town.getStoreLimit(letter); over > 0)
            call.pay({{letter, over}});
}

// The step of an action whose answer says no more than that it went well.
template <class Order>
auto running(void (*rule)(Ledger&, const Order&))
{
    // The order's type comes from the rule's own signature, so a rule can be registered by its
    // name alone. The empty answer is made only after the rule has returned.
    return [rule](Call& call, const Order& order) {
        rule(call, order);
        return CityAnswer<>();
    };
}

void addBuildings(Actions& actions)
{
    actions.on(action::viewCity, mainCity);
    actions.on(action::addBuilding, [](Call& call, const NewBuilding& order) {
        addBuilding(call, order);
        BuildingSite site = siteAt(call, order.index);
        // Only a new building is told with its start and end; if it was finished at once, both are
        // now.
        site.start_time = call.now(), site.time = endOf(call, JobKind::build, order.index);
        return CityAnswer<Scheduled>{{.building = site}};
    });
    actions.on(action::upgradeBuilding, [](Call& call, const UpgradeBuilding& order) {
        upgradeBuilding(call, order);
        return CityAnswer<Scheduled>{{endOf(call, JobKind::build, order.build_idu), siteAt(call, order.build_idu)}};
    });
    actions.on(action::upgradeNow, running(upgradeNow));
    actions.on(action::freeBuild, running(freeBuild));
    actions.on(action::moveBuilding, running(moveBuilding));
    actions.on(action::demolish, running(demolish));
    actions.on(action::harvest);
    actions.on(action::buySecondQueue, [](Call& call, const BuyQueue& order) {
        buySecondQueue(call, order);
        return CityAnswer<Scheduled>{{call.mine<City>().queue.get(2).queue_time}};
    });
    actions.on(action::useOnCity, useItem);
    actions.on(action::viewCastle, [](Call& call, const SlotAndType& asked) {
        // Other types are refused here, because the choice below would take them for production.
        call.require(asked.type == viewProduction || asked.type == viewBuffs);
        return asked.type == viewBuffs ? buffReport(call) : productionReport(townOf(call));
    });
}

void addArmy(Actions& actions)
{
    actions.on(action::viewSoldiers);
    actions.on(action::viewSoldierAdditions, [](Call& call) {
        SoldierAdditions all;
        for (const SoldierKind& kind : townOf(call).getAllSoldier())
            all[kind.id] = {soldierAddition(call, kind.id)};
        return all;
    });
    actions.on(action::trainSoldiers, running(trainSoldiers));
    actions.on(action::finishTraining, running(finishTraining));
    actions.on(action::cureSoldiers, running(cureSoldiers));
    actions.on(action::finishCure, running(finishCure));
    actions.on(action::upgradeSoldier, [](Call& call, const UpgradeSoldier& order) {
        upgradeSoldier(call, order);
        return CityAnswer<Scheduled>{{endOf(call, JobKind::soldierUpgrade, order.build_idu)}};
    });
    actions.on(action::fireSoldiers, [](Call& call, const FireSoldier& order) {
        fireSoldiers(call, order);
        // The order doesn't say where the hospital stands, so its slot is looked up to find the
        // cure that may still run.
        const std::int64_t end = endOf(call, JobKind::cure, townOf(call).slotOf(BuildId::hospital));
        // Seconds left, not a moment: an end at 500 with now at 440 gives 60. With no cure running
        // endOf gives now, so this is 0.
        return CityAnswer<Dismissed>{{std::max<std::int64_t>(end - call.now(), 0)}};
    });
}

void addLearning(Actions& actions)
{
    actions.on(action::viewTechnologies);
    actions.on(action::studyTech, running(studyTech));
    actions.on(action::studyNow, running(studyNow));
    actions.on(action::viewPool, viewPool);
    actions.on(action::pourExp, [](Call& call, const PourExp& order) {
        pourExp(call, order);
        // Read after pouring, so it tells what the pool still holds.
        return Poured{double(townOf(call).expPool().produce)};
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
    actions.onEnter([](Call& call) {
        call.answer({{City::block, writeRecord(mainCity(call))}, {dayEndField, nextDayStart(double(call.now()))}});
    });
    // spill remembers the day itself, so it does its work at the first request of a new day and
    // returns early at the others.
    actions.beforeEach(spill);
    addBuildings(actions);
    addArmy(actions);
    addLearning(actions);
    actions.on(action::evaluate, [](Call&, const Evaluation&) {}); // nobody here reads what he thinks
    addPreparedCities(actions);
}

}
