#pragma once

#include "hero/model/hero_mgr.h"

namespace vq
{

class QEScrollList;

// Where to get an item. The route "itemAccess" leads here from anywhere.
struct ItemAccess {
    std::string item;
    int way = 0; // from where the player comes, so that he is brought back after a stage: an AccessWay, or the lord's
    std::string idu;  // the hero, the piece of equipment or the fashion that he was looking at
    int position = 0; // of a rank item

    static void fields(auto& f)
    {
        f("item", &ItemAccess::item, needed);
        f("way", &ItemAccess::way);
        f("idu", &ItemAccess::idu);
    }
};

void showWays(Game& game, const std::string& item, AccessWay from = AccessWay::none, const std::string& hero = {});

// Fills a list whose rows are "item_way" with the stages and the places that have an item. False when there are none.
bool listWays(Game& game, QEScrollList& list, const ItemAccess& access);

// Raised by the campaign when its window of sweeps closes: there may be fewer tries left.
inline constexpr const char* RAIDS_END = "RAIDS_END";

}
