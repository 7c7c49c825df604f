#pragma once

#include <cstddef>
#include <iterator>

namespace vq
{

// Drops the oldest entries of a log that has grown longer than this. Its newest stand at the end.
template <class Log>
void keepNewest(Log& log, std::size_t most)
{
    if (log.size() > most)
        log.erase(log.begin(), std::next(log.begin(), static_cast<std::ptrdiff_t>(log.size() - most)));
}

}
