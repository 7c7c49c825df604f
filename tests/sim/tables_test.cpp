/*
 * Holds the shipped battle tables against the English texts and the rules that battles rely on.
 * Each test hands BattleTables a function that gives a table by its name, and a fault in the data
 * is thrown from its constructor. Two tests follow the loaded rows from hero to skill, the second
 * of them on to the buff, and look for missing texts, odd numbers and kinds that no chosen hero
 * shows. The last one spoils one table at a time in memory and compares the refusal. All of them
 * read the source tree, so a change to the content alone can fail them.
 */
#include "core/table_files.h"
#include "places.h"
#include "sim/tables.h"

#include <fstream>
#include <gtest/gtest.h>
#include <set>

namespace vq::sim
{

// A file that can't be opened gives a default Value instead of an exception, so it shows up as
// missing keys in the checks.
Value shipped(const std::string& file)
{
    std::ifstream stream(inSource("content/" + file + ".json"));
    return stream ? Value::parse(stream) : Value();
}

Value shippedTable(std::string_view name)
{
    return tablesIn(inSource("content/tables"))(name);
}

TEST(BattleTables, shippedHeroesArePlayableAndNamed)
{
    const BattleTables tables(shippedTable);
    const Value texts = shipped("texts/en/battle");
    auto isText = [&](const std::string& key) { EXPECT_TRUE(texts.contains(key)) << key; };
    // The bound is written out: a hero H32 would go unchecked until it is raised.
    for (int number = 1; number <= 31; ++number) {
        const std::string id = fmt::format("H{}", number);
        const HeroRow& hero = tables.heroes.at(id);
        for (const char* key : {"hero_name_", "hero_title_", "hero_hDescribe_"})
            isText(key + id);
        for (const std::string& skill : {hero.sk1, hero.sk2, hero.sk3, hero.sk4}) {
            EXPECT_TRUE(findRow(tables.skills, skill, 100)) << id << " " << skill;
            isText("name_" + skill);
            isText("desc_" + skill);
            const SkillRow row = *findRow(tables.skills, skill, 1);
            // Healing is hp times the hero's atkM and has to come to more than 10. With atkM 100,
            // an hp of 0.5 gives 50 and passes, while 0.05 gives 5 and fails. The passive sk4 is
            // exempt.
            if (skill != hero.sk4 && row.effectSelf && row.effectSelf->hp > 0) {
                EXPECT_GT(row.effectSelf->hp * hero.atkM, 10) << skill << " heals by shares instead of points";
            }
            // A rate of 0 means that the column is unused. Any other has to lie close to 1: 1.05
            // passes, 1.2 and 0.5 fail.
            if (row.effectEnemy && row.effectEnemy->doubleRate > 0) {
                EXPECT_TRUE(row.effectEnemy->doubleRate > 0.904 && row.effectEnemy->doubleRate < 1.098)
                    << skill << " strikes a heavy blow always or never";
            }
        }
        isText("Effect_" + hero.sk4);
    }
    for (const auto& [id, row] : tables.buffs) {
        isText("hero_sk_" + id);
        isText("skill_desc_" + id);
    }
    // The levels of a soldier share one name, so the id is cut at its first underscore: S2_1 asks
    // for arms_name_S2.
    for (const auto& [id, row] : tables.soldiers)
        isText("arms_name_" + id.substr(0, id.find('_')));
    for (const auto& [id, row] : tables.lordSkills)
        isText("lord_name_" + row.skid);
}

// Eight heroes have a character of their own. Whoever meets them has met every kind of skill and buff.
TEST(BattleTables, eightHeroesShowEveryKindOfSkillAndBuff)
{
    const BattleTables tables(shippedTable);
    std::set<TargetUnits> units;
    std::set<TargetTeams> teams;
    std::set<BuffState> states;
    std::set<std::string> seen;
    // Remembers the names of the columns that are filled in. A 0 or an empty string doesn't count
    // as having met that kind.
    auto note = [&](const Value& effect) {
        for (const auto& [column, value] : effect.items())
            if (value != 0 && value != "")
                seen.insert(column);
    };
    for (const char* id : {"H1", "H7", "H12", "H13", "H14", "H16", "H23", "H31"}) {
        const HeroRow& hero = tables.heroes.at(id);
        for (const std::string& skill : {hero.sk1, hero.sk2, hero.sk3, hero.sk4}) {
            const SkillRow row = *findRow(tables.skills, skill, 1);
            for (const auto& effect : {row.effectSelf, row.effectEnemy}) {
                if (!effect)
                    continue;
                const Target target = readTarget(effect->target);
                units.insert(target.units);
                teams.insert(target.teams);
                note(writeRecord(*effect));
                // Target and columns are noted before this, so an effect without a buff still
                // counts for them.
                if (effect->buffId.empty())
                    continue;
                const BuffRow buff = *findRow(tables.buffs, effect->buffId, 1);
                states.insert(buff.state);
                Value columns = writeRecord(buff);
                // The note above looks at one level only, so the columns nested under effect have
                // to be handed over by themselves.
                note(columns["effect"]);
                note(columns);
                seen.insert(buff.move ? "moves" : "is held");
                seen.insert(buff.attack ? "strikes" : "is disarmed");
                seen.insert(buff.skill ? "uses skills" : "is silenced");
                seen.insert(buff.positive ? "helps" : "harms");
            }
        }
    }
    // Comparing with the number of words makes the test grow with the enums: a new target or state
    // fails here until one of the eight heroes uses it.
    EXPECT_EQ(units.size(), wordsOf(TargetUnits{}).size());
    EXPECT_EQ(teams.size(), wordsOf(TargetTeams{}).size());
    EXPECT_EQ(states.size(), wordsOf(BuffState{}).size());
    for (const char* kind : {"dmg_base", "doulble_rate", "vampire",  "hp",          "atk_p",         "atk_m",
                             "def_p",    "def_m",        "crit",     "crit_dmg",    "dmg",           "ph",
                             "mh",       "spd_a",        "dist_dmg", "ab",          "anger",         "melee_dmg",
                             "interval", "break_act",    "inbuff",   "non_ph",      "non_mh",        "is held",
                             "helps",    "is disarmed",  "harms",    "is silenced", "attacked_react"})
        EXPECT_TRUE(seen.contains(kind)) << kind;
}

// Each change is a JSON merge patch: null removes a key, an object is merged into what is there,
// and anything else replaces it. So {"BF12": {"interval": 0}} alters one column and leaves the
// rest of the row. The error may name another table than the one changed, as a skill row does when
// its animation is gone.
TEST(BattleTables, aFaultIsRefusedWithItsPlace)
{
    const struct {
        const char* table;
        const char* change;
        const char* error;
    } cases[] = {
        {"SkillAnimationConfig", R"({"SK501_H1": null})", "table skill, row SK501_H1_1.skid: there is no SK501_H1"},
        {"SkillAnimationConfig", R"({"SK501_H1": {"steps": [{"id": "Fire_hit"}]}})",
         "table SkillAnimationConfig, row SK501_H1.steps.0.next: is missing"},
        {"SkillAnimationConfig", R"({"Lord_SK1": null})",
         "table skill_lord_effect, row SK1_1.skid: there is no Lord_SK1"},
        {"skill", R"({"SK501_H1_1": {"effect_enemy": {"buff_id": "BF99"}}})",
         "table skill, row SK501_H1_1.effect_enemy.buff_id: there is no BF99"},
        {"skill", R"({"SK501_H1_1": {"effect_enemy": {"target": "team_nearest"}}})",
         "table skill, row SK501_H1_1.effect_enemy.target: one of all, self, near, far, front, string, strong, weak, "
         "weak1, "
         "weak2, weak3, random1, random2, random3, not \"nearest\""},
        {"skill", R"({"SK501_H1_1": {"skid": "SK502_H1"}})",
         "table skill, row SK501_H1_1.skid: is not what the row is called"},
        {"skill", R"({"SK501_H1_1": {"effect_enemy": null, "effect_self": null}})",
         "table skill, row SK501_H1_1.effect_enemy: is missing, and so is effect_self"},
        {"skill_buff", R"({"BF8": {"state": "asleep"}})",
         "table skill_buff, row BF8.state: one of none, coma, float, ice, imp, invincible, sleep, stone, twine, not "
         "\"asleep\""},
        {"skill_buff", R"({"BF12": {"interval": 0}})", "table skill_buff, row BF12.interval: above 0"},
        {"skill_buff", R"({"BF11": {"positive": 0}})",
         "table skill_buff, row BF11.inbuff: a shield from harmful buffs would end itself"},
        {"skill", R"({"SK504_H1_1": {"effect_self": {"hp": -1}}})",
         "table skill, row SK504_H1_1.effect_self.hp: a passive skill leaves some health"},
        {"skill_lord_effect", R"({"SK14_1": {"effect_self": {"target": "CH99"}}})",
         "table skill_lord_effect, row SK14_1.effect_self.target: there is no CH99"},
        {"hero", R"({"H1": {"loop_2": ""}})", "table hero, row H1.loop_2: an attack order that repeats can't be empty"},
        {"hero", R"({"H1": {"sk4": "SK501_H1"}})", "table hero, row H1.sk4: sk4 is the passive skill, and no other"},
        {"hero", R"({"H1": {"spd_a": "fast"}})", "table hero, row H1.spd_a: a number, not string"},
        {"soldier", R"({"S2_1": {"type": 6}})", "table soldier, row S2_1.type: a class from 1 to 5"},
        {"fight_constant", R"({"kill_hero_anger": null})", "table fight_constant: there is no row kill_hero_anger"},
    };
    for (const auto& [table, change, error] : cases) {
        try {
            const BattleTables tables([&, name = std::string_view(table)](std::string_view wanted) {
                // The patch goes into a local copy and only into the named table, so the others
                // stay as shipped and no case spoils the next.
                Value value = shippedTable(wanted);
                if (wanted == name)
                    value.merge_patch(Value::parse(change));
                return value;
            });
            ADD_FAILURE() << error;
        } catch (const DataError& fault) {
            // The whole message is compared, so rewording one means changing it here too. An
            // exception of another type isn't caught and ends the test with the remaining cases
            // untried.
            EXPECT_STREQ(fault.what(), error);
        }
    }
}

}
