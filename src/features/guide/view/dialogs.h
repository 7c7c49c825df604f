#pragma once

#include "game/features.h"
#include "guide/model/guide_rows.h"

// The two dialogs in which the story's people speak, a line each. A tap anywhere closes one.

namespace vq
{

class Owner;

inline constexpr const char* guideBarDialog = "app.View.Guide.GuideFBDialogView";      // along the lower edge
inline constexpr const char* guideBubbleDialog = "app.View.Guide.GuidePlotDialogView"; // in the middle

// What both are opened with.
struct GuideSpeech {
    GuideLine line;
    bool fadesIn = false, fadesOut = false;   // the bar
    bool closesAtOnce = false;                // it is never seen
    std::function<void(bool skipped)> closed; // not when it goes with its scene
};

// Several lines, one after the other, above the guide's mask. The player can skip the rest.
struct Talk {
    std::vector<GuideLine> lines;
    const char* dialog = guideBubbleDialog;
    bool skipped = false;                   // before it has begun
    bool reports = false;                   // each line to the statistics
    std::function<void(bool skipped)> done; // never without lines
};
// It breaks off when its owner ends.
void talk(Game& game, Owner& owner, Talk what);

// The key of a speaker's name; empty for the player's own lord.
std::string nameKeyOf(const GuideLine& line);

void registerGuideDialogs(Features& features);

}
