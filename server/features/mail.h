#pragma once

#include "mail/rules/actions.h"
#include "server/engine/actions.h"

namespace vq::server
{

// What the game itself writes to a player. Its texts are keys or finished texts.
//
//     sendLetter(call, uid, {.subject = "mail_arena_subject",
//                            .content = "mail_arena_content", // "You stand in place {1} of the {2}."
//                            .words = {std::to_string(place), "word_ARENA"},
//                            .things = {{"D", 50}}});
struct Letter {
    MSG_TYPE type = MSG_TYPE::SYSTEM; // or GROUP, ACTIVITY
    std::string subject;              // has no places to fill
    std::string content;
    std::vector<std::string> words; // for the places of the content: keys, numbers, names (see `asName`)
    Items things;                   // wait in the letter until he takes them
};

// Reaches him at once when he is there, and waits for him when he isn't. Invented lords read no letters.
void sendLetter(Call& call, const std::string& uid, const Letter& letter);

// A name that a player has thought of, among the words of a letter: it looks the same, but no client finds a text under
// it.
std::string asName(std::string name);

// All who really play here, and some lords whom nobody plays: the same ones every time.
std::vector<std::string> friendsOf(Call& call);

// What one player says to another, in the talk that both have with each other. An invented lord may answer.
void sendMessage(Call& call, const std::string& from, const std::string& to, const std::string& words);

}
