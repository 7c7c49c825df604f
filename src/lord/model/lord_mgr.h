/*
 * Declares the manager that holds the player's lord for the other parts of the game.
 */
#pragma once

#include "game/game.h"
#include "lord/rules/lord.h"

namespace vq
{

// The player's avatar: his name, level and strength.
class UserLordMgr final : public MgrBase
{
public:
    // User::get finds the manager by this key.
    static constexpr const char* key = "UserLordMgr";
    explicit UserLordMgr(Game& its);

    Lord lord;

    int getLordLv() const { return lord.lv; }
    const std::string& getLordName() const { return lord.name; }

    void onLogin(const LoginBlocks& blocks, Hold ready) override;
};

}
