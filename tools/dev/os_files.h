#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <vector>

// What developers do with folders of pictures that come from outside.

namespace vq::dev
{

// Runs a program and gives its exit status. Each word is one argument whatever it holds, for no shell reads them.
int executeEx(const std::vector<std::string>& command);

// A folder with all below it. Both throw when they fail; a source that wasn't copied whole stays.
void copyfile(const std::filesystem::path& from, const std::filesystem::path& to);
void movefile(const std::filesystem::path& from, const std::filesystem::path& to);

// Replaces a regular expression in the name of a ".png" or ".plist" file, and in the frame names inside the latter. A
// name that is taken already throws.
void changename(const std::filesystem::path& file, const std::string& pattern, const std::string& replacement);
// The same for all files below a folder.
void changenameEx(const std::map<std::string, std::string>& replacements, const std::filesystem::path& folder);

struct Packing {
    std::string folder = "res";
    std::string name = "texture_out";
    std::string textureFormat = "png";
    std::string pixelFormat = "RGBA4444";
    std::string scale = "1";
};
std::vector<std::string> packerCommand(const Packing& packing);
// Has the outside packer make one sheet of a folder's pictures, in place of the one before.
int texturePacker(const Packing& packing);

}
