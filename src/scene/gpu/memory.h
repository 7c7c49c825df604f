#pragma once

namespace vq
{

// What a program that shows pictures says to the allocator before anything else.
void keepMemoryForPictures();

}
