#include "bench/draw_frame.h"
#include "campaign/model/campaign_mgr.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>

namespace vq
{
namespace
{

// A window of the campaign, from the call to its first finished frame.
void CampaignOpen(benchmark::State& state, const char* path, const Value& args)
{
    Visit visit("conqueror");
    for (auto _ : state) {
        visit.get<CampaignDungeonMgr>().openView(path, ViewArgs(args));
        visit.game().update(1 / 60.0);
        drawFrame(*visit.device().window, visit.game().stage);
        state.PauseTiming();
        visit.views().closeAll();
        visit.wait(0.1);
        state.ResumeTiming();
    }
}
BENCHMARK_CAPTURE(CampaignOpen, map, CampaignDungeonMgr::MAP, Value::object())
    ->Unit(benchmark::kMillisecond)
    ->Iterations(100);
BENCHMARK_CAPTURE(CampaignOpen, chapter, CampaignDungeonMgr::MAP_DETAIL, Value{{"chapterId", "CP9"}})
    ->Unit(benchmark::kMillisecond)
    ->Iterations(100);
BENCHMARK_CAPTURE(CampaignOpen, stage, CampaignDungeonMgr::STAGE_DETAIL, Value{{"stage_id", "BR9_8"}})
    ->Unit(benchmark::kMillisecond)
    ->Iterations(100);

}
}
