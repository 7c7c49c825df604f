/*
 * Judges whether a weak hint would help the player right now. `passes` tests the level range of a
 * row, finds the row's check by name in one table of functions and calls it with the game, this
 * object and the hint's id. The checks read the game's managers, and also what is noted here: the
 * card of news and the hero on show, which the owner of this object writes into public fields, and
 * the scene, which `bolOnScene` stores. `bolOnScene` therefore has to run before a check that asks
 * for the current scene, or that check sees an old one.
 */
#include "guide/model/weak_help.h"

#include "activity/model/entry_mgr.h"
#include "arena/model/arena_mgr.h"
#include "battle/model/battle_mgr.h"
#include "battle/model/battle_set_mgr.h"
#include "city/model/city_mgr.h"
#include "game/scene_ids.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/skill_mgr.h"
#include "lord/model/title_mgr.h"
#include "mount/model/mount_mgr.h"
#include "task/model/task_mgr.h"

namespace vq
{

namespace
{

// What a check is asked with.
struct Asked {
    // These are plain references, so an `Asked` is good only for the call it is made for. `passes`
    // builds one as a temporary.
    GuideWeakHelp& help;
    Game& game;
    const std::string& id;

    UserLordMgr& lord() const { return game.get<UserLordMgr>(); }
    TaskMgr& tasks() const { return game.get<TaskMgr>(); }
    // `whyLocked` answers with a reason, and an empty reason means that the feature is open.
    bool isOpen(std::string_view feature) const { return game.unlocks.whyLocked(feature).empty(); }
};

// The hint "MG1" also needs a card on the screen with both an id and an item. Any other hint with
// this check depends on the manager's answer alone.
bool firstEquipment(const Asked& it)
{
    const auto& card = it.help.floatMsg;
    return it.game.get<LordEquipMgr>().checkFirstEquip() &&
           (it.id != "MG1" || (!card.id.empty() && !card.item.empty()));
}

// A card about something else holds this hint back, while no card at all doesn't.
bool firstTitle(const Asked& it)
{
    const std::string& card = it.help.floatMsg.id;
    return it.game.get<LordTitleMgr>().bolGainFirstTitle() && it.lord().lord.title.get().empty() &&
           (card.empty() || card == "FM_NEW_TITLE");
}

const ActorInfo& infoOf(const Asked& it)
{
    return it.game.user.actorInfo;
}

bool neverInArena(const Asked& it)
{
    return it.isOpen("ARENA") && infoOf(it).arena_attack == 0;
}

// Whether he has just won in an arena, or lost there, for the first time.
template <bool won>
bool firstInArena(const Asked& it)
{
    // There may be no last battle, and it may have no result yet, so both are tested before use.
    // The counter has to be exactly 1: after a second win it is 2 and the check fails, even if the
    // battle was won.
    const LastBattle* battle = it.game.get<UserBattleMgr>().last();
    return it.isOpen("ARENA") && battle && battle->request.order.battle_type == BattleType::pvpArena &&
           battle->result && battle->result->won() == won &&
           (won ? infoOf(it).arena_attack_win : infoOf(it).arena_attack_failure) == 1;
}

bool hasArenaTries(const Asked& it)
{
    return it.game.get<ArenaMgr>().getAttackNums() > 0;
}

template <int times>
bool hasWonOnIslands(const Asked& it)
{
    // It compares for equality, so the hint's time passes: with `times` 0 it fails from the first
    // win on, with 1 it holds after the first win and fails again at the second.
    return it.isOpen("ISRES") && it.game.user.actorInfo.island_win == times;
}

// With his window open, it has to be the hero who is shown there.
template <HeroChore chore>
bool someHeroCan(const Asked& it)
{
    // Only the one hero that `whoCan` names is compared with the one on show. If it names another
    // than `cur_h_id`, the check fails while the main view is open, and passes once that is
    // closed.
    const std::string hero = it.game.get<HeroMgr>().whoCan(chore);
    return !hero.empty() &&
           (!it.game.scenes.getScene()->views.get(HeroMgr::mainView) || it.help.heroTab.cur_h_id == hero);
}

// Holds while the task exists and the soldier's level is below 2, so reaching level 2 ends the
// hint's use even if the task is still there.
bool soldiersLag(const Asked& it, const std::string& task, const std::string& soldier)
{
    return it.tasks().bolExistTaskByType(task) && it.game.get<CityMgr>().town().soldierLv(soldier) < 2;
}

bool fightsByHand(const Asked& it)
{
    // The scene is the one noted by the last `bolOnScene`, not one looked up here.
    const LastBattle* battle = it.game.get<UserBattleMgr>().last();
    return it.help.getCurSceneId() == battleScene && battle && battle->request.order.b_id == "BR2_2" &&
           !it.game.get<BattleSetMgr>().autoFight;
}

// The hint points at the main task, which can't be tapped before its level.
bool canGoOnWithTasks(const Asked& it)
{
    // "checkTaskLvMatch" wants the opposite answer about the level, so the two can't both pass in
    // the same state.
    return !it.tasks().bolSpecialGuideMainTask() && it.tasks().bolExistUndoneTask() && it.tasks().bolMainTaskLvMatch();
}

bool hasEarnedVip(const Asked& it)
{
    return it.tasks().bolFinishTask("MQ_201");
}

bool giftWaits(const Asked& it)
{
    const auto isLit = [&](const char* what) { return it.game.redDots.state(RedDot::REWARD_ACTIVITIES, what).get(); };
    return it.game.unlocks.whyLocked("LODIN").empty() &&
           (isLit("activities_rwd_login_rwd") || isLit("activities_rwd_lord_lv_rwd"));
}

// The guild's boss or its war, as the row says.
bool guildFights(const Asked& it)
{
    // Without a parameter `what` is empty: the war's entry is then looked up, but neither case
    // below matches and the answer is no.
    const std::vector<Value>& asked = it.game.device.tables.get<WeakRow>().at(it.id).checkParam;
    const std::string what = asked.empty() ? std::string() : asked.front().get<std::string>();
    const auto now = it.game.get<ActivityEntryMgr>().challenge(what == "GuildBoss" ? "UNIONBARRIER" : "UNIONWAR");
    // Without an entry the activities are asked for and this check fails. The hint can pass only
    // when it is checked again later.
    if (!now)
        it.game.get<ActivityEntryMgr>().enterActivity();
    return now && now->isOpen() &&
           (what == "GuildBoss" ? now->fights : what == "GroupWar" && now->words == "activity_state_5");
}

// Keeps a check's name known, so that a row using it isn't reported, yet never lets its hint
// through.
bool no(const Asked&)
{
    return false;
}

// The keys view string literals, which live as long as the program. The two standby checks for the
// arena and for "checkDnfForStandby" share out one case: with no undone task, 3 arena tries left
// pass the first and 0 tries pass the second, never both.
const std::map<std::string_view, bool (*)(const Asked&)> weakChecks{
    {"checkFstLordEquip", firstEquipment},
    {"checkFstUnlockLordSkl", [](const Asked& it) { return it.game.get<LordSkillMgr>().checkFirstUnlockSkl(); }},
    {"checkFstEqTitle", firstTitle},
    {"checkFstUpgradeHeroSkl", someHeroCan<HeroChore::lv_up_skl>},
    {"checkFstUpAscendHeroMit", someHeroCan<HeroChore::lv_up_mit>},
    {"checkFstUpStarHero", someHeroCan<HeroChore::lv_up_star>},
    {"checkFstUpgradeHeroTeamSkl", someHeroCan<HeroChore::lv_up_team_skl>},
    {"checkFstUnlockDnf", [](const Asked& it) { return it.isOpen("DUNGEON"); }},
    {"checkFstDungeonEnter", [](const Asked& it) { return it.isOpen("DUNGEON"); }},
    {"checkFstExpeditionEnter", [](const Asked& it) { return it.isOpen("EXPEDITION"); }},
    {"checkFstRideLordMount",
     [](const Asked& it) { return it.isOpen("MOUNT") && it.game.get<MountMgr>().bolGuideFstMountRide(); }},
    {"checkFstRideLordMountEnd",
     [](const Asked& it) { return it.isOpen("MOUNT") && it.game.get<MountMgr>().bolGuideFstMountRideEnd(); }},
    {"checkUndoneTaskForStandby", canGoOnWithTasks},
    {"checkTaskLvMatch", [](const Asked& it) { return it.tasks().getNowMQTask() && !it.tasks().bolMainTaskLvMatch(); }},
    {"checkArenaForStandby", [](const Asked& it) { return !it.tasks().bolExistUndoneTask() && hasArenaTries(it); }},
    {"checkDnfForStandby", [](const Asked& it) { return !it.tasks().bolExistUndoneTask() && !hasArenaTries(it); }},
    {"checkVipGuide", hasEarnedVip},
    {"checkSoldierDlg", [](const Asked& it) { return soldiersLag(it, "GD_621", "S1"); }},
    {"checkUpInfantry", [](const Asked& it) { return soldiersLag(it, "GD_621", "S1"); }},
    {"checkUpArcher", [](const Asked& it) { return soldiersLag(it, "GD_631", "S2"); }},
    {"checkUpRider", [](const Asked& it) { return soldiersLag(it, "GD_641", "S3"); }},
    {"checkAutoBatSwitch", fightsByHand},
    {"checkMainTaskAvailable", no},
    {"checkActivitiesForStandby", guildFights},
    {"checkLoginReward", giftWaits},
    {"checkFstUnlockResIsland", hasWonOnIslands<0>},
    {"checkFstOccupyResPoint", hasWonOnIslands<1>},
    {"checkFstBatIslandEnd", hasWonOnIslands<1>},

    {"checkFstUnlockArena", [](const Asked& it) { return it.isOpen("ARENA"); }},
    {"checkFstPkArena", neverInArena},
    {"checkFstArenaEnter", neverInArena},
    {"checkFstPkArenaEnd", [](const Asked& it) { return it.isOpen("ARENA") && infoOf(it).arena_attack > 0; }},
    {"checkFstPkArenaWin", firstInArena<true>},
    {"checkFstPkArenaLose", firstInArena<false>},
};

}

// The scene's id is stored even when the answer is no, and callers count on that to have
// `getCurSceneId` up to date.
bool GuideWeakHelp::bolOnScene()
{
    sceneId_ = game.scenes.getScene()->getSceneId();
    return (isHome(sceneId_) || sceneId_ == smallHubScene || sceneId_ == battleScene) && topView().empty();
}

std::string GuideWeakHelp::topView() const
{
    const BaseView* view = game.scenes.getScene()->views.top();
    return view ? view->path() : std::string();
}

bool GuideWeakHelp::knows(std::string_view checkMethod)
{
    return weakChecks.contains(checkMethod);
}

// Both ends of the level range count: with 10 and 20 in the row, levels 10 and 20 go on and 21
// fails. The order matters, since `knows` has to stop an unknown name before `at` would throw on
// it, and the check itself comes last.
bool GuideWeakHelp::passes(const std::string& id, const WeakRow& row)
{
    const int level = game.get<UserLordMgr>().lord.lv;
    return !row.checkMethod.empty() && level >= row.open_lv && level <= row.close_lv &&
           check(knows(row.checkMethod), fmt::format("弱引导无法处理的检测条件__{}.", row.checkMethod)) &&
           weakChecks.at(row.checkMethod)({*this, game, id});
}

}
