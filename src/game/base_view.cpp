/*
 * Closes a view through the current scene if it has a path, and by itself otherwise; entering and
 * leaving are told only for views with a path.
 */
#include "game/base_view.h"

#include "game/game.h"
#include "game/plot_event.h"

namespace vq
{

void BaseView::closeView()
{
    if (onCloseView())
        return;
    if (BaseScene* scene = game.scenes.getScene(); scene && !path_.empty())
        scene->closeViewEx(*this);
    else
        removeSelf();
}

void BaseView::tellEntered()
{
    if (!path_.empty())
        game.events.dispatchEvent({PlotEvent::EnterView, {{"view", path_}}});
}

void BaseView::onExit()
{
    if (!path_.empty())
        game.events.dispatchEvent({PlotEvent::ExitView, {{"view", path_}}});
}

}
