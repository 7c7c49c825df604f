/*
 * Keeps the client's picture of the giants and speaks to the server for it, through single
 * requests and through the line to their map. An answer to `view` goes through take(), which fills
 * the list, the count of inspirations and the address of the map; present(), enterScene() and
 * login() all live on that. The requests change the shared state only in their `done` steps, so a
 * refusal leaves it as it was and merely shows a text.
 */
#include "world_boss/model/world_boss_mgr.h"

#include "core/days.h"
#include "session/model/client_data_mgr.h"
#include "session/rules/session.h"

namespace vq
{

namespace
{

constexpr auto readRecords = "world_boss"; // with the client's data on the server: the day of each visit, by number

// The server names its reasons shortly; others, such as too few diamonds, have texts of their own.
auto tellsWhy(Game& game)
{
    // A reason such as "closed" is looked up as "world_boss_closed"; without a text of that name,
    // the general refusal is shown.
    return [&game](auto&, const ServerReply& reply) {
        const std::string own = "world_boss_" + reply.msg;
        LangManager::current().hasKey(own) ? game.prompts->showMsg(own) : showRefusal(game, reply.msg);
    };
}

}

// clang-format off
WorldBossMgr::WorldBossMgr(Game& its)
    : MgrBase(its, "app.Mgr.WorldBossMgr"),
      view(*this, {.done = [this](auto&, auto& told) { take(told); }, .refused = tellsWhy(its)}),
      ranking(*this, {.refused = tellsWhy(its)}), rewardLog(*this, {.refused = tellsWhy(its)}),
      rewardAllot(*this, {.done = [this](auto& asked, auto&) { countDown(asked.box_id); },
                          .says = "WB_tips37",
                          .refused = tellsWhy(its)}),
      inspire(*this, {.rule = [this](Ledger& me, auto&, auto&) { payInspiration(me, inspired); },
                      .done = [this](auto&, auto&) { inspired = inspired + 1; },
                      .says = "WB_tips23",
                      .refused = tellsWhy(its)}),
      revive(*this, {.done = [this](auto&, auto&) { revives = 0; }, .says = "WB_tips26", .refused = tellsWhy(its)}),
      rewardView_(*this, {.done = [this](auto& asked, auto& spoils) {
                              // Both are set before the window opens, so that it finds the chests
                              // and the number of the visit in place.
                              spoilsOf = asked.game_num;
                              chests.updateTo(spoils.reward);
                              openView(SPOILS, spoils);
                          },
                          .refused = tellsWhy(its)}),
      session_(its, "the giants' map")
// clang-format on
{
}

void WorldBossMgr::take(const WorldBosses& told)
{
    host_ = told.host, port_ = told.port;
    inspired = told.inspire_num;
    std::map<int, WorldBoss> all = told.boss_list;
    // The server sends seconds that are left, which go stale; a moment on its clock doesn't. With
    // 600 left at 1000, `ends` is 1600. It is filled in before updateTo, so that listeners never
    // see a giant without it.
    for (auto& [number, boss] : all)
        boss.ends = game.serverTime.now() + double(boss.last_time);
    bosses.updateTo(std::move(all));
}

const WorldBoss* WorldBossMgr::present() const
{
    // `on` stays 1 in this list until the next answer, so the time is checked as well. The pointer
    // leads into the list: use it at once, and don't keep it over the next take().
    for (const auto& [number, boss] : bosses)
        if (boss.on == 1 && boss.ends > game.serverTime.now())
            return &boss;
    return nullptr;
}

void WorldBossMgr::countDown(const std::string& chest)
{
    // The loop runs over a copy, because set() changes the array itself. An entry at 0 stays
    // there.
    for (auto [key, held] : std::map(chests.begin(), chests.end()))
        if (held.box_id == chest && held.box_num > 0) {
            --held.box_num;
            chests.set(key, held);
        }
}

// ---- The records

bool WorldBossMgr::isUnread(int number) const
{
    // While a giant is away, `ends` is the moment when he comes next. Its day is what gets stored,
    // so the record counts as unread again as soon as that day has moved on.
    const WorldBoss* boss = bosses.find(number);
    const Value read = game.get<ClientDataMgr>().getData(std::to_string(number), readRecords);
    return boss && boss->on != 1 && !boss->last_data.empty() &&
           (read.is_null() || readWire<std::int64_t>(read) != dayOf(boss->ends));
}

void WorldBossMgr::markRead(int number)
{
    // isUnread() has also made sure that the number exists, which the get() below relies on.
    if (isUnread(number))
        game.get<ClientDataMgr>().setData(std::to_string(number), dayOf(bosses.get(number).ends), readRecords);
}

// ---- Fighting

void WorldBossMgr::directGoToScene()
{
    // enterScene() judges by the list, so it has to wait for the fresh one.
    view({}, *this, [this](auto&) { enterScene(); });
}

bool WorldBossMgr::enterScene()
{
    if (!present()) {
        game.prompts->showMsg("world_boss_closed");
        return false;
    }
    game.scenes.enterNextScene(scene);
    return true;
}

void WorldBossMgr::login()
{
    // Host and port come from the last take(), so `view` must have been answered before.
    session_.open(host_, port_, giants::enter, [this] {
        return MapEntry{game.user.actorInfo.app_id, game.user.uid()};
    });
}

void WorldBossMgr::actorMove(const std::vector<Pixel>& points)
{
    session_.say(giants::walk, Steps(points));
}

void WorldBossMgr::attackBoss(const std::string& kind)
{
    if (!session_.connected())
        return game.prompts->showMsg("err_code_12");
    session_.say(giants::strike, {kind});
}

}
