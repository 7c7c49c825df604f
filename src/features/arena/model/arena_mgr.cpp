/*
 * Runs a ranked arena from the server's answers: look asks for the state, take stores it with
 * remaining seconds turned into moments, and the checks go by that. One base class serves the home
 * arena and the one across worlds; the ArenaKind supplies the requests and rules, and `abroad`
 * switches paths and a few steps. A challenge leads through the formation window to a battle, and
 * the way back loads the state anew before the arena opens.
 */
#include "arena/model/arena_mgr.h"

#include "activity/model/entry_mgr.h"
#include "bag/model/gained.h"
#include "formation/model/formation_mgr.h"
#include "game/plot_event.h"
#include "game/pushes.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

// Rules change the ledger, and `done` takes in the answer. BuyTimes hands payForTry the number
// bought before this purchase, as bought_ is raised in `done`. log_ and news_ use the same request
// and fill the same log.
Arena::Arena(Game& its, const ArenaKind& kind, const std::string& modulePath)
    : MgrBase(its, modulePath), arena(kind), ranking(*this, kind.ranking),
      AdmireHero(*this, kind.admire,
                 {.done = [this](auto&, auto& admired) { showRewards(game, {admired.item_list}); }}),
      BuyTimes(*this, kind.buyTimes,
               {.rule = [this](Ledger& me, auto&, auto&) { payForTry(me, bought_); },
                .done =
                    [this](auto&, auto& told) {
                        ++bought_;
                        tries = told;
                    }}),
      refreshWaitTime(*this, kind.cancelTime,
                      {.rule = [this](Ledger& me, auto&, auto&) { endRest(me, std::int64_t(restsUntil->value_or(0))); },
                       .done = [this](auto&, auto&) { restsUntil = 0.0; }}),
      view_(*this, kind.view, {.done = [this](auto&, const ArenaInfo& told) { take(told); }}),
      refresh_(*this, kind.refresh,
               {.done =
                    [this](auto&, const OtherOpponents& told) {
                        renewal = double(game.books.now() + told.refresh_time);
                        opponents = told.list_rank;
                    }}),
      log_(*this, kind.log, {.done = [this](auto&, const ArenaLog& told) { log = told; }}),
      news_(*this, kind.log, {.done = [this](auto&, const ArenaLog& told) { log = told; }, .silent = true})
{
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
        // The ledger begins its new day even while the window is closed; the server is asked again
        // just for an open one.
        game.books.change([this](Ledger& me) { beginArenaDay(me, arena); });
        if (isOpen())
            look();
    });
    game.events.addTaskListener(*this, "msg_code_817", [this](const TaskEvent&) { // the rival has moved on
        if (!isOpen())
            return;
        game.scenes.getScene()->views.close(preWarPath());
        look();
    });
    onPush(*this, push::arenaPlaceLost, [this](auto&) {
        if (!isOpen())
            return;
        game.prompts->showMsg("arena_tips32");
        look();
    });
}

bool Arena::isOpen() const
{
    return getView(pathOf(MAIN)) != nullptr;
}

std::string Arena::pathOf(std::string_view name) const
{
    return fmt::format("view.{}{}", arena.abroad ? "Cross" : "", name);
}

const char* Arena::preWarPath() const
{
    return arena.abroad ? FormationPath::eCrossArenaPreWar : FormationPath::eArenaPreWar;
}

void Arena::look(std::function<void()> then)
{
    view_({}, *this, [then = std::move(then)](auto&) {
        if (then)
            then();
    });
}

// The state is asked for first, so the window opens on fresh data. Abroad it stays closed if the
// route refuses, but `then` runs either way.
void Arena::openArenaView(std::function<void()> then)
{
    look([this, then = std::move(then)] {
        // That of all worlds needs the large pack.
        if (!arena.abroad || game.routes.goTo("big_package"))
            openWindow(MAIN);
        if (then)
            then();
    });
}

void Arena::take(const ArenaInfo& told)
{
    // The server tells seconds left: at 1000, a value of 300 becomes the moment 1300. A missing
    // value stays missing, and each check that reads it picks its own default.
    const auto moment = [now = double(game.books.now())](const std::optional<std::int64_t>& seconds) {
        return seconds ? std::optional(now + double(*seconds)) : std::nullopt;
    };
    const ArenaSelf me = told.my_info.value_or(ArenaSelf());
    bought_ = me.buy_num;
    info = told;
    opponents = told.opponents();
    tries = ArenaTries{me.attack_num, told.need_diamond, told.can_buy};
    restsUntil = moment(told.pk_time);
    renewal = moment(told.refresh_time);
    settles = moment(told.rank_time);
}

void Arena::openRankList()
{
    ranking({}, *this, [this](const ArenaRanking& first) {
        if (first.myRank != ownRank()) // others have climbed since he last looked
            look();
        openWindow(RANK, first);
    });
}

void Arena::OpenArenaLog()
{
    log_({}, *this, [this](auto&) { openWindow(LOG); });
}

void Arena::refreshRank()
{
    // A missing renewal counts as 0, which lets the refresh through.
    if (renewal->value_or(0) > game.serverTime.now())
        game.prompts->showMsg("msg_code_4");
    else
        refresh_();
}

void Arena::challenge(const ArenaFighter& opponent, std::function<void(std::int64_t)> onSwordChange)
{
    const double now = game.serverTime.now();
    // Missing times refuse the challenge: an unknown settlement counts as past and returns without
    // a message, an unknown rest as ending a second from now. The 0 that refreshWaitTime stores
    // passes.
    if (settles->value_or(0) <= now)
        return;
    if (restsUntil->value_or(now + 1) > now)
        return game.prompts->showMsg("msg_code_4");
    if (tries->attack_num <= 0)
        return game.prompts->showMsg("arena_tips9");
    if (opponent.uid == game.get<UserLordMgr>().lord.uid)
        return game.prompts->showMsg("arena_tips7");
    game.get<FormationMgr>().toOpenView(
        preWarPath(), {.battle = battleWith(opponent),
                       .askEnemy = {{arena.abroad ? "pk_type" : "type", arena.battle}, {"rank", opponent.rank}},
                       .listedSword = opponent.sword,
                       .onSwordChange = std::move(onSwordChange)});
}

// The battle is about a place, so b_id carries the opponent's rank and not his uid. The rule keeps
// that rank by value, since the opponents may be replaced before the result comes.
BattleRequest Arena::battleWith(const ArenaFighter& opponent)
{
    return {.order = {.battle_type = arena.battle,
                      .b_id = std::to_string(opponent.rank),
                      .map_id = arena.land,
                      .autoFightLock = true},
            .rule =
                [&kind = arena, place = opponent.rank](Ledger& me, auto&, const BattleServerResult& result) {
                    settleArenaBattle(me, kind, result);
                    auto& own = me.mine<ArenaPlace>().rank;
                    // At home a win takes the rival's place if it is better, or if there is none
                    // yet, which is 0: from 12, beating 8 gives 8, and beating 15 keeps 12. Abroad
                    // the place isn't moved here.
                    if (!kind.abroad && result.won() && (own == 0 || place < own))
                        own = place;
                },
            .back = [this] { openArenaView(); }};
}

void Arena::PlayBack(const std::string& pk_key)
{
    // After the replay the arena comes back first, and its callback then asks for the log, so the
    // log opens after the main window.
    game.get<UserBattleMgr>().pkPlayBack({.battle_type = arena.battle,
                                          .map_id = arena.land,
                                          .back = [this] { openArenaView([this] { OpenArenaLog(); }); }},
                                         pk_key);
}

// ---- The two of them

ArenaMgr::ArenaMgr(Game& its)
    : Arena(its, homeArena, "app.arena.ArenaMgr"), heroShop(*this, heroArenaShop, heroPage),
      hallowShop(*this, hallowArenaShop, hallowPage)
{
    keepLater(place_);
}

CrossArenaMgr::CrossArenaMgr(Game& its)
    : Arena(its, crossArena, "app.CrossArena.CrossArenaMgr"), itemShop(*this, itemCrossArenaShop, shopWindow)
{
}

bool CrossArenaMgr::bolAdmiredTimes() const
{
    // The entry may be missing, so it is checked before isOpen. If it is missing or closed the
    // answer is false, whatever the base class would say.
    const auto entry = game.get<ActivityEntryMgr>().challenge(arena.feature);
    return game.device.config.OPEN_CROSS_ARENA && entry && entry->isOpen() && Arena::bolAdmiredTimes();
}

}
