#pragma once

#include <nlohmann/json.hpp>

namespace vq
{

// Whatever comes from or goes to a server, a table or a file, before it becomes a typed record.
using Value = nlohmann::json;

}
