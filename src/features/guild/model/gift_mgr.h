#pragma once

#include "core/bindable_array.h"
#include "game/server_action.h"
#include "guild/rules/gifts.h"

namespace vq
{

// The boxes that the player has got as a member of his guild.
class GuildGiftMgr final : public MgrBase
{
public:
    static constexpr const char* key = "guildGiftMgr";
    explicit GuildGiftMgr(Game& its);

    static constexpr const char* GIFTS = "app.View.Guild.GuildGiftView";

    BindableArray<GuildGift, int> gifts; // by index, once he has looked
    Observable<int> waiting{0};          // that he can still open

    const ServerAction<NoParams, GuildGifts> getGiftView;
    const ServerAction<OfGift, GiftOpened> getOneGift;
    const ServerAction<OfGift> clearGift;
    const ServerAction<NoParams> cleanAllGift;

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;
    void take(const GuildGifts& told);
    void count();

    const ServerAction<NoParams, GuildGifts> refresh_;
    Owner alarm_;
};

}
