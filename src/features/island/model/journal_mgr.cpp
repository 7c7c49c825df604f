/*
 * Lets the player replay a raid, avenge his own and avenge one for the guild. `asked` holds the
 * latest call for revenge: the chat's event fills it, and either the `helped` event or a guild
 * message about a victory with the same pk_key empties it. helpRevenge() sends `helped` itself at
 * both endings of its battle, so it clears `asked` by the same path.
 */
#include "island/model/journal_mgr.h"

#include "bag/model/gained.h"
#include "chat/model/chat_mgr.h"

namespace vq
{

IslandJournalMgr::IslandJournalMgr(Game& its) : MgrBase(its, "app.Mgr.IslandJournalMgr")
{
    game.events.addTaskListener(*this, ChatMgr::ASK_HELP_REVENGE, [this](const TaskEvent& call) {
        asked = readWire<RevengeCall>(call.event.get<Value>("info"));
    });
    game.events.addTaskListener(*this, helped, [this](const TaskEvent&) { asked = std::nullopt; });
    game.get<ChatMgr>().at(CHAT_CHANNEL_TYPE::GUILD).messages.bindWrites(*this, [this](const auto& all) {
        // Only the newest message counts. The first two tests guard the later ones, which need a
        // call to compare with and a last message to read.
        if (asked->has_value() && !all.empty() && all.back().number("win") == 1 &&
            all.back().text("pk_key") == asked.get()->pk_key)
            asked = std::nullopt;
    });
}

void IslandJournalMgr::watch(const std::string& pk_key)
{
    game.get<UserBattleMgr>().pkPlayBack({.battle_type = BattleType::pveRes}, pk_key);
}

BattleRequest IslandJournalMgr::revengeFor(const IslandLogRecord& raid)
{
    return {.order = {.battle_type = BattleType::pvpIsland, .fid_w = raid.offensive.uid, .pk_key = raid.pk_key},
            .rule = [](Ledger& me, auto&, const BattleServerResult& result) {
                settleRevenge(me, result, readField(result.info, "medal", me.mine<IslandView>().medal.get()));
            }};
}

int IslandJournalMgr::helpsLeft() const
{
    // With a limit of 5, 2 helps given leave 3, and 6 leave 0 rather than -1. IslandPrizesMgr sets
    // the count back on a new day.
    return std::max(0, helpRules(game.device.tables).help_revenge_num - game.user.actorInfo.island_group_revenge);
}

void IslandJournalMgr::helpRevenge(const RevengeCall& call)
{
    // Both callbacks below carry a copy. The listener in the constructor doesn't look at
    // isHelpRevenge, so a refused battle empties `asked` as well.
    const auto tell = [this](bool tookPlace) { game.events.dispatchEvent({helped, {{"isHelpRevenge", tookPlace}}}); };
    game.get<UserBattleMgr>().startBattleToServer(
        {.order = {.battle_type = BattleType::pvpHelpRevenge, .fid_w = call.uid_w, .pk_key = call.pk_key, .form = 1},
         .rule = [](Ledger& me, auto&, const BattleServerResult& result) { settleHelp(me, result); },
         .done =
             [this, tell](auto&, const BattleServerResult& result) {
                 tell(true);
                 game.prompts->showMsg(result.won() ? "island_help_title2" : "island_help_lost");
                 if (!result.item_list.empty())
                     showRewards(game, {result.item_list});
             },
         .refused = [tell] { tell(false); }});
}

}
