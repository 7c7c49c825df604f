/*
 * On a desktop platform, hooks a message box into each sale, so that the player's yes or no
 * becomes the store's answer.
 */
#include "charge/model/charge_mgr.h"
#include "charge/view/pages.h"
#include "game/game_scene.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// Asks whether to buy, where a phone's store would take the money.
void askBuyer(Game& game, const DesktopPlatform::Sale& sale)
{
    // A product id that the tables don't know is shown as it stands.
    const auto* sold = productOf(game.device.tables, sale.product);
    createMsgBox(
        game,
        {.text = tr("charge_store_ask", sold ? productName(sold->id, sold->row) : sale.product, sale.price.text),
         .btns = {{"word_buy", "green", true}, {"word_cancel", "red"}},
         .titleName = "charge_store",
         .viewId = "desktop_store"},
        game, [answer = sale.answer](const MsgBoxAnswer& given) { answer(given.confirmed); });
}

}

void openDesktopStore(GameScene& scene)
{
    // On other platforms the cast gives null, and nothing is hooked in.
    if (auto* desktop = dynamic_cast<DesktopPlatform*>(scene.game.device.platform.get()))
        desktop->counter = [game = Weak<Game>(scene.game)](const DesktopPlatform::Sale& sale) {
            // The platform keeps this handler, so the game is held weakly and checked before use.
            if (game)
                askBuyer(*game, sale);
        };
}

}
