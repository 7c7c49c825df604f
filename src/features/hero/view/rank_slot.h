#pragma once

#include "hero/rules/hero.h"
#include "scene/sprite.h"

namespace vq
{

class Game;

// One of a hero's five places for a rank item. What he wears is in colour; what he doesn't is grey, under a sign that
// says whether it can be worn (green plus), waits for his level (yellow plus), can be composed (yellow question mark)
// or has to be found.
class HeroMitItem final : public Node
{
public:
    struct Options {
        bool brief = false; // for a list: no grey items, and no sign for what has to be found
        static void fields(auto& f) { f("brief", &Options::brief); }
    };
    explicit HeroMitItem(const Options& options);

    void show(Game& game, const Hero& hero, int position);
    MitState state() const { return state_; }

protected:
    void onResize() override;

private:
    bool brief_;
    MitState state_ = MitState::NO_ITEM;
    Sprite &frame_, &item_, &sign_;
};

}
