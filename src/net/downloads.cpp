/*
 * Runs a queue of downloads in a fixed number of slots: a file waits for a free slot, keeps it
 * through its tries, and gives it up before its handler is called.
 */
#include "net/downloads.h"

namespace vq
{

namespace
{
constexpr int mostTries = 3;
}

void Downloads::fetch(HttpDownload what, Http::Handler done, Http::Progress progress)
{
    waiting_.push_back(std::make_shared<Job>(std::move(what), std::move(done), std::move(progress)));
    next();
}

void Downloads::clear()
{
    // The handlers of ended downloads never come to count themselves down, so the count is reset
    // by hand.
    life_.end();
    waiting_.clear();
    running_ = 0;
}

void Downloads::next()
{
    while (running_ < atOnce_ && !waiting_.empty()) {
        const auto job = std::move(waiting_.front());
        waiting_.pop_front();
        ++running_;
        attempt(job);
    }
}

void Downloads::attempt(const std::shared_ptr<Job>& job)
{
    ++job->tries;
    const auto ended = [this, job](const HttpReply& reply) {
        if (!reply.ok() && reply.end != HttpReply::End::unwritten && job->tries < mostTries)
            return attempt(job);
        --running_;
        next();
        job->done(reply); // may end the queue
    };
    const auto moved = [this, job, before = std::uint64_t(0)](std::uint64_t arrived, std::uint64_t whole) mutable {
        // Reports give the total of this try, so only the growth is added: 100, then 250 adds 100
        // and 150.
        arrived_ += arrived - std::exchange(before, arrived);
        if (job->progress)
            job->progress(arrived, whole);
    };
    http_.download(life_, job->what, ended, moved);
}

}
