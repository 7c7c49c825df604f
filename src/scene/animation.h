#pragma once

#include "scene/sprite.h"

// Moving pictures, by the names under which the packs hold them. An animation is an action that shows its pictures once
// on a sprite, so it is repeated, followed by something, and replaced by tag like any other:
//
//     sparks.run(sequence(getAnimation("ForgingHouseBingBang"), removal()));
//     map.addChild(getPlayingAnimation("city_bird"));
//
// People and beasts are no such pictures: see Figure.

namespace vq
{

constexpr double G_ANIMATION_FRAME = 1 / 24.0; // seconds

// For a Sprite only. The last picture stays. One that nobody knows takes a moment and shows nothing.
ActionPtr getAnimation(std::string_view id, double frameTime = G_ANIMATION_FRAME);

// A sprite that plays for ever.
std::unique_ptr<Sprite> getPlayingAnimation(std::string_view id, double frameTime = G_ANIMATION_FRAME);

}
