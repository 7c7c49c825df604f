#pragma once

#include "developer/rules/actions.h"
#include "game/server_action.h"

namespace vq
{

// Gives things to the accounts of administrators. The server looks whether the account is one.
class GmMgr final : public MgrBase
{
public:
    static constexpr const char* key = "GmMgr";
    explicit GmMgr(Game& its);

    // Whether the player's account is an administrator's.
    bool isAdministrator() const;

    const Request<action::addProps> addProps{*this, {.says = "gm_tips1"}};
    const Request<action::addSoldiers> addSoldier{*this, {.says = "gm_tips1"}};
};

}
