#include "core/workers.h"

#include <algorithm>

namespace vq
{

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
    }
    wake_.notify_one();
}

void Workers::work()
{
    std::unique_lock lock(mutex_);
    while (true) {
        wake_.wait(lock, [this] { return ending_ || !waiting_.empty(); });
        if (ending_)
            return;
        {
            const Task task = std::move(waiting_.front());
            waiting_.pop_front();
            lock.unlock();
            guard("worker", task.job);
            lock.lock();
            ready_.push_back(task.reply);
        }
        finished_.notify_all();
    }
}

void Workers::deliver()
{
    std::vector<Reply*> ready;
    {
        const std::lock_guard lock(mutex_);
        ready.swap(ready_);
    }
    for (Reply* reply : ready) {
        auto place =
            std::find_if(replies_.begin(), replies_.end(), [&](const auto& each) { return each.get() == reply; });
        const std::unique_ptr<Reply> kept = std::move(*place);
        replies_.erase(place);
        if (const auto done = std::move(kept->done))
            guard("result of a worker", done);
    }
}

void Workers::finish()
{
    while (!replies_.empty()) {
        {
            std::unique_lock lock(mutex_);
            finished_.wait(lock, [this] { return !ready_.empty(); });
        }
        deliver();
    }
}

}
