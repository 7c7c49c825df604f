#pragma once

#include "core/bindable_array.h"
#include "game/server_action.h"
#include "guild/rules/actions.h"

namespace vq
{

// The boxes that the player has got as a member of his guild.
class GuildGiftMgr final : public MgrBase
{
public:
    static constexpr const char* key = "guildGiftMgr";
    explicit GuildGiftMgr(Game& its);

    static constexpr const char* GIFTS = "app.View.Guild.GuildGiftView";

    BindableArray<GuildGift, int> gifts; // by index; the sign-in tells only how many wait
    Observable<int> waiting{0};          // that he can still open

    const Request<action::viewGuildGifts> getGiftView;
    const Request<action::openGuildGift> getOneGift;
    const Request<action::clearGuildGift> clearGift;
    const Request<action::clearGuildGifts> cleanAllGift;

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;
    void take(const GuildGifts& told);
    void count();

    const Request<action::viewGuildGifts> refresh_;
    Owner alarm_;
};

}
