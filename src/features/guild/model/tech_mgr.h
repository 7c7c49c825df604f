#pragma once

#include "game/server_action.h"
#include "guild/rules/actions.h"
#include "shop/model/shop.h"

namespace vq
{

// What the guild knows, and what the player gives for it. It is known from the sign-in on, because it makes his city
// better.
class GuildTechMgr final : public MgrBase
{
public:
    static constexpr const char* key = "guildTechMgr";
    explicit GuildTechMgr(Game& its);

    static constexpr const char *TECHNOLOGY = "app.View.Guild.GuildDonateView",
                                *DONORS = "app.View.Guild.GuildDonateListView",
                                *STORE = "app.View.Guild.GuildShopNewView";

    static constexpr auto DONATED = "GUILD_TECHOLOGY"; // an event

    Observable<GuildStudies> studies;
    // On the server's clock; 0 without any.
    Observable<double> studyEnds{0}, restEnds{0};

    // Whether he has given so much that he has to rest first.
    bool mustRest() const;

    const Request<action::viewStudies> getTechView;
    const Request<action::donate> donate;
    const Request<action::endDonorsRest> cancelDonateTime;
    const Request<action::beginStudy> techUpgrade;
    const Request<action::rankDonors> getDonateRank{*this};

    ExchangeShop shop;

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;
    void cameTooLate(const ServerReply& reply);
    void take(GuildStudies told);
    void change(FunctionRef<void(GuildStudies&)> step);
    void studyUntil(std::int64_t end);
    void finish();

    const Request<action::viewStudies> refresh_;
    Owner alarm_;
};

}
