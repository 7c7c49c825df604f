#pragma once

#include "core/errors.h"
#include "core/owner.h"

#include <cstdint>
#include <functional>

namespace vq
{

// Calls everybody who is bound to it: higher priority first, then in the order of binding. Each call is guarded, so one
// failing handler doesn't stop the others. A handler bound during a raise hears the next one; one whose owner ends
// during it isn't called any more. The signal itself may go while it is being raised.
template <class... Args>
class Signal
{
public:
    using Handler = std::function<void(Args...)>;

    Signal() = default;
    Signal(const Signal&) = delete;
    Signal& operator=(const Signal&) = delete;
    ~Signal()
    {
        if (!state_)
            return;
        state_->clear();
        if (state_->raising == 0)
            delete state_;
        else
            state_->orphan = true;
    }

    void bind(Owner& owner, Handler handler, int priority = 1)
    {
        if (!state_)
            state_ = new State;
        Slot* slot = new Slot(owner, *state_, std::move(handler), priority);
        Slot** place = &state_->first;
        while (*place && (*place)->priority >= priority)
            place = &(*place)->next;
        slot->next = *place;
        *place = slot;
        ++state_->live;
    }

    void raise(Args... args) const
    {
        State* state = state_;
        if (!state || state->live == 0)
            return;
        ++state->raising;
        const std::uint64_t started = state->births;
        Slot* const outer = state->calling;
        for (Slot* slot = state->first; slot; slot = slot->next) {
            if (!slot->live || slot->birth >= started)
                continue;
            state->calling = slot;
            guard("listener", [&] { slot->handler(args...); });
        }
        state->calling = outer;
        if (--state->raising == 0) {
            if (state->orphan)
                delete state;
            else
                state->sweep();
        }
    }

    // Called by a handler during its call: it hears no more.
    void dropCaller() const
    {
        if (state_ && state_->calling)
            state_->drop(*state_->calling);
    }

    int size() const { return state_ ? state_->live : 0; }
    bool empty() const { return size() == 0; }
    void clear()
    {
        if (state_)
            state_->clear();
    }

private:
    struct State;

    struct Slot final : Tie {
        Slot(Owner& owner, State& home, Handler call, int rank)
            : Tie(owner), state(home), handler(std::move(call)), birth(home.births++), priority(rank)
        {
        }
        void ownerEnded() override { state.drop(*this); }

        State& state;
        Handler handler;
        std::uint64_t birth;
        Slot* next = nullptr;
        int priority;
        bool live = true;
    };

    struct State {
        Slot* first = nullptr;
        Slot* calling = nullptr;
        std::uint64_t births = 0;
        int live = 0;
        int raising = 0;
        bool orphan = false;
        bool dirty = false;

        ~State()
        {
            while (Slot* slot = first) {
                first = slot->next;
                delete slot;
            }
        }

        void drop(Slot& slot)
        {
            if (!slot.live)
                return;
            slot.live = false;
            dirty = true;
            --live;
            if (raising == 0)
                sweep();
        }

        void clear()
        {
            for (Slot* slot = first; slot; slot = slot->next)
                slot->live = false;
            live = 0;
            dirty = true;
            if (raising == 0)
                sweep();
        }

        // Destroying a handler may end other owners, so the list is whole again before anything is destroyed.
        void sweep()
        {
            if (!dirty)
                return;
            dirty = false;
            Slot* dead = nullptr;
            for (Slot** place = &first; *place;) {
                Slot* slot = *place;
                if (slot->live) {
                    place = &slot->next;
                    continue;
                }
                *place = slot->next;
                slot->next = dead;
                dead = slot;
            }
            while (Slot* slot = dead) {
                dead = slot->next;
                delete slot;
            }
        }
    };

    State* state_ = nullptr;
};

}
