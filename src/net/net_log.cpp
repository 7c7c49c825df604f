/*
 * Pairs replies with requests by id to work out the time between them, and gathers both kinds of
 * note in one batch.
 */
#include "net/net_log.h"

#include "core/value.h"

namespace vq
{

namespace
{
constexpr std::size_t batch = 50;
}

void NetLog::sent(std::string_view method, std::string_view uid, std::string_view id, double time)
{
    add(Value{{"method", method}, {"uid", uid}, {"zzid", id}, {"send_time", time}}.dump());
    // Entered after the note, since add() may empty the map when it hands over a batch, and this
    // request must outlast that.
    open_.emplace(id, time);
}

void NetLog::received(std::string_view method, std::string_view uid, std::string_view id, double time)
{
    // A request that went out with the last batch is no longer known.
    const auto start = open_.find(id);
    const double spent = start == open_.end() ? -1 : time - start->second;
    add(Value{{"method", method}, {"uid", uid}, {"zzid", id}, {"recv_time", time}, {"spend_time", spent}}.dump());
}

void NetLog::add(std::string note)
{
    if (notes_.size() >= batch) {
        const std::string full = Value(std::exchange(notes_, {})).dump();
        open_.clear();
        report_(full);
    }
    notes_.push_back(std::move(note));
}

}
