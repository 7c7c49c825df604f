/*
 * Hands out the numbers below count through one shared atomic counter to at most one thread per
 * core, and keeps the first exception for the caller.
 */
#include "parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

namespace vq::art
{

void inParallel(size_t count, const std::function<void(size_t)>& work)
{
    std::atomic<size_t> next = 0;
    std::mutex mutex;
    std::exception_ptr failure;
    std::vector<std::jthread> workers;
    for (size_t i = 0; i < std::min<size_t>(count, std::max(1u, std::thread::hardware_concurrency())); ++i)
        workers.emplace_back([&] {
            for (size_t item; (item = next++) < count;)
                try {
                    work(item);
                } catch (...) {
                    std::scoped_lock lock(mutex);
                    if (!failure)
                        failure = std::current_exception();
                }
        });
    // Destroying the jthreads joins them, so failure is read only when no worker can still write
    // it.
    workers.clear();
    if (failure)
        std::rethrow_exception(failure);
}

}
