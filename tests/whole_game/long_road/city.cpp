/*
 * Plays a lord who runs his city in a trial of the whole game. tendCity() sets the order: harvest,
 * then jobs and tasks by turns until a round brings no new deed, and last the free growth of the
 * city. What the city does goes through lord_.act(), either with a check that tells when the deed
 * is done or with a callback handed on to the city. The city is read anew through town() before
 * each decision, because every deed can change queues, levels and stocks.
 */
#include "traveller.h"

#include "bag/model/item_mgr.h"
#include "city/model/city_mgr.h"
#include "city/rules/army.h"
#include "daily_task/model/daily_mgr.h"
#include "hero/model/hero_mgr.h"
#include "task/model/task_mgr.h"
#include "task/rules/measures.h"

namespace vq
{

namespace
{

constexpr auto dailyTraining = "DQ_35";
constexpr std::array producerKinds{"B3", "B4", "B5", "B6", "B11"};

// Keeps builders, scholars and barracks busy: first with what tasks ask for, then with the castle and what feeds it.
class Steward
{
public:
    explicit Steward(Traveller& lord) : lord_(lord), city_(lord.get<CityMgr>()) {}

    // Gathers the ripe slots first and harvests them as one deed, which is done when none of them
    // is ripe any more. With nothing ripe there is no deed, so the count of deeds stays as it was.
    void harvest()
    {
        std::vector<int> ripe;
        for (const auto& [slot, building] : city_.city.building_list)
            if (const auto made = city_.productionAt(slot); made && made->ripe && isWorthIt(*made))
                ripe.push_back(slot);
        if (ripe.empty())
            return;
        const auto harvested = [this](int slot) { return !town().productionAt(slot)->ripe; };
        lord_.act(
            "harvest",
            [&] {
                for (const int slot : ripe)
                    city_.harvest(slot);
            },
            [&] { return std::ranges::all_of(ripe, harvested); });
    }

    // Does at most one thing for a job: finishes it free while more than a second is left,
    // collects it at zero if its kind has to be collected, or speeds it up if it is a building.
    void finishJobs()
    {
        for (const Job& job : town().jobs()) {
            const auto gone = [&] { return !town().job(job.kind, job.slot); };
            if (town().canFinishFree(job) && job.left(town().now) > 1)
                lord_.act(
                    "finish " + job.subject, [&] { city_.finishFree(job); }, gone);
            else if (rowOf(job.kind).collected && job.left(town().now) == 0)
                lord_.act(
                    "collect " + job.subject, [&] { city_.collect(job); }, gone);
            else if (job.kind == JobKind::build)
                speedUp(job);
        }
    }

    void followTasks()
    {
        const TaskMgr& tasks = lord_.get<TaskMgr>();
        for (const std::string& id : tasks.record.storyIds())
            if (tasks.find(id)->state == TaskStep::accepted)
                follow(*storyRow(lord_.tables(), id));
        // Goes through a copy, because following a task can change the record while the loop still
        // runs. These tasks wait until the novice guide is over.
        for (const auto& [id, state] : std::map(tasks.record.grow_task))
            if (tasks.isFinishNoviceGuide() && !tasks.find(id)->isComplete())
                follow(lord_.me().table<GrowthRow>().at(id));
    }

    void developCity()
    {
        if (!lord_.get<TaskMgr>().isFinishNoviceGuide())
            return;
        keepArmy();
        drillArmy();
        study(1);
        // Army and study above don't need a free builder to go on, but everything below does.
        if (town().getUnusedQueue() == 0)
            return;
        raise(BuildId::castle, town().castleLv() + 1);
        // The tables have a row for each level, so taking those of level 1 meets each kind once.
        for (const auto& [id, row] : town().tables.buildings)
            if (row.lv == 1 && town().leftToBuild(row.build_id) > 0)
                build(row.build_id);
        // The count at level 1 is how many of a kind stand, so all of them are wanted at each
        // level. Level 2 is tried for every producer before level 3 for any.
        for (int level = 2; level <= town().castleLv(); ++level)
            for (const char* kind : producerKinds)
                raise(kind, level, countAt(lord_.me(), GrowthType::buildings, 1, kind));
        // For the rest, one building of a kind at the level is enough, since raise() wants one by
        // default.
        for (int level = 2; level <= town().castleLv(); ++level)
            for (const auto& [id, row] : town().tables.buildings)
                if (row.lv == 1)
                    raise(row.build_id, level);
    }

private:
    Town town() const { return city_.town(); }
    bool isIdle(int slot) const { return !town().workAt(slot) && !town().constructionAt(slot); }

    // Once a sitting, unless a task waits for it.
    bool isWorthIt(const Production& made) const
    {
        // A tenth of h_limit is enough: with 500, 50 are fetched and 49 are left. During the guide
        // any ripe amount counts.
        return made.amount * 10 >= made.h_limit || !lord_.get<TaskMgr>().isFinishNoviceGuide();
    }

    void speedUp(const Job& job)
    {
        for (const auto& [id, count] : lord_.get<UserItemMgr>().bag.item_list) {
            const ItemKind& item = kindOf(lord_.me(), id);
            if (count == 0 || (item.type != rowOf(job.kind).speedUp && item.type != ItemType::SPD))
                continue;
            // Only the time beyond free_time is worth an item. With 1000 left, 300 free and items
            // of 300, tooLong is 700 and (700 + 299) / 300 = 3 are used, or as many as he has. An
            // item of 1400 or more would waste at least half and is left alone. If free_time
            // covers the rest, fit is 0 or less and nothing happens.
            const std::int64_t each = item.gives("time"), tooLong = job.left(town().now) - town().vip.free_time;
            // Returns after the first kind of item that fits; if time still remains, the next
            // round in tendCity() looks again.
            if (const int fit = int(std::min(count, (tooLong + each - 1) / each)); fit > 0 && each < 2 * tooLong)
                return lord_.act("speed-up " + job.subject, [&, item = id](Owner& owner, Traveller::Then then) {
                    city_.speedUp(job, item, fit, owner, then);
                });
        }
    }

    // What goal.value means depends on the task: how many buildings, which level, or how many
    // soldiers. Other tasks are passed over.
    void follow(const StoryRow& task)
    {
        const TaskRow::Goal goal = task.goal();
        if (task.asks() == StoryType::build)
            raise(goal.key, 1, goal.value);
        else if (task.asks() == StoryType::levelUp)
            raise(goal.key, goal.value);
        else if (task.asks() == StoryType::train)
            train(goal.key, goal.value);
    }

    // Here goal.value is the level and goal.num how many buildings must have it, unlike in a story
    // task.
    void follow(const GrowthRow& task)
    {
        const TaskRow::Goal goal = task.goal();
        if (task.asks() == GrowthType::buildings && goal.key != "build")
            raise(goal.key, goal.value, goal.num);
        else if (task.asks() == GrowthType::research)
            study(goal.value);
        else if (task.asks() == GrowthType::soldierLevel)
            drill(goal.key);
    }

    // Whether it can start now. He opens packs for it, and sees to a building that it waits for.
    bool prepare(const std::optional<Plan>& plan)
    {
        if (!plan)
            return false;
        // Looks at all but resources first, so no pack is opened for a plan that can't start
        // anyway. Raising a missing building still gives false, because it takes time; a later
        // round tries again. raise() comes back to this method for its own plan, so one call can
        // go down a chain of buildings to the first that can start.
        for (const Requirement& need : plan->requirements)
            if (!need.met && need.kind != Requirement::Kind::resource) {
                if (need.kind == Requirement::Kind::building)
                    raise(need.id, int(need.need));
                return false;
            }
        return openPacksFor(plan->need_res);
    }

    // None unless they make up all that is missing.
    bool openPacksFor(const Items& price)
    {
        UserItemMgr& items = lord_.get<UserItemMgr>();
        Items packs;
        for (const auto& [letter, amount] : price) {
            // Zero or less when he has enough, and then no pack is taken for this letter.
            std::int64_t missing = amount - lord_.me().count(letter);
            for (const auto& [id, count] : items.bag.item_list) {
                const ItemKind& item = items.getConfigById(id);
                const std::int64_t each = item.gives(letter);
                // Rounds up: with 2500 missing and packs of 1000, (2500 + 999) / 1000 = 3 are
                // taken if he has them, and missing becomes -500. With only 2 he is still 500
                // short, and the next kind of pack has to fill that.
                if (missing > 0 && count > 0 && each > 0 && item.type >= ItemType::P_G && item.type <= ItemType::P_R)
                    missing -= each * (packs[id] = std::min(count, (missing + each - 1) / each));
            }
            if (missing > 0)
                return false;
        }
        // Up to here packs were only counted, so giving up above leaves the bag untouched. The
        // loop runs over the list made for it and not over the bag, which changes as packs are
        // opened.
        for (const auto& [id, count] : packs)
            lord_.act("open " + id, items.usePack, {id, count});
        return true;
    }

    // One step towards so many of a kind at a level.
    void raise(const std::string& kind, int level, int count = 1)
    {
        if (town().getUnusedQueue() == 0 || countAt(lord_.me(), GrowthType::buildings, level, kind) >= count)
            return;
        if (countAt(lord_.me(), GrowthType::buildings, 1, kind) < count)
            return build(kind);
        // Slot 0 stands for none found. Of the buildings still below the level the highest is
        // taken, as it has the shortest way: with 3, 5 and 7 and a goal of 7, the one at 5. Among
        // equals the first stays.
        int best = 0;
        for (const auto& [slot, building] : city_.city.building_list)
            if (building.build_id == kind && building.build_lv < level &&
                building.build_lv > town().getBuildLvByIdu(best))
                best = slot;
        if (best != 0 && isIdle(best) && prepare(town().planUpgrade(best)))
            lord_.act(fmt::format("upgrade {} from {}", kind, town().getBuildLvByIdu(best)),
                      [&](Owner& owner, Traveller::Then then) { city_.upgrade(best, false, owner, then); });
    }

    void build(const std::string& kind)
    {
        if (town().leftToBuild(kind) == 0 || town().getUnusedQueue() == 0)
            return;
        for (const auto& [id, place] : town().tables.slots) {
            const int slot = std::stoi(id);
            if (place.type != town().tables.building(kind)->type || town().at(slot) || !town().slotIsOpen(slot))
                continue;
            if (prepare(town().planBuilding(kind, 1)))
                lord_.act("build " + kind,
                          [&](Owner& owner, Traveller::Then then) { city_.build(slot, kind, false, owner, then); });
            // The first free place decides. The plan depends on the kind and not on the slot, so
            // if it can't start here, no other place would help.
            return;
        }
    }

    // The technology that is nearest to a level, else whatever may open others.
    void study(int level)
    {
        if (town().levelOf(BuildId::institute) == 0)
            return build(BuildId::institute);
        std::vector<std::string> known;
        for (const auto& [id, row] : town().tables.technologies)
            if (row.lv == 1 && row.open == 1 && town().techIsUnlocked(row.id))
                known.push_back(row.id);
        // Sorts by the steps still to go before the level is next. For level 5, a technology at 4
        // gets 0, one at 3 gets 1 and one at 0 gets 4, while one at 5 wraps round to 99 and goes
        // to the end. This holds as long as levels stay below 100.
        std::ranges::stable_sort(known, {}, [&](auto& id) { return (level - 1 - town().techLv(id) + 100) % 100; });
        // The institute is asked about anew for each technology, because a prepare() that failed
        // may have begun to upgrade that very building.
        for (const std::string& id : known)
            if (isIdle(town().slotOf(BuildId::institute)) && prepare(town().planResearch(id)))
                return lord_.act("study " + id,
                                 [&](Owner& owner, Traveller::Then then) { city_.study(id, false, owner, then); });
    }

    void drill(const std::string& soldier)
    {
        if (town().levelOf(BuildId::trainingGround) == 0)
            return build(BuildId::trainingGround);
        if (isIdle(town().slotOf(BuildId::trainingGround)) && prepare(town().planSoldierUpgrade(soldier)))
            lord_.act("drill " + soldier,
                      [&](Owner& owner, Traveller::Then then) { city_.upgradeSoldier(soldier, false, owner, then); });
    }

    void train(const std::string& soldier, int wanted)
    {
        const SoldierKind kind = *town().soldierKind(soldier);
        // A locked soldier can't be trained yet, so this call only works on the building that
        // unlocks him.
        if (!kind.unlock)
            return raise(kind.build_id, kind.unlock_lv);
        const int slot = town().slotOf(kind.build_id);
        // The smallest of three limits: with 50 wanted, 200 still allowed and a max_output of 30,
        // 30 are trained. At 0 nothing begins.
        const int count =
            std::min({wanted, town().getLeftTrainNumById(soldier), town().effectOf(kind.build_id).max_output});
        if (count > 0 && isIdle(slot) && prepare(town().planTraining(slot, soldier, count)))
            lord_.act(fmt::format("train {} {}", count, soldier), [&](Owner& owner, Traveller::Then then) {
                city_.train(slot, soldier, count, false, owner, then);
            });
    }

    // Enough of each kind for a sitting's battles.
    void keepArmy()
    {
        constexpr int reserve = 50;
        // While the daily task is open, every unlocked kind is trained even if 50 or more are fit.
        const bool taskWaits = lord_.get<DailyTaskMgr>().stateOf(dailyTraining) == DailyState::open;
        for (const SoldierKind& kind : town().getAllSoldier())
            if (kind.unlock && (taskWaits || kind.fit < reserve))
                train(kind.id, reserve);
        // Waits for 50 wounded and an idle hospital, and then cures only those he can pay for.
        const int hospital = town().slotOf(BuildId::hospital);
        if (hospital == 0 || town().woundedSoldiers() < reserve || !isIdle(hospital))
            return;
        if (const Items wounded = affordableCure(town()); !wounded.empty())
            lord_.act("cure", [&](Owner& owner, Traveller::Then then) { city_.cure(wounded, false, owner, then); });
    }

    // Those whom his heroes lead, the least trained first. Who can't be trained further makes way for the next grade.
    void drillArmy()
    {
        constexpr int types = 5;
        // The tuple sorts by grade, then level, then name, which puts the least trained first, and
        // the set holds a kind only once even if several heroes lead it.
        std::set<std::tuple<int, int, std::string>> led;
        for (const std::string& hero : favourites(lord_))
            if (const auto kind = town().soldierKind(lord_.get<HeroMgr>().heroes.had.find(hero)->soldier_id))
                led.emplace(kind->row->grade, kind->lv, kind->id);
        for (const auto& [grade, level, soldier] : led) {
            // Five types make up a grade, so the same type one grade higher is five numbers on: S3
            // leads to S8.
            const auto next = town().soldierKind(fmt::format("S{}", std::stoi(soldier.substr(1)) + types));
            if (town().planSoldierUpgrade(soldier))
                drill(soldier);
            else if (next)
                next->unlock ? drill(next->id) : raise(next->build_id, next->unlock_lv);
        }
    }

    Traveller& lord_;
    CityMgr& city_;
};

}

void tendCity(Traveller& lord)
{
    Steward steward(lord);
    steward.harvest();
    // The exchange gives back the count from before the last round and stores the present one, so
    // the loop ends after a round without deeds. With 7 deeds at first, -1 differs from 7 and a
    // round runs; if it adds 2, 7 differs from 9 and another runs; if that adds none, 9 equals 9
    // and it ends.
    for (int before = -1; std::exchange(before, lord.deedsInAll) != lord.deedsInAll;) {
        steward.finishJobs();
        steward.followTasks();
    }
    steward.developCity();
}

}
