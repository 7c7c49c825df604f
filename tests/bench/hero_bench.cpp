/*
 * Measures opening the list of heroes, in a visit that is made before measuring starts.
 */
#include "bench/window_open.h"
#include "hero/model/hero_mgr.h"

namespace vq
{
namespace
{

// With all 31 heroes.
void HeroListOpen(benchmark::State& state)
{
    Visit visit("lord60");
    measureOpening(state, visit, [&] { visit.views().open(HeroMgr::browseView); });
}
BENCHMARK(HeroListOpen)->Unit(benchmark::kMillisecond)->Iterations(50);

}
}
