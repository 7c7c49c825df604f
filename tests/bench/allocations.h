#pragma once

#include <cstddef>
#include <utility>

namespace vq
{

// How often this thread has used the heap.
extern thread_local std::size_t allocations;

// Counts the frames that use it. A still one doesn't, but a text that is shown for the first time has to be painted.
class AllocatingFrames
{
public:
    void next() { count_ += std::exchange(before_, allocations) != allocations; }
    int count() const { return count_; }

private:
    std::size_t before_ = allocations;
    int count_ = 0;
};

}
