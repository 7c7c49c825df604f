/*
 * Puts together the one Features object that the program and its tour work from. It is passed by
 * reference through one register function after another, and each adds its own part to what the
 * earlier ones left there. Nothing is played here: the finished object goes back to the caller,
 * who builds a Device with it, and the games on that device come later. A new feature needs its
 * header above and its call in the list below. The tour visits its stops in the order the object
 * holds them and numbers the pictures as it goes, so moving a call can renumber them.
 */
#include "app/features.h"

#include "achievement/view/achievement.h"
#include "activity/view/activity.h"
#include "analytics/model/account_tracker.h"
#include "analytics/model/log_mgr.h"
#include "arena/view/arena.h"
#include "bag/view/bag.h"
#include "battle/view/battle.h"
#include "campaign/view/campaign.h"
#include "charge/view/charge.h"
#include "chat/view/chat.h"
#include "city/view/dialogs/dialogs.h"
#include "city/view/map/city_scene.h"
#include "daily_task/view/daily_task.h"
#include "developer/view/developer.h"
#include "escort/view/escort.h"
#include "expedition/view/expedition.h"
#include "factory/view/factory.h"
#include "fairy/view/fairy.h"
#include "festival/view/festival.h"
#include "formation/view/formation.h"
#include "game/voice.h"
#include "gem/view/gem.h"
#include "gift/view/gift.h"
#include "guide/view/guide.h"
#include "guild/view/guild.h"
#include "guild_war/view/guild_war.h"
#include "hero/view/hero.h"
#include "hub/view/hub.h"
#include "interior/view/interior.h"
#include "island/view/island.h"
#include "launch/view/launch.h"
#include "login/view/change_server.h"
#include "login/view/login.h"
#include "login/view/select_server.h"
#include "lord/view/lord.h"
#include "mail/view/mail.h"
#include "mount/view/mount.h"
#include "offer/view/offer.h"
#include "overlay/view/overlay.h"
#include "peerage/view/peerage.h"
#include "prologue/view/prologue.h"
#include "ranking/view/ranking.h"
#include "result/view/result.h"
#include "session/model/client_data_mgr.h"
#include "setting/view/setting.h"
#include "seven_day/view/seven_day.h"
#include "shop/view/shop.h"
#include "store/view/store.h"
#include "surprise/view/surprise.h"
#include "task/view/task.h"
#include "tavern/view/tavern.h"
#include "test_battle/view/test_battle.h"
#include "tower/view/tower.h"
#include "ui/common_views.h"
#include "ui/windows/screen_prompts.h"
#include "update/view/update.h"
#include "vip/view/vip.h"
#include "walking/view/walking.h"
#include "wardrobe/view/wardrobe.h"
#include "welfare/view/welfare.h"
#include "world_boss/view/world_boss.h"

namespace vq
{

Features allFeatures()
{
    Features features;
    // Stored as a function and not called here: there is no game yet whose prompts it could make.
    features.prompts = makeScreenPrompts;
    registerCommonViews(features);
    // These four managers belong to no register function in the list, so they are added by hand.
    features.manager<ClientDataMgr>(true);
    features.manager<VoiceEngine>();
    features.manager<AccountTracker>(true);
    features.manager<LogMgr>(true);
    registerLogin(features);
    registerPrologue(features);
    registerLord(features);
    registerMail(features);
    registerChat(features);
    registerMounts(features);
    registerWardrobe(features);
    registerGems(features);
    registerFairies(features);
    registerPeerage(features);
    registerGuild(features);
    registerWorldBoss(features);
    registerGuildWar(features);
    registerCityMap(features);
    registerChangeServer(features);
    registerSelectServer(features);
    registerBag(features);
    // The city comes in two parts, the map registered further up and this one, each with a header
    // of its own.
    registerCity(features);
    registerBattle(features);
    registerHeroes(features);
    registerTavern(features);
    registerHub(features);
    registerWalking(features);
    registerOverlay(features);
    registerTasks(features);
    registerFormation(features);
    registerRankings(features);
    registerResult(features);
    registerCampaign(features);
    registerActivities(features);
    registerWelfare(features);
    registerLaunch(features);
    registerFestival(features);
    registerCharge(features);
    registerVip(features);
    registerDailyTasks(features);
    registerSevenDays(features);
    registerInterior(features);
    registerIslands(features);
    registerAchievements(features);
    registerTowers(features);
    registerArenas(features);
    registerExpeditions(features);
    registerEscort(features);
    registerShops(features);
    registerStore(features);
    registerGifts(features);
    registerOffers(features);
    registerSurpriseBoxes(features);
    registerFactory(features);
    registerTestBattle(features);
    registerSetting(features);
    // Registered without a condition, like the test battle above: this list is the same for every
    // start of the program.
    registerDeveloperTools(features);
    registerGuide(features);
    registerUpdate(features);
    // Returned by value. The caller keeps it in a variable declared before the Device, so it
    // outlives the device and the player that use it.
    return features;
}

}
