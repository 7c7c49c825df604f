#pragma once

#include "scene/node.h"
#include "scene/pictures.h"

namespace vq
{

// Counts from one number to another in ten steps, a quarter of a second in all, and tells each of them.
ActionPtr countNumber(std::int64_t from, std::int64_t to, std::function<void(std::int64_t)> show);

// A number, or any text, written with pictures: "power_0" to "power_9" for the prefix "power". Other signs have names:
// "power_plus", "power_minus", "power_colon", "power_comma", "power_point", "power_slash", "power_percent"; letters
// stand for themselves. A blank is as wide as a 0.
class Digits : public Node
{
public:
    explicit Digits(std::string prefix, std::int64_t number = 0);

    Digits& text(std::string_view signs);
    Digits& number(std::int64_t value);
    // Counts from the number before to this one.
    Digits& roll(std::int64_t value);
    std::int64_t number() const { return number_; }

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

private:
    const Picture& pictureOf(char sign);

    std::string prefix_;
    std::int64_t number_ = 0;
    std::map<char, Picture> pictures_; // those used so far
    std::vector<const Picture*> signs_;
};

}
