#pragma once

#include "guild/rules/guild.h"

// What client and server say to each other about being in a guild and leading it.

namespace vq
{

// ---- Looking for one

struct GuildPage {
    static constexpr int toLook = 1, toJoin = 2;

    int type = toJoin;
    int page = 1;

    static void fields(auto& f)
    {
        f("type", &GuildPage::type);
        f("page", &GuildPage::page);
    }
};
struct GuildRanking {
    int page = 1, total_page = 1;
    std::vector<GuildCard> rank;
    int free = 0; // 1 while the player may found a guild for nothing

    static void fields(auto& f)
    {
        f("page", &GuildRanking::page);
        f("total_page", &GuildRanking::total_page);
        f("rank", &GuildRanking::rank);
        f("free", &GuildRanking::free);
    }
};

// By a part of its name, or by its whole number.
struct SearchGuild {
    std::string gid;
    static void fields(auto& f) { f("gid", &SearchGuild::gid, needed); }
};
struct FoundGuilds {
    std::map<std::string, GuildCard> group_arr;
    static void fields(auto& f) { f("group_arr", &FoundGuilds::group_arr); }
};

// A guild by number and world; without them, the player's own.
struct OfGuild {
    std::optional<std::int64_t> gid;
    std::optional<int> s_id;

    static void fields(auto& f)
    {
        f("gid", &OfGuild::gid);
        f("s_id", &OfGuild::s_id);
    }
};

// ---- Coming and going

struct FoundGuild {
    std::string name, msg;

    static void fields(auto& f)
    {
        f("name", &FoundGuild::name, needed);
        f("msg", &FoundGuild::msg);
    }
};

struct Joined {
    int pass = 0; // 1: he is in, and the rest tells of his guild; 0: his application waits
    OwnGuild group;
    Post status = Post::member;
    std::string message;

    static void fields(auto& f)
    {
        f("pass", &Joined::pass);
        f("group", &Joined::group);
        f("status", &Joined::status);
        f("message", &Joined::message);
    }
};

struct GuildApplicant : PlayerPicture {
    std::string name;
    std::int64_t sword = 0;
    int lv = 1;
    std::int64_t time = 0;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("name", &GuildApplicant::name);
        f("sword", &GuildApplicant::sword);
        f("lv", &GuildApplicant::lv);
        f("time", &GuildApplicant::time);
    }
};
struct GuildApplicants {
    std::map<std::string, GuildApplicant> group_user; // by uid
    static void fields(auto& f) { f("group_user", &GuildApplicants::group_user); }
};

// Uids with a comma between each two.
struct AnswerApplicants {
    std::string fid_arr;

    static AnswerApplicants of(const std::vector<std::string>& uids)
    {
        return {fmt::format("{}", fmt::join(uids, ","))};
    }
    std::vector<std::string> uids() const;

    static void fields(auto& f) { f("fid_arr", &AnswerApplicants::fid_arr, needed); }
};
struct Admitted {
    std::optional<int> member; // how many the guild has now
    std::vector<std::string> uids;

    static void fields(auto& f)
    {
        f("member", &Admitted::member);
        f("uids", &Admitted::uids);
    }
};

// ---- Members

struct GuildMembers {
    std::vector<GuildMember> member;
    static void fields(auto& f) { f("member", &GuildMembers::member); }
};

struct OfMember {
    std::string fid;
    static void fields(auto& f) { f("fid", &OfMember::fid, needed); }
};
struct TransferGuild {
    std::string type = "yes", fid;

    static void fields(auto& f)
    {
        f("type", &TransferGuild::type, needed);
        f("fid", &TransferGuild::fid, needed);
    }
};
struct GivePost {
    std::string fid;
    Post grade = Post::member;

    static void fields(auto& f)
    {
        f("fid", &GivePost::fid, needed);
        f("grade", &GivePost::grade, needed);
    }
};

// Somebody who was removed hears of it.
struct KickedOut {
    std::string u;
    static void fields(auto& f) { f("u", &KickedOut::u); }
};

// ---- What the guild shows

struct GuildFlags {
    Value img_list; // its keys are the flags that the guild has bought; the values mean nothing
    static void fields(auto& f) { f("img_list", &GuildFlags::img_list); }
};
struct ChooseFlag {
    std::string id;
    static void fields(auto& f) { f("id", &ChooseFlag::id, needed); }
};
struct FlagChosen {
    std::optional<std::int64_t> D; // the diamonds that are left
    static void fields(auto& f) { f("D", &FlagChosen::D, within(0, mostOfAnything)); }
};
struct ChooseLanguage {
    std::string lang;
    static void fields(auto& f) { f("lang", &ChooseLanguage::lang, needed); }
};
struct SetWait {
    int wait = 0;
    static void fields(auto& f) { f("wait", &SetWait::wait, needed); }
};
struct GuildNotice {
    std::string msg;
    static void fields(auto& f) { f("msg", &GuildNotice::msg, needed); }
};
struct NoticeWritten {
    std::string message;
    static void fields(auto& f) { f("message", &NoticeWritten::message); }
};
struct GuildAdvert {
    std::string content;
    static void fields(auto& f) { f("content", &GuildAdvert::content, needed); }
};

// ---- Its log

struct GuildEvent {
    enum Type : int { joined = 1, left, newPresident };
    struct Who {
        std::string name;
        static void fields(auto& f) { f("name", &Who::name); }
    };

    int type = 0; // a Type, or something else that other servers tell
    std::int64_t time = 0;
    Who info;

    static void fields(auto& f)
    {
        f("type", &GuildEvent::type);
        f("time", &GuildEvent::time);
        f("info", &GuildEvent::info);
    }
};
struct GuildLog {
    std::vector<GuildEvent> group_log;
    static void fields(auto& f) { f("group_log", &GuildLog::group_log); }
};

}
