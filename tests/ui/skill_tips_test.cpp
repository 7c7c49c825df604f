/*
 * Checks the lines that tell what a skill does at a level, for each kind of owner, against small
 * tables made for the purpose. The fixture writes skills, buffs, lord effects and texts into a
 * pack and names that pack in the options before start(), so the game runs on these numbers. The
 * test then compares whole lists of lines, so their order counts as well.
 */
#include "game/game_fixture.h"
#include "ui/tips/tips_heroes.h"

namespace vq
{
namespace
{

// What players read about a skill is worked out from the tables of the fight.
class SkillTipsTest : public GameTest
{
protected:
    SkillTipsTest()
    {
        // SK1_H1 has rows for levels 1 and 4 only, which leaves the levels between to be worked
        // out.
        folder.write("pack/tables/skill.json", R"({
            "SK1_H1_1": { "skid": "SK1_H1", "type": 1,
                "effect_enemy": { "target": "team_near", "atk_type": "p", "dmg_base": 10, "buff_id": "BF1" },
                "effect_self": { "target": "hero_self", "hp": 1.5, "buff_id": "BF2" } },
            "SK1_H1_4": { "skid": "SK1_H1", "type": 1,
                "effect_enemy": { "target": "team_near", "atk_type": "p", "dmg_base": 20, "buff_id": "BF1" },
                "effect_self": { "target": "hero_self", "hp": 1.5, "buff_id": "BF2" } },
            "SK3_H1_1": { "skid": "SK3_H1", "type": 4, "effect_self": { "target": "hero_self", "spd_a": -0.03 } },
            "SK4_H1_1": { "skid": "SK4_H1", "type": 4, "effect_enemy": { "target": "team_all", "atk_m": -0.02 } },
            "SK2_H1_1": { "skid": "SK2_H1", "type": 4, "effect_self": { "target": "hero_self", "atk_p": 0.03, "hp": 0.125 } } })");
        // The text of BF1 gets the 2.5 seconds as {1} and the 7% as {2}, while that of BF2 gets
        // its 30 as {1} and never tells the 600 seconds.
        folder.write("pack/tables/skill_buff.json", R"({
            "BF1": { "buff_id": "BF1", "type": "buff", "positive": 0, "stack_limit": 1, "d_time": 2.5, "effect": { "def_p": -0.07 } },
            "BF2": { "buff_id": "BF2", "type": "buff", "positive": 1, "stack_limit": 1, "d_time": 600, "effect": { "anger": 30 } } })");
        // The effect of SK14 holds a target but no number, and its line shows 2 at level 2.
        folder.write("pack/tables/skill_lord_effect.json", R"({
            "SK8_1": { "skid": "SK8", "lv": 1, "MP": -25, "select1": "area_select", "effect_self": { "hp": 3000 } },
            "SK14_1": { "skid": "SK14", "lv": 1, "MP": -40, "select1": "area_select", "effect_self": { "target": "SH1" } },
            "SK14_2": { "skid": "SK14", "lv": 2, "MP": -40, "select1": "area_select", "effect_self": { "target": "SH1" } } })");
        folder.write("pack/texts/en/all.json", R"({ "hero_sk_MAK": "hits {1}", "hero_sk_hp": "heals {1}",
            "hero_sk_BF1": "{2} softer for {1} s", "hero_sk_BF2": "{1} angrier", "Effect_SK2_H1": "+{1}, +{2}",
            "Effect_SK3_H1": "time {1}", "Effect_SK4_H1": "theirs {1}",
            "lord_sk_SK8": "holds {1}", "lord_sk_SK14": "spirit {1}", "word_percent": "{1}%" })");
        options.packs = {folder / "pack"};
        start();
    }
};

TEST_F(SkillTipsTest, tellWhatEachLevelDoes)
{
    using Lines = std::vector<std::string>;
    struct Case {
        const char* id;
        int lv;
        SkillOwner owner;
        Lines lines;
    };
    // Level 2 lies a third of the way from 10 at level 1 to 20 at level 4, so 13.3 is shown as 13.
    // Level 5 is past the last row and gives no lines, as does SK14 for a legion, since its rows
    // belong to the lord. The 7% of a buff loses its minus, but the -3% and -2% of the lasting
    // skills keep theirs.
    const Case cases[] = {
        {"SK1_H1", 1, SkillOwner::hero, {"hits 10", "heals 150%", "7% softer for 2.5 s", "30 angrier"}},
        {"SK1_H1", 2, SkillOwner::hero, {"hits 13", "heals 150%", "7% softer for 2.5 s", "30 angrier"}},
        {"SK1_H1", 5, SkillOwner::hero, {}},
        {"SK2_H1", 1, SkillOwner::hero, {"+3%, +12.5%"}},
        {"SK3_H1", 1, SkillOwner::hero, {"time -3%"}},
        {"SK4_H1", 1, SkillOwner::hero, {"theirs -2%"}},
        {"SK8", 1, SkillOwner::lord, {"holds 3000"}},
        {"SK14", 2, SkillOwner::lord, {"spirit 2"}},
        {"SK14", 3, SkillOwner::lord, {}},
        {"SK14", 1, SkillOwner::legion, {}},
    };
    for (const Case& each : cases)
        EXPECT_EQ(skillEffects(each.id, each.lv, each.owner), each.lines) << each.id << " " << each.lv;
}

}
}
