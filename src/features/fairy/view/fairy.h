#pragma once

#include "ui/look.h"
#include "ui/tips/tips_items.h"
#include "ui/tips/tips_lord.h"

namespace vq
{

struct Fairy;
struct Features;
class Game;

// The callers, the warehouse and the exchange.
void registerFairies(Features& features);

void registerFairyWarehouse(Features& features);

// Her level, how far she is from the next one, and what she does for a hero.
FairyTips tipsOf(Game& game, const Fairy& fairy);
// The same of one whom a hero wears, but for how far she is: that is known again when she is back in the warehouse.
FairyTips tipsOfWorn(Game& game, const Fairy& fairy);

}
