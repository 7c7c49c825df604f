#include "scene/gpu/memory.h"

#ifdef __GLIBC__
#include <malloc.h>
#endif

namespace vq
{

// A scene's large pictures go back to the system at once; by default the allocator learns to keep such blocks, and each
// thread does so for itself. What a window's pictures took is used again, since new memory takes longer than the
// pictures themselves.
void keepMemoryForPictures()
{
#ifdef __GLIBC__
    mallopt(M_MMAP_THRESHOLD, 6 << 20);
    mallopt(M_TRIM_THRESHOLD, 32 << 20);
    mallopt(M_TOP_PAD, 16 << 20);
    mallopt(M_ARENA_MAX, 1);
#endif
}

void returnFreeMemory([[maybe_unused]] std::size_t most)
{
#ifdef __GLIBC__
    if (mallinfo2().fordblks > most)
        malloc_trim(0);
#endif
}

}
