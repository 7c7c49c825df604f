#pragma once

#include "core/value.h"

#include <map>
#include <string>

namespace vq
{

class Packs;

// Which pictures and sounds the game has asked for, and how often. Developers learn from it what a new player needs at
// once and what may be downloaded later.
class ResourceUsage
{
public:
    explicit ResourceUsage(const Packs& packs) : packs_(packs) {}

    // It counts from the start, until it is told otherwise.
    void logFileInfo(bool on) { counts_ = on; }
    bool logsFileInfo() const { return counts_; }
    // A file of the packs by its name, or a picture with the file of its atlas.
    void flagRes(std::string_view key, std::string_view atlas = {});

    // By key: `n` times, `tp` "file" or "frame", the size `fs` of the file, and for a picture its atlas as `url`.
    Value getFileUsedInfo() const;
    // The files that were used, as a text: their number and size, then one a line.
    std::string folderReport() const;

private:
    struct Use {
        int times = 0;
        std::string atlas;
    };

    std::map<std::string, std::size_t> fileSizes() const;

    const Packs& packs_;
    std::map<std::string, Use, std::less<>> uses_;
    bool counts_ = true;
};

}
