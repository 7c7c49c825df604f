#pragma once

#include "scene/gpu/window.h"
#include "scene/stage.h"

namespace vq
{

// As on a phone's chip: without the pixels, on which a software driver would spend the frame. `handedOver` is called
// when only the driver has still to do something.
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
