/*
 * Gets pictures by their address and hands them out as textures. `get` looks for a texture in use,
 * then in the folder, and `fetch` asks the server last; reading and decoding run on the workers.
 * Whatever had to be looked for ends in `arrived`, which answers all who asked meanwhile. An entry
 * whose `asked` is set is on its way, and that keeps a second search from starting.
 */
#include "game/server_pictures.h"

#include "core/digest.h"
#include "core/files.h"
#include "core/log.h"

namespace vq
{

namespace
{

constexpr std::size_t largestPicture = 1 << 20; // bytes
constexpr int longestSide = 1024;               // pixels
constexpr double patience = 30;
constexpr std::size_t mostLately = 8 << 20; // bytes

// A broken picture isn't reported: it counts as none.
std::optional<Image> tryRead(const std::string& bytes, Workers& workers)
{
    // Only bad data counts as no picture; other exceptions pass through.
    try {
        Image image = readForeignImage(bytes, longestSide, workers);
        addHalf(image);
        return image;
    } catch (const DataError&) {
        return {};
    }
}

// On a full disk it is fetched again the next time.
void keep(const std::filesystem::path& file, const std::string& bytes)
{
    try {
        replaceFile(file, bytes);
    } catch (const std::exception& error) {
        printError("a picture can't be kept: {}", error.what());
    }
}

Picture pictureOf(std::shared_ptr<const Texture> texture)
{
    // Measured first, because the next line moves the texture away.
    const Size size{static_cast<float>(texture->width()), static_cast<float>(texture->height())};
    return {std::move(texture), {}, size, {0, 0, size.width, size.height}, {}};
}

}

void ServerPictures::get(Owner& owner, const std::string& url, Done done)
{
    Entry& entry = entries_[url];
    if (auto texture = entry.texture.lock()) {
        const Picture picture = pictureOf(std::move(texture));
        return done(&picture);
    }
    const bool isFirst = !entry.asked;
    // The first to ask starts the search; later ones are only bound to it.
    if (isFirst)
        entry.asked = std::make_unique<Asked>();
    entry.asked->bind(owner, std::move(done));
    if (!isFirst)
        return;
    workers_.run(
        own_,
        [this, file = fileOf(url)] {
            // With an error code `exists` doesn't throw, and a folder that can't be read counts as
            // having no file.
            std::error_code ignored;
            return std::filesystem::exists(file, ignored) ? tryRead(readFile(file), workers_) : std::optional<Image>();
        },
        [this, url](const std::optional<std::optional<Image>>& kept) {
            // Whether the job brought no result or a result without a picture, the server is
            // asked.
            if (kept && *kept)
                arrived(url, *kept);
            else
                fetch(url);
        });
}

void ServerPictures::fetch(const std::string& url)
{
    const HttpRequest request{.url = url, .timeLimit = patience, .sizeLimit = largestPicture};
    http_.send(own_, request, [this, url](const HttpReply& reply) {
        if (!reply.ok()) {
            printInfo("no picture from {}: {} {}", url, reply.status, reply.fault);
            return arrived(url, {});
        }
        workers_.run(
            own_,
            [this, file = fileOf(url), bytes = reply.body] {
                // Only bytes that could be read as a picture are kept, so a broken one isn't found
                // in the folder next time.
                std::optional<Image> image = tryRead(bytes, workers_);
                if (image)
                    keep(file, bytes);
                return image;
            },
            [this, url](const std::optional<std::optional<Image>>& image) {
                arrived(url, image.value_or(std::nullopt));
            });
    });
}

void ServerPictures::arrived(const std::string& url, const std::optional<Image>& image)
{
    Entry& entry = entries_[url];
    // Taken out before anybody is told: whoever calls `get` for the same address while being
    // answered then finds the texture, or starts a new search after a failure.
    const auto asked = std::move(entry.asked);
    if (!image) {
        entries_.erase(url);
        return asked->raise(nullptr);
    }
    const auto texture = upload(*image);
    entry.texture = texture;
    lately_.push_back(texture);
    std::size_t bytes = 0;
    for (const auto& each : lately_)
        bytes += each->bytes();
    // The oldest go first: with 5, 3 and 2 MiB the sum is 10, so the 5 goes and 5 remain. A
    // texture that somebody still shows lives on without its place here.
    for (; bytes > mostLately; lately_.pop_front())
        bytes -= lately_.front()->bytes();
    const Picture picture = pictureOf(texture);
    asked->raise(&picture);
    // The new entry survives this even if nobody took the picture, since `texture` still holds it
    // here.
    std::erase_if(entries_, [](const auto& each) { return !each.second.asked && each.second.texture.expired(); });
}

std::filesystem::path ServerPictures::fileOf(const std::string& url) const
{
    return folder_ / sha256(url);
}

std::string pictureUrl(std::string_view given, std::string_view server)
{
    if (given.starts_with("http://") || given.starts_with("https://"))
        return std::string(given);
    if (!given.starts_with('/'))
        return {};
    // Keeps the slash from doubling: "host/" and "/heads/7.png" give "host/heads/7.png".
    if (server.ends_with('/'))
        server.remove_suffix(1);
    return std::string(server).append(given);
}

}
