/*
 * Keeps a stack of packs, each a folder or a zip archive, and searches it from the front, where
 * newly opened places go. Opening a pack lists its names once; has() and list() answer from these
 * names, and tryCopies() reads the contents. A mutex guards the stack, while the packs are const
 * and held by shared pointers, so a reader can finish with one that has just been replaced.
 */
#include "core/packs.h"

#include "core/files.h"
#include "core/log.h"

#include <zip.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <set>

namespace vq
{

namespace
{

struct CloseZip {
    void operator()(zip_t* archive) const { zip_discard(archive); }
    void operator()(zip_file_t* file) const { zip_fclose(file); }
};

}

struct Packs::Pack {
    std::filesystem::path place;
    std::map<std::string, std::uint64_t, std::less<>> names; // each with its number in the archive
    std::unique_ptr<zip_t, CloseZip> archive;                // none for a folder
    mutable std::mutex reading;                              // an archive serves one reader at a time

    explicit Pack(const std::filesystem::path& from) : place(from)
    {
        if (std::filesystem::is_directory(place))
            openFolder();
        else
            openArchive();
    }

    // Names are relative to the folder and use forward slashes, as in an archive. Their number
    // stays 0, since read() goes by the name here.
    void openFolder()
    {
        using Options = std::filesystem::directory_options;
        for (const auto& entry :
             std::filesystem::recursive_directory_iterator(place, Options::follow_directory_symlink))
            if (entry.is_regular_file())
                names.emplace(entry.path().lexically_relative(place).generic_string(), 0);
    }

    void openArchive()
    {
        int fault = 0;
        archive.reset(zip_open(place.c_str(), ZIP_RDONLY, &fault));
        if (!archive) {
            zip_error_t error;
            zip_error_init_with_code(&error, fault);
            // The message belongs to `error`, so it is copied before zip_error_fini() frees it.
            const std::string text = zip_error_strerror(&error);
            zip_error_fini(&error);
            throw DataError(text);
        }
        const auto count = static_cast<std::uint64_t>(zip_get_num_entries(archive.get(), 0));
        for (std::uint64_t i = 0; i < count; ++i) {
            const char* name = zip_get_name(archive.get(), i, 0);
            if (!name)
                throw DataError(zip_strerror(archive.get()));
            if (!names.emplace(name, i).second)
                throw DataError(fmt::format("it holds {} twice", name));
        }
        // Entries for directories end in a slash. Without them an archive lists files alone, as a
        // folder does.
        std::erase_if(names, [](const auto& entry) { return entry.first.ends_with('/'); });
    }

    std::string read(const std::string& name, std::uint64_t number) const
    {
        if (!archive)
            return readFile(place / name);

        // Taken before `file` is opened, so the entry is also closed while the lock is still held.
        const std::lock_guard lock(reading);
        zip_stat_t about;
        if (zip_stat_index(archive.get(), number, 0, &about) != 0)
            throw DataError(zip_strerror(archive.get()));
        if (!(about.valid & ZIP_STAT_SIZE) || about.size > largestFile)
            throw DataError("it is too large");
        const std::unique_ptr<zip_file_t, CloseZip> file(zip_fopen_index(archive.get(), number, 0));
        if (!file)
            throw DataError(zip_strerror(archive.get()));
        // Asking for one byte more reaches the end, where the checksum is compared.
        std::string bytes(about.size + 1, '\0');
        std::uint64_t filled = 0;
        zip_int64_t got = 0;
        while (filled < bytes.size() && (got = zip_fread(file.get(), &bytes[filled], bytes.size() - filled)) > 0)
            filled += static_cast<std::uint64_t>(got);
        // With a stated size of 5 the buffer has 6 bytes: a sound entry fills 5 and the next read
        // gives 0, while a longer one fills 6 and is refused.
        if (got < 0 || filled != about.size)
            throw DataError("it doesn't unpack to what the archive says");
        bytes.pop_back();
        return bytes;
    }
};

// The pack is built before the lock is taken, so readers don't wait for the disk. If that fails,
// the stack stays as it was, with any older pack of the same place. A known place keeps its
// position when it is opened again.
bool Packs::open(const std::filesystem::path& place)
{
    std::shared_ptr<const Pack> pack;
    try {
        pack = std::make_shared<const Pack>(place);
    } catch (const std::exception& error) {
        printError("the pack {} can't be used: {}", place.string(), error.what());
        return false;
    }
    const std::lock_guard lock(mutex_);
    const auto same = [&](const auto& known) { return known->place == place; };
    if (const auto known = std::find_if(packs_.begin(), packs_.end(), same); known != packs_.end())
        *known = std::move(pack);
    else
        packs_.insert(packs_.begin(), std::move(pack));
    return true;
}

// Both stacks then share the same packs, along with their open archives and reading locks.
void Packs::replaceBy(const Packs& other)
{
    const std::scoped_lock lock(mutex_, other.mutex_);
    packs_ = other.packs_;
}

std::set<std::filesystem::path> Packs::places() const
{
    const std::shared_lock lock(mutex_);
    std::set<std::filesystem::path> found;
    for (const auto& pack : packs_)
        found.insert(pack->place);
    return found;
}

// Channels other than Russia and QQ use FB, and a missing folder is passed over in silence. To
// override the files of `place`, this must come after `place` itself was opened, since the later
// one goes in front.
void Packs::openChannel(const std::filesystem::path& place, std::string_view channel)
{
    const char* variant = channel == "Russia" ? "RU" : channel == "QQ" ? "QQ" : "FB";
    if (const auto own = place / "channels" / variant; std::filesystem::is_directory(own))
        open(own);
}

bool Packs::has(std::string_view name) const
{
    const std::shared_lock lock(mutex_);
    return std::any_of(packs_.begin(), packs_.end(), [&](const auto& pack) { return pack->names.contains(name); });
}

std::vector<std::string> Packs::list(std::string_view prefix) const
{
    const std::shared_lock lock(mutex_);
    // These are views into the packs' names; the result copies them into strings before the lock
    // is released.
    std::set<std::string_view> found;
    // The names are sorted, so those with the prefix lie together, beginning at lower_bound().
    for (const auto& pack : packs_)
        for (auto at = pack->names.lower_bound(prefix); at != pack->names.end() && at->first.starts_with(prefix); ++at)
            found.insert(at->first);
    return {found.begin(), found.end()};
}

// Offers the copies from the front until parse() returns without throwing. It may run several
// times, so it must cope with what a failed try left behind. When no copy works, this returns just
// as it does after a success.
void Packs::tryCopies(std::string_view name, const std::function<void(std::string)>& parse) const
{
    // A copy of the stack, so that parsing may take its time and may itself read from the packs.
    std::shared_lock lock(mutex_);
    const auto packs = packs_;
    lock.unlock();
    for (const auto& pack : packs) {
        const auto found = pack->names.find(name);
        if (found == pack->names.end())
            continue;
        try {
            return parse(pack->read(found->first, found->second));
        } catch (const std::exception& error) {
            printError("{} in {} is left out: {}", name, pack->place.string(), error.what());
        }
    }
}

}
