/*
 * Sets up a whole game with a hidden window and draws its frames one by one.
 */
#pragma once

#include "draw_frame.h"
#include "game/game.h"
#include "places.h"
#include "temp_folder.h"
#include "ui/windows/screen_prompts.h"

namespace vq
{

// A game on a screen that nobody sees, for measurements.
class GameScreen
{
public:
    GameScreen() { device.window->show(game.stage); }

    void frame()
    {
        game.stage.step(1 / 60.0);
        drawFrame(*device.window, game.stage);
    }

    // The order matters: the device is built from the folder and the features, and the game from
    // the device.
    TempFolder folder;
    Features features{.prompts = makeScreenPrompts};
    Device device{
        {.folder = folder.path(), .packs = {shippedPack()}, .window = Window::Options{.hidden = true}, .quiet = true},
        features};
    Game game{device};
};

}
