#pragma once

#include <filesystem>
#include <string>

namespace vq::art
{

// Draws the pictures of a pack whose names match the pattern, each with its name, for people to look at.
void drawSheet(const std::filesystem::path& pack, const std::filesystem::path& out, const std::string& pattern,
               double scale);

}
