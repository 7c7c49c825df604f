#pragma once

#include "core/record.h"

namespace vq
{

// A badge that a lord earns and may wear. Its texts are title_name_ID and title_desc_ID, its picture lord_title_ID.
struct LordTitle {
    static constexpr auto table = "lord_title";

    enum class Group { achievement = 1, special };

    Group type = Group::achievement;
    int sort = 0;
    int show = 0;                      // 1: it is listed before he has it
    std::int64_t time = 0;             // seconds for which a special one lasts
    std::map<std::string, int> params; // the deed that earns it, and how far that has to have come

    static void fields(auto& f)
    {
        f("type", &LordTitle::type, needed);
        f("sort", &LordTitle::sort, needed);
        f("show", &LordTitle::show);
        f("time", &LordTitle::time);
        f("params", &LordTitle::params);
    }
};

// A long-term goal. Each of its levels is reached with so many (`num`) of something that has come so far (`value`).
struct LordAchievement {
    static constexpr auto table = "lord_achievement";

    std::string counts;
    std::vector<int> value; // the last one holds for all further levels
    std::vector<std::int64_t> num;
    std::vector<std::map<std::string, std::int64_t>> reward; // of each level
    int sort = 0;

    static void fields(auto& f)
    {
        f("counts", &LordAchievement::counts, needed);
        f("value", &LordAchievement::value, needed);
        f("num", &LordAchievement::num, needed);
        f("reward", &LordAchievement::reward, needed);
        f("sort", &LordAchievement::sort, needed);
    }
};

// The level that he has reached, and what he has towards the next one.
struct AchievementState {
    int lv = 0;
    std::int64_t cur = 0;

    static void fields(auto& f)
    {
        f("lv", &AchievementState::lv, within(0, 1000));
        f("cur", &AchievementState::cur, within(0, 1'000'000'000'000));
    }
};
using Achievements = std::map<std::string, AchievementState>;

struct OwnedTitle {
    int permanent = 1;
    std::optional<std::int64_t> end_time;

    bool holdsAt(double now) const { return permanent == 1 || static_cast<double>(end_time.value_or(0)) > now; }

    static void fields(auto& f)
    {
        f("permanent", &OwnedTitle::permanent);
        f("end_time", &OwnedTitle::end_time, orZero);
    }
};
using OwnedTitles = std::map<std::string, OwnedTitle>;

struct WearTitle {
    std::optional<std::string> title; // none takes it off
    static void fields(auto& f) { f("title", &WearTitle::title); }
};

// The title that he now wears, or in a push the one that he has earned or that has ended.
struct TitleNews {
    std::string title;
    std::optional<std::int64_t> end_time;

    static void fields(auto& f)
    {
        f("title", &TitleNews::title, orZero);
        f("end_time", &TitleNews::end_time);
    }
};

}
