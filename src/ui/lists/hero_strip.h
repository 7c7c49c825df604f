#pragma once

#include "hero/rules/hero.h"
#include "ui/lists/list.h"

namespace vq
{

// A column of the player's heroes, the best on top, of which he picks one. Two arrows page through it.
class QECommonHeroScrollView : public Node
{
public:
    struct Options {
        bool add = false; // ends with a way to more heroes

        static void fields(auto& f) { f("add", &Options::add); }
    };
    explicit QECommonHeroScrollView(const Options& options);

    // Picks the hero that is named, or the best.
    void show(const BindableArray<Hero>& heroes, std::string chosen = {});

    // Follows every pick, that of `show` too.
    void onPick(Owner& owner, std::function<void(const std::string& hero)> step)
    {
        picked_.bind(owner, std::move(step));
    }
    void onAdd(Owner& owner, std::function<void()> step) { added_.bind(owner, std::move(step)); }
    void pick(const std::string& hero);
    const std::string& picked() const { return chosen_; }

protected:
    void onResize() override;

private:
    void setBarButtonEnabled();

    bool add_;
    QEScrollList& list_;
    QEButton &up_, &down_;
    std::string chosen_;
    Signal<const std::string&> picked_;
    Signal<> added_;
};

}
