/*
 * Keeps what is known of the guild's boss and leads the player into the fight against it. A full
 * view goes through take() and replaces the boss, while partial news goes through merge() and is
 * laid over what is there. Both turn seconds left into moments on the server's clock and then call
 * awaitEnd(), which sets the alarm for an escape. The end is kept in GuildMgr::bossEnds, so it has
 * to be written before isUp() is asked. What a fight has paid waits in paid_ until the player is
 * back from the battle.
 */
#include "guild/model/boss_mgr.h"

#include "bag/model/gained.h"
#include "chat/model/chat_mgr.h"
#include "formation/model/formation_mgr.h"
#include "game/call_at.h"
#include "game/fighter_name.h"
#include "game/plot_event.h"
#include "game/pushes.h"
#include "guild/model/guild_mgr.h"
#include "guild/model/help_mgr.h"
#include "setting/model/push_notices.h"

namespace vq
{

// clang-format off
GuildBossMgr::GuildBossMgr(Game& its)
    : MgrBase(its, "app.Mgr.GuildBossMgr"),
      getGroupActivityView(*this, {.done = [this](auto&, auto& told) { take(told); }}),
      summonGroupBoss(*this, {.done = [this](auto&, auto& told) {
          // merge() doesn't touch the points, so the price is taken off here: with a need of 100,
          // 120 points leave 20, and 80 leave 0 instead of -20.
          points = std::max<std::int64_t>(0, points - bossRules(game.device.tables).need_score);
          merge(told);
          game.events.dispatchEvent({SUMMONED, {{"data", writeRecord(told)}}});
      }}),
      addSummonBoss(*this, {.done = [this](auto&, auto& now) { merge({.summon_time = now.summon_time}); }}),
      GroupBossInspire(*this, {.done = [this](auto&, auto& now) { merge({.inspire_num = now.inspire_num}); }}),
      clearReviveTime(*this, {.rule = [this](Ledger& me, auto&, auto&) {
          // The price goes by the seconds left: with revives at 1300 and the clock at 1240.5 that
          // is 59, as the fraction is cut off.
          payRevival(me, std::int64_t(revives - double(me.now())));
      }, .done = [this](auto&, auto&) { revives = 0; }}),
      refresh_(*this, {.done = [this](auto&, auto& told) { take(told); }, .silent = true})
// clang-format on
{
    onPush(*this, push::guildBoss, [this](auto& told) {
        merge(told);
        tellOfNewBoss();
    });
    // A victory's window shows what it has paid, a defeat's doesn't, and whoever leaves a fight sees neither.
    game.events.addTaskListener(*this, PlotEvent::BattleEnd, [this](const TaskEvent& ended) {
        if (ended.event.get<int>("result") == ownCamp)
            paid_.clear();
    });
    game.get<PushNoticeHelp>().follow(PnId::G_BOSS_S, [this] { return std::vector<Notice>(isUp() ? 1 : 0); });
    game.get<GuildMgr>().info.isMember.bindWrites(*this, [this](int isMember) {
        // This calls the take() for a GuildBoss. The one for a GuildBossView would set isKnown_
        // again, and challengeGuildBoss() would then trust the state of a guild he has left.
        if (!isMember)
            isKnown_ = false, take(GuildBoss());
    });
}

bool GuildBossMgr::isUp() const
{
    return boss->boss_hp > 0 && game.get<GuildMgr>().bossEnds > game.serverTime.now();
}

int GuildBossMgr::getGBossLv() const
{
    return boss->boss_id.empty() ? 1 : boss->now_level + 1;
}

void GuildBossMgr::take(const GuildBossView& told)
{
    isKnown_ = true;
    points = told.group_score;
    take(told.group_boss);
}

void GuildBossMgr::take(GuildBoss told)
{
    setEnd(game.get<GuildMgr>().bossEnds, told.boss_time);
    setEnd(revives, told.revive_time);
    boss = std::move(told);
    awaitEnd();
}

void GuildBossMgr::merge(const GuildBossNews& told)
{
    GuildBoss changed = boss.get();
    patchWire(changed, writeRecord(told));
    // The formation belongs to the former boss. Once it is empty, fight() falls back on the new
    // boss_id.
    if (changed.boss_id != boss->boss_id)
        changed.boss_form.clear();
    // An end told as 0 clears the moment, while one that is left out lets the earlier moment
    // stand.
    if (told.boss_time)
        setEnd(game.get<GuildMgr>().bossEnds, *told.boss_time);
    if (told.revive_time)
        setEnd(revives, *told.revive_time);
    boss = std::move(changed);
    awaitEnd();
}

void GuildBossMgr::setEnd(Observable<double>& moment, std::int64_t secondsLeft) const
{
    // With the clock at 1000, 300 seconds left give 1300.
    moment = secondsLeft > 0 ? game.serverTime.now() + double(secondsLeft) : 0;
}

// Once for each boss.
void GuildBossMgr::tellOfNewBoss()
{
    // The first boss that a push brings is told of even if it is hurt already, say at 400 of 1000.
    // After that a hurt one is passed over, and one with full life is told of. While none is up,
    // the flag stays as it is.
    if (!isUp() || (std::exchange(hasTold_, true) && boss->boss_hp < boss->boss_hp_max))
        return;
    game.get<PushNoticeHelp>().push(PnId::G_BOSS_S);
    game.events.dispatchEvent({PlotEvent::ActivityStateChange});
}

// One that still stands when its time is over has escaped.
void GuildBossMgr::awaitEnd()
{
    callAt(game, alarm_, isUp() ? game.get<GuildMgr>().bossEnds.get() : 0, [this] {
        game.get<GuildHelpMgr>().news.raise(tr("union_boss_escaped", tr(fighterNameKey(boss->boss_id))));
        game.get<ChatMgr>().announce({.chat_type = CHAT_CHANNEL_TYPE::GUILD,
                                      .type = int(SYSTEM_MSG_TYPE::GUILD_BOSS_ESCAPE),
                                      .told = {{"now_level", boss->now_level}}});
        // isUp() turns false by the clock alone, without a change in any field. The boss is
        // written again as an equal copy so that whoever watches it looks anew.
        boss = GuildBoss(boss.get());
    });
}

void GuildBossMgr::challengeGuildBoss()
{
    // In the other case fight() relies on the answer having gone through take() first, and tests
    // isUp() once more itself.
    if (isKnown_ && isUp())
        fight();
    else
        getGroupActivityView({}, *this, [this](auto&) { fight(); });
}

void GuildBossMgr::fight()
{
    if (!isUp())
        return game.prompts->showMsg("msg_code_237");
    EnemyFormation camp; // without a power, as the server doesn't tell the boss's
    // Without a known formation the boss stands alone in its slot, and the loop below has nothing
    // to add.
    if (boss->boss_form.empty())
        camp.teams[bossSlot].id = boss->boss_id;
    for (const auto& [slot, creature] : boss->boss_form)
        camp.teams[slot].id = creature;
    BattleRequest battle{.order = {.battle_type = BattleType::pveBoss}};
    battle.done = [this](auto&, auto& result) {
        paid_ = dropsOf(result);
        refresh_();
    };
    battle.back = [this] {
        openView(BOSS);
        // The exchange empties paid_, so the same drops aren't shown again after a later fight.
        showRewards(game, {std::exchange(paid_, {})});
    };
    game.get<FormationMgr>().toOpenView(FormationPath::eFormationPreWar,
                                        {.battle = std::move(battle), .enemy = std::move(camp)});
}

}
