#pragma once

#include "game/server_action.h"
#include "guild/rules/actions.h"

namespace vq
{

// The boss of the player's guild, of which he hears from the sign-in on. How long it stays is GuildMgr::bossEnds.
class GuildBossMgr final : public MgrBase
{
public:
    static constexpr const char* key = "guildBossMgr";
    explicit GuildBossMgr(Game& its);

    static constexpr const char *BOSS = "app.View.Guild.GuildBossActivityView",
                                *OVERVIEW = "app.View.Guild.GuildBossOverView",
                                *RANK_REWARD = "app.View.Guild.GuildBossRankRewardView",
                                *HARM = "app.View.Guild.GuildBossHarmView";

    // An event, with the answer as `data`.
    static constexpr auto SUMMONED = "EVENT_SUMMON_GROUP_BOSS";

    Observable<GuildBoss> boss;
    Observable<std::int64_t> points{0}; // of the guild
    Observable<double> revives{0};      // when the player can fight again, on the server's clock

    bool isUp() const;
    // The level that comes after the last one summoned.
    int getGBossLv() const;
    // Leads to the formation and into the battle, once it is known whether there is a boss.
    void challengeGuildBoss();

    const Request<action::viewGuildBoss> getGroupActivityView;
    const Request<action::summonGuildBoss> summonGroupBoss;
    const Request<action::buySummons> addSummonBoss;
    const Request<action::inspireAgainstBoss> GroupBossInspire;
    const Request<action::reviveAgainstBoss> clearReviveTime;
    const Request<action::rankBossHarm> checkBossHarmRank{*this};

private:
    void take(const GuildBossView& told);
    void take(GuildBoss told);
    // Takes over what an answer or a push tells of it.
    void merge(const GuildBossNews& told);
    void setEnd(Observable<double>& moment, std::int64_t secondsLeft) const;
    void tellOfNewBoss();
    void awaitEnd();
    void fight();

    const Request<action::viewGuildBoss> refresh_;
    Owner alarm_;
    Items paid_;           // by the last fight, until he has been shown it
    bool isKnown_ = false; // whether the server has told all of it: a push tells only what all members share
    bool hasTold_ = false; // whether the phone and the guide have been told of the boss that is there
};

}
