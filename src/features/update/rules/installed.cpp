/*
 * Keeps the record of which release is in force, which is being gathered and which one worked
 * before, and finds the places of their files. start has to come first, as it sets the folders,
 * the key and the shipped version that other methods use; it also counts a try, which started
 * wipes out once the game runs. gather names a folder for the next release, lay puts that release
 * in force on trial, and giveWay takes it back after too many failed starts. Parts of the large
 * pack are tracked apart, by marker files that hold the name of a file list.
 */
#include "update/rules/installed.h"

#include "core/files.h"
#include "core/log.h"
#include "core/record.h"
#include "update/rules/stock.h"

namespace vq
{

namespace
{

namespace fs = std::filesystem;

constexpr const char* stateFile = "update.json";
constexpr const char* mainMarker = "bigFileCache"; // its parts have markers of their own names
constexpr const char* markerEnding = ".dat";
constexpr int mostLoads = 2;

bool holdsFiles(const fs::path& folder)
{
    std::error_code none;
    return fs::is_directory(folder, none) && !fs::is_empty(folder, none);
}

}

// ---- The release in force

std::vector<fs::path> Installed::start(const BuildConfig& config, const Packs& shipped)
{
    updates_ = config.UPDATE_STORAGE_PATH;
    large_ = config.BIGPACK_STORAGE_PATH;
    key_ = config.UPDATE_KEY;
    shipped_ = shipped.load(shippedVersion, [this](const std::string& text) { return readVersionFile(text, key_); })
                   .value_or(VersionFile());
    // A release laid since the last start makes this one fresh, and the updater then passes over
    // what is offered.
    isFresh_ = std::exchange(isLaid_, false);
    isLoading_ = false;
    state_ = read();
    // This is tested before the new try is counted. After lay the count is 0; two starts that
    // don't get as far as started leave it at 2, and the third gives way.
    if (state_.loads >= mostLoads)
        giveWay();
    loads();

    const InstalledRelease& release = state_.inForce;
    std::vector<fs::path> packs;
    for (const std::string& part : downloadedParts())
        packs.push_back(downloaded(part));
    if (!release.folder.empty()) {
        packs.push_back(placeOf(release, ""));
        for (const std::string& part : release.parts)
            packs.push_back(placeOf(release, part));
        for (const Package& package : release.packages)
            packs.push_back(placeOf(release, "") / package.name);
    }
    std::erase_if(packs, [](const fs::path& pack) {
        std::error_code none;
        return !fs::exists(pack, none);
    });
    return packs;
}

// A release is laid over the packs that shipped. If another program with other packs is here now, the old release's
// files only serve the next one.
Installed::State Installed::read() const
{
    State state;
    if (std::error_code none; fs::exists(updates_ / stateFile, none))
        guard("update", [&] {
            const Value kept = Value::parse(readFile(updates_ / stateFile));
            if (const auto old = kept.find("update"); old != kept.end()) // as earlier programs kept it
                state.gathered.folder = old->value("pack", "");
            else
                state = readRecord<State>(kept, stateFile);
        });
    if (state.shipped != shipped_.hashString) {
        // Only a folder name outlives the change of program; refusals, tries and `before` are
        // dropped. `fuller` refers into `state`, but the name is copied into the new State before
        // that replaces the old.
        const InstalledRelease& fuller = state.inForce.folder.empty() ? state.gathered : state.inForce;
        state = {.shipped = shipped_.hashString, .gathered = {.folder = fuller.folder}};
    }
    if (state.inForce.version.hashString.empty())
        state.inForce.version = shipped_;
    return state;
}

void Installed::giveWay()
{
    printError("the release {} doesn't start; the game goes on without it", state_.inForce.version.resVersion);
    // `before` tells the two cases apart, for lay sets it and started clears it. While it is
    // there, the release is still on trial, and a failure makes its offer a refused one.
    if (!state_.before) { // it has worked before, so it is gathered again to replace what is damaged
        state_.gathered = state_.inForce;
    } else {
        state_.refused.push_back(state_.inForce.version.offer());
        if (state_.gathered.folder.empty()) // what is right in it serves the next
            state_.gathered.folder = state_.inForce.folder;
    }
    state_.inForce = state_.before.value_or(InstalledRelease{.version = shipped_});
    state_.before.reset();
    state_.loads = 0;
    note();
}

bool Installed::isRefused(const VersionFile& version) const
{
    return std::ranges::count(state_.refused, version.offer()) > 0;
}

bool Installed::has(const InstalledRelease& other) const
{
    // Parts are compared by the name of their list, as a part may be fulfilled by its own download
    // although the release doesn't hold it.
    return state_.inForce.version.hashString == other.version.hashString && state_.inForce.packages == other.packages &&
           std::ranges::all_of(other.parts,
                               [&](const std::string& part) { return listOf(part) == other.version.listOf(part); });
}

void Installed::confirm(const VersionFile& version)
{
    const Value before = writeRecord(state_);
    state_.inForce.version = version;
    if (state_.gathered.version.offer() != version.offer())
        state_.gathered = {}; // out of date
    if (writeRecord(state_) != before)
        note();
}

void Installed::loads()
{
    // isLoading_ pairs this with waits: a second call counts nothing, and waits takes back just a
    // try that was counted. Without a folder there is no release to give up, so nothing is
    // counted.
    if (state_.inForce.folder.empty() || std::exchange(isLoading_, true))
        return;
    ++state_.loads;
    note();
}

void Installed::waits()
{
    if (!std::exchange(isLoading_, false))
        return;
    --state_.loads;
    note();
}

void Installed::started()
{
    isLaid_ = isLoading_ = false;
    const bool isNew = state_.before.has_value();
    if (isNew || state_.loads > 0) {
        state_.before.reset();
        state_.loads = 0;
        if (!guard("update", [this] { keep(state_); }))
            return; // the next start may still go back to what is old now
    }
    removeOldReleases();
    if (isNew)
        for (const std::string& part : downloadedParts())
            guard("old atlases", [&] { removeOldAtlases(part); });
}

void Installed::removeOldReleases() const
{
    // `before` isn't held, so this may run only when started has cleared it and written that down;
    // otherwise the folder to go back to would be lost.
    const std::array held{&state_.inForce, &state_.gathered};
    const auto isOld = [&](const fs::path& place) {
        if (fs::is_directory(place))
            return std::ranges::none_of(held, [&](const auto* its) { return its->folder == place.filename(); });
        const auto names = [list = place.stem().string()](const VersionFile& version) { return version.names(list); };
        return place.extension() == descriptorEnding && !names(shipped_) &&
               std::ranges::none_of(held, [&](const auto* its) { return names(its->version); });
    };
    std::error_code none;
    std::vector<fs::path> old;
    for (const auto& entry : fs::directory_iterator(updates_, none))
        if (isOld(entry.path()))
            old.push_back(entry.path());
    // Deleting waits until the listing is done, because it is unspecified whether a directory
    // iterator notices removals on its way.
    for (const fs::path& place : old)
        fs::remove_all(place, none);
}

// What shipped may come into force again, so its own atlases stay.
void Installed::removeOldAtlases(const std::string& part) const
{
    const std::string now = state_.inForce.version.listOf(part), its = downloadedList(part);
    const bool isOld = its != now && its != shipped_.listOf(part);
    std::set<fs::path> named;
    for (const std::string& list : std::set{now, isOld ? now : its}) {
        if (list.empty())
            continue;
        if (!fs::exists(fileList(list)))
            return; // nobody knows what it names
        for (const ListedFile& file : readFileList(readFile(fileList(list)), list, key_))
            named.insert(downloaded(part) / file.nameIn(part));
    }
    // The marker is emptied before the deletion, so that a stop halfway doesn't leave a part that
    // claims to be whole. The marker file itself stays: wasHere still says yes, and the updater
    // goes on counting the part in.
    if (isOld)
        partIsHere(part, "");
    removeOthers(named, downloaded(part));
}

// ---- The release that is being gathered

void Installed::gather(InstalledRelease release)
{
    release.folder = state_.gathered.folder;
    // A folder already begun is used again, with what has arrived in it. Otherwise the first free
    // number is taken: with "1" and "3" there, it is "2".
    for (int number = 1; release.folder.empty(); ++number)
        if (std::error_code none; !fs::exists(updates_ / std::to_string(number), none))
            release.folder = std::to_string(number);
    state_.gathered = std::move(release);
    note();
}

bool Installed::lay()
{
    // The work is done on a copy, and state_ changes only after keep has written it, so a failed
    // write leaves the old release in force.
    State next = state_;
    next.inForce = std::exchange(next.gathered, {});
    next.loads = 0;
    // If A works, B is laid but never gets to started, and C is laid after it, `before` is still
    // A, the last that has proved itself.
    if (!next.before)
        next.before = state_.inForce;
    if (!holdsFiles(updates_ / next.inForce.folder))
        next.inForce.folder.clear();
    const bool changes = !next.inForce.folder.empty() || !state_.inForce.folder.empty();
    keep(next);
    state_ = std::move(next);
    isLaid_ = true;
    return changes;
}

void Installed::keep(const State& state) const
{
    replaceFile(updates_ / stateFile, writeRecord(state).dump());
}

void Installed::note() const
{
    guard("update", [this] { keep(state_); });
}

// ---- The large pack

bool Installed::isHere(const std::string& part) const
{
    // A new release with another list for the part makes this false, though files and marker are
    // still there, until the new list is fulfilled.
    const std::string list = listOf(part);
    return !list.empty() && list == state_.inForce.version.listOf(part);
}

bool Installed::wasHere(const std::string& part) const
{
    std::error_code none;
    return fs::exists(marker(part), none);
}

void Installed::partIsHere(const std::string& part, const std::string& list) const
{
    replaceFile(marker(part), list);
}

// The file list that a part fulfils, with the release in force.
std::string Installed::listOf(const std::string& part) const
{
    return std::ranges::count(state_.inForce.parts, part) > 0 ? state_.inForce.version.listOf(part)
                                                              : downloadedList(part);
}

std::string Installed::downloadedList(const std::string& part) const
{
    std::string list;
    if (wasHere(part))
        guard("part of the large pack", [&] { list = readFile(marker(part)); });
    return list;
}

std::vector<std::string> Installed::downloadedParts() const
{
    std::vector<std::string> found;
    std::error_code none;
    // This is the reverse of marker: "bigFileCache.dat" gives mainPart, and "x.dat" gives "x". The
    // iterator has no fixed order, so the names are sorted to give the same one at each start.
    for (const auto& entry : fs::directory_iterator(large_, none))
        if (entry.path().extension() == markerEnding)
            found.push_back(entry.path().stem() == mainMarker ? mainPart : entry.path().stem().string());
    std::ranges::sort(found);
    return found;
}

// ---- Places

fs::path Installed::placeOf(const InstalledRelease& release, const std::string& part) const
{
    // Below the release's folder, the empty part lies in "res" and a part "x" in "BigPackage/x".
    return folderOf(release) / (part.empty() ? fs::path("res") : fs::path("BigPackage") / part);
}

fs::path Installed::fileList(const std::string& name) const
{
    return updates_ / (name + descriptorEnding);
}

fs::path Installed::marker(const std::string& part) const
{
    return large_ / ((part == mainPart ? mainMarker : part) + markerEnding);
}

}
