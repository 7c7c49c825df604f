#include "core/log.h"
#include "server/engine/actions.h"
#include "session/rules/actions.h"

// What the client keeps on the server, and what it tells about itself.

namespace vq::server
{

namespace
{

constexpr std::size_t mostData = 64 << 10; // bytes of one player
constexpr int deepestData = 16;            // it has to fit into a reply that a client still reads
constexpr std::size_t longestReport = 8000;

struct Guide {
    std::string guide_id;
    static void fields(auto& f) { f("guide_id", &Guide::guide_id, needed); }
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

// An entry without a key is a switch; all switches are kept under "state".
void set(Call& call, const KeptEntry& entry)
{
    const std::string type = entry.key ? entry.type : "state";
    Value all = call.mine<ClientData>().get(type);
    if (!all.is_object())
        all = Value::object();
    all[entry.key.value_or(entry.type)] = entry.key ? unpack(entry.value.value_or("")) : Value(entry.fn.value_or(0));
    keep(call, type, all);
}

void remove(Call& call, const KeptEntry& entry)
{
    Value all = call.mine<ClientData>().get(entry.type);
    if (entry.key && all.is_object())
        all.erase(*entry.key);
    else
        all = Value::object();
    keep(call, entry.type, all);
}

void hearReport(Call&, FaultReport report)
{
    report.error_msg.resize(std::min(report.error_msg.size(), longestReport));
    printError("a client reports {}", writeJson(writeRecord(report)));
}

auto hear(const char* news)
{
    return [news](Call&, const ClientNotes& notes) {
        printInfo("{}: {}", news, writeJson(notes.data_json).substr(0, longestReport));
    };
}

}

void addClientData(Actions& actions)
{
    actions.block<ClientData>();
    actions.on(action::keepEntry, set);
    actions.on(action::dropEntry, remove);
    actions.onParam("guide_id", [](Call& call) { keep(call, "task", unpack(call.read<Guide>().guide_id)); });
    actions.onAnybody(action::reportFault, hearReport);
    actions.on(action::noteBeginning, hear("a new player goes on"));
    actions.onAnybody(action::noteTimes, hear("a client timed its requests"));
}

}
