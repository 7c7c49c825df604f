/*
 * Measures a dialog from the call that opens it to its first finished frame. The layout is written
 * into the screen's temporary folder, which is then opened as a pack, and the view is registered
 * under the same name before the loop opens it.
 */
#include "bench/game_screen.h"
#include "ui/icons/icon.h"
#include "ui/view.h"

#include <benchmark/benchmark.h>

namespace vq
{
namespace
{

constexpr std::array items{"PW1", "EXPL", "BS1", "SR1", "FS1", "MT3", "MT4", "PARCEL1", "EXPH1", "UK", "SPD1", "TAP1"};

// A dialog with 60 items in a list, as the bag has them.
class ItemsView final : public View
{
public:
    explicit ItemsView(Game& its) : View(its, "items") {}

    void show(const ViewArgs&) override
    {
        list("items").show(std::vector<int>(60), [](ListRow& row, int) {
            // The values are all zero, so a row learns its place from its key. The twelve items
            // repeat: place 13 shows the one at index 1.
            const int place = std::stoi(row.key());
            row.widget<QEIcons>().show({.id = items[static_cast<std::size_t>(place) % items.size()], .num = place});
        });
    }
};

// From the call to the first finished frame.
void DialogOpen(benchmark::State& state)
{
    GameScreen screen;
    screen.folder.write("layouts/items.json", R"({ "frame": "BIG", "title": "Items", "children": [
        { "list": "items", "at": ["centre", "centre"], "size": ["full-20", "full-20"], "gap": [8, 8] } ] })");
    screen.device.packs.open(screen.folder.path());
    screen.features.view<ItemsView>("items");
    screen.game.scenes.replaceScene(std::make_unique<BaseScene>(screen.game, "Bench"));
    Views& views = screen.game.scenes.getScene()->views;
    for (auto _ : state) {
        views.open("items");
        screen.frame();
        // Closing and the frame after it aren't counted, but each opening needs them to start from
        // an empty screen.
        state.PauseTiming();
        views.closeAll();
        screen.frame();
        state.ResumeTiming();
    }
}
BENCHMARK(DialogOpen)->Unit(benchmark::kMillisecond)->Iterations(100);

}
}
