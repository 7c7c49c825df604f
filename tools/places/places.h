#pragma once

#include <filesystem>
#include <string_view>

// Where this checkout's files are, for tools, tests and the tour. No player's program knows.

namespace vq
{

std::filesystem::path inSource(std::string_view name = {});
std::filesystem::path inBuild(std::string_view name = {});
// What ships, as the release build has made it. Builds with sanitizers use the same. VORQUILL_PACK names another one:
// the small package, for a walk that has to do without the large pack.
std::filesystem::path shippedPack();

}
