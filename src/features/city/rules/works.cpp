/*
 * Carries out the city's orders on a Ledger: an order is checked against the Town that townOf
 * gives, its price is paid, and then the player's data is changed. begin is the gate for starting
 * a job; it returns the end, which the caller keeps with the building or the crew. Levels rise
 * when the work starts, while soldiers in a timed training or cure arrive through finishTraining
 * or finishCure. hurry and setEnd move the end of a running job. measurePool must come before a
 * change in the pool's speed, or the time already passed would count at the new one.
 */
#include "city/rules/works.h"

#include "bag/rules/trades.h"
#include "city/rules/army.h"
#include "city/rules/town.h"
#include "core/exp_levels.h"
#include "hero/rules/growth.h"
#include "session/rules/ledger.h"

namespace vq
{

namespace
{

constexpr auto conditionUnmet = "city_condition_unmet";
constexpr auto busy = "city_busy";
constexpr auto nothingToDo = "city_job_over";
constexpr auto justDone = "city_just_done";
constexpr auto topLevel = "msg_code_418";

// One request both finishes a running upgrade or study for diamonds and, when none runs, buys the whole next level. If
// it comes within so many seconds after the job's end, it was meant to finish that, and is refused. A job that was
// finished for diamonds is forgotten at once, so that the next request means the next level.
constexpr std::int64_t grace = 5;

Building& buildingAt(Ledger& me, int slot)
{
    return me.need(me.mine<City>().building_list.find(slot));
}

// The building that is to do some work of its own.
Building& workplace(Ledger& me, int slot, std::string_view kind)
{
    // The slot comes from the order, so the building there has to be of the right kind before its
    // fields are used.
    Building& building = buildingAt(me, slot);
    me.require(building.build_id == kind);
    return building;
}

// Checks a plan and takes its price. Gives the end of the job.
std::int64_t begin(Ledger& me, const std::optional<Plan>& plan, bool atOnce)
{
    if (!plan)
        me.refuse(topLevel);
    const Town town = townOf(me);
    // Resources are left out of this check, because the payment below deals with them. When all is
    // bought at once, whatever canBeBought is passed over too, and the rest must still be met.
    for (const Requirement& one : plan->requirements)
        if (one.kind != Requirement::Kind::resource && !(atOnce && one.canBeBought()))
            me.require(one.met, one.kind == Requirement::Kind::busy ? busy : conditionUnmet);
    Items price = plan->need_res;
    if (atOnce) {
        // Reckoned from the whole plan, before the price is cut down to what the purse holds. With
        // 500 needed and 300 in the purse, 300 are taken.
        const std::int64_t diamonds = town.getNeedDiamond(*plan);
        for (auto& [letter, amount] : price)
            amount = std::min(amount, town.purse.get(letter));
        // Set after the loop, so that the cut to the purse does not lower the diamonds themselves.
        price["D"] = diamonds;
    }
    // A resource the purse has none of was cut to 0 above; such parts are dropped before paying.
    std::erase_if(price, [](const auto& part) { return part.second <= 0; });
    me.pay(price);
    return me.now() + (atOnce ? 0 : plan->need_time);
}

// Buys the rest of a job's time. One that has ended while the player made up his mind costs nothing.
void hurry(Ledger& me, JobKind kind, int slot)
{
    const Town town = townOf(me);
    const auto job = town.job(kind, slot);
    if (!job || job->left(me.now()) == 0)
        return;
    me.pay({{"D", town.getNeedDiamond(*job)}});
    // Goes through setEnd and not straight to the field, because a build's new end also moves the
    // rest of its producer.
    setEnd(me, kind, slot, me.now());
}

// With a grace of 5, a job that ended at 100 has just ended at 104 but not at 105. At 99 it is
// still running, which does not count.
bool hasJustEnded(Ledger& me, std::int64_t end)
{
    return end <= me.now() && me.now() - end < grace;
}

// Hires crew number for a slot until end. The number must lie between 1 and getMaxQueueNum, and
// the crew's last work must be over.
void employ(Ledger& me, int number, int slot, std::int64_t end)
{
    const Town town = townOf(me);
    // The whole entry is taken, changed and put back, so that queue_time, the end of a hired
    // crew's stay, is kept.
    BuildQueue crew = town.city.queue.get(number);
    me.require(number >= 1 && number <= town.getMaxQueueNum() && crew.time <= me.now(), "castle_name_B3");
    crew.build_idu = slot, crew.start_time = me.now(), crew.time = end;
    me.mine<City>().queue.set(number, crew);
}

// While the builders are there a producer rests with what it has made, and a pool that is new stays empty.
void rest(Ledger& me, int slot, std::int64_t since, std::int64_t end)
{
    // Shifts the start by the length of the work. A start of 1000 with work from 5000 to 5600
    // becomes 1600, so at 5600 the producer has 4000 seconds behind it, just as it had at 5000. If
    // setEnd brings the end forward, the difference is negative and the start moves back.
    Building& building = buildingAt(me, slot);
    if (townOf(me).productionAt(slot))
        building.start_time += end - since;
    if (building.build_id == BuildId::expPool && building.build_lv == 1)
        building.s_t_p = end, building.left = 0;
}

// Harvests a producer. Tells whether it had made anything.
bool reap(Ledger& me, int slot)
{
    const auto made = townOf(me).productionAt(slot);
    // With nothing made yet, start_time stays as it is, so the time already passed goes on
    // counting.
    if (!made || made->amount == 0)
        return false;
    me.grant({{made->letter, made->amount}});
    buildingAt(me, slot).start_time = me.now();
    me.note("harvest", made->letter, made->amount);
    return true;
}

// Without a queue it is done at once.
void raiseBuilding(Ledger& me, int slot, std::optional<int> queue)
{
    const Town town = townOf(me);
    Building& building = buildingAt(me, slot);
    // The pool's level is about to change, so what it has made is put down first.
    if (building.build_id == BuildId::expPool)
        measurePool(me);
    const auto plan = town.planUpgrade(slot);
    const std::int64_t end = begin(me, plan, !queue);
    if (queue) {
        // The first crew is there for good. Another one must be able to finish before it leaves: a
        // build of 3600 seconds is refused when 3000 are left.
        me.require(*queue == 1 || plan->need_time <= town.getQueueFinishTime(), "city_crew_leaves");
        employ(me, *queue, slot, end);
    }
    // The level is raised here and not at the end of the work. Finishing early moves times alone,
    // so raising it there again would count it twice.
    ++building.build_lv;
    rest(me, slot, me.now(), end);
}

// Moves the wounded back to the fit; sum covers both and stays. The count is capped because
// wounded may have been dismissed since the cure began: 50 ordered with 30 left heals 30.
void heal(Ledger& me, const Items& patients)
{
    for (const auto& [id, count] : patients) {
        Soldiers& kind = soldiersOf(me, id);
        const int healed = int(std::min<std::int64_t>(count, kind.wnum));
        kind.wnum -= healed, kind.curnum += healed;
    }
}

// Used both for a batch bought at once and for one collected later, so "train" is noted when the
// soldiers arrive. trainSoldiers notes "drill" when they are ordered.
void enlist(Ledger& me, const std::string& id, int count)
{
    addSoldiers(me, id, count);
    me.note("train", id, count);
}

// The rest of a cure is as much shorter as the dismissed would have taken of it.
void dropPatients(Ledger& me, const std::string& id)
{
    const Town town = townOf(me);
    const auto cure = town.job(JobKind::cure, town.slotOf(BuildId::hospital));
    Items& healing = me.mine<Patients>().healing;
    // Has to be taken before healing shrinks below, since the time saved is the difference between
    // the two plans.
    const std::int64_t before = town.planCure(healing).need_time;
    if (!cure || !healing.contains(id))
        return;
    healing[id] = std::min<std::int64_t>(healing[id], town.soldiers.get(id).wnum);
    // If the plan falls from 600 seconds to 400, an end at 1000 moves to 800, but never before
    // now. A cure that is already over keeps its end.
    if (cure->end > me.now())
        setEnd(me, JobKind::cure, cure->slot,
               std::max(me.now(), cure->end - before + town.planCure(healing).need_time));
}

void raiseTech(Ledger& me, const std::string& id)
{
    auto& levels = me.mine<Technologies>().tech;
    levels.set(id, levels.get(id) + 1);
}

std::int64_t startBuff(Ledger& me, const std::string& item, std::int64_t count)
{
    const ItemBuff& buff = me.need(townOf(me).tables.buffOf(item));
    useOrBuy(me, item, count);
    auto& gains = me.mine<CityBuffs>().gain_list;
    Gain gain = gains.get(item);
    // A gain that has run out starts afresh from now, while a running one is made longer. Two
    // items of 3600 seconds give 7200 from now, or 7800 if 600 were left.
    if (gain.end_time <= me.now())
        gain = {me.now(), me.now()};
    gain.end_time += buff.d_time * count;
    gains.set(item, gain);
    return gain.end_time;
}

}

// Writes the new end where the kind of job keeps it: with the crew for a build, in the building's
// own fields for training, cure, soldier upgrade and research. Without a job it does nothing.
void setEnd(Ledger& me, JobKind kind, int slot, std::int64_t end)
{
    const auto job = townOf(me).job(kind, slot);
    if (!job)
        return;
    Building& building = buildingAt(me, slot);
    switch (kind) {
    case JobKind::build:
        me.mine<City>().queue.find(job->queue)->time = end;
        // The producer was shifted up to the old end, so just the difference between the two ends
        // is added.
        return rest(me, slot, job->end, end);
    case JobKind::train:
        building.train->time = end;
        return;
    case JobKind::cure:
        building.curetime = end;
        return;
    case JobKind::soldierUpgrade:
        building.s_lvup->end_time = end;
        return;
    case JobKind::research:
        building.end_time = end;
        return;
    case JobKind::composition:
        return;
    }
}

void addBuilding(Ledger& me, const NewBuilding& order)
{
    const Town town = townOf(me);
    const BuildingRow& row = me.need(town.tables.building(order.build_id));
    // The slot must be made for this type of building and stand empty.
    me.require(me.need(town.tables.slot(order.index)).type == row.type && !town.at(order.index));
    me.require(town.slotIsOpen(order.index), "word_constructionU");
    me.require(town.leftToBuild(order.build_id) > 0, "city_no_more");
    const std::int64_t end = begin(me, town.planBuilding(order.build_id, 1), order.quick);
    // Must come before rest, which looks the building up by its slot.
    me.mine<City>().building_list.set(order.index, {.build_id = order.build_id});
    if (!order.quick)
        employ(me, order.queue, order.index, end);
    rest(me, order.index, 0, end);
}

void upgradeBuilding(Ledger& me, const UpgradeBuilding& order)
{
    raiseBuilding(me, order.build_idu, order.queue);
}

void upgradeNow(Ledger& me, const SlotAndType& order)
{
    if (order.type == upgradeAtOnce)
        raiseBuilding(me, order.build_idu, {});
    else
        hurry(me, JobKind::build, order.build_idu);
}

// Finishes the job of the named crew without a price, if canFinishFree allows it. A crew without a
// job changes nothing.
void freeBuild(Ledger& me, const FreeBuild& order)
{
    const Town town = townOf(me);
    for (const Job& job : town.getTimeQueue()) {
        if (job.queue != order.queue)
            continue;
        me.require(town.canFinishFree(job), "city_not_free_yet");
        setEnd(me, JobKind::build, job.slot, me.now());
    }
}

void moveBuilding(Ledger& me, const MoveBuilding& order)
{
    const Town town = townOf(me);
    const int from = order.build_idu, to = order.index;
    const SlotType type = me.need(town.rowAt(from)).type;
    me.require(type != SlotType::stable && from != to && me.need(town.tables.slot(to)).type == type);
    me.require(town.slotIsOpen(to), "word_constructionU");
    City& city = me.mine<City>();
    me.pay({{"D", city.move_need}});
    // A copy, because the entry at from is overwritten or removed before the building is put down
    // at to.
    const Building moved = buildingAt(me, from);
    if (const Building* other = town.at(to))
        city.building_list.set(from, *other);
    else
        city.building_list.remove(from);
    city.building_list.set(to, moved);
    // The crews follow their buildings. With from 3 and to 7, a crew at 3 goes to 10 - 3 = 7 and
    // one at 7 goes to 10 - 7 = 3.
    for (const auto& [number, crew] : city.queue)
        if (crew.build_idu == from || crew.build_idu == to)
            city.queue.find(number)->build_idu = from + to - crew.build_idu;
}

void demolish(Ledger& me, const AtSlot& order)
{
    const Town town = townOf(me);
    me.require(me.need(town.rowAt(order.build_idu)).type == SlotType::resources);
    // Removing a building under construction would leave its crew at work on an empty slot.
    me.require(!town.constructionAt(order.build_idu), busy);
    me.mine<City>().building_list.remove(order.build_idu);
}

void harvest(Ledger& me, const Harvest& order)
{
    me.require(order.build_list.size() <= townOf(me).tables.slots.size());
    bool brought = false;
    for (const int slot : order.build_list) {
        // One slot that is no producer refuses the order, while a producer with nothing ready is
        // let through.
        me.require(townOf(me).productionAt(slot).has_value());
        brought |= reap(me, slot);
    }
    if (brought)
        me.note("collect", "");
}

void buySecondQueue(Ledger& me, const BuyQueue& order)
{
    const SecondQueueOffer& offer = me.need(me.table<SecondQueueOffer>().find(std::to_string(order.id)));
    me.pay({{"D", offer.price}});
    auto& crews = me.mine<City>().queue;
    BuildQueue crew = crews.get(2);
    // Time bought early is added to what is left; a stay that is over, or was never bought, counts
    // from now. The crew's present work is untouched.
    crew.queue_time = std::max(crew.queue_time.value_or(0), me.now()) + offer.duration_time;
    crews.set(2, crew);
}

void trainSoldiers(Ledger& me, const TrainSoldier& order)
{
    const Town town = townOf(me);
    const auto kind = town.soldierKind(order.soldier_id);
    if (!kind)
        me.refuse();
    Building& barracks = workplace(me, order.build_idu, kind->build_id);
    me.require(kind->unlock, conditionUnmet);
    // A batch that is ready but not yet collected still blocks the barracks, since train is
    // cleared by finishTraining and not by the clock.
    me.require(!barracks.train, busy);
    me.require(order.num_soldier > 0, "msg_code_416");
    // Two bounds hold together: what the barracks can take in one batch, and the room left for the
    // troop type.
    me.require(order.num_soldier <= town.effectOf(kind->build_id).max_output &&
                   order.num_soldier <= town.getLeftTrainNumById(kind->id),
               "word_upperBound");
    const std::int64_t end = begin(me, town.planTraining(order.build_idu, kind->id, order.num_soldier), order.quick);
    me.note("drill", kind->id, order.num_soldier);
    if (order.quick)
        enlist(me, kind->id, order.num_soldier);
    else
        barracks.train = Recruits{kind->id, order.num_soldier, end, end - me.now()};
}

void finishTraining(Ledger& me, const SlotAndType& order)
{
    auto& batch = buildingAt(me, order.build_idu).train;
    if (!batch)
        me.refuse(nothingToDo);
    // hurry sets the end to now through setEnd. batch refers to the same field, so the check that
    // follows sees the new time.
    if (order.type == forDiamonds)
        hurry(me, JobKind::train, order.build_idu);
    me.require(batch->time <= me.now(), busy);
    enlist(me, batch->soldier_id, batch->num);
    batch.reset();
}

void cureSoldiers(Ledger& me, const CureSoldier& order)
{
    const Town town = townOf(me);
    Building& hospital = workplace(me, order.build_idu, BuildId::hospital);
    me.require(!hospital.curetime, "hospital_treatmenting");
    me.require(!order.cure_json.empty(), "hospital_selectWounded");
    for (const auto& [id, count] : order.cure_json)
        me.require(count > 0 && count <= town.soldiers.get(id).wnum, "msg_code_419");
    const std::int64_t end = begin(me, town.planCure(order.cure_json), order.type == forDiamonds);
    if (order.type == forDiamonds)
        return heal(me, order.cure_json);
    // The soldiers stay wounded during the cure. Who is in it is kept in Patients, and finishCure
    // reads it from there.
    hospital.curetime = end;
    me.mine<Patients>().healing = order.cure_json;
}

void finishCure(Ledger& me, const SlotAndType& order)
{
    auto& end = buildingAt(me, order.build_idu).curetime;
    me.require(end.has_value(), nothingToDo);
    if (order.type == forDiamonds)
        hurry(me, JobKind::cure, order.build_idu);
    me.require(end <= me.now(), "hospital_treatmenting");
    // The list is emptied as it is handed over, so the same order cannot heal a second time.
    heal(me, std::exchange(me.mine<Patients>().healing, {}));
    end.reset();
}

void upgradeSoldier(Ledger& me, const UpgradeSoldier& order)
{
    const Town town = townOf(me);
    Building& ground = workplace(me, order.build_idu, BuildId::trainingGround);
    const bool atOnce = order.type == forDiamonds;
    const auto running = town.job(JobKind::soldierUpgrade, order.build_idu);
    if (atOnce && running && running->subject == order.soldier_id) {
        hurry(me, JobKind::soldierUpgrade, order.build_idu);
        // The level rose when the upgrade began, so all that remains is to forget the job.
        return ground.s_lvup.reset();
    }
    const bool isLate =
        ground.s_lvup && ground.s_lvup->id == order.soldier_id && hasJustEnded(me, ground.s_lvup->end_time);
    me.require(!atOnce || !isLate, justDone);
    // Another soldier's running upgrade blocks this one, even when it is to be bought at once.
    me.require(!running, "barracks_tips7");
    const std::int64_t end = begin(me, town.planSoldierUpgrade(order.soldier_id), atOnce);
    ++soldiersOf(me, order.soldier_id).lv;
    if (!atOnce)
        ground.s_lvup = SoldierUpgrade{order.soldier_id, end, end - me.now()};
}

void fireSoldiers(Ledger& me, const FireSoldier& order)
{
    Soldiers& kind = me.need(me.mine<SoldierList>().find(order.soldier_id), "word_nSoldiersFired");
    int& stock = order.type == 1 ? kind.wnum : kind.curnum;
    me.require(order.num_soldier > 0 && order.num_soldier <= stock, "word_nSoldiersFired");
    // Both numbers fall together, as sum counts the fit and the wounded.
    stock -= order.num_soldier, kind.sum -= order.num_soldier;
    // Comes after the stock has fallen, because the cure is cut to the wounded who remain.
    // Dismissing fit soldiers leaves the cure's end where it was.
    dropPatients(me, order.soldier_id);
}

void studyTech(Ledger& me, const StudyTech& order)
{
    Building& institute = workplace(me, order.build_idu, BuildId::institute);
    // The new level may change the pool's speed, so the pool is measured before raiseTech.
    measurePool(me);
    institute.end_time = begin(me, townOf(me).planResearch(order.tech_id), false);
    raiseTech(me, order.tech_id);
    institute.tech_id = order.tech_id;
    // Read after raiseTech, so this is the level being studied and not the one before it.
    institute.tech_lv = me.mine<Technologies>().tech.get(order.tech_id);
}

void studyNow(Ledger& me, const StudyTech& order)
{
    Building& institute = workplace(me, order.build_idu, BuildId::institute);
    const Town town = townOf(me);
    measurePool(me);
    if (const auto running = town.job(JobKind::research, order.build_idu);
        running && running->subject == order.tech_id) {
        hurry(me, JobKind::research, order.build_idu);
        // With tech_id gone, isLate is false for the next request, which can then buy a level.
        return institute.tech_id.reset();
    }
    const bool isLate = institute.tech_id == order.tech_id && hasJustEnded(me, institute.end_time.value_or(0));
    me.require(!isLate, justDone);
    begin(me, town.planResearch(order.tech_id), true);
    raiseTech(me, order.tech_id);
}

std::int64_t useOnCity(Ledger& me, const UseOnCity& order)
{
    const std::int64_t count = order.num_item.value_or(1);
    if (order.type == UseOnCity::buff)
        return startBuff(me, order.item_id, count);
    const ItemKind& item = me.need(me.table<ItemKind>().find(order.item_id));
    const auto job = townOf(me).job(JobKind(order.type), order.build_idu.value_or(0));
    me.require(job && job->left(me.now()) > 0, nothingToDo);
    // An item of type SPD fits each kind of job; others must match the speedUp of the job's own
    // kind.
    me.require(item.type == ItemType::SPD || (job && item.type == rowOf(job->kind).speedUp));
    useOrBuy(me, order.item_id, count);
    if (!job)
        return me.now();
    // Time beyond the end is lost: three items of 600 seconds on a job with 1000 left end it now,
    // not 800 seconds ago.
    const std::int64_t end = std::max(job->end - item.gives("time") * count, me.now());
    setEnd(me, job->kind, job->slot, end);
    return end;
}

void measurePool(Ledger& me, double holds)
{
    const Town town = townOf(me);
    if (town.levelOf(BuildId::expPool) == 0)
        return;
    Building& pool = buildingAt(me, town.slotOf(BuildId::expPool));
    // The amount and the moment it was measured belong together, as later production is counted on
    // from both.
    pool.s_t_p = me.now(), pool.left = holds;
}

void measurePool(Ledger& me)
{
    measurePool(me, double(townOf(me).expPool().produce));
}

std::int64_t pourAmount(const Table<HeroLevel>& levels, int lv, std::int64_t exp, std::int64_t pool)
{
    constexpr int wholeLevelsUpTo = 30;
    const auto [learned, span] = getCurrentLevelExp(levels, lv, exp);
    // At level 35 with a span of 1000, 300 learned gives 200, up to the middle, and 600 learned
    // gives 400. At level 20, 300 learned gives 700. A pool holding less gives all it has.
    return std::min(pool, (lv > wholeLevelsUpTo && learned < span / 2 ? span / 2 : span) - learned);
}

void pourExp(Ledger& me, const PourExp& order)
{
    const Town town = townOf(me);
    // Read once, before the hero gets anything, so that the rest is exact: 5000 held and 1200
    // poured leaves 3800.
    const std::int64_t holds = town.expPool().produce;
    const Hero& hero = me.need(me.mine<Heroes>().had.find(order.hero_idu));
    me.require(order.cost > 0 && order.cost <= holds, "practice_lackOfExp");
    // The lord's level bounds the hero: one who has reached it takes nothing, and a lower one no
    // more than roomForExp.
    me.require(hero.lv < town.lordLv && order.cost <= roomForExp(hero, me.table<HeroLevel>(), town.lordLv),
               "practice_heroClassMAX");
    giveExp(me, order.hero_idu, order.cost);
    measurePool(me, double(holds - order.cost));
    me.note("pour", order.hero_idu);
}

}
