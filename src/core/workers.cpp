#include "core/workers.h"

#include <algorithm>

namespace vq
{

namespace
{
constexpr std::size_t mostHelpers = 3; // a phone has no more fast cores to spare
}

Workers::Workers(unsigned threads)
{
    for (unsigned i = 0; i < threads; ++i)
        threads_.emplace_back([this] { work(); });
}

Workers::~Workers()
{
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
        waiting_.clear();
    }
    wake_.notify_all();
    for (std::thread& thread : threads_)
        thread.join();
}

void Workers::start(Owner& owner, std::function<void()> job, std::function<void()> done)
{
    replies_.push_back(std::make_unique<Reply>(owner, std::move(done)));
    {
        const std::lock_guard lock(mutex_);
        waiting_.push_back({std::move(job), replies_.back().get()});
        ++given_;
    }
    wake_.notify_one();
}

void Workers::together(std::size_t count, FunctionRef<void(std::size_t)> job)
{
    struct Share {
        std::atomic<std::size_t> next = 0, done = 0;
    };
    const auto share = std::make_shared<Share>();
    // Who comes late finds nothing left, and must not touch the job: it may be gone.
    const auto help = [share, count, job] {
        for (std::size_t i; (i = share->next++) < count;) {
            job(i);
            ++share->done;
        }
    };
    const std::size_t helpers = count > 0 ? std::min({count - 1, threads_.size(), mostHelpers}) : 0;
    if (helpers > 0) {
        {
            const std::lock_guard lock(mutex_);
            waiting_.insert(waiting_.begin(), helpers, Task{help, nullptr});
            ++given_;
        }
        for (std::size_t i = 0; i < helpers; ++i)
            wake_.notify_one();
    }
    help();
    // What is left is under way, and done sooner than a thread falls asleep and wakes.
    while (share->done < count)
        std::this_thread::yield();
}

void Workers::work()
{
    std::unique_lock lock(mutex_);
    while (true) {
        wake_.wait(lock, [this] { return ending_ || !waiting_.empty(); });
        if (ending_)
            return;
        Task task = std::move(waiting_.front());
        waiting_.pop_front();
        lock.unlock();
        guard("worker", task.job);
        task.job = nullptr; // before the lock is taken: it may free megabytes
        lock.lock();
        if (task.reply) {
            ready_.push_back(task.reply);
            finished_.notify_all();
        } else if (waiting_.empty()) {
            const unsigned given = given_;
            lock.unlock();
            stayAwake(given);
            lock.lock();
        }
    }
}

// The pages of a window follow each other closely, and to wake a thread takes as long as to unpack a part of one.
void Workers::stayAwake(unsigned given) const
{
    constexpr std::chrono::microseconds patience(1000);
    const auto began = std::chrono::steady_clock::now();
    while (given_ == given && std::chrono::steady_clock::now() - began < patience)
        std::this_thread::yield();
}

void Workers::deliver()
{
    std::vector<Reply*> ready;
    {
        const std::lock_guard lock(mutex_);
        ready.swap(ready_);
    }
    std::vector<std::unique_ptr<Reply>> next; // apart, as a `done` may start new tasks
    for (auto& reply : replies_)
        if (std::ranges::count(ready, reply.get()) > 0)
            next.push_back(std::move(reply));
    std::erase(replies_, nullptr);
    for (const auto& reply : next)
        if (const auto done = std::move(reply->done))
            guard("result of a worker", done);
}

// In the order in which they were begun, whichever thread was the quickest: a script sees the same each time.
void Workers::finish()
{
    while (!replies_.empty()) {
        {
            std::unique_lock lock(mutex_);
            finished_.wait(lock, [this] { return ready_.size() == replies_.size(); });
        }
        deliver();
    }
}

}
