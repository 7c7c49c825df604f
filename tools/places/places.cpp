/*
 * Joins names onto two root folders that are fixed when the program is compiled; an absolute name
 * replaces the root.
 */
#include "places.h"

#include <cstdlib>

namespace vq
{

std::filesystem::path inSource(std::string_view name)
{
    return std::filesystem::path(SOURCE) / name;
}

std::filesystem::path inBuild(std::string_view name)
{
    return std::filesystem::path(BUILD) / name;
}

std::filesystem::path shippedPack()
{
    const char* const wish = std::getenv("VORQUILL_PACK");
    return wish ? std::filesystem::path(wish) : inSource("build/packs/base");
}

}
