#pragma once

#include "hero/model/hero_mgr.h"
#include "ui/view.h"

namespace vq
{

// Plays on the panel of a hero's window what a step has brought: items that snap into their places or melt into a new
// emblem, a star that bursts, and then the gains, which float up one after the other. A later step silences the words
// of an earlier one.
void celebrate(View& window, Node& panel, const Growth& growth);
// For when the panel turns to another hero, whom the gains don't concern.
void silenceGains(Node& panel);

}
