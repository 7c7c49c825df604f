#pragma once

#include <functional>
#include <string>

namespace vq
{

class Game;
class QECountdown;
class Shop;
struct Features;
struct Sale;
struct ShopOffer;

// The list of the shops that take earned coins.
void registerShops(Features& features);

// Lets a shop stand under a path, as a window of its own or as a page of a TabbedWindow. It is opened with ShopArgs.
void registerShopWindow(Features& features, const std::string& path);

// ---- For pages of their own

// An offer as its card shows it. `buy` follows when the player has agreed and can pay.
Sale saleOf(Shop& shop, const ShopOffer& offer, std::function<void()> buy);
// Counts down to the moment at which the shop gets new goods, and then asks for them.
void awaitNewGoods(QECountdown& left, Game& game, Shop& shop);

}
