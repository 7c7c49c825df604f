#pragma once

#include "game/features.h"

namespace vq
{

// The wheel on which the player chooses what to build on a slot. Opened again, it turns to another kind.
inline constexpr const char* buildSelectView = "app.city.view.QEBuildSelect";
struct BuildSelectArgs {
    int pos = 0;
    std::string build_id; // the kind that it begins with
};

// The banner that says what to tap next while a building is moved; it is opened with the key of its text.
inline constexpr const char* moveBuildView = "app.city.view.MoveBuildView";

void registerMapWindows(Features& features);

}
