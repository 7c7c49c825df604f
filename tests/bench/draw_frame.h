#pragma once

#include "scene/gpu/window.h"
#include "scene/stage.h"

namespace vq
{

// Draws a frame without its pixels: a phone's chip fills them, but here a software driver would spend the whole frame
// on them. `handedOver` is called when the program has done its part and only the driver has still to do something.
template <class Step = void (*)()>
void drawFrame(
    Window& window, Stage& stage, Step handedOver = [] {})
{
    glEnable(GL_RASTERIZER_DISCARD);
    Canvas& canvas = window.canvas();
    canvas.mixTextures(true);
    canvas.start(stage.size(), window.pixelWidth(), window.pixelHeight());
    stage.draw(canvas);
    handedOver();
    canvas.finish();
    glFinish();
    glDisable(GL_RASTERIZER_DISCARD);
}

}
