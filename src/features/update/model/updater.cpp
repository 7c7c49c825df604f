/*
 * Takes the game from the version file to a laid release in one chain: check asks for the version,
 * compare decides whether it brings anything, askLists and gather work out what is missing,
 * fetchAnyway loads it and finish puts it in force. The steps hand on through callbacks and share
 * next_, the release aimed at, and stock_, what it still lacks. Worker jobs and the watch timer
 * belong to run_; goOn and fail end it together with the downloads before they raise their signal.
 */
#include "update/model/updater.h"

#include "core/digest.h"
#include "core/log.h"
#include "game/game.h"

namespace vq
{

namespace
{

constexpr int filesAtOnce = 6;
constexpr float listsShare = 0.2f; // of the whole update

// Compares whole path elements, so "/a/bc" isn't below "/a/b". A folder counts as below itself,
// which is why openShipped leaves out the place it is testing.
bool isBelow(const std::filesystem::path& place, const std::filesystem::path& folder)
{
    return std::ranges::mismatch(folder, place).in1 == folder.end();
}

}

void openShipped(Packs& packs, const Device& device)
{
    const auto places = device.packs.places();
    const auto isShipped = [&](const std::filesystem::path& place) {
        return !isBelow(place, device.folder) &&
               std::ranges::none_of(places, [&](const auto& other) { return other != place && isBelow(place, other); });
    };
    for (const auto& place : places)
        if (isShipped(place))
            packs.open(place);
}

Updater::Updater(Game& its) : ModuleBase(its), server_(its.device, filesAtOnce) {}

void Updater::check()
{
    run_.end();
    stage = Stage::checking;
    stock_ = {};
    server_.askVersion([this](UpdateFault fault, const VersionFile& version) {
        if (fault != UpdateFault::none)
            return fail(fault);
        if (version.number < game.device.installed.inForce().version.number) {
            printInfo("the resource server offers an older release: {}", version.resVersion);
            return goOn();
        }
        // ResServer hands on no version below PKG_VERSION, so past this line the release is for
        // exactly this program.
        if (version.engineVersion > game.device.config.PKG_VERSION)
            return newProgram.raise(version);
        compare(version);
    });
}

void Updater::goOn()
{
    run_.end();
    server_.giveUp();
    if (const std::string& name = game.device.installed.inForce().version.resVersion; !name.empty())
        game.device.config.VERSION.updVersion = name;
    ready.raise();
}

// Whether the release that is offered brings anything. A part of the large pack that never was here comes later, when
// the player is in; a whole package holds them all.
void Updater::compare(const VersionFile& version)
{
    Installed& installed = game.device.installed;
    const BuildConfig& config = game.device.config;
    const bool isWifi = game.device.platform->getCurNetConnectStatus() == "wifi";
    next_ = {.version = version,
             .packages = version.packages(config.PKG_VERSION, isWifi, installed.inForce().packages)};
    for (const PackPart& part : version.largePack())
        if (!config.IS_SMALL_PKG || installed.wasHere(part.name))
            next_.parts.push_back(part.name);
    // Right after an update, or for a release that has failed to start here, the offer is passed
    // over; otherwise the game could go from restart to restart.
    if (installed.isFresh() || installed.isRefused(version))
        return goOn();
    if (!installed.has(next_))
        return askLists();
    installed.confirm(version);
    goOn();
}

void Updater::askLists()
{
    stage = Stage::lists;
    whole = 0;
    waitOn();
    const auto lists = std::make_shared<Lists>();
    // The names are complete before the first request, as a list that is on disk answers within
    // the loop. Answers are counted by part in a map, so the names must differ from each other.
    std::vector<std::string> parts = next_.parts;
    parts.push_back(""); // what ships
    for (const std::string& part : parts)
        server_.askList(next_.version.listOf(part),
                        [this, part, lists, all = parts.size()](UpdateFault fault, const FileList& list) {
                            if (fault != UpdateFault::none)
                                return fail(fault);
                            (*lists)[part] = list;
                            whole = listsShare * static_cast<float>(lists->size()) / static_cast<float>(all);
                            if (lists->size() == all)
                                gather(*lists);
                        });
}

// Works out what is missing, and fetches it.
void Updater::gather(const Lists& lists)
{
    Installed& installed = game.device.installed;
    // This gives the release its folder, so it has to come before gathered() is copied and places
    // are worked out from it.
    installed.gather(next_);
    const auto shipped = std::make_shared<Packs>();
    openShipped(*shipped, game.device);
    const auto lookAround = [shipped, lists, &installed, next = installed.gathered(), now = installed.inForce()] {
        Stock stock;
        for (auto [part, list] : lists) {
            if (part.empty())
                for (const Package& package : next.packages) // they come with what ships
                    list.push_back(fileOf(package));
            stock.add(takeStock(list, part,
                                {.shipped = shipped.get(),
                                 .downloaded = part.empty() ? "" : installed.downloaded(part),
                                 .inForce = now.folder.empty() ? "" : installed.placeOf(now, part),
                                 .gathered = installed.placeOf(next, part)}));
        }
        removeOthers(stock.gathered, installed.folderOf(next));
        return stock;
    };
    game.device.workers.run(run_, lookAround, [this](const std::optional<Stock>& stock) {
        if (!stock)
            return fail(UpdateFault::unwritten);
        stock_ = *stock;
        // If the free space can't be read, `available` is the largest number there is, and the
        // update goes on.
        std::error_code none;
        if (std::filesystem::space(game.device.folder, none).available < stock_.needed)
            return fail(UpdateFault::unwritten);
        // The limit is in units of 1024 bytes: 2048 lets 2,097,152 bytes come unasked, and one
        // byte more raises `costly`. Then nothing is fetched until the player decides.
        const auto& free = next_.version.noWifiMaxSize;
        const bool isMobile = game.device.platform->getCurNetConnectStatus() != "wifi";
        if (isMobile && free && double(stock_.needed) > *free * 1024)
            return costly.raise(stock_.needed);
        fetchAnyway();
    });
}

void Updater::fetchAnyway()
{
    if (stock_.missing.empty())
        return finish();
    stage = Stage::files;
    // The callbacks share this counter. The total they divide by is at least 1, so missing files
    // of zero bytes cause no division by zero.
    const auto left = std::make_shared<std::size_t>(stock_.missing.size());
    for (const MissingFile& missing : stock_.missing)
        server_.fetch(
            missing.file, missing.place,
            [this, left, size = missing.file.size,
             all = double(std::max<std::uint64_t>(stock_.needed, 1))](UpdateFault fault) {
                if (fault != UpdateFault::none)
                    return fail(fault);
                stock_.needed -= size;
                // The lists have taken the first 0.2 and the files fill the rest: with half of the
                // bytes still to come, this gives 0.6.
                whole = std::lerp(1.0f, listsShare, static_cast<float>(double(stock_.needed) / all));
                if (--*left == 0)
                    finish();
            },
            [this, name = missing.file.origin](std::uint64_t part, std::uint64_t all) {
                file = name;
                single = all > 0 ? static_cast<float>(double(part) / double(all)) : 0;
            });
}

// A byte now and then keeps every single download alive, so all of them are watched together.
void Updater::waitOn()
{
    constexpr int patience = 30;             // seconds
    constexpr std::uint64_t least = 1 << 15; // bytes in that time
    still_ = {server_.arrived()};
    game.timers.start(run_, "update_crawls", Timers::forever, 1, [this](const TimerEvent&) {
        // The window starts anew when 32,768 bytes have come in it or no download runs. Otherwise
        // the seconds count up, and as only the 30th raises `crawls`, a longer lull is told once.
        if (!server_.isBusy() || server_.arrived() - still_.arrived >= least)
            still_ = {server_.arrived()};
        else if (++still_.seconds == patience)
            crawls.raise();
    });
}

// If neither the old nor the new release has a pack of its own, the player goes on without a restart.
void Updater::finish()
{
    Installed& installed = game.device.installed;
    // settle comes before lay, so the record names the release as in force only when that has gone
    // through. The `true` is there for the answer: without a value, the job failed.
    const auto write = [folder = installed.folderOf(installed.gathered())] { return settle(folder), true; };
    game.device.workers.run(run_, write, [this, &installed](std::optional<bool> isWritten) {
        bool changes = false;
        if (!isWritten || !guard("update", [&] { changes = installed.lay(); }))
            return fail(UpdateFault::unwritten);
        printInfo("updated to {}", next_.version.resVersion);
        if (!changes)
            return goOn();
        game.tracking.DownloadResEvent(1, "Begin");
        game.tracking.DownloadResEvent(1, "End");
        laid.raise();
    });
}

// The first fault ends the update; what has arrived stays for the next one.
void Updater::fail(UpdateFault fault)
{
    // Both come before the signal, so no other list or file of this try can report a second fault.
    run_.end();
    server_.giveUp();
    failed.raise(fault);
}

}
