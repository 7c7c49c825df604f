/*
 * Makes an account's token from its name alone, so that equal accounts give equal tokens.
 */
#include "session/rules/session.h"

#include "core/digest.h"

namespace vq
{

std::string standInToken(std::string_view account)
{
    return sha256(fmt::format("stand-in/{}", account));
}

}
