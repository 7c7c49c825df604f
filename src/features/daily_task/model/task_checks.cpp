#include "daily_task/model/task_checks.h"

#include "campaign/model/campaign_mgr.h"
#include "city/model/city_mgr.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/lord_mgr.h"
#include "mount/model/mount_mgr.h"
#include "tavern/model/summon_mgr.h"

namespace vq
{

namespace
{

struct Heard {
    const char* event;
    CheckType type;
    std::int64_t counts = 0; // whatever the event says; 0 for its own `num`
};

using enum CheckType;
constexpr Heard allHeard[] = {
    // What is done again and again.
    {CampaignEvent::CHALLENGE_FB, stageBattle},
    {CampaignEvent::CHALLENGE_TENFB, stageBattle, 10},
    {CityEvent::COLLECT_RES, harvest},
    {CityEvent::TRAIN_SOLDIER, training},
    {"CHALLENGE_TERRITORY", islandBattle},
    {LordEquipMgr::STRENG_EQUIP, equipStrength},
    {CityEvent::USE_ALTAR, pouring},
    {"CHALLENGE_DUNGEON", towerBattle},
    {"RAIDS_DNF_EVENT", towerBattle},
    {"CHALLENGE_ARENA", arenaBattle},
    {"HELP_ALLY", guildHelp},
    {"GUILD_TECHOLOGY", donation},
    {"LOGIN_EVERYDAY", login},
    {PUB_DRAW, summon},
    {"ONLINE_REWARD", onlineReward},
    {"CHALLENGE_GUILDBOSS", guildBoss},
    {"CHALLENGE_EXPEDITION", expedition},
    {"MYS_SHOP_BUY_ITEM", mysteryShop},

    // What grows.
    {CityEvent::BUILDING_BUILD, building},
    {CityEvent::BUILDING_LVUP, building},
    {CityEvent::TECHOLOGY_LVUP, research},
    {CityEvent::TECHOLOGY_UNLOCK, research},
    {CityEvent::SOLDIER_LV_UP, soldierUpgrade},
    {HeroEvent::HERO_LVUP, heroLevel},
    {HeroEvent::ADD_NEW_HERO, heroLevel},
    {HeroEvent::HERO_LVUP_STAR, heroStar},
    {HeroEvent::HERO_LVUP_MILITARY, heroRank},
    {HeroEvent::HERO_MAXSKILL_LVUP, heroSkill},
    {UserLordMgr::LORD_LVUP, lordLevel},
    {LordEquipMgr::EQ_STRENG_LVUP, equipStrength},
    {LordEquipMgr::EQ_QUALITY_LVUP, equipQuality},
    {UserLordMgr::SWORD_UPGRADE, power},
    {MountMgr::MOUNT_INHANCE, mountGrowth},
    {"EVENT_SUMMON_GROUP_BOSS", guildBossLevel},
};

TaskCheckRecord recordOf(const Heard& heard, const Event& event)
{
    TaskCheckRecord record{heard.type, heard.counts, event.fields};
    if (heard.counts == 0) {
        const Value carried = record.payload("num");
        record.num = event.get<std::int64_t>("num", carried.is_number() ? carried.get<std::int64_t>() : 1);
    }
    return record;
}

}

TaskCheckMgr::TaskCheckMgr(Game& its) : ModuleBase(its)
{
    for (const Heard& heard : allHeard)
        game.events.addTaskListener(*this, heard.event,
                                    [this, &heard](const TaskEvent& it) { checked.raise(recordOf(heard, it.event)); });
}

}
