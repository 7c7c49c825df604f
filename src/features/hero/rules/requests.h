#pragma once

#include "bag/rules/items.h"
#include "hero/rules/hero.h"

// What the client sends about heroes and what it gets back, as both sides read it.

namespace vq
{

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

// For the steps that need to know nothing but the hero.
struct OfHero {
    std::string hero_idu;
    static void fields(auto& f) { f("hero_idu", &OfHero::hero_idu, needed); }
};

// His combat power after a step.
struct HeroPower {
    std::optional<std::int64_t> sword;
    static void fields(auto& f) { f("sword", &HeroPower::sword); }
};

// Calls a hero with his soul stones.
struct SummonHero {
    std::string hero_id;
    static void fields(auto& f) { f("hero_id", &SummonHero::hero_id, needed); }
};

struct Summoned {
    HeroStates summon; // the new hero under his key; "pos" is his hero_pos
    static void fields(auto& f) { f("summon", &Summoned::summon); }
};

// One of his own skills, or a team skill.
struct OfSkill {
    std::string hero_idu;
    std::string skill_id;

    static void fields(auto& f)
    {
        f("hero_idu", &OfSkill::hero_idu, needed);
        f("skill_id", &OfSkill::skill_id, needed);
    }
};

struct SkillRaised {
    std::optional<std::int64_t> sword;
    std::optional<std::int64_t> cd_time; // all the seconds of cool-down that are left now

    static void fields(auto& f)
    {
        f("sword", &SkillRaised::sword);
        f("cd_time", &SkillRaised::cd_time);
    }
};

struct WearItem {
    std::string hero_idu;
    int position = 0;
    std::string item_id;

    static void fields(auto& f)
    {
        f("hero_idu", &WearItem::hero_idu, needed);
        f("position", &WearItem::position, needed);
        f("item_id", &WearItem::item_id, needed);
    }
};

struct RankRisen {
    std::optional<std::int64_t> sword;
    int military_lv = 1;
    std::map<std::string, Value> military; // the places at the new rank, each also with how many of its item he has

    static void fields(auto& f)
    {
        f("sword", &RankRisen::sword);
        f("military_lv", &RankRisen::military_lv, needed);
        f("military", &RankRisen::military);
    }
};

// Of parts that are all in the bag.
struct ComposeItem {
    std::string item_id;
    std::int64_t num_item = 1;

    static void fields(auto& f)
    {
        f("item_id", &ComposeItem::item_id, needed);
        f("num_item", &ComposeItem::num_item);
    }
};

// Through all layers of its recipe.
struct ComposeAll {
    std::string item_id;
    std::int64_t item_num = 1;
    std::optional<int> in_com; // 1 buys what is missing

    static void fields(auto& f)
    {
        f("item_id", &ComposeAll::item_id, needed);
        f("item_num", &ComposeAll::item_num);
        f("in_com", &ComposeAll::in_com);
    }
};

enum class TrainingKind { once = 1, rapid };

// Towards the next quality.
struct TrainHero {
    std::string hero_id;
    TrainingKind type = TrainingKind::once;

    static void fields(auto& f)
    {
        f("hero_id", &TrainHero::hero_id, needed);
        f("type", &TrainHero::type, needed);
    }
};

struct Trained {
    int quality = 1;
    std::optional<int> brech; // none: as it was
    std::optional<std::int64_t> sword;
    Items del_item_list;     // the stones that it took
    bool break_flag = false; // he has broken through

    static void fields(auto& f)
    {
        f("quality", &Trained::quality, needed);
        f("brech", &Trained::brech);
        f("sword", &Trained::sword);
        f("del_item_list", &Trained::del_item_list);
        f("break_flag", &Trained::break_flag);
    }
};

}
