#pragma once

#include "lord/rules/lord.h"

// From what a lord wears and rides to the figure that shows it, in his own windows and on every map alike.

namespace vq
{

class Figure;

// The models that make up a lord. An empty one isn't there.
struct Outfit {
    std::string clothes, weapon, wing, mount;
};

// A mount goes by its id, "MT2_501", or by its number, "501". What has no picture in this game gives way to the plain
// one of its kind. `large` is for a lord who fills a window.
Outfit outfitOf(const LordLook& look, std::string_view mount = {}, bool large = false);
void dress(Figure& figure, const Outfit& outfit);

}
