#pragma once

#include "core/config.h"
#include "update/rules/release.h"

namespace vq
{

// A release as this device has it: a pack of its own, laid over those that shipped with the program.
struct InstalledRelease {
    VersionFile version;            // what the resource server said of it
    std::string folder;             // of its pack; empty when what shipped is all of it
    std::vector<std::string> parts; // of the large pack, that it brings up to date
    std::vector<Package> packages;  // lie in the pack, and are laid over it, the lowest first

    static void fields(auto& f)
    {
        f("version", &InstalledRelease::version);
        f("folder", &InstalledRelease::folder);
        f("parts", &InstalledRelease::parts);
        f("packages", &InstalledRelease::packages);
    }
};

// What this device has downloaded: the release in force, the one that is being gathered, and which ones are refused
// because the game didn't start with them.
class Installed
{
public:
    // At the start of each game: the packs that are laid over those that shipped, the lowest first.
    std::vector<std::filesystem::path> start(const BuildConfig& config, const Packs& shipped);

    // ---- The release in force

    const InstalledRelease& inForce() const { return state_.inForce; }
    // It was laid by the game before this one, so this one needn't look for another.
    bool isFresh() const { return isFresh_; }
    // This release would change nothing here.
    bool has(const InstalledRelease& other) const;
    // Takes over the version file of such a release.
    void confirm(const VersionFile& version);

    // The game loads from now on, or waits for the player or for the line. If two games in a row end while they load,
    // the release before this one, or what shipped, is in force again. A new release is refused from then on. One that
    // has worked before is gathered again: it may be damaged, or the player closed the game himself.
    void loads();
    void waits();
    // The player has come to the sign-in. What only older releases needed goes.
    void started();
    bool isRefused(const VersionFile& version) const;

    // ---- The release that is being gathered

    // What was gathered before stays, and serves this one as far as it fits.
    void gather(InstalledRelease release);
    const InstalledRelease& gathered() const { return state_.gathered; }
    // All of it is here, so it is in force from the next start of a game on. Tells whether that changes anything for
    // the player. Throws when there is no room to note it.
    bool lay();

    // ---- The large pack

    // All of this part is here, as the release in force wants it.
    bool isHere(const std::string& part) const;
    // All of it was here once, for whichever release. An update brings its changes along.
    bool wasHere(const std::string& part) const;
    // Notes by which file list the part was downloaded; an empty one while its files change.
    void partIsHere(const std::string& part, const std::string& list) const;

    // ---- Places

    std::filesystem::path folderOf(const InstalledRelease& release) const { return updates_ / release.folder; }
    // The files of a part in the pack of a release, and those that came without one.
    std::filesystem::path placeOf(const InstalledRelease& release, const std::string& part) const;
    std::filesystem::path downloaded(const std::string& part) const { return large_ / part; }
    std::filesystem::path fileList(const std::string& name) const;

private:
    struct State {
        std::string shipped; // the file list of the shipped packs on which all of this was laid
        InstalledRelease inForce;
        std::optional<InstalledRelease> before; // was in force until this one, which hasn't come to the sign-in yet
        int loads = 0;                          // with the release in force, in a row, that haven't come to their end
        InstalledRelease gathered;
        std::vector<std::string> refused; // by VersionFile::offer

        static void fields(auto& f)
        {
            f("shipped", &State::shipped);
            f("inForce", &State::inForce);
            f("before", &State::before);
            f("loads", &State::loads);
            f("gathered", &State::gathered);
            f("refused", &State::refused);
        }
    };

    State read() const;
    void keep(const State& state) const;
    void note() const;
    void giveWay();
    void removeOldReleases() const;
    void removeOldAtlases(const std::string& part) const;
    std::string listOf(const std::string& part) const;
    std::string downloadedList(const std::string& part) const;
    std::vector<std::string> downloadedParts() const;
    std::filesystem::path marker(const std::string& part) const;

    std::filesystem::path updates_, large_;
    std::string key_;
    VersionFile shipped_;
    State state_;
    bool isLoading_ = false, isLaid_ = false, isFresh_ = false;
};

}
