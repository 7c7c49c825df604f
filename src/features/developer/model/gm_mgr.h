#pragma once

#include "developer/rules/cheats.h"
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

    const ServerAction<AddProps, AddedProps> addProps;
    const ServerAction<AddSoldiers, AddSoldiers> addSoldier;
};

}
