/*
 * Registers four stops for the game's prompts and the transition view. They rely on their order:
 * "waiting" closes the question that the stop before it asked, and "transition" ends the loading
 * that "waiting" began.
 */
#include "showcase/view/widgets.h"

#include "game/game.h"

namespace vq
{

namespace
{

constexpr const char* transition = "app.commonView.TransitionView";

}

void registerWidgetShowcase(Features& features)
{
    features.stop("toast", [](Game& game) { game.prompts->showMsg("err_code_12"); });
    features.stop("question", [](Game& game) { game.prompts->ask("signOut_tips", {}); });
    features.stop("waiting", [](Game& game) {
        game.stage.key("back"); // closes the question
        game.prompts->showLoading(true);
    });
    features.stop("transition", [](Game& game) {
        game.prompts->showLoading(false);
        BaseView& view = *game.scenes.getScene()->views.open(transition);
        dynamic_cast<LoadingView&>(view).updatePercent(0.6f);
        // The view carries the delay that closes it.
        view.performWithDelay([&view] { view.closeView(); }, 1);
    });
}

}
