#pragma once

#include <cstddef>

namespace vq
{

// How often this thread has used the heap.
extern thread_local std::size_t allocations;

}
