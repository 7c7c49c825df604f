#pragma once

#include "core/record.h"
#include "core/tables.h"

// What lords say to each other, and what the kingdom hears of them.

namespace vq
{

enum class CHAT_CHANNEL_TYPE { WORLD = 1, GUILD };
inline constexpr std::array chatChannels{CHAT_CHANNEL_TYPE::WORLD, CHAT_CHANNEL_TYPE::GUILD};

// A message is somebody's own words, or a notice of what has happened.
enum class CHAT_MSG_TYPE { CHAT_MSG = 1, SYSTEM_MSG };

// What a notice tells of. Each has its rows in f_system_notice.
enum class SYSTEM_MSG_TYPE {
    WORDS = 1, // none: a lord just talks to the world, or to his guild
    GUILD_WORDS,
    GUILD_BULLETIN,
    GUILD_JOIN,
    GUILD_QUIT,
    EQUIP_STRENGTH,
    CITY_UP_LV,
    ARENA_PK_1ST,
    ARENA_BILL_NEAR,
    DUNGEON_DNF_1ST_CLEAR,
    DUNGEON_DNF_RANK_1ST_CLEAR,
    DUNGEON_DNF_BEST_CLEAR,
    GUILD_SUMMON_BOSS,
    GUILD_BOSS_SKILLED,
    GUILD_BOSS_ESCAPE,
    GUILD_BOSS_REWARD,
    ARENA_WIN_CONTINUE,
    RES_HELP_REVENGE,
    GUILD_RECRUIT_ADV,
    GRAB_RED_PACKET = 25,
    GAIN_RED_FLAG,
    GRAB_SHARE_GIFT,
    WORLD_BOSS_ACTIVITY,
    GAIN_MONTH_CARD,
    GAIN_FST_PAY_GIFT,
    GAIN_ADDITIVE_LG_GIFT,
    HERO_QLT_BREAK,
    GAIN_EPIC_HERO,
    KING_GIFT_BEGINS,
    GUILD_WAR_ATV,
    EXPEDITION_ATV,
    FLOWERS_SENT,
    TEAMWORK,
    EXPEDITION_BEGINS,
    START_KING_GIFT = 998, // the client's own: the king's gifts come soon
    MYSTERY_BOX,
    NET_ERROR, // the client's own: the chat's line is lost
};

// A message or a notice. Whatever else it tells of its matter stays in `told`: who has won, which hero it was.
struct ChatRecord {
    CHAT_CHANNEL_TYPE chat_type = CHAT_CHANNEL_TYPE::WORLD;
    CHAT_MSG_TYPE tp = CHAT_MSG_TYPE::CHAT_MSG;
    int type = int(SYSTEM_MSG_TYPE::WORDS);
    std::int64_t mtime = 0;      // milliseconds
    std::optional<int> id;       // the notice's row
    std::optional<int> priority; // for the marquee, where lower numbers go first; the others only stand in the list
    int replay = 1;              // times that it runs through the marquee
    std::string name, g_name, uid_w, content;
    std::int64_t gid = 0;
    int vip = 0, active = 0;
    Value data = Value::object(); // the notice that a message carries, such as a call to a surprise box
    int keyTp = 0, feedType = 0;  // with keyTp 1 it reads as one of feedType
    Value told = Value::object();

    static void fields(auto& f)
    {
        f("chat_type", &ChatRecord::chat_type), f("tp", &ChatRecord::tp), f("type", &ChatRecord::type);
        f("mtime", &ChatRecord::mtime), f("id", &ChatRecord::id), f("priority", &ChatRecord::priority);
        f("replay", &ChatRecord::replay), f("name", &ChatRecord::name), f("g_name", &ChatRecord::g_name);
        f("uid_w", &ChatRecord::uid_w), f("content", &ChatRecord::content), f("gid", &ChatRecord::gid);
        f("vip", &ChatRecord::vip), f("active", &ChatRecord::active), f("data", &ChatRecord::data);
        f("keyTp", &ChatRecord::keyTp), f("feedType", &ChatRecord::feedType);
        f("", &ChatRecord::told, allElse);
    }

    bool isNotice() const { return tp == CHAT_MSG_TYPE::SYSTEM_MSG; }
    // What it is about: that of the notice in `data`, if there is one, else its own `type`.
    SYSTEM_MSG_TYPE kind() const;
    // A field by its name on the wire, its own or one of its matter; null when there is none.
    Value field(std::string_view name) const;
    std::string text(std::string_view name) const;
    std::int64_t number(std::string_view name, std::int64_t otherwise = 0) const;

    // The same message, heard twice.
    bool operator==(const ChatRecord& other) const
    {
        return mtime == other.mtime && type == other.type && uid_w == other.uid_w;
    }
};
// Puts what is new to what a channel holds: the newest of both remain, in the order of their time. Gives how many of
// them are new.
std::size_t addMessages(std::vector<ChatRecord>& held, const std::vector<ChatRecord>& batch);

// To talk, a lord needs this level, and after each message he has to pause for so many seconds.
inline constexpr int CHAT_SEND_LIMIT_LV = 5, CHAT_SEND_LIMIT_SECOND = 3;
inline constexpr std::size_t CHAT_MAX_LENGTH = 60, CHAT_MAX_STORE_MSG = 30; // letters; messages of a channel

// One notice of a kind.
struct NoticeRow {
    std::string content;        // the text's key
    std::string prefix;         // the title's
    std::int64_t condition = 0; // how far somebody has to come for it
    int priority = 0, report_num = 0;
    int roll = 0;                    // 1: it runs through the marquee
    std::string read_formula;        // for servers that reckon with it
    std::string says;                // the text that is shown, where it isn't `content`
    std::vector<std::string> places; // what fills the text, where that isn't as in the other rows
    std::optional<std::string> link;

    static void fields(auto& f)
    {
        f("content", &NoticeRow::content), f("prefix", &NoticeRow::prefix), f("condition", &NoticeRow::condition);
        f("priority", &NoticeRow::priority), f("report_num", &NoticeRow::report_num), f("roll", &NoticeRow::roll);
        f("read_formula", &NoticeRow::read_formula), f("says", &NoticeRow::says), f("places", &NoticeRow::places);
        f("link", &NoticeRow::link);
    }
};

// A kind of notice, under its SYSTEM_MSG_TYPE: what fills its text, and where its link leads.
struct NoticeKind {
    static constexpr auto table = "f_system_notice";

    std::vector<std::string> places; // by the names that chat/view/notice_text.cpp knows
    std::string link;                // the text of its link
    std::string route;               // that the link takes
    std::vector<std::string> tells;  // which of the notice's fields the route needs
    bool closes = false;             // whether the link closes the chat
    bool forMembers = false;         // only who is in a guild hears of it
    std::map<int, NoticeRow> rows;

    static void fields(auto& f)
    {
        f("places", &NoticeKind::places), f("link", &NoticeKind::link), f("route", &NoticeKind::route);
        f("tells", &NoticeKind::tells);
        f("closes", &NoticeKind::closes);
        f("forMembers", &NoticeKind::forMembers), f("rows", &NoticeKind::rows, needed);
    }
    std::string_view fault() const { return rows.empty() ? "a kind of notice without a row" : ""; }

    // The row of this id; none or an unknown one gives the first.
    const std::pair<const int, NoticeRow>& row(int id) const;
    // The highest one whose condition somebody has just reached; null without one.
    const std::pair<const int, NoticeRow>* reached(std::int64_t before, std::int64_t now) const;
};
// Null for a kind that no table knows.
const NoticeKind* findNotice(Tables& tables, SYSTEM_MSG_TYPE type);

// ---- What is asked and answered

struct SendContent {
    CHAT_CHANNEL_TYPE type = CHAT_CHANNEL_TYPE::WORLD;
    std::string content;
    Value data; // what the message calls to; nothing, as a rule

    static void fields(auto& f)
    {
        f("type", &SendContent::type, needed), f("content", &SendContent::content), f("data", &SendContent::data);
    }
};

struct ViewContent {
    std::int64_t gid = 0;
    Value appsid;
    static void fields(auto& f) { f("gid", &ViewContent::gid), f("appsid", &ViewContent::appsid); }
};
struct ChatNotices {
    std::vector<ChatRecord> system;
    static void fields(auto& f) { f("system", &ChatNotices::system); }
};
struct ChatContents : ChatNotices {
    std::vector<ChatRecord> world, group;
    static void fields(auto& f)
    {
        ChatNotices::fields(f);
        f("world", &ChatContents::world), f("group", &ChatContents::group);
    }
};

// For administrators: raises a notice.
struct SendSystemMessage {
    int type = 0, id = 0;
    static void fields(auto& f)
    {
        f("type", &SendSystemMessage::type, needed), f("id", &SendSystemMessage::id, needed);
    }
};

// When the arena will be settled, as the sign-in tells it; the notice comes five minutes before.
struct ArenaTime {
    static constexpr auto block = "ArenaTime";
    enum Flag { OVER = 1, OPEN };

    int fn = OVER;
    std::int64_t last_time = 0; // seconds left
    ChatRecord msg;

    static void fields(auto& f)
    {
        f("fn", &ArenaTime::fn), f("last_time", &ArenaTime::last_time), f("msg", &ArenaTime::msg);
    }
};

// ---- What goes over the chat's own line

// Who listens. A server that knows his token needs none of it.
struct ChatVisitor {
    Value a, z;
    std::string u;
    int w = 0;
    std::int64_t gid = 0;

    static void fields(auto& f)
    {
        f("a", &ChatVisitor::a), f("z", &ChatVisitor::z), f("u", &ChatVisitor::u), f("w", &ChatVisitor::w);
        f("gid", &ChatVisitor::gid);
    }
};
struct ChatLogin : ChatVisitor {
    std::string l;        // his language
    int is_translate = 2; // 1 on, 2 off

    static void fields(auto& f)
    {
        ChatVisitor::fields(f);
        f("l", &ChatLogin::l), f("is_translate", &ChatLogin::is_translate);
    }
};
struct ChatWelcome {
    ChatContents contents;
    int translate = 0; // as at the login; 0 when the server doesn't know
    static void fields(auto& f) { f("contents", &ChatWelcome::contents), f("translate", &ChatWelcome::translate); }
};
// Some notices that have just been raised.
struct ChatNews {
    ChatNotices contents;
    static void fields(auto& f) { f("contents", &ChatNews::contents); }
};

// A beat carries the moment at which it was sent, and its answer brings that back. So the client knows how long the
// answer took.
struct ChatEcho {
    std::int64_t t = 0;
    static void fields(auto& f) { f("t", &ChatEcho::t); }
};
struct ChatBeat : ChatVisitor, ChatEcho {
    static void fields(auto& f)
    {
        ChatVisitor::fields(f);
        ChatEcho::fields(f);
    }
};

}
