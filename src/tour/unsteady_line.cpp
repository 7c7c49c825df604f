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
    const bool isTheGames = request.form.contains("act_unique_version");
    Mishap fate = mishap && isTheGames ? mishap(request) : Mishap();
    if (accent && isTheGames)
        fate.retold = [put = accent(request), then = fate.retold](const std::string& body) {
            return then ? then(put(body)) : put(body);
        };
    if (fate.leavesLate == 0)
        return pass(owner, std::move(request), std::move(handler), fate);
    const double due = Device::current().clock.now() + fate.leavesLate;
    leaving_.push_back({&owner, std::move(request), std::move(handler), fate, due});
}

void UnsteadyLine::pass(Owner& owner, HttpRequest request, Handler handler, const Mishap& fate)
{
    if (fate.late == 0 && !fate.refused && !fate.lost && !fate.retold)
        return line_->send(owner, std::move(request), std::move(handler));
    const double now = Device::current().clock.now();
    auto keep = [this, asker = Weak<Owner>(&owner), handler = std::move(handler), due = now + fate.late,
                 retold = fate.retold](HttpReply reply) {
        if (retold && reply.ok())
            reply.body = retold(reply.body);
        kept_.push_back({asker, handler, std::move(reply), due});
    };
    if (fate.lost)
        keep({.end = HttpReply::End::timedOut, .fault = "lost on the way"});
    else if (fate.refused)
        keep({.status = 200, .body = Value{{"msg", badRequest}, {"time", std::floor(now)}}.dump()});
    else
        line_->send(owner, std::move(request), std::move(keep));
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
        if (Owner* asker = leaving.owner.get())
            pass(*asker, std::move(leaving.request), std::move(leaving.handler), leaving.fate);
    }
    line_->update();
    // A handler may send the next request.
    for (auto next = kept_.end(); (next = std::ranges::find_if(kept_, isOver)) != kept_.end();) {
        const Kept kept = std::move(*next);
        kept_.erase(next);
        if (kept.owner)
            guard("reply", [&] { kept.handler(kept.reply); });
    }
}

}
