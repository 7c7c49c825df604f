#include "island/model/island_mgr.h"

#include "city/model/city_mgr.h"
#include "city/rules/attack_log.h"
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

// Somebody of the guild has avenged an attack on one of them.
struct RevengeTaken {
    std::string uid, h_uid, h_name, pk_key; // h: the helper's

    static void fields(auto& f)
    {
        f("uid", &RevengeTaken::uid);
        f("h_uid", &RevengeTaken::h_uid);
        f("h_name", &RevengeTaken::h_name);
        f("pk_key", &RevengeTaken::pk_key);
    }
};

void takeNews(Ledger& me, const IslandNews& news)
{
    for (const auto& [id, point] : news.builds)
        me.mine<IslandView>().builds.set(id, point);
}

}

ResIslandMgr::ResIslandMgr(Game& its)
    : MgrBase(its, "app.Mgr.ResIslandMgr"), view(*this, "ResourceIslandAction.IslandView",
                                                 {.loads = IslandView::block,
                                                  .done =
                                                      [this](auto&, auto&) {
                                                          toldAt_ = game.books.now();
                                                          spied.updateTo({});
                                                          awaitRefresh();
                                                      },
                                                  .silent = true}),
      refresh(*this, "ResourceIslandAction.IslandRefresh",
              {.rule =
                   [](Ledger& me, auto& asked, auto& news) {
                       takeNews(me, news);
                       auto& island = me.mine<IslandView>();
                       if (news.retain_time && asked.type == RefreshIsland::gold)
                           island.coffer_refresh_time = *news.retain_time;
                       else if (news.retain_time && asked.type == RefreshIsland::minerals)
                           island.ore_refresh_time = *news.retain_time;
                   },
               .done =
                   [this](auto&, auto& news) {
                       if (!news.builds.empty())
                           spied.updateTo({});
                       awaitRefresh();
                   },
               .silent = true}),
      unlockFog(*this, "ResourceIslandAction.IslandUnlockCloud",
                {.rule =
                     [](Ledger& me, auto& asked, auto& news) {
                         me.pay(me.need(me.table<IslandFog>().find(asked.cloud_id)).need_res);
                         takeNews(me, news);
                     }}),
      setGuard(*this, "ResourceIslandAction.IslandsetFormation",
               {.done =
                    [this](auto& asked, auto& set) {
                        const SpyReport* old = spied.find(asked.b_id);
                        if (!old)
                            return;
                        SpyReport report = *old;
                        report.hformation = {{"order", writeRecord(set.order)}};
                        understand(game.device.tables, report, old->guardLevel, game.books.now());
                        spied.set(asked.b_id, std::move(report));
                    },
                .says = "word_saveComplete"}),
      getReward(*this, "ResourceIslandAction.IslandgetReward",
                {.rule = [](Ledger& me, auto&, auto& got) { me.grant(got.reward); },
                 .done = [this](auto&, auto& got) { harvested.raise(got.reward); }}),
      viewDay(*this, "ResourceIslandAction.dailyTaskView", {.loads = IslandDay::block, .silent = true}),
      change_(*this, "ResourceIslandAction.IslandChange",
              {.rule = [](Ledger& me, auto&, auto& told) { takeNews(me, readWire<IslandNews>(told, "new rival")); },
               .done = [this](auto& asked, auto&) { spied.remove(asked.b_id); }}),
      spy_(*this, "ResourceIslandAction.IslandSpy", {.done = [this](auto& asked, const SpyReport& told) {
          const std::string id = asked.b_id.value_or("");
          const IslandPoint* point = pointAt(id);
          if (!point)
              return;
          SpyReport report = told;
          understand(game.device.tables, report, point->lv, game.books.now());
          spied.set(id, std::move(report));
      }})
{
    keepLater(island);
    keepLater(day);
}

// The city is there before the answer.
void ResIslandMgr::onLogin(const LoginBlocks&, Hold)
{
    view();
    onPush<RevengeTaken>(*this, SOCKET_STP::ISL_HELP_REVENGE, [this](const RevengeTaken& news) {
        if (news.uid == game.get<UserLordMgr>().lord.uid)
            game.scenes.openSeq(thankRevengeView,
                                Value{{"uid", news.h_uid}, {"name", news.h_name}, {"pk_key", news.pk_key}});
    });
    onPush<std::vector<IslandAttack>>(*this, SOCKET_STP::ISL_ATTCKED, [this](const auto& attacks) {
        for (const IslandAttack& attack : attacks)
            game.books.change([&](Ledger& me) { sufferLosses(me, attack.res); });
        view();
    });
    // An item that keeps others away is used in the bag.
    game.get<CityMgr>().changed.bind(*this, [this] {
        const std::int64_t end = game.get<CityMgr>().town().buffs.gain_list.get(islandWatch).end_time;
        if (std::exchange(watchedUntil_, end) < end)
            view();
    });
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) { viewDay({1}); });
}

std::int64_t ResIslandMgr::changeLeft(const std::string& id) const
{
    const IslandPoint* point = pointAt(id);
    return point ? std::max<std::int64_t>(0, toldAt_ + point->change_time - game.books.now()) : 0;
}

bool ResIslandMgr::isProtected() const
{
    return island.end_safe_time > game.books.now();
}

bool ResIslandMgr::isProtected(const IslandPoint& point) const
{
    return point.occupy && point.occupy->end_safe_time > game.books.now();
}

std::string ResIslandMgr::getRandomIdByOcpyType(OCCUPIED_BY holder) const
{
    std::vector<std::string> ids;
    for (const auto& [id, point] : island.builds)
        if (point.occupied_by == holder)
            ids.push_back(id);
    return ids.empty() ? "" : ids[std::size_t(anyFrom(0, int(ids.size()) - 1))];
}

BattleRequest ResIslandMgr::battleFor(const std::string& id)
{
    return {.order = {.battle_type = BattleType::pveRes, .b_id = id},
            .rule =
                [](Ledger& me, const BattleOrder& order, const BattleServerResult& result) {
                    settleIslandBattle(me, order.b_id, result,
                                       readField(result.info, "medal", me.mine<IslandView>().medal.get()));
                },
            .done =
                [this](const BattleOrder& order, const BattleServerResult& result) {
                    if (result.won())
                        won_ = order.b_id;
                    view();
                },
            .refused = [this] { view(); }};
}

void ResIslandMgr::awaitRefresh()
{
    untilRefresh_.end();
    const auto left = double(island.coffer_refresh_time);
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
