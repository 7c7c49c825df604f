/*
 * Times how red dots catch up after a change of the one number that all rows watch, and checks
 * that no row is asked too often or too seldom.
 */
#include "game/game.h"
#include "game/plot_event.h"
#include "temp_folder.h"
#include "ui/windows/screen_prompts.h"

#include <benchmark/benchmark.h>

namespace vq
{
namespace
{

// One change of data that every row follows, with a mark bound to each, until all dots tell the truth again.
void RedDots(benchmark::State& state)
{
    const auto count = static_cast<int>(state.range(0));
    Observable<int> letters{0};
    std::int64_t asked = 0, heard = 0;

    Features features{.prompts = makeScreenPrompts};
    for (int i = 0; i < count; ++i)
        features.redDots.push_back({RedDot::MAIL, std::to_string(i),
                                    [&](Game&) {
                                        ++asked;
                                        return letters % 2 == 1;
                                    },
                                    [&](Game&, RedDotWatch& watch) { watch.on(letters); }});
    const TempFolder folder;
    Device device({.folder = folder.path(), .quiet = true}, features);
    Game game(device);
    // Declared after the game, so the bindings end before the game does.
    Owner marks;
    for (int i = 0; i < count; ++i)
        game.redDots.state(RedDot::MAIL, std::to_string(i)).bindWrites(marks, [&](bool) { ++heard; });
    game.events.dispatchEvent({PlotEvent::EnterCity});
    game.redDots.update();

    // The first update has settled the dots; what it asked doesn't count.
    asked = heard = 0;
    for (auto _ : state) {
        // One more turns odd into even or back, so each row's answer changes and each mark hears
        // of it.
        letters = letters + 1;
        // Writes the same value again, which must not lead to a second question.
        letters = letters.get();
        game.redDots.update();
    }
    // With 300 rows, 1000 rounds have to give 300000 for both counts.
    if (asked != state.iterations() * count || heard != asked)
        state.SkipWithError("a row wasn't asked exactly once");
}
BENCHMARK(RedDots)->Arg(300)->Unit(benchmark::kMicrosecond);

}
}
