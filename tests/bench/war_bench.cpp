#include "bench/allocations.h"
#include "bench/draw_frame.h"
#include "guild_war/view/war_scene.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>

namespace vq
{

// The field of the guild war with its display, and a hundred lords in all that the wardrobe has, who run about around
// the player's own: all of them are on the screen at once.
static void WarFrame(benchmark::State& state)
{
    constexpr int players = 100, suits[] = {1, 2, 3, 4, 5, 7, 8, 10, 11, 12}, reach = 8;
    constexpr double frame = 1 / 60.0;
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

    const auto free = map.grid.freeAround(map.getLordActor()->getGirdPos(), 0, reach);
    std::mt19937 chance(1);
    const auto anywhere = [&] {
        const Cell cell = free[chance() % free.size()];
        return MapPoint{static_cast<std::uint16_t>(cell.x), static_cast<std::uint16_t>(cell.y)};
    };
    std::vector<std::pair<CamelotActor*, ActorMove>> crowd;
    for (int i = 0; i < players; ++i) {
        const auto piece = [&](int kind) {
            return static_cast<std::uint16_t>(1000 * (1 + i % 3) + kind + suits[i % 10]);
        };
        WarField::Lord lord;
        static_cast<MapPoint&>(lord) = anywhere();
        lord.u = lord.n = fmt::format("Player {}", i);
        lord.m = static_cast<std::uint16_t>(i % 4 == 0 ? 1 + i / 4 % 8 : 0);
        lord.w = piece(200), lord.c = piece(0), lord.wp = piece(100);
        const auto& guild = std::next(war.war().group_list.begin(), i % 4)->second;
        lord.g = guild.g_name, lord.gid = static_cast<std::int32_t>(guild.gid);
        lord.flag = fmt::format("BAN{}", 1 + i % 4);
        lord.hp = 20 + i % 80;
        if (i % 10 == 0)
            lord.blessings = {"BF_251", "BF_252"};
        war.field.lords.set(lord.u, lord);
        crowd.push_back({map.crowd.find(lord.u), {.u = lord.u, .list = {{}}}});
    }
    visit.wait(3);
    drawFrame(*visit.device().window, visit.game().stage);

    AllocatingFrames allocating;
    for (auto _ : state) {
        for (auto& [avatar, move] : crowd)
            if (avatar->getState() == CamelotActor::STATE_STAND) {
                move.list[0] = anywhere();
                map.crowd.onActorMove(move);
            }
        visit.game().update(frame);
        drawFrame(*visit.device().window, visit.game().stage);
        allocating.next();
    }
    state.counters["allocating_frames"] = allocating.count();
    state.counters["pictures_MB"] = static_cast<double>(visit.device().pictures->bytes()) / (1 << 20);
    state.counters["calls"] = visit.device().window->canvas().count().calls;
}
BENCHMARK(WarFrame)->Unit(benchmark::kMillisecond)->Iterations(900);

}
