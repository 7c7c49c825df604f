#pragma once

#include "game/game.h"
#include "shipped_pack.h"
#include "temp_folder.h"
#include "ui/screen_prompts.h"

namespace vq
{

// A game on a screen that nobody sees, for measurements.
class GameScreen
{
public:
    GameScreen() { device.window->show(game.stage); }

    // Without filling pixels, on which a software driver would spend the frame.
    void frame()
    {
        glEnable(GL_RASTERIZER_DISCARD);
        game.stage.step(1 / 60.0);
        Canvas& canvas = device.window->canvas();
        canvas.start(game.stage.size(), 960, 640);
        game.stage.draw(canvas);
        canvas.finish();
        glFinish();
        glDisable(GL_RASTERIZER_DISCARD);
    }

    TempFolder folder;
    Features features{.prompts = makeScreenPrompts};
    Device device{
        {.folder = folder.path(), .packs = {VORQUILL_PACK}, .window = Window::Options{.hidden = true}, .quiet = true},
        features};
    Game game{device};
};

}
