#pragma once

#include "game/server_action.h"
#include "lord/rules/actions.h"

namespace vq
{

// The lord's stamina (`Lord::power`): what he eats and buys for it. The rest comes back by itself.
class StaminaMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "StaminaMgr";
    explicit StaminaMgr(Game& its);

    const Request<action::eat> addLordStamina;
    bool isPowerEnough(std::int64_t wanted) const;
    // How many things that each give so much stamina still fit.
    std::int64_t mostToEat(std::int64_t held, std::int64_t each) const;
    // Of today's potions.
    int potionsLeft() const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void waitForMore();

    const Request<action::viewStamina> refreshLordStamina_{*this, {.silent = true}};
    const Lord& lord_;
};

}
