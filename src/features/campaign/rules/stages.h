#pragma once

#include "campaign/rules/enemies.h"

// The campaign as its tables have it: chapters of stages, in three modes.

namespace vq
{

enum class DungeonType { NOR = 1, ELITE, HERO };
inline constexpr DungeonType allModes[] = {DungeonType::NOR, DungeonType::ELITE, DungeonType::HERO};

// What a mode is called in tables, records, ids and texts.
struct ModeNames {
    const char *table, *prefix, *letter, *title;
};
// Any other number is the normal mode.
const ModeNames& namesOf(DungeonType mode);

inline constexpr int perfectClear = 3; // stars

// A row of barrier, barrier_elite or barrier_hero: "BR2_3", "BRE2_3", "BRH2_3".
struct StageRow {
    std::string id;
    std::string chapter;
    int chapter_index = 1;
    int section = 1;       // from 1, without gaps
    std::string scene;     // the map of its battles
    std::string map_scene; // the layout that places it on its chapter's page
    std::string iconName;  // what stands for it there, unless its boss does
    std::string boss_id;
    int boss_mode = 0;      // 1: it has a box
    std::int64_t power = 0; // that of an army which wins eight times in ten
    std::string need_barrier1, need_barrier2;
    EnemyHost host;

    DungeonType mode() const;
    bool hasBoss() const { return boss_mode == 1; }
    // Keys of texts, which the three modes share.
    std::string name() const { return fmt::format("barrier_name_BR{}_{}", chapter_index, section); }
    std::string description() const { return fmt::format("barrier_desc_BR{}_{}", chapter_index, section); }

    static void fields(auto& f)
    {
        f("id", &StageRow::id, needed);
        f("chapter", &StageRow::chapter, needed);
        f("chapter_index", &StageRow::chapter_index, needed);
        f("section", &StageRow::section, needed);
        f("scene", &StageRow::scene, needed);
        f("map_scene", &StageRow::map_scene, needed);
        f("iconName", &StageRow::iconName);
        f("boss_id", &StageRow::boss_id);
        f("boss_mode", &StageRow::boss_mode);
        f("power", &StageRow::power);
        f("need_barrier1", &StageRow::need_barrier1);
        f("need_barrier2", &StageRow::need_barrier2);
        f("host", &StageRow::host, needed);
    }
};

// "CP2", "CPE2", "CPH2".
struct Chapter {
    static constexpr auto table = "barrier_chapter";

    std::string id;
    DungeonType type = DungeonType::NOR;
    int index = 1;
    int open = 0; // only with 1 can it be reached at all
    int lord_lv = 0;
    std::string BR1, BR2; // stages that have to be won first
    std::string iconName; // its place on the map
    std::string scene;    // its land
    int max_star = 0;
    std::map<int, Items> reward; // its boxes, by the stars that open them

    // Keys of texts, which the three modes share.
    std::string name() const { return fmt::format("chapter_name_CP{}", index); }
    std::string story() const { return fmt::format("chapter_story_CP{}", index); }

    static void fields(auto& f)
    {
        f("id", &Chapter::id, needed);
        f("type", &Chapter::type);
        f("index", &Chapter::index, needed);
        f("open", &Chapter::open);
        f("lord_lv", &Chapter::lord_lv);
        f("BR1", &Chapter::BR1);
        f("BR2", &Chapter::BR2);
        f("iconName", &Chapter::iconName, needed);
        f("scene", &Chapter::scene, needed);
        f("max_star", &Chapter::max_star);
        f("reward", &Chapter::reward);
    }
};

// What holds for all stages of a mode, by its number.
struct ModeRules {
    static constexpr auto table = "barrier_general";

    int P_win = 0;        // stamina
    int free_time = 0;    // battles on one stage a day, and after each reset
    int purchase_num = 0; // resets a day
    int a = 0, b = 0, price_max = 0;
    int sweeping_num = 1; // battles of the long sweep

    // Diamonds for the next reset.
    int resetPrice(int resetsToday) const { return std::min(a + b * resetsToday, price_max); }

    static void fields(auto& f)
    {
        f("P_win", &ModeRules::P_win, needed);
        f("free_time", &ModeRules::free_time, needed);
        f("purchase_num", &ModeRules::purchase_num, needed);
        f("a", &ModeRules::a, needed);
        f("b", &ModeRules::b, needed);
        f("price_max", &ModeRules::price_max, needed);
        f("sweeping_num", &ModeRules::sweeping_num, needed);
    }
};

// What a stage costs and gives, by its id.
struct StageReward {
    static constexpr auto table = "barrier_reward";

    struct Drop {
        std::string item;
        std::int64_t num = 1;
        double rate = 1; // its chance in each battle

        static void fields(auto& f)
        {
            f("item", &Drop::item, needed);
            f("num", &Drop::num);
            f("rate", &Drop::rate);
        }
    };

    int P_win = 0, P_failure = 0; // stamina
    std::int64_t lord_exp = 0, hero_exp = 0;
    std::vector<Drop> reward;
    Items boss_reward;

    static void fields(auto& f)
    {
        f("P_win", &StageReward::P_win, needed);
        f("P_failure", &StageReward::P_failure, needed);
        f("lord_exp", &StageReward::lord_exp);
        f("hero_exp", &StageReward::hero_exp);
        f("reward", &StageReward::reward);
        f("boss_reward", &StageReward::boss_reward);
    }
};

// Null for an id that no mode knows.
const StageRow* findStage(Tables& tables, std::string_view id);
const Chapter* findChapter(Tables& tables, DungeonType mode, int index);
// In their order.
std::vector<const StageRow*> stagesOf(Tables& tables, const Chapter& chapter);
std::vector<const Chapter*> chaptersOf(Tables& tables, DungeonType mode);

const Chapter& chapterOf(Tables& tables, const StageRow& stage);
// Null at its chapter's end.
const StageRow* stageAfter(Tables& tables, const StageRow& stage);
// A boss whom the story tells of, or the end of a chapter.
bool isGreatVictory(Tables& tables, const StageRow& stage);
const ModeRules& rulesOf(Tables& tables, DungeonType mode);
const StageReward& rewardOf(Tables& tables, const StageRow& stage);

// Those where an item may drop: the normal mode first, and each in its order.
std::vector<const StageRow*> stagesDropping(Tables& tables, std::string_view item);

}
