#pragma once

#include "core/table.h"

// Tables whose rows are levels, from 1 on, with the experience at which each begins (`exp_need`).

namespace vq
{

// The highest level that so much experience reaches.
template <class Row>
int levelAt(const Table<Row>& levels, std::int64_t exp)
{
    const auto above = std::upper_bound(levels.begin(), levels.end(), exp,
                                        [](std::int64_t has, const auto& level) { return has < level.row.exp_need; });
    return static_cast<int>(above - levels.begin());
}

// Where a level begins. What lies above the highest one begins there too.
template <class Row>
std::int64_t expAt(const Table<Row>& levels, int level)
{
    require(levels.size() > 0, "the table of levels is empty");
    return (levels.begin() + std::clamp(level, 1, static_cast<int>(levels.size())) - 1)->row.exp_need;
}

// How far somebody has come within his level. The highest one has no span, and counts as full.
struct LevelProgress {
    std::int64_t learned = 0, span = 0;
    float rate() const { return span > 0 ? static_cast<float>(double(learned) / double(span)) : 1; }
};

template <class Row>
LevelProgress getCurrentLevelExp(const Table<Row>& levels, int level, std::int64_t exp)
{
    const std::int64_t from = expAt(levels, level), span = expAt(levels, level + 1) - from;
    return {std::clamp<std::int64_t>(exp - from, 0, span), span};
}

}
