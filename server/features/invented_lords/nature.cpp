#include "server/features/invented_lords/nature.h"

#include "core/tables.h"
#include "hero/rules/team.h"

namespace vq::server
{

Dice diceOf(std::string_view lord, std::string_view what, std::int64_t number)
{
    std::uint64_t seed = 0xcbf29ce484222325;
    for (const std::string_view word : {lord, std::string_view(" "), what})
        for (const char letter : word)
            seed = (seed ^ std::uint8_t(letter)) * 0x100000001b3;
    return Dice(seed + std::uint64_t(number) * 0xd1342543de82ef95);
}

std::vector<Companion> companionsOf(Tables& tables, std::string_view lord, int level)
{
    constexpr std::array slots{2, 5, 1, 6, 3, 4}; // every second hero strikes from close and stands in front
    constexpr int levelsForOneMore = 4;
    constexpr double close = 4;
    std::array<std::vector<std::string>, 2> kinds;
    for (const auto& [id, kind] : tables.get<HeroKind>())
        if (kind.sort == 1)
            kinds[kind.ran_h > close].push_back(id);
    Dice dice = diceOf(lord, "heroes");
    for (auto& ids : kinds)
        for (std::size_t i = ids.size(); i > 1; --i)
            std::swap(ids[i - 1], ids[dice.roll(i)]);

    const std::size_t known = 2 * std::min(kinds[0].size(), kinds[1].size());
    const auto inField = std::size_t(getCurFmtCount(tables, level, 0));
    std::vector<Companion> companions;
    for (std::size_t i = 0; i < std::min(std::size_t(1 + level / levelsForOneMore), known); ++i) {
        // The favourite keeps up with his lord, the others have to wait for their draughts.
        const int behind = i == 0 ? level / 20 : level / 6 + int(dice.roll(2 + i / 2));
        companions.push_back({kinds[i % 2][i / 2], std::max(1, level - behind), i < inField ? slots[i] : 0});
    }
    return companions;
}

}
