#pragma once

#include "city/rules/town.h"
#include "ui/lists/list.h"

namespace vq
{

class Game;

// Fills a row of the layout "soldier_card": the figure, its grade, name and level, and how many there are; a locked
// kind is grey and says what opens it. The parts "chosen", "detail", "upgrade" and "bar" are left hidden.
void showSoldier(ListRow& card, const SoldierKind& kind);

// Kinds in the order they have, as the cells of a grid with a column for each troop type. With `closeUp`, a type that
// isn't among them leaves no gap.
using SoldierCell = std::optional<SoldierKind>;
std::vector<SoldierCell> byTroopType(const std::vector<SoldierKind>& kinds, bool closeUp);

// Fills the lists "properties" and "features" with how a kind fights at a level, and the label "advice".
void showSoldierSheet(const Parts& sheet, Game& game, const std::string& id, int lv);

// What "view.BarrackTrainView" and "view.FireSoldierView" are opened with.
struct SoldierArgs {
    std::string id;
    bool hide_firebtn = false; // the details without the way to dismiss
    bool isfire = false;       // it is the wounded who are dismissed

    static void fields(auto& f)
    {
        f("id", &SoldierArgs::id, needed);
        f("hide_firebtn", &SoldierArgs::hide_firebtn);
        f("isfire", &SoldierArgs::isfire);
    }
};

}
