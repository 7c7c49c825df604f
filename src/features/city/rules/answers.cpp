/*
 * Brings the server's answers into the ledger. Most of the rules here first carry out the order as
 * the game itself reckons it, then put the server's figure over the result; the other way round,
 * the order's rule could overwrite that figure. Where an order may change the very job that the
 * answer speaks of, the job is looked up beforehand. The rest take in buildings and buffs that the
 * server reports.
 */
#include "city/rules/answers.h"

#include "bag/rules/trades.h"
#include "city/rules/town.h"
#include "city/rules/works.h"

namespace vq
{

namespace
{

// The end that the server names holds over the one that we have worked out.
void takeEnd(Ledger& me, JobKind kind, int slot, std::optional<std::int64_t> end)
{
    if (end)
        setEnd(me, kind, slot, *end);
}

}

// Other servers may tell more of a building than its rule knows.
void takeBuilding(Ledger& me, Value told)
{
    // Without both fields it isn't clear what stands where, so the message is ignored.
    if (!told.is_object() || !told.contains("build_id") || !told.contains("build_idu"))
        return;
    if (told.contains("time"))
        told.erase("start_time"); // these are the times of the builders
    auto& buildings = me.mine<City>().building_list;
    const int slot = readWire<BuildingSite>(told, "building").build_idu;
    // Starts from the building that is already known, so fields that the message leaves out keep
    // their values.
    Building building = buildings.get(slot);
    patchWire(building, told, "building");
    buildings.set(slot, building);
}

void takeReport(Ledger& me, const SlotAndType&, const CastleReport& report)
{
    if (report.type != viewBuffs)
        return;
    // A missing list counts as an empty one, and entries with an end of 0 aren't running, so
    // neither leaves a buff in the result.
    std::map<std::string, Gain> running;
    for (const auto& [item, gain] : report.gain_list.value_or(std::map<std::string, ListedGain>()))
        if (gain.end_time > 0)
            running[item] = gain;
    me.mine<CityBuffs>().gain_list.updateTo(running);
}

void afterAdd(Ledger& me, const NewBuilding& order, const Scheduled& got)
{
    addBuilding(me, order);
    takeEnd(me, JobKind::build, order.index, got.building ? got.building->time : std::nullopt);
}

void afterUpgrade(Ledger& me, const UpgradeBuilding& order, const Scheduled& got)
{
    upgradeBuilding(me, order);
    takeEnd(me, JobKind::build, order.build_idu, got.end_time);
}

void afterHiring(Ledger& me, const BuyQueue& order, const Scheduled& got)
{
    buySecondQueue(me, order);
    // Relies on buySecondQueue having put queue 2 in place, as the result of find is used without
    // a check.
    if (got.end_time)
        me.mine<City>().queue.find(2)->queue_time = got.end_time;
}

void afterItem(Ledger& me, const UseOnCity& order, const Scheduled& got)
{
    // Looked up before the item is used. An order without a slot asks for slot 0.
    const auto job = townOf(me).job(JobKind(order.type), order.build_idu.value_or(0));
    if (job && got.end_time) {
        // For a job with a known end, only the item is paid for here, one if no number is given,
        // and the end is set directly. The full rule below would work out an end of its own.
        useOrBuy(me, order.item_id, order.num_item.value_or(1));
        return setEnd(me, job->kind, job->slot, *got.end_time);
    }
    useOnCity(me, order);
    if (got.gain)
        me.mine<CityBuffs>().gain_list.set(order.item_id, *got.gain);
}

void afterDrill(Ledger& me, const UpgradeSoldier& order, const Scheduled& got)
{
    upgradeSoldier(me, order);
    takeEnd(me, JobKind::soldierUpgrade, order.build_idu, got.end_time);
}

void afterDismissal(Ledger& me, const FireSoldier& order, const Dismissed& got)
{
    // The cure is read before the dismissal, which may change it when wounded soldiers go.
    const Town town = townOf(me);
    const auto cure = town.job(JobKind::cure, town.slotOf(BuildId::hospital));
    fireSoldiers(me, order);
    // The answer gives seconds left, not a moment: 300 at 1000 sets the end to 1300. A cure that
    // was over before stays untouched.
    if (cure && cure->end > me.now() && got.curetime_cd)
        setEnd(me, JobKind::cure, cure->slot, me.now() + *got.curetime_cd);
}

void afterPour(Ledger& me, const PourExp& order, const Poured& got)
{
    pourExp(me, order);
    measurePool(me, got.left);
}

void takeProductionBuffs(Ledger& me)
{
    const Town town = townOf(me);
    for (const auto& [slot, building] : town.city.building_list) {
        if (!building.effect || !building.effect->buff || !town.rowAt(slot))
            continue;
        const ProductionBuff& buff = *building.effect->buff;
        // The building tells of a buff but not of its item. The first item that has a buff and
        // raises the resource this building makes stands for it, and the search stops there.
        for (const auto& [item, kind] : town.tables.items)
            if (town.tables.letterBuffedBy(item) == town.rowAt(slot)->effect.p_target && town.tables.buffOf(item)) {
                // Turns the time left into a fixed end: 600 left at 5000 is stored as 5600.
                me.mine<CityBuffs>().gain_list.set(item, {buff.start_time, me.now() + buff.left_time});
                break;
            }
    }
}

}
