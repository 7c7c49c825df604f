/*
 * Plays hero growth from end to end: a Visit enters with a named lord, and a test acts through
 * HeroMgr, by tapping the views, or by asking the server directly. After an action visit.wait()
 * lets the answer come in, and the outcome is read from HeroMgr, the views or the ledgers in
 * game().books. Where another server would answer differently, a mishap set on UnsteadyLine
 * rewrites the answer before the client reads it.
 */
#include "city/model/city_mgr.h"
#include "hero/model/hero_mgr.h"
#include "hero/rules/attributes.h"
#include "hero/view/item_access.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "vip/model/vip_mgr.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

TEST(HeroGrowth, theServerRefusesWhatIsNotEarned)
{
    Visit visit("collector");
    // The same action meets different obstacles, so the reason is checked and not just the
    // refusal: SK503_H1 gives hero_sktips_1 where SK501_H1 gives msg_code_1, and in_com turns
    // bk_tips4 into msg_code_1. The cases share one visit, so a request granted by mistake could
    // change the outcome of later ones.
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
    // Without this the raise of SK503_H1 is refused with hero_sktips_1, as the first test shows
    // for the same lord.
    heroes.lvUp({"H1", "EXPH3", 1});
    visit.wait();
    for (int times = 0; times < 2; ++times) {
        heroes.lvUpSkill({"H1", "SK503_H1"});
        visit.wait(0.2);
    }
    EXPECT_EQ(told, 2);
    // The second raise adds its 11 to the 10 of the first instead of starting the rest anew; the
    // margin of 2 covers the time spent waiting.
    EXPECT_NEAR(double(heroes.getSkillCdTime()), 10 + 11, 2);
    const std::int64_t diamonds = visit.game().user.getItem("D");
    heroes.delSkillCd();
    visit.wait();
    EXPECT_EQ(heroes.getSkillCdTime(), 0);
    EXPECT_EQ(visit.game().user.getItem("D"), diamonds - 1);
}

TEST(HeroGrowth, aHerosPowerIsWhatItsServerSays)
{
    Visit visit("lord60");
    const auto& heroes = visit.get<HeroMgr>().heroes.had;
    const std::string id = std::ranges::min_element(heroes, {}, [](auto& each) { return each.second.lv; })->first;
    constexpr std::int64_t onTop = 5000; // for what only another server counts
    visit.game().books.change([&](Ledger& me) { me.mine<Heroes>().had.find(id)->sword += onTop; });
    CityMgr& city = visit.get<CityMgr>();
    city.pour(id, city.town().expPool().produce / 2, city, [](bool) {});
    visit.wait();
    const Hero taught = heroes.get(id);
    // A client that worked out the power itself would come out 5000 short here, so the sum proves
    // that the number was taken from the answer.
    EXPECT_EQ(taught.sword, heroPower(visit.device().tables, taught) + onTop) << "the answer tells no power";

    // From here on answers lack the sword, so the client has to keep the power it knew while still
    // taking in the raised skill.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest&) {
        return UnsteadyLine::Mishap{.retold = [](const std::string& answer) {
            Value told = Value::parse(answer);
            told["info"].erase("sword");
            return told.dump();
        }};
    };
    visit.get<HeroMgr>().lvUpSkill({id, taught.skills.begin()->first});
    visit.wait();
    EXPECT_NE(heroes.get(id).skills, taught.skills);
    EXPECT_EQ(heroes.get(id).sword, taught.sword);
    visit.game().books.change([&](Ledger& me) { // as ours has it
        Hero& hero = *me.mine<Heroes>().had.find(id);
        hero.sword = heroPower(me.tables(), hero);
    });
}

struct Veteran : testing::Test {
    Visit visit{"veteran"};

    HeroMgr& heroes() { return visit.get<HeroMgr>(); }
    std::int64_t held(const char* id) { return visit.game().books.count(id); }
    void open(const std::string& hero)
    {
        visit.tap("hero");
        visit.tap("heroes/" + hero);
    }
    // Raises H5's skills one level at a time until the rest grows long enough to lock them. The
    // hero is copied first because the raises change the live one during the loop. ASSERT_TRUE
    // leaves just this helper on failure, so a calling test still runs on.
    void raiseSkillsUntilLocked()
    {
        const Hero pupil = heroes().heroes.had.get("H5");
        for (const auto& [skill, from] : pupil.skills)
            for (int level = from; level < pupil.lv && !heroes().skillsLocked; ++level) {
                heroes().lvUpSkill({"H5", skill});
                visit.wait(0.05);
            }
        ASSERT_TRUE(heroes().skillsLocked);
    }
};

TEST_F(Veteran, theLockHoldsUntilAllOfTheRestIsOver)
{
    raiseSkillsUntilLocked();
    // The lock begins once the rest exceeds 1800 (see locksSkills), so after 1700 what is left
    // lies far below that mark, and the lock must hold all the same. The 1900 in all outlast the
    // rest.
    visit.pass(1700);
    EXPECT_TRUE(heroes().skillsLocked);
    visit.pass(200);
    EXPECT_FALSE(heroes().skillsLocked);
}

TEST_F(Veteran, eachOfManyQuickTapsRaisesTheSkill)
{
    open("H5");
    const auto levels = [this] {
        int sum = 0;
        for (const auto& [skill, level] : heroes().heroes.had.get("H5").skills)
            sum += level;
        return sum;
    };
    const int before = levels();
    const Vec2 raise = visit.part("skills/0/raise").worldBounds().centre();
    for (int tap = 0; tap < 8; ++tap)
        visit.tapAt(raise, 0.15);
    EXPECT_EQ(levels(), before + 8);
}

TEST(Collector, eachOfManyQuickTapsTrainsForTheNextQuality)
{
    Visit visit("collector");
    visit.tap("hero");
    visit.tap("heroes/H5");
    visit.tap("breach");
    const auto hero = [&] { return visit.get<HeroMgr>().heroes.had.get("H5"); };
    const Hero before = hero();
    const Vec2 once = visit.part("once").worldBounds().centre();
    for (int tap = 0; tap < 4; ++tap)
        visit.tapAt(once, 0.15);
    // Four trainings can complete the quality, after which brech need not be four higher, so a
    // higher quality counts as success too.
    EXPECT_TRUE(hero().brech == before.brech + 4 || hero().quality > before.quality)
        << "after " << hero().brech - before.brech << " trainings";
}

TEST_F(Veteran, becomingAVipEndsTheRest)
{
    raiseSkillsUntilLocked();
    visit.get<VipMgr>().activateVip({"VIPA1"});
    visit.wait();
    EXPECT_FALSE(heroes().skillsLocked);
    EXPECT_EQ(heroes().getSkillCdTime(), 0);

    // Another server may go on counting it.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        UnsteadyLine::Mishap mishap;
        // Answers to other requests get an empty mishap and pass unchanged, while a raise reports
        // a rest of 3600, well beyond the 1800 that locks.
        if (request.url.find("lvUpSkill") != std::string::npos)
            mishap.retold = [](const std::string& answer) {
                Value told = Value::parse(answer);
                told["info"]["cd_time"] = 3600;
                return told.dump();
            };
        return mishap;
    };
    const Hero pupil = heroes().heroes.had.get("H5");
    // The result of find_if is dereferenced directly, so raising until the lock must have left H5
    // a skill below his own level.
    const auto isLow = [&](const auto& skill) { return skill.second < pupil.lv; };
    heroes().lvUpSkill({"H5", std::ranges::find_if(pupil.skills, isLow)->first});
    visit.wait();
    EXPECT_FALSE(heroes().skillsLocked);
    // No wait follows, so the 3600 must have been kept while he was a VIP, and the lock must be
    // worked out from the current Vip state.
    visit.game().books.change([](Ledger& me) { me.mine<Vip>().until = 0; });
    EXPECT_TRUE(heroes().skillsLocked) << "and then it locks them when he is a VIP no more";
}

TEST_F(Veteran, composesOneLayerAndBuysWhatTheRestLacks)
{
    open("H14");
    visit.tap("btn_military_3");
    visit.tap("materials/MR2_15");
    visit.tap("compose");
    EXPECT_EQ(std::pair(held("MR2_15"), held("MRIT2_1")), std::pair(std::int64_t{1}, std::int64_t{6}));

    const std::int64_t diamonds = held("D");
    visit.tap("frame_close");
    visit.tap("btn_military_4");
    visit.tap("buy");
    visit.tap("buy");
    visit.tap("btn_msgbox_confirm");
    EXPECT_EQ(held("MR3_4"), 1);
    EXPECT_LT(held("D"), diamonds);
}

TEST_F(Veteran, theWaysFollowASweepAndLeadBackAfterAStage)
{
    int tries = 3, gone = 0;
    heroes().stagesDropping = [&](const std::string&) {
        return std::vector<StageWay>{{"BRE3_2", "Hollow", true, tries, [&] { ++gone; }}};
    };
    const auto row = [&] { return fmt::format("Hollow ({}: {})", tr("word_challengeTimes"), tries); };
    open("H14");
    visit.tap("btn_military_3");
    visit.tap("materials/MR2_15");
    visit.tap("materials/MRIT2_1");
    --tries;
    // The row on screen still tells of 3 tries. The event must make the view ask stagesDropping
    // again, or tapText would look for a row with 2 and not find it.
    visit.game().events.dispatchEvent({RAIDS_END});
    visit.wait();
    visit.tapText(row());
    EXPECT_EQ(gone, 1);

    visit.tidy();
    heroes().openAllRelevantView();
    visit.wait(2);
    EXPECT_TRUE(visit.find("path/MR3_19"));
}

TEST_F(Veteran, theEighthRankTellsOfTheNextTwo)
{
    heroes().militaryUpgrade({"H2"});
    visit.wait(3);
    visit.tap("btn_quickLvUp_confirm");
    const std::string notice = tr("Interface_Unlock_tips4", tr("rank_name_RK9") + ", " + tr("rank_name_RK10"));
    EXPECT_TRUE(visit.findText(notice));
}

// The six items have given him most of it before.
TEST_F(Veteran, aRiseInRankTellsWhatItAddsToWhatHeHad)
{
    Tables& tables = visit.device().tables;
    const Attributes before = allAttributes(tables, heroes().heroes.had.get("H2"));
    heroes().militaryUpgrade({"H2"});
    visit.wait(4);
    const Attributes after = allAttributes(tables, heroes().heroes.had.get("H2"));
    int row = 0;
    // Rows exist just for attributes that rose, in the order of attributeList, so row advances
    // inside the condition. If two rise, lines/0 and lines/1 show their old values and lines/2
    // must be missing.
    for (const Attribute& each : attributeList)
        if (after.*each.of > before.*each.of)
            EXPECT_EQ(visit.part<QELabel>(fmt::format("lines/{}/now", row++)).text(), textOf(before.*each.of));
    EXPECT_GT(row, 0);
    EXPECT_FALSE(visit.find(fmt::format("lines/{}", row)));
}

TEST(HeroGrowth, gainsFloatOverTheirOwnHeroOnly)
{
    Visit visit("collector");
    visit.tap("hero");
    visit.tap("heroes/H1");
    visit.tap("btn_quickWear");
    EXPECT_TRUE(visit.part("panel").child("gains"));
    visit.tap("before");
    EXPECT_FALSE(visit.part("panel").child("gains"));
}

TEST(HeroGrowth, whoLacksSoulStonesIsLedToTheTavern)
{
    Visit visit("collector");
    visit.tap("hero");
    visit.tap("heroes/H3/more");
    visit.tapText("get_way_2", 3);
    EXPECT_TRUE(visit.find("gold_one"));
}

TEST(HeroGrowth, anUpdateCanCloseAHeroAndBringFairies)
{
    TempFolder update;
    update.write("tables/hero_unlock.json", R"({"H3": {"unlock": 0}})");
    update.write("tables/fairy_attribute.json",
                 R"({"FAIRY1_2": [{"attribute": {"atk_p": 50}}, {"attribute": {"atk_p": 70}}]})");
    // Built without entering, so that the update's pack can be opened before the lord comes in and
    // the views are made from the changed tables.
    Visit visit(Visit::Options{});
    visit.device().packs.open(update.path());
    visit.enter("collector");
    visit.tap("hero");
    EXPECT_TRUE(visit.find("heroes/H3/closed"));
    EXPECT_FALSE(visit.find("heroes/H3/gathering"));

    Hero hero = visit.get<HeroMgr>().heroes.had.get("H1");
    // Level 2 takes the second entry of the list, 70 rather than 50. The hero is a copy, so the
    // manager's own one keeps his fairies.
    hero.fairy_["1"] = {.id = "FAIRY1_2", .lv = 2};
    EXPECT_EQ(wornAttributes(visit.device().tables, hero).atk_p, 70);
}

}
}
