#pragma once

#include "scene/sprite.h"

namespace vq
{

// A picture that shows only a part of itself: a bar that fills in one direction, or a sweep around the centre from the
// top on.
class Progress : public Sprite
{
public:
    enum class Fill { right, left, up, down, clockwise };

    Progress(std::string_view picture, Fill fill) : Sprite(picture), fill_(fill) {}
    Progress(Picture picture, Fill fill) : Sprite(std::move(picture)), fill_(fill) {}

    // 0 shows nothing, 100 the whole picture.
    float percent() const { return percent_; }
    Progress& percent(float value)
    {
        percent_ = std::clamp(value, 0.0f, 100.0f);
        return *this;
    }

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

private:
    Fill fill_;
    float percent_ = 0;
};

// For a Progress only.
ActionPtr progressTo(double seconds, float percent);

}
