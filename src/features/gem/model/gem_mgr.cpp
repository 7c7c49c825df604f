/*
 * Sends the player's gem orders and follows up their success. Setting and forging play a sound and
 * have the lord read again, while composing just plays its own.
 */
#include "gem/model/gem_mgr.h"

#include "lord/model/lord_mgr.h"

namespace vq
{

// clang-format off
GemMgr::GemMgr(Game& its)
    : MgrBase(its, "app.Mgr.GemMgr"),
      gemInsertView(*this, {.done = [this](auto& order, auto&) {
          game.prompts->showMsg(order.type == SetGem::set ? "GEM_tips2" : "GEM_tips3");
          socketsChanged("click_Wear");
      }}),
      composeGem(*this, {.done = [this](auto&, auto&) { game.device.music.playEffect("hero_compose"); }, .says = "word_successfulS"}),
      forgeGem(*this, {.done = [this](auto&, auto&) { socketsChanged("click_B22_strengthen"); }})
// clang-format on
{
}

// Whether the piece is worn decides the place: slot 3 gives `where` 1 and `position` 3, slot 0
// gives 2 and 0.
ForgeGem GemMgr::orderFor(const std::string& idu, std::optional<int> level) const
{
    const int slot = slotWorn(game.get<UserLordMgr>().lord, idu);
    return {level ? ForgeGem::upTo : ForgeGem::once, idu, slot > 0 ? 1 : 2, slot, level};
}

// These replies needn't name the lord's new power, so he is read again.
void GemMgr::socketsChanged(const char* sound)
{
    game.device.music.playEffect(sound);
    game.get<UserLordMgr>().updateLordInfo();
}

}
