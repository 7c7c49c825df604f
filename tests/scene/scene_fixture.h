#pragma once

#include "core/log.h"
#include "scene/stage.h"

#include <gtest/gtest.h>

namespace vq
{

// A stage of 960 x 640 whose time the test lets pass.
class SceneTest : public testing::Test
{
protected:
    void pass(double seconds, double frame = 0.05)
    {
        for (double t = 0; t < seconds - frame / 2; t += frame)
            stage.step(frame);
    }
    std::string took() { return std::exchange(told, {}); }

    Log log{{.quiet = true}};
    Stage stage{{960, 640}};
    Node& root{stage.root()};
    std::string told;
};

}
