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
    server_.askVersion([this](UpdateFault fault, const VersionFile& version) {
        if (fault != UpdateFault::none)
            return fail(fault);
        version_ = version;
        if (version.engineVersion > game.device.config.PKG_VERSION)
            return newProgram.raise(*version_);
        compare();
    });
}

void Updater::goOn()
{
    run_.end();
    if (const std::string& name = game.device.installed.update().resVersion; !name.empty())
        game.device.config.VERSION.updVersion = name;
    ready.raise();
}

// Which lists the packs on this device don't fulfil. A part of the large pack that isn't here yet comes later, when the
// player is in; a whole package holds them all.
void Updater::compare()
{
    const Installed& installed = game.device.installed;
    next_ = {.lists = {{"", version_->hashString}}, .resVersion = version_->resVersion};
    for (const PackPart& part : version_->largePack())
        if (!game.device.config.IS_SMALL_PKG || !installed.listOf(part.name).empty())
            next_.lists[part.name] = part.hash;

    const bool isWifi = game.device.platform->getCurNetConnectStatus() == "wifi";
    std::string all;
    for (const Package& package :
         version_->packages(game.device.config.PKG_VERSION, isWifi, installed.update().packages)) {
        next_.packages.push_back(package.name);
        all += fmt::format("{} {}\n", package.name, package.md5);
    }
    bool isNew = next_.packages != installed.update().packages;
    for (const auto& [part, list] : next_.lists) {
        isNew = isNew || installed.listOf(part) != list;
        all += fmt::format("{} {}\n", part, list);
    }
    next_.pack = md5(all).substr(0, 16);
    isNew = isNew || (!next_.packages.empty() && next_.pack != installed.update().pack);
    if (!isNew || installed.isFresh() || installed.isLeftAlone(next_.pack))
        return goOn();
    askLists();
}

void Updater::askLists()
{
    stage = Stage::lists;
    whole = 0;
    const auto lists = std::make_shared<Lists>();
    for (const auto& [part, name] : next_.lists)
        server_.askList(name, [this, part = part, lists](UpdateFault fault, const FileList& list) {
            if (fault != UpdateFault::none)
                return fail(fault);
            FileList& its = (*lists)[part] = list;
            if (part.empty()) // packages come with what ships
                for (const Package& package : version_->filelist)
                    if (std::ranges::count(next_.packages, package.name) > 0)
                        its.push_back(fileOf(package));
            whole = listsShare * static_cast<float>(lists->size()) / static_cast<float>(next_.lists.size());
            if (lists->size() == next_.lists.size())
                lay(*lists);
        });
}

void Updater::lay(const Lists& lists)
{
    const Installed& installed = game.device.installed;
    const auto shipped = std::make_shared<Packs>();
    openShipped(*shipped, game.device);
    std::map<std::string, Laying> layings;
    for (const auto& [part, list] : lists)
        layings[part] = {.shipped = shipped.get(),
                         .downloaded = part.empty() ? "" : installed.downloaded(part),
                         .before =
                             installed.update().pack.empty() ? "" : installed.updated(installed.update().pack, part),
                         .place = installed.updated(next_.pack, part)};
    const auto compareAll = [shipped, lists, layings] {
        Lacking lacking;
        for (const auto& [part, laying] : layings)
            lacking.add(lackingOf(lists.at(part), part, laying));
        return lacking;
    };
    game.device.workers.run(run_, compareAll, [this](const std::optional<Lacking>& lacking) {
        if (!lacking)
            return fail(UpdateFault::unwritten);
        const bool isMobile = game.device.platform->getCurNetConnectStatus() != "wifi";
        asked_ = *lacking;
        if (isMobile && version_->noWifiMaxSize && double(lacking->needed) > *version_->noWifiMaxSize * 1024)
            return costly.raise(lacking->needed);
        fetchAnyway();
    });
}

void Updater::fetchAnyway()
{
    fetch(std::exchange(asked_, {}));
}

void Updater::fetch(const Lacking& lacking)
{
    if (lacking.files.empty())
        return finish(lacking.laid > 0);
    stage = Stage::files;
    struct Progress {
        std::size_t files;
        std::uint64_t bytes;
        double here = 0;
    };
    const auto left = std::make_shared<Progress>(lacking.files.size(), std::max<std::uint64_t>(lacking.needed, 1));
    for (const Missing& missing : lacking.files)
        server_.fetch(
            missing.file, missing.place,
            [this, left, size = missing.file.size](UpdateFault fault) {
                if (fault != UpdateFault::none)
                    return fail(fault);
                left->here += double(size);
                whole = std::lerp(listsShare, 1.0f, static_cast<float>(left->here / double(left->bytes)));
                if (--left->files == 0)
                    finish(true);
            },
            [this, name = missing.file.origin](std::uint64_t part, std::uint64_t all) {
                file = name;
                single = all > 0 ? static_cast<float>(double(part) / double(all)) : 0;
            });
}

// What only confirms the packs that are here changes nothing for the player.
void Updater::finish(bool hasFiles)
{
    Installed& installed = game.device.installed;
    const bool changes = hasFiles || !installed.update().pack.empty();
    const auto folder = installed.updated(next_.pack, "").parent_path();
    game.device.workers.run(
        run_, [folder] { return settle(folder), true; },
        [this, changes, &installed](std::optional<bool>) {
            printInfo("updated to {} ({})", next_.resVersion, next_.pack);
            installed.lay(next_);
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
    run_.end();
    server_.giveUp();
    failed.raise(fault);
}

}
