#include "places.h"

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
    return inSource("build/packs/base");
}

}
