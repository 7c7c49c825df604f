#include "city/rules/actions.h"
#include "city/rules/army.h"
#include "city/rules/town.h"
#include "core/keep_newest.h"
#include "server/engine/texts.h"
#include "server/features/battle/formations.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/island/islands.h"
#include "server/features/island/journal.h"
#include "server/features/mail.h"

// How others attack a lord's islands. Nobody comes to who has attacked none; who is away is left alone after a few.

namespace vq::server
{

namespace
{

constexpr auto raidJob = "island.raid", grumbleJob = "island.grumble";
constexpr std::int64_t soonest = 5400, latest = 12600, longNight = 72000; // seconds between two raids
constexpr std::size_t mostRaids = 4;

void awaitNext(Call& call)
{
    call.later(soonest + std::int64_t(Call::roll(std::size_t(latest - soonest))), raidJob);
}

// He has seen four since he last looked, or within a day.
bool hadEnough(Call& call, const IslandKeep& keep)
{
    return keep.raids.size() >= mostRaids &&
           (keep.raids.front() > keep.looked || keep.raids.front() > call.now() - longNight);
}

// A quarter of his mines at most while he is away; what isn't about a mine is about his castle.
std::string targetOf(Call& call)
{
    std::vector<std::string> mines;
    for (const auto& [id, point] : call.mine<IslandView>().builds)
        if (point.isMine() && call.table<IslandProduce>().at(id).is_type != IslandType::eGold)
            mines.push_back(id);
    const int lost = call.mine<IslandKeep>().mines_lost, all = int(mines.size()) + lost;
    return lost + 1 > all / 4 || Call::roll(2) == 0 ? "" : mines[Call::roll(mines.size())];
}

// Whoever attacks fights by his own hand and so beats an army half as strong again as his. Every other raider has left
// so many heroes at home that he can't win.
BattleSide armyOfRaider(Call& call, const std::string& uid, std::int64_t defence)
{
    constexpr double tooWeak = 0.42;
    BattleSide army = call.as(uid, [](Call& other) { return armyOf(other, FormationProxyType::PRESET); });
    if (Call::roll(2) == 0) {
        const double each = double(heroesOf(call, uid)) / double(army.teams.size());
        const auto most = std::max(1, int(tooWeak * double(defence) / each));
        while (int(army.teams.size()) > most)
            army.teams.erase(army.teams.size() - 1);
    }
    return army;
}

void raid(Call& call, const AutoFight& fightOut)
{
    IslandKeep& keep = call.mine<IslandKeep>();
    keep.awaited = false;
    islandsOf(call);
    if (!keep.feuds || hadEnough(call, keep))
        return;
    keep.awaited = true;
    awaitNext(call);
    if (call.mine<IslandView>().end_safe_time > call.now())
        return;
    const std::string mine = targetOf(call);
    const std::int64_t power = mine.empty() ? powerAtHome(call, call.uid()) : powerAt(call, mine);
    const std::vector<Match> lords = enemiesAbout(call, power, 12);
    if (lords.empty())
        return;
    const std::string attacker = lords[Call::roll(lords.size())].uid;
    keep.raids.push_back(call.now());
    keepNewest(keep.raids, mostRaids);

    const BattleSide army = armyOfRaider(call, attacker, power);
    const BattleSide defence = mine.empty() ? armyOf(call, FormationProxyType::DEFENCE) : defenceOf(call, mine);
    const Fight fight = fightOut(call, startOf(BattleType::pveRes, army, defence, 1 + Call::roll(1'000'000)));
    sufferAttack(call, attacker, mine, fight);
}

}

Items openStores(Call& call)
{
    Items open;
    for (const std::string letter : resourceLetters)
        if (const auto part = std::int64_t(double(unprotected(townOf(call), letter)) * mostOfAStore); part > 0)
            open[letter] = part;
    return open;
}

void sufferAttack(Call& call, const std::string& attacker, const std::string& mine, const Fight& fight,
                  const std::optional<Items>& loot)
{
    IslandLogRecord record{.time = call.now(),
                           .build_id = mine.empty() ? castleInJournal : mine,
                           .win = fight.statistics.winner,
                           .offensive = sideOf(call, attacker),
                           .defensive = sideOf(call, call.uid())};
    if (fight.won()) {
        if (mine.empty())
            record.res = loot.value_or(openStores(call));
        else
            loseHold(call, mine, attacker), ++call.mine<IslandKeep>().mines_lost;
        if (const auto lost = std::min<std::int64_t>(call.mine<IslandView>().medal, medalsOverLord); lost > 0)
            record.res[IslandLogRecord::medals] = lost;
        sufferLosses(call, record.res);
    }
    call.note("isres_def", fight.won() ? "lose" : "win");
    if (isInvented(attacker))
        enterJournals(call, record, fight);
    if (!fight.won())
        letGrumble(call, attacker);

    const Lord& lord = call.of<Lord>(attacker);
    IslandAttack news{
        .offensive = Attacker{
            {.img = lord.img, .head = lord.head}, lord.name, lord.lv, guildNameOf(call, attacker), lord.sword}};
    news.res = record.res;
    AttackLog& log = call.mine<AttackLog>();
    log.set(log.empty() ? 1 : std::prev(log.end())->first + 1, news);
    call.push(call.uid(), push::islandAttacked, {{"1", news}});
}

// He looks at his islands: what he has been told of is no news any more, and others may come again.
void lookAtIslands(Call& call)
{
    IslandKeep& keep = call.mine<IslandKeep>();
    keep.looked = call.now();
    keep.mines_lost = 0;
    call.mine<AttackLog>().updateTo({});
    if (keep.feuds && !std::exchange(keep.awaited, true))
        awaitNext(call);
}

void letGrumble(Call& call, const std::string& beaten)
{
    if (isInvented(beaten) && Call::roll(4) == 0)
        answerSoon(call, beaten, grumbleJob, {{"player", call.uid()}});
}

void addIslandRaids(Actions& actions)
{
    actions.job(grumbleJob, [texts = actions.common<Texts>()](Call& call) {
        constexpr std::size_t grumbles = 8;
        const std::string player = call.params().at("player");
        // No two who write one after the other say the same.
        const std::string words = call.as(player, [&](Call& his) {
            const std::size_t talks = his.mine<Mailbox>().mail.talks.size();
            return texts->get(his, fmt::format("island_grumble_{}", 1 + talks % grumbles));
        });
        sendMessage(call, call.uid(), player, words);
    });
    actions.job(raidJob, [fightOut = autoFightOf(actions)](Call& call) { raid(call, fightOut); });
}

}
