/*
 * Sits between the game and the real line, so that a script can delay, refuse, lose or reword what
 * passes. send() settles a request's fate and keeps it in leaving_ if it is to leave late; pass()
 * then answers it without the server or puts it into asked_; update() asks the server, blocking
 * until the reply is there, and delivers what kept_ has held until it was due. What belongs to an
 * owner that has gone is dropped.
 */
#include "tour/unsteady_line.h"

#include "game/device.h"
#include "session/rules/ledger.h"

namespace vq
{

UnsteadyLine& UnsteadyLine::of(Device& device)
{
    return dynamic_cast<UnsteadyLine&>(*device.http);
}

int UnsteadyLine::keptBack() const
{
    const auto count = [](const auto& all) {
        return std::ranges::count_if(all, [](const auto& each) { return bool(each.owner); });
    };
    return static_cast<int>(count(leaving_) + count(kept_));
}

void UnsteadyLine::send(Owner& owner, HttpRequest request, Handler handler)
{
    // Only what the game waits for carries a number; the script's own questions don't.
    if (!request.form.contains("act_unique_version"))
        return line_->send(owner, std::move(request), std::move(handler));
    Mishap fate = mishap ? mishap(request) : Mishap();
    // The accent is put on first, so the mishap's own rewording works on what the game would have
    // read.
    if (accent)
        fate.retold = [put = accent(request), then = fate.retold](const std::string& body) {
            return then ? then(put(body)) : put(body);
        };
    Asked what{&owner, std::move(request), std::move(handler)};
    if (fate.leavesLate == 0)
        return pass(std::move(what), fate);
    const double due = Device::current().clock.now() + fate.leavesLate;
    leaving_.push_back({std::move(what), fate, due});
}

void UnsteadyLine::pass(Asked what, const Mishap& fate)
{
    const double now = Device::current().clock.now();
    // Takes the place of the game's handler and stores the reply instead. The delay counts from
    // here, not from the answer: with leavesLate 2 and late 3 the game hears about five seconds
    // after send().
    auto keep = [this, asker = what.owner, handler = what.handler, due = now + fate.late,
                 retold = fate.retold](HttpReply reply) {
        if (retold && reply.ok())
            reply.body = retold(reply.body);
        kept_.push_back({asker, handler, std::move(reply), due});
    };
    // Neither of these two gets into asked_, so the server isn't asked. `late` still holds, as the
    // time until the game hears of the failure.
    if (fate.lost)
        return keep({.end = HttpReply::End::timedOut, .fault = "lost on the way"});
    if (fate.refused)
        return keep({.status = 200, .body = Value{{"msg", badRequest}, {"time", std::floor(now)}}.dump()});
    if (fate.late > 0 || fate.retold)
        what.handler = std::move(keep);
    asked_.push_back(std::move(what));
}

HttpReply UnsteadyLine::ask(const HttpRequest& request)
{
    std::optional<HttpReply> reply;
    Owner asker;
    line_->send(asker, request, [&](const HttpReply& answer) { reply = answer; });
    // The pauses grow, so that a slow server isn't kept from the processor by who waits for it.
    constexpr std::chrono::microseconds longest(20000);
    for (std::chrono::microseconds pause(100); !reply; pause = std::min(pause * 9 / 8, longest)) {
        std::this_thread::sleep_for(pause);
        line_->update();
    }
    return *reply;
}

void UnsteadyLine::download(Owner& owner, HttpDownload what, Handler handler, Progress progress)
{
    line_->download(owner, std::move(what), std::move(handler), std::move(progress));
}

void UnsteadyLine::update()
{
    const auto isOver = [](const auto& each) { return !each.owner || each.due <= Device::current().clock.now(); };
    for (auto next = leaving_.end(); (next = std::ranges::find_if(leaving_, isOver)) != leaving_.end();) {
        Leaving leaving = std::move(*next);
        leaving_.erase(next);
        if (leaving.owner)
            pass(std::move(leaving), leaving.fate);
    }
    line_->update();
    // A handler may send the next request, which is answered in the next update.
    for (std::size_t count = asked_.size(); count > 0 && !asked_.empty(); --count) {
        const Asked next = std::move(asked_.front());
        asked_.pop_front();
        const HttpReply reply = next.owner ? ask(next.request) : HttpReply();
        if (next.owner)
            guard("reply", [&] { next.handler(reply); });
    }
    // A handler may send again and so add to this very list; hence the entry is moved out and
    // erased before the call, and the search starts anew after it.
    for (auto next = kept_.end(); (next = std::ranges::find_if(kept_, isOver)) != kept_.end();) {
        const Kept kept = std::move(*next);
        kept_.erase(next);
        if (kept.owner)
            guard("reply", [&] { kept.handler(kept.reply); });
    }
    // What an answer or a touch has given them to do is done before the frame, however busy the machine is.
    Device::current().workers.finish();
}

}
