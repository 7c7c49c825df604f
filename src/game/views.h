#pragma once

#include "game/base_view.h"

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
    // A question, prepared by whoever asks it. Several of one path may be open, and closeAll answers them as the player
    // does who closes them.
    void ask(std::unique_ptr<BaseView> question, Node& parent, int z = 0);
    BaseView* get(std::string_view path) const;
    BaseView* top() const;
    void close(BaseView& view);
    void close(std::string_view path);
    void closeAll();
    // Out of sight, but kept as it is until it is opened again.
    void hide(std::string_view path);

    std::vector<BaseView*> all() const;

private:
    struct Open {
        Weak<BaseView> view;
        std::string path;
        bool hidden = false;
        bool question = false;
    };

    void remember(const Open& view);

    std::vector<Open>::iterator find(std::string_view path);
    void forget(const BaseView& view);
    void refresh();

    Game& game_;
    Node& layer_;
    Covered background_;
    std::vector<Open> open_;
    bool covered_ = false;
};

}
