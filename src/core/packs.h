#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <shared_mutex>
#include <string>
#include <vector>

namespace vq
{

// The stack of packs that tables, texts, layouts, pictures and sounds are read from: shipped, downloaded later,
// updated. A pack is a folder or a zip archive, and a name is a path inside it ("tables/item.json"). Where several
// packs hold a name the upper one wins, and a broken copy gives way to the next lower one.
//
// Only what a pack held when it was opened exists, so no name leads out of it. Any thread may read.
class Packs
{
public:
    // Puts a pack on top. One that is in the stack already is opened anew where it stands, for files that have come
    // since. Tells whether it could be opened; the log says why not.
    bool open(const std::filesystem::path& place);

    // Takes over the stack of another. Who is reading reads on in the old one.
    void replaceBy(const Packs& other);
    std::set<std::filesystem::path> places() const;

    // Some stores have a small pack of their own within a pack, with what differs there. Client and server open it on
    // top of all others.
    void openChannel(const std::filesystem::path& place, std::string_view channel);

    bool has(std::string_view name) const;
    // All names that begin like this, in order.
    std::vector<std::string> list(std::string_view prefix = {}) const;

    // What `parse` makes of the uppermost copy that it doesn't throw at. Nothing when there is none.
    template <class Parse>
    auto load(std::string_view name, Parse&& parse) const
    {
        std::optional<std::invoke_result_t<Parse, std::string>> result;
        tryCopies(name, [&](std::string bytes) { result.emplace(parse(std::move(bytes))); });
        return result;
    }
    std::optional<std::string> read(std::string_view name) const
    {
        return load(name, [](std::string bytes) { return bytes; });
    }

private:
    struct Pack;

    void tryCopies(std::string_view name, const std::function<void(std::string)>& parse) const;

    mutable std::shared_mutex mutex_;
    std::vector<std::shared_ptr<const Pack>> packs_; // the uppermost first
};

}
