/*
 * Keeps the list of open views and works out after each change which of them are seen. The node
 * tree owns the views; the list holds them weakly, with the one opened last at its end. Opening,
 * asking, hiding and closing change the list and then call refresh, which also tells the scene
 * behind when it gets covered or comes free. A view that ends in some other way reaches forget
 * through the life signal that remember binds.
 */
#include "game/views.h"

#include "core/log.h"
#include "game/game.h"

#include <algorithm>

namespace vq
{

Views::Views(Game& game, Node& layer, Covered background)
    : game_(game), layer_(layer), background_(std::move(background))
{
}

// Sweeps out the entries whose view has ended, so that what it finds can be used without a check.
// A later change of the list makes the iterator invalid.
std::vector<Views::Open>::iterator Views::find(std::string_view path)
{
    std::erase_if(open_, [](const Open& each) { return !each.view; });
    return std::find_if(open_.begin(), open_.end(), [&](const Open& each) { return each.path == path; });
}

BaseView* Views::get(std::string_view path) const
{
    for (const Open& each : open_)
        if (each.path == path && each.view)
            return each.view.get();
    return nullptr;
}

// Skips what hide has put away, but not a view that refresh keeps out of sight.
BaseView* Views::top() const
{
    for (auto each = open_.rbegin(); each != open_.rend(); ++each)
        if (each->view && !each->hidden)
            return each->view.get();
    return nullptr;
}

std::vector<BaseView*> Views::all() const
{
    std::vector<BaseView*> views;
    for (const Open& each : open_)
        if (each.view)
            views.push_back(each.view.get());
    return views;
}

BaseView* Views::open(const std::string& path, const ViewArgs& args, Node* parent)
{
    if (auto known = find(path); known != open_.end()) {
        known->hidden = false;
        // Moves the entry to the end and keeps the order of the others: from A, B, C, opening A
        // makes B, C, A. `known` then points at B, hence back() below.
        std::rotate(known, known + 1, open_.end());
        BaseView& view = *open_.back().view;
        view.parent()->toFront(view);
        if (!guard("view", [&] { view.show(args); }))
            game_.prompts->showMsg("err_view");
        refresh();
        // Looked up anew, since show may have closed the view; then this gives null.
        return get(path);
    }

    auto factory = game_.device.features.views.find(path);
    if (!check(factory != game_.device.features.views.end(), fmt::format("there is no view {}", path))) {
        game_.prompts->showMsg("err_view");
        return nullptr;
    }
    Weak<BaseView> opened;
    const bool built = guard("view", [&] {
        std::unique_ptr<BaseView> view = factory->second(game_);
        opened = view.get();
        view->path_ = path;
        view->prepare();
        view->pos(game_.stage.centre());
        remember({opened, path});
        (parent ? *parent : layer_).addChild(std::move(view));
        if (opened)
            opened->show(args);
    });
    // Only a view that is in the tree already, as when show throws, has to be taken out. One that
    // failed before went with its unique_ptr.
    if (!built && opened && opened->parent())
        opened->removeNow();
    if (!built)
        game_.prompts->showMsg("err_view");
    refresh();

    // One window leads to the next, and each keeps its pictures. Nobody finds back through so many, so the one farthest
    // behind goes, and sooner when memory gets short.
    constexpr std::size_t fullMemory = 135 << 20;
    const auto& pictures = game_.device.pictures;
    // The ninth window, or the fifth when pictures fill more than 135 MiB, makes one go. Each
    // opening closes one at most, and none if no window is behind.
    const std::ptrdiff_t mostOpen = pictures && pictures->bytes() > fullMemory ? 4 : 8;
    const auto isWindow = [](const Open& each) { return each.view && !each.question && !each.hidden; };
    // Relies on the visibility that refresh has just set.
    const auto isBehind = [&](const Open& each) { return isWindow(each) && !each.view->visible(); };
    if (std::ranges::count_if(open_, isWindow) > mostOpen)
        if (const auto farthest = std::ranges::find_if(open_, isBehind); farthest != open_.end())
            close(*farthest->view);
    return opened.get();
}

void Views::ask(std::unique_ptr<BaseView> question, Node& parent, int z)
{
    remember({.view = question.get(), .path = question->path(), .question = true});
    parent.addChild(std::move(question), z);
    refresh();
}

// However a view ends, it is forgotten, and those behind it are shown again.
void Views::remember(const Open& view)
{
    // The reference serves only to compare addresses in forget.
    view.view->life().bind(layer_, [this, &leaving = *view.view](Node::Life life) {
        if (life == Node::Life::cleanup)
            forget(leaving);
    });
    open_.push_back(view);
}

void Views::forget(const BaseView& view)
{
    std::erase_if(open_, [&](const Open& each) { return each.view == &view; });
    refresh();
}

void Views::close(BaseView& view)
{
    // Forgotten first, so a cleanup signal from the removal finds no entry left.
    forget(view);
    view.removeSelf();
}

void Views::close(std::string_view path)
{
    if (BaseView* view = get(path))
        close(*view);
    else
        printInfo("cannot find view:{}", path);
}

void Views::closeAll()
{
    // Goes through a copy, because closing erases from the list. Views that have ended meanwhile
    // are null in it and are skipped.
    for (const Open& each : std::vector(open_)) {
        if (each.view && each.question)
            each.view->closeView();
        else if (each.view)
            close(*each.view);
    }
}

void Views::hide(std::string_view path)
{
    if (auto known = find(path); known != open_.end())
        known->hidden = true;
    refresh();
}

void Views::refresh()
{
    game_.stage.loseDoubleTap();
    int largest = 0;
    for (auto each = open_.rbegin(); each != open_.rend(); ++each) {
        if (!each->view)
            continue;
        const int type = static_cast<int>(each->view->getViewType());
        const bool typed = type > 0;
        // With types 2, 3, 3 from the top down, the first two are seen and the last isn't, as it
        // must be larger than 3. A view without a type shows unless hidden, and covers nothing.
        each->view->visible(!each->hidden && (!typed || type > largest));
        if (typed && !each->hidden)
            largest = std::max(largest, type);
    }
    const bool covered = largest == static_cast<int>(ViewType::FULL_VIEW);
    if (covered != covered_) {
        // Set before the call, so that a refresh from within it doesn't report the same change
        // again.
        covered_ = covered;
        background_(!covered);
    }
}

}
