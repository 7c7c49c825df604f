#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "core/table.h"

namespace vq
{

// A hero that the player owns. What is the same for every hero of his kind stands in the hero table.
struct Hero {
    std::string id;
    Observable<int> lv{1};
    Observable<std::int64_t> exp{0};
    Observable<int> star{1};
    int max_star = 5;
    Observable<int> quality{1}; // 1 white, 2 violet, 3 orange, 4 red
    Observable<int> brech{0};   // progress to the next quality
    Observable<std::int64_t> sword{0};
    int job = 0;
    std::string type; // DPS, T, SP or BALAN
    std::string name; // key of its text
    std::string title;
    std::string soldier_id = "null"; // the kind of soldiers that it leads
    int soldier_lv = 0;
    int soldier_num = 0;
    int soldier_max_num = 12;
    int hero_pos = 0;
    int battle_on = 0;
    Observable<int> military_lv{1};
    std::map<std::string, Value> military; // the five places for rank items, "pos_1" to "pos_5"
    BindableArray<int> skills;             // level by skill
    BindableArray<int> skill_m;            // team skills that are active

    static void fields(auto& f)
    {
        f("id", &Hero::id, needed);
        f("lv", &Hero::lv);
        f("exp", &Hero::exp);
        f("star", &Hero::star);
        f("max_star", &Hero::max_star);
        f("quality", &Hero::quality);
        f("brech", &Hero::brech);
        f("sword", &Hero::sword);
        f("job", &Hero::job);
        f("type", &Hero::type);
        f("name", &Hero::name);
        f("title", &Hero::title);
        f("soldier_id", &Hero::soldier_id);
        f("soldier_lv", &Hero::soldier_lv);
        f("soldier_num", &Hero::soldier_num);
        f("soldier_max_num", &Hero::soldier_max_num);
        f("hero_pos", &Hero::hero_pos);
        f("battle_on", &Hero::battle_on);
        f("military_lv", &Hero::military_lv);
        f("military", &Hero::military);
        f("skills", &Hero::skills);
        f("skill_m", &Hero::skill_m);
    }
};

// What all heroes of a kind have in common, as far as a new one begins with it.
struct HeroKind {
    static constexpr auto table = "hero";

    int sort = 0; // 1 for those that players own
    std::string name;
    std::string type;
    int job = 0;
    int star = 1;
    int quality = 1;
    std::string sk3;                                     // the skill that a new hero masters already
    std::map<std::string, double, std::less<>> hero_coe; // the shares of the lord's attributes that he takes over

    static void fields(auto& f)
    {
        f("sort", &HeroKind::sort);
        f("name", &HeroKind::name);
        f("type", &HeroKind::type);
        f("job", &HeroKind::job);
        f("star", &HeroKind::star);
        f("quality", &HeroKind::quality);
        f("sk3", &HeroKind::sk3);
        f("hero_coe", &HeroKind::hero_coe);
    }
};

// How far a military rank, 1 to 12, has come: its colour, and the step within that.
struct MilitaryQuality {
    static constexpr auto table = "hero_military_quality";

    int quality = 1;
    int quality_lv = 1;

    static void fields(auto& f)
    {
        f("quality", &MilitaryQuality::quality, needed);
        f("quality_lv", &MilitaryQuality::quality_lv, needed);
    }
};

Hero newHero(const std::string& id, const HeroKind& kind);

// The experience at which a level begins, in rows "herolv_1" and so on.
struct HeroLevel {
    static constexpr auto table = "hero_exp";
    std::int64_t exp_need = 0;
    static void fields(auto& f) { f("exp_need", &HeroLevel::exp_need, needed); }
};

// How much experience a hero can still take: he never rises above his lord.
std::int64_t roomForExp(const Hero& hero, const Table<HeroLevel>& levels, int lordLevel);

// Gives so many of an item to a hero.
struct FeedHero {
    std::string hero_idu;
    std::string item_id;
    std::int64_t item_num = 1;

    static void fields(auto& f)
    {
        f("hero_idu", &FeedHero::hero_idu, needed);
        f("item_id", &FeedHero::item_id, needed);
        f("item_num", &FeedHero::item_num);
    }
};

struct Heroes {
    static constexpr auto block = "heroView";

    BindableArray<Hero> had; // by hero id: each is owned once

    static void fields(auto& f) { f("had", &Heroes::had); }
};

}
