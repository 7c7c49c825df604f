/*
 * Answers questions about the fixed tables by building row ids from a kind and a level. Scans over
 * levels start at 1 and stop at the first missing row, so levels have to follow each other without
 * a gap. Resource letters are turned into places in resourceLetters, and several lookups rely on
 * that order. CityTables holds references, so the tables behind it must outlive it.
 */
#include "city/rules/city_tables.h"

#include "city/rules/city.h"

namespace vq
{

namespace
{

template <class Row>
const Row* levelRow(const Table<Row>& table, std::string_view id, int lv)
{
    return table.find(fmt::format("{}_{}", id, lv));
}

// An unknown letter gives 5, one past the last place.
std::size_t placeOf(std::string_view letter)
{
    return std::size_t(std::ranges::find(resourceLetters, letter) - resourceLetters.begin());
}

}

std::int64_t BuildingEffect::storeLimit(std::string_view letter) const
{
    // The order must be that of resourceLetters; the sixth entry gives an unknown letter a limit
    // of 0.
    const std::array limits{store_limit_g, store_limit_w, store_limit_s, store_limit_i, store_limit_r, std::int64_t(0)};
    return limits[placeOf(letter)];
}

double PurchaseRate::diamondsFor(double lack) const
{
    double price = 0;
    // If num1 is 100 up to 1000 and num2 is 200 up to 5000, a lack of 2000 costs 2000 / 200 = 10.
    // Beyond the last tier its rate still holds, and without tiers the price is 0.
    for (int tier = 1;; ++tier) {
        const auto rate = find(fmt::format("num{}", tier)), limit = find(fmt::format("limit_num{}", tier));
        if (rate == end() || limit == end())
            return price;
        price = lack / rate->second;
        if (lack <= limit->second)
            return price;
    }
}

TechType forTroops(TechType group, int troopType)
{
    using Places = std::array<int, 5>;
    // Offsets by troop type, as two groups are numbered in another order: training for type 5 is
    // 16 + 1 = 17. A type outside 1 to 5 makes at() throw.
    const Places places = group == TechType::training         ? Places{0, 2, 3, 4, 1}
                          : group == TechType::soldierUpgrade ? Places{0, 1, 4, 3, 2}
                                                              : Places{0, 1, 2, 3, 4};
    return TechType(int(group) + places.at(std::size_t(troopType - 1)));
}

TechType productionOf(std::string_view letter)
{
    using enum TechType;
    // Unlike storeLimit, this throws for an unknown letter.
    return std::array{gold, wood, stone, iron, rice}.at(placeOf(letter));
}

const BuildingRow* CityTables::building(std::string_view kind, int lv) const
{
    return levelRow(buildings, kind, lv);
}

const SlotRow* CityTables::slot(int number) const
{
    return slots.find(std::to_string(number));
}

const TechRow* CityTables::technology(std::string_view id, int lv) const
{
    return levelRow(technologies, id, lv);
}

const RecruitRow* CityTables::recruit(std::string_view id, int lv) const
{
    return levelRow(recruits, id, lv);
}

int CityTables::getUnlockLv(std::string_view kind) const
{
    for (int lv = 1; const BuildingRow* castle = building(BuildId::castle, lv); ++lv)
        if (std::ranges::count(castle->effect.unlock_build, kind) > 0)
            return lv;
    return 1;
}

int CityTables::getBuildingLimitNum(int castleLv, const std::string& kind) const
{
    // Castle levels above the last row use the last row, which relies on rows numbered from 1 to
    // the table's size.
    const BuildingCounts* row = counts.find(std::to_string(std::min(castleLv, int(counts.size()))));
    if (!row)
        return 0;
    return row->contains(kind) ? row->at(kind) : 1;
}

int CityTables::getNextCanBuildLv(int castleLv, const std::string& kind) const
{
    const int allowed = getBuildingLimitNum(castleLv, kind);
    // Looks for a rise over the present limit, not for free room; 0 says that the limit never
    // grows.
    for (int lv = castleLv + 1; lv <= int(counts.size()); ++lv)
        if (getBuildingLimitNum(lv, kind) > allowed)
            return lv;
    return 0;
}

int CityTables::getMaxLv(std::string_view id) const
{
    int lv = 0;
    while (technology(id, lv + 1))
        ++lv;
    return lv;
}

std::vector<CityTables::Trainable> CityTables::getCanTrainedSoldier(std::string_view barracks) const
{
    std::vector<Trainable> kinds;
    for (int lv = 1; const BuildingRow* row = building(barracks, lv); ++lv)
        for (const std::string& id : row->effect.soldier_id)
            if (std::ranges::count(kinds, id, &Trainable::id) == 0)
                kinds.push_back({id, row->build_id, lv});
    return kinds;
}

const ItemBuff* CityTables::buffOf(std::string_view item) const
{
    const ItemKind* kind = items.find(item);
    if (!kind)
        return nullptr;
    const auto buff = kind->effect.find("buff");
    return buff == kind->effect.end() ? nullptr : buffs.find(buff->second.get_ref<const std::string&>());
}

std::string_view CityTables::letterBuffedBy(std::string_view item) const
{
    const ItemKind* kind = items.find(item);
    // A type before RESG_G wraps round to a huge number, so the one comparison below rejects both
    // sides. The five types must follow each other in the order of resourceLetters.
    const auto place = kind ? std::size_t(int(kind->type) - int(ItemType::RESG_G)) : resourceLetters.size();
    return place < resourceLetters.size() ? resourceLetters[place] : "";
}

CityTables cityTables(Tables& tables)
{
    // The order must match the members of CityTables, which are filled by position.
    return {tables.get<BuildingRow>(),      tables.get<BuildingCounts>(), tables.get<SlotRow>(),
            tables.get<SecondQueueOffer>(), tables.get<PurchaseRate>(),   tables.get<TechRow>(),
            tables.get<RecruitRow>(),       tables.get<ItemKind>(),       tables.get<ItemBuff>()};
}

}
