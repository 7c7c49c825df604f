/*
 * Ties a callback to the end of a shared handle, and builds the counting of holds on that.
 */
#include "core/holds.h"

#include "core/errors.h"

namespace vq
{

Hold::Hold(std::function<void()> ended)
{
    struct End {
        std::function<void()> ended;
        ~End() { guard("released hold", ended); }
    };
    end_ = std::make_shared<End>(std::move(ended));
}

Holds::Holds(Changed changed) : state_(std::make_shared<State>(State{0, std::move(changed)})) {}

Hold Holds::take()
{
    state_->add(1);
    // A hold may outlive its Holds. The weak pointer then finds nothing, and no count changes.
    return Hold([home = std::weak_ptr<State>(state_)] {
        if (auto state = home.lock())
            state->add(-1);
    });
}

void Holds::State::add(int step)
{
    const bool was = count > 0;
    count += step;
    if (changed && was != (count > 0))
        guard("hold", [&] { changed(count > 0); });
}

}
