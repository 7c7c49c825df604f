/*
 * Works out what a city's records mean at the moment now. The records already hold the level that
 * a running job leads to, so finishedLv, techLv and soldierLv take one level off until its end is
 * reached, and rates, effects and limits build on those levels. constructionAt and workAt turn the
 * records of crews and buildings into Jobs. The plan methods join costs from the tables with these
 * levels and Jobs into conditions. Town's methods write nothing, so a job counts as over once now
 * reaches its end, whether or not its record has been cleared.
 */
#include "city/rules/town.h"

#include "city/rules/rounding.h"
#include "core/levels.h"
#include "lord/rules/lord.h"
#include "session/rules/ledger.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

std::int64_t reduced(std::int64_t seconds, double rate)
{
    // A rate of 0.25 makes 75 of 100 seconds, and a rate above 1 gives 0, not a negative time.
    // down() absorbs binary error: 100 * (1 - 0.9) comes out just under 10 and still gives 10.
    return std::max<std::int64_t>(down(double(seconds) * (1 - rate)), 0);
}

// The crew that works at a slot, with its number.
const std::pair<const int, BuildQueue>* crewAt(const Town& town, int slot)
{
    // A crew's entry may go on naming its last slot after the work is over, so the time has to be
    // compared too.
    for (const auto& entry : town.city.queue)
        if (entry.second.build_idu == slot && entry.second.time > town.now)
            return &entry;
    return nullptr;
}

int finishedLv(const Town& town, int slot, const Building& building)
{
    // An upgrade from 4 to 5 is recorded as 5 and counts as 4 while the crew is there; a first
    // construction is recorded as 1 and counts as 0.
    return building.build_lv - (crewAt(town, slot) ? 1 : 0);
}

bool studying(const Town& town, const Building& building)
{
    return building.tech_id && building.end_time.value_or(0) > town.now;
}

bool drilling(const Town& town, const Building& building)
{
    return building.s_lvup && building.s_lvup->end_time > town.now;
}

template <class Is>
bool anyBuilding(const Town& town, Is is)
{
    return std::ranges::any_of(town.city.building_list, [&](const auto& entry) { return is(entry.second); });
}

std::int64_t buildTime(const Town& town, const BuildingRow& row)
{
    return reduced(row.need_time, town.rate(TechType::buildTime));
}

std::int64_t studyTime(const Town& town, const TechRow& row)
{
    return reduced(row.need_time, town.rate(TechType::researchTime));
}

// A plan whose conditions begin with its resources.
Plan costing(const Town& town, const Items& need_res, std::int64_t need_time)
{
    // The conditions follow the order of resourceLetters, not that of the map. A resource of which
    // nothing is needed gets no condition.
    Plan plan{need_res, need_time};
    for (const char* letter : resourceLetters)
        if (const auto need = need_res.find(letter); need != need_res.end() && need->second > 0)
            plan.requirements.push_back(
                {Requirement::Kind::resource, letter, need->second, town.purse.get(letter) >= need->second});
    return plan;
}

void needBuilding(const Town& town, Plan& plan, const std::string& kind, int lv)
{
    // It is the highest building of the kind that counts, at its finished level.
    plan.requirements.push_back({Requirement::Kind::building, kind, lv, town.levelOf(kind) >= lv});
}

void waitFor(Plan& plan, const std::optional<Job>& job, bool inHouse = false)
{
    // Without a job nothing is added. With one, met keeps its default of false, so a busy
    // condition is unmet for as long as it is in the list.
    if (job)
        plan.requirements.push_back(
            {.kind = Requirement::Kind::busy, .id = job->subject, .inTheWay = *job, .inHouse = inHouse});
}

// No building does its work while the builders are at it.
void waitForBuilders(const Town& town, Plan& plan, int slot)
{
    // The true marks the work as inHouse, so canBeBought() refuses it and the condition holds even
    // for an order paid with diamonds.
    waitFor(plan, town.constructionAt(slot), true);
}

}

Town townOf(Ledger& me)
{
    const VipEffects& vip = vipEffects(me);
    // The values are matched to the fields of Town and CityPrivileges by position alone, so a
    // change of order there has to be made here too. The records are bound by reference and must
    // outlive the Town.
    return {cityTables(me.tables()),
            me.mine<City>(),
            me.mine<SoldierList>(),
            me.mine<Technologies>(),
            me.mine<CityBuffs>(),
            me.mine<ActorInfo>().user_info.score,
            me.mine<Lord>().lv,
            {vip.free_time, getStaticEffects(me).add_exp_speed, vipLevel(me.tables(), 0).effect.add_exp_speed,
             me.mine<Vip>().until},
            me.now()};
}

int Town::getBuildLvByIdu(int slot) const
{
    const Building* building = at(slot);
    // The floor of 1 lets rowAt find a row for a building that is still being built for the first
    // time, where finishedLv gives 0.
    return building ? std::max(finishedLv(*this, slot, *building), 1) : 0;
}

const BuildingRow* Town::rowAt(int slot) const
{
    const Building* building = at(slot);
    return building ? reachedRow(tables.buildings, building->build_id, getBuildLvByIdu(slot)) : nullptr;
}

int Town::slotOf(std::string_view kind) const
{
    // Starting at -1 lets a building under its first construction, which counts as level 0, still
    // give its slot. Of equal levels the first one met wins.
    int best = 0, bestLv = -1;
    for (const auto& [slot, building] : city.building_list)
        if (building.build_id == kind && finishedLv(*this, slot, building) > bestLv)
            best = slot, bestLv = finishedLv(*this, slot, building);
    return best;
}

int Town::levelOf(std::string_view kind) const
{
    const int slot = slotOf(kind);
    return slot ? finishedLv(*this, slot, *at(slot)) : 0;
}

const BuildingEffect& Town::effectOf(std::string_view kind) const
{
    // Static because a reference to it is returned.
    static const BuildingEffect none;
    const BuildingRow* row = reachedRow(tables.buildings, kind, levelOf(kind));
    return row ? row->effect : none;
}

bool Town::slotIsOpen(int slot) const
{
    const SlotRow* row = tables.slot(slot);
    return row && row->unlock_b1_lv <= castleLv();
}

int Town::leftToBuild(const std::string& kind) const
{
    if (tables.getUnlockLv(kind) > castleLv())
        return 0;
    // Buildings still under construction are in the list as well, so they use up their share of
    // the limit. The result stays at 0 if more stand than the limit allows.
    const auto standing =
        std::ranges::count_if(city.building_list, [&](const auto& entry) { return entry.second.build_id == kind; });
    return std::max(tables.getBuildingLimitNum(castleLv(), kind) - int(standing), 0);
}

std::int64_t Town::getStoreLimit(std::string_view letter) const
{
    return effectOf(BuildId::warehouse).storeLimit(letter);
}

std::optional<Production> Town::productionAt(int slot, std::int64_t harvestedAt) const
{
    const BuildingRow* row = rowAt(slot);
    if (!row || row->effect.p_target.empty())
        return {};
    const BuildingEffect& effect = row->effect;
    Production made{.letter = effect.p_target,
                    .base_speed = effect.p_speed,
                    .tech_speed = effect.p_speed * rate(productionOf(effect.p_target))};

    // While a crew works here the count starts at now, so nothing is made and nothing is ripe.
    // Otherwise it starts at the later of start_time and the last harvest, but never after now.
    const std::int64_t since = crewAt(*this, slot) ? now : std::min(std::max(at(slot)->start_time, harvestedAt), now);
    double amount = double(now - since) * (made.base_speed + made.tech_speed);
    double limit = effect.h_limit;
    for (const auto& [item, gain] : buffs.gain_list) {
        if (tables.letterBuffedBy(item) != made.letter)
            continue;
        const ItemBuff& buff = *tables.buffOf(item);
        // A buff is a share of the base speed alone; technology doesn't multiply it. With p_speed
        // 2 and a buff of 0.5 it adds 1 a second.
        const double speed = effect.p_speed * buff.effect.at("p_speed");
        // What a buff has made stays when it ends; the room that it gave goes with it.
        const std::int64_t seconds = std::min(now, gain.end_time) - std::max(since, gain.start_time);
        // Only the overlap of the buff with the time since the harvest counts. One that ended
        // before that harvest gives a negative overlap, which is taken as 0.
        amount += speed * double(std::max<std::int64_t>(seconds, 0));
        if (gain.end_time <= now)
            continue;
        // With h_limit 1000, a running buff of 0.5 makes room for 1500. Once it has ended, 1200
        // that had been made are cut to 1000 below.
        limit += effect.h_limit * buff.effect.at("h_limit");
        made.buff_speed += speed;
    }
    made.h_limit = down(limit);
    made.amount = down(std::min(amount, limit));
    made.ripe = now - since >= Production::harvestWait;
    return made;
}

ExpPool Town::expPool() const
{
    const Building* building = at(slotOf(BuildId::expPool));
    if (!building)
        return {};
    // Each stretch of the time counts at the speed that the pool had then.
    std::int64_t since = std::min(building->s_t_p.value_or(now), now);
    double holds = building->left.value_or(0);
    // The moments at which level, rate or VIP bonus can change: the end of the VIP time, of each
    // crew's work and of each study. With now among them, the last stretch reaches up to the
    // present.
    std::vector<std::int64_t> changes{now, vip.until};
    for (const auto& [number, crew] : city.queue)
        changes.push_back(crew.time);
    for (const auto& [slot, other] : city.building_list)
        if (other.tech_id)
            changes.push_back(other.end_time.value_or(now));
    std::ranges::sort(changes);
    for (const std::int64_t change : changes) {
        // Skips what lies before the count begins or still in the future, and also equal moments,
        // which would give a stretch of no length.
        if (change <= since || change > now)
            continue;
        // A copy set back to the start of the stretch makes emptyPool() see the levels and bonuses
        // of that time. A job ending exactly then already counts as done, since jobs run only
        // while their end is later than now.
        Town then = *this;
        then.now = since;
        const ExpPool pool = then.emptyPool();
        // 100 seconds at speed 2 with a bonus of 0.5 add 300. The limit is applied in each
        // stretch, so what once overflowed can't fill the room that a later level brings.
        holds = std::min(holds + double(change - since) * pool.speed * (1 + pool.bonus), double(pool.exp_limit));
        since = change;
    }
    ExpPool pool = emptyPool();
    pool.produce = down(std::min(holds, double(pool.exp_limit)));
    return pool;
}

ExpPool Town::emptyPool() const
{
    const BuildingEffect& effect = effectOf(BuildId::expPool);
    // The bonus is the VIP share plus the research rate, added and not multiplied: 0.2 and 0.1
    // give 0.3. speed stays without it, so whoever uses the two multiplies by 1 + bonus.
    return {0, down(effect.exp_limit), effect.add_exp_speed,
            (now < vip.until ? vip.add_exp_speed : vip.plainExpSpeed) + rate(TechType::expPool)};
}

std::optional<Job> Town::constructionAt(int slot) const
{
    const auto* crew = crewAt(*this, slot);
    const Building* building = at(slot);
    if (!crew || !building)
        return {};
    const auto& [number, queue] = *crew;
    // build_lv is already the level being built, so its row is that of the running work.
    const BuildingRow* row = tables.building(building->build_id, building->build_lv);
    // The longer of the two keeps the bar long enough: if the present rates give 600 seconds but
    // the crew was booked for 900, the total is 900. Without a row the booked span alone counts.
    const std::int64_t total = std::max(row ? buildTime(*this, *row) : 0, queue.time - queue.start_time);
    return Job{JobKind::build, slot, building->build_id, building->build_lv, queue.time, total, number};
}

std::optional<Job> Town::workAt(int slot) const
{
    const Building* building = at(slot);
    if (!building)
        return {};
    // A training is reported for as long as its record stands, even past its end, because the
    // soldiers still have to be collected. The same holds for a cure, but a drill or a study
    // disappears at its end.
    if (const auto& batch = building->train)
        return Job{JobKind::train, slot, batch->soldier_id, batch->num, batch->time, batch->total_time};
    // The total is only what is left at this moment, so done() gives 0 for a running cure and 1
    // for one that is over.
    if (building->curetime)
        return Job{JobKind::cure, slot, building->build_id, 0, *building->curetime, *building->curetime - now};
    if (drilling(*this, *building)) {
        const SoldierUpgrade& drill = *building->s_lvup;
        return Job{JobKind::soldierUpgrade, slot, drill.id, soldiers.get(drill.id).lv, drill.end_time, drill.need_time};
    }
    if (!studying(*this, *building))
        return {};
    const int lv = building->tech_lv.value_or(1);
    const TechRow* row = tables.technology(*building->tech_id, lv);
    // As with a construction, the total is never shorter than the time that is still left.
    const std::int64_t total = std::max(row ? studyTime(*this, *row) : 0, *building->end_time - now);
    return Job{JobKind::research, slot, *building->tech_id, lv, *building->end_time, total};
}

std::optional<Job> Town::job(JobKind kind, int slot) const
{
    const auto found = kind == JobKind::build ? constructionAt(slot) : workAt(slot);
    // A slot whose work is of another kind gives nothing, so callers needn't compare the kind
    // themselves.
    return found && found->kind == kind ? found : std::nullopt;
}

std::vector<Job> Town::jobs() const
{
    // The builders' jobs come first. One slot can give two entries, such as an upgrade there and a
    // finished training not yet collected.
    std::vector<Job> all = getTimeQueue();
    for (const auto& [slot, building] : city.building_list)
        if (const auto work = workAt(slot))
            all.push_back(*work);
    return all;
}

std::vector<Job> Town::getTimeQueue() const
{
    std::vector<Job> works;
    for (const auto& [number, queue] : city.queue)
        if (const auto work = constructionAt(queue.build_idu); work && work->queue == number)
            works.push_back(*work);
    return works;
}

int Town::getUnusedQueue() const
{
    // Crews are numbered from 1, which leaves 0 to mean none. When the second crew's stay has run
    // out, number 2 isn't looked at, even if it is idle.
    for (int number = 1; number <= getMaxQueueNum(); ++number)
        if (city.queue.get(number).time <= now)
            return number;
    return 0;
}

std::int64_t Town::getQueueFinishTime() const
{
    // The stay is kept with crew 2 itself, in queue_time; its time field is the end of its present
    // work.
    return std::max<std::int64_t>(city.queue.get(2).queue_time.value_or(0) - now, 0);
}

int Town::techLv(const std::string& id) const
{
    const bool underway =
        anyBuilding(*this, [&](const Building& one) { return one.tech_id == id && studying(*this, one); });
    // A study leading to level 3 is recorded as 3 and counts as 2 until it ends; a first one
    // counts as 0.
    return std::max(research.tech.get(id) - (underway ? 1 : 0), 0);
}

double Town::rate(TechType type) const
{
    double sum = buffs.guild.get(int(type));
    for (const auto& [id, lv] : research.tech) {
        const TechRow* first = tables.technology(id);
        // The first effect type at level 1 decides for the whole technology.
        if (!first || first->effect.type.at(0) != type)
            continue;
        // Only the row of the level reached is added, so a row's rate has to be the full effect at
        // that level and not the step from the one before.
        if (const TechRow* row = reachedRow(tables.technologies, id, techLv(id)))
            sum += row->effect.rate;
    }
    return sum;
}

bool Town::techIsUnlocked(const std::string& id) const
{
    const TechRow *first = tables.technology(id), *next = tables.technology(id, techLv(id) + 1);
    if (!first || levelOf(BuildId::institute) < first->up_need_buildlv)
        return false;
    const auto reached = [&](const auto& need) { return techLv(need.first) >= need.second; };
    // The conditions are read from the first level's row, whatever level is reached. A technology
    // with no further level skips them, while a next level marked notOpenYet locks it.
    return !next || (next->open != TechRow::notOpenYet && std::ranges::all_of(first->need_tech, reached));
}

int Town::soldierLv(const std::string& id) const
{
    const bool underway =
        anyBuilding(*this, [&](const Building& one) { return drilling(*this, one) && one.s_lvup->id == id; });
    // Soldiers begin at level 1, so the level taken off for a running drill never leads below
    // that.
    return std::max(soldiers.get(id).lv - (underway ? 1 : 0), 1);
}

std::optional<Plan> Town::planBuilding(std::string_view kind, int lv) const
{
    const BuildingRow* row = tables.building(kind, lv);
    if (!row)
        return {};
    Plan plan = costing(*this, row->need_res, buildTime(*this, *row));
    for (const auto& [other, level] : row->need_build)
        needBuilding(*this, plan, other, level);
    if (kind == BuildId::castle)
        plan.requirements.push_back({Requirement::Kind::lord, "lord", row->lord_lv, lordLv >= row->lord_lv});
    // An idle crew makes the others' work irrelevant. With none idle, each running work becomes a
    // condition, and diamonds can make up for these because they aren't inHouse.
    if (getUnusedQueue() == 0)
        for (const Job& work : getTimeQueue())
            waitFor(plan, work);
    return plan;
}

std::optional<Plan> Town::planUpgrade(int slot) const
{
    const BuildingRow* row = rowAt(slot);
    std::optional<Plan> plan = row && row->upgrade ? planBuilding(row->build_id, row->lv + 1) : std::nullopt;
    if (!plan)
        return plan;
    // Work on this very slot may be among the crews' jobs as one that diamonds make up for. It is
    // taken out and put back as inHouse, which they don't. Conditions without a job carry slot 0,
    // so they stay.
    std::erase_if(plan->requirements, [slot](const Requirement& one) { return one.inTheWay.slot == slot; });
    waitForBuilders(*this, *plan, slot);
    // A batch that is done but not yet collected has nothing left and doesn't hold up the upgrade.
    if (const auto work = workAt(slot); work && work->left(now) > 0)
        waitFor(*plan, work, true);
    return plan;
}

std::optional<Plan> Town::planResearch(const std::string& id) const
{
    const TechRow* row = tables.technology(id, techLv(id) + 1);
    if (!row || row->open == TechRow::notOpenYet)
        return {};
    Plan plan = costing(*this, row->need_res, studyTime(*this, *row));
    needBuilding(*this, plan, BuildId::institute, row->up_need_buildlv);
    for (const auto& [other, level] : row->need_tech)
        plan.requirements.push_back({Requirement::Kind::technology, other, level, techLv(other) >= level});
    // Another study can be made up for with diamonds, so it isn't inHouse; builders in the
    // institute can't, which is why they are added separately.
    waitFor(plan, workAt(slotOf(BuildId::institute)));
    waitForBuilders(*this, plan, slotOf(BuildId::institute));
    return plan;
}

std::optional<Plan> Town::planSoldierUpgrade(const std::string& id) const
{
    // Price, time and needed building all stand in the row of the level to be reached, so at the
    // highest level there is no plan.
    const RecruitRow* row = tables.recruit(id, soldierLv(id) + 1);
    if (!row)
        return {};
    Plan plan =
        costing(*this, row->up_need_res, reduced(row->up_time, rate(forTroops(TechType::soldierUpgrade, row->type))));
    needBuilding(*this, plan, row->up_need_build, row->up_need_buildlv);
    waitFor(plan, workAt(slotOf(BuildId::trainingGround)));
    waitForBuilders(*this, plan, slotOf(BuildId::trainingGround));
    return plan;
}

Plan Town::planTraining(int slot, const std::string& id, int count) const
{
    const RecruitRow* row = reachedRow(tables.recruits, id, soldierLv(id));
    const BuildingRow* barracks = rowAt(slot);
    // An unknown kind or an empty slot gives an empty Plan: no price, no time, no conditions.
    if (!row || !barracks)
        return {};
    Items price;
    for (const auto& [letter, each] : row->need_res)
        price[letter] = each * count;
    // Kept as a fraction and rounded only for the whole batch. With 10 seconds, off_time 0.95 and
    // a rate of 0.1 it is 8.55, so 7 soldiers take 60 seconds and not 63.
    const double each =
        row->train_time * barracks->effect.off_time * (1 - rate(forTroops(TechType::training, row->type)));
    Plan plan = costing(*this, price, up(each * count));
    waitForBuilders(*this, plan, slot);
    return plan;
}

Plan Town::planCure(const Items& wounded) const
{
    std::map<std::string, double> amounts;
    double seconds = 0;
    for (const auto& [id, count] : wounded) {
        const RecruitRow* row = reachedRow(tables.recruits, id, soldierLv(id));
        // Counts of 0 or less are skipped, so a negative one can't lower the price of the others.
        if (!row || count <= 0)
            continue;
        for (const auto& [letter, each] : row->need_res)
            amounts[letter] += double(each) * row->heal_cost_rate * double(count);
        seconds += row->train_time * row->time_cost_rate * double(count);
    }
    Items price;
    // Rounded up once for each resource over all kinds: two kinds at 7.5 each cost 15, not 16.
    for (const auto& [letter, amount] : amounts)
        price[letter] = up(amount);
    Plan plan = costing(*this, price, up(seconds));
    waitForBuilders(*this, plan, slotOf(BuildId::hospital));
    return plan;
}

std::int64_t Town::getNeedDiamond(const Items& need_res, std::int64_t need_time) const
{
    // Only a shortage has a price. With 500 needed and 300 in the purse, 200 are priced; with 700
    // nothing is, and the surplus doesn't pay for another resource. The key "T" stands for
    // seconds.
    const auto priced = [&](std::string_view what, std::int64_t lack) {
        const PurchaseRate* row = tables.rates.find(what);
        return row && lack > 0 ? row->diamondsFor(double(lack)) : 0;
    };
    double sum = priced("T", need_time);
    for (const auto& [letter, amount] : need_res)
        sum += priced(letter, amount - purse.get(letter));
    return std::max<std::int64_t>(down(sum), 1);
}

std::int64_t Town::sword() const
{
    double sum = 0;
    // Uses finishedLv and not getBuildLvByIdu, so a first construction counts as level 0 here
    // instead of 1.
    for (const auto& [slot, building] : city.building_list)
        if (const BuildingRow* row = reachedRow(tables.buildings, building.build_id, finishedLv(*this, slot, building)))
            sum += double(row->sword);
    for (const auto& [id, lv] : research.tech)
        if (const TechRow* row = reachedRow(tables.technologies, id, techLv(id)))
            sum += double(row->sword);
    for (const auto& [id, kind] : soldiers)
        if (const RecruitRow* row = reachedRow(tables.recruits, id, soldierLv(id)))
            sum += row->sword * (kind.sum - kind.wnum);
    return down(sum);
}

}
