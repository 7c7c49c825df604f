#pragma once

#include "charge/rules/products.h"

// What only this folder uses.

namespace vq
{

class GameScene;
struct Features;

// "64 diamonds", or the name of a pack.
std::string productName(const std::string& id, const Product& product);

void registerChargeMain(Features& features);

// On a desktop, where there is no store, a small window stands in for it.
void openDesktopStore(GameScene& scene);

}
