/*
 * Slides a knob between two words and reports the player's flips. Tap, show() and follow() all set
 * the state through stand(); only a tap calls flipped_.
 */
#include "ui/widgets/switch.h"

#include "game/device.h"

namespace vq
{

namespace
{

constexpr Size switchSize{150, 42};
constexpr int slideTag = 1;
constexpr double slide = 0.12;

// The middles are 75 - 35 = 40 and 75 + 35 = 110.
Vec2 middleOf(bool on)
{
    return {switchSize.width / 2 + (on ? 35.0f : -35.0f), switchSize.height / 2};
}

}

QESwitch::QESwitch(const Options&) : knob_(add<Sprite>("btn_grey_small"))
{
    size(switchSize);
    add<Sprite>("inset").size(switchSize).pos(switchSize.width / 2, switchSize.height / 2).z(-1);
    for (const bool on : {false, true}) {
        words_[on] = &add<QELabel>(
            TextOptions{.text = on ? "button_no" : "button_off", .size = "qe_18", .face = "bold", .shrink = 64});
        words_[on]->pos(middleOf(on));
    }
    stand(false, 0);
    touchMargin(8).onClick([this](const Touch&) {
        // Taps during a slide are dropped, so each flip is seen to its end.
        if (knob_.running(slideTag))
            return;
        Device::current().music.playEffect("click_button_public");
        stand(!on_, slide);
        if (flipped_)
            flipped_(on_);
    });
}

void QESwitch::show(bool on, std::function<void(bool)> flipped)
{
    following_.endTies();
    flipped_ = std::move(flipped);
    stand(on, 0);
}

void QESwitch::follow(Observable<bool>& setting)
{
    // Comes before the new tie, because show() ends the ties there are. The setting is held by
    // reference and must outlive its use here.
    show(setting, [&setting](bool on) { setting = on; });
    setting.bindWrites(following_, [this](bool on) { stand(on, slide); });
}

void QESwitch::stand(bool on, double seconds)
{
    on_ = on;
    knob_.picture(on ? "btn_green_small" : "btn_grey_small").size(74, 36);
    words_[on]->color(rgb(0xffffff));
    words_[!on]->color(rgb(0x6d533c));
    // A slide still under way would carry the knob off from its new place.
    knob_.stop(slideTag);
    if (seconds > 0)
        knob_.run(ease(Ease::sineOut, moveTo(seconds, middleOf(on))), slideTag);
    else
        knob_.pos(middleOf(on));
}

}
