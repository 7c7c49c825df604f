#pragma once

#include "core/observable.h"
#include "game/module_base.h"
#include "update/model/res_server.h"
#include "update/rules/laying.h"

namespace vq
{

// Where the packs lie that came with the program, and not from the resource server.
void openShipped(Packs& packs, const Device& device);

// Brings the game up to date before the sign-in. What has changed since is laid into a pack of its own, beside the one
// in force, and takes its place when it is whole: whatever happens on the way, the player has the old game or the new.
class Updater final : public ModuleBase
{
public:
    static constexpr const char* key = "updater";
    explicit Updater(Game& its);

    enum class Stage { checking, lists, files };
    Observable<Stage> stage{Stage::checking};
    Observable<float> whole{0}, single{0}; // how far the update is, and the file that moved last; 0 to 1
    Observable<std::string> file;          // that was begun last

    // Each check ends with one of these: the player can go on, the game has to start anew with what has come, something
    // couldn't be had, or there is a newer program.
    Signal<> ready, laid;
    Signal<UpdateFault> failed;
    Signal<const VersionFile&> newProgram;
    // So many bytes are to come over a mobile network. It waits for an answer.
    Signal<std::uint64_t> costly;
    void fetchAnyway();

    void check();
    // The player goes on with what he has.
    void goOn();

    // What the server offers; none until it has said so.
    const std::optional<VersionFile>& version() const { return version_; }

private:
    using Lists = std::map<std::string, FileList>; // by part

    void compare();
    void askLists();
    void lay(const Lists& lists);
    void fetch(const Lacking& lacking);
    void finish(bool hasFiles);
    void fail(UpdateFault fault);

    ResServer server_;
    std::optional<VersionFile> version_;
    LaidUpdate next_;
    Lacking asked_; // what `costly` was about
    Owner run_;     // of the update that is under way
};

}
