/*
 * Lets a lord read his journal, spy on a raider and fight him for what he took. raidOf picks the
 * raid on which the spying, the check before the fight and the settling of a victory rest.
 * meetRaider refuses or gives the raider's army at home; settleVengeance counts the attempt, pays
 * the avenger, writes the journals and then lets a raider who plays suffer the attack. The count
 * of attempts holds for a day and starts afresh at its first use on a new one.
 */
#include "city/rules/attack_log.h"
#include "hero/rules/growth.h"
#include "island/rules/day.h"
#include "lord/rules/lord.h"
#include "server/engine/day.h"
#include "server/features/battle/formations.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/island/islands.h"
#include "server/features/island/journal.h"
#include "vip/rules/vip.h"

// A lord reads who has raided him, and pays them back: he takes home what they took.

namespace vq::server
{

namespace
{

// How often he has set out for revenge today.
struct Revenges {
    static constexpr auto block = "islandRevenges";

    std::int64_t day = 0;
    int taken = 0;

    static void fields(auto& f)
    {
        f("day", &Revenges::day);
        f("taken", &Revenges::taken);
    }
};

// Use this instead of the field: the count of an earlier day is cleared only here. The reference
// lets settleVengeance raise it.
int& revengesToday(Call& call)
{
    Revenges& revenges = call.mine<Revenges>();
    if (isNewDay(call, revenges.day))
        revenges.taken = 0;
    return revenges.taken;
}

int revengesLeft(Call& call)
{
    // Should the allowance be smaller than what is used, 3 allowed and 5 taken gives 0, not -2.
    return std::max(0, getStaticEffects(call).revenge_num - revengesToday(call));
}

using Journal = std::variant<IslandLogPage<IslandLogRecord>, IslandLogPage<RevengeCall>>;

Journal journalOf(Call& call, const AskIslandLog& asked)
{
    if (asked.type == IslandLog::help)
        return callsFor(call, asked);
    // Comes before the journal is read, as it can change what the raids in it say.
    takeBackRaids(call);
    const IslandJournal& journal = call.mine<IslandJournal>();
    call.require(asked.type == IslandLog::attack || asked.type == IslandLog::defence);
    const auto& records = (asked.type == IslandLog::attack ? journal.attacks : journal.defences).records;
    auto told = pageOf<IslandLogRecord>(call, asked, records);
    if (asked.type == IslandLog::defence)
        told.can_revenge_num = revengesLeft(call);
    return told;
}

// One who plays can't lose more than he has.
Items lootOfRevenge(Call& call, const IslandLogRecord& raid)
{
    Items loot = raid.res;
    // Medals aren't fetched back from the raid; a victory brings medalsOverLord instead.
    loot.erase(IslandLogRecord::medals);
    if (!isInvented(raid.offensive.uid)) {
        const Items open = call.as(raid.offensive.uid, openStores);
        // If the raid took 500 of a thing and the raider has 200 open now, 200 come back. What he
        // has none of becomes 0 and is struck out below.
        for (auto& [id, amount] : loot)
            amount = std::min(amount, open.contains(id) ? open.at(id) : 0);
    }
    std::erase_if(loot, [](const auto& it) { return it.second <= 0; });
    return loot;
}

BattleSide meetRaider(Call& call, const BattleOrder& order)
{
    call.require(raidOf(call, order.fid_w, order.pk_key).ask_help == 0, "msg_code_326");
    call.require(revengesLeft(call) > 0, "allianceBattle_tips42");
    return atHome(call, order.fid_w);
}

void settleVengeance(Call& call, const Fight& fight, BattleServerResult& result)
{
    const std::string& raider = fight.order.fid_w;
    // An attempt counts whether it is won or lost.
    ++revengesToday(call);
    std::int64_t medals = 0;
    IslandLogRecord record = recordOf(call, fight, castleInJournal, raider);
    if (fight.won()) {
        IslandLogRecord& raid = raidOf(call, raider, fight.order.pk_key);
        raid.have_revenge = 1;
        // Worked out before sufferAttack takes from the raider's stores. The same list goes there
        // as the loot, so that he loses what the avenger gains.
        result.item_list = lootOfRevenge(call, raid);
        medals = medalsOverLord;
        record.res = result.item_list;
        record.res[IslandLogRecord::medals] = medals;
    }
    tellSurvivors(fight, result);
    enterJournals(call, record, fight, result.soldier_dead_array);
    // enterJournals has written the raider's entry already; sufferAttack adds one only for
    // invented attackers. The avenger's uid is caught out here, because inside the call is the
    // raider's.
    if (!isInvented(raider))
        call.as(raider,
                [&, avenger = call.uid()](Call& his) { sufferAttack(his, avenger, "", fight, result.item_list); });
    const std::int64_t now = call.mine<IslandView>().medal + medals;
    settleRevenge(call, result, now);
    call.answer({{"medal", now}});
}

}

// Goes from the newest back; an empty raider or key matches any. The reference points into the
// caller's own journal, so have_revenge set through it is kept, and it holds until the record is
// dropped.
IslandLogRecord& raidOf(Call& call, const std::string& raider, const std::string& pk_key)
{
    takeBackRaids(call);
    auto& records = call.mine<IslandJournal>().defences.records;
    for (auto it = records.rbegin(); it != records.rend(); ++it)
        if ((raider.empty() || it->second.offensive.uid == raider) && revengeEnds(it->second) > call.now() &&
            (pk_key.empty() || it->second.pk_key == pk_key))
            return it->second;
    call.refuse("battlefield_tips13");
}

BattleSide atHome(Call& call, const std::string& raider)
{
    BattleSide side = call.as(raider, [](Call& his) { return armyOf(his, FormationProxyType::DEFENCE); });
    showAs(side, call.of<Lord>(raider));
    // Set after showAs, so that the power at home is the figure that stays.
    side.lord["sword"] = powerAtHome(call, raider);
    return side;
}

// The loot shown is what could be had now; settleVengeance works it out again, and by then it may
// differ.
SpyReport spyOnRaider(Call& call, const std::string& raider)
{
    const IslandLogRecord& raid = raidOf(call, raider);
    const Lord& lord = call.of<Lord>(raider);
    const std::int64_t power = powerAtHome(call, raider);
    return {.sword = power,
            .hformation = scoutReport(atHome(call, raider), power)["hformation"],
            .reward = lootOfRevenge(call, raid),
            .gname = guildNameOf(call, raider),
            .medal = medalsOf(call, raider),
            .lord = SpiedLord{{.img = lord.img, .head = lord.head}, lord.name, lord.uid, lord.lv},
            .type = SpyOn::revenge};
}

void addIslandRevenge(Actions& actions)
{
    actions.keep<Revenges>();
    actions.on(Agreed<AskIslandLog, Journal>(action::readIslandLog.name), journalOf);
    addBattleKind(actions, BattleType::pvpIsland, {.opponent = meetRaider, .settle = settleVengeance});

    // Has had a busy day on the islands, and others have called on him since.
    actions.prepared("islandVeteran", [fightOut = autoFightOf(actions)](Call& call) {
        call.begin("islander");
        call.grant({{"ISC", 2500}});
        islandsOf(call);
        for (int victories = 0; victories < 12; ++victories)
            countVictory(call, victories % 4 == 0);
        settleMedals(call);
        const BattleSide own = armyOf(call, FormationProxyType::PRESET);
        BattleSide few = own;
        while (few.teams.size() > 2)
            few.teams.erase(few.teams.size() - 1);
        bool surprised = false; // every other time
        for (const Match& match : lordsAbout(call, heroesStrength(call), 5)) {
            const BattleSide other =
                call.as(match.uid, [](Call& his) { return armyOf(his, FormationProxyType::PRESET); });
            // Turns true for the first lord, so the first, third and fifth meet only two teams.
            surprised = !surprised;
            sufferAttack(call, match.uid, "",
                         fightOut(call, startOf(BattleType::pveRes, other, surprised ? few : own, 1)));
        }
        call.mine<AttackLog>().updateTo({}); // he has been told
        // Walks a copy, so that changes to the keepers can't disturb the loop. attacks.last rises
        // with each battle entered, which ends this after four.
        for (const auto& [id, keeper] : std::map(call.mine<IslandKeep>().keepers))
            if (!call.mine<IslandView>().builds.find(id)->isMine() && call.mine<IslandJournal>().attacks.last < 4) {
                const Fight fight = fightOut(call, startOf(BattleType::pveRes, own, defenceOf(call, id), 1));
                IslandLogRecord record = recordOf(call, fight, id, keeper.uid);
                record.res = lootOf(call, id);
                enterJournals(call, record, fight);
            }
    });
}
}
