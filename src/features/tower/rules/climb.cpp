/*
 * Works out which towers the player gets to see, how many retries are left and what the next one
 * costs, and what a sweep pays. The rows of a sweep are built in one place, sweptFloors, from the
 * run as it stood before and the server's answer. paySweep grants exactly those rows, so whoever
 * lists them shows what was paid.
 */
#include "tower/rules/climb.h"

namespace vq
{

int TowerList::highestOpen() const
{
    int highest = 1;
    for (const auto& [id, entry] : dnf_list)
        if (entry.open == 1 && lastNumberOf(id) <= std::ssize(dnf_list))
            highest = std::max(highest, lastNumberOf(id));
    return highest;
}

std::vector<std::string> TowerList::inSight() const
{
    constexpr int step = 3; // they come into sight by threes
    std::vector<std::string> ids;
    // With tower 4 as the highest open, last is (4 / 3 + 2) * 3 = 9. Numbers that the list lacks
    // are skipped.
    for (int number = 1, last = (highestOpen() / step + 2) * step; number <= last; ++number)
        if (std::string id = fmt::format("DG{}", number); dnf_list.contains(id))
            ids.push_back(std::move(id));
    return ids;
}

int retriesLeft(Tables& tables, int bought, int used)
{
    return std::max(0, towerRules(tables).daily_num + bought - used);
}

int retryPrice(Tables& tables, int bought)
{
    return towerRules(tables).coefficient_a + towerRules(tables).coefficient_b * bought;
}

Claimable totalReward(Tables& tables, const std::string& tower, const TowerEntry& entry)
{
    return {.reward = towerPrize(tables, tower),
            .progress = entry.reward == TowerEntry::ready,
            .taken = entry.reward == TowerEntry::received};
}

std::vector<SweptFloor> sweptFloors(Tables& tables, const TowerRun& before, const TowerSweep& sweep)
{
    std::vector<SweptFloor> rows;
    // The run must still hold its old lv: from lv 3, a sweep to 5 gives floor 4, floor 5 and the
    // box of 5.
    const int last = std::min(sweep.max_lv.value_or(before.max_lv), getMaxLvByType(tables, before.type));
    for (int number = before.lv + 1; number <= last; ++number) {
        const auto floor = getLvInfo(tables, before.type, number, hardestClimb);
        rows.push_back({number, false, floor ? floor->reward : Items()});
        if (number % floorsABox == 0 && sweep.reward) {
            const auto box = sweep.reward->find(floorKey(before.type, number));
            rows.push_back({number, true, box == sweep.reward->end() ? Items() : box->second});
        }
    }
    return rows;
}

void paySweep(Ledger& me, const TowerRun& before, const TowerSweep& sweep)
{
    for (const SweptFloor& row : sweptFloors(me.tables(), before, sweep))
        me.grant(row.item);
}

}
