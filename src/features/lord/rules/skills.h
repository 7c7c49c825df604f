#pragma once

#include "lord/rules/lord.h"
#include "session/rules/ledger.h"

// The lord's skills stand in tiers of three. Of each tier that his level has opened he learns one, and raises it.

namespace vq
{

inline constexpr auto skillMaterial = "MT1";
inline constexpr auto skillResetBook = "SR1";
inline constexpr int skillResetDiamonds = 200;
inline constexpr int skillResetPercent = 50; // of the material comes back
inline constexpr int FUNCTION_UNLOCK_LV = 5; // from which the formation shows his skills

// One level of a skill: "SK1_3".
struct LordSkillLevel {
    static constexpr auto table = "skill_lord_unlock";

    struct Cell {
        int x = 0; // its place in the tier, from 1 to 3
        int y = 0; // the tier, from 1

        static void fields(auto& f)
        {
            f("x", &Cell::x, needed);
            f("y", &Cell::y, needed);
        }
    };

    std::string skillid;
    int skill_lv = 0;
    int lord_lv = 0;
    Cell type;
    Items need_item; // to reach it

    static void fields(auto& f)
    {
        f("skillid", &LordSkillLevel::skillid, needed);
        f("skill_lv", &LordSkillLevel::skill_lv, needed);
        f("lord_lv", &LordSkillLevel::lord_lv, needed);
        f("type", &LordSkillLevel::type, needed);
        f("need_item", &LordSkillLevel::need_item);
    }
};
// Null above its highest level.
const LordSkillLevel* lordSkillLevel(Tables& tables, const std::string& id, int level);

struct SkillTier {
    int lord_lv = 0; // that opens it
    std::array<std::string, 3> skills;

    // The one that he has learnt; empty when none.
    std::string chosen(const Lord& lord) const;
};
// From the first on.
std::vector<SkillTier> skillTiers(Tables& tables);
// How many tiers a level opens.
int getHadSkillNumByLordLv(Tables& tables, int lordLevel);

// Whether an open tier waits for his choice, and whether he can raise any skill now.
bool canLordSklActivate(Tables& tables, const Lord& lord);
bool canLordSklLvUp(Ledger& me);

struct OfLordSkill {
    std::string skill_id;
    static void fields(auto& f) { f("skill_id", &OfLordSkill::skill_id, needed); }
};
void learnLordSkill(Ledger& me, const OfLordSkill& skill);
void raiseLordSkill(Ledger& me, const OfLordSkill& skill);

struct SkillRefund {
    Items item_list;
    static void fields(auto& f) { f("item_list", &SkillRefund::item_list); }
};
// A book if he has one, else diamonds.
Items skillResetPrice(Ledger& me);
SkillRefund skillRefund(Tables& tables, const Lord& lord);
// He forgets them all.
void resetLordSkills(Ledger& me, const SkillRefund& refund);

}
