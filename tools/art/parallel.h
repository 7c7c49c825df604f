#pragma once

#include <cstddef>
#include <functional>

namespace vq::art
{

// Calls work(0) ... work(count - 1) on all cores; throws the first failure once all are done.
void inParallel(size_t count, const std::function<void(size_t)>& work);

}
