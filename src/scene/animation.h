#pragma once

#include "scene/sprite.h"

// Moving pictures, by the names under which the packs hold them. An animation is an action that shows its pictures once
// on a sprite, so it is repeated, followed by something, and replaced by tag like any other:
//
//     figure.run(forever(getHumanAnimation("MH1", "run", "front")), moveTag);
//     figure.run(sequence(getHumanAnimation("MH1", "dead", "front"), call(fallen)), moveTag);
//     card.addChild(getPlayingAnimation("task_reward"));

namespace vq
{

constexpr double G_ANIMATION_FRAME = 1 / 24.0; // seconds

// For a Sprite only. The last picture stays. One that nobody knows takes a moment and shows nothing.
ActionPtr getAnimation(std::string_view id, double frameTime = G_ANIMATION_FRAME);

// What figures do: a model ("MH1", "MS1"), an action ("stand", "run", "attack", "hurt", "dead", "skill"), a direction
// ("front", "back"), and for soldiers a colour ("red", "blue").
std::string humanAnimationName(std::string_view model, std::string_view action, std::string_view direction,
                               std::string_view colour = {});
ActionPtr getHumanAnimation(std::string_view model, std::string_view action, std::string_view direction,
                            std::string_view colour = {});

// A sprite that plays for ever.
std::unique_ptr<Sprite> getPlayingAnimation(std::string_view id, double frameTime = G_ANIMATION_FRAME);

// The picture of a speaking character. Numbers are people of the story; heroes and creeps are told apart by the key of
// their name, which begins with their kind ("H1_name", "CH11_name").
std::string getTextureFileById(std::string_view id, std::string_view nameKey = {});
// The bust of that picture: moving where it can, else still, else the one that stands for all.
std::unique_ptr<Sprite> createSpine(const std::string& picture);

}
