/*
 * Turns a record into a filled list row. showClaimable() drives the steps and their order matters:
 * showProgress() settles the bar before showTime() may turn it on, both come before arrange()
 * measures the lines and sets the row's height, and the control is placed last from that height.
 * Rows serve one entry after another, so parts are hidden as well as shown on each filling.
 */
#include "ui/lists/claimable_row.h"

#include "core/time_text.h"
#include "game/game.h"
#include "ui/icons/icon.h"
#include "ui/look.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

constexpr float edge = 14;           // around what stands in a row
constexpr float leastHeight = 84;    // of a row
constexpr float pictureRoom = 76;    // at the left
constexpr float controlRoom = 160;   // at the right
constexpr float leastForWords = 220; // with less room beside the rewards, the words stand above them
constexpr float longestBar = 240;
constexpr float lineGap = 5;

void showControl(ListRow& row, const ClaimableRow& it)
{
    // Indexed by ClaimControl, so the words must keep the order of its values: locked is 2 and
    // gives "word_locked". The record's own words win.
    static constexpr std::array usual{"word_receive", "word_goTo", "word_locked", "word_HasEnded", "word_aReceive", ""};
    const std::string words = it.words.empty() ? usual.at(static_cast<std::size_t>(it.control)) : it.words;
    const bool claims = it.control == ClaimControl::claim, goes = it.control == ClaimControl::go;
    row.button("claim").visible(claims);
    row.button("go").visible(goes);
    if (claims || goes)
        row.button(claims ? "claim" : "go").setLabelString(words).setIsEnabled(bool(it.act)).onClicked(it.act);
    // The step keeps its own copy of act, since the button outlives the record. keepToThis comes
    // first because act() may fill the list anew and so take this row off it.
    if (claims && it.act)
        row.button("claim").onClicked([&row, act = it.act] {
            row.stage()->keepToThis(*row.parent()); // a "Go" that takes its place would lead him away
            act();
        });
    row.part<QERedDot>("dot").setShow(it.calls);

    const bool signs = it.control == ClaimControl::locked || it.control == ClaimControl::claimed;
    row.picture("lock").visible(it.control == ClaimControl::locked);
    row.picture("tick").visible(it.control == ClaimControl::claimed);
    QELabel& state = row.label("state");
    fitInto(state.setString(words), {controlRoom - edge, 38});
    state.color(colorOf(it.control == ClaimControl::locked ? "red" : signs ? "darkgreen" : "gray"));
    state.pos(state.pos().x, signs ? 18 : 36).visible(!claims && !goes);
}

void showTime(Game& game, ListRow& row, const ClaimableRow& it)
{
    auto& left = row.part<QECountdown>("left");
    row.part<Node>("time").visible(it.until && it.lasts == 0);
    if (!it.until)
        return;
    auto& bar = row.part<QEProgressBar>("progress");
    // showProgress() has already set this bar, so a time that lasts may turn it on but must not
    // turn it off.
    bar.visible(bar.visible() || it.lasts > 0);
    left.format([&bar, lasts = static_cast<double>(it.lasts)](double seconds) {
        // With 600 seconds in all and 150 left the bar stands at 1 - 150 / 600 = 0.75. When
        // `lasts` is 0 there is no division, only the text.
        if (lasts > 0) {
            bar.updateScale(static_cast<float>(1 - seconds / lasts));
            bar.setTime(seconds);
        }
        return getTimeString(seconds);
    });
    left.until(game.serverTime, *it.until, it.timeIsUp);
}

void showProgress(QEProgressBar& bar, const std::optional<ClaimableRow::Progress>& progress)
{
    bar.visible(progress.has_value());
    if (!progress)
        return;
    const auto count = static_cast<double>(std::min(progress->count, progress->needed));
    const auto needed = static_cast<double>(progress->needed);
    bar.updateScale(static_cast<float>(count / needed));
    bar.setRate(count, needed);
}

// The words from the top, the bar below them, and the rewards beside both or, in a narrow row, beside the bar.
void arrange(ListRow& row, float left, float rewardsWidth)
{
    auto &title = row.part<QERichText>("title"), &note = row.part<QERichText>("note");
    Node &bar = row.part<Node>("progress"), &rewards = row.part<Node>("rewards");
    // In a row 600 wide with a picture, right is 440 and left 94. Rewards 170 wide leave 440 - 170
    // - 14 - 94 = 162, below 220, so the words take the full 346.
    const float right = row.size().width - controlRoom, beside = right - rewardsWidth - edge - left;
    const bool stacked = beside < leastForWords;
    const float width = stacked ? right - left : beside;

    const float titleHeight = title.wrap(width).textSize().height;
    const float noteHeight = note.visible() ? note.wrap(width).textSize().height + 2 : 0;
    // Without a last line, -lineGap cancels the gap added below, so that the words alone are
    // centred.
    const float lastLine = stacked ? rewards.size().height : bar.visible() ? bar.size().height : -lineGap;
    const float all = titleHeight + noteHeight + lineGap + lastLine;
    const float height = std::max(leastHeight, all + 2 * edge - 4);
    row.size(row.size().width, height);

    // Heights count upwards from the row's lower edge. With height 84 and all 30 the words start
    // at 57 and end at 27, equally far from both edges.
    const float top = (height + all) / 2, lastY = top - all + lastLine / 2;
    title.pos(left, top);
    note.pos(left, top - titleHeight - 2);
    bar.size(std::min(longestBar, beside), bar.size().height).pos(left, lastY);
    rewards.pos(stacked && !bar.visible() ? left : right - rewardsWidth, stacked ? lastY : height / 2);
}

}

void leaveFor(BaseView& window, const std::string& route, const Value& params)
{
    // Taken before closeView(), so that nothing is read from the window once it is closed.
    Routes& routes = window.game.routes;
    window.closeView();
    routes.goTo(route, params);
}

float showRewardIcons(Node& room, const Items& rewards, const std::vector<std::string>& first)
{
    constexpr float gap = 6;
    std::vector<std::pair<std::string, std::int64_t>> things(rewards.begin(), rewards.end());
    std::erase_if(things, [](const auto& thing) { return thing.second <= 0; });
    // Sorts by place in `first`, where an id that isn't found counts as first.size(), then puts
    // one-letter ids behind longer ones and "EXPL" last. Equal things keep their order.
    std::ranges::stable_sort(things, {}, [&](const auto& it) {
        return std::pair(std::ranges::find(first, it.first) - first.begin(),
                         it.first == "EXPL" ? 2 : int(it.first.size() == 1));
    });

    room.removeAllChildren();
    const float side = room.size().height;
    float x = 0;
    for (const auto& [id, num] : things) {
        auto& icon = room.add<QEIcons>(QEIcons::Options{.tips = true});
        icon.show({.id = id, .num = num}).name(id).size(side, side).pos(x + side / 2, side / 2);
        x += side + gap;
    }
    // Takes off the gap after the last icon: three of side 50 give 168 - 6 = 162. Without icons
    // the width is 0, not -6.
    return std::max(0.0f, x - gap);
}

void showClaimable(Game& game, ListRow& row, const ClaimableRow& it)
{
    row.picture("back").picture(it.control == ClaimControl::claim && it.act ? "row_selected" : "row");
    row.part<Node>("sign").visible(!it.picture.empty());
    if (!it.picture.empty())
        row.picture("picture").picture(it.picture).size(64, 64);
    row.picture("plate").visible(!it.badge.empty());
    row.label("badge").setString(it.badge);
    row.part<QERichText>("title").setString(it.title);
    row.part<QERichText>("note").setString(it.note).visible(!it.note.empty());
    showProgress(row.part<QEProgressBar>("progress"), it.progress);
    showTime(game, row, it);
    row.picture("chosen").visible(it.chosen);

    Node& rewards = row.part<Node>("rewards");
    const bool over = it.control == ClaimControl::claimed || it.control == ClaimControl::ended;
    rewards.opacity(over ? 140 : 255);
    arrange(row, edge + 4 + (it.picture.empty() ? 0 : pictureRoom), showRewardIcons(rewards, it.rewards, it.first));
    showControl(row, it);
    Node& control = row.part<Node>("control");
    control.pos(control.pos().x, row.size().height / 2 + (row.part<Node>("time").visible() ? 9 : 0));
}

}
