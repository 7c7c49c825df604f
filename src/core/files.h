#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

namespace vq
{

// More than any picture, track or table needs. Whatever claims to be larger isn't read.
inline constexpr std::uintmax_t largestFile = 64 << 20;

// The whole content of a file. Throws when it can't be read or is too large.
std::string readFile(const std::filesystem::path& file);

enum class FileRights { everybodyReads, ownerOnly };

// Writes a file whole or not at all: whatever fails, even the power, leaves the old one as it was. Throws then.
void replaceFile(const std::filesystem::path& file, std::string_view bytes,
                 FileRights rights = FileRights::everybodyReads);

}
