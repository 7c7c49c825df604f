/*
 * Puts together how a hero stands in a kind of battle: the owned hero as the base, the fields kept
 * for that mode on top. The take functions replace what is kept, find lays it over a copy, and
 * update writes to the owned hero in normal mode and to the mode's fields otherwise.
 */
#include "hero/rules/roster.h"

namespace vq
{

namespace
{

constexpr int arenaSoldiers = 14;

bool isExpedition(HeroMode mode)
{
    return mode == HeroMode::expedition || mode == HeroMode::ancientEp;
}

// Null unless it is there.
Value memberOf(const Value& map, const std::string& name)
{
    return map.is_object() ? map.value(name, Value()) : Value();
}

}

std::optional<HeroStates>& Roster::statesOf(HeroMode mode) const
{
    // Indexing makes an empty entry for a mode not asked for before, which is why a const method
    // needs the map to be mutable.
    return mode == HeroMode::arena ? heroes_.arenaHad : mode == HeroMode::defence ? heroes_.defenceHad : told_[mode];
}

std::optional<Hero> Roster::find(HeroMode mode, const std::string& id) const
{
    const Hero* owned = heroes_.had.find(id);
    const std::optional<HeroStates>& states = statesOf(mode);
    if (!owned || (!states && mode != HeroMode::normal && mode != HeroMode::arena))
        return {};
    Hero hero = *owned;
    // These are starting values, so they must come before the kept state, which may override them.
    if (isExpedition(mode))
        hero.anger = 0, hero.rate_hp = 1, hero.battle_on = 0;
    if (states && states->contains(id))
        hero = withState(std::move(hero), states->at(id));
    // Comes last, so that it holds whatever the kept state says.
    if (mode == HeroMode::arena)
        hero.soldier_num = arenaSoldiers;
    return hero;
}

std::map<std::string, Hero> Roster::in(HeroMode mode) const
{
    std::map<std::string, Hero> all;
    for (const auto& [id, owned] : heroes_.had)
        if (auto hero = find(mode, id))
            all.emplace(id, *std::move(hero));
    return all;
}

void Roster::takeList(HeroMode mode, const Value& states)
{
    HeroStates& kept = statesOf(mode).emplace();
    for (const Value& state : states)
        if (const Value id = memberOf(state, "hero_id"); id.is_string())
            kept[id] = state;
}

void Roster::takeExpedition(HeroMode mode, const Value& states, const Value& formations)
{
    HeroStates& kept = statesOf(mode).emplace();
    const Value order = memberOf(memberOf(formations, mode == HeroMode::expedition ? "8" : "14"), "order");
    for (const auto& [id, owned] : heroes_.had) {
        // An owned hero gets an entry even if nothing is told of him, and a told battle_on wins
        // over the one from the formation.
        Value& state = kept[id] = {{"battle_on", order.contains(id) ? 1 : 0}};
        if (const Value told = memberOf(states, id); told.is_object())
            state.update(told);
    }
}

std::optional<Hero> Roster::update(HeroMode mode, const Value& told)
{
    const std::string id = readField<std::string>(told, "idu");
    const std::optional<Hero> before = find(mode, id);
    if (!before)
        return {};
    Hero hero = withState(*before, told);
    if (mode == HeroMode::normal) {
        heroes_.had.set(id, hero);
        return hero;
    }
    std::optional<HeroStates>& states = statesOf(mode);
    // Only the arena can get here without states, since find lets it pass.
    Value& state = (states ? *states : states.emplace())[id];
    const Value was = writeRecord(*before), is = writeRecord(hero);
    // Keeps only what the reply changed; a level copied along would hide later growth of the owned
    // hero.
    for (const auto& [field, value] : is.items())
        if (value != was.value(field, Value()))
            state[field] = value;
    return hero;
}

}
