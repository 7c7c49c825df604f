#include "core/keep_newest.h"
#include "hero/rules/growth.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/island/islands.h"
#include "server/features/island/journal.h"
#include "server/features/mail.h"
#include "session/rules/session.h"

// Whoever was robbed can ask his guild to avenge him. Some of its members whom nobody plays do so, and ask, too.

namespace vq::server
{

namespace
{

constexpr auto helpJob = "island.help";
constexpr std::size_t mostCalls = 30;

struct GuildCall : RevengeCall {
    std::string enemy;
    Items lost;

    static void fields(auto& f)
    {
        RevengeCall::fields(f);
        f("enemy", &GuildCall::enemy);
        f("lost", &GuildCall::lost);
    }

    bool isOpen(std::int64_t now) const { return win == 0 && time + lasts > now; }
};

struct GuildCalls {
    static constexpr auto block = "guildRevenge";

    std::map<int, GuildCall> calls;
    int last = 0;

    static void fields(auto& f)
    {
        f("calls", &GuildCalls::calls);
        f("last", &GuildCalls::last);
    }
};

GuildCalls& callsOf(Call& call, const Guild& guild)
{
    return call.of<GuildCalls>(ownerOf(guild.gid));
}

// How a call for revenge stands, by the row of its notice.
constexpr int callsForRevenge = 22, hasFailed = 23, hasAvenged = 24;

void tellOfCall(Call& call, const Guild& guild, const GuildCall& entry, int id)
{
    raiseNotice(call, {.type = SYSTEM_MSG_TYPE::RES_HELP_REVENGE,
                       .id = id,
                       .fields = {{"fid", entry.enemy},
                                  {"uid_w", entry.uid_w},
                                  {"name", entry.name},
                                  {"pk_key", entry.pk_key},
                                  {"fname", entry.fname},
                                  {"fsword", entry.fsword},
                                  {"h_name", call.mine<Lord>().name.get()},
                                  {"win", id == hasAvenged ? 1 : 0}},
                       .gid = guild.gid});
}

void enterCall(Call& call, const Guild& guild, const std::string& pk_key, const std::string& enemy, const Items& lost)
{
    GuildCalls& all = callsOf(call, guild);
    const Lord &own = call.mine<Lord>(), &foe = call.of<Lord>(enemy);
    GuildCall entry{{{.img = own.img, .head = own.head}, call.now(), pk_key, own.name, call.uid(), foe.name, foe.sword},
                    enemy,
                    lost};
    entry.lost.erase(IslandLogRecord::medals);
    tellOfCall(call, guild, entry, callsForRevenge);
    all.calls[++all.last] = std::move(entry);
    keepNewest(all.calls, mostCalls);
}

// Nobody goes for somebody who has left.
GuildCall* findCall(Call& call, const Guild& guild, const std::string& caller, const std::string& pk_key)
{
    if (!guild.members.contains(caller))
        return nullptr;
    for (auto& [number, entry] : callsOf(call, guild).calls)
        if (entry.uid_w == caller && entry.pk_key == pk_key && entry.isOpen(call.now()))
            return &entry;
    return nullptr;
}

Items shareOf(const Items& lost, double rate)
{
    Items share;
    for (const auto& [id, amount] : lost)
        if (const auto part = std::int64_t(double(amount) * rate); part > 0)
            share[id] = part;
    return share;
}

// The caller has won for somebody of his guild, who gets most of what he had lost.
void avenge(Call& call, GuildCall& entry, const std::string& replay)
{
    entry.win = 1;
    if (const Guild* guild = guildOf(call, call.uid()))
        tellOfCall(call, *guild, entry, hasAvenged);
    if (isInvented(entry.uid_w))
        return;
    call.as(entry.uid_w, [&](Call& his) {
        for (auto& [number, raid] : his.mine<IslandJournal>().defences.records)
            if (raid.pk_key == entry.pk_key)
                raid.have_revenge = 1;
    });
    const std::string& helper = call.mine<Lord>().name;
    sendLetter(call, entry.uid_w,
               {.subject = "island_avenged_subject",
                .content = "island_avenged_content",
                .words = {asName(helper), asName(entry.fname)},
                .things = shareOf(entry.lost, helpRules(call.tables()).request_reward_rate)});
    call.push(entry.uid_w, push::revengeTaken, {entry.uid_w, entry.name, call.uid(), helper, replay});
}

std::string storeRevenge(Call& call, const GuildCall& entry, const Fight& fight, const BattleServerResult& result)
{
    IslandLogRecord record = recordOf(call, fight, castleInJournal, entry.enemy);
    record.group_revenge = 1;
    record.name = entry.name;
    record.res = result.item_list;
    return enterJournals(call, record, fight, result.soldier_dead_array);
}

// ---- Those whom nobody plays

// One of them has been robbed, too, by somebody of about his own strength.
void complain(Call& call, Dice& dice)
{
    const Guild* guild = guildOf(call, call.uid());
    if (!guild || isInvented(presidentOf(*guild)))
        return;
    const std::vector<Match> lords = enemiesAbout(call, heroesOf(call, call.uid()), 6);
    if (lords.empty())
        return;
    const std::int64_t level = call.mine<Lord>().lv;
    enterCall(call, *guild, fmt::format("{} {}", call.uid(), call.now()), lords[dice.roll(lords.size())].uid,
              {{"R", level * 400}, {"W", level * 400}});
}

const Pastime complaints{.name = "islandRevenge", .timesADay = 0.2, .turn = complain};

struct HelpFor {
    std::string caller, pk_key;

    static void fields(auto& f)
    {
        f("caller", &HelpFor::caller, needed);
        f("pk_key", &HelpFor::pk_key, needed);
    }
};

void helpOut(Call& call, const AutoFight& fightOut)
{
    const auto whom = call.read<HelpFor>();
    const Guild* guild = guildOf(call, call.uid());
    GuildCall* entry = guild ? findCall(call, *guild, whom.caller, whom.pk_key) : nullptr;
    if (!entry)
        return;
    const BattleSide own = armyOf(call, FormationProxyType::PRESET);
    const Fight fight =
        fightOut(call, startOf(BattleType::pveRes, own, atHome(call, entry->enemy), 1 + Call::roll(1'000'000)));
    if (fight.won())
        avenge(call, *entry, storeBattle(call, fight));
}

bool canBeAvenged(Call& call, const Guild& guild, const std::string& robber)
{
    return std::ranges::any_of(
        guild.members, [&](const auto& member) { return member.first != call.uid() && member.first != robber; });
}

// The strongest of them sets out. The robber may be one of them himself.
void rouse(Call& call, const Guild& guild, const std::string& pk_key, const std::string& robber)
{
    std::string strongest;
    for (const auto& [uid, post] : guild.members)
        if (isInvented(uid) && uid != robber && (strongest.empty() || heroesOf(call, uid) > heroesOf(call, strongest)))
            strongest = uid;
    if (!strongest.empty())
        answerSoon(call, strongest, helpJob, {{"caller", call.uid()}, {"pk_key", pk_key}});
}

// ---- Requests

void askGuild(Call& call, const OfBattle& battle)
{
    const std::string& key = battle.pk_key;
    Guild& guild = ownGuild(call);
    islandsOf(call);
    call.require(call.mine<ActorInfo>().island_group_help < helpRules(call.tables()).request_revenge_num,
                 "msg_code_313");
    IslandLogRecord& raid = raidOf(call, {}, key);
    call.require(raid.ask_help == 0, "msg_code_326");
    call.require(canBeAvenged(call, guild, raid.offensive.uid), "island_no_avenger");
    raid.ask_help = 1;
    countRevengeCall(call);
    enterCall(call, guild, key, raid.offensive.uid, raid.res);
    rouse(call, guild, key, raid.offensive.uid);
}

BattleSide meetEnemy(Call& call, const BattleOrder& order)
{
    islandsOf(call);
    const GuildCall* entry = findCall(call, ownGuild(call), order.fid_w, order.pk_key);
    call.require(entry && order.fid_w != call.uid() && entry->enemy != call.uid(), "island_call_over");
    call.require(call.mine<ActorInfo>().island_group_revenge < helpRules(call.tables()).help_revenge_num,
                 "revenge_tips3");
    return atHome(call, entry->enemy);
}

void settleForMate(Call& call, const Fight& fight, BattleServerResult& result)
{
    const Guild* guild = guildOf(call, call.uid());
    GuildCall* entry = guild ? findCall(call, *guild, fight.order.fid_w, fight.order.pk_key) : nullptr;
    if (entry && fight.won())
        result.item_list = shareOf(entry->lost, helpRules(call.tables()).help_reward_rate);
    settleHelp(call, result);
    tellSurvivors(fight, result);
    if (!entry)
        return;
    const std::string replay = storeRevenge(call, *entry, fight, result);
    if (fight.won()) {
        avenge(call, *entry, replay);
    } else {
        tellOfCall(call, *guild, *entry, hasFailed);
    }
}

}

IslandLogPage<RevengeCall> callsFor(Call& call, const AskIslandLog& asked)
{
    const Guild& guild = ownGuild(call);
    catchUp(call, complaints);
    return pageOf<RevengeCall>(call, asked, callsOf(call, guild).calls);
}

void takeBackRaids(Call& call)
{
    const Guild* guild = guildOf(call, call.uid());
    for (auto& [number, raid] : call.mine<IslandJournal>().defences.records)
        raid.ask_help = guild && findCall(call, *guild, call.uid(), raid.pk_key) ? 1 : 0;
}

void addGuildRevenge(Actions& actions)
{
    actions.on(action::callForRevenge, askGuild);
    actions.common<ChatRounds>()->push_back([](Call& call) { catchUp(call, complaints); });
    actions.job(helpJob, [fightOut = autoFightOf(actions)](Call& call) { helpOut(call, fightOut); });
    addBattleKind(actions, BattleType::pvpHelpRevenge, {.opponent = meetEnemy, .settle = settleForMate});

    // Leads a guild whose members ask for revenge, and has been raided himself.
    actions.prepared("islandAlly", [](Call& call) {
        call.begin("islandVeteran");
        Guild& guild = foundGuild(call, call.uid(), "Gulls of the Bay");
        Dice dice(7);
        for (const Match& match : lordsAbout(call, heroesStrength(call) / 2, 6)) {
            if (guildOf(call, match.uid))
                continue;
            enlist(call, guild, match.uid);
            call.as(match.uid, [&dice](Call& his) { complain(his, dice); });
        }
    });
}

}
