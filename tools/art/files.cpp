/*
 * Reads and writes whole files in one go and makes names for texts out of their SHA-256; what
 * fails throws.
 */
#include "files.h"

#include <array>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <fstream>
#include <openssl/evp.h>
#include <stdexcept>

namespace vq::art
{

std::string readFile(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    if (!file)
        throw std::runtime_error(fmt::format("can't read {}", path.string()));
    return {std::istreambuf_iterator<char>(file), {}};
}

void writeFile(const std::filesystem::path& path, std::string_view text)
{
    std::filesystem::create_directories(path.parent_path());
    std::ofstream file(path, std::ios::binary);
    // Without the flush, a full disk might show only when the stream closes, where nobody looks.
    if (!file.write(text.data(), static_cast<std::streamsize>(text.size())).flush())
        throw std::runtime_error(fmt::format("can't write {}", path.string()));
}

nlohmann::json readJson(const std::filesystem::path& path)
{
    try {
        // The last two arguments let the parser throw on bad text and skip comments.
        return nlohmann::json::parse(readFile(path), nullptr, true, true);
    } catch (const nlohmann::json::exception& e) {
        throw std::runtime_error(fmt::format("{}: {}", path.string(), e.what()));
    }
}

std::string digest(std::string_view text)
{
    std::array<unsigned char, EVP_MAX_MD_SIZE> sum{};
    unsigned size = 0;
    if (!EVP_Digest(text.data(), text.size(), sum.data(), &size, EVP_sha256(), nullptr))
        throw std::runtime_error("no digest");
    // Two digits for each byte, zeros in front included, so the 32 bytes always make 64
    // characters.
    return fmt::format("{:02x}", fmt::join(sum.begin(), sum.begin() + size, ""));
}

}
