#include "update/model/large_pack.h"

#include "core/log.h"
#include "game/game.h"

namespace vq
{

namespace
{

constexpr double restAfterFailure = 30; // seconds until a file that can't be had is asked for again
constexpr double lookForWifi = 3;

}

LargePack::LargePack(Game& its) : ModuleBase(its), server_(its.device, 1)
{
    if (!its.device.config.IS_SMALL_PKG)
        state = State::here;
}

bool LargePack::isHere(const std::string& part) const
{
    if (!game.device.config.IS_SMALL_PKG)
        return true;
    if (part != mainPart)
        return !game.device.installed.listOf(part).empty();
    return !parts_.empty() && std::ranges::all_of(parts_, [](const Part& each) { return each.isHere(); });
}

void LargePack::begin(const std::optional<VersionFile>& version)
{
    run_.end();
    server_.giveUp();
    isBusy_ = false;
    parts_.clear();
    const auto offered = version ? version : server_.lastVersion();
    if (!game.device.config.IS_SMALL_PKG || !offered)
        return;
    for (const PackPart& what : offered->largePack()) {
        const bool isHere = !game.device.installed.listOf(what.name).empty();
        parts_.push_back({.what = what, .state = isHere ? Part::State::here : Part::State::unknown});
    }
    tellProgress();
    askLists();
    go();
}

// Of all parts that aren't here, once each. Whatever came of one, the others go on.
void LargePack::askLists()
{
    for (Part& part : parts_) {
        if (part.state != Part::State::unknown)
            continue;
        part.state = Part::State::asked;
        server_.askList(part.what.hash, [this, &part](UpdateFault fault, const FileList& list) {
            if (fault == UpdateFault::none)
                return compare(part, list);
            part.state = Part::State::failed;
            go();
        });
    }
}

void LargePack::compare(Part& part, const FileList& list)
{
    const auto look = [list, name = part.what.name, place = game.device.installed.downloaded(part.what.name)] {
        return lackingOf(list, name, {.place = place});
    };
    game.device.workers.run(run_, look, [this, &part](std::optional<Lacking> lacking) {
        part.state = lacking ? Part::State::ready : Part::State::failed;
        part.lacking = std::move(lacking).value_or(Lacking());
        part.next = 0;
        part.bytes = part.lacking.here;
        tellProgress();
        go();
    });
}

// The part whose turn it is. Those behind it wait for it, as long as there is hope.
void LargePack::go()
{
    const auto isOpen = [](const Part& part) { return !part.isHere() && part.state != Part::State::failed; };
    const auto part = std::ranges::find_if(parts_, isOpen);
    if (part == parts_.end()) {
        state = isHere(mainPart) ? State::here : parts_.empty() ? State::resting : State::failed;
    } else if (isBusy_ || isPaused_) {
        return;
    } else if (!mayRun(*part)) {
        state = State::resting;
        waiting_.end();
        game.timers.performWithDelay(
            waiting_, [this] { go(); }, lookForWifi);
    } else if (part->state == Part::State::ready) {
        state = State::loading;
        isBusy_ = true;
        fetchNext(*part);
    }
}

bool LargePack::mayRun(const Part& part) const
{
    if (isWanted_ || part.state == Part::State::asked)
        return true;
    return part.what.name != mainPart &&
           (!part.what.needWifi || game.device.platform->getCurNetConnectStatus() == "wifi");
}

void LargePack::fetchNext(Part& part)
{
    if (part.next == part.lacking.files.size())
        return complete(part);
    const Missing& missing = part.lacking.files[part.next];
    since_ = game.device.clock.now();
    logged.raise({missing.file, std::nullopt});
    file_ = std::filesystem::path(missing.file.origin).filename();
    tellProgress();
    // What is under way is told in bytes of the content, which a compressed file has more of.
    server_.fetch(
        missing.file, missing.place, [this, &part](UpdateFault fault) { took(part, fault); },
        [this, size = missing.file.size](std::uint64_t arrived, std::uint64_t whole) {
            if (whole > 0)
                tellProgress(static_cast<std::uint64_t>(double(size) * double(arrived) / double(whole)));
        });
}

void LargePack::took(Part& part, UpdateFault fault)
{
    const ListedFile& file = part.lacking.files[part.next].file;
    if (fault == UpdateFault::download) {
        game.timers.performWithDelay(
            run_, [this, &part] { fetchNext(part); }, restAfterFailure);
        return;
    }
    isBusy_ = false;
    if (fault == UpdateFault::none) {
        part.bytes += file.size;
        ++part.next;
        logged.raise({file, game.device.clock.now() - since_});
        tellProgress();
    } else {
        printError("the part {} of the large pack can't be had: {} is wrong", part.what.name, file.origin);
        part.state = Part::State::failed;
    }
    if (isPaused_)
        state = State::paused;
    go();
}

void LargePack::complete(Part& part)
{
    const auto folder = game.device.installed.downloaded(part.what.name);
    const auto write = [folder] {
        std::filesystem::create_directories(folder);
        settle(folder);
        return true;
    };
    game.device.workers.run(run_, write, [this, &part, folder](std::optional<bool>) {
        isBusy_ = false;
        part.state = Part::State::failed;
        guard("part of the large pack", [&] {
            game.device.installed.partIsHere(part.what.name, part.what.hash);
            part.state = Part::State::here;
            game.device.openPart(folder);
            partCame.raise(part.what.name);
        });
        go();
    });
}

void LargePack::tellProgress(std::uint64_t ofFile)
{
    Progress now{.here = ofFile, .file = file_};
    for (const Part& part : parts_) {
        now.here += part.isHere() ? part.what.size : part.bytes;
        now.all += part.what.size;
    }
    progress = now;
}

void LargePack::start()
{
    isWanted_ = true;
    resume();
    if (parts_.empty()) {
        server_.askVersion([this](UpdateFault fault, const VersionFile& version) {
            fault == UpdateFault::none ? begin(version) : void(state = State::failed);
        });
        return;
    }
    for (Part& part : parts_)
        if (part.state == Part::State::failed)
            part.state = Part::State::unknown;
    askLists();
    go();
}

// The file that is under way still comes.
void LargePack::pause()
{
    isPaused_ = true;
    state = State::paused;
}

void LargePack::resume()
{
    isPaused_ = false;
    if (isBusy_)
        state = State::loading;
    go();
}

}
