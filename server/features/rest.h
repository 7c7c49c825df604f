#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// What the forge and the heroes' skills need after each use. It adds up, and once it has grown too long, all of it has
// to pass before the next.
struct Rest {
    std::int64_t until = 0;
    bool locked = false;

    std::int64_t left(std::int64_t now) const { return std::max<std::int64_t>(0, until - now); }
    bool locks(std::int64_t now) const { return locked && until > now; }
    void grow(std::int64_t now, int seconds, int limit)
    {
        const std::int64_t whole = left(now) + seconds;
        until = now + whole;
        locked = whole > limit;
    }

    static void fields(auto& f)
    {
        f("until", &Rest::until);
        f("locked", &Rest::locked);
    }
};

}
