#pragma once

#include "net/http.h"

#include <deque>
#include <memory>
#include <vector>

namespace vq
{

class Device;

// The network of a visit. The game's requests reach the server one by one, in the order in which they were sent, and
// each is answered within the next update: how long that takes in truth makes no difference to the game. Nothing goes
// wrong until a script says so:
//
//     UnsteadyLine::of(visit.device()).mishap = [](auto& request) { return UnsteadyLine::Mishap{.late = 2}; };
class UnsteadyLine final : public Http
{
public:
    struct Mishap {
        // Seconds of the visit's time for which the request, or its reply, is kept back. Others may overtake it.
        double leavesLate = 0, late = 0;
        bool refused = false; // the server never hears of the request, and the game is told no
        bool lost = false;    // the server never hears of it either, and the game gets no answer
        std::function<std::string(const std::string&)> retold; // what becomes of the answer on its way
    };

    explicit UnsteadyLine(std::unique_ptr<Http> line) : line_(std::move(line)) {}
    static UnsteadyLine& of(Device& device);

    // Asked once for each request.
    std::function<Mishap(const HttpRequest&)> mishap;
    // How the server puts all that it says, whatever else becomes of it; see Rewording.
    std::function<decltype(Mishap::retold)(const HttpRequest&)> accent;
    // Requests and replies that wait for their time.
    int keptBack() const;
    // Waits for the answer.
    HttpReply ask(const HttpRequest& request);
    // Whether the next update will bring answers.
    bool isAsked() const { return !asked_.empty(); }

    void send(Owner& owner, HttpRequest request, Handler handler) override;
    void download(Owner& owner, HttpDownload what, Handler handler, Progress progress = {}) override;
    void update() override;

private:
    struct Asked {
        Weak<Owner> owner;
        HttpRequest request;
        Handler handler;
    };
    struct Leaving : Asked {
        Mishap fate;
        double due = 0;
    };
    struct Kept {
        Weak<Owner> owner;
        Handler handler;
        HttpReply reply;
        double due = 0;
    };

    void pass(Asked what, const Mishap& fate);

    std::unique_ptr<Http> line_;
    std::deque<Asked> asked_;
    std::vector<Leaving> leaving_;
    std::vector<Kept> kept_;
};

}
