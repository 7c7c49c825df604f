/*
 * Turns the events of many features into one signal, so that a task needs to know a CheckType and
 * not who raises what. The constructor walks two tables, one with the names of events and one with
 * battles whose event is looked up, and hands their rows to follow(). From then on an event that
 * is heard becomes a TaskCheckRecord and goes out through checked.
 */
#include "daily_task/model/task_checks.h"

#include "battle/rules/battle_kind.h"
#include "campaign/model/campaign_mgr.h"
#include "city/model/city_mgr.h"
#include "factory/model/factory_mgr.h"
#include "game/game.h"
#include "guild/model/boss_mgr.h"
#include "guild/model/help_mgr.h"
#include "guild/model/tech_mgr.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/lord_mgr.h"
#include "mount/model/mount_mgr.h"
#include "store/model/store_mgr.h"
#include "tavern/model/summon_mgr.h"
#include "tower/model/tower_mgr.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

TaskCheckMgr::TaskCheckMgr(Game& its) : ModuleBase(its)
{
    using enum CheckType;

    struct Heard {
        CheckType type;
        const char* event;
        std::int64_t counts = 0; // whatever the event says; 0 for its own `num`
    };
    // A type may stand in several rows, and any of its events then counts: building hears of a new
    // building as well as of a higher level. The row with 10 makes one event count as ten stage
    // battles, whatever number it carries.
    static constexpr Heard heard[] = {
        {stageBattle, CampaignEvent::CHALLENGE_FB},
        {stageBattle, CampaignEvent::CHALLENGE_TENFB, 10},
        {harvest, CityEvent::COLLECT_RES},
        {training, CityEvent::TRAIN_SOLDIER},
        {pouring, CityEvent::USE_ALTAR},
        {building, CityEvent::BUILDING_BUILD},
        {building, CityEvent::BUILDING_LVUP},
        {research, CityEvent::TECHNOLOGY_LVUP},
        {research, CityEvent::TECHNOLOGY_UNLOCK},
        {soldierUpgrade, CityEvent::SOLDIER_LV_UP},
        {summon, PUB_DRAW},
        {towerBattle, RAIDS_DNF_EVENT},
        {guildHelp, GuildHelpMgr::HELP_ALLY},
        {donation, GuildTechMgr::DONATED},
        {guildBossLevel, GuildBossMgr::SUMMONED},
        {onlineReward, ActivityMgr::ONLINE_REWARD},
        {mysteryShop, StoreMgr::BUY_MYS_ITEM},
        {diamondGift, giftsSent},
        {heroLevel, HeroEvent::HERO_LVUP},
        {heroLevel, HeroEvent::ADD_NEW_HERO},
        {heroRank, HeroEvent::HERO_LVUP_MILITARY},
        {heroStar, HeroEvent::HERO_LVUP_STAR},
        {heroSkill, HeroEvent::HERO_MAXSKILL_LVUP},
        {lordLevel, UserLordMgr::LORD_LVUP},
        {power, UserLordMgr::SWORD_UPGRADE},
        {equipStrength, LordEquipMgr::STRENG_EQUIP},
        {equipStrength, LordEquipMgr::EQ_STRENG_LVUP},
        {equipQuality, LordEquipMgr::EQ_QUALITY_LVUP},
        {mountGrowth, MountMgr::MOUNT_ENHANCE},
    };

    // Battles whose results raise the event of their row.
    static constexpr std::pair<CheckType, BattleType> fought[] = {{islandBattle, BattleType::pveRes},
                                                                  {towerBattle, BattleType::pveDnf},
                                                                  {arenaBattle, BattleType::pvpArena},
                                                                  {guildBoss, BattleType::pveBoss},
                                                                  {expedition, BattleType::pveExpedition}};

    for (const auto& [type, event, counts] : heard)
        follow(type, event, counts);
    // The name of the event comes from the battle's entry in the device's tables, and the 0 leaves
    // the number to the event.
    for (const auto& [type, battle] : fought)
        follow(type, battleKind(game.device.tables, battle).event, 0);
}

void TaskCheckMgr::follow(CheckType type, const std::string& event, std::int64_t counts)
{
    // Takes type and counts by value, since follow() has long returned when an event comes.
    game.events.addTaskListener(*this, event, [this, type, counts](const TaskEvent& it) {
        TaskCheckRecord record{type, counts, it.event.fields};
        if (counts == 0) {
            // The event's own num goes first, then a number called num under "data", then 1. So an
            // event with 3 under "data" and no num of its own counts 3, and one with neither
            // counts once.
            const Value carried = record.payload("num");
            record.num = it.event.get<std::int64_t>("num", carried.is_number() ? carried.get<std::int64_t>() : 1);
        }
        checked.raise(record);
    });
}

}
