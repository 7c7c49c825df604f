#include "game/prompts.h"

#include "bag/rules/items.h"
#include "game/game.h"

namespace vq
{

void showRefusal(Game& game, const std::string& msg)
{
    if (msg == shortageText("D"))
        offerTopUp(game);
    else
        game.prompts->showMsg(msg);
}

void offerTopUp(Game& game, std::function<void()> leaving)
{
    game.prompts->ask("word_diamondsIn", [&game, leaving = std::move(leaving)] {
        if (leaving)
            leaving();
        game.routes.goTo("payDiamond");
    });
}

}
