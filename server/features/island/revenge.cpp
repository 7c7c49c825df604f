#include "core/days.h"
#include "lord/rules/lord.h"
#include "server/features/battle/formations.h"
#include "server/features/island/islands.h"
#include "server/features/island/journal.h"
#include "server/features/world/lords.h"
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

int& revengesToday(Call& call)
{
    Revenges& revenges = call.mine<Revenges>();
    if (const std::int64_t today = dayOf(double(call.now())); std::exchange(revenges.day, today) != today)
        revenges.taken = 0;
    return revenges.taken;
}

int revengesLeft(Call& call)
{
    return std::max(0, getStaticEffects(call).revenge_num - revengesToday(call));
}

void tellJournal(Call& call)
{
    const auto asked = call.read<AskIslandLog>();
    const IslandJournal& journal = call.mine<IslandJournal>();
    call.require(asked.type == IslandLog::attack || asked.type == IslandLog::defence);
    const auto& records = (asked.type == IslandLog::attack ? journal.attacks : journal.defences).records;
    constexpr int aPage = 10;
    const int count = int(records.size());
    IslandLogPage<IslandLogRecord> page{
        .nowtime = call.now(), .page = asked.page, .total_page = std::max(1, (count + aPage - 1) / aPage)};
    call.require(page.page >= 1 && page.page <= page.total_page);
    for (auto it = std::next(records.rbegin(), (page.page - 1) * aPage);
         it != records.rend() && std::ssize(page.island_log) < aPage; ++it)
        page.island_log.insert(*it);
    if (asked.type == IslandLog::defence)
        page.can_revenge_num = revengesLeft(call);
    call.answer(writeRecord(page));
}

// The latest of his raids that can still be avenged.
IslandLogRecord& raidOf(Call& call, const std::string& raider, const std::string& pk_key = {})
{
    auto& records = call.mine<IslandJournal>().defences.records;
    for (auto it = records.rbegin(); it != records.rend(); ++it)
        if (it->second.offensive.uid == raider && revengeEnds(it->second) > call.now() &&
            (pk_key.empty() || it->second.pk_key == pk_key))
            return it->second;
    call.refuse("battlefield_tips13");
}

// He is met at home, where he defends himself as against anybody.
BattleSide atHome(Call& call, const std::string& raider)
{
    BattleSide side = call.as(
        raider, [](Call& his) { return armyOf(his, FormationProxyType::DEFENCE, 1, SoldierRule::full); });
    const Lord& lord = call.of<Lord>(raider);
    side.name = lord.name;
    side.lord.update({{"name", lord.name},
                      {"lv", lord.lv.get()},
                      {"img", lord.img},
                      {"head", lord.head.get()},
                      {"sword", heroesOf(call, raider)}});
    return side;
}

// One who plays can't lose more than he has.
Items lootOfRevenge(Call& call, const IslandLogRecord& raid)
{
    Items loot = raid.res;
    loot.erase(IslandLogRecord::medals);
    if (!isInvented(raid.offensive.uid)) {
        const Items open = call.as(raid.offensive.uid, openStores);
        for (auto& [id, amount] : loot)
            amount = std::min(amount, open.contains(id) ? open.at(id) : 0);
    }
    std::erase_if(loot, [](const auto& it) { return it.second <= 0; });
    return loot;
}

BattleSide meetRaider(Call& call, const BattleOrder& order)
{
    raidOf(call, order.fid_w, order.pk_key);
    call.require(revengesLeft(call) > 0, "allianceBattle_tips42");
    return atHome(call, order.fid_w);
}

void settle(Call& call, const Fight& fight, BattleServerResult& result)
{
    const std::string& raider = fight.order.fid_w;
    ++revengesToday(call);
    std::int64_t medals = 0;
    IslandLogRecord record{.time = call.now(),
                           .build_id = castleInJournal,
                           .win = fight.statistics.winner,
                           .offensive = sideOf(call, call.uid()),
                           .defensive = sideOf(call, raider)};
    if (fight.won()) {
        IslandLogRecord& raid = raidOf(call, raider, fight.order.pk_key);
        raid.have_revenge = 1;
        result.item_list = lootOfRevenge(call, raid);
        medals = medalsOverLord;
        record.res = result.item_list;
        record.res[IslandLogRecord::medals] = medals;
    }
    enterJournals(call, record, fight, result.soldier_dead_array);
    if (!isInvented(raider))
        call.as(raider, [&, avenger = call.uid()](Call& his) {
            sufferAttack(his, avenger, "", fight, result.item_list);
        });
    const std::int64_t now = call.mine<IslandView>().medal + medals;
    settleRevenge(call, result, now);
    call.answer({{"medal", now}});
}

}

void spyOnRaider(Call& call, const std::string& raider)
{
    const IslandLogRecord& raid = raidOf(call, raider);
    const Lord& lord = call.of<Lord>(raider);
    SpyReport report{.sword = heroesOf(call, raider),
                     .hformation = orderOf(atHome(call, raider)),
                     .reward = lootOfRevenge(call, raid),
                     .medal = medalsOf(call, raider),
                     .lord = SpiedLord{{.img = lord.img, .head = lord.head}, lord.name, lord.uid, lord.lv}};
    Value told = writeRecord(report);
    told["type"] = SpyOn::revenge;
    call.answer(told);
}

void addIslandRevenge(Actions& actions)
{
    actions.keep<Revenges>();
    actions.on("ResourceIslandAction.IslandLog", tellJournal);
    addBattleKind(actions, BattleType::pvpIsland, {.opponent = meetRaider, .settle = settle});
}

}
