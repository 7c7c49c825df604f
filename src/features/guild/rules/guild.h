#pragma once

#include "bag/rules/items.h"
#include "core/bindable_array.h"
#include "core/observable.h"
#include "core/table.h"
#include "lord/rules/player_picture.h"

// A guild, its posts and what they allow, and what its tables say.

namespace vq
{

// ---- Posts and rights

enum class Post { member = 1, manager = 7, vicePresident = 8, president = 9 };

// A post in the lists of members, the highest first.
struct PostGroup {
    Post post;
    const char *key, *name, *picture;
};
inline constexpr std::array postGroups{
    PostGroup{Post::president, "president", "word_president", "guild_president_img"},
    PostGroup{Post::vicePresident, "vice_president", "word_vP", "guild_vice_president_img"},
    PostGroup{Post::manager, "manager", "word_administrator", "guild_manager_img"},
    PostGroup{Post::member, "members", "word_members", "guild_member_img"},
};
// Whatever isn't one of the three higher posts is a plain member.
const PostGroup& groupOf(Post post);

enum class GuildRight {
    admit, // answers applications, and says whether there are any
    chooseFlag,
    writeNotice,
    chooseLanguage,
    advertise,
    givePosts, // below his own, to those below him
    remove,    // those below him
    transfer,  // his own post of president
    dissolve,
    summonBoss,
    raiseGoddess,
    study,      // begins the next level of a technology
    voteForWar, // chooses the hour of the guild war for his guild
};
struct GuildRightRow {
    GuildRight what;
    Post lowest;         // that has it
    const char* refusal; // what the others are told
};
const GuildRightRow& rightRow(GuildRight what);
// The button asks, and the server asks again.
bool hasRight(Post post, GuildRight what);

// ---- What the client knows of his guild

// A guild among others: in the list, in a search, as a recommendation.
struct GuildCard {
    std::int64_t gid = 0;
    int s_id = 0; // its world
    std::string g_name, g_img, lang;
    std::int64_t g_sword = 0;
    int member = 0, maxmember = 0;
    std::string cu_name, cuid; // its president
    std::string img;           // and how he looks
    int head = 0;
    int join = 0; // 1 while the player's application lies there
    int wait = 0; // 0 admits everybody at once
    int rank = 0; // from 1

    bool isFull() const { return member >= maxmember; }

    static void fields(auto& f)
    {
        f("gid", &GuildCard::gid, needed);
        f("s_id", &GuildCard::s_id);
        f("g_name", &GuildCard::g_name);
        f("g_img", &GuildCard::g_img);
        f("lang", &GuildCard::lang);
        f("g_sword", &GuildCard::g_sword);
        f("member", &GuildCard::member);
        f("maxmember", &GuildCard::maxmember);
        f("cu_name", &GuildCard::cu_name);
        f("cuid", &GuildCard::cuid);
        f("img", &GuildCard::img);
        f("head", &GuildCard::head);
        f("join", &GuildCard::join);
        f("wait", &GuildCard::wait);
        f("rank", &GuildCard::rank);
    }
};

// The player's own. Others change it without a word to him.
struct OwnGuild {
    Observable<std::int64_t> gid{0};
    Observable<std::string> g_name, g_img, lang, cu_name;
    Observable<std::int64_t> g_sword{0};
    Observable<int> member{0}, maxmember{0};
    Observable<int> wait{0};
    Observable<int> recruit_num{0}; // advertisements left today
    Observable<int> boss_time{0};   // seconds for which the boss stays, as they were at the reply
    Observable<int> timer{0};       // and those until the guild war begins

    static void fields(auto& f)
    {
        f("gid", &OwnGuild::gid, apart);
        f("g_name", &OwnGuild::g_name, apart);
        f("g_img", &OwnGuild::g_img, apart);
        f("lang", &OwnGuild::lang, apart);
        f("cu_name", &OwnGuild::cu_name, apart);
        f("g_sword", &OwnGuild::g_sword, apart);
        f("member", &OwnGuild::member, apart);
        f("maxmember", &OwnGuild::maxmember, apart);
        f("wait", &OwnGuild::wait, apart);
        f("recruit_num", &OwnGuild::recruit_num, apart);
        f("boss_time", &OwnGuild::boss_time, apart);
        f("timer", &OwnGuild::timer, apart);
    }
};

// What all windows of the guild need. Help, technology, boss, gifts and store have records of their own beside it.
struct GuildInfo {
    static constexpr auto block = "guildInfo";

    Observable<int> isMember{0};
    Observable<Post> status{Post::member};
    Observable<std::string> message; // on the notice board
    OwnGuild group;
    Observable<int> isAgree{0}; // 1 from the news that he was admitted until he has been told

    static void fields(auto& f)
    {
        f("isMember", &GuildInfo::isMember, apart);
        f("status", &GuildInfo::status, apart);
        f("message", &GuildInfo::message, apart);
        f("group", &GuildInfo::group);
        f("isAgree", &GuildInfo::isAgree, clientOnly);
    }
};

// What the basic information tells of it; empty for a lord without a guild.
struct GuildAtLogin {
    static constexpr auto block = "group";

    std::int64_t gid = 0;
    std::string g_name;
    Post status = Post::member;
    int group_gifts_num = 0; // that he can still take

    static void fields(auto& f)
    {
        f("gid", &GuildAtLogin::gid);
        f("g_name", &GuildAtLogin::g_name);
        f("status", &GuildAtLogin::status);
        f("group_gifts_num", &GuildAtLogin::group_gifts_num);
    }
};

struct GuildMember : PlayerPicture {
    std::string uid, name;
    Post status = Post::member;
    int online = 0;
    std::int64_t sword = 0;
    int lv = 1;
    std::int64_t last_login_time = 0;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("uid", &GuildMember::uid, needed);
        f("name", &GuildMember::name);
        f("status", &GuildMember::status);
        f("online", &GuildMember::online);
        f("sword", &GuildMember::sword);
        f("lv", &GuildMember::lv);
        f("last_login_time", &GuildMember::last_login_time);
    }
};

// ---- Tables

struct GuildRules {
    static constexpr auto table = "union";

    int diamond = 0;                       // what founding costs a lord below this level
    int lord_lv = 0;                       //
    std::map<int, int> member;             // seats by post
    std::map<std::string, int> flag_price; // in diamonds
    std::string img;                       // the flag of a new guild
    Items reward;                          // for joining one, once in a lord's life
    int recruit_num = 0;                   // advertisements a day

    int baseMembers() const;

    static void fields(auto& f)
    {
        f("diamond", &GuildRules::diamond, needed);
        f("lord_lv", &GuildRules::lord_lv, needed);
        f("member", &GuildRules::member, needed);
        f("flag_price", &GuildRules::flag_price, needed);
        f("img", &GuildRules::img, needed);
        f("reward", &GuildRules::reward);
        f("recruit_num", &GuildRules::recruit_num, needed);
    }
};
const GuildRules& guildRules(Tables& tables);

// A language that a guild can choose, by its key in the table of all languages.
struct GuildLanguage {
    static constexpr auto table = "union_language";
    int sort = 0;
    static void fields(auto& f) { f("sort", &GuildLanguage::sort, needed); }
};

// The most members that can hold a post at once; nothing for plain members.
std::optional<int> seatsOf(Tables& tables, Post post);

// Names are counted in bytes.
inline constexpr std::size_t shortestGuildName = 3, longestGuildName = 20;
inline constexpr std::size_t longestNotice = 80, longestAdvert = 150; // letters

// What founding a guild takes from this lord: nothing from some level on.
Items foundingPrice(Ledger& me);
// What a flag costs that the guild doesn't own yet.
Items flagPrice(Tables& tables, const std::string& flag);

}
