#pragma once

#include "core/packs.h"
#include "update/rules/release.h"

#include <set>

namespace vq
{

// Works out what a release or a part of the large pack still lacks. Each file is known by its digest, so whatever was
// downloaded before an interruption, for whichever release, stays.

// Where a file that is needed may lie already.
struct Places {
    const Packs* shipped = nullptr;   // it stays there
    std::filesystem::path downloaded; // the part as it came; it stays there too. Empty for what ships
    std::filesystem::path inForce;    // the release in force; what is right there is taken along
    std::filesystem::path gathered;   // the pack that comes to be, where all else shall lie
};

struct MissingFile {
    ListedFile file;
    std::filesystem::path place;
};

struct Stock {
    std::vector<MissingFile> missing;
    std::uint64_t here = 0, needed = 0;       // bytes
    std::set<std::filesystem::path> gathered; // all that belongs into the new pack, what is missing included

    void add(const Stock& other);
};
Stock takeStock(const FileList& list, const std::string& part, const Places& places);

// Leaves only these files in a folder.
void removeOthers(const std::set<std::filesystem::path>& files, const std::filesystem::path& folder);

// Makes sure that a folder's files are on the disk, even if the machine fails a moment later. Throws when the disk
// doesn't keep one of them, and removes that file.
void settle(const std::filesystem::path& folder);

}
