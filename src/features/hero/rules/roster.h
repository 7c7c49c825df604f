#pragma once

#include "hero/rules/hero.h"

namespace vq
{

// The kinds of battle in which heroes have a state of their own.
enum class HeroMode { normal, arena, defence, guildWar, worldBoss, expedition, ancientEp };

// The player's heroes as they stand in each kind of battle. Only what differs there is kept, so a hero who grows has
// grown everywhere.
class Roster
{
public:
    explicit Roster(Heroes& heroes) : heroes_(heroes) {}

    // Copies, by id. A mode that the server has said nothing about has none; the arena always has all.
    std::map<std::string, Hero> in(HeroMode mode) const;
    std::optional<Hero> find(HeroMode mode, const std::string& id) const;

    // Guild war and world boss: a list of states, each with its `hero_id`.
    void takeList(HeroMode mode, const Value& states);
    // The two expeditions: states by hero id, and the formations by number, which say who stands in the field.
    void takeExpedition(HeroMode mode, const Value& states, const Value& formations);

    // Takes over a hero as a reply about the formation tells him, under his `idu`. Gives what he is now.
    std::optional<Hero> update(HeroMode mode, const Value& told);

private:
    std::optional<HeroStates>& statesOf(HeroMode mode) const;

    Heroes& heroes_;
    mutable std::map<HeroMode, std::optional<HeroStates>> told_; // of the modes that come with their formation
};

}
