/*
 * Rolls out a list of results one after the other, each as a row with a title, a note and its item
 * icons. The steps form a chain: step waits for the entry's pause if it has one, unroll builds the
 * row, scrolls to it and sets the delay that calls step for the next. Touch stays off from play
 * until the chain has run through, and then done is called.
 */
#include "ui/lists/result_roll.h"

#include "bag/rules/items.h"
#include "game/device.h"
#include "ui/icons/icon.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

constexpr int stepTag = 4140;
constexpr float iconSide = 68, iconStep = 76, margin = 14, headHeight = 38, rowGap = 6;

}

ResultRoll::ResultRoll(const Options&) : UIScrollView({.bar = true}) {}

void ResultRoll::play(std::vector<Entry> entries, std::function<void()> done)
{
    entries_ = std::move(entries), done_ = std::move(done);
    // Stops a delayed step of an earlier run, which would otherwise go on with an index into the
    // new entries.
    stop(stepTag);
    content().removeAllChildren();
    stack();
    scrollTo({});
    enableTouch(false);
    step(0);
}

void ResultRoll::step(std::size_t next)
{
    // With no entries this is reached at once, so done runs before play returns. It is called
    // without a test and must hold a function.
    if (next == entries_.size()) {
        enableTouch(true);
        return done_();
    }
    if (!entries_[next].pause)
        return unroll(next);
    // The entry appears only when the pause calls back, and by then the view may be gone.
    entries_[next].pause([self = Weak<ResultRoll>(this), next] {
        if (self)
            self->unroll(next);
    });
}

void ResultRoll::unroll(std::size_t index)
{
    const Entry& entry = entries_[index];
    Device& device = Device::current();
    std::vector<std::pair<std::string, std::int64_t>> items(entry.items.begin(), entry.items.end());
    // Items of equal sort keep their order, and an unknown item counts as 0.
    std::ranges::stable_sort(items, {}, [&](const auto& item) {
        const ItemKind* kind = device.tables.get<ItemKind>().find(item.first);
        return kind ? kind->sort : 0;
    });

    const float width = size().width;
    // The last icon needs no gap behind it: a width of 400 gives (400 - 28 + 8) / 76 = 5. At least
    // one, because the count is a divisor below.
    const auto aLine = std::max<std::size_t>(1, std::size_t((width - 2 * margin + iconStep - iconSide) / iconStep));
    // Lines are rounded up: 7 items at 5 a line take 2 lines and a height of 196, while no items
    // leave 44.
    const float height = headHeight + iconStep * float((items.size() + aLine - 1) / aLine) + rowGap;
    Node& row = content().add<Sprite>(entry.stressed ? "row_selected" : "row").size(width, height);
    row.name(fmt::format("entry{}", index + 1));
    auto& title =
        row.add<QELabel>(TextOptions{.text = entry.title, .color = "darkorange", .face = "bold", .align = "left"});
    title.anchor(0, 0.5f).pos(margin, height - headHeight / 2 - 2);
    row.add<QERichText>(TextOptions{.text = entry.note, .size = "qe_18", .color = "brown"})
        .shrink(width - 3 * margin - title.size().width)
        .anchor(1, 0.5f)
        .pos(width - margin, height - headHeight / 2 - 2);
    for (std::size_t i = 0; i < items.size(); ++i) {
        auto& icon = row.add<QEIcons>(QEIcons::Options{.tips = true});
        icon.show({.id = items[i].first, .num = items[i].second}).size(iconSide, iconSide).name(items[i].first);
        // Heights count from the bottom, so later lines are subtracted: at 5 a line, icon 6 stands
        // second in the second line.
        icon.pos(margin + iconSide / 2 + iconStep * float(i % aLine),
                 height - headHeight - iconSide / 2 - iconStep * float(i / aLine));
        icon.showStampEft(0.12, 0.025 * double(i));
    }
    // The new row is stacked before farthest is read, and the scroll takes half the pace, so it
    // ends before the next step.
    stack(rowGap);
    scrollTo(farthest(), pace / 2);
    device.music.playEffect(entry.stressed ? "reward" : "G_ding");
    performWithDelay([this, index] { step(index + 1); }, pace, stepTag);
}

}
