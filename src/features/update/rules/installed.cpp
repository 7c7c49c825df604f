#include "update/rules/installed.h"

#include "core/files.h"
#include "core/log.h"
#include "core/record.h"

namespace vq
{

namespace
{

namespace fs = std::filesystem;

constexpr const char* state = "update.json";
constexpr const char* mainMarker = "bigFileCache"; // its parts have markers of their own names
constexpr const char* markerEnding = ".dat";
constexpr int mostStarts = 2;

}

std::vector<fs::path> Installed::start(const BuildConfig& config)
{
    updates_ = config.UPDATE_STORAGE_PATH;
    large_ = config.BIGPACK_STORAGE_PATH;
    isFresh_ = std::exchange(isLaid_, false);
    kept_ = {};
    if (std::error_code none; fs::exists(updates_ / state, none))
        guard("update", [this] { kept_ = readRecord<Kept>(Value::parse(readFile(updates_ / state)), state); });

    LaidUpdate& update = kept_.update;
    if (!update.pack.empty() && kept_.starts >= mostStarts) {
        printError("the update {} doesn't start; the game goes on without it", update.pack);
        kept_ = {.leftAlone = update.pack};
        keep();
    } else if (!update.pack.empty()) {
        ++kept_.starts;
        keep();
    }

    std::vector<fs::path> packs;
    for (const std::string& part : parts())
        packs.push_back(downloaded(part));
    if (!update.pack.empty())
        for (const auto& [part, list] : update.lists)
            packs.push_back(updated(update.pack, part));
    for (const std::string& package : update.packages)
        packs.push_back(updated(update.pack, "") / package);
    std::erase_if(packs, [](const fs::path& pack) {
        std::error_code none;
        return !fs::exists(pack, none);
    });
    return packs;
}

void Installed::started()
{
    isLaid_ = false;
    if (std::exchange(kept_.starts, 0) == 0)
        return;
    keep();
    const auto isOld = [this](const fs::path& place) {
        const std::string name = place.stem();
        if (fs::is_directory(place))
            return name != kept_.update.pack;
        return place.extension() == markerEnding && name != "version" &&
               std::ranges::none_of(kept_.update.lists, [&](const auto& list) { return list.second == name; });
    };
    std::error_code none;
    std::vector<fs::path> old;
    for (const auto& entry : fs::directory_iterator(updates_, none))
        if (isOld(entry.path()))
            old.push_back(entry.path());
    for (const fs::path& place : old)
        fs::remove_all(place, none);
}

void Installed::lay(const LaidUpdate& update)
{
    kept_ = {.update = update, .leftAlone = kept_.leftAlone};
    keep();
    isLaid_ = true;
}

std::string Installed::listOf(const std::string& part) const
{
    if (const auto known = kept_.update.lists.find(part); known != kept_.update.lists.end())
        return known->second;
    std::string list;
    if (std::error_code none; !part.empty() && fs::exists(marker(part), none))
        guard("part of the large pack", [&] { list = readFile(marker(part)); });
    return list;
}

void Installed::partIsHere(const std::string& part, const std::string& list) const
{
    replaceFile(marker(part), list);
}

fs::path Installed::updated(const std::string& pack, const std::string& part) const
{
    return updates_ / pack / (part.empty() ? fs::path("res") : fs::path("BigPackage") / part);
}

fs::path Installed::marker(const std::string& part) const
{
    return large_ / ((part == mainPart ? mainMarker : part) + markerEnding);
}

// Those that are here.
std::vector<std::string> Installed::parts() const
{
    std::vector<std::string> found;
    std::error_code none;
    for (const auto& entry : fs::directory_iterator(large_, none))
        if (entry.path().extension() == markerEnding)
            found.push_back(entry.path().stem() == mainMarker ? mainPart : entry.path().stem().string());
    std::ranges::sort(found);
    return found;
}

void Installed::keep() const
{
    guard("update", [this] { replaceFile(updates_ / state, writeRecord(kept_).dump()); });
}

}
