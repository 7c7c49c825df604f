/*
 * Lets days go by in a world with invented lords and checks that they are as strong, as varied and
 * as active as they should be. Each test hands a function to ask(), which sends it through the
 * world's one test action, so it runs inside an ordinary call. The world reads its clock from
 * time, which pass() or a test moves on; nothing waits for real time.
 */
#include "server/features/invented_lords/lords.h"

#include "core/days.h"
#include "hero/rules/growth.h"
#include "lord/rules/power.h"
#include "places.h"

#include "server/engine/world.h"
#include "server/features/battle/formations.h"
#include "server/features/features.h"
#include "server/features/lord/lord.h"
#include "walking/rules/messages.h"

#include <gtest/gtest.h>

namespace vq::server
{
namespace
{

struct Diary {
    static constexpr auto block = "diary";

    std::vector<std::string> lines;
    static void fields(auto& f) { f("lines", &Diary::lines); }
};

// A whole world without a network, in which a player's only action is whatever a test asks.
class LordsTest : public testing::Test
{
protected:
    LordsTest()
    {
        // The tables were constructed on packs that were not open yet, so this has to come before
        // a world is built on them.
        packs.open(inSource("content"));
        open();
    }
    // Replaces the world with a new one at the same starting moment, in which ann has a new
    // account and token. A test can so run the same days twice.
    void open()
    {
        time = start;
        Actions actions = allFeatures();
        actions.on("ask", [this](Call& call) { question(call); });
        world.emplace(std::filesystem::path(), tables, std::move(actions), [this] { return double(time); });
        const std::string uid = world->accounts().create("ann", "secret");
        token = world->accounts().newToken(uid);
    }

    // Each question gets a new number, since a world answers a repeated number from memory and
    // would not run the function again. Something thrown in it shows here as a reply other than
    // "success".
    void ask(std::function<void(Call&)> about)
    {
        question = std::move(about);
        const Value reply =
            Value::parse(world->act("ask", {{"access_token", token}, {"act_unique_version", std::to_string(++calls)}}));
        ASSERT_EQ(reply["msg"], "success");
    }
    void pass(std::int64_t seconds) { time += seconds; }

    Packs packs;
    Tables tables{packs};
    static constexpr std::int64_t start = 1'800'000'000;
    std::int64_t time = 0;
    std::optional<World> world;
    std::function<void(Call&)> question;
    std::string token;
    int calls = 0;
};

TEST_F(LordsTest, whatIsToldOfALordIsWhatFights)
{
    // The days add up: the first round looks at the start, the second 40 days later.
    for (const int days : {0, 40}) {
        pass(days * secondsADay);
        ask([](Call& call) {
            // Every ninth number from 1 to 235, which makes 27 lords.
            for (int number = 1; number <= 240; number += 9) {
                const std::string uid = fmt::format("{}_1", number);
                // Read before anything acts as this lord, so these are the numbers another player
                // is told. His army and his own strength are worked out afterwards and have to
                // agree with them.
                const std::int64_t told = call.of<Lord>(uid).sword, heroes = heroesOf(call, uid);
                const BattleSide army = call.as(
                    uid, [](Call& his) { return armyOf(his, FormationProxyType::DEFENCE, 1, SoldierRule::full); });
                EXPECT_FALSE(army.teams.empty());
                EXPECT_EQ(army.lord["sword"], told);
                EXPECT_EQ(call.as(uid, swordOf), told) << uid;
                EXPECT_EQ(call.as(uid, heroesStrength), heroes) << uid;
            }
        });
    }
}

// The levels are those that the long road's traveller reaches.
TEST_F(LordsTest, whoPlaysAnHourADayHasLordsBeforeBehindAndBesideHim)
{
    constexpr int beside = 5, some = 20;
    int worldLevel = 0;
    // The days must rise, because the server's level is compared with that of the case before.
    for (const auto& [day, level] : {std::pair(1, 21), {5, 31}, {10, 38}, {20, 54}, {30, 64}}) {
        // The last second of that day, counted from the start and not from the previous case.
        time = start + day * secondsADay - 1;
        ask([&](Call& call) {
            std::map<int, int> count; // by whether they are behind, beside or before
            // The comparison gives 1 or 0. On day 5 with level 31, lords below 26 count as -1,
            // those from 26 to 36 as 0 and those above 36 as 1.
            for (const Lord& lord : call.lords())
                ++count[lord.lv < level - beside ? -1 : lord.lv > level + beside];
            for (const int where : {-1, 0, 1})
                EXPECT_GE(count[where], some) << "day " << day << ", " << where;
            EXPECT_GT(serverLevel(call), worldLevel);
            worldLevel = serverLevel(call);
        });
    }
}

// A war or a town full of them is no row of clones.
TEST_F(LordsTest, lordsOfAboutTheSameLevelLookDifferent)
{
    time = start + 20 * secondsADay;
    ask([](Call& call) {
        std::map<int, std::map<std::array<int, 4>, int>> looks; // by tens of levels
        for (const std::string& uid : inventedLords()) {
            // Done before his look is read, so that the look is taken from the whole lord.
            call.as(uid, makeWhole);
            const Lord& lord = call.of<Lord>(uid);
            const AvatarLook look = avatarLookOf(lord, true);
            ++looks[lord.lv / 10][{look.c, look.m, look.w, look.wp}];
        }
        for (const auto& [tens, seen] : looks) {
            int lords = 0, twins = 0;
            for (const auto& [look, count] : seen)
                lords += count, twins = std::max(twins, count);
            // Of 40 lords in their twenties at most 13 may look the same, of 40 in their thirties
            // at most 8. In small groups three are let through: 10 / 5 would allow only two.
            EXPECT_LE(twins, std::max(3, lords / (tens < 3 ? 3 : 5)))
                << "of level " << 10 * tens; // the wardrobe opens at 35
        }
    });
}

void keepDiary(Call& call, Dice& dice)
{
    // The line holds moment, lord and roll, so two equal diaries agree in the times, the order and
    // the luck of the turns.
    call.shared<Diary>().lines.push_back(fmt::format("{} {} {}", call.now(), call.uid(), dice.roll(100)));
    call.require(dice.happens(0.5)); // what he may not do spoils nothing for others
}

TEST_F(LordsTest, theWorldGoesTheSameWayHoweverOftenSomebodyLooks)
{
    const Pastime writing{.name = "diary", .timesADay = 4, .turn = keepDiary};
    // Starts a new world, looks at it so many times at equal distances, and returns the diary as
    // the last look found it.
    const auto linesAfter = [&](std::int64_t looks, std::int64_t between) {
        open();
        std::vector<std::string> lines;
        for (; looks > 0; --looks) {
            pass(between);
            ask([&](Call& call) {
                catchUp(call, writing);
                lines = call.shared<Diary>().lines;
            });
        }
        return lines;
    };
    // The same day, once caught up in one go and once in 24 steps of an hour.
    const auto once = linesAfter(1, secondsADay), hourly = linesAfter(24, secondsADay / 24);
    EXPECT_GT(once.size(), inventedLords().size());
    EXPECT_EQ(once, hourly);

    // After a month away only about the last day is made up for: there are fewer than twice the
    // lines of one day, and the oldest is less than a day old.
    const auto monthLater = linesAfter(1, 30 * secondsADay);
    EXPECT_LT(monthLater.size(), 2 * once.size());
    // The line begins with its moment, and stoll stops at the space after it.
    EXPECT_GT(std::stoll(monthLater.front()), time - secondsADay);
}

TEST_F(LordsTest, aMatchIsToldByHeroesAloneAndIsNeverThePlayerHimself)
{
    ask([](Call& call) {
        const std::int64_t wanted = heroesOf(call, "120_1");
        const auto matches = lordsAbout(call, wanted, 5);
        ASSERT_EQ(matches.size(), 5);
        // The first match has exactly the strength asked for. It must still be true of 120_1 once
        // he has been made whole.
        EXPECT_EQ(matches[0].heroes, wanted);
        call.as("120_1", makeWhole);
        EXPECT_EQ(call.as("120_1", heroesStrength), wanted);
        for (const Match& match :
             call.as("120_1", [&](Call& his) { return lordsAbout(his, wanted, 5, Among::everybody); }))
            EXPECT_NE(match.uid, "120_1");
    });
}

}
}
