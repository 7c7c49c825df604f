#pragma once

#include "core/observable.h"
#include "game/module_base.h"
#include "update/model/res_server.h"
#include "update/rules/laying.h"

namespace vq
{

// The large pack: all that a small package lacks at first. Its parts are downloaded while the player plays, one file
// after the other, and each is opened when it is whole. The pack's own files wait until he asks for them.
class LargePack final : public ModuleBase
{
public:
    static constexpr const char* key = "largePack";
    explicit LargePack(Game& its);

    // A part by its name, or mainPart for everything. A whole package has it all.
    bool isHere(const std::string& part) const;

    // Goes on where the last game ended.
    void begin(const std::optional<VersionFile>& version);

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
        failed, // all was tried, and something is missing
        here,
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
        enum class State { unknown, asked, ready, failed, here } state = State::unknown; // ready: its list is read
        Lacking lacking;
        std::size_t next = 0;    // among the files that it lacks
        std::uint64_t bytes = 0; // that are here
        bool isHere() const { return state == State::here; }
    };

    void askLists();
    void compare(Part& part, const FileList& list);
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
