#include "scene/animation.h"

#include "scene/tween.h"

namespace vq
{

ActionPtr getAnimation(std::string_view id, double frameTime)
{
    const Pictures::Frames frames = Pictures::current().frames(id);
    const std::size_t count = frames->size();
    return tween(
        frameTime * static_cast<double>(std::max<std::size_t>(count, 1)), [count](Node&) { return count; },
        [frames, count](Node& node, std::size_t& shown, float part) {
            const std::size_t now = std::min(static_cast<std::size_t>(part * static_cast<float>(count)), count - 1);
            if (count > 0 && std::exchange(shown, now) != now)
                static_cast<Sprite&>(node).picture((*frames)[now]);
        });
}

std::string humanAnimationName(std::string_view model, std::string_view action, std::string_view direction,
                               std::string_view colour)
{
    return fmt::format("{}{}{}_{}_{}", colour, colour.empty() ? "" : "_", model, action, direction);
}

ActionPtr getHumanAnimation(std::string_view model, std::string_view action, std::string_view direction,
                            std::string_view colour)
{
    return getAnimation(humanAnimationName(model, action, direction, colour));
}

std::unique_ptr<Sprite> getPlayingAnimation(std::string_view id, double frameTime)
{
    auto sprite = std::make_unique<Sprite>();
    if (const auto frames = Pictures::current().frames(id); !frames->empty())
        sprite->picture(frames->front());
    sprite->run(forever(getAnimation(id, frameTime)));
    return sprite;
}

std::string getTextureFileById(std::string_view id, std::string_view nameKey)
{
    const bool number = !id.empty() && id.find_first_not_of("0123456789") == std::string_view::npos;
    const char* kind = number ? "npc" : nameKey.starts_with("CH") ? "creeps" : nameKey.starts_with('H') ? "hero" : "";
    return *kind ? fmt::format("{}_bust_{}", kind, id) : std::string();
}

std::unique_ptr<Sprite> createSpine(const std::string& picture)
{
    Pictures& pictures = Pictures::current();
    if (pictures.hasFrames(picture))
        return getPlayingAnimation(picture);
    return std::make_unique<Sprite>(pictures.has(picture) ? picture : "bust_default");
}

}
