#pragma once

#include "painter.h"

namespace vq::art
{

// Lays the pictures of one atlas onto pages and writes them below `out`. Returns its part of the manifest:
// "atlases" and "pictures". Does nothing when the same pictures were laid there before. With a `pageSide`
// the pages are no larger than that where the pictures allow it, and hold them in their order.
nlohmann::json layAtlas(const std::string& name, const std::vector<const Picture*>& pictures,
                        const std::filesystem::path& cache, const std::filesystem::path& out, int pageSide = 0);

}
