#pragma once

#include <functional>
#include <memory>

namespace vq
{

// One reason why something has to wait. Keep it with whoever needs the time: it ends when it is released, or destroyed
// with its holder, so nothing stays blocked because somebody forgot, failed or left. Copies share one end.
class Hold
{
public:
    Hold() = default;
    // `ended` is called once, when the last copy ends.
    explicit Hold(std::function<void()> ended);

    void release() { end_.reset(); }
    explicit operator bool() const { return end_ != nullptr; }

private:
    std::shared_ptr<void> end_;
};

// Counts who holds something back: a pause, a locked screen, a loading mask.
class Holds
{
public:
    using Changed = std::function<void(bool held)>;

    // `changed` hears the first hold and the end of the last one, for as long as this object lives.
    explicit Holds(Changed changed = {});

    [[nodiscard]] Hold take();
    bool held() const { return state_->count > 0; }

private:
    struct State {
        int count = 0;
        Changed changed;
        void add(int step);
    };
    std::shared_ptr<State> state_;
};

}
