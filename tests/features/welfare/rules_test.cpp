/*
 * Checks three sets of pure rules against tables of cases: when a meal is served, which amounts in
 * a ranking are shown, and what state a challenge is in. Time is passed in as a number, so nothing
 * has to wait and each expected value can be worked out by hand.
 */
#include "activity/rules/challenges.h"
#include "welfare/rules/feast.h"
#include "welfare/rules/top_ups.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

constexpr std::int64_t hour = 3600;

TEST(Feast, theTableIsLaidTwiceADay)
{
    const std::int64_t day = 1'800'000'000;
    const FeastTimes times{.s1 = day + 12 * hour, .e1 = day + 14 * hour, .s2 = day + 18 * hour, .e2 = day + 20 * hour};
    struct Case {
        std::int64_t at, until, begins; // hours of the first day
        int meal;
    };
    // A meal includes its first hour and excludes its last: 12 gives meal 1 and 14 gives none.
    // `until` is when the present state ends, `begins` when the next meal starts. After the second
    // meal that is hour 36, noon of the next day, and at 37 the same times have to serve one day
    // on.
    for (const Case& it : {Case{11, 12, 12, 0}, Case{12, 14, 18, 1}, Case{13, 14, 18, 1}, Case{14, 18, 18, 0},
                           Case{19, 20, 36, 2}, Case{20, 36, 36, 0}, Case{35, 36, 36, 0}, Case{37, 38, 42, 1}}) {
        const FeastHour now = feastAt(times, day + it.at * hour);
        EXPECT_EQ(now.meal, it.meal) << it.at;
        EXPECT_EQ((now.until - day) / hour, it.until) << it.at;
        EXPECT_EQ((now.begins - day) / hour, it.begins) << it.at;
    }
    EXPECT_EQ(feastAt({}, day).until, 0);
}

TEST(TopUps, onlyThoseAtTheTopSeeWhatAllHaveSpent)
{
    EXPECT_EQ(maskedUid("123"), "***");
    EXPECT_EQ(maskedUid("1234567"), "***4567");
    struct Case {
        int own;
        std::string seen;
    };
    // An own rank of 0 sees only the tenth amount, rank 3 sees them all, and rank 8 sees from the
    // fifth down.
    for (const Case& it : {Case{0, "10"}, Case{3, "1 2 3 4 5 6 7 8 9 10"}, Case{8, "5 6 7 8 9 10"}}) {
        std::vector<int> seen;
        for (int rank = 1; rank <= 10; ++rank)
            if (showsAmount(it.own, rank))
                seen.push_back(rank);
        EXPECT_EQ(fmt::format("{}", fmt::join(seen, " ")), it.seen) << it.own;
    }
}

TEST(Challenges, whatTheServerSaysBecomesOneStateForAll)
{
    using State = Challenge::State;
    const ChallengedLord lord{.level = 30, .needed = 20, .isMember = true};
    const auto of = [&](const char* entry, ChallengedLord whose) {
        // Both times are 1000, so a remaining time of 60 ends at 1060.
        return challengeOf(readWire<ActivityEntry>(Value::parse(entry), "entry"), whose, 1000, 1000);
    };
    // An `until` of 0 stands for no end time, as the optional is read with 0 for empty.
    struct Case {
        const char* entry;
        State state;
        std::int64_t until = 0;
        const char* words = "";
    };
    // The expedition's end comes from the length of its span, 400 - 100 = 300, giving 1300, and a
    // span that runs backwards is closed. The world boss takes the entry marked `on`, so 70 counts
    // and 90 does not. For the barrier a `last_time` of 0 differs from none at all: only without
    // it does `revive_time` give an end, 1009.
    for (const Case& it : {
             Case{R"({"key":"ARENA","open":1,"last_time":60})", State::open, 1060},
             Case{R"({"key":"ARENA","open":1,"last_time":0})", State::closed},
             Case{R"({"key":"ARENA","open":2,"last_time":60})", State::closed},
             Case{R"({"key":"ARENA","open":0,"lv":40})", State::locked},
             Case{R"({"key":"ARENA","open":1,"fn":1})", State::full},
             Case{R"({"key":"EXPEDITION_A","open":1,"time":{"time_part":"1","start":100,"end":400}})", State::open,
                  1300},
             Case{R"({"key":"EXPEDITION_A","open":1,"time":{"time_part":1,"start":400,"end":100}})", State::closed},
             Case{R"({"key":"WORLDBOSS","open":1,"time":{"1":{"last_time":90},"2":{"on":1,"last_time":70}}})",
                  State::open, 1070},
             Case{R"({"key":"WORLDBOSS","open":1,"time":[]})", State::open, 0, "union_boss_resurrectionTime"},
             Case{R"({"key":"UNIONBARRIER","open":1,"last_time":0,"revive_time":9})", State::open, 0, "word_noCall"},
             Case{R"({"key":"UNIONBARRIER","open":1,"revive_time":9})", State::open, 1009,
                  "union_boss_resurrectionTime"},
             Case{R"({"key":"UNIONWAR","open":1,"time":{"time_part":5,"timer":30}})", State::open, 1030,
                  "activity_state_5"},
             Case{R"({"key":"UNIONWAR","open":1,"time":{"time_part":1,"timer":0}})", State::open, 0,
                  "activity_state_1"},
         }) {
        const Challenge told = of(it.entry, lord);
        EXPECT_EQ(told.state, it.state) << it.entry;
        EXPECT_EQ(told.until.value_or(0), it.until) << it.entry;
        EXPECT_EQ(told.words, it.words) << it.entry;
    }
    // Without membership the union's war is closed, even with time left.
    EXPECT_EQ(of(R"({"key":"UNIONWAR","open":1,"last_time":60})", {.level = 30}).state, State::closed);
    EXPECT_EQ(of(R"({"key":"ARENA","open":1})", {.level = 19, .needed = 20}).level, 20);
}

}
}
