#pragma once

// What only this folder uses.

namespace vq
{

class GameScene;
struct Features;

void registerChargeMain(Features& features);

// On a desktop, where there is no store, a small window stands in for it.
void openDesktopStore(GameScene& scene);

}
