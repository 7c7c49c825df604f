#pragma once

#include "net/http.h"

#include <memory>
#include <vector>

namespace vq
{

class Device;

// The network of a visit. It is sound until a script says what is to go wrong with the game's requests:
//
//     UnsteadyLine::of(visit.device()).mishap = [](auto& request) { return UnsteadyLine::Mishap{.late = 2}; };
class UnsteadyLine final : public Http
{
public:
    struct Mishap {
        double late = 0;      // seconds of the visit's time for which the reply is kept back; others may overtake it
        bool refused = false; // the server never hears of the request, and the game is told no
        std::function<std::string(const std::string&)> retold; // what becomes of the answer on its way
    };

    explicit UnsteadyLine(std::unique_ptr<Http> line) : line_(std::move(line)) {}
    static UnsteadyLine& of(Device& device);

    // Asked once for each request.
    std::function<Mishap(const HttpRequest&)> mishap;
    // Replies that are there and wait for their time.
    int keptBack() const;

    void send(Owner& owner, HttpRequest request, Handler handler) override;
    void download(Owner& owner, HttpDownload what, Handler handler, Progress progress = {}) override;
    void update() override;

private:
    struct Kept {
        Weak<Owner> owner;
        Handler handler;
        HttpReply reply;
        double due = 0;
    };

    std::unique_ptr<Http> line_;
    std::vector<Kept> kept_;
};

}
