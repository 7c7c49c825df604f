/*
 * Plays the frames listed under a name as a tween whose part selects the frame, touching the
 * sprite just when that frame changes. A playing sprite gets its first picture at once and then
 * repeats the tween for ever.
 */
#include "scene/animation.h"

#include "scene/tween.h"

namespace vq
{

ActionPtr getAnimation(std::string_view id, double frameTime)
{
    const Pictures::Frames frames = Pictures::current().frames(id);
    const std::size_t count = frames->size();
    // Lasts one frame even without pictures, since forever() refuses a duration of 0. The start
    // value, count, is no valid index, so the first frame is set too.
    return tween(
        frameTime * static_cast<double>(std::max<std::size_t>(count, 1)), [count](Node&) { return count; },
        [frames, count](Node& node, std::size_t& shown, float part) {
            // Of 4 frames, a part of 0.6 gives index 2; a part of 1 would give 4 and is held at 3.
            const std::size_t now = std::min(static_cast<std::size_t>(part * static_cast<float>(count)), count - 1);
            if (count > 0 && std::exchange(shown, now) != now)
                static_cast<Sprite&>(node).picture((*frames)[now]);
        });
}

std::unique_ptr<Sprite> getPlayingAnimation(std::string_view id, double frameTime)
{
    auto sprite = std::make_unique<Sprite>();
    if (const auto frames = Pictures::current().frames(id); !frames->empty())
        sprite->picture(frames->front());
    sprite->run(forever(getAnimation(id, frameTime)));
    return sprite;
}

}
