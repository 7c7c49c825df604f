/*
 * Keeps the looks that a team's buffs give it, in the order of their coming, and picks from them
 * what is to be drawn. Looks that come along with another are entries of their own under the same
 * buff id, so they leave together. Searches for a place or a filter start at the back, so the
 * newest wins.
 */
#include "battle/view/buff_view.h"

#include "scene/gpu/filters.h"

namespace vq
{

void BuffViews::add(const std::string& buffId, const BuffLook& look, bool heroOnly, EffectKit& kit)
{
    // A buff that comes again moves to the end of the list and starts anew at age 0.
    remove(buffId);
    const auto show = [&](const BuffLook& each) {
        // The entry only points to the look and to the kit's effect, so both must outlive it.
        shown_.push_back({buffId, &each, each.id.empty() ? nullptr : &kit.get(each), heroOnly});
    };
    show(look);
    std::ranges::for_each(look.other, show);
}

void BuffViews::remove(std::string_view buffId)
{
    std::erase_if(shown_, [buffId](const Shown& each) { return each.buffId == buffId; });
}

void BuffViews::pass(float seconds)
{
    for (Shown& each : shown_)
        each.age += seconds;
}

const BuffViews::Shown* BuffViews::at(BuffLook::Place place, bool ofHero) const
{
    const auto found = std::find_if(shown_.rbegin(), shown_.rend(), [&](const Shown& each) {
        return each.effect && each.look->pos == place && (ofHero || !each.heroOnly);
    });
    // This points into the vector, so it holds only until the next add or remove.
    return found == shown_.rend() ? nullptr : &*found;
}

bool BuffViews::does(BuffLook::Func func, bool ofHero) const
{
    return std::ranges::any_of(
        shown_, [&](const Shown& each) { return each.look->func == func && (ofHero || !each.heroOnly); });
}

Filter BuffViews::filter(bool ofHero) const
{
    using enum BuffLook::Func;
    for (auto each = shown_.rbegin(); each != shown_.rend(); ++each) {
        // An entry that doesn't reach the soldiers counts as none for them, and the search goes on
        // to older ones.
        switch (ofHero || !each->heroOnly ? each->look->func : none) {
        case gold:
            return shaderFilter("gold");
        case ice:
            return shaderFilter("blue");
        case petrifaction:
            return greyFilter();
        case outline:
            return outlineFilter();
        default:
            break;
        }
    }
    return {};
}

}
