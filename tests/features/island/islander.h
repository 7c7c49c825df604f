/*
 * Lets a test play the islands by calls to the server alone. A battle is asked for, fought out
 * here by the simulation with automatic moves, and its statistics are sent back with the same
 * order. Refusals are handed on as answers.
 */
#pragma once

#include "core/table_files.h"
#include "island/rules/island.h"
#include "serverlib/test_server.h"
#include "sim/battle.h"

// Somebody who plays the islands without a screen.

namespace vq
{

inline sim::BattleStatistics playOut(const Value& start)
{
    // Read from the disk once and then shared by all battles of the run.
    static const sim::BattleTables tables(tablesIn(inSource("content") / "tables"));
    sim::Battle battle(tables, sim::readStartData(start));
    for (; !battle.state().over; battle.mainLoop())
        battle.autoBattle();
    return battle.state().statistics;
}

struct Islander : TestPlayer {
    using TestPlayer::TestPlayer;

    Value ask(const std::string& action, Params params = {})
    {
        return call("ResourceIslandAction." + action, std::move(params));
    }
    Value view() { return ask("IslandView")["info"]; }
    // An unknown id gives an empty value.
    Value point(const std::string& id) { return view()["builds"].value(id, Value()); }
    Value spy(const std::string& id) { return ask("IslandSpy", {{"b_id", id}, {"type", "2"}})["info"]; }
    // How much of a currency he had at his sign-in.
    std::int64_t purse(const char* letter) const { return info["user_info"]["score"][letter]; }
    void pass(std::int64_t seconds) { call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }

    // The whole answer: the refusal, or the result.
    Value fight(const std::string& id) { return battle({{"pk_type", "1"}, {"b_id", id}}); }
    Value battle(Params order)
    {
        // On a refusal nothing is fought, and the caller gets this answer unchanged.
        const Value start = call("AttackAction.attackPreInfo", order);
        if (start["msg"] != "success")
            return start;
        order["attack_json"] = sim::writeExact(sim::writeStatistics(playOut(start["info"])));
        return call("AttackAction.attack", order);
    }
};

}
