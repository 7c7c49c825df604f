#pragma once

#include "net/http.h"

#include <deque>

namespace vq
{

// Fetches many files, so many at a time and each with three tries. All that is under way ends with the queue.
class Downloads
{
public:
    Downloads(Http& http, int atOnce) : http_(http), atOnce_(atOnce) {}

    // `done` hears how the last try ended.
    void fetch(HttpDownload what, Http::Handler done, Http::Progress progress = {});
    void clear();

    bool isBusy() const { return running_ > 0; }
    // Bytes of all files together, whatever came of them.
    std::uint64_t arrived() const { return arrived_; }

private:
    struct Job {
        HttpDownload what;
        Http::Handler done;
        Http::Progress progress;
        int tries = 0;
    };
    void next();
    void attempt(const std::shared_ptr<Job>& job);

    Http& http_;
    const int atOnce_;
    int running_ = 0;
    std::uint64_t arrived_ = 0;
    std::deque<std::shared_ptr<Job>> waiting_;
    Owner life_;
};

}
