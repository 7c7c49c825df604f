#pragma once

#include "core/packs.h"
#include "update/rules/release.h"

#include <map>

namespace vq
{

// Works out what an update or a part of the large pack still lacks. Each file is known by its digest, so whatever was
// downloaded before an interruption stays.

// Where a file that is needed may lie already, and where it shall.
struct Laying {
    const Packs* shipped = nullptr;   // it stays there
    std::filesystem::path downloaded; // the part as it came; it stays there too. Empty for what ships
    std::filesystem::path before;     // the update in force; what is right there is taken along
    std::filesystem::path place;      // the pack that comes to be
};

struct Missing {
    ListedFile file;
    std::filesystem::path place;
};
struct Lacking {
    std::vector<Missing> files;
    std::uint64_t here = 0, needed = 0; // bytes
    int laid = 0;                       // files that lie in the new pack already

    void add(const Lacking& other);
};

// Takes away what is wrong at the new place.
Lacking lackingOf(const FileList& list, const std::string& part, const Laying& laying);

// On the disk, whatever happens to the machine from now on.
void settle(const std::filesystem::path& folder);

}
