#pragma once

#include "core/function_ref.h"
#include "lord/rules/lord.h"

// From what a lord wears and rides to the figure that shows it, in his own windows and on every map alike.

namespace vq
{

class Figure;

// The models that make up a lord. An empty one isn't there.
struct Outfit {
    std::string body, mount, wing, weapon;
};

// A mount goes by its number, and 0 is none. A piece without a usable figure gives way to the plainest of its kind, and
// is left out where even that has none.
Outfit outfitOf(const LordLook& look, int mount, FunctionRef<bool(const std::string& model)> usable);
// The same, painted finely enough to fill a window.
Outfit largeOutfitOf(const LordLook& look, int mount = 0);

void putOn(Figure& figure, const Outfit& outfit);

}
