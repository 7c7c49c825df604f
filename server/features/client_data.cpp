#include "core/log.h"
#include "server/features/features.h"
#include "session/rules/session.h"

// What the client keeps on the server, and what it tells about itself.

namespace vq::server
{

namespace
{

constexpr std::size_t mostData = 64 << 10; // bytes of one player
constexpr int deepestData = 16;            // it has to fit into a reply that a client still reads
constexpr std::size_t longestReport = 8000;

struct Entry {
    std::string type;
    std::string key;
    std::string value;

    static void fields(auto& f)
    {
        f("type", &Entry::type, needed);
        f("key", &Entry::key);
        f("value", &Entry::value);
    }
};

struct Switch {
    std::string fn;
    static void fields(auto& f) { f("fn", &Switch::fn); }
};

struct Guide {
    std::string guide_id;
    static void fields(auto& f) { f("guide_id", &Guide::guide_id, needed); }
};

struct Report {
    std::string error_msg, version, uid;
    int error_level = 0;

    static void fields(auto& f)
    {
        f("error_msg", &Report::error_msg, needed);
        f("version", &Report::version);
        f("uid", &Report::uid);
        f("error_level", &Report::error_level);
    }
};

// When the client's requests went out and came back.
struct Timing {
    std::string data_json;
    static void fields(auto& f) { f("data_json", &Timing::data_json, needed); }
};

// A form turns everything into text. Numbers and records become again what they were.
Value unpack(const std::string& text)
{
    try {
        return parseOutside(text);
    } catch (const DataError&) {
        return text;
    }
}

int depthOf(const Value& value)
{
    int deepest = 0;
    if (value.is_structured())
        for (const Value& each : value)
            deepest = std::max(deepest, 1 + depthOf(each));
    return deepest;
}

void keep(Call& call, const std::string& type, const Value& value)
{
    auto& data = call.mine<ClientData>();
    data.set(type, value);
    call.require(depthOf(value) <= deepestData && writeJson(writeRecord(data)).size() <= mostData);
}

void set(Call& call)
{
    auto entry = call.read<Entry>();
    // The chat's switch for translations comes in a form of its own.
    if (entry.key.empty())
        entry = {"state", entry.type, call.read<Switch>().fn};
    Value all = call.mine<ClientData>().get(entry.type);
    if (!all.is_object())
        all = Value::object();
    all[entry.key] = unpack(entry.value);
    keep(call, entry.type, all);
}

void remove(Call& call)
{
    const auto entry = call.read<Entry>();
    Value all = call.mine<ClientData>().get(entry.type);
    if (!entry.key.empty() && all.is_object())
        all.erase(entry.key);
    else
        all = Value::object();
    keep(call, entry.type, all);
}

void hearReport(Call& call)
{
    auto report = call.read<Report>();
    report.error_msg.resize(std::min(report.error_msg.size(), longestReport));
    printError("a client reports {}", writeJson(writeRecord(report)));
}

void hearTiming(Call& call)
{
    printInfo("a client timed its requests: {}", writeJson(call.read<Timing>().data_json.substr(0, longestReport)));
}

}

void addClientData(Actions& actions)
{
    actions.block<ClientData>();
    actions.on("UserAction.setClientData", set);
    actions.on("UserAction.delClientData", remove);
    actions.onParam("guide_id", [](Call& call) { keep(call, "task", unpack(call.read<Guide>().guide_id)); });
    actions.onAnybody("ClientAction.setClientData", hearReport);
    actions.on("ClientAction.loadingLog", [](Call& call) {
        printInfo("a new player goes on: {}", writeJson(call.read<Timing>().data_json.substr(0, longestReport)));
    });
    actions.onAnybody("ClientAction.setActLog", hearTiming);
}

}
