#pragma once

#include "core/value.h"

#include <map>
#include <optional>

namespace vq
{

// How long requests take, noted for the server in batches of fifty. Developers switch it on with ENABLE_NET_LOG.
class NetLog
{
public:
    static constexpr std::size_t batch = 50;

    // Each gives the full batch that was gathered before the entry, when there is one.
    std::optional<Value> sent(std::uint64_t id, const std::string& method, const std::string& uid, double time);
    std::optional<Value> received(std::uint64_t id, const std::string& method, const std::string& uid, double time);

private:
    std::optional<Value> add(const Value& entry);

    Value entries_ = Value::array();
    std::map<std::uint64_t, double> open_; // when the requests without an answer went out
};

}
