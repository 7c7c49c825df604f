#pragma once

#include "server/engine/texts.h"
#include "server/features/chat/notices.h"

// What was said and announced lately, and how those who are there hear of it.

namespace vq::server
{

// Somebody's own words, or a notice. What a lord whom nobody plays says is kept as the key of a text, so that everybody
// reads it in his own language.
struct ChatLine {
    ChatRecord record;
    Value matter = Value::object(); // the notice's fields, beside those of every record
    std::string key, about;         // the text, and who fills its place {1}

    static void fields(auto& f)
    {
        f("record", &ChatLine::record), f("matter", &ChatLine::matter), f("key", &ChatLine::key);
        f("about", &ChatLine::about);
    }
};

// The world has one, and each guild has one under its own name.
struct ChatBoard {
    static constexpr auto block = "chatBoard";

    std::vector<ChatLine> words, notices; // the newest last
    std::int64_t last = 0;                // when something was put there; no two lines have the same moment

    static void fields(auto& f)
    {
        f("words", &ChatBoard::words), f("notices", &ChatBoard::notices), f("last", &ChatBoard::last);
    }
};
ChatBoard& boardOf(Call& call, std::int64_t gid);

// Who is on the line, and in which language he reads.
struct ChatReaders {
    static constexpr auto block = "chatReaders";
    std::map<std::string, std::string> languages;
    static void fields(auto& f) { f("languages", &ChatReaders::languages); }
};

// Puts a line on the board, with its moment and what the caller's lord is called, and tells it to all who are there.
// Gives it as it stands there. Without texts it must have no key.
const ChatLine& publish(Call& call, std::int64_t gid, ChatLine line, Texts* texts = nullptr);
// A line as one reader hears it.
ChatRecord toldIn(const std::string& language, const ChatLine& line, Texts* texts);

// ---- Lords whom nobody plays (talk.cpp)

// One of them may have something to say to a notice, or to a player's words.
void letComment(Call& call, SYSTEM_MSG_TYPE about, std::int64_t gid);
// Lets them say what they would have said since somebody last looked.
void letTalk(Call& call, Texts& texts);
void addTalk(Actions& actions);

}
