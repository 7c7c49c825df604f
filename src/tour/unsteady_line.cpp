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
    return static_cast<int>(std::ranges::count_if(kept_, [](const Kept& each) { return bool(each.owner); }));
}

void UnsteadyLine::send(Owner& owner, HttpRequest request, Handler handler)
{
    // Only what the game waits for carries a number; the script's own questions don't.
    const Mishap fate = mishap && request.form.contains("act_unique_version") ? mishap(request) : Mishap();
    if (fate.late == 0 && !fate.refused && !fate.retold)
        return line_->send(owner, std::move(request), std::move(handler));
    const double now = Device::current().clock.now();
    auto keep = [this, asker = Weak<Owner>(&owner), handler = std::move(handler), due = now + fate.late,
                 retold = fate.retold](HttpReply reply) {
        if (retold)
            reply.body = retold(reply.body);
        kept_.push_back({asker, handler, std::move(reply), due});
    };
    if (fate.refused)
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
    line_->update();
    const auto isOver = [](const Kept& each) { return !each.owner || each.due <= Device::current().clock.now(); };
    // A handler may send the next request.
    for (auto next = kept_.end(); (next = std::ranges::find_if(kept_, isOver)) != kept_.end();) {
        const Kept kept = std::move(*next);
        kept_.erase(next);
        if (kept.owner)
            guard("reply", [&] { kept.handler(kept.reply); });
    }
}

}
