/*
 * Ties the giants' visits to the rest of the server. One HuntingGround is made when the actions
 * are added, and every handler here holds it, so requests, the messages of the giants' line, chat
 * rounds and timed jobs all work on the same hunts. Viewing the giants and listing the challenges
 * both go through giantsNow. Inspiring and reviving go through restNow instead, which needs a hunt
 * that is running.
 */
#include "server/engine/actions.h"
#include "server/features/challenges.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/world_boss/hunt.h"
#include "session/rules/session.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

// Place 1 names a guild, by gname; places 2 and 3 name a lord: the first by harm and the one who
// struck last. A place that nobody holds is left out of the map, also place 1 when findGuild no
// longer finds the guild.
std::map<int, WorldBoss::Champion> championsOf(Call& call, const Hunt& hunt)
{
    std::map<int, WorldBoss::Champion> best;
    if (const auto guilds = guildsByHarm(hunt); !guilds.empty())
        if (const Guild* guild = findGuild(call, guilds.front().first))
            best[1].gname = guild->name;
    if (const auto lords = lordsByHarm(hunt); !lords.empty())
        best[2].name = call.of<Lord>(lords.front().first).name;
    if (!hunt.lastBlow.empty())
        best[3].name = call.of<Lord>(hunt.lastBlow).name;
    return best;
}

WorldBosses giantsNow(Call& call, HuntingGround& ground)
{
    const ActorInfo& line = call.mine<ActorInfo>();
    WorldBosses told{.host = line.broadcast_url, .port = line.broadcast_port};
    for (const auto& [id, row] : call.table<BossHour>()) {
        const Hunt& hunt = ground.visitOf(call, std::stoi(id));
        const bool isUp = hunt.ended == 0;
        // The moment that last_time counts down to: the end of the stay while the giant is up,
        // otherwise the next visit. With a start of 1000, a stay of 600 and the clock at 1300, the
        // player is told 300.
        const std::int64_t until =
            isUp ? hunt.start + worldBossRules(call.tables()).stays : ground.nextVisit(call, hunt.number);
        told.boss_list[hunt.number] = {.id = row.giant,
                                       .on = isUp,
                                       .last_time = until - call.now(),
                                       .lv = hunt.level(),
                                       .hp = hunt.giant().hp,
                                       .hp_max = hunt.giant().hpMax,
                                       .last_data = isUp ? decltype(WorldBoss::last_data)() : championsOf(call, hunt)};
        // Inspirations belong to a running hunt, so inspire_num keeps its default while no giant
        // is up.
        if (isUp)
            told.inspire_num = restOf(call, hunt).inspired;
    }
    return told;
}

// For the list of challenges.
void tellHours(Call& call, HuntingGround& ground, ActivityEntry& entry)
{
    // Set before the loop, so that the entry holds an empty object even when there is no giant to
    // tell of.
    entry.time = Value::object();
    for (const auto& [number, boss] : giantsNow(call, ground).boss_list)
        entry.time[std::to_string(number)] = {{"on", boss.on}, {"last_time", boss.last_time}};
}

// Handed out by reference, because the actions below change the count and the wait in place.
// Without a running hunt the call is refused as "closed".
HuntersRest& restNow(Call& call, HuntingGround& ground)
{
    return restOf(call, call.need(ground.running(call), "closed"));
}

}

void addWorldBoss(Actions& actions)
{
    const auto ground = std::make_shared<HuntingGround>(autoFightOf(actions));
    actions.on(action::viewWorldBosses, [ground](Call& call) {
        call.require(isFeatureOpen(call, "WORLDBOSS"), "locked");
        return giantsNow(call, *ground);
    });
    actions.on(action::inspireHunter, [ground](Call& call) {
        int& inspired = restNow(call, *ground).inspired;
        // The payment is reckoned from the count before this one: whoever has 2 inspirations pays
        // for number 2 and then has 3.
        payInspiration(call, inspired++);
    });
    actions.on(action::reviveHunter, [ground](Call& call) {
        HuntersRest& rest = restNow(call, *ground);
        // Only a wait that still lasts can be bought off. At the very second it ends, the lord is
        // already up.
        call.require(rest.until > call.now(), "revived");
        payRevival(call);
        // Comes after the payment, so a payment that throws leaves the wait as it was.
        rest.until = 0;
    });
    addBossSpoils(actions, ground);
    actions.common<ChatRounds>()->push_back([ground](Call& call) { ground->spreadNews(call); });
    (*actions.common<ChallengeHours>())["WORLDBOSS"] = [ground](Call& call, ActivityEntry& entry) {
        tellHours(call, *ground, entry);
    };
    actions.on(giants::enter, [ground](Call& call) { ground->enter(call); });
    actions.on(giants::walk, [ground](Call& call, const Steps& way) { ground->walk(call, way); });
    actions.on(giants::strike, [ground](Call& call, const Blow& blow) { ground->strike(call, blow); });
    actions.onHangUp(giants::line, [ground](Call& call) { ground->leave(call); });
    actions.job("world_boss.beat", [ground](Call& call) { ground->beat(call); });
    actions.job("world_boss.over", [ground](Call& call) { ground->visitOf(call, call.read<OfWorldBoss>().game_num); });
}

}
