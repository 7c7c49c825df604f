/*
 * Makes key pairs, signs texts and checks signatures with Ed25519 through OpenSSL; keys and
 * signatures go in and out as hex. Secrets pass through secretKey, which throws for a bad one,
 * while isSignedBy answers false for malformed hex. No state is kept between calls: keys and
 * contexts are freed when their owners go out of scope.
 */
#include "core/signature.h"

#include "core/digest.h"
#include "core/errors.h"

#include <openssl/evp.h>

#include <array>
#include <charconv>
#include <memory>

namespace vq
{

namespace
{

constexpr std::size_t keySize = 32, signatureSize = 64; // bytes
constexpr int kind = EVP_PKEY_ED25519;

struct FreeKey {
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
    void operator()(EVP_MD_CTX* context) const { EVP_MD_CTX_free(context); }
};
using Key = std::unique_ptr<EVP_PKEY, FreeKey>;
using Context = std::unique_ptr<EVP_MD_CTX, FreeKey>;

using Bytes = std::basic_string<unsigned char>;

// Empty when the text isn't so many bytes in hex.
Bytes bytesOf(std::string_view text, std::size_t size)
{
    Bytes bytes(size, 0);
    if (text.size() != 2 * size)
        return {};
    for (std::size_t i = 0; i < size; ++i) {
        const char* const from = text.data() + 2 * i;
        // Both digits have to be used up: for "4g" the parse stops after the 4, so ptr is from + 1
        // and the whole text is refused.
        if (std::from_chars(from, from + 2, bytes[i], 16).ptr != from + 2)
            return {};
    }
    return bytes;
}

const unsigned char* raw(std::string_view text)
{
    return reinterpret_cast<const unsigned char*>(text.data());
}

Key secretKey(std::string_view secret)
{
    const Bytes bytes = bytesOf(secret, keySize);
    // A text that isn't 64 hex digits gives a null key here, so the one check below covers it and
    // a refusal by OpenSSL alike.
    Key key(bytes.empty() ? nullptr : EVP_PKEY_new_raw_private_key(kind, nullptr, bytes.data(), bytes.size()));
    require(key != nullptr, "this is no key to sign with");
    return key;
}

}

SigningKeys newSigningKeys()
{
    const std::string secret = randomHex(keySize);
    return {secret, openKeyOf(secret)};
}

std::string openKeyOf(std::string_view secret)
{
    std::array<unsigned char, keySize> bytes{};
    std::size_t size = bytes.size();
    require(EVP_PKEY_get_raw_public_key(secretKey(secret).get(), bytes.data(), &size) == 1, "the key has no open half");
    return hex(bytes);
}

std::string signatureOf(std::string_view text, std::string_view secret)
{
    const Key key = secretKey(secret);
    const Context context(EVP_MD_CTX_new());
    std::array<unsigned char, signatureSize> bytes{};
    std::size_t size = bytes.size();
    // Ed25519 hashes the text itself, so no digest is named, and the text goes in with one call
    // instead of piece by piece.
    require(EVP_DigestSignInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
                EVP_DigestSign(context.get(), bytes.data(), &size, raw(text), text.size()) == 1,
            "a text can't be signed");
    return hex(bytes);
}

bool isSignedBy(std::string_view text, std::string_view signature, std::string_view open)
{
    const Bytes bytes = bytesOf(signature, signatureSize), half = bytesOf(open, keySize);
    // Wrong lengths and digits end here, since bytesOf gives nothing rather than a part.
    if (bytes.empty() || half.empty())
        return false;
    const Key key(EVP_PKEY_new_raw_public_key(kind, nullptr, half.data(), half.size()));
    const Context context(EVP_MD_CTX_new());
    return key && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(context.get(), bytes.data(), bytes.size(), raw(text), text.size()) == 1;
}

}
