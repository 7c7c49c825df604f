/*
 * Joins the player's own counts in soldiers with the rows of tables, and changes neither.
 * getSoldierInfoByBuild makes the list for one barracks, and getAllSoldier and soldierKind go
 * through BARRACK_BUILD on top of it. Room is counted for each troop type on its own:
 * getLeftTrainNumById sets getPeopleLimitNum against getSoldiersNumByType, and canTrainSoldier
 * asks for that number.
 */
#include "city/rules/rounding.h"
#include "city/rules/town.h"
#include "core/levels.h"

// Who is trained in the city, how many there are, and how many more it has room for.

namespace vq
{

std::vector<SoldierKind> Town::getSoldierInfoByBuild(std::string_view barracks) const
{
    std::vector<SoldierKind> kinds;
    const int barracksLv = levelOf(barracks);
    for (const auto& [id, build_id, unlock_lv] : tables.getCanTrainedSoldier(barracks)) {
        const int lv = soldierLv(id), wounded = soldiers.get(id).wnum;
        const RecruitRow *row = reachedRow(tables.recruits, id, lv), *next = tables.recruit(id, lv + 1);
        // No row for lv + 1 means there is nothing left to rise to. The max with 1 asks for a
        // standing building even if the row says 0: a level of 0 fails, as 0 >= 1 is false.
        const bool canUpgrade = next && levelOf(next->up_need_build) >= std::max(next->up_need_buildlv, 1);
        // Kinds still locked are listed too, with unlock false; just those without a reached row
        // are left out.
        if (row)
            kinds.push_back({id, lv, soldiers.get(id).sum - wounded, wounded, row, build_id, unlock_lv,
                             unlock_lv <= barracksLv, canUpgrade});
    }
    return kinds;
}

std::vector<SoldierKind> Town::getAllSoldier() const
{
    std::vector<SoldierKind> all;
    for (const char* barracks : BARRACK_BUILD)
        std::ranges::move(getSoldierInfoByBuild(barracks), std::back_inserter(all));
    return all;
}

std::optional<SoldierKind> Town::soldierKind(std::string_view id) const
{
    for (const char* barracks : BARRACK_BUILD)
        for (SoldierKind& kind : getSoldierInfoByBuild(barracks))
            if (kind.id == id)
                return std::move(kind);
    return {};
}

int Town::getPeopleLimitNum() const
{
    return int(down(effectOf(BuildId::castle).every_soldier_limit * (1 + rate(TechType::troopLimit))));
}

// Adds up sum, which includes the wounded, so they take up room as well. Kinds without a row in
// tables are passed over.
int Town::getSoldiersNumByType(int troopType) const
{
    int count = 0;
    for (const auto& [id, kind] : soldiers)
        if (const RecruitRow* row = tables.recruit(id); row && row->type == troopType)
            count += kind.sum;
    return count;
}

// Can fall below zero: a limit of 1000 with 1040 of the type gives -40, so callers compare with >
// 0. An unknown id gives 0.
int Town::getLeftTrainNumById(std::string_view id) const
{
    const RecruitRow* row = tables.recruit(id);
    return row ? getPeopleLimitNum() - getSoldiersNumByType(row->type) : 0;
}

bool Town::canTrainSoldier(std::string_view barracks) const
{
    return std::ranges::any_of(tables.getCanTrainedSoldier(barracks),
                               [&](const auto& kind) { return getLeftTrainNumById(kind.id) > 0; });
}

bool Town::bolExistSoldierCanUpgrade() const
{
    return std::ranges::any_of(getAllSoldier(), [](const SoldierKind& kind) { return kind.unlock && kind.canUpgrade; });
}

int Town::fitSoldiers() const
{
    int count = 0;
    for (const auto& [id, kind] : soldiers)
        count += kind.sum - kind.wnum;
    return count;
}

int Town::woundedSoldiers() const
{
    int count = 0;
    for (const auto& [id, kind] : soldiers)
        count += kind.wnum;
    return count;
}

int Town::hospitalBeds() const
{
    return int(down(effectOf(BuildId::hospital).contain_ws_num * (1 + rate(TechType::hospital))));
}

}
