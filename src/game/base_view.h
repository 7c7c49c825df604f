#pragma once

#include "game/view_args.h"
#include "scene/node.h"

namespace vq
{

class Game;
class Views;

// How much of the screen a view takes. A view hides those below it that aren't larger.
enum class ViewType {
    UNKNOWN_TYPE_VIEW = -1, // takes no part in hiding
    SMALL_VIEW = 1,
    MID_EXT_VIEW = 2,
    MID_VIEW = 3,
    LARGE_VIEW = 4,
    FULL_VIEW = 5,
};

// Something the player opens above a scene: a window, a dialog, a popup. It is made in three steps: the constructor,
// build() once, and show() at every opening, which may come again while it is open.
class BaseView : public Node
{
public:
    // A view that isn't opened by its path brings its name for the guide along.
    explicit BaseView(Game& its, std::string name = {}) : game(its), path_(std::move(name)) {}

    Game& game;

    ViewType getViewType() const { return type_; }
    void registerViewType(ViewType type) { type_ = type; }
    // The path it was opened by, which is also its name for the guide; empty for a page of another view.
    const std::string& path() const { return path_; }

    // Closes it unless the view says no.
    void closeView();

    // Calls build, with whatever a kind of view needs before it.
    virtual void prepare() { build(); }
    virtual void build() {}
    virtual void show(const ViewArgs&) {}

protected:
    // True when the view stays open or closes in a way of its own.
    virtual bool onCloseView() { return false; }

    // Tells the guide that the player sees the view. One that comes with an animation says it after that.
    void tellEntered();

    void onEnter() override { tellEntered(); }
    void onExit() override;

private:
    friend class Views;
    ViewType type_ = ViewType::UNKNOWN_TYPE_VIEW;
    std::string path_;
};

}
