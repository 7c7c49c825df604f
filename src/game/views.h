#pragma once

#include "game/base_view.h"

#include <deque>

namespace vq
{

// The views that are open above a scene, in the order of their opening. One path is open once: opening it again shows
// the same view with the new arguments, above the others.
//
// From the top down, a view is seen when it is larger than all above it. So a small popup leaves the window below it in
// sight, and a dialog takes the place of another.
class Views
{
public:
    using Covered = std::function<void(bool seen)>;

    // `background` hears whether the scene itself is seen or lies behind a view that fills the screen.
    Views(Game& game, Node& layer, Covered background);

    // Null when the path is unknown or the view can't be built; the log says why.
    BaseView* open(const std::string& path, const ViewArgs& args = {}, Node* parent = nullptr);
    BaseView* get(std::string_view path) const;
    BaseView* top() const;
    void close(BaseView& view);
    void close(std::string_view path);
    void closeAll();
    // Out of sight, but kept as it is until it is opened again.
    void hide(std::string_view path);

    // One after the other: rewards, level-ups and offers that must not cover each other.
    void openSeq(std::string path, ViewArgs args = {});

    std::vector<BaseView*> all() const;

private:
    struct Open {
        Weak<BaseView> view;
        std::string path;
        bool hidden = false;
    };
    struct Waiting {
        std::string path;
        ViewArgs args;
    };

    std::vector<Open>::iterator find(std::string_view path);
    void refresh();
    void openNext();

    Game& game_;
    Node& layer_;
    Covered background_;
    std::vector<Open> open_;
    std::deque<Waiting> waiting_;
    Owner sequence_; // hears when the view in front of the queue closes
    bool covered_ = false;
};

}
