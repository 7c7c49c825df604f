#pragma once

#include "core/config.h"

#include <map>
#include <string>
#include <vector>

namespace vq
{

// The large pack's own files, beside its parts.
inline constexpr const char* mainPart = "big";

// An update: a pack laid over those that shipped, with its changes to the large pack.
struct LaidUpdate {
    std::string pack;                         // the name of its folder; empty for none
    std::map<std::string, std::string> lists; // the file list that each part fulfils with it; "" for what ships
    std::vector<std::string> packages;        // lie in the pack, and are laid over it, the lowest first
    std::string resVersion;

    static void fields(auto& f)
    {
        f("pack", &LaidUpdate::pack);
        f("lists", &LaidUpdate::lists);
        f("packages", &LaidUpdate::packages);
        f("resVersion", &LaidUpdate::resVersion);
    }
};

// What this device has downloaded, and what of it counts.
class Installed
{
public:
    // At the start of each game: the packs that are laid over those that shipped, the lowest first. An update with
    // which two starts haven't come to the sign-in is taken away, and left alone from then on.
    std::vector<std::filesystem::path> start(const BuildConfig& config);
    // The player has come to the sign-in. What older updates have left goes.
    void started();

    const LaidUpdate& update() const { return kept_.update; }
    bool isLeftAlone(const std::string& pack) const { return kept_.leftAlone == pack; }
    // From the next start of a game on.
    void lay(const LaidUpdate& update);
    // One was laid by the game before this one, so this one needn't look for another.
    bool isFresh() const { return isFresh_; }

    // The file list that a part of the large pack fulfils; empty until all of it is here.
    std::string listOf(const std::string& part) const;
    void partIsHere(const std::string& part, const std::string& list) const;

    // Where the files of a part lie, those of an update and those that were downloaded without one.
    std::filesystem::path updated(const std::string& pack, const std::string& part) const;
    std::filesystem::path downloaded(const std::string& part) const { return large_ / part; }

private:
    struct Kept {
        LaidUpdate update;
        int starts = 0; // with it that haven't come to the sign-in
        std::string leftAlone;

        static void fields(auto& f)
        {
            f("update", &Kept::update);
            f("starts", &Kept::starts);
            f("leftAlone", &Kept::leftAlone);
        }
    };

    std::vector<std::string> parts() const;
    std::filesystem::path marker(const std::string& part) const;
    void keep() const;

    std::filesystem::path updates_, large_;
    Kept kept_;
    bool isLaid_ = false, isFresh_ = false;
};

}
