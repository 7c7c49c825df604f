/*
 * Shows a map in small inside a clipped window. One factor, ratio, turns map points into points of
 * the ground picture and taps back into map points, and on each frame the marks move to where
 * their things are.
 */
#include "walking/view/mini_map.h"

#include "walking/view/walking_map.h"

namespace vq
{

MiniMap::MiniMap(WalkingMap& map, Picture ground, Size window)
    : ClipRect(window), map_(map), ground_(add<Sprite>(std::move(ground)))
{
    ground_.anchor(0, 0);
    look(1, {});
    ground_.onClick([this](const Touch& touch) { tapped.raise(ground_.fromWorld(touch.at()) * (1 / ratio())); });
    onFrame([this](float) { follow(); });
}

float MiniMap::ratio() const
{
    // A window 320 wide at zoom 2, over a map 6400 wide, gives 0.1.
    return size().width * zoom_ / map_.getMapLayer().size().width;
}

void MiniMap::look(float zoom, Vec2 centre)
{
    zoom_ = zoom;
    const Size whole = map_.getMapLayer().size();
    const Vec2 shown = whole.vec() * ratio(), wanted = size().vec() * 0.5f - centre * ratio();
    ground_.size(shown.x, shown.y);
    // Keeps the ground's edges out of the window. Where the ground is smaller than the window,
    // both limits are 0.
    ground_.pos(std::clamp(wanted.x, std::min(0.0f, size().width - shown.x), 0.0f),
                std::clamp(wanted.y, std::min(0.0f, size().height - shown.y), 0.0f));
}

Sprite& MiniMap::mark(const Node& thing, std::string_view picture)
{
    Sprite& sign = ground_.add<Sprite>(picture);
    sign.pos(thing.pos() * ratio());
    marks_.push_back({thing, sign});
    return sign;
}

void MiniMap::follow()
{
    std::erase_if(marks_, [this](const Mark& mark) {
        if (mark.thing && mark.sign)
            mark.sign->pos(mark.thing->pos() * ratio()).visible(mark.thing->visible());
        else if (mark.sign)
            mark.sign->removeNow();
        return !mark.thing || !mark.sign;
    });
}

}
