#pragma once

#include "core/enums.h"
#include "core/tables.h"
#include "sim/constants.h"

namespace vq
{

using sim::BattleType;

// A kind of battle is one row, by the number of its type. A feature that brings a kind writes it into
// tables/battle_kind/NAME.json, and no code asks for a type by name. Only the simulation knows some types by itself, as
// those of the arenas, where heroes use their skills without the player: the battle's record depends on that.
struct BattleKind {
    static constexpr auto table = "battle_kind";

    // Who is shown in the upper right corner: nobody, the lord of the other camp, the same unless the computer plays
    // him, or he under the name that the battle was started with.
    enum class Opponent { none, lord, player, named };

    // Who fights it: the player, or the server, who either only tells the end or sends it all to be watched.
    enum class Fought { onScreen, unseen, byServer };
    // Parameters by name: the field of the order that each carries, or a number as it stands.
    using Fields = std::map<std::string, Value>;

    // ---- With the server
    std::optional<Fields> start; // all of the order unless told
    Fields end;
    Fought fought = Fought::onScreen;
    FormationProxyType formation = FormationProxyType::PRESET; // only the presets risk the city's soldiers
    std::string event;                                         // that tells the daily tasks of a result

    // ---- Afterwards
    bool result = true;     // a window tells it; else the player is led out at once
    bool again = false;     // a lost one can be fought again from there
    bool level_ups = false; // heroes who have risen are celebrated

    // ---- On the screen
    std::optional<int> skip_svip; // the SVIP level from which it can be skipped; never without one
    bool pvp = false;             // nothing drops: no counters and no bonus of the server's level
    Opponent opponent = Opponent::none;
    bool medal = false;       // the opponent's medals stand above his power
    bool double_speed = true; // may run twice as fast
    bool no_quit = false;     // the player can't leave before it is over

    static void fields(auto& f)
    {
        f("start", &BattleKind::start);
        f("end", &BattleKind::end);
        f("fought", &BattleKind::fought);
        f("formation", &BattleKind::formation);
        f("event", &BattleKind::event);
        f("result", &BattleKind::result);
        f("again", &BattleKind::again);
        f("level_ups", &BattleKind::level_ups);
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
constexpr auto wordsOf(BattleKind::Fought)
{
    return std::array{"on screen", "unseen", "by server"};
}

// A type without a row is a plain battle, with all the defaults.
const BattleKind& battleKind(Tables& tables, BattleType type);

// Which shares of a camp's fallen soldiers are dead and wounded; the others get up again. By the type of battle.
struct LossShares {
    double dead = 0, hurt = 0;

    static void fields(auto& f)
    {
        f("dead", &LossShares::dead);
        f("hurt", &LossShares::hurt);
    }
};
struct FightingReport {
    static constexpr auto table = "f_fighting_report";
    LossShares attacker, defender;

    static void fields(auto& f)
    {
        f("1", &FightingReport::attacker);
        f("2", &FightingReport::defender);
    }
};

// Null for a type of battle of which no losses are told.
const FightingReport* fightingReport(Tables& tables, BattleType type);

}
