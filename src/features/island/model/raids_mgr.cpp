/*
 * Finds the targets that are weak enough and fights for them unwatched. The answer to `rush` fills
 * `targets` and chooses them all. raid() takes the request from ResIslandMgr::battleFor(), wraps
 * its rule and replaces both endings, so the settling stays the same while the caller learns the
 * outcome through `over`.
 */
#include "island/model/raids_mgr.h"

#include "island/model/island_mgr.h"

namespace vq
{

IslandRaidsMgr::IslandRaidsMgr(Game& its)
    : MgrBase(its, "app.Mgr.IslandRaidsMgr"), rush(*this, {.done = [this](auto&, const RaidList& told) {
          RaidList safe = told;
          std::erase_if(safe.list, [&](const auto& it) { return !isRaidSafe(told.my_sword, it.second.sword); });
          chosen.clear();
          for (const auto& [point, target] : safe.list)
              chosen.insert(point);
          // Set last, so that whoever watches `targets` finds `chosen` already matching the new
          // list.
          targets = std::move(safe);
      }})
{
}

Items IslandRaidsMgr::promisedAt(const std::string& point) const
{
    const auto target = targets->list.find(point);
    return target == targets->list.end() ? Items() : target->second.reward;
}

void IslandRaidsMgr::raid(const std::string& point, Owner& owner, std::function<void(std::optional<bool>)> over)
{
    // If the owner has gone by the end of the battle, only this call is left out. The settling and
    // the new view still take place.
    auto tell = [listener = Weak<Owner>(&owner), over = std::move(over)](std::optional<bool> won) {
        if (listener)
            over(won);
    };
    BattleRequest request = game.get<ResIslandMgr>().battleFor(point);
    request.unwatched = true;
    // The promise is looked up now, as a later list may lack the point. The former rule is copied
    // into `settle` before the assignment replaces it.
    request.rule = [promised = promisedAt(point), settle = request.rule](Ledger& me, auto& order,
                                                                         BattleServerResult result) {
        // A server needn't repeat what it has promised. An empty list says that nothing was left.
        if (result.won() && !result.info.contains("item_list"))
            result.item_list = promised;
        settle(me, order, result);
    };
    request.done = [this, tell](auto&, const BattleServerResult& result) {
        game.get<ResIslandMgr>().view();
        tell(result.won());
    };
    request.refused = [this, tell] {
        game.get<ResIslandMgr>().view();
        tell({});
    };
    game.get<UserBattleMgr>().startBattleToServer(std::move(request));
}

}
