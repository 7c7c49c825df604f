#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// The part of a long list that a client has asked for: the places from `first` to `last`, counted from 1. An empty list
// has one page without any. A page that isn't there is refused.
struct Page {
    Page(Call& call, int its, std::size_t length, int size)
        : number(its), pages(std::max(1, (int(length) + size - 1) / size))
    {
        call.require(number >= 1 && number <= pages);
        first = (number - 1) * size + 1;
        last = std::min(int(length), number * size);
    }

    int number, pages, first = 0, last = 0;
};

// The same for a ranking, of which only the first hundred places are shown.
inline Page rankedPage(Call& call, int number, std::size_t length)
{
    constexpr int aPage = 20;
    constexpr std::size_t mostListed = 100;
    return {call, number, std::min(length, mostListed), aPage};
}

}
