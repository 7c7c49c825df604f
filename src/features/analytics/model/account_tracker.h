#pragma once

#include "game/module_base.h"

namespace vq
{

// Tells the statistics who plays: when he comes in, when he returns to the game, and at each new level.
class AccountTracker final : public ModuleBase
{
public:
    static constexpr const char* key = "accountTracker";
    using ModuleBase::ModuleBase;

    void init() override;

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;
    void tellAccount();

    int level_ = 0; // as last told; 0 before he has come in
};

}
