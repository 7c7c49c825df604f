/*
 * Turns the replies to the three wardrobe requests into sounds and bus events, and has the ledger
 * run dropUnlistedFashion at each login.
 */
#include "lord/model/fashion_mgr.h"

#include "game/plot_event.h"

namespace vq
{

// clang-format off
LordFashionMgr::LordFashionMgr(Game& its)
    : MgrBase(its, "app.lord.LordFashionMgr"),
      buyLordFashion(*this, {.done = [this](auto& piece, auto&) { bought(piece.fashion_id); }}),
      intensifyFashion(*this, {.done = [this](auto&, auto&) { game.device.music.playEffect("fashion_up"); }}),
      setLordFashion(*this, {.done = [this](auto&, auto&) { dressed(); }})
// clang-format on
{
}

void LordFashionMgr::onLogin(const LoginBlocks&, Hold)
{
    game.books.change([](Ledger& me) { dropUnlistedFashion(me); });
}

void LordFashionMgr::bought(int id)
{
    game.events.dispatchEvent({PlotEvent::ActorChange});
    Tables& tables = game.device.tables;
    const int suit = tables.get<Fashion>().at(std::to_string(id)).suit_id;
    // Looks only for the suit of the piece just bought, so a suit that was already whole raises no
    // event when a piece of another suit is added.
    if (std::ranges::count(completedSuits(tables, game.books.mine<Lord>()), suit) > 0)
        game.events.dispatchEvent({COLLEGE_SUIT_FASHION});
}

void LordFashionMgr::dressed()
{
    game.device.music.playEffect("click_Wear");
    game.events.dispatchEvent({PlotEvent::ActorChange});
}

}
