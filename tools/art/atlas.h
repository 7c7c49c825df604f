#pragma once

#include "painter.h"

namespace vq::art
{

struct Pages {
    int side = 0;       // The longest side, where pictures allow it. They stay in their order. 0: the fewest pages.
    bool large = false; // The pictures are never drawn smaller than they are painted.
    bool dense = false; // Little room on the disk, but long to unpack. Not for a page with a picture that stretches.
};

// Lays the pictures of one atlas onto pages and writes them below `out`. Returns its part of the manifest:
// "atlases" and "pictures". Does nothing when the same pictures were laid there before.
nlohmann::json layAtlas(const std::string& name, const std::vector<const Picture*>& pictures,
                        const std::filesystem::path& cache, const std::filesystem::path& out, Pages pages = {});

}
