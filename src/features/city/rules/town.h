#pragma once

#include "city/rules/city.h"
#include "city/rules/city_tables.h"
#include "city/rules/job.h"

namespace vq
{

// What the lord's VIP level does for his city.
struct CityPrivileges {
    std::int64_t free_time = 300; // a building is finished for nothing within so many seconds of its end
    double add_exp_speed = 0;     // of the experience pool, while his VIP time runs
    double plainExpSpeed = 0;     // and without any
    std::int64_t until = 0;       // the end of that time
};

// What a producer has ready and how it fills. Speeds are amounts a second.
struct Production {
    static constexpr std::int64_t harvestWait = 300;

    std::string letter;
    std::int64_t amount = 0;
    std::int64_t h_limit = 0;
    double base_speed = 0, tech_speed = 0, buff_speed = 0;
    bool ripe = false; // it asks to be harvested

    bool full() const { return amount >= h_limit; }
    double extra_speed() const { return tech_speed + buff_speed; }
};

struct ExpPool {
    std::int64_t produce = 0; // what it holds
    std::int64_t exp_limit = 0;
    double speed = 0; // a second, and the share on top of it
    double bonus = 0;

    bool full() const { return exp_limit > 0 && produce >= exp_limit; }
};

// A kind of soldiers as the player has it, also when he never had one of them.
struct SoldierKind {
    std::string id;
    int lv = 1;
    int fit = 0, wounded = 0;
    const RecruitRow* row = nullptr;
    std::string build_id; // its barracks, and the level from which that trains it
    int unlock_lv = 1;
    bool unlock = false;
    bool canUpgrade = false; // there is a next level, and the training ground has come far enough for it
};

// One player's city at one moment: every question about it that client and server both ask. It only looks at the
// records, so make one, ask, and let it go. Levels are those that count now: a job in progress hasn't raised its own.
struct Town {
    CityTables tables;
    const City& city;
    const SoldierList& soldiers;
    const Technologies& research;
    const CityBuffs& buffs;
    const BindableArray<std::int64_t>& purse;
    int lordLv = 1;
    CityPrivileges vip;
    std::int64_t now = 0;

    // Buildings. While one is first built, getBuildLvByIdu says 1 and levelOf says 0.
    const Building* at(int slot) const { return city.building_list.find(slot); }
    int getBuildLvByIdu(int slot) const;
    int castleLv() const { return getBuildLvByIdu(castleSlot); }
    const BuildingRow* rowAt(int slot) const;
    // The slot of the highest one of a kind, and its level; 0 without any.
    int slotOf(std::string_view kind) const;
    int levelOf(std::string_view kind) const;
    // What the highest one does; all 0 without any.
    const BuildingEffect& effectOf(std::string_view kind) const;
    bool slotIsOpen(int slot) const;
    // How many more of a kind may be built; 0 before the castle opens it.
    int leftToBuild(const std::string& kind) const;
    std::int64_t getStoreLimit(std::string_view letter) const;
    std::optional<Production> productionAt(int slot, std::int64_t harvestedAt = 0) const;
    ExpPool expPool() const;
    // Its speed and its limit.
    ExpPool emptyPool() const;

    // Jobs: the builders' while they work there, and the building's own until it is over and collected.
    std::optional<Job> constructionAt(int slot) const;
    std::optional<Job> workAt(int slot) const;
    std::optional<Job> job(JobKind kind, int slot) const;
    std::vector<Job> jobs() const;
    // What the builders are at, how many crews there are, and the first idle one: 0 when all are busy.
    std::vector<Job> getTimeQueue() const;
    int getMaxQueueNum() const { return getQueueFinishTime() > 0 ? 2 : 1; }
    int getUnusedQueue() const;
    // Seconds for which the second crew stays.
    std::int64_t getQueueFinishTime() const;
    bool canFinishFree(const Job& job) const { return job.kind == JobKind::build && job.left(now) <= vip.free_time; }

    // Research. A rate is the sum of the city's own and the guild's.
    int techLv(const std::string& id) const;
    double rate(TechType type) const;
    // Whether its first level's conditions are met.
    bool techIsUnlocked(const std::string& id) const;

    // Soldiers.
    int soldierLv(const std::string& id) const;
    std::vector<SoldierKind> getSoldierInfoByBuild(std::string_view barracks) const;
    std::vector<SoldierKind> getAllSoldier() const;
    std::optional<SoldierKind> soldierKind(std::string_view id) const;
    int getPeopleLimitNum() const;
    int getSoldiersNumByType(int troopType) const;
    int getLeftTrainNumById(std::string_view id) const;
    bool canTrainSoldier(std::string_view barracks) const;
    bool bolExistSoldierCanUpgrade() const;
    int fitSoldiers() const;
    int woundedSoldiers() const;
    int hospitalBeds() const;

    // What a job would take. Nothing where there is no such level.
    std::optional<Plan> planBuilding(std::string_view kind, int lv) const;
    std::optional<Plan> planUpgrade(int slot) const;
    std::optional<Plan> planResearch(const std::string& id) const;
    std::optional<Plan> planSoldierUpgrade(const std::string& id) const;
    Plan planTraining(int slot, const std::string& id, int count) const;
    Plan planCure(const Items& wounded) const;

    // Diamonds for what is short of the resources and for the time; at least 1.
    std::int64_t getNeedDiamond(const Items& need_res, std::int64_t need_time) const;
    std::int64_t getNeedDiamond(const Plan& plan) const { return getNeedDiamond(plan.need_res, plan.need_time); }
    std::int64_t getNeedDiamond(const Job& job) const { return getNeedDiamond({}, job.left(now)); }

    // What buildings, research and soldiers add to the lord's combat power.
    std::int64_t sword() const;
};

class Ledger;
Town townOf(Ledger& me);

}
