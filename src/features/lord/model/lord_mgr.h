#pragma once

#include "bag/model/gained.h"
#include "game/server_action.h"
#include "lord/rules/growth.h"

namespace vq
{

// The player's avatar: his name, level and strength.
class UserLordMgr final : public MgrBase
{
public:
    static constexpr const char* key = "UserLordMgr";
    explicit UserLordMgr(Game& its);

    Lord lord;

    int getLordLv() const { return lord.lv; }
    const std::string& getLordName() const { return lord.name; }

    // How many things that each give so much stamina still fit.
    std::int64_t mostToEat(std::int64_t held, std::int64_t each) const;

    const ServerAction<ItemAmount> lvUp;
    const ServerAction<GainStamina> addLordStamina;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;
};

}
