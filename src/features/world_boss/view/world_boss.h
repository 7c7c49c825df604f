#pragma once

#include <string>

namespace vq
{

struct Features;
class Game;
class Owner;

void registerWorldBoss(Features& features);

// ---- Its parts
void registerBossWindows(Features& features);
void registerBossSpoils(Features& features);

// Sells one more rally: the heroes strike harder for as long as the giant is there.
void askToInspire(Game& game, Owner& owner);
// "More attack: 40%"
std::string inspireText(Game& game, int inspired);

}
