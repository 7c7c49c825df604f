#pragma once

#include <filesystem>
#include <string>

namespace vq
{

// Sends a file as the field of a form, and waits for the answer: for a worker's thread. False when the server doesn't
// take it.
bool uploadFile(const std::string& url, const std::string& field, const std::filesystem::path& file);

}
