#include "hero/model/hero_mgr.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

TEST(HeroGrowth, theServerRefusesWhatIsNotEarned)
{
    Visit visit("collector");
    const std::tuple<const char*, Value, const char*> cases[] = {
        {"summonHero", {{"hero_id", "H3"}}, "msg_code_8"},
        {"summonHero", {{"hero_id", "H2"}}, "msg_code_1"},
        {"summonHero", {{"hero_id", "CH1"}}, "msg_code_1"},
        {"lvUpStar", {{"hero_idu", "H5"}}, "hero_tips11"},
        {"lvUpSkill", {{"hero_idu", "H1"}, {"skill_id", "SK503_H1"}}, "hero_sktips_1"},
        {"lvUpSkill", {{"hero_idu", "H1"}, {"skill_id", "SK501_H1"}}, "msg_code_1"},
        {"militarySet", {{"hero_idu", "H1"}, {"position", 1}, {"item_id", "MR1_3"}}, "msg_code_1"},
        {"militaryUpgrade", {{"hero_idu", "H1"}}, "msg_code_1"},
        {"onePointCombine", {{"item_id", "MR5_1"}}, "bk_tips4"},
        {"onePointCombine", {{"item_id", "MR5_1"}, {"in_com", 1}}, "msg_code_1"},
        {"breachHero", {{"hero_id", "H2"}, {"type", 1}}, "H_Breach_tip8"},
    };
    for (const auto& [action, params, refusal] : cases)
        EXPECT_EQ(visit.ask(std::string("HeroAction.") + action, params)["msg"], refusal) << action << params;
}

TEST(HeroGrowth, skillsRestTogetherAndTheRestIsPaidOnce)
{
    Visit visit("collector");
    HeroMgr& heroes = visit.get<HeroMgr>();
    int told = 0;
    visit.game().events.addTaskListener(heroes, HeroEvent::HERO_MAXSKILL_LVUP, [&](const TaskEvent&) { ++told; });
    heroes.lvUp({"H1", "EXPH3", 1});
    visit.wait();
    for (int times = 0; times < 2; ++times) {
        heroes.lvUpSkill({"H1", "SK503_H1"});
        visit.wait(0.2);
    }
    EXPECT_EQ(told, 2);
    EXPECT_NEAR(double(heroes.getSkillCdTime()), 10 + 11, 2);
    const std::int64_t diamonds = visit.game().user.getItem("D");
    heroes.delSkillCd();
    visit.wait();
    EXPECT_EQ(heroes.getSkillCdTime(), 0);
    EXPECT_EQ(visit.game().user.getItem("D"), diamonds - 1);
}

}
}
