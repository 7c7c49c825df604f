#include "island/model/journal_mgr.h"

namespace vq
{

IslandJournalMgr::IslandJournalMgr(Game& its)
    : MgrBase(its, "app.Mgr.IslandJournalMgr"), read(*this, "ResourceIslandAction.IslandLog"),
      spyOnLord(*this, "ResourceIslandAction.IslandSpy")
{
}

void IslandJournalMgr::watch(const std::string& pk_key)
{
    game.get<UserBattleMgr>().pkPlayBack({.battle_type = BattleType::pveRes}, pk_key);
}

BattleRequest IslandJournalMgr::revengeFor(const IslandLogRecord& raid)
{
    return {.order = {.battle_type = BattleType::pvpIsland, .fid_w = raid.offensive.uid, .pk_key = raid.pk_key},
            .rule = [](Ledger& me, auto&, const BattleServerResult& result) {
                settleRevenge(me, result, result.info.value("medal", me.mine<IslandView>().medal.get()));
            }};
}

}
