/*
 * Fetches the parts of the large pack that a small package lacks, one file at a time, and reports
 * state and progress. For each part the list of its files is asked for, compared with the disk by
 * a worker, and the missing files are fetched before the part is recorded as installed and opened.
 * The function go is the hub: steps that finish come back to it, and it picks the first part that
 * isn't over. Callbacks refer to elements of parts_, so that vector mustn't change while they can
 * still run.
 */
#include "update/model/large_pack.h"

#include "core/log.h"
#include "game/game.h"

namespace vq
{

namespace
{

constexpr double restAfterFailure = 30; // seconds until a file that can't be had is asked for again
// Seconds between two looks at whether the waiting part may run by now.
constexpr double lookForWifi = 3;

// Expects a real fault; the absence of one would also count as failed.
LargePack::State endOf(UpdateFault fault)
{
    return fault == UpdateFault::unwritten                             ? LargePack::State::full
           : fault == UpdateFault::gone || fault == UpdateFault::wrong ? LargePack::State::outdated
                                                                       : LargePack::State::failed;
}

}

LargePack::LargePack(Game& its) : ModuleBase(its), server_(its.device, 1)
{
    if (!its.device.config.IS_SMALL_PKG)
        state = State::here;
}

// The name of the main part stands for the pack as a whole, which is here only when all its parts
// are. Before the parts are known the answer is no, though a test over an empty list would say
// yes.
bool LargePack::isHere(const std::string& part) const
{
    if (!game.device.config.IS_SMALL_PKG)
        return true;
    if (part != mainPart)
        return game.device.installed.isHere(part);
    return !parts_.empty() && std::ranges::all_of(parts_, [](const Part& each) { return each.isHere(); });
}

void LargePack::begin()
{
    // The timers, jobs and requests refer to the parts, so they are ended before the parts are
    // cleared.
    run_.end();
    server_.giveUp();
    isBusy_ = false;
    parts_.clear();
    const Installed& installed = game.device.installed;
    const VersionFile& version = installed.inForce().version;
    if (!game.device.config.IS_SMALL_PKG || version.hashString.empty())
        return;
    for (const PackPart& what : version.largePack()) {
        const bool isHere = installed.isHere(what.name);
        parts_.push_back(
            {.what = what, .stage = isHere ? Part::Stage::over : Part::Stage::unknown, .end = State::here});
    }
    tellProgress();
    // Only now that the vector is complete, for adding a part could move those that the callbacks
    // refer to.
    askLists();
    go();
}

// Asks once for the list of each part that isn't here. If one can't be had, the others come all the same.
void LargePack::askLists()
{
    for (Part& part : parts_)
        if (part.stage == Part::Stage::unknown)
            askList(part);
}

void LargePack::askList(Part& part)
{
    part.stage = Part::Stage::asked;
    server_.askList(part.what.hash, [this, &part](UpdateFault fault, const FileList& list) {
        if (fault == UpdateFault::none)
            return compare(part, list);
        // Only a failed download is tried again. The part counts as failed meanwhile, which lets
        // the others go on. When the timer fires, start may have asked already; then the part is
        // no longer over and no second request is made.
        if (fault == UpdateFault::download)
            game.timers.performWithDelay(
                run_, [this, &part] { part.isOver() && !part.isHere() ? askList(part) : void(); }, restAfterFailure);
        end(part, endOf(fault));
    });
}

void LargePack::compare(Part& part, const FileList& list)
{
    // Runs on a worker, so it takes copies of the list and the name instead of the part.
    const auto look = [list, name = part.what.name, &installed = game.device.installed] {
        if (installed.wasHere(name))
            installed.partIsHere(name, ""); // it was whole only for another release
        const auto place = installed.downloaded(name);
        const Stock stock = takeStock(list, name, {.gathered = place});
        removeOthers(stock.gathered, place);
        return stock;
    };
    game.device.workers.run(run_, look, [this, &part](std::optional<Stock> stock) {
        if (!stock)
            return end(part, State::failed);
        part.stage = Part::Stage::ready;
        part.stock = std::move(*stock);
        part.next = 0;
        // Files found on the disk count as progress from the start; took adds the rest one by one.
        part.bytes = part.stock.here;
        tellProgress();
        go();
    });
}

void LargePack::end(Part& part, State how)
{
    part.stage = Part::Stage::over;
    part.end = how;
    go();
}

// The part whose turn it is. Those behind it wait for it, as long as there is hope.
void LargePack::go()
{
    const auto part = std::ranges::find_if_not(parts_, &Part::isOver);
    // The empty case comes first, because the search for the greatest end below needs at least one
    // part.
    if (parts_.empty()) {
        state = State::resting;
    } else if (part == parts_.end()) {
        // When all parts are over, the end that ranks highest in the order of State speaks for the
        // pack, so that order matters.
        state = std::ranges::max_element(parts_, {}, &Part::end)->end;
    } else if (isBusy_ || isPaused_) {
        return;
    } else if (!mayRun(*part)) {
        state = State::resting;
        // Ends the timer of an earlier call, or each call to go would add another.
        waiting_.end();
        game.timers.performWithDelay(
            waiting_, [this] { go(); }, lookForWifi);
    } else if (part->stage == Part::Stage::ready) {
        state = State::loading;
        isBusy_ = true;
        fetchNext(*part);
    }
}

bool LargePack::mayRun(const Part& part) const
{
    // A part whose list is still on its way needs no waiting timer, as the answer calls go itself.
    // Once the player has asked for the pack, wifi no longer matters. Without that, the main part
    // doesn't load at all.
    if (isWanted_ || part.stage == Part::Stage::asked)
        return true;
    return part.what.name != mainPart &&
           (!part.what.needWifi || game.device.platform->getCurNetConnectStatus() == "wifi");
}

void LargePack::fetchNext(Part& part)
{
    // Also reached at once by a part that lacks nothing.
    if (part.next == part.stock.missing.size())
        return complete(part);
    const MissingFile& missing = part.stock.missing[part.next];
    since_ = game.device.clock.now();
    logged.raise({missing.file, std::nullopt});
    file_ = std::filesystem::path(missing.file.origin).filename();
    tellProgress();
    // The progress counts bytes of the content. Of a compressed file fewer arrive.
    server_.fetch(
        missing.file, missing.place, [this, &part](UpdateFault fault) { took(part, fault); },
        [this, size = missing.file.size](std::uint64_t arrived, std::uint64_t whole) {
            // Scales what arrived to the size of the content: 100 of 400 bytes of a file of 1000
            // count as 250. An unknown total of 0 is skipped, as it can't be divided by.
            if (whole > 0)
                tellProgress(static_cast<std::uint64_t>(double(size) * double(arrived) / double(whole)));
        });
}

void LargePack::took(Part& part, UpdateFault fault)
{
    const ListedFile& file = part.stock.missing[part.next].file;
    // The same file is tried again after the rest. Until then isBusy_ stays set, so go can't start
    // a second fetch beside it.
    if (fault == UpdateFault::download) {
        game.timers.performWithDelay(
            run_, [this, &part] { fetchNext(part); }, restAfterFailure);
        return;
    }
    isBusy_ = false;
    if (isPaused_)
        state = State::paused;
    if (fault != UpdateFault::none) {
        printError("the part {} of the large pack can't be had: {} is wrong", part.what.name, file.origin);
        return end(part, endOf(fault));
    }
    part.bytes += file.size;
    ++part.next;
    logged.raise({file, game.device.clock.now() - since_});
    tellProgress();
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
    // The part is recorded as installed only after the folder has been settled. If either step
    // fails, the pack ends as full.
    game.device.workers.run(run_, write, [this, &part, folder](std::optional<bool> isWritten) {
        isBusy_ = false;
        if (!isWritten ||
            !guard("part of the large pack", [&] { game.device.installed.partIsHere(part.what.name, part.what.hash); }))
            return end(part, State::full);
        // Set before partCame is raised, so that listeners who ask isHere already get the new
        // answer. A failure while opening doesn't take it back.
        part.stage = Part::Stage::over;
        part.end = State::here;
        guard("part of the large pack", [&] {
            game.device.openPart(folder);
            partCame.raise(part.what.name);
        });
        go();
    });
}

// Parts that are here count with their full size, others with their finished files, and ofFile
// adds the one under way. With a part of 100 here and 40 of 60 done in the next, 5 more make 145
// of 160.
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
    // Comes after resume, whose call to go would set the state to resting when there are no parts.
    if (parts_.empty())
        return void(state = State::failed);
    for (Part& part : parts_)
        if (part.isOver() && !part.isHere())
            part.stage = Part::Stage::unknown;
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
    // While a file is under way go returns without touching the state, so it is set here.
    if (isBusy_)
        state = State::loading;
    go();
}

}
