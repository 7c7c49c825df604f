#pragma once

#include <string>

namespace vq
{

// The text key for the name of whoever leads a team: "H12" is a hero, all others are creeps.
inline std::string fighterNameKey(const std::string& id)
{
    return (id.starts_with('H') ? "hero_name_" : "creeps_name_") + id;
}

}
