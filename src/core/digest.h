#pragma once

#include <span>
#include <string>
#include <string_view>

namespace vq
{

// Two characters a byte.
std::string hex(std::span<const unsigned char> bytes);

// A short name for a text, however long: equal texts have equal ones, and nobody can find another text for one.
std::string sha256(std::string_view text);
// The older kind, which protects nothing: only for names that were given with it.
std::string md5(std::string_view text);

// So many bytes that nobody can guess.
std::string randomHex(std::size_t bytes);

}
