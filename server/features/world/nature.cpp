/*
 * Draws dice and a team of heroes from a lord's name, so that the same name, level and tables give
 * the same result again and nothing has to be stored. companyOf shuffles two kinds of heroes with
 * such dice and then picks from them in turn.
 */
#include "server/features/world/nature.h"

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

Company companyOf(Tables& tables, std::string_view lord, int level)
{
    constexpr std::array slots{2, 5, 1, 6, 3, 4}; // every second hero strikes from close and stands in front
    constexpr std::size_t first = 3, levelsForOneMore = 6;
    constexpr double close = 4;
    std::array<std::vector<std::string>, 2> kinds;
    for (const auto& [id, kind] : tables.get<HeroKind>())
        if (kind.sort == 1)
            kinds[kind.ran_h > close].push_back(id);
    Dice dice = diceOf(lord, "heroes");
    for (auto& ids : kinds)
        for (std::size_t i = ids.size(); i > 1; --i)
            std::swap(ids[i - 1], ids[dice.roll(i)]);

    Company company;
    // Level 20 gives 3 + 3 = 6 heroes. Picks alternate between the kinds, so twice the smaller
    // kind is the limit, or the index would run past its end.
    const std::size_t many =
        std::min(first + std::size_t(level) / levelsForOneMore, 2 * std::min(kinds[0].size(), kinds[1].size()));
    const auto inField = std::size_t(getCurFmtCount(tables, level, 0));
    for (std::size_t i = 0; i < many; ++i) {
        const std::string& id = kinds[i % 2][i / 2];
        // Later heroes may lag further behind the lord's level, but none falls below 1.
        company.heroes.push_back(grownHero(tables, id, std::max(1, level - int(dice.roll(2 + i / 2)))));
        if (i < inField)
            company.placed[slots[i]] = id;
    }
    return company;
}

}
