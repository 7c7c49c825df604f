#pragma once

#include "server/features/arena/ladder.h"
#include "server/features/battle/battles.h"
#include "server/features/invented_lords/lords.h"

namespace vq::server
{

// How a player fares in one of the arenas.
struct Fortune {
    std::int64_t day = 0;
    int used = 0, bought = 0; // tries, on that day

    std::int64_t rested = 0, renewed = 0; // until then no battle, and no other opponents
    std::map<int, std::string> offered;   // who stood where; without a name it was the computer
    int offeredAt = -1;                   // the place that he had then

    int fighting = 0; // for this place, against him
    std::string rival;
    ArenaBouts log;

    int streak = 0;       // victories in a row
    int beaten = 0;       // by others since he last looked
    bool awaits = false;  // his reward at the next settlement
    bool watches = false; // the ladder moves for him

    static void fields(auto& f)
    {
        f("day", &Fortune::day);
        f("used", &Fortune::used);
        f("bought", &Fortune::bought);
        f("rested", &Fortune::rested);
        f("renewed", &Fortune::renewed);
        f("offered", &Fortune::offered);
        f("offeredAt", &Fortune::offeredAt);
        f("fighting", &Fortune::fighting);
        f("rival", &Fortune::rival);
        f("log", &Fortune::log);
        f("streak", &Fortune::streak);
        f("beaten", &Fortune::beaten);
        f("awaits", &Fortune::awaits);
        f("watches", &Fortune::watches);
    }
};
struct Fortunes {
    static constexpr auto block = "arenaFortunes";
    std::map<std::string, Fortune> byArena;
    static void fields(auto& f) { f("byArena", &Fortunes::byArena); }
};

// All that one of the arenas does for its players.
class Hall
{
public:
    Hall(const ArenaKind& its, AutoFight fights)
        : arena(its),
          fightOut_(std::move(fights)), climbing_{.name = its.feature,
                                                  .timesADay = 3,
                                                  .turn = [this](Call& call, Dice& dice) { climb(call, dice); },
                                                  .abroad = its.abroad}
    {
    }

    const ArenaKind& arena;

    ArenaInfo view(Call& call);
    OtherOpponents refresh(Call& call);
    ArenaRanking ranking(Call& call, const ArenaRankPage& asked);
    Admired admire(Call& call, const OfArenaPlace& asked);
    ArenaLog log(Call& call);
    ArenaTries buyTry(Call& call);
    void rest(Call& call);
    void settle(Call& call);
    void goOn(Call& call);

    BattleSide army(Call& call, const BattleOrder&);
    BattleSide meet(Call& call, const BattleOrder& order);
    void fought(Call& call, const Fight& fight, BattleServerResult& result);
    Value scout(Call& call);
    std::string film(Call& call);

    Fortune& fortune(Call& call);

private:
    const ArenaRules& rules(Call& call) const { return arenaRules(call.tables(), arena); }
    ArenaLadder& ladder(Call& call);
    int triesLeft(Call& call, const Fortune& his) const
    {
        return std::max(0, rules(call).free_time + his.bought - his.used);
    }
    void awaitSettlement(Call& call, Fortune& his);
    void watch(Call& call, Fortune& his);

    void offer(Call& call, Fortune& his);
    const std::map<int, std::string>& offered(Call& call, Fortune& his);
    ArenaFighter fighterAt(Call& call, int place);
    ArenaFighters fighters(Call& call, const std::map<int, std::string>& places);

    void climb(Call& call, Dice& dice);
    void attackPlayer(Call& call, Dice& dice, int place);
    void spreadNews(Call& call, Fortune& his, const ArenaBout& bout);
    std::string freeKey(Call& call, const Fortune& his);
    static void enter(Fortune& his, const ArenaBout& bout);

    static constexpr std::size_t mostInLog = 20;

    AutoFight fightOut_;
    Pastime climbing_;
    std::string looking_; // who is being told how all stand, and so needs no news of it
};

}
