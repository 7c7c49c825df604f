#pragma once

#include "core/observable.h"
#include "game/module_base.h"
#include "update/model/res_server.h"
#include "update/rules/stock.h"

namespace vq
{

// Opens the packs that came with the program, but none from the resource server.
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
    // So many bytes are to come over a mobile network. The update waits for `fetchAnyway` or `goOn`.
    Signal<std::uint64_t> costly;
    void fetchAnyway();
    // For half a minute hardly anything has come. The update goes on meanwhile. `waitOn` watches for another half
    // minute.
    Signal<> crawls;
    void waitOn();

    void check();
    // The player goes on with what he has.
    void goOn();

    // Bytes that are still to come, once that is known.
    std::uint64_t needed() const { return stock_.needed; }

private:
    using Lists = std::map<std::string, FileList>; // by part

    void compare(const VersionFile& version);
    void askLists();
    void gather(const Lists& lists);
    void finish();
    void fail(UpdateFault fault);

    ResServer server_;
    InstalledRelease next_;
    Stock stock_;
    struct Still {
        std::uint64_t arrived = 0; // bytes until then
        int seconds = 0;           // since then
    } still_;                      // when files last came as they should
    Owner run_;                    // of the update that is under way
};

}
