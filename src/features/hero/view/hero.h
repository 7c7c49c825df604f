#pragma once

namespace vq
{

struct Features;

// The list of heroes, a hero's window with all that makes him grow, and the window of the ways to get an item.
void registerHeroes(Features& features);

}
