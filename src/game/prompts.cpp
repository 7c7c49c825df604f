/*
 * Answers a refusal with a short message or, when diamonds are short, with an offer that leads to
 * the route payDiamond.
 */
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

void offerTopUp(Game& game, BaseView* question, std::function<void()> going)
{
    game.prompts->ask("word_diamondsIn", [&game, question = Weak<BaseView>(question), going = std::move(going)] {
        if (going)
            going();
        // Held weakly, since it may have closed while the offer stood.
        if (question)
            question->closeView();
        game.routes.goTo("payDiamond");
    });
}

}
