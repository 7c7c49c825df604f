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
// The same of one whom a hero wears. How much she has learned is known again when she is back.
FairyTips tipsOfWorn(Game& game, const Fairy& fairy);

}
