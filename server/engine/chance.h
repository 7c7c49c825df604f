#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// Whether something with this chance, from 0 to 1, comes about now.
inline bool happens(double chance)
{
    constexpr std::size_t sides = 1'000'000;
    return static_cast<double>(Call::roll(sides)) < chance * sides;
}

// Draws an entry by its odds, which say how often it comes beside the others. The roll is as wide as these are
// together, so each one hits.
template <class Entry, class Odds>
const Entry& drawByOdds(const std::vector<Entry>& pool, Odds oddsOf)
{
    const auto width = [&](const Entry& entry) { return static_cast<std::size_t>(std::invoke(oddsOf, entry)); };
    std::size_t sides = 0;
    for (const Entry& entry : pool)
        sides += width(entry);
    require(sides > 0, "a pool to draw from is empty");
    auto entry = pool.begin();
    for (std::size_t roll = Call::roll(sides); roll >= width(*entry); ++entry)
        roll -= width(*entry);
    return *entry;
}
template <class Entry>
const Entry& drawByOdds(const std::vector<Entry>& pool)
{
    return drawByOdds(pool, &Entry::odds);
}

}
