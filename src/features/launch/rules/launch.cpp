#include "launch/rules/launch.h"

#include <charconv>

namespace vq
{

std::int64_t LaunchTier::number() const
{
    std::int64_t number = 0;
    std::from_chars(condition.data(), condition.data() + condition.size(), number);
    return number;
}

bool isRace(std::string_view key)
{
    return !key.empty() && key.find_first_not_of("0123456789") == key.npos;
}

std::int64_t launchClosesAfter(std::string_view key, const LaunchGroup& group)
{
    return launchLasts + (isRace(key) && !group.isRanking() ? 0 : launchClaims);
}

std::vector<const Table<LaunchGroup>::Entry*> racesOf(Tables& tables)
{
    std::vector<const Table<LaunchGroup>::Entry*> races;
    for (const auto& entry : tables.get<LaunchGroup>())
        if (isRace(entry.id))
            races.push_back(&entry);
    std::ranges::sort(races, {}, [](const auto* entry) { return entry->row.type_sort; });
    return races;
}

}
