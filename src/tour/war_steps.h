#pragma once

#include "guild_war/view/war_scene.h"
#include "tour/visit.h"

// Steps on the field of the guild war, for walks and tests. Both players may take them.

namespace vq
{

inline GuildWarScene* fieldOf(Game& game)
{
    return dynamic_cast<GuildWarScene*>(game.scenes.getScene());
}

// He may be watching a fight.
inline GuildWarScene& awaitField(Visit& visit, Game& game)
{
    constexpr double longestFight = 250;
    visit.waitFor(
        "the field", [&] { return fieldOf(game) != nullptr; }, longestFight);
    visit.wait();
    return *fieldOf(game);
}

inline GuildWarScene& awaitField(Visit& visit)
{
    return awaitField(visit, visit.game());
}

// Leads a lord to a place of the war's map, out of his camp if he is there, and back to it after each fight.
inline void march(Visit& visit, Game& game, int place)
{
    const WarMap::Dot& goal = *warMap(game.device.tables).find(place);
    for (int seconds = 0; seconds < 300; ++seconds) {
        if (GuildWarScene* field = fieldOf(game)) {
            WalkingMap& map = field->map();
            const Cell stop =
                approachCell(map.grid, map.getLordActor()->getGridPos(), map.grid.netPixel2Grid({goal.x, goal.y}));
            if (map.getLordActor()->getGridPos() == stop)
                return;
            if (map.getLordActor()->getState() == CamelotActor::STATE_STAND)
                map.playerRunTo(stop);
        }
        visit.wait(1);
    }
    throw Error("the lord doesn't get there");
}

// Both have left their camps: the enemy waits near the tower before his own, and the player comes to him.
inline void marchToEnemy(Visit& visit, Game& enemy)
{
    const GuildWarMgr& war = visit.get<GuildWarMgr>();
    const int meeting = landingOf(war.groupOf(war.field.lords.get(enemy.user.uid()).gid));
    march(visit, enemy, meeting);
    WalkingMap& his = fieldOf(enemy)->map();
    const Cell landed = his.getLordActor()->getGridPos();
    his.playerRunTo({landed.x + 5, landed.y + 2});
    march(visit, visit.game(), meeting);
}

}
