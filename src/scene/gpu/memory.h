#pragma once

#include <cstddef>

namespace vq
{

// What a program that shows pictures says to the allocator before anything else.
void keepMemoryForPictures();

// Gives back to the system what is free just now, if that is more than so many bytes. It may take longer than a frame.
void returnFreeMemory(std::size_t most = 0);

}
