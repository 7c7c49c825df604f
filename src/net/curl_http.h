#pragma once

#include "net/http.h"

#include <chrono>
#include <memory>
#include <vector>

namespace vq
{

// The real network. Transfers go on in the background of the frames: update() moves all of them without waiting and
// calls the handlers of those that have ended.
class CurlHttp final : public Http
{
public:
    // All time limits are multiplied by `patience`: for a server that shares a busy machine, as in tests.
    explicit CurlHttp(double patience = 1);
    ~CurlHttp() override;

    void send(Owner& owner, HttpRequest request, Handler handler) override;
    void download(Owner& owner, HttpDownload what, Handler handler, Progress progress = {}) override;

    void update() override;

private:
    struct Transfer;

    void start(std::shared_ptr<Transfer> transfer);
    std::shared_ptr<Transfer> take(const Transfer* transfer);
    void finishEnded(void* connections);

    double patience_;
    // What is only fetched, as portraits and files, has connections of its own, so that it never holds up an action.
    void *forms_, *fetches_;
    std::chrono::steady_clock::time_point silentAt_; // when an answer last failed to come
    std::vector<std::shared_ptr<Transfer>> transfers_;
};

}
