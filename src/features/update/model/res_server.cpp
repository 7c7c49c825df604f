/*
 * Asks the resource server for the version file, the file lists and the files themselves, and
 * turns each outcome into an UpdateFault for the caller. The version file and the lists are stored
 * on disk first and read back with the update key, so the caller gets parsed data. askVersion has
 * to come first: it may lengthen RES_SERVER_URL, from which askList and fetch build their
 * addresses.
 */
#include "update/model/res_server.h"

#include "core/files.h"
#include "core/log.h"

namespace vq
{

namespace
{

constexpr std::uint64_t largestList = 16 << 20, largestVersion = 1 << 20; // bytes
constexpr double shortPatience = 10, longPatience = 60;                   // seconds for a version file, and for a list
constexpr int mostNewer = 5;
constexpr const char* versionAsked = "asked"; // until it is read

// The status is looked at before the way the transfer ended: a 404 or 410 is `gone`, whatever
// reply.end says. What fits no other case counts as a plain failed download.
UpdateFault faultOf(const HttpReply& reply)
{
    using End = HttpReply::End;
    constexpr int notFound = 404, goneForGood = 410;
    if (reply.ok())
        return UpdateFault::none;
    if (reply.status == notFound || reply.status == goneForGood)
        return UpdateFault::gone;
    return reply.end == End::wrong       ? UpdateFault::wrong
           : reply.end == End::garbled   ? UpdateFault::garbled
           : reply.end == End::unwritten ? UpdateFault::unwritten
                                         : UpdateFault::download;
}

// As it stands in an address.
std::string encoded(std::string_view path)
{
    // Slashes stay, so folders survive, and the bytes outside the kept set are coded one by one:
    // "a b/c.png" becomes "a%20b/c.png". The sign is unsigned because std::isalnum isn't defined
    // for negative values.
    std::string text;
    for (const unsigned char sign : path)
        if (std::isalnum(sign) || std::string_view("/-_.~").find(static_cast<char>(sign)) != std::string_view::npos)
            text += static_cast<char>(sign);
        else
            text += fmt::format("%{:02X}", sign);
    return text;
}

void tell(const HttpDownload& what, const HttpReply& reply)
{
    if (!reply.ok())
        printInfo("{} can't be had: {}", what.url, reply.fault.empty() ? std::to_string(reply.status) : reply.fault);
}

}

ResServer::ResServer(Device& device, int atOnce) : device_(device), downloads_(*device.http, atOnce) {}

void ResServer::askVersion(Heard<VersionFile> heard)
{
    const std::string& name = device_.config.UPDATE_FILE;
    // A new address each time, so that no cache on the way answers with an older version.
    const HttpDownload what{.url = fmt::format("{}{}{}?v={:.0f}{}", device_.config.RES_SERVER_URL, name,
                                               descriptorEnding, device_.clock.now(), ++device_.requests),
                            .file = device_.installed.fileList(versionAsked),
                            .stallLimit = shortPatience,
                            .timeLimit = shortPatience,
                            .sizeLimit = largestVersion};
    downloads_.fetch(what, [this, what, heard = std::move(heard)](const HttpReply& reply) {
        tell(what, reply);
        if (reply.ok())
            return readVersion(heard);
        // Apart from `unwritten`, the cause doesn't matter here: even a 404 is told as noVersion,
        // not as `gone`.
        heard(faultOf(reply) == UpdateFault::unwritten ? UpdateFault::unwritten : UpdateFault::noVersion, {});
    });
}

void ResServer::readVersion(const Heard<VersionFile>& heard)
{
    std::optional<VersionFile> version;
    guard("version file", [&] {
        version = readVersionFile(readFile(device_.installed.fileList(versionAsked)), device_.config.UPDATE_KEY);
    });
    if (!version)
        return heard(UpdateFault::badVersion, {});
    if (version->engineVersion >= device_.config.PKG_VERSION)
        return heard(UpdateFault::none, *version);
    // Five steps into the folder are taken, and the sixth answer that is too old ends the search,
    // so it can't go round forever.
    if (++newer_ > mostNewer)
        return heard(UpdateFault::noVersion, {});
    device_.config.RES_SERVER_URL += "HighVersion/";
    askVersion(heard);
}

void ResServer::askList(const std::string& name, Heard<FileList> heard)
{
    const auto place = device_.installed.fileList(name);
    const auto read = [this, name, place] { return readFileList(readFile(place), name, device_.config.UPDATE_KEY); };
    // A list on disk is answered at once, before askList returns, so callers must have their
    // counters ready. One that can't be read falls through and is downloaded to the same place.
    if (std::error_code none; std::filesystem::exists(place, none)) {
        FileList list;
        if (guard("file list", [&] { list = read(); }))
            return heard(UpdateFault::none, list);
    }
    const HttpDownload what{.url = device_.config.RES_SERVER_URL + name + descriptorEnding,
                            .file = place,
                            .timeLimit = longPatience,
                            .sizeLimit = largestList,
                            .isCompressed = true};
    downloads_.fetch(what, [what, read, heard = std::move(heard)](const HttpReply& reply) {
        tell(what, reply);
        UpdateFault fault = faultOf(reply);
        FileList list;
        if (fault == UpdateFault::none && !guard("file list", [&] { list = read(); })) {
            // An unreadable list doesn't stay, so the next call goes straight to the server
            // instead of trying it again.
            std::error_code none;
            std::filesystem::remove(what.file, none);
            fault = UpdateFault::garbled;
        }
        heard(fault, list);
    });
}

void ResServer::fetch(const ListedFile& file, const std::filesystem::path& place, std::function<void(UpdateFault)> done,
                      Http::Progress progress)
{
    // The md5 serves twice: in the address it gives changed contents a new one, which a cache
    // can't confuse with the old, and as digest it tells the download what has to arrive.
    const HttpDownload what{.url =
                                fmt::format("{}{}?v={}", device_.config.RES_SERVER_URL, encoded(file.origin), file.md5),
                            .file = place,
                            .digest = file.md5,
                            .sizeLimit = file.size,
                            .isCompressed = file.compressed};
    downloads_.fetch(
        what,
        [what, done = std::move(done)](const HttpReply& reply) {
            tell(what, reply);
            done(faultOf(reply));
        },
        std::move(progress));
}

}
