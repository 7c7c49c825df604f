#pragma once

#include "core/observable.h"
#include "scene/sprite.h"
#include "ui/widgets/label.h"

namespace vq
{

// Off or on: a bar of two halves with a knob over the one that holds. A tap flips it.
class QESwitch : public Node
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit QESwitch(const Options& options = {});

    // Shows off or on. `flipped` follows each flip by the player, in place of the handler before.
    void show(bool on, std::function<void(bool)> flipped);
    // Shows a setting and changes it.
    void follow(Observable<bool>& setting);
    bool isOn() const { return on_; }

private:
    void stand(bool on, double seconds);

    Sprite& knob_;
    std::array<QELabel*, 2> words_; // off, on
    std::function<void(bool)> flipped_;
    Owner following_;
    bool on_ = false;
};

}
