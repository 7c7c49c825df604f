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

    // Whether the device counts which pictures and sounds are asked for.
    bool recordsUse() const { return recordsUse_; }
    void recordUse(bool on);

    const ServerAction<AddProps, AddedProps> addProps;
    const ServerAction<AddSoldiers, AddSoldiers> addSoldier;

private:
    bool recordsUse_ = false;
};

}
