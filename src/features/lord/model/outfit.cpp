/*
 * Picks the model names for a lord's look, falling back to a plain model and then to none, and
 * hands them to the figure piece by piece.
 */
#include "lord/model/outfit.h"

#include "scene/figure.h"

namespace vq
{

Outfit outfitOf(const LordLook& look, int mount, FunctionRef<bool(const std::string&)> usable)
{
    constexpr int firstWings = 1200; // all three figures wear the wings of the first
    const auto model = [&](const char* kind, int id, int plain) {
        for (const int each : {id, plain})
            if (std::string name = fmt::format("{}_{}", kind, each); usable(name))
                return name;
        return std::string();
    };
    // Clothes fall back to the first of their figure: figure 2 gives Actor_2001. Wing 1305 becomes
    // Wing_1205, then Wing_1201. Weapon 315 falls back to Weapon_301, as the integer division
    // drops the last two digits.
    return {.body = model("Actor", look.clothes, look.figure() * 1000 + 1),
            .mount = mount ? model("Mounts", mount, 1) : "",
            .wing = look.wing ? model("Wing", firstWings + look.wing % 100, firstWings + 1) : "",
            .weapon = look.sword ? model("Weapon", look.sword, look.sword / 100 * 100 + 1) : ""};
}

Outfit largeOutfitOf(const LordLook& look, int mount)
{
    Outfit outfit = outfitOf(look, mount, [](const std::string& model) { return Figure::exists(model); });
    // An empty name must stay empty, since that is what marks a missing piece.
    for (std::string* model : {&outfit.body, &outfit.mount})
        if (!model->empty())
            model->insert(0, "large_");
    return outfit;
}

void putOn(Figure& figure, const Outfit& outfit)
{
    figure.costume(outfit.body)
        .wear(Gear::mount, outfit.mount)
        .wear(Gear::wing, outfit.wing)
        .wear(Gear::weapon, outfit.weapon);
}

}
