#include "bench/allocations.h"

#include "scene/gpu/memory.h"

#include <cstdlib>
#include <new>

thread_local std::size_t vq::allocations = 0;

// The benchmarks set the allocator as the program does.
[[maybe_unused]] static const bool isLikeTheProgram = (vq::keepMemoryForPictures(), true);

// The compiler takes our own pair for a mismatch once it has inlined one half.
#pragma GCC diagnostic ignored "-Wmismatched-new-delete"

// Every use of the heap is counted, so that a frame can show that it makes none.
void* operator new(std::size_t size)
{
    ++vq::allocations;
    if (void* memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}
