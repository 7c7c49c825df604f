/*
 * Keeps one record, `season`, in step with the server's answers about the world challenge. Looking
 * and renewing both end in take(), which replaces or merges the record, while buying a try patches
 * its counters in place. Both priced requests charge only once a season is known, and a new day
 * makes a known season be looked up again. A battle leaves the old merit in `meritBefore` and
 * leads back to the main view.
 */
#include "island/model/challenge_mgr.h"

#include "game/plot_event.h"

namespace vq
{

// clang-format off
WorldChallengeMgr::WorldChallengeMgr(Game& its)
    : MgrBase(its, "app.Mgr.WorldChallengeMgr"),
      renew(*this, {.rule = [this](Ledger& me, auto&, auto&) {
                        if (season.get())
                            me.pay({{"D", priceOfOthers()}});
                    },
                    .done = [this](auto&, auto& told) { take(told); }}),
      buyTry(*this, {.rule = [this](Ledger& me, auto&, auto&) {
                         if (season.get())
                             me.pay({{"D", challengeRules(me.tables()).tryPrice(season->value().challenge_buy_num)}});
                     },
                     .done = [this](auto&, auto& bought) {
                         // A total in the answer wins. Where it is missing, one purchase is
                         // counted: 3 left to buy and 0 tries become 2 and 1. challenge_buy_num is
                         // counted here in either case, because the rule above prices the next try
                         // by it.
                         WorldChallenge now = season.get().value_or(WorldChallenge());
                         now.can_buy_num = bought.can_buy_num.value_or(now.can_buy_num - 1);
                         now.can_challenge_num = bought.can_challenge_num.value_or(now.can_challenge_num + 1);
                         ++now.challenge_buy_num;
                         season = std::move(now);
                     }}),
      look_(*this, {.done = [this](auto&, auto& told) { take(told); }, .silent = true})
// clang-format on
{
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
        if (season.get())
            look(); // he has new tries
    });
}

void WorldChallengeMgr::take(WorldChallenge told)
{
    // Set by each answer, so one without a positive time turns othersAreDue() off, even though the
    // merged record below keeps its older time.
    tellsRenewal_ = told.next_refresh_time > 0;
    // An answer without challenge_list doesn't replace a known season. Tries, merit and a positive
    // refresh time are taken over, and all else stays.
    if (season.get() && !told.challenge_list) {
        WorldChallenge now = *season.get();
        if (tellsRenewal_)
            now.next_refresh_time = told.next_refresh_time;
        now.can_challenge_num = told.can_challenge_num, now.merit = told.merit;
        told = std::move(now);
    }
    season = std::move(told);
}

bool WorldChallengeMgr::othersAreDue() const
{
    // The flag must be tested first: only take() raises it, and take() then fills the season that
    // is read here.
    return tellsRenewal_ && season->value().next_refresh_time <= game.serverTime.now();
}

std::int64_t WorldChallengeMgr::priceOfOthers() const
{
    const ChallengeRules& rules = challengeRules(game.device.tables);
    return tellsRenewal_ ? season->value().refreshPrice(rules, game.books.now()) : rules.refresh_price;
}

void WorldChallengeMgr::look(Owner& owner, std::function<void()> then)
{
    look_({ViewChallenge::look}, owner, [then = std::move(then)](auto&) { then(); });
}

// The window stands there again when the player is back.
void WorldChallengeMgr::challenge(int section, int index)
{
    const auto* victory = game.device.tables.get<ChallengeSection>().find(std::to_string(section));
    game.get<UserBattleMgr>().startBattleToServer(
        {.order = {.battle_type = BattleType::pvpWorldChallenge, .section = section, .index = index},
         .done = [this, before = season->value().merit](auto&, auto&) { meritBefore = before; },
         .back = [this] { openView(mainView); },
         .earned = victory ? Items{{"MC", victory->reward}} : Items()});
}

}
