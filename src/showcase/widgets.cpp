/*
 * Shows single widgets in two views of its own, and then rules, gains, the loading display and the
 * transition view as the game itself brings them up. widgetRooms registers both views before any
 * stop opens them by path. The two button stops belong together: "buttons" presses a button
 * through the stage, and "+buttons-tip" lifts that touch and works on the view that is still open.
 */
#include "showcase.h"

#include "ui/notices/gain_item.h"
#include "ui/notices/show_msg.h"
#include "ui/tips/tips.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/resource_num.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/text_input.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/transition_view.h"

namespace vq
{

namespace
{

constexpr const char* transition = "app.commonView.TransitionView";
constexpr const char* buttons = "app.showcase.ButtonsView";
constexpr const char* texts = "app.showcase.TextsView";

class ButtonsView final : public View
{
public:
    explicit ButtonsView(Game& its) : View(its, "showcase_buttons") {}

    void build() override
    {
        button("chosen").setIsSelected(true);
        part<QEResourceNumBtn>("enough").setNeed(game, "G", 0, 50);
        // The need is set from what the user owns, so 12500 are missing whatever the account
        // holds: with 3000 owned it asks for 15500.
        part<QEResourceNumBtn>("short").setNeed(game, "W", game.user.getItem("W") + 12500);
        part<QEResourceNumBtn>("item").setNeed(game, "BS1", 3);
    }
    // Holds a button down until the view closes.
    void hold() { game.stage.touchBegan(1, button("pressed").worldPos()); }

protected:
    void onExit() override
    {
        // The touch belongs to the stage and would outlast the view, so it is lifted here under
        // the same id that hold gave it.
        game.stage.touchCancelled(1);
        View::onExit();
    }
};

class TextsView final : public View
{
public:
    explicit TextsView(Game& its) : View(its, "showcase_texts") {}

    void build() override
    {
        const double now = game.serverTime.now();
        // Taken as seconds, this is 1 day, 1 hour, 1 minute and 1 second, so no unit is zero. The
        // 599 below are 9 minutes and 59 seconds, just short of ten minutes.
        part<QECountdown>("left").until(game.serverTime, now + 90061);
        part<QECountdown>("sale").until(game.serverTime, now + 599);
        // The last argument contains a tag itself, which shows how markup inside an argument is
        // treated.
        part<QERichText>("arabic").tr("showcase_says", "ملكة الصحراء", "I <color=red>obey</color> no markup");
        // The box at 1 is ticked before it is disabled, to show both states at once.
        part<QECheckBoxGroup>("ticks").setCheckedAt(0).setCheckedAt(1).setEnabledAt(1, false);
        part<QECheckBoxGroup>("one").setCheckedAt(1);
    }
};

Views& views(Game& game)
{
    // Looked up anew at each call, since the views belong to the scene that is current at that
    // time.
    return game.scenes.getScene()->views;
}

void widgetRooms(Visit& visit)
{
    visit.features.view<ButtonsView>(buttons);
    visit.features.view<TextsView>(texts);

    visit.stop("buttons", [](Game& game) {
        auto& view = dynamic_cast<ButtonsView&>(*views(game).open(buttons));
        // hold reads the button's position only when the delay is over, so the touch lands where
        // the button stands by then.
        view.performWithDelay([&view] { view.hold(); }, 0.6);
    });
    visit.stop("+buttons-tip", [](Game& game) {
        game.stage.touchCancelled(1);
        showTips(*views(game).get(buttons)->child("own"),
                 "Your <color=QEColor.orange>guild</color> can help with every building.");
    });
    visit.stop("texts", [](Game& game) {
        BaseView& view = *views(game).open(texts);
        // The cast to a reference throws if "typing" is another kind of widget, so a changed
        // layout shows up at once.
        view.performWithDelay([&view] { dynamic_cast<QETextInput&>(*view.child("typing")).startEditing(); }, 0.5);
    });
    visit.stop("rules", [](Game& game) {
        showRules(game, {"loding_tips1", "loding_tips4",
                         "<color=QEColor.green>Every day</color> at midnight the shops "
                         "fill up again.<br/>What you didn't buy is gone by then.",
                         "loding_tips13"});
    });
    visit.stop(
        "gains",
        [](Game& game) {
            // Both messages go straight onto the UI layer at the same height, 400 apart, so that
            // they start clear of each other.
            Node& layer = game.scenes.getScene()->getUILayer();
            auto& gain =
                layer.add<QEShowMsg>(TextOptions{.text = "Attack +120", .size = "qe_25", .color = "grassgreen"});
            gain.pos(300, 300);
            gain.motion({300, 400});
            auto& hit = layer.add<QEShowMsg>(TextOptions{.text = "Critical!", .size = "qe_25", .color = "orange"});
            hit.pos(700, 300);
            hit.motion2();
            flyItem(game, "PARCEL1", 3);
            game.prompts->showMsg("msg_code_2");
        },
        0.65);
    // These two stand above all views, where the tour doesn't clear away.
    visit.stop("waiting", [](Game& game) {
        game.prompts->showLoading(true);
        // No view is opened here that could carry the delay, so the stage's root does. Without it
        // the loading display would stay on after this stop.
        game.stage.root().performWithDelay([&game] { game.prompts->showLoading(false); }, 1);
    });
    using Look = TransitionView::Look;
    // Only the first entry spells out std::pair, and the others take its type. Each stop copies
    // its look, because it runs when the loop's pairs are gone.
    for (const auto& [name, look] :
         {std::pair{"transition", Look::field}, {"transition-siege", Look::siege}, {"transition-lesson", Look::lesson}})
        visit.stop(name, [look = look](Game& game) {
            auto& view = dynamic_cast<TransitionView&>(*views(game).open(transition));
            view.setLook(look);
            view.updatePercent(0.6f);
        });
}

const Walk widgetsWalk = showcase("widgets", widgetRooms);

}

}
