#pragma once

#include "ui/tips/tips.h"

namespace vq
{

// What an item is, what it does and where to get it.
struct ItemTips {
    std::string id;
};
void explain(QEIconTips& tips, const ItemTips& item);

// A gift that comes with VIP or with a top-up, described by whoever offers it.
struct ChargeVipTips {
    std::string item_id;
    std::string desc;
    std::vector<std::string> way; // keys of the texts that say where to get it
};
void explain(QEIconTips& tips, const ChargeVipTips& gift);

// The description of an item, with the figures of what it does.
std::string itemDescription(const std::string& id);

// Where to get it: the keys of the texts that name its sources.
std::vector<std::string> waysTo(const std::string& id);
// Adds these sources at the end of a card.
void addWays(QEIconTips& tips, const std::string& id);

// The colour of an item's name on a card, by its quality.
std::string colorOfItem(const std::string& id);
std::string colorOfQuality(int quality);
std::string colorOfHeroQuality(int quality);

// What a box or an offer holds.
struct RewardTips {
    std::vector<IconData> items;
    std::string text;     // how to get it
    bool details = false; // tells about each item
};
void explain(QEIconTips& tips, const RewardTips& reward);

}
