/*
 * Sets up the guides' managers and supplies what they need from the screen. GuideMgr gets its
 * table rows and actions, while MicroGuideMgr gets showHint and the watch for idleness. A hint is
 * either an arrow at a control or a short talk, and it answers through its over callback whether
 * the player followed it.
 */
#include "guide/view/guide.h"

#include "guide/model/guide_mgr.h"
#include "guide/model/weak_mgr.h"
#include "guide/view/actions.h"
#include "guide/view/dialogs.h"
#include "guide/view/pointer.h"
#include "ui/windows/idle_watch.h"

namespace vq
{

namespace
{

using HintOver = std::function<void(bool followed)>;

// An arrow and a few words beside a control. Every touch goes through, and the first one ends the hint.
void pointWithHint(Game& game, Owner& owner, const WeakRow& row, const HintOver& over)
{
    // Without a parameter, or with the control out of sight, the hint is over at once and counts
    // as not followed.
    const std::optional<Rect> spot = row.actionParam.empty() ? std::nullopt : spotOf(game, row.actionParam.front());
    if (!spot)
        return over(false);
    auto& mask = game.scenes.getScene()->add<QEMask>(
        QEMask::Options{.alpha = 0,
                        .holes = {GuidePointer::holeAround(*spot, GuidePointer::Style::tight)},
                        .passes = QEMask::Options::Passes::all,
                        .arrow = true,
                        .tips = row.text.empty() ? std::string() : row.text.front().content});
    removeWith(owner, mask.z(SceneManager::GUIDE_LEVEL).name("guide_hint"));
    mask.onTouched(owner, [&mask, over](const Touch& touch) {
        // Followed means that the finger both came down and is now inside the hole; a cancelled
        // touch never counts.
        if (!touch.began())
            over(!touch.cancelled() && mask.isOnClipArea(touch.finger.start) && mask.isOnClipArea(touch.at()));
    });
    // Its window may still be growing, or its list sliding.
    mask.onFrame([&game, &owner, &mask, &row, over, at = spot->centre()](float) {
        // When the centre has moved 6 or more, the mask is replaced by one at the new place. While
        // the control is out of sight the mask stays. The row is held by reference and must
        // outlive the mask.
        constexpr float drift = 6;
        const std::optional<Rect> now = spotOf(game, row.actionParam.front());
        if (!mask.visible() || !now || distance(now->centre(), at) < drift)
            return;
        mask.visible(false).removeSelf();
        pointWithHint(game, owner, row, over);
    });
}

void showHint(Game& game, Owner& owner, const WeakRow& row, const HintOver& over)
{
    if (row.action == "clickRect")
        return pointWithHint(game, owner, row, over);
    // The talk counts as followed whether it was read to the end or skipped.
    if (row.action == "showGuideDlg" && !row.text.empty())
        return talk(game, owner, {.lines = row.text, .done = [over](bool) { over(true); }});
    if (!row.action.empty())
        report(fmt::format("弱引导无法处理的action:__{}.", row.action));
    over(false);
}

}

void registerGuide(Features& features)
{
    features.manager<GuideMgr>(true, [](Game& game) {
        return std::make_unique<GuideMgr>(game, game.device.tables.get<GuideRow>(), guideActions());
    });
    features.manager<MicroGuideMgr>(true, [](Game& game) {
        return std::make_unique<MicroGuideMgr>(game, MicroGuideMgr::Screen{showHint, watchForIdle});
    });
    registerGuideDialogs(features);
    registerGuidePointer(features);
}

}
