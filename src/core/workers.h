#pragma once

#include "core/errors.h"
#include "core/function_ref.h"
#include "core/owner.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

namespace vq
{

// Threads for what would make a frame late: decoding pictures, reading files, fighting battles that nobody watches.
class Workers
{
public:
    explicit Workers(unsigned threads = std::max(2u, std::thread::hardware_concurrency()) - 1);
    Workers(const Workers&) = delete;
    // Waits for what is being done and drops the rest.
    ~Workers();

    // Runs `job` on some thread and gives its result to `done` in a later deliver(), or nothing when the job threw.
    // `done` belongs to the owner and isn't called once that has ended.
    template <class Job, class Done>
    void run(Owner& owner, Job job, Done done)
    {
        using Result = std::invoke_result_t<Job>;
        auto result = std::make_shared<std::optional<Result>>();
        start(
            owner, [result, job = std::move(job)]() mutable { result->emplace(job()); },
            [result, done = std::move(done)]() mutable { done(std::move(*result)); });
    }

    // Does job(0) to job(count - 1), which may not throw, on this thread and on those that have nothing else to do. Any
    // thread may ask for it. It takes part itself, so it never waits for one that is busy.
    void together(std::size_t count, FunctionRef<void(std::size_t)> job);

    // Hands out the finished results; called on the game thread once a frame.
    void deliver();
    // Hands out results as they come until nothing is left to do, for tests and loading without a screen.
    void finish();

private:
    // The part of a task that lives on the game thread. The worker only passes its number on.
    struct Reply final : Tie {
        Reply(Owner& owner, std::function<void()> what) : Tie(owner), done(std::move(what)) {}
        ~Reply() override { untie(); } // its owner may end with what it holds
        void ownerEnded() override { done = nullptr; }
        std::function<void()> done;
    };
    struct Task {
        std::function<void()> job;
        Reply* reply; // none when nobody waits for it
    };

    void start(Owner& owner, std::function<void()> job, std::function<void()> done);
    void work();
    void stayAwake(unsigned given) const;

    std::vector<std::unique_ptr<Reply>> replies_;
    std::mutex mutex_;
    std::condition_variable wake_, finished_;
    std::deque<Task> waiting_;
    std::vector<Reply*> ready_;
    std::atomic<unsigned> given_ = 0; // grows with each new task
    bool ending_ = false;
    std::vector<std::thread> threads_;
};

}
