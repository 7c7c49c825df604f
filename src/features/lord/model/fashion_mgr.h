#pragma once

#include "game/server_action.h"
#include "lord/rules/actions.h"

namespace vq
{

// What the player can ask of the lord's wardrobe. What is in it stands in the lord's `dress` and `dressOn`.
class LordFashionMgr final : public MgrBase
{
public:
    static constexpr const char* key = "LordFashionMgr";
    explicit LordFashionMgr(Game& its);

    // On the game's event bus: a purchase has made a suit whole.
    static constexpr auto COLLEGE_SUIT_FASHION = "college_suit_fashion";

    const Request<action::buyFashion> buyLordFashion;
    const Request<action::strengthenFashion> intensifyFashion;
    const Request<action::wearFashion> setLordFashion;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void bought(int id);
    void dressed();
};

}
