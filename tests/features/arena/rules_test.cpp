/*
 * Checks the arena's rules as plain functions on the tables that ship with the game: names by
 * rank, prices of tries, rewards by place and how rivals are set up on two sides. No game or
 * server runs. The numbers expected here follow the content, so a change of the tables can call
 * for a change here.
 */
#include "arena/rules/actions.h"
#include "places.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

Tables& shipped()
{
    static Packs packs;
    // The comma opens the content before the tables are built from it. Both are made once, and
    // packs, made first, outlives the tables.
    static Tables tables((packs.open(inSource("content")), packs));
    return tables;
}

TEST(ArenaRules, TheComputersNamesGoByStretchesOfTheLadder)
{
    for (const auto& [rank, section] :
         {std::pair{1, 1}, {100, 1}, {101, 2}, {250, 2}, {1000, 4}, {2001, 5}, {2002, 0}, {0, 0}})
        EXPECT_EQ(getSectionByRank(shipped(), rank), section) << rank;
    // No rank at all is another case than rank 0, which has no section.
    EXPECT_EQ(getSectionByRank(shipped(), std::nullopt), 5);
}

TEST(ArenaRules, EachThirdTryCostsMoreUntilItCostsFifty)
{
    // The price starts at 5 and rises by 5 after each three bought: 26 bought make eight full
    // steps, thus 45, and 27 reach the top of 50.
    for (const auto& [bought, price] : {std::pair{0, 5}, {2, 5}, {3, 10}, {26, 45}, {27, 50}, {30, 50}, {5000, 50}})
        EXPECT_EQ(getPriceByNum(shipped(), bought), price) << bought;
}

TEST(ArenaRules, EveryPlaceIsPaidForAndABetterOneBetter)
{
    for (const ArenaKind& arena : {homeArena, crossArena}) {
        int next = 1;
        Items above;
        for (const auto& [id, reward] : arenaRewards(shipped(), arena)) {
            // Each stretch begins right after the one before, so no place is left out or paid
            // twice.
            EXPECT_EQ(reward.start_rank, next);
            next = reward.end_rank + 1;
            for (const auto& [thing, count] : reward.all())
                EXPECT_TRUE(count > 0 && (above.empty() || count <= above.at(thing))) << id;
            above = reward.all();
        }
        EXPECT_GT(next, arenaRules(shipped(), arena).limit_rank);
    }
}

TEST(ArenaRules, WhoFindsNoRoomOnOneSideStandsOnTheOther)
{
    const auto sides = [](std::initializer_list<int> places, int own) {
        ArenaFighters fighters;
        for (const int place : places)
            fighters[place].rank = place;
        std::array<std::vector<int>, 2> stand;
        const auto groups = arenaGroups(fighters, own);
        for (std::size_t side = 0; side < 2; ++side)
            for (const ArenaFighter* fighter : groups[side])
                stand[side].push_back(fighter->rank);
        return stand;
    };
    using Sides = std::array<std::vector<int>, 2>;
    // Three fit on a side. Only 51 and 55 stand behind 50, so 46, the nearest of those before him,
    // fills their side.
    EXPECT_EQ(sides({40, 42, 44, 46, 51, 55}, 50), (Sides{{{51, 55, 46}, {40, 42, 44}}}));
    // Without a place of his own the first three take the second side, the next three the first,
    // and 7 is left over.
    EXPECT_EQ(sides({1, 2, 3, 4, 5, 6, 7}, 0), (Sides{{{4, 5, 6}, {1, 2, 3}}}));
    EXPECT_EQ(sides({2, 3, 4, 5, 6}, 1), (Sides{{{2, 3, 4}, {5, 6}}}));
    EXPECT_EQ(sides({}, 7), Sides());
}

}

}
