/*
 * Measures how long the campaign's map, one of its chapters and one of its stages take to open
 * through their manager, in a visit made before measuring starts.
 */
#include "bench/window_open.h"
#include "campaign/model/campaign_mgr.h"

namespace vq
{
namespace
{

void CampaignOpen(benchmark::State& state, const char* path, const Value& args)
{
    Visit visit("conqueror");
    // Turning the arguments into ViewArgs belongs to the measured step.
    measureOpening(state, visit, [&] { visit.get<CampaignDungeonMgr>().openView(path, ViewArgs(args)); });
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
