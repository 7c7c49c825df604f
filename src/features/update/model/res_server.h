#pragma once

#include "game/device.h"
#include "net/downloads.h"
#include "update/rules/release.h"

namespace vq
{

// Why something couldn't be had. What is gone from the server, or is another file there, belongs to a release that it
// no longer offers.
enum class UpdateFault { none, download, gone, wrong, garbled, unwritten, noVersion, badVersion };

// The resource server. Nothing that it sends is read or kept before it has been verified.
class ResServer
{
public:
    // So many files at a time.
    ResServer(Device& device, int atOnce);

    template <class T>
    using Heard = std::function<void(UpdateFault fault, const T& answer)>;

    // For a program that is newer than what the server has, it looks on in the folder "HighVersion/" from then on.
    void askVersion(Heard<VersionFile> heard);
    // One that is here already isn't asked for.
    void askList(const std::string& name, Heard<FileList> heard);
    void fetch(const ListedFile& file, const std::filesystem::path& place, std::function<void(UpdateFault)> done,
               Http::Progress progress = {});

    // Ends all that is under way; nobody hears of it.
    void giveUp() { downloads_.clear(); }

    bool isBusy() const { return downloads_.isBusy(); }
    std::uint64_t arrived() const { return downloads_.arrived(); } // bytes

private:
    void readVersion(const Heard<VersionFile>& heard);

    Device& device_;
    Downloads downloads_;
    int newer_ = 0; // steps into "HighVersion/"
};

}
