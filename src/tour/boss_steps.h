#pragma once

#include "battle/model/battle_mgr.h"
#include "tour/visit.h"
#include "world_boss/view/boss_scene.h"

// Steps that walks, tests and measurements take to the giants.

namespace vq
{

// Lets time pass until a giant has just come.
inline void awaitGiant(Visit& visit)
{
    WorldBossMgr& giants = visit.get<WorldBossMgr>();
    const auto look = [&] {
        giants.view();
        visit.waitFor("word of the giants", [&] { return !giants.view.waiting(); });
    };
    look();
    for (bool wasThere = true; wasThere;) {
        wasThere = giants.present() != nullptr;
        double next = std::numeric_limits<double>::max();
        for (const auto& [number, boss] : giants.bosses)
            if (!wasThere || boss.on == 1)
                next = std::min(next, boss.ends);
        visit.pass(next - visit.game().serverTime.now() + 2);
        look();
    }
}

// Waits until the lord stands on their map.
inline WorldBossScene& awaitTable(Visit& visit)
{
    const auto scene = [&] { return dynamic_cast<WorldBossScene*>(visit.game().scenes.getScene()); };
    visit.waitFor(
        "the giants' map", [&] { return scene() && scene()->map().getLordActor(); }, 60);
    visit.wait();
    return *scene();
}

inline WorldBossScene& enterTable(Visit& visit)
{
    visit.get<WorldBossMgr>().enterScene();
    return awaitTable(visit);
}

}
