/*
 * Answers questions about one hero and lays a battle's fields over a copy of him. A missing place
 * or skill counts as not worn or level 0, so the maps needn't be complete. The experience
 * functions read him against the level table and change nothing.
 */
#include "hero/rules/hero.h"

#include "core/exp_levels.h"

namespace vq
{

std::string slotKey(int position)
{
    return fmt::format("pos_{}", position);
}

RankSlots emptySlots()
{
    RankSlots slots;
    for (int position = 1; position <= rankSlots; ++position)
        slots[slotKey(position)] = {};
    return slots;
}

bool Hero::wears(int position) const
{
    const auto slot = military.find(slotKey(position));
    return slot != military.end() && slot->second.state == MitState::HAS_USER;
}

int Hero::skillLevel(const std::string& skill) const
{
    const auto known = skills.find(skill);
    return known == skills.end() ? 0 : known->second;
}

bool standsBefore(const Hero& a, const Hero& b)
{
    const auto first = std::tie(a.lv, a.star, a.military_lv), second = std::tie(b.lv, b.star, b.military_lv);
    return first != second ? first > second : naturalLess(a.id, b.id);
}

Hero withState(Hero hero, Value state)
{
    if (!state.is_object())
        return hero;
    // The nested fields are copied out first, then override those of the same name beside them.
    if (Value soldiers = state.value("soldier", Value()); soldiers.is_object())
        state.update(soldiers);
    // The state may carry an id, but the hero keeps his own.
    state.erase("id");
    patchWire(hero, state, hero.id);
    return hero;
}

std::int64_t roomForExp(const Hero& hero, const Table<HeroLevel>& levels, int lordLevel)
{
    const bool atTop = lordLevel >= static_cast<int>(levels.size());
    // One point short of the lord's next level: if that begins at 150, the most is 149, and a hero
    // with 120 has room for 29.
    const std::int64_t most = atTop ? expAt(levels, lordLevel) : expAt(levels, lordLevel + 1) - 1;
    return most - std::clamp<std::int64_t>(hero.exp, 0, most);
}

LevelProgress progressOf(const Hero& hero, const Table<HeroLevel>& levels)
{
    const LevelProgress progress = getCurrentLevelExp(levels, hero.lv, hero.exp);
    // A hero with less experience than his level begins at gets a full bar.
    return {hero.exp < expAt(levels, hero.lv) ? progress.span : progress.learned, progress.span};
}

}
