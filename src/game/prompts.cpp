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

void offerTopUp(Game& game, BaseView* question)
{
    game.prompts->ask("word_diamondsIn", [&game, question = Weak<BaseView>(question)] {
        if (question)
            question->closeView();
        game.routes.goTo("payDiamond");
    });
}

}
