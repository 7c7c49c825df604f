#pragma once

#include "city/rules/job.h"
#include "guild/rules/tables.h"
#include "lord/rules/player_picture.h"

// Members shorten what takes long in each other's cities, and the goddess of the guild does so by herself.

namespace vq
{

// A job in somebody's city, as the lists of helps name it, and a lord beside it.
struct HelpedJob : PlayerPicture {
    std::string name; // of the lord
    int type = 0;     // JobRow::help
    int idu = 0;      // the slot
    std::string build_id;
    int lv = 0; // that the building is to reach
    std::string tech_id;
    int tech_lv = 0;
    std::string soldier_id;
    int soldier_lv = 0;

    // What it is about, as a Job has it.
    const std::string& subject() const { return type == 1 ? build_id : type == 2 ? tech_id : soldier_id; }
    int level() const { return type == 1 ? lv : type == 2 ? tech_lv : soldier_lv; }

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("name", &HelpedJob::name);
        f("type", &HelpedJob::type);
        f("idu", &HelpedJob::idu);
        f("build_id", &HelpedJob::build_id);
        f("lv", &HelpedJob::lv);
        f("tech_id", &HelpedJob::tech_id);
        f("tech_lv", &HelpedJob::tech_lv);
        f("soldier_id", &HelpedJob::soldier_id);
        f("soldier_lv", &HelpedJob::soldier_lv);
    }
};
HelpedJob helpedJob(const Job& job, const std::string& building);
// Nothing for a type that nobody knows.
std::optional<JobKind> kindOfHelp(int type);

struct HelpRequest : HelpedJob {
    int current = 0, max = 0; // helps by members
    std::int64_t start_time = 0, end_time = 0;

    static void fields(auto& f)
    {
        HelpedJob::fields(f);
        f("current", &HelpRequest::current, within(0, 1000));
        f("max", &HelpRequest::max, within(0, 1000));
        f("start_time", &HelpRequest::start_time);
        f("end_time", &HelpRequest::end_time);
    }
};

// What a member knows of all that.
struct GuildHelp {
    std::map<std::string, std::vector<HelpRequest>> help_list; // by uid: his own, and those that he can still help
    int god_lv = 1;
    int god_exp = 0;
    int cd_time = 0; // seconds until the goddess can be raised again

    static void fields(auto& f)
    {
        f("help_list", &GuildHelp::help_list);
        f("god_lv", &GuildHelp::god_lv, within(1, 1000));
        f("god_exp", &GuildHelp::god_exp);
        f("cd_time", &GuildHelp::cd_time);
    }
};

struct AskHelp {
    int type = 0, build_idu = 0;

    static void fields(auto& f)
    {
        f("type", &AskHelp::type, needed);
        f("build_idu", &AskHelp::build_idu, needed);
    }
};
struct HelpOne : AskHelp {
    std::string fid;

    static void fields(auto& f)
    {
        f("fid", &HelpOne::fid, needed);
        AskHelp::fields(f);
    }
};

struct HelpWanted {
    std::string uid; // who asks
    static void fields(auto& f) { f("uid", &HelpWanted::uid); }
};
// Somebody has been helped. All members hear of it.
struct HelpNews {
    std::string fid, name; // whom, and by whom
    int idu = 0, type = 0;
    std::int64_t save_time = 0; // seconds
    std::string b_id, t_id, soldier_id;
    int b_lv = 0, t_lv = 0, soldier_lv = 0;

    static void fields(auto& f)
    {
        f("fid", &HelpNews::fid);
        f("name", &HelpNews::name);
        f("idu", &HelpNews::idu);
        f("type", &HelpNews::type);
        f("save_time", &HelpNews::save_time);
        f("b_id", &HelpNews::b_id);
        f("b_lv", &HelpNews::b_lv);
        f("t_id", &HelpNews::t_id);
        f("t_lv", &HelpNews::t_lv);
        f("soldier_id", &HelpNews::soldier_id);
        f("soldier_lv", &HelpNews::soldier_lv);
    }
};

struct HelpLog {
    struct Entry : HelpedJob {
        std::int64_t time = 0;

        static void fields(auto& f)
        {
            HelpedJob::fields(f);
            f("time", &Entry::time);
        }
    };
    std::vector<Entry> help_log;

    static void fields(auto& f) { f("help_log", &HelpLog::help_log); }
};

struct GoddessRaised {
    std::optional<std::int64_t> D; // the diamonds that are left
    std::optional<int> god_lv, god_exp;
    int cd_time = 0;

    static void fields(auto& f)
    {
        f("D", &GoddessRaised::D, within(0, mostOfAnything));
        f("god_lv", &GoddessRaised::god_lv, within(1, 1000));
        f("god_exp", &GoddessRaised::god_exp);
        f("cd_time", &GoddessRaised::cd_time);
    }
};

// ---- The goddess

inline constexpr int raisesGoddess = 5; // the VIP level that it takes

// The highest one for a level beyond the table.
const GoddessLevel& goddessLevel(Tables& tables, int level);
int highestGoddess(Tables& tables);
// How often she has helped with a request of this age in seconds: for the first time after a moment, then once every
// `GoddessLevel::pace`.
int goddessHelps(const GoddessLevel& goddess, std::int64_t age);
// The age at which she helps for the next time; nothing when she has given all that she has.
std::optional<std::int64_t> nextGoddessHelp(const GoddessLevel& goddess, std::int64_t age);

}
