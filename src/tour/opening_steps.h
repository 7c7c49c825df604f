#pragma once

#include "tour/visit.h"

// A stranger's first touches, for a visit with `firstHour`.

namespace vq
{

inline void playAsGuest(Visit& visit)
{
    visit.tap("guest");
    if (visit.findText("word_EG")) // only the first time
        visit.tapText("word_EG");
}

// From the sign-in's buttons to the end of the opening.
inline void skipOpening(Visit& visit)
{
    playAsGuest(visit);
    visit.tap("skip");
}

// From the three portraits into the city.
inline void chooseLord(Visit& visit, int lord = 1001)
{
    visit.waitFor("the choice of a lord", [&] { return visit.find("choose") != nullptr; });
    visit.wait(1.4);
    visit.tap(fmt::format("lord_{}", lord));
    visit.tap("choose");
    visit.waitFor("the city", [&] { return visit.game().scenes.getScene()->getSceneId() == User::cityScene; });
}

}
