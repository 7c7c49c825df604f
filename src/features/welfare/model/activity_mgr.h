#pragma once

#include "game/server_action.h"
#include "welfare/rules/actions.h"

namespace vq
{

// The rewards for staying, for each day and for levels, and the month cards. Their times run by themselves, and the
// server is asked anew with each scene, each day and each purchase.
class ActivityMgr final : public MgrBase
{
public:
    static constexpr const char* key = "ActivityMgr";
    explicit ActivityMgr(Game& its);

    static constexpr auto ONLINE_REWARD = "ONLINE_REWARD"; // an event: one for staying was taken

    Welfare welfare;
    const Request<action::viewWelfare> viewActivity;

    const Request<action::takeWelfare> getReward;
    void getMonthCardReward(CardKind kind) const;

    // Whether today's share of a card waits, and whether it is for sale now.
    bool canGetMonthCardReward(CardKind kind) const { return welfare.card(kind).waits(game.books.now()); }
    bool canBuyMonthCard(CardKind kind) const { return welfare.card(kind).can_buy == 1; }
    // Of a product that is no month card: nothing.
    std::optional<CardKind> cardKindOf(std::string_view storeId) const;
    bool isGotGroupReward(int level) const;

    // Those for levels, with as many diamonds as this world gives.
    std::vector<ActivityStep> growthSteps() const;

    // The lord has reached this level, and its reward waits.
    Signal<int> grown;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void follow(std::int64_t opens, Owner& waiting, std::function<void(Ledger&)> open);
    void followCard(MonthCard Welfare::*card, Owner& waiting);
    void openForLevel();

    Owner untilOnline_, untilDay_, untilCardEnds_, untilVipCardEnds_;
    bool fewerDiamonds_ = false;
};

}
