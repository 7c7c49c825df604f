#pragma once

#include <string>

namespace vq
{

class Game;
class QECountdown;
class Shop;
struct Features;

// The list of the shops that take earned coins.
void registerShops(Features& features);

// Lets a shop stand under a path, as a window of its own or as a page of a TabbedWindow. It is opened with ShopArgs.
void registerShopWindow(Features& features, const std::string& path);

// Counts down to the moment at which the shop gets new goods, and then asks for them. For pages of their own.
void awaitNewGoods(QECountdown& left, Game& game, Shop& shop);

}
