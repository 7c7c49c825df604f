#pragma once

#include "core/bindable_array.h"
#include "lord/rules/player_picture.h"
#include "session/rules/ledger.h"

namespace vq
{

// A letter has a subject, a body and perhaps things in it; the others are talks, which go on message by message.
enum class MSG_TYPE {
    SYSTEM,     // a letter
    MAIL,       // a talk with another player, under his uid
    GUILD_WIDE, // what a player tells his whole guild; kept among the talks, under the uid of whoever wrote it
    GROUP,      // a letter about the guild
    ACTIVITY,   // a letter about an activity
    GM,         // a talk with the game masters: "GM1" to "GM4", each about one kind of matter
};

inline constexpr std::array feedbackTalks{"GM1", "GM2", "GM3", "GM4"};
inline constexpr auto gameMaster = "GM"; // as the writer of a message

// How much a player may write at once, and how many letters and talks a mailbox holds before it lets go of old ones.
inline constexpr std::size_t longestMessage = 1500; // in bytes
inline constexpr std::size_t mostMail = 200;

// Whether a player may say this: something, and not too much.
bool isMessage(std::string_view words);

struct MailMessage {
    std::string sender; // his uid, or gameMaster
    std::int64_t date = 0;
    std::string content;

    static void fields(auto& f)
    {
        f("sender", &MailMessage::sender);
        f("date", &MailMessage::date);
        f("content", &MailMessage::content);
    }
};

// A letter or a talk as the mailbox lists it.
struct Envelope {
    static constexpr int unread = 0, read = 1; // fn
    static constexpr int waits = 1, taken = 2; // reward_fn; 0 when there is nothing in it

    MSG_TYPE type = MSG_TYPE::SYSTEM;
    std::int64_t date = 0; // of the last message
    int fn = unread;
    int reward_fn = 0;
    std::string preview; // the subject, or the last message
    std::vector<std::string> arr_pre;

    std::string fname;    // with whom a talk is
    std::string fimg;     // his picture: a path, an address or one of ours by name
    int fhead = 0;        // the lord's head that he has chosen, when there is no other picture
    std::string sender;   // of what went to the whole guild
    std::optional<int> w; // his world, if it is another one and his uid doesn't say so

    bool holdsThings() const { return reward_fn == waits; }
    bool calls() const { return fn == unread || holdsThings(); }

    static void fields(auto& f)
    {
        f("type", &Envelope::type);
        f("date", &Envelope::date);
        f("fn", &Envelope::fn);
        f("reward_fn", &Envelope::reward_fn);
        f("preview", &Envelope::preview);
        f("arr_pre", &Envelope::arr_pre);
        f("fname", &Envelope::fname);
        f("fimg", &Envelope::fimg, orZero);
        f("fhead", &Envelope::fhead);
        f("sender", &Envelope::sender, orZero);
        f("w", &Envelope::w);
    }
};

// To whom an answer goes that is written in a talk kept under this key.
std::string addressOf(const std::string& key, const Envelope& talk);

// A letter or a talk with its contents. A client is told these only when the player opens it.
struct MailRecord : Envelope {
    std::string content;              // a letter's words
    std::vector<std::string> arr_con; // what fills the places in them
    Items reward;
    std::vector<MailMessage> con; // a talk's messages, the oldest first

    static void fields(auto& f)
    {
        Envelope::fields(f);
        f("content", &MailRecord::content, serverOnly);
        f("arr_con", &MailRecord::arr_con, serverOnly);
        f("reward", &MailRecord::reward, serverOnly);
        f("con", &MailRecord::con, serverOnly);
    }
};

// All that has been written to a player, by type and key.
struct Mailbox {
    static constexpr auto block = "getAllMail";

    struct Lists {
        BindableArray<MailRecord> system, talks, guild, activity, feedback = emptyFeedback();

        static BindableArray<MailRecord> emptyFeedback();
        static void fields(auto& f)
        {
            f("0", &Lists::system);
            f("1", &Lists::talks);
            f("3", &Lists::guild);
            f("4", &Lists::activity);
            f("5", &Lists::feedback);
        }
    };
    Lists mail;
    std::int64_t written = 0; // letters so far, for their keys

    BindableArray<MailRecord>& of(MSG_TYPE type);
    const BindableArray<MailRecord>& of(MSG_TYPE type) const { return const_cast<Mailbox*>(this)->of(type); }
    std::size_t count() const;

    // Files what has come or was sent; what a talk holds already stays in it. A full mailbox lets go of the oldest that
    // is read and has nothing in it.
    MailRecord& file(const std::string& key, Envelope fresh);
    // The same for the player's own words. They make nothing unread, and leave unread what he hasn't read.
    MailRecord& fileOwn(const std::string& key, Envelope said);

    static void fields(auto& f)
    {
        f("mail", &Mailbox::mail);
        f("written", &Mailbox::written, serverOnly);
    }
};

// ---- What both sides say to each other

// The push of something new. Its texts are complete, without places to fill.
struct MailNews {
    MSG_TYPE type = MSG_TYPE::SYSTEM;
    std::string uid; // its key
    std::string preview, content;
    std::string img, name;
    int fn = 0, reward_fn = 0;
    std::string sender;

    MailNews() = default;
    MailNews(std::string key, const Envelope& it, std::string words);
    Envelope envelope(std::int64_t date) const;

    static void fields(auto& f)
    {
        f("type", &MailNews::type);
        f("uid", &MailNews::uid, needed);
        f("preview", &MailNews::preview);
        f("content", &MailNews::content);
        f("img", &MailNews::img, orZero);
        f("name", &MailNews::name);
        f("fn", &MailNews::fn);
        f("reward_fn", &MailNews::reward_fn);
        f("sender", &MailNews::sender, orZero);
    }
};

// One letter or talk.
struct MailRef {
    std::string mail; // its key
    MSG_TYPE type = MSG_TYPE::MAIL;

    static void fields(auto& f)
    {
        f("mail", &MailRef::mail, needed);
        f("type", &MailRef::type);
    }
    bool operator==(const MailRef&) const = default;
};

// What stands in it. The envelope travels along.
struct MailContent {
    std::string mail;
    MSG_TYPE type = MSG_TYPE::SYSTEM;
    std::int64_t date = 0;
    int fn = Envelope::read;
    std::optional<int> reward_fn; // none: as the mailbox has it
    std::string preview;
    std::vector<std::string> arr_pre;
    std::string content;
    std::vector<std::string> arr_con;
    Items reward;
    std::vector<MailMessage> con;

    static void fields(auto& f)
    {
        f("mail", &MailContent::mail);
        f("type", &MailContent::type);
        f("date", &MailContent::date);
        f("fn", &MailContent::fn);
        f("reward_fn", &MailContent::reward_fn);
        f("preview", &MailContent::preview);
        f("arr_pre", &MailContent::arr_pre);
        f("content", &MailContent::content);
        f("arr_con", &MailContent::arr_con);
        f("reward", &MailContent::reward);
        f("con", &MailContent::con);
    }
};

struct WriteMail {
    std::string content;
    MSG_TYPE type = MSG_TYPE::MAIL;
    std::string fid; // a uid, or one of feedbackTalks

    std::string fname; // whose uid it is, for an answer that doesn't say so; it doesn't travel

    static void fields(auto& f)
    {
        f("content", &WriteMail::content, needed);
        f("type", &WriteMail::type);
        f("fid", &WriteMail::fid, needed);
    }
};

// The answer to a message: how the talk looks now.
struct MailSent : Envelope {
    Value mail; // the letter's own number, or the talk's key; nobody reads it
    std::string content;

    static void fields(auto& f)
    {
        f("mail", &MailSent::mail);
        f("fname", &MailSent::fname);
        f("date", &MailSent::date);
        f("type", &MailSent::type);
        f("content", &MailSent::content);
        f("fimg", &MailSent::fimg);
        f("fn", &MailSent::fn);
        f("preview", &MailSent::preview);
        f("sender", &MailSent::sender);
        f("reward_fn", &MailSent::reward_fn);
    }
};

// The keys of what is to go, by type.
struct DeleteMail {
    std::map<int, std::vector<std::string>> mail_json;
    static void fields(auto& f) { f("mail_json", &DeleteMail::mail_json, needed); }
};

struct TakeThings : MailRef {
    std::optional<std::string> itemid; // none means all of them

    static void fields(auto& f)
    {
        MailRef::fields(f);
        f("itemid", &TakeThings::itemid);
    }
};
struct MailReward {
    int reward_fn = Envelope::taken;
    Items reward;

    static void fields(auto& f)
    {
        f("reward_fn", &MailReward::reward_fn);
        f("reward", &MailReward::reward);
    }
};

// A part of a list.
struct AskMail {
    MSG_TYPE type = MSG_TYPE::MAIL;
    std::size_t start = 0, num = mostMail;

    static void fields(auto& f)
    {
        f("type", &AskMail::type);
        f("start", &AskMail::start);
        f("num", &AskMail::num);
    }
};
struct SomeMail {
    std::size_t count = 0; // of the whole list
    std::map<std::string, MailRecord> mail;

    static void fields(auto& f)
    {
        f("count", &SomeMail::count);
        f("mail", &SomeMail::mail);
    }
};

// Somebody whom the player may write to.
struct Friend : PlayerPicture {
    std::string id; // his uid
    std::string fname;
    int type = 1; // 2 stands for the whole guild
    std::string color;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("id", &Friend::id);
        f("fname", &Friend::fname);
        f("type", &Friend::type);
        f("color", &Friend::color);
    }
};
struct AskFriends {
    std::optional<int> refresh;
    static void fields(auto& f) { f("refresh", &AskFriends::refresh); }
};
// Those in his social network who don't play yet.
struct OtherFriends {
    int count = 0;
    static void fields(auto& f) { f("count", &OtherFriends::count); }
};
struct Friends {
    std::map<std::string, Friend> friends_game;
    std::optional<OtherFriends> friends_no_user;

    static void fields(auto& f)
    {
        f("friends_game", &Friends::friends_game);
        f("friends_no_user", &Friends::friends_no_user);
    }
};

// ---- What they change

// What is opened is read.
void openMail(Ledger& me, const MailRef& which, const MailContent& held);
// Talks with the game masters lose their messages and stay; everything else goes. What still holds things can't.
void deleteMail(Ledger& me, const DeleteMail& order);
void takeThings(Ledger& me, const TakeThings& letter, const MailReward& got);

}
