#pragma once

#include "arena/model/arena_mgr.h"
#include "ui/lists/ranked_list.h"
#include "ui/view.h"
#include "ui/widgets/rich_text.h"
#include "walking/view/camelot_actor.h"

// What several windows of the arenas show.

namespace vq
{

// Makes a window of both arenas, each with its own manager.
template <class V>
void registerInArenas(Features& features, const std::string& name)
{
    features.view("app.arena.view." + name, [](Game& game) -> std::unique_ptr<BaseView> {
        return std::make_unique<V>(game, game.get<ArenaMgr>());
    });
    features.view("app.CrossArena.view.Cross" + name, [](Game& game) -> std::unique_ptr<BaseView> {
        return std::make_unique<V>(game, game.get<CrossArenaMgr>());
    });
}

// The name that an arena shows. The computer's fighters are named after their stretch of the ladder. In the arena of
// all worlds a lord's name comes with the number of his world.
template <class Somebody>
std::string nameIn(const Arena& arena, const Somebody& who)
{
    if (who.npc_id)
        return tr(arenaNpcName(arena.game.device.tables, who.rank));
    return arena.arena.abroad ? nameWithWorld(who.name, who.uid) : who.name;
}

// Who fought whom and how it ended; nothing for an end that isn't known.
void createNewLogText(QERichText& text, const Arena& arena, const ArenaBattle& battle);

// "Arena1st" to "Arena3rd"; empty for other places.
std::string medalOf(int place);

// A lord as he stands in an arena: his place above his name, his power at his feet, and crossed swords while he can be
// attacked.
class ArenaActor final : public CamelotActor
{
public:
    ArenaActor(Arena& arena, const ArenaFighter& fighter, Direction direction);

    ArenaActor& setStrength(std::int64_t power);
    ArenaActor& setCanAttack(bool can);

private:
    QELabel& power_;
    Node& marker_;
};

}
