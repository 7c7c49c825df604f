#pragma once

namespace vq
{

struct Features;

// The guild war: the panel before it, its field, and all windows around it.
void registerGuildWar(Features& features);

// Its parts.
void registerWarPanel(Features& features);
void registerWarWindows(Features& features);

}
