/*
 * Turns OpenSSL's digests and random bytes into lowercase hex text, all of it by way of hex.
 */
#include "core/digest.h"

#include "core/errors.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <array>
#include <fmt/ranges.h>
#include <vector>

namespace vq
{

namespace
{

std::string digest(std::string_view text, const EVP_MD* kind)
{
    std::array<unsigned char, EVP_MAX_MD_SIZE> bytes;
    unsigned int size = 0;
    require(EVP_Digest(text.data(), text.size(), bytes.data(), &size, kind, nullptr) == 1, "no digest can be made");
    // The buffer has room for the longest digest, so only the bytes written count: 32 for SHA-256,
    // which make 64 characters.
    return hex({bytes.data(), size});
}

}

std::string hex(std::span<const unsigned char> bytes)
{
    // The zero in the format keeps small bytes two characters wide: 10 becomes "0a".
    return fmt::format("{:02x}", fmt::join(bytes, ""));
}

std::string sha256(std::string_view text)
{
    return digest(text, EVP_sha256());
}

std::string md5(std::string_view text)
{
    return digest(text, EVP_md5());
}

std::string randomHex(std::size_t bytes)
{
    // The count is of raw bytes, so 16 give a text of 32 characters.
    std::vector<unsigned char> raw(bytes);
    require(RAND_bytes(raw.data(), static_cast<int>(bytes)) == 1, "the system gives no random numbers");
    return hex(raw);
}

}
