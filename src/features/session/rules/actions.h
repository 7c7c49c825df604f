#pragma once

#include "session/rules/agreed.h"
#include "session/rules/session.h"

// The way into the game, and what the client keeps on the server or tells it of itself.

namespace vq
{

// A new player says which lord he wants to be.
struct Enter {
    std::optional<int> lord;
    static void fields(auto& f) { f("lord", &Enter::lord); }
};

// One value of a type. Without a key, all values of the type are dropped. A switch is kept without a key, too: `type`
// is its number, and `fn` how it stands.
struct KeptEntry {
    std::string type;
    std::optional<std::string> key;
    std::optional<std::string> value; // as text
    std::optional<int> fn;

    static void fields(auto& f)
    {
        f("type", &KeptEntry::type, needed);
        f("key", &KeptEntry::key);
        f("value", &KeptEntry::value);
        f("fn", &KeptEntry::fn);
    }
};

struct FaultReport {
    std::string error_msg, version;
    std::optional<std::string> uid;
    int error_level = 0, world = 1, device = 2;

    static void fields(auto& f)
    {
        f("error_msg", &FaultReport::error_msg, needed);
        f("version", &FaultReport::version);
        f("uid", &FaultReport::uid);
        f("error_level", &FaultReport::error_level);
        f("world", &FaultReport::world);
        f("device", &FaultReport::device);
    }
};

// Notes for whoever works on the game.
struct ClientNotes {
    Value data_json;
    static void fields(auto& f) { f("data_json", &ClientNotes::data_json, needed); }
};

}

namespace vq::action
{

// Each kind of account has a form of its own, of which a server reads what it needs.
inline constexpr Agreed<Value, LoginReply> signIn{"IndexAction.index"};
// The basic information, to which all features add.
inline constexpr Agreed<Enter, Value> enter{"IndexAction.run"};

inline constexpr Agreed<KeptEntry> keepEntry{"UserAction.setClientData"};
inline constexpr Agreed<KeptEntry> dropEntry{"UserAction.delClientData"};

inline constexpr Agreed<FaultReport> reportFault{"ClientAction.setClientData"};
inline constexpr Agreed<ClientNotes> noteBeginning{"ClientAction.loadingLog"}; // how far a new player has come
inline constexpr Agreed<ClientNotes> noteTimes{"ClientAction.setActLog"};      // of requests

}
