/*
 * Times a list of generated letters in two ways: one frame while it scrolls, and its opening
 * together with the frame after it. The letters are filled in before the timed loops and stay as
 * they are. `open` puts a list that shows them on the stage and leaves a pointer to it, which the
 * scrolling and `close` go through, so it has to run before either.
 */
#include "bench/game_screen.h"
#include "ui/lists/list.h"

#include <benchmark/benchmark.h>

namespace vq
{
namespace
{

struct Letter {
    std::string title, from;
};

// A list as screens have them: rows with pictures, texts and a button.
class ListFrame : public GameScreen
{
public:
    explicit ListFrame(int count)
    {
        for (int i = 0; i < count; ++i)
            letters.set(i, {"Letter " + std::to_string(i), "The royal kitchen"});
    }
    void open()
    {
        // A second call would add a second list and overwrite the pointer to the first, so `close`
        // has to come between two calls.
        list = &game.stage.root().add<QEScrollList>(QEScrollList::Options{.row = Value::parse(R"(
            { "size": ["full", 74], "children": [
                { "picture": "back", "source": "row", "at": ["centre", "centre"], "size": ["full", "full"] },
                { "picture": "gift", "source": "GIFT1_80_80", "scale": 0.7, "at": ["left+42", "centre"] },
                { "label": "title", "anchor": "left", "at": ["left+80", "centre+14"], "color": "brown" },
                { "label": "from", "anchor": "left", "at": ["left+80", "centre-14"], "color": "brown" },
                { "button": "take", "at": ["right-52", "centre"], "size": [84, 36], "text": "word_ok" } ] })")});
        list->anchor(0, 0).size(440, 600);
        // Titles are compared as text, not by number: "Letter 10" goes before "Letter 2". The
        // number in each title keeps any two from being equal.
        list->show(
            letters,
            [](ListRow& row, const Letter& letter) {
                row.label("title").plain(letter.title);
                row.label("from").plain(letter.from);
            },
            [](const Letter& a, const Letter& b) { return a.title < b.title; });
    }
    void close() { list->removeNow(); }

    BindableArray<Letter, int> letters;
    QEScrollList* list = nullptr;
};

// One frame of a fling: new rows come into sight all the time.
void ListScroll(benchmark::State& state)
{
    ListFrame frame(static_cast<int>(state.range(0)));
    frame.open();
    float way = 60;
    for (auto _ : state) {
        frame.list->scrollBy({0, way});
        if (!frame.list->isSideBottom() || frame.list->isSideTop())
            way = -way;
        frame.frame();
    }
}
BENCHMARK(ListScroll)->Arg(5000)->Unit(benchmark::kMicrosecond);

// From the call to the first frame.
void ListOpen(benchmark::State& state)
{
    ListFrame frame(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        frame.open();
        frame.frame();
        // Part of the timed round. Without it the lists would pile up on the stage, and each frame
        // would have one more to draw than the last.
        frame.close();
    }
}
BENCHMARK(ListOpen)->Arg(5000)->Unit(benchmark::kMicrosecond);

}
}
