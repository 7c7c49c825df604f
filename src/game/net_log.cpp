/*
 * Gathers one entry per request and per answer, and hands a full batch back only when the next
 * entry, the fifty-first, arrives.
 */
#include "game/net_log.h"

#include <cmath>
#include <utility>

namespace vq
{

std::optional<Value> NetLog::add(const Value& entry)
{
    std::optional<Value> full;
    if (entries_.size() >= batch) {
        full = std::exchange(entries_, Value::array());
        open_.clear();
    }
    // The server takes a list of texts that each hold one entry.
    entries_.push_back(entry.dump());
    return full;
}

std::optional<Value> NetLog::sent(std::uint64_t id, const std::string& method, const std::string& uid, double time)
{
    // Has to come before the start is noted: `add` may clear `open_`, and this request with it.
    auto full = add({{"method", method}, {"uid", uid}, {"zzid", id}, {"send_time", std::floor(time)}});
    open_[id] = time;
    return full;
}

std::optional<Value> NetLog::received(std::uint64_t id, const std::string& method, const std::string& uid, double time)
{
    const auto start = open_.find(id);
    // -1 means that the start is unknown, as when a batch was handed over in between.
    const double spent = start == open_.end() ? -1 : time - start->second;
    return add(
        {{"method", method}, {"uid", uid}, {"zzid", id}, {"recv_time", std::floor(time)}, {"spend_time", spent}});
}

}
