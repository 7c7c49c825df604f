#pragma once

#include <filesystem>
#include <string_view>

// Where this checkout's files are, for tools, tests and the tour. No player's program knows.

namespace vq
{

std::filesystem::path inSource(std::string_view name = {});
std::filesystem::path inBuild(std::string_view name = {});
// What ships, as the release build has made it. Builds with sanitizers use the same.
std::filesystem::path shippedPack();

}
