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

void offerTopUp(Game& game)
{
    game.prompts->ask("word_diamondsIn", [&game] {
        if (BaseScene* scene = game.scenes.getScene())
            scene->views.open("app.charge.view.ChargeMainView");
    });
}

}
