#pragma once

#include "core/tables.h"
#include "sim/constants.h"

namespace vq
{

using sim::BattleType;

// A kind of battle is one row, by the number of its type. A feature that brings a kind writes it into
// tables/battle_kind/NAME.json, and no code asks for a type by name. Only where heroes need no hand, as in the arena,
// the fight knows by itself: the record depends on it.
struct BattleKind {
    static constexpr auto table = "battle_kind";

    // Who is shown in the upper right corner: nobody, the lord of the other camp, the same unless the computer plays
    // him, or he under the name that the battle was started with.
    enum class Opponent { none, lord, player, named };

    // ---- On the screen
    std::optional<int> skip_svip; // the SVIP level from which it can be skipped; never without one
    bool pvp = false;             // nothing drops: no counters and no bonus of the server's level
    Opponent opponent = Opponent::none;
    bool medal = false;       // the opponent's medals stand above his power
    bool double_speed = true; // may run twice as fast
    std::string no_quit;      // the text that refuses to let the player leave

    static void fields(auto& f)
    {
        f("skip_svip", &BattleKind::skip_svip);
        f("pvp", &BattleKind::pvp);
        f("opponent", &BattleKind::opponent);
        f("medal", &BattleKind::medal);
        f("double_speed", &BattleKind::double_speed);
        f("no_quit", &BattleKind::no_quit);
    }
};
constexpr auto wordsOf(BattleKind::Opponent)
{
    return std::array{"none", "lord", "player", "named"};
}

// A type without a row is a plain battle, with all the defaults.
const BattleKind& battleKind(Tables& tables, BattleType type);

}
