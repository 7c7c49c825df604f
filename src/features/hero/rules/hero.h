#pragma once

#include "core/bindable_array.h"
#include "core/exp_levels.h"
#include "core/observable.h"

namespace vq
{

// What can be done with one of a hero's five places for rank items. His record only knows whether it is filled; the
// rest follows from the bag (slotState in ranks.h).
enum class MitState { NO_ITEM = 1, Lv_DISABLED, CAN_USER, HAS_USER, NO_ITEM_BUT_COMPOSE };
inline constexpr int rankSlots = 5;

struct RankSlot {
    MitState state = MitState::NO_ITEM;
    static void fields(auto& f) { f("state", &RankSlot::state); }
};
// By "pos_1" to "pos_5".
using RankSlots = std::map<std::string, RankSlot>;
std::string slotKey(int position);
RankSlots emptySlots();

// A fairy that has settled on a hero.
struct HeroFairy {
    std::string id;
    int lv = 1;
    std::string idu;
    std::int64_t exp = 0; // that she brought, and takes with her when she leaves

    static void fields(auto& f)
    {
        f("id", &HeroFairy::id, needed, orZero);
        f("lv", &HeroFairy::lv);
        f("idu", &HeroFairy::idu);
        f("exp", &HeroFairy::exp, serverOnly);
    }
};

// A hero that the player owns. What is the same for every hero of his kind stands in the hero table. Whoever shows one
// binds to his key in Heroes::had and hears of every change.
struct Hero {
    static constexpr auto noSoldiers = "null";
    static constexpr int topQuality = 4;

    std::string id; // also his key, `idu`: each is owned once
    int lv = 1;
    std::int64_t exp = 0; // all of it, since level 1
    int star = 1;
    int max_star = 5;
    int quality = 1;        // 1 white, 2 violet, 3 orange, 4 red
    int brech = 0;          // training towards the next quality
    std::int64_t sword = 0; // combat power
    int job = 0;
    std::string type; // DPS, T, SP or BALAN
    std::string name; // key of its text
    std::string title;
    std::string soldier_id = noSoldiers; // the kind of soldiers that he leads
    int soldier_lv = 0;
    int soldier_num = 0;
    int soldier_max_num = 12;
    int hero_pos = 0; // 0 in front of them, 1 among them, 2 behind
    int battle_on = 0;
    int military_lv = 1; // his rank
    RankSlots military;
    std::map<std::string, int> skills;       // level by skill
    std::map<std::string, int> skill_m;      // team skills that are active
    std::map<std::string, HeroFairy> fairy_; // by slot

    // Only where wounds and anger last from fight to fight.
    std::optional<double> rate_hp; // 1 whole, 0 fallen
    std::optional<double> anger;

    bool wears(int position) const;
    // 0 for a skill that he hasn't learned.
    int skillLevel(const std::string& skill) const;
    bool leadsSoldiers() const { return !soldier_id.empty() && soldier_id != noSoldiers; }

    static void fields(auto& f)
    {
        f("id", &Hero::id, needed);
        f("lv", &Hero::lv, within(1, 999));
        f("exp", &Hero::exp);
        f("star", &Hero::star, within(0, 99));
        f("max_star", &Hero::max_star, within(0, 99));
        f("quality", &Hero::quality, within(0, 99));
        f("brech", &Hero::brech, within(0, 1'000'000));
        f("sword", &Hero::sword);
        f("job", &Hero::job);
        f("type", &Hero::type);
        f("name", &Hero::name);
        f("title", &Hero::title);
        f("soldier_id", &Hero::soldier_id, orZero);
        f("soldier_lv", &Hero::soldier_lv, within(0, 999));
        f("soldier_num", &Hero::soldier_num, within(0, 1'000'000));
        f("soldier_max_num", &Hero::soldier_max_num, within(0, 1'000'000));
        f("hero_pos", &Hero::hero_pos);
        f("battle_on", &Hero::battle_on);
        f("military_lv", &Hero::military_lv, within(1, 99));
        f("military", &Hero::military);
        f("skills", &Hero::skills, within(0, 999));
        f("skill_m", &Hero::skill_m, within(0, 999));
        f("fairy_", &Hero::fairy_);
        f("rate_hp", &Hero::rate_hp);
        f("anger", &Hero::anger);
    }
};

// The order of every list of heroes: by level, stars and rank, the higher first, then by number.
bool standsBefore(const Hero& a, const Hero& b);

// By hero: the fields in which he differs in one kind of battle, such as the soldiers that he leads there.
using HeroStates = std::map<std::string, Value>;

// A hero with such fields laid over him. Those under "soldier" count as his own.
Hero withState(Hero hero, Value state);

struct Heroes {
    static constexpr auto block = "heroView";

    BindableArray<Hero> had; // by hero id
    std::optional<HeroStates> arenaHad, defenceHad;

    static void fields(auto& f)
    {
        f("had", &Heroes::had);
        f("arenaHad", &Heroes::arenaHad);
        f("defenceHad", &Heroes::defenceHad);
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

// The experience at which a level begins, in rows "herolv_1" and so on.
struct HeroLevel {
    static constexpr auto table = "hero_exp";
    std::int64_t exp_need = 0;
    static void fields(auto& f) { f("exp_need", &HeroLevel::exp_need, needed); }
};

// How much experience a hero can still take: he never rises above his lord.
std::int64_t roomForExp(const Hero& hero, const Table<HeroLevel>& levels, int lordLevel);

LevelProgress progressOf(const Hero& hero, const Table<HeroLevel>& levels);

}
