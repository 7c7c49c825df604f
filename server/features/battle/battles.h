#pragma once

#include "battle/rules/battle_order.h"
#include "server/engine/actions.h"
#include "sim/statistics.h"

// The server remembers the battle that it has started, and fights it again from the uses of skills in the player's
// record before anything is paid. A feature brings a kind by its row in battle_kind and by this:
//
//     addBattleKind(actions, BattleType::pveDungeon, {.opponent = guardsOfStage, .settle = payStage});

namespace vq::server
{

// One camp, as the start data has it.
struct BattleSide {
    Value teams = Value::array(); // see heroTeam; what a team drops is its "item"
    Value lord = Value::object();
    std::string name;
};

// What a battle between the two is fought from.
Value startOf(BattleType type, const BattleSide& own, const BattleSide& enemy, std::size_t seed);

// A battle that the server has fought to its end.
struct Fight {
    BattleOrder order; // as it was started
    Value start;       // with the uses of skills
    sim::BattleStatistics statistics;

    bool won() const { return statistics.winner == ownCamp; }
    std::vector<std::string> heroes() const; // the player's
    int fallenHeroes() const;
    // The "item" of all enemy teams: what the player has seen them drop, if he won.
    Items carried() const;
};

struct BattleHost {
    // Refuses unless the player may fight this battle now, and says whom he meets.
    std::function<BattleSide(Call&, const BattleOrder&)> opponent;
    // Takes the price and pays: it adds star, item_list and hero_list to the result and calls the rule that the client
    // calls too. Winner, damage and losses are in it already. Fields of its own it answers by itself.
    std::function<void(Call&, const Fight&, BattleServerResult&)> settle;

    // The player's camp, where it isn't just the formation that the row names.
    std::function<BattleSide(Call&, const BattleOrder&)> army;
    // Answers action::scoutEnemy.
    std::function<Value(Call&)> scout;
    // The stored battle that action::viewStoredBattle asks for, where it isn't simply the one under pk_key.
    std::function<std::string(Call&)> storedKey;
};
void addBattleKind(Actions& actions, BattleType type, BattleHost host);

// A camp as a scout tells of it: the answer to action::scoutEnemy.
Value scoutReport(const BattleSide& side, std::int64_t power);

// A hero as he is now, for hero_list.
HeroResult heroResult(Call& call, const std::string& id);

// Keeps it to be watched again, and gives its key: a new one, or one whose battle it replaces.
std::string storeBattle(Call& call, const Fight& fight, std::string key = {});

// Fights a battle for somebody who isn't there: his heroes use their skills as soon as they can.
using AutoFight = std::function<Fight(Call&, Value start)>;
AutoFight autoFightOf(Actions& actions);

}
