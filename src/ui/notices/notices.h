#pragma once

#include "game/game.h"

// Small news at the right edge that wants no answer and goes by itself, at the latest with its scene.

namespace vq
{

// Stays for some seconds, under any window; earlier ones make room upwards.
void showNodeMsg(Game& game, std::unique_ptr<Node> notice);

// What happens in the guild slides in on a banner. One more may wait behind it; the rest of a flood is dropped.
void showGuildMsg(Game& game, const std::string& keyOrText);

}
