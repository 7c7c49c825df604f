#pragma once

#include "core/observable.h"
#include "game/module_base.h"
#include "update/model/res_server.h"
#include "update/rules/stock.h"

namespace vq
{

// The large pack of the release in force: all that a small package lacks at first. Its parts are downloaded while the
// player plays, one file after the other, and each is opened when it is whole. The pack's own files wait until he asks
// for them.
class LargePack final : public ModuleBase
{
public:
    static constexpr const char* key = "largePack";
    explicit LargePack(Game& its);

    // A part by its name, or mainPart for everything. A whole package has it all.
    bool isHere(const std::string& part) const;

    // Goes on where the last game ended.
    void begin();

    // ---- What the player does

    // He wants all of it now, over any network. After a failure this tries again.
    void start();
    void pause();
    void resume();
    bool isWanted() const { return isWanted_; }

    // ---- What he sees

    enum class State {
        resting, // nothing to do, or nobody has asked for what is left
        loading,
        paused,
        here,
        // All was tried, and something is missing. The worse the reason, the later it stands here.
        outdated, // the server has it only for a newer release
        failed,
        full, // the device has no room for it
    };
    Observable<State> state{State::resting};
    struct Progress {
        std::uint64_t here = 0, all = 0; // bytes
        std::string file;                // that comes now
        friend bool operator==(const Progress&, const Progress&) = default;
    };
    Observable<Progress> progress;

    // For the logs: a file is begun, or here; a part is here.
    struct FileLog {
        ListedFile file;
        std::optional<double> seconds; // that it took, once it is here
    };
    Signal<const FileLog&> logged;
    Signal<const std::string&> partCame;

private:
    struct Part {
        PackPart what;
        enum class Stage { unknown, asked, ready, over } stage = Stage::unknown; // ready: its list is read
        State end = State::failed;                                               // what has come of it, once it is over
        Stock stock;
        std::size_t next = 0;    // among the files that are missing
        std::uint64_t bytes = 0; // that are here
        bool isOver() const { return stage == Stage::over; }
        bool isHere() const { return isOver() && end == State::here; }
    };

    void askLists();
    void askList(Part& part);
    void compare(Part& part, const FileList& list);
    void end(Part& part, State how);
    void go();
    bool mayRun(const Part& part) const;
    void fetchNext(Part& part);
    void took(Part& part, UpdateFault fault);
    void complete(Part& part);
    void tellProgress(std::uint64_t ofFile = 0);

    ResServer server_;
    std::vector<Part> parts_;
    std::string file_;
    double since_ = 0; // the file was begun
    bool isWanted_ = false, isPaused_ = false, isBusy_ = false;
    Owner run_, waiting_;
};

}
