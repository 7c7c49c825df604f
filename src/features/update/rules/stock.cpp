/*
 * Compares a file list with what the device holds, and tidies and flushes the folder of the new
 * pack. takeStock counts what is here, takes right files along from the release in force, and
 * lists the rest as missing. Stock::gathered names what belongs into the new pack; removeOthers
 * deletes what its set doesn't name, so the stocks of parts that share a folder have to be added
 * up first.
 */
#include "update/rules/stock.h"

#include "core/digest.h"
#include "core/errors.h"
#include "core/files.h"

#include <fcntl.h>
#include <ranges>
#include <unistd.h>

namespace vq
{

namespace fs = std::filesystem;

namespace
{

bool isRight(const fs::path& place, const ListedFile& file)
{
    std::error_code none;
    if (!fs::is_regular_file(place, none) || fs::file_size(place, none) != file.size)
        return false;
    bool right = false;
    guard("downloaded file", [&] { right = md5(readFile(place)) == file.md5; });
    return right;
}

// Both names may share the bytes: a file is never written to, only replaced.
bool takeAlong(const fs::path& from, const fs::path& to)
{
    std::error_code failed;
    fs::create_directories(to.parent_path(), failed);
    // Frees the name for the link. Removing also leaves the bytes alone that another pack may
    // share under its own name. Each call resets the error, so the link's result decides whether a
    // copy is tried.
    fs::remove(to, failed);
    fs::create_hard_link(from, to, failed);
    return !failed || fs::copy_file(from, to, failed);
}

bool isElsewhere(const ListedFile& file, const std::string& name, const Places& places)
{
    const auto shipped = places.shipped ? places.shipped->read(name) : std::nullopt;
    return (shipped && shipped->size() == file.size && md5(*shipped) == file.md5) ||
           (!places.downloaded.empty() && isRight(places.downloaded / name, file));
}

// Folders before what lies in them.
std::vector<fs::path> allBelow(const fs::path& folder)
{
    // Gathered in full first, so that callers can delete entries without disturbing a running
    // iterator.
    std::vector<fs::path> all;
    std::error_code none;
    for (const auto& entry : fs::recursive_directory_iterator(folder, none))
        all.push_back(entry.path());
    return all;
}

}

void Stock::add(const Stock& other)
{
    missing.insert(missing.end(), other.missing.begin(), other.missing.end());
    here += other.here;
    needed += other.needed;
    gathered.insert(other.gathered.begin(), other.gathered.end());
}

Stock takeStock(const FileList& list, const std::string& part, const Places& places)
{
    Stock stock;
    for (const ListedFile& file : list) {
        const std::string name = file.nameIn(part);
        if (name.empty())
            continue; // for other programs
        const fs::path place = places.gathered / name;
        bool isHere = isRight(place, file);
        if (!isHere && isElsewhere(file, name, places)) {
            // Not noted in gathered, so removeOthers clears away whatever lies at its place in the
            // new pack.
            stock.here += file.size;
            continue;
        }
        isHere = isHere || (!places.inForce.empty() && isRight(places.inForce / name, file) &&
                            takeAlong(places.inForce / name, place));
        // Noted even when it is missing.
        stock.gathered.insert(place);
        (isHere ? stock.here : stock.needed) += file.size;
        if (!isHere)
            stock.missing.push_back({file, place});
    }
    return stock;
}

void removeOthers(const std::set<fs::path>& files, const fs::path& folder)
{
    std::error_code none;
    // Backwards, a folder's files go before the folder: "atlas/hub.zst", then "atlas". A folder
    // that still holds a wanted file isn't empty, so its removal fails and it stays.
    for (const fs::path& place : allBelow(folder) | std::views::reverse)
        if (!files.contains(place) || fs::is_directory(place, none))
            fs::remove(place, none); // a folder only when it is empty
}

void settle(const fs::path& folder)
{
    std::vector<fs::path> all = allBelow(folder);
    // The iterator doesn't yield the folder itself, whose own entries need flushing too.
    all.push_back(folder);
    std::error_code none;
    for (const fs::path& place : all)
        if (const int file = ::open(place.c_str(), O_RDONLY | O_CLOEXEC); file >= 0) {
            const bool isKept = ::fsync(file) == 0 || fs::is_directory(place, none); // not every disk settles folders
            ::close(file);
            if (isKept)
                continue;
            fs::remove(place, none); // it would still look right until the machine starts anew
            throw Error(fmt::format("the disk doesn't keep {}", place.string()));
        }
}

}
