/*
 * Reads and writes whole files through POSIX handles that close themselves on every way out.
 * Reading checks kind and size on the opened handle before it allocates anything. Replacing writes
 * a neighbour file, flushes it and renames it over the old one, so the order of these steps is
 * what keeps the old content intact until the new one is complete.
 */
#include "core/files.h"

#include "core/errors.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

namespace vq
{

namespace
{

// Call it right after the call that failed, as others may overwrite errno.
[[noreturn]] void fail(const char* what, const std::filesystem::path& file)
{
    throw Error(fmt::format("{} {}: {}", what, file.string(), std::strerror(errno)));
}

class OpenFile
{
public:
    OpenFile(const std::filesystem::path& path, int flags, mode_t mode = 0)
        : handle_(::open(path.c_str(), flags | O_CLOEXEC, mode))
    {
        if (handle_ < 0)
            fail("can't open", path);
    }
    OpenFile(const OpenFile&) = delete;
    ~OpenFile() { ::close(handle_); }
    operator int() const { return handle_; }

private:
    int handle_;
};

void writeWhole(const std::filesystem::path& path, std::string_view bytes, mode_t mode)
{
    const OpenFile file(path, O_WRONLY | O_CREAT | O_TRUNC, mode);
    while (!bytes.empty()) {
        const ssize_t wrote = ::write(file, bytes.data(), bytes.size());
        if (wrote < 0 && errno != EINTR)
            fail("can't write", path);
        bytes.remove_prefix(wrote < 0 ? 0 : static_cast<std::size_t>(wrote));
    }
    // The bytes must be on disk before the caller renames the file, or a power cut could leave the
    // new name with missing content.
    if (::fsync(file) != 0)
        fail("can't write", path);
}

}

std::string readFile(const std::filesystem::path& path)
{
    // A pipe would make us wait for a writer.
    const OpenFile file(path, O_RDONLY | O_NONBLOCK);
    struct stat about {
    };
    if (::fstat(file, &about) != 0)
        fail("can't read", path);
    if (!S_ISREG(about.st_mode) || static_cast<std::uintmax_t>(about.st_size) > largestFile)
        throw Error(fmt::format("{} is no file, or too large", path.string()));

    std::string bytes(static_cast<std::size_t>(about.st_size), '\0');
    std::size_t filled = 0;
    while (filled < bytes.size()) {
        const ssize_t got = ::read(file, bytes.data() + filled, bytes.size() - filled);
        if (got < 0 && errno != EINTR)
            fail("can't read", path);
        // The file shrank since fstat. The loop ends here and the resize below cuts off the
        // unfilled zeros.
        if (got == 0)
            break;
        filled += got < 0 ? 0 : static_cast<std::size_t>(got);
    }
    bytes.resize(filled);
    return bytes;
}

void replaceFile(const std::filesystem::path& file, std::string_view bytes, FileRights rights)
{
    // It lies in the same directory because a rename replaces a file in one step only within one
    // file system.
    const std::filesystem::path aside = file.string() + ".new";
    std::error_code ignored;
    std::filesystem::remove(aside, ignored); // O_CREAT would leave an old file its rights
    try {
        writeWhole(aside, bytes, rights == FileRights::ownerOnly ? 0600 : 0644);
        std::filesystem::rename(aside, file);
    } catch (...) {
        std::filesystem::remove(aside, ignored);
        throw;
    }
    ::fsync(OpenFile(file.has_parent_path() ? file.parent_path() : ".", O_RDONLY | O_DIRECTORY));
}

}
