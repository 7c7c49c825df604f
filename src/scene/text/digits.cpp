/*
 * Shows text as a row of pictures, one for each sign. text() looks them up and sets the node's
 * size, draw() lays them side by side, and number() and roll() both go through text(). The row
 * holds pointers into the map of pictures, which stay valid as the map grows.
 */
#include "scene/text/digits.h"

namespace vq
{

namespace
{

constexpr int countingSteps = 10;
constexpr double countingPause = 0.025;
constexpr int countingTag = 168;

std::string nameOf(char sign)
{
    switch (sign) {
    case '+':
        return "plus";
    case '-':
        return "minus";
    case ':':
        return "colon";
    case ',':
        return "comma";
    case '.':
        return "point";
    case '/':
        return "slash";
    case '%':
        return "percent";
    default:
        return {sign};
    }
}

}

ActionPtr countNumber(std::int64_t from, std::int64_t to, std::function<void(std::int64_t)> show)
{
    // The counter lives in the callback, so each round moves it on. From 0 to 25 the first round
    // shows 3, for 2.5 rounded; the last shows the goal itself, free of rounding.
    return repeat(countingSteps, sequence(call([from, to, show = std::move(show), step = 0]() mutable {
                                              ++step;
                                              const double part = static_cast<double>(step) / countingSteps;
                                              show(step == countingSteps
                                                       ? to
                                                       : from + std::llround(static_cast<double>(to - from) * part));
                                          }),
                                          wait(countingPause)));
}

Digits::Digits(std::string prefix, std::int64_t value) : prefix_(std::move(prefix))
{
    number(value);
}

const Picture& Digits::pictureOf(char sign)
{
    const auto [place, isNew] = pictures_.try_emplace(sign);
    // A blank gets a size but no texture, so draw() merely moves past it. The nested call may
    // insert the 0, since a map's iterators survive that.
    if (isNew && sign != ' ')
        place->second = Pictures::current().get(prefix_ + "_" + nameOf(sign));
    else if (isNew)
        place->second.size = pictureOf('0').size;
    return place->second;
}

Digits& Digits::text(std::string_view signs)
{
    signs_.clear();
    Size all;
    for (const char sign : signs) {
        const Picture& picture = pictureOf(sign);
        signs_.push_back(&picture);
        all = {all.width + picture.size.width, std::max(all.height, picture.size.height)};
    }
    size(all);
    return *this;
}

Digits& Digits::number(std::int64_t value)
{
    // A count still under way would write over the new number with its next step.
    stop(countingTag);
    number_ = value;
    return text(std::to_string(value));
}

Digits& Digits::roll(std::int64_t value)
{
    run(countNumber(number_, value, [this](std::int64_t now) { text(std::to_string(now)); }), countingTag);
    // The goal counts as the number at once, while the pictures still lag behind; a further roll
    // starts from it.
    number_ = value;
    return *this;
}

void Digits::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    float x = 0;
    for (const Picture* picture : signs_) {
        const Rect& frame = picture->frame;
        if (picture->texture)
            canvas.quad(*picture->texture, at, {x + frame.x, frame.y, frame.width, frame.height}, picture->area,
                        shade.premultiplied());
        x += picture->size.width;
    }
}

}
