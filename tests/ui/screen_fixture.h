#pragma once

#include "game/game_fixture.h"
#include "places.h"

namespace vq
{

// A game whose widgets have their pictures, on a screen that nobody sees.
class ScreenTest : public GameTest
{
protected:
    ScreenTest()
    {
        options.window = Window::Options{.hidden = true};
        options.packs = {shippedPack()};
        start();
    }

    template <class Widget, class... Args>
    Widget& put(Size size, const Args&... its)
    {
        Widget& widget = game->stage.root().add<Widget>(its...);
        widget.anchor(0, 0).size(size);
        return widget;
    }
};

}
