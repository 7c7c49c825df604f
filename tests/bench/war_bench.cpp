#include "bench/measure_frames.h"
#include "bench/throng.h"
#include "guild_war/view/war_scene.h"

#include <benchmark/benchmark.h>

namespace vq
{

// The field of the guild war with its display, and a hundred lords in all that the wardrobe has, who run about around
// the player's own: all of them are on the screen at once.
static void WarFrame(benchmark::State& state)
{
    Visit visit("warLeader");
    visit.pass(301);
    GuildWarMgr& war = visit.get<GuildWarMgr>();
    war.enter();
    const auto field = [&] { return dynamic_cast<GuildWarScene*>(visit.game().scenes.getScene()); };
    visit.waitFor("the field", [&] { return field() != nullptr; });
    war.leave(); // from here on nobody moves by himself
    WalkingMap& map = field()->map();
    std::map<std::string, WarField::Lord> lords{
        {visit.game().user.uid(), war.field.lords.get(visit.game().user.uid())}};
    war.field.lords.updateTo(lords);
    map.initPlayer({100, 108});

    Throng throng(map, 8);
    for (int i = 0; i < Throng::players; ++i) {
        WarField::Lord lord;
        static_cast<MapPoint&>(lord) = throng.anywhere();
        static_cast<ActorDress&>(lord) = Throng::dress(i);
        const auto& guild = std::next(war.war().group_list.begin(), i % 4)->second;
        lord.g = guild.g_name, lord.gid = static_cast<std::int32_t>(guild.gid);
        lord.flag = fmt::format("BAN{}", 1 + i % 4);
        lord.hp = 20 + i % 80;
        if (i % 10 == 0)
            lord.blessings = {"BF_251", "BF_252"};
        war.field.lords.set(lord.u, lord);
    }
    visit.wait(3);
    measureFrames(state, visit, [&] { throng.run(); });
}
BENCHMARK(WarFrame)->Unit(benchmark::kMillisecond)->Iterations(900);

// What the server makes up for when nobody has asked for a quarter of an hour.
static void WarQuarter(benchmark::State& state)
{
    Visit visit("warLeader");
    visit.pass(301);
    for (auto _ : state) {
        visit.ask("TestAction.pass", {{"seconds", 900}});
        visit.ask("GroupResAction.ranking");
    }
}
BENCHMARK(WarQuarter)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(1);

}
