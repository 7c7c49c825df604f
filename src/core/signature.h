#pragma once

#include <string>
#include <string_view>

namespace vq
{

// Two halves of a key, in hex. Who has the secret one can sign a text, and everybody with the open one can tell that it
// was he, and that nothing in it has changed since.
struct SigningKeys {
    std::string secret, open;
};

SigningKeys newSigningKeys();
// The open half that belongs to a secret one. Throws when that is none.
std::string openKeyOf(std::string_view secret);

std::string signatureOf(std::string_view text, std::string_view secret);
// False as well for a key or a signature that is none.
bool isSignedBy(std::string_view text, std::string_view signature, std::string_view open);

}
