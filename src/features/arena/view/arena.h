#pragma once

namespace vq
{

struct Features;

// The arenas: that of one's own world and that of all.
void registerArenas(Features& features);

// Its parts.
void registerArenaMain(Features& features);
void registerCrossArenaMain(Features& features);
void registerArenaLists(Features& features);

}
