#pragma once

#include "painter.h"

namespace vq::art
{

struct Pages {
    int side = 0;       // They are no larger where the pictures allow it, and hold them in their order. 0: one for all.
    bool large = false; // Their pictures are only shown larger than they are painted.
    bool dense = false; // They take little room on the disk and long to unpack, unless a picture of theirs stretches.
};

// Lays the pictures of one atlas onto pages and writes them below `out`. Returns its part of the manifest:
// "atlases" and "pictures". Does nothing when the same pictures were laid there before.
nlohmann::json layAtlas(const std::string& name, const std::vector<const Picture*>& pictures,
                        const std::filesystem::path& cache, const std::filesystem::path& out, Pages pages = {});

}
