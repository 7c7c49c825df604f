/*
 * Lets the player choose a whole number by buttons, knob or typing. These ways all end in
 * setBarValue, which bounds the number, redraws through refresh() and then tells the listeners if
 * it changed. The layout starts from the outer parts, and the track takes what is left between
 * them.
 */
#include "ui/widgets/slider_bar.h"

#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

constexpr Size whole{400, 44};
constexpr float gap = 20; // half the knob fits in
constexpr float rim = 3;  // of the track around what fills it
constexpr float boxWidth = 76;

}

QESliderBar::QESliderBar(const Options& options)
    : minNum_(options.minNum.value_or(options.interval)), maxNum_(options.maxNum), interval_(options.interval),
      less_(add<QEButton>(QEButton::Options{.image = "minus"})),
      more_(add<QEButton>(QEButton::Options{.image = "plus"})), track_(add<Sprite>("bar_back")),
      fill_(track_.add<Sprite>("bar_green")), knob_(track_.add<Sprite>("knob")), box_(add<Sprite>("inset_dark")),
      number_(box_.add<QELabel>(TextOptions{.color = options.color}))
{
    less_.onClicked([this] { setBarValue(num_ - interval_); });
    more_.onClicked([this] { setBarValue(num_ + interval_); });
    track_.touchMargin(12).onTouch([this](Touch& touch) { return drag(touch); });
    box_.visible(options.numVisible).onClick([this](const Touch&) { write(); });
    setBarValue(options.num);
    size(whole);
}

QESliderBar& QESliderBar::onChanged(Owner& owner, std::function<void(int)> handler)
{
    changed_.bind(owner, std::move(handler));
    return *this;
}

QESliderBar& QESliderBar::setBarValue(int value)
{
    // Not std::clamp, which needs the least to be no more than the most: with 1 and 0 this gives
    // 0.
    value = std::min(std::max(value, minNum_), std::max(maxNum_, 0));
    const bool news = std::exchange(num_, value) != value;
    // Redraws even when the number stays, as setRange may have moved the ends.
    refresh();
    if (news)
        changed_.raise(value);
    return *this;
}

QESliderBar& QESliderBar::setRange(int minNum, int maxNum)
{
    minNum_ = minNum;
    maxNum_ = maxNum;
    return setBarValue(num_);
}

void QESliderBar::onResize()
{
    const float middle = size().height / 2, button = less_.size().width;
    less_.pos(button / 2, middle);
    box_.size(boxWidth, 36).pos(size().width - boxWidth / 2, middle);
    number_.shrink(boxWidth - 12).pos(boxWidth / 2, box_.size().height / 2);
    more_.pos(size().width - (box_.visible() ? boxWidth + gap : 0) - button / 2, middle);
    // more_ must have its place by now. With a width of 400 and buttons of 40 it stands at 284, so
    // the track is 184 long, from 60 to 244, a gap from either button.
    track_.anchor(0, 0.5f).size(more_.pos().x - button - 2 * gap - button / 2, track_.size().height);
    track_.pos(button + gap, middle);
    refresh();
}

bool QESliderBar::drag(Touch& touch)
{
    const float at = track_.fromWorld(touch.at()).x;
    if (touch.began()) {
        if (touch.fingers.size() > 1 || touch.byWheel())
            return false; // one finger is enough
        const float off = at - knob_.pos().x;
        // A finger near the knob keeps its distance to it, so the knob doesn't jump; farther off,
        // the knob comes to the finger.
        grip_ = std::abs(off) < knob_.size().width ? off : 0;
    }
    // A float would miss the last of many millions.
    const double part = std::clamp((at - grip_) / track_.size().width, 0.0f, 1.0f);
    // Halfway from 1 to 100 is 49.5, rounded to 50, so 51.
    setBarValue(minNum_ + static_cast<int>(std::lround(part * (maxNum_ - minNum_))));
    return true;
}

// A field takes the number's place until the player is done, and each digit counts at once. What is no number becomes
// the least.
void QESliderBar::write()
{
    auto& field = box_.add<QETextInput>(QETextInput::Options{
        .placeHolder = std::to_string(num_), .color = "ricewhite", .image = "inset_dark", .maxLength = 9});
    field.size(box_.size()).pos(box_.size().width / 2, box_.size().height / 2).name("written");
    field.onEdit(*this, [this, &field](QETextInput::Edit edit) {
        // Copied before the field can remove itself.
        const std::string text = field.getText();
        if (edit == QETextInput::Edit::ended)
            field.removeSelf();
        // Stays 0 where no digits are read, and setBarValue lifts that to the least. Nine
        // characters at most fit an int.
        int value = 0;
        std::from_chars(text.data(), text.data() + text.size(), value);
        if (!text.empty())
            setBarValue(value);
    });
    field.startEditing();
}

void QESliderBar::refresh()
{
    const int range = maxNum_ - minNum_;
    // Without a range the bar is full for a number above 0 and empty otherwise.
    const float part = range > 0 ? static_cast<float>(num_ - minNum_) / static_cast<float>(range) : num_ > 0;
    const Size& track = track_.size();
    knob_.pos(track.width * part, track.height / 2);
    fill_.anchor(0, 0.5f).size((track.width - 2 * rim) * part, track.height - 2 * rim).pos(rim, track.height / 2);
    number_.plain(std::to_string(num_));
    less_.setIsEnabled(num_ > minNum_);
    // Needs room for a whole step: at 95 of 100 with a step of 10 it is off, though the knob still
    // reaches 100. The minus button may take a shorter last step.
    more_.setIsEnabled(num_ <= maxNum_ - interval_);
}

}
