/*
 * Keeps the player's island points, and the spies' reports on them, in step with the server. A
 * full view sets `toldAt_`, the moment from which the change_time values count, drops the reports
 * and sets the refresh timer. Partial news goes through hear(), which shifts its times to that
 * same base before the ledger takes them in. Attacks, a longer protection among the city's buffs
 * and battles for a point lead back to a full view.
 */
#include "island/model/island_mgr.h"

#include "city/model/city_mgr.h"
#include "city/rules/actions.h"
#include "core/chance.h"
#include "game/call_at.h"
#include "game/plot_event.h"
#include "game/pushes.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

constexpr auto islandWatch = "ISD1";

}

// clang-format off
ResIslandMgr::ResIslandMgr(Game& its)
    : MgrBase(its, "app.Mgr.ResIslandMgr"),
      view(*this, {.done = [this](auto&, auto&) {
                       toldAt_ = game.books.now();
                       spied.updateTo({});
                       awaitRefresh();
                   },
                   .silent = true}),
      refresh(*this, {.done = [this](auto& asked, auto& news) {
                          hear(news, asked.type);
                          // News without points leaves the reports standing. The timer is set
                          // again either way, or the chain of refreshes would end here.
                          if (!news.builds.empty())
                              spied.updateTo({});
                          awaitRefresh();
                      },
                      .silent = true}),
      setGuard(*this, {.done = [this](auto& asked, auto& set) {
                           // The report may have been dropped while the request was under way, and
                           // then there is nothing to bring up to date. Otherwise a copy gets the
                           // new order, is worked out again with the level it already had, and
                           // replaces the old one.
                           const SpyReport* old = spied.find(asked.b_id);
                           if (!old)
                               return;
                           SpyReport report = *old;
                           report.hformation = {{"order", writeRecord(set.order)}};
                           understand(game.device.tables, report, old->guardLevel, game.books.now());
                           spied.set(asked.b_id, std::move(report));
                       },
                       .says = "word_saveComplete"}),
      getReward(*this, {.done = [this](auto&, auto& got) {
          // Listeners read a missing entry as nothing fetched, so {"MC": 5, "D": 0} is raised as
          // {"MC": 5}. The signal is raised even if no entry remains, and IslandPrizesMgr clears
          // its notice by it.
          Items reward = got.reward;
          std::erase_if(reward, [](const auto& each) { return each.second == 0; }); // a server may name all goods
          harvested.raise(reward);
      }}),
      change_(*this, {.done = [this](auto& asked, auto& news) {
          hear(news);
          // The report told of the former rival's guards, so it goes with him.
          spied.remove(asked.b_id);
      }}),
      spy_(*this, {.done = [this](auto& asked, const SpyReport& told) {
          const std::string id = asked.b_id.value_or("");
          // The answer is read by the level of the point. If the point isn't known, there is no
          // level, and the answer is dropped.
          const IslandPoint* point = pointAt(id);
          if (!point)
              return;
          SpyReport report = told;
          understand(game.device.tables, report, point->lv, game.books.now());
          spied.set(id, std::move(report));
      }})
// clang-format on
{
    keepLater(island);
    keepLater(day);
}

// Nobody waits for the answer: the city opens without it.
void ResIslandMgr::onLogin(const LoginBlocks&, Hold)
{
    view();
    onPush(*this, push::revengeTaken, [this](const RevengeTaken& news) {
        if (news.uid == game.get<UserLordMgr>().lord.uid)
            game.scenes.openSeq(thankRevengeView,
                                Value{{"uid", news.h_uid}, {"name", news.h_name}, {"pk_key", news.pk_key}});
    });
    onDatedPush(*this, push::islandAttacked, [this](const auto& attacks, double time) {
        for (const auto& [number, attack] : attacks) {
            Items lost = attack.res;
            // Goods that the server has told of since the time of the attack already stand at
            // their new amount. Taking the loss from them again would count it twice, so only the
            // others are booked.
            std::erase_if(lost, [&](const auto& each) { return game.user.isToldSince(each.first, time); });
            game.books.change([&](Ledger& me) { sufferLosses(me, lost); });
        }
        view();
    });
    // The item that protects the islands is used in the bag, so only the city's buffs tell of it.
    game.get<CityMgr>().changed.bind(*this, [this] {
        const std::int64_t end = game.get<CityMgr>().town().buffs.gain_list.get(islandWatch).end_time;
        // The new end is stored in any case, but only a later one asks for a view: going from 0 to
        // 500 does, from 500 to 0 doesn't.
        if (std::exchange(watchedUntil_, end) < end)
            view();
    });
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) { viewDay({1}); });
}

std::int64_t ResIslandMgr::changeLeft(const std::string& id) const
{
    const IslandPoint* point = pointAt(id);
    // With toldAt_ 1000 and change_time 60, 20 seconds are left at 1040 and 0 from 1060 on. An
    // unknown point gives 0 too.
    return point ? std::max<std::int64_t>(0, toldAt_ + point->change_time - game.books.now()) : 0;
}

bool ResIslandMgr::isProtected() const
{
    return island.end_safe_time > game.books.now();
}

bool ResIslandMgr::isProtected(const IslandPoint& point) const
{
    return point.lord() && point.lord()->end_safe_time > game.books.now();
}

std::string ResIslandMgr::getRandomIdByOccupyType(OCCUPIED_BY holder) const
{
    std::vector<std::string> ids;
    for (const auto& [id, point] : island.builds)
        if (point.occupied_by == holder)
            ids.push_back(id);
    // The empty case must be caught first, since size() - 1 would make the range run from 0 to -1.
    return ids.empty() ? "" : ids[std::size_t(anyFrom(0, int(ids.size()) - 1))];
}

BattleRequest ResIslandMgr::battleFor(const std::string& id)
{
    return {.order = {.battle_type = BattleType::pveRes, .b_id = id},
            .rule =
                [](Ledger& me, const BattleOrder& order, const BattleServerResult& result) {
                    // If the result names no medals, the player's present number is passed on
                    // instead.
                    settleIslandBattle(me, order.b_id, result,
                                       readField(result.info, "medal", me.mine<IslandView>().medal.get()));
                },
            .done =
                [this](const BattleOrder& order, const BattleServerResult& result) {
                    // Kept until the map calls forgetWonPoint(). IslandRaidsMgr puts its own
                    // `done` in place of this one, so points won there don't show up in
                    // wonPoint().
                    if (result.won())
                        won_ = order.b_id;
                    view();
                },
            .refused = [this] { view(); }};
}

// A point's change_time counts from toldAt_, when the server told of all points. In these news it counts from now.
void ResIslandMgr::hear(IslandNews news, int refreshed)
{
    // With toldAt_ 1000 and news at 1040, a change_time of 60 becomes 100, and changeLeft() gives
    // 1000 + 100 - 1040 = 60 again. Values of 0 stay as they are, as there is no wait to shift.
    for (auto& [id, point] : news.builds)
        if (point.change_time > 0)
            point.change_time += game.books.now() - toldAt_;
    game.books.change([&](Ledger& me) { hearOfPoints(me, news, refreshed); });
}

void ResIslandMgr::awaitRefresh()
{
    // The timer of an earlier answer has to end first, or both would ask for a refresh.
    untilRefresh_.end();
    const auto left = double(island.coffer_refresh_time);
    // A negative time sets no timer. Zero is stretched to aWhile, because each refresh comes back
    // here, and a server that keeps answering 0 would be asked without a pause.
    if (left >= 0)
        game.timers.performWithDelay(
            untilRefresh_, [this] { refresh({RefreshIsland::gold}); }, left > 0 ? left : aWhile);
}

void ResIslandMgr::changeRival(const std::string& id)
{
    change_({id, game.device.tables.get<IslandProduce>().at(id).func_type()});
}

void ResIslandMgr::spy(const std::string& id, Owner& owner, std::function<void()> failed)
{
    spy_({.b_id = id, .type = game.device.tables.get<IslandProduce>().at(id).func_type()}, owner, {},
         std::move(failed));
}

}
