/*
 * Sends requests to BattleMusicMgr and notes which sounds it starts and how loud, without playing
 * anything. Time passes only through steps(), so a test makes its requests, lets steps go by and
 * then reads heard.
 */
#include "battle/model/battle_music.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace vq
{

using Kind = BattleMusicMgr::Kind;

class BattleSounds : public testing::Test
{
protected:
    void steps(int count)
    {
        // One step is 0.033 seconds, so seven of them make 0.231.
        for (; count > 0; --count)
            sounds.update(0.033);
    }

    // Declared before sounds, whose callback writes into it, and so destroyed after it.
    std::vector<std::pair<std::string, double>> heard;
    BattleMusicMgr sounds{[this](const std::string& name, double volume, int) {
        heard.emplace_back(name, volume);
        return 2.0;
    }};
};

TEST_F(BattleSounds, ofTwentyFiveInOneWindowTwentyAreHeard)
{
    // Fifty requests for twenty-five names: within the window neither the repeats nor the names
    // beyond twenty may be heard.
    for (int i = 0; i < 25; ++i)
        for (int again = 0; again < 2; ++again)
            sounds.playEffectLimited({Kind::atk, std::to_string(i)});
    steps(7);
    EXPECT_EQ(heard.size(), 20u);
    sounds.playEffectLimited({Kind::atk, "24"});
    steps(1);
    EXPECT_EQ(heard.size(), 21u) << "the next window";
}

TEST_F(BattleSounds, aSoundWaitsForItsBlowAndThenHoldsItsInterval)
{
    std::vector<int> startedAt;
    for (int step = 1; step <= 16; ++step) {
        // The requests without delay from step 2 on must not overtake the delayed one, which is
        // heard at step 11. The next follows five steps later, 0.165 seconds, however often it is
        // asked for.
        sounds.playEffectLimited({.kind = Kind::heroAtk, .name = "sword", .delay = step == 1 ? 0.3 : 0});
        steps(1);
        if (heard.size() > startedAt.size())
            startedAt.push_back(step);
    }
    EXPECT_THAT(startedAt, testing::ElementsAre(11, 16));
}

TEST_F(BattleSounds, soldiersStepBackWhileASkillIsHeard)
{
    sounds.playEffectLimited({Kind::ultimate, "thunder"});
    for (int seconds = 0; seconds < 2; ++seconds) {
        // The thunder was given a length of 2.0 seconds. The first sword comes after 1.155 and is
        // lowered to 0.2; the second comes after 2.31 and has its full volume.
        steps(35);
        sounds.playEffectLimited({Kind::atk, "sword"});
    }
    steps(1);
    EXPECT_THAT(heard, testing::ElementsAre(testing::Pair("thunder", 1.0), testing::Pair("sword", 0.2),
                                            testing::Pair("sword", 1.0)));
}

TEST_F(BattleSounds, whatIsSwitchedOffOrDrownedStaysSilent)
{
    sounds.settings.bySoldierType[2] = sounds.settings.heroSkills = sounds.settings.allows(Kind::dead) = false;
    sounds.settings.muted.insert("muted");
    // Five attackers drown the steps. No setting does it, as the sword of the same soldier type is
    // heard.
    sounds.setAttackingNum(5);
    for (const BattleMusicMgr::Request& request :
         std::initializer_list<BattleMusicMgr::Request>{{Kind::atk, "bow", 2},
                                                        {Kind::ultimate, "skill", 0, 3},
                                                        {Kind::dead, "death"},
                                                        {Kind::atk, "muted"},
                                                        {Kind::move, "steps", 1},
                                                        {Kind::atk, "sword", 1},
                                                        {Kind::ultimate, "the lord's"}})
        sounds.playEffectLimited(request);
    steps(1);
    // Key compares the names and leaves the volumes open.
    EXPECT_THAT(heard, testing::UnorderedElementsAre(testing::Key("sword"), testing::Key("the lord's")));
}

}
