#pragma once

#include "hero/rules/hero.h"

namespace vq
{

class Tables;

// What a hero is made of, and what anything adds to him. The first five are points that grow with his level and turn
// into the others, for him and for his soldiers.
struct Attributes {
    double str = 0, intel = 0, def = 0, con = 0, cmd = 0;
    double atk_p = 0, def_p = 0, atk_m = 0, def_m = 0, hp = 0;
    double crit = 0, crit_r = 0, aegis = 0, aegis_r = 0, hit_r = 0, hit = 0;
    double spd_m = 0, ran_h = 0;

    Attributes& add(const Attributes& more, double times = 1);
    static void fields(auto& f);
};

// One of them: its column in the tables, which is also its text behind "word_".
struct Attribute {
    const char* id;
    double Attributes::*of;
    const char* growthName = nullptr; // of the points: the text for what a level adds
};

// In the order in which they are shown.
inline constexpr Attribute attributeList[] = {
    {"str", &Attributes::str, "word_strengthG"},
    {"int", &Attributes::intel, "word_intellectualG"},
    {"def", &Attributes::def, "word_defenseG"},
    {"con", &Attributes::con, "word_physicalG"},
    {"cmd", &Attributes::cmd, "word_commanderG"},
    {"atk_p", &Attributes::atk_p},
    {"def_p", &Attributes::def_p},
    {"atk_m", &Attributes::atk_m},
    {"def_m", &Attributes::def_m},
    {"hp", &Attributes::hp},
    {"crit", &Attributes::crit},
    {"crit_r", &Attributes::crit_r},
    {"aegis", &Attributes::aegis},
    {"aegis_r", &Attributes::aegis_r},
    {"hit_r", &Attributes::hit_r},
    {"hit", &Attributes::hit},
    {"spd_m", &Attributes::spd_m},
    {"ran_h", &Attributes::ran_h},
};

void Attributes::fields(auto& f)
{
    for (const Attribute& attribute : attributeList)
        f(attribute.id, attribute.of);
}

// What all heroes of a kind have in common.
struct HeroKind : Attributes {
    static constexpr auto table = "hero";

    int sort = 0; // 1 for those that players own
    std::string name;
    std::string type;
    std::string soulstone;
    int race = 1; // any other is a dwarf
    int job = 0;
    int star = 1;
    int quality = 1;
    std::string sk3;                                     // the skill that a new hero masters already
    std::vector<int> soldier_type;                       // that he leads best, 1 to 5
    std::map<std::string, double, std::less<>> hero_coe; // the shares of the lord's attributes that he takes over
    std::vector<Attributes> grow_up, rare_grow_up, epic_grow_up, legend_grow_up; // for each quality, by star

    // The points that a level adds; none for a star or a quality that doesn't exist.
    Attributes growth(int star, int quality) const;
    // The soldiers that he leads best, of a grade from 1 to 4; empty when he has no liking.
    std::string soldiers(int grade = 1) const;
    // Where he stands among his soldiers unless the player says otherwise.
    int heroPos() const { return job == 1 || job == 3 ? 0 : 1; }

    static void fields(auto& f)
    {
        Attributes::fields(f);
        f("sort", &HeroKind::sort);
        f("name", &HeroKind::name);
        f("type", &HeroKind::type);
        f("soulstone", &HeroKind::soulstone);
        f("race", &HeroKind::race);
        f("job", &HeroKind::job);
        f("star", &HeroKind::star);
        f("quality", &HeroKind::quality);
        f("sk3", &HeroKind::sk3);
        f("soldier_type", &HeroKind::soldier_type);
        f("hero_coe", &HeroKind::hero_coe);
        f("grow_up", &HeroKind::grow_up);
        f("rare_grow_up", &HeroKind::rare_grow_up);
        f("epic_grow_up", &HeroKind::epic_grow_up);
        f("legend_grow_up", &HeroKind::legend_grow_up);
    }
};

// What his kind, level, stars, quality and rank make of him, in whole numbers.
Attributes ownAttributes(Tables& tables, const Hero& hero);
// What his rank items and fairies add.
Attributes wornAttributes(Tables& tables, const Hero& hero);
// Both together.
Attributes allAttributes(Tables& tables, const Hero& hero);
// What each of his soldiers gets of his points.
Attributes lentAttributes(Tables& tables, const Hero& hero);
// What an item adds to the hero who wears it.
Attributes itemAttributes(Tables& tables, const std::string& item);
// What a fairy of a level does.
Attributes fairyAttributes(Tables& tables, const std::string& id, int level);

// His combat power: all that is his own, without what the lord gives him.
std::int64_t heroPower(Tables& tables, const Hero& hero);

}
