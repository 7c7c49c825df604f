/*
 * Records for a lord's statistics and for the profile of a player, who is named by `OfPlayer`.
 * Each `fields` pairs the names on the wire with members, and Profile nests the records of lord,
 * heroes and city, so reading it goes on into theirs. Only `fid_w` and `lord_data` are marked as
 * needed; the rest keep their defaults when left out.
 */
#pragma once

#include "core/record.h"
#include "lord/rules/attributes.h"

// What the server tells about a player on request: his own figures, and what others may see of him.

namespace vq
{

using Figures = std::map<std::string, double, std::less<>>;

// The figures are kept by name instead of as members, so one that the server adds needs no change
// here, and one that it leaves out has to be expected on lookup.
struct LordStatistics {
    Figures base;                                         // win, lose, achievement
    std::map<std::string, Figures, std::less<>> city_res; // by resource: p_speed
    std::map<std::string, Figures, std::less<>> island;   // by resource: produce, num
    Figures group;                                        // what his guild gives

    static void fields(auto& f)
    {
        f("base", &LordStatistics::base);
        f("city_res", &LordStatistics::city_res);
        f("island", &LordStatistics::island);
        f("group", &LordStatistics::group);
    }
};

struct OfPlayer {
    // An id such as "200_1".
    std::string fid_w;
    static void fields(auto& f) { f("fid_w", &OfPlayer::fid_w, needed); }
};

using Levels = std::map<std::string, int>;

struct ProfileLord {
    std::string name;
    int lv = 1;
    std::int64_t sword = 0;
    int fashion = 1001;
    int weapon = 0;
    // A string here, while LordLook keeps its wing as a number.
    std::string wing;
    LordAttributes propertys;
    Levels skills;
    // Optional, so that no title at all differs from an empty one.
    std::optional<std::string> title;

    static void fields(auto& f)
    {
        f("name", &ProfileLord::name);
        f("lv", &ProfileLord::lv);
        f("sword", &ProfileLord::sword);
        f("fashion", &ProfileLord::fashion);
        f("weapon", &ProfileLord::weapon);
        f("wing", &ProfileLord::wing);
        f("propertys", &ProfileLord::propertys);
        f("skills", &ProfileLord::skills);
        f("title", &ProfileLord::title, orZero);
    }
};

struct ProfileHero {
    int lv = 1;
    std::int64_t sword = 0;
    int quality = 1;
    int star = 0;
    int mi_lv = 1;
    Figures propertys;
    Levels skills;
    // Untyped: whoever reads a value has to check its shape first.
    std::map<std::string, Value> skill_m;

    static void fields(auto& f)
    {
        f("lv", &ProfileHero::lv);
        f("sword", &ProfileHero::sword);
        f("quality", &ProfileHero::quality);
        f("star", &ProfileHero::star);
        f("mi_lv", &ProfileHero::mi_lv);
        f("propertys", &ProfileHero::propertys);
        f("skills", &ProfileHero::skills);
        f("skill_m", &ProfileHero::skill_m);
    }
};

struct ProfileCity {
    Levels function;
    Levels resources;

    static void fields(auto& f)
    {
        f("function", &ProfileCity::function);
        f("resources", &ProfileCity::resources);
    }
};

struct Profile {
    ProfileLord lord_data;
    std::map<std::string, ProfileHero> hero_data;
    // Both begin as empty objects and not as null, so a page can look for a key in them even when
    // the answer had no such part.
    Value ride_data = Value::object(); // his mount and his fashion, for the pages that show those
    Value dress_data = Value::object();
    ProfileCity city_data;

    static void fields(auto& f)
    {
        f("lord_data", &Profile::lord_data, needed);
        f("hero_data", &Profile::hero_data);
        f("ride_data", &Profile::ride_data);
        f("dress_data", &Profile::dress_data);
        f("city_data", &Profile::city_data);
    }
};

}
