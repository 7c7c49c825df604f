#include "battle/rules/mock_battle.h"
#include "prologue/rules/actions.h"
#include "server/engine/actions.h"

// What a new player asks before he has a lord. Nothing of it lasts: his tasks begin where the prologue ends.

namespace vq::server
{

namespace
{

// One side of the prologue's battle.
struct StartCartoon {
    static constexpr auto table = "f_start_cartoon";

    std::string standpoint;                   // "self" or "enemy"
    std::map<int, std::string> formation;     // a team by its place
    std::map<std::string, std::string> leads; // a hero or a creep by his team
    int level = 1;
    double soldier_health = 1; // a factor: when its leaders have fallen, the battle is soon over

    static void fields(auto& f)
    {
        f("standpoint", &StartCartoon::standpoint, needed);
        f("formation", &StartCartoon::formation, needed);
        f("leads", &StartCartoon::leads, needed);
        f("level", &StartCartoon::level, needed);
        f("soldier_health", &StartCartoon::soldier_health);
    }
};

Value tellBattle(Call& call)
{
    call.require(call.mine<Lord>().lv == 0);
    MockCamp own, enemy;
    for (const auto& [id, row] : call.table<StartCartoon>()) {
        MockCamp& camp = row.standpoint == "self" ? own : enemy;
        camp.level = row.level;
        camp.soldierHealth = row.soldier_health;
        for (const auto& [place, team] : row.formation) {
            camp.heroes.resize(static_cast<std::size_t>(place));
            camp.heroes.back() = row.leads.at(team);
        }
    }
    return mockBattle(call.tables(), own, enemy);
}

FormationRecord tellParade(Call& call, const OfParade& of)
{
    call.require(of.type == 0 && call.mine<Lord>().lv == 0);
    const Value story = call.tables().rows("startConfig");
    Placement placement;
    for (const Value& hero : story.at("parade").at("heroes"))
        placement[int(placement.size()) + 1] = hero;
    return {.formation = {{1, entryOf(placement)}}};
}

}

void addPrologue(Actions& actions)
{
    actions.on(action::beginStoryBattle, tellBattle);
    actions.on(action::viewParade, tellParade);
    actions.on(action::passStoryTask, [](Call& call, const StoryTask& passed) {
        call.require(call.mine<Lord>().lv == 0 && (passed.task_id == "MQ_1" || passed.task_id == "MQ_2"));
    });
}

}
