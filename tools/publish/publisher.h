#pragma once

#include "core/value.h"

#include <filesystem>
#include <string>

namespace vq
{

// Turns a pack into what players get: the package for the stores, and the folder that the resource server hands out.
struct Release {
    std::filesystem::path pack;     // as the build has made it
    std::filesystem::path server;   // the folder for the resource server, its last release included
    std::filesystem::path small;    // the package for the stores, without the large pack; none is made without it
    std::string secret;             // signs it
    std::string label = "1";        // what players read behind the program's version
    Value parts;                    // of the large pack; see large_pack.json
    Value config = Value::object(); // of the package, over that of the pack
    std::vector<std::filesystem::path> packages; // zip archives that are laid over all else
    Value offer = Value::object();               // what the version file says besides: {"noWifiMaxSize": 500}
};

void publish(const Release& release);

}
