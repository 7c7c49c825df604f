/*
 * Stands in for the network with a list of waiting requests, oldest first. Sending adds to the
 * list, a test's answer takes one out and runs its handler, and the end of an owner removes its
 * requests unheard. Time changes nothing here.
 */
#pragma once

#include "core/errors.h"
#include "net/http.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace vq
{

// A network that a test answers by hand, in whatever order and way it likes.
class FakeHttp final : public Http
{
public:
    void send(Owner& owner, HttpRequest request, Handler handler) override
    {
        waiting_.push_back(std::make_shared<Asked>(*this, owner, std::move(request), std::move(handler)));
    }
    void download(Owner& owner, HttpDownload what, Handler handler, Progress) override
    {
        // Only the address is passed on: no file is written and no progress is told.
        send(owner, {.url = std::move(what.url)}, std::move(handler));
    }

    void update() override {}

    std::size_t waiting() const { return waiting_.size(); }
    const HttpRequest& asked(std::size_t place = 0) const { return waiting_.at(place)->request; }

    // Ends the request at this place among those that wait, the oldest first.
    void answer(const HttpReply& reply, std::size_t place = 0)
    {
        // Taken off the list before its handler runs, since the handler may send more requests or
        // end its owner. This reference keeps it alive meanwhile.
        const auto ended = waiting_.at(place);
        waiting_.erase(waiting_.begin() + static_cast<std::ptrdiff_t>(place));
        guard("reply", [&] { ended->handler(reply); });
    }
    void answer(std::string body, std::size_t place = 0)
    {
        answer(HttpReply{.status = 200, .body = std::move(body)}, place);
    }

private:
    struct Asked final : Tie {
        Asked(FakeHttp& all, Owner& owner, HttpRequest what, Handler whenDone)
            : Tie(owner), home(all), request(std::move(what)), handler(std::move(whenDone))
        {
        }
        void ownerEnded() override
        {
            // May delete this very object, so nothing may touch its members afterwards.
            std::erase_if(home.waiting_, [this](const auto& asked) { return asked.get() == this; });
        }

        FakeHttp& home;
        HttpRequest request;
        Handler handler;
    };

    std::vector<std::shared_ptr<Asked>> waiting_;
};

}
