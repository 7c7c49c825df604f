/*
 * Finds out which files of a list have still to be fetched for a new pack. lackingOf looks in the
 * new pack, then in the shipped packs and the downloaded part, and last in the update before, from
 * which a right file is linked or copied. A file counts when its size and its MD5 both fit the
 * list, so an interrupted download goes on where it stopped. settle flushes what was laid.
 */
#include "update/rules/laying.h"

#include "core/digest.h"
#include "core/files.h"

#include <fcntl.h>
#include <unistd.h>

namespace vq
{

namespace fs = std::filesystem;

namespace
{

bool isRight(const fs::path& place, const ListedFile& file)
{
    std::error_code none;
    // The size is compared first, which spares reading and hashing a file that was cut short.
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
    fs::create_hard_link(from, to, failed);
    return !failed || fs::copy_file(from, to, failed);
}

}

void Lacking::add(const Lacking& other)
{
    files.insert(files.end(), other.files.begin(), other.files.end());
    here += other.here;
    needed += other.needed;
    laid += other.laid;
}

Lacking lackingOf(const FileList& list, const std::string& part, const Laying& laying)
{
    Lacking lacking;
    for (const ListedFile& file : list) {
        const std::string name = file.nameIn(part);
        if (name.empty())
            continue; // for other programs
        const fs::path place = laying.place / name;
        bool isHere = isRight(place, file);
        if (!isHere) {
            std::error_code none;
            // A link or a plain copy fails when the name is taken, so takeAlong below needs this
            // place empty.
            fs::remove_all(place, none);
            const auto shipped = laying.shipped ? laying.shipped->read(name) : std::nullopt;
            if ((shipped && shipped->size() == file.size && md5(*shipped) == file.md5) ||
                (!laying.downloaded.empty() && isRight(laying.downloaded / name, file))) {
                // The file stays where it is: its bytes count as here, but laid doesn't grow.
                lacking.here += file.size;
                continue;
            }
            isHere =
                !laying.before.empty() && isRight(laying.before / name, file) && takeAlong(laying.before / name, place);
        }
        lacking.laid += isHere;
        (isHere ? lacking.here : lacking.needed) += file.size;
        if (!isHere)
            lacking.files.push_back({file, place});
    }
    return lacking;
}

void settle(const fs::path& folder)
{
    std::error_code none;
    for (const auto& entry : fs::recursive_directory_iterator(folder, none))
        if (const int file = ::open(entry.path().c_str(), O_RDONLY | O_CLOEXEC); file >= 0) {
            ::fsync(file);
            ::close(file);
        }
}

}
