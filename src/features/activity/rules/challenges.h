#pragma once

#include "core/record.h"

// The list of what can be won again and again: arenas, towers, expeditions, bosses, the guild war. Each is a feature of
// its own; the list only says whether it is open, and until when.

namespace vq
{

// One of them, as servers tell it.
struct ActivityEntry {
    enum State { locked, open, closed };

    std::string key; // of its row in the unlock table: "WORLDBOSS"
    int state = open;
    int lv = 1;                            // from which on it is open
    std::optional<std::int64_t> last_time; // seconds left, as of the answer
    std::optional<int> fn;                 // 1: open, but nobody can enter now
    Value time;                            // what only some of them tell: the phase of a war, the hours of bosses
    std::optional<std::int64_t> revive_time;

    static void fields(auto& f)
    {
        f("key", &ActivityEntry::key, needed);
        f("open", &ActivityEntry::state);
        f("lv", &ActivityEntry::lv);
        f("last_time", &ActivityEntry::last_time, within(0, 1'000'000'000));
        f("fn", &ActivityEntry::fn);
        f("time", &ActivityEntry::time);
        f("revive_time", &ActivityEntry::revive_time, within(0, 1'000'000'000));
    }
};
struct ActivityEntryList {
    std::map<std::string, ActivityEntry> data; // by the server's own numbers
    static void fields(auto& f) { f("data", &ActivityEntryList::data); }
};

// What all of that means for one lord.
struct Challenge {
    enum class State { open, full, closed, locked }; // `full`: it runs, but nobody can enter now

    State state = State::open;
    int level = 1;                     // that opens a locked one
    std::optional<std::int64_t> until; // on the server's clock
    std::string words;                 // what comes then, or why a closed one is closed
    bool fights = false;               // a boss is up

    bool isOpen() const { return state == State::open; }
};
struct ChallengedLord {
    int level = 1, needed = 1; // his, and the one that opens it
    bool isMember = false;     // of a guild
};
// `told` is when the server said it.
Challenge challengeOf(const ActivityEntry& entry, const ChallengedLord& lord, std::int64_t told, std::int64_t now);

}
