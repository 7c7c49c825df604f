#pragma once

#include "scene/geometry.h"
#include "sim/battle_team.h"

namespace vq
{

// Where the fight's cells and places lie on the map. The player's own camp always comes from the lower left, so for
// one who watches from camp 2 the columns run the other way.
struct FieldSpace {
    static constexpr Size mapSize{1920, 1080};

    bool mirrored = false;

    bool isOwn(const sim::BattleTeam& team) const { return team.enemy == mirrored; }
    // Whether it looks down to the left, as the enemy does at first.
    bool facesFront(const sim::BattleTeam& team) const
    {
        return (team.direction == sim::TeamDirection::front) != mirrored;
    }

    Vec2 at(sim::Cell cell) const
    {
        constexpr int bothCamps = 75; // the columns of two teams that face each other add up to it
        return vec(sim::getPositionByPoint({mirrored ? bothCamps - cell.x : cell.x, cell.y}));
    }
    // The middle of a block that stands on a cell.
    Vec2 middle(sim::Cell cell) const { return at(cell) + vec(sim::getPositionByIndex(middleSlot)); }
    // How far a place of the block lies from that.
    Vec2 offset(int slot) const
    {
        const int shown = mirrored ? slot + 10 * (2 - sim::columnOf(slot)) : slot;
        return vec(sim::getPositionByIndex(shown)) - vec(sim::getPositionByIndex(middleSlot));
    }

    static Vec2 vec(sim::Point point) { return {static_cast<float>(point.x), static_cast<float>(point.y)}; }

private:
    static constexpr int middleSlot = 8;
};

}
