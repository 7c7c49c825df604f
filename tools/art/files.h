#pragma once

#include <filesystem>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>

namespace vq::art
{

// Whole files. What can't be read or written throws and names the file.
std::string readFile(const std::filesystem::path& path);
nlohmann::json readJson(const std::filesystem::path& path); // comments are welcome
void writeFile(const std::filesystem::path& path, std::string_view text);

// A name for a text: equal texts have equal digests.
std::string digest(std::string_view text);

}
