#pragma once

#include "scene/gpu/window.h"
#include "scene/stage.h"

namespace vq
{

// Without filling pixels, on which a software driver would spend the frame.
inline void drawFrame(Window& window, Stage& stage)
{
    glEnable(GL_RASTERIZER_DISCARD);
    Canvas& canvas = window.canvas();
    canvas.start(stage.size(), window.pixelWidth(), window.pixelHeight());
    stage.draw(canvas);
    canvas.finish();
    glFinish();
    glDisable(GL_RASTERIZER_DISCARD);
}

}
