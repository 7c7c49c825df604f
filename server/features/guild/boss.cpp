/*
 * Runs the guild's boss from summons to pay. Summoning fills the guild's Boss record and sets
 * timed jobs that carry its gid and the second it came, so a job can tell its own boss from a
 * later one. Fights by players and strikes by lords whom nobody plays both end in hurt, which
 * alone lowers its health, credits the caller and pays out when it falls. If it outlives its stay,
 * the last job pays the places instead. What belongs to one member, his rest and his inspirations,
 * is kept apart in Fighter.
 */
#include "guild/rules/actions.h"

#include "campaign/rules/enemies.h"
#include "server/engine/day.h"
#include "server/features/battle/battles.h"
#include "server/features/battle/formations.h"
#include "server/features/challenges.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/gifts.h"
#include "server/features/guild/studies.h"
#include "server/features/guild/together.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/mail.h"

// The boss keeps its wounds from fight to fight. When it falls or goes, those who hurt it most are paid by letter.

namespace vq::server
{

namespace
{

constexpr std::int64_t lastMinutes = 600; // of its stay, in seconds

struct Boss {
    static constexpr auto block = "guild_boss";

    std::string id;
    std::int64_t hp = 0, hpMax = 0;
    int level = 1, top = 1;
    // The time it came also tells one boss from the next, for Fighter::foe and for the timed jobs.
    std::int64_t since = 0, until = 0;
    std::map<std::string, std::int64_t> harm; // by uid
    std::int64_t day = 0;
    GuildBoss::Summons summons; // on that day

    bool isUp(std::int64_t now) const { return hp > 0 && until > now; }

    static void fields(auto& f)
    {
        f("id", &Boss::id);
        f("hp", &Boss::hp);
        f("hpMax", &Boss::hpMax);
        f("level", &Boss::level);
        f("top", &Boss::top);
        f("since", &Boss::since);
        f("until", &Boss::until);
        f("harm", &Boss::harm);
        f("day", &Boss::day);
        f("summons", &Boss::summons);
    }
};

// A member.
struct Fighter {
    static constexpr auto block = "guild_fighter";

    std::int64_t revivesAt = 0;
    std::int64_t foe = 0; // the boss that he is inspired against, by when it came
    int inspired = 0;

    static void fields(auto& f)
    {
        f("revivesAt", &Fighter::revivesAt);
        f("foe", &Fighter::foe);
        f("inspired", &Fighter::inspired);
    }
};

// What the timed jobs carry. They look the boss up again when they run, since by then it may have
// fallen or another may have come.
struct ThatBoss {
    std::int64_t gid = 0, since = 0;

    static void fields(auto& f)
    {
        f("gid", &ThatBoss::gid, needed);
        f("since", &ThatBoss::since, needed);
    }
};

// Reach the record through here, not directly: on a new day it clears both the used and the bought
// summons, so bought ones that were not used lapse. Wounds and level stay.
Boss& bossOf(Call& call, const Guild& guild)
{
    Boss& boss = call.of<Boss>(ownerOf(guild.gid));
    if (isNewDay(call, boss.day))
        boss.summons = {};
    return boss;
}

// Inspirations hold against one boss only. If the stored arrival time differs from this boss's,
// they go back to 0. The time of revival is left alone here; summon clears that.
Fighter& fighterAgainst(Call& call, const Boss& boss)
{
    Fighter& fighter = call.mine<Fighter>();
    if (std::exchange(fighter.foe, boss.since) != boss.since)
        fighter.inspired = 0;
    return fighter;
}

// One creature after the other, and each time round it is a harder one.
Value bossTeams(Call& call, int level)
{
    // Level 14 is the first creature again, GB1, at level 16 + 56 = 72 and with a might of 1.7.
    // From boss level 24 on the creature's level stays at 110, and only its might still grows.
    constexpr int creatures = 13, highest = 110;
    return enemyTeams(call.tables(), {.formation = {{bossSlot, fmt::format("GB{}", (level - 1) % creatures + 1)}},
                                      .lv = std::min(highest, 16 + 4 * level),
                                      .s_num = 12,
                                      .might = 1 + 0.05 * level});
}

// What all members share.
GuildBossNews newsOf(Call& call, const Boss& boss)
{
    return {.boss_id = boss.id,
            .boss_hp = boss.hp,
            .boss_hp_max = boss.hpMax,
            .now_level = boss.level,
            .max_level = boss.top,
            .boss_time = secondsTo(call, boss.until)};
}

void tellOfBoss(Call& call, const Guild& guild, const Boss& boss, SYSTEM_MSG_TYPE type)
{
    raiseNotice(call, {.type = type, .fields = {{"now_level", boss.level}}, .gid = guild.gid});
}

// The shared news together with the caller's own rest and inspirations, so it must not be pushed
// to the whole guild.
GuildBoss toldOf(Call& call, const Boss& boss)
{
    const Fighter& fighter = fighterAgainst(call, boss);
    return {.boss_id = boss.id,
            .boss_hp = boss.hp,
            .boss_hp_max = boss.hpMax,
            .now_level = boss.level,
            .max_level = boss.top,
            .boss_time = secondsTo(call, boss.until),
            .revive_time = secondsTo(call, fighter.revivesAt),
            .inspire_num = fighter.inspired,
            .summon_time = boss.summons,
            .boss_form = {{bossSlot, boss.id}}};
}

// ---- Coming

// Nobody has fought it yet, so all members are rested, and whatever was bought against the last one is over.
GuildBossNews summon(Call& call, Guild& guild, Boss& boss, int level)
{
    const GuildBossRules& rules = bossRules(call.tables());
    Studies& studies = studiesOf(call, guild);
    call.require(!boss.isUp(call.now()), "guild_boss_there");
    call.require(level >= 1 && level <= boss.top);
    // Bought summons widen the day's allowance: with 1 free and 2 bought, the third passes as 2 <
    // 3, and a fourth is refused.
    call.require(boss.summons.summon < rules.free_time + boss.summons.purchase, "msg_code_236");
    call.require(studies.points >= rules.need_score, "msg_code_235");
    // Points and the day's count change only after all four demands have been met.
    studies.points -= rules.need_score;
    ++boss.summons.summon;

    const Value teams = bossTeams(call, level);
    boss.id = teams[0]["heroid"], boss.level = level;
    // Full health comes from the same team that bossCamp builds for a fight, so the record and the
    // battle agree on it.
    boss.hp = boss.hpMax = std::int64_t(teams[0]["property"]["hp"].get<double>());
    boss.since = call.now(), boss.until = call.now() + rules.activity_time;
    boss.harm.clear();
    // Only played members are reset, because strikes from afar never look at revivesAt.
    for (const auto& [uid, post] : guild.members)
        if (!isInvented(uid))
            call.of<Fighter>(uid).revivesAt = 0;
    // Must be made after since is set, as stillUp compares the two.
    const Value that = writeRecord(ThatBoss{guild.gid, boss.since});
    // With a stay of 3600 seconds, the finish would come after 3000 and the leaving after 3600.
    call.later(rules.activity_time - lastMinutes, "guild.boss.finish", that);
    call.later(rules.activity_time, "guild.boss.leaves", that);
    for (const std::string& uid : inventedMembers(guild))
        answerSoon(call, uid, "guild.boss.strike", that);
    GuildBossNews news = newsOf(call, boss);
    // The same news goes to everyone, and zero is right for all: rests have just been cleared, and
    // the new arrival time voids old inspirations.
    news.revive_time = news.inspire_num = 0;
    news.summon_time = boss.summons;
    pushToGuild(call, guild, push::guildBoss, news);
    tellOfBoss(call, guild, boss, SYSTEM_MSG_TYPE::GUILD_SUMMON_BOSS);
    return news;
}

// Where nobody plays the president, he keeps the day's boss for a time when a player is there to fight it.
void awaitPlayer(Call& call)
{
    constexpr std::size_t soonest = 20, latest = 120; // seconds after the player has come
    constexpr std::size_t willing = 2;                // of three times
    Guild* guild = guildOf(call, call.uid());
    // The job is set in the president's name, because summonForPlayers finds the guild and the
    // right to summon by its caller.
    if (guild && isInvented(presidentOf(*guild)) && Call::roll(3) < willing)
        call.as(presidentOf(*guild),
                [&](Call& his) { his.later(std::int64_t(soonest + Call::roll(latest - soonest)), "guild.boss.call"); });
}

// After a victory a harder one, and an easier one after a boss that got away.
void summonForPlayers(Call& call)
{
    Guild* guild = guildOf(call, call.uid());
    // Asked again here, since the guild, its players or his post may have changed while the job
    // waited.
    if (!guild || !isPlayed(*guild) || !hasRight(guild->members.at(call.uid()), GuildRight::summonBoss))
        return;
    Boss& boss = bossOf(call, *guild);
    // After a fall at level 5, hurt has raised top to 6 if there is such a boss, so 6 comes next.
    // One that got away at level 1 gives 0, held at 1. A guild without any boss so far has health
    // 0 and top 1, and starts at 1 too.
    summon(call, *guild, boss, std::clamp(boss.level + (boss.hp == 0 ? 1 : -1), 1, boss.top));
}

// ---- Falling, or going

void payPlaces(Call& call, const Boss& boss)
{
    std::vector<std::pair<std::int64_t, std::string>> order;
    // Harm is negated so that the plain ascending sort puts the greatest first; equal harm is
    // ordered by uid.
    for (const auto& [uid, harm] : boss.harm)
        order.emplace_back(-harm, uid);
    std::ranges::sort(order);
    // Places count from 1. Those beyond the last bracket that still get a letter are paid as that
    // bracket.
    for (std::size_t place = 1; place <= std::min<std::size_t>(order.size(), lastRewardedPlace); ++place)
        sendLetter(call, order[place - 1].second,
                   {.type = MSG_TYPE::GROUP,
                    .subject = "guild_boss_places",
                    .content = "guild_boss_place",
                    .words = {std::to_string(place), "creeps_name_" + boss.id},
                    .things = rankReward(bossReward(call.tables(), boss.level),
                                         int(std::min<std::size_t>(place, rankBrackets)))});
}

// By the caller.
void hurt(Call& call, const Guild& guild, Boss& boss, std::int64_t harm)
{
    // Nobody is credited with more than was left: a blow of 500 against 300 counts as 300. So
    // health ends at exactly 0, and the credited harm adds up to what the boss has lost.
    harm = std::clamp<std::int64_t>(harm, 0, boss.hp);
    boss.harm[call.uid()] += harm;
    boss.hp -= harm;
    if (boss.hp == 0) {
        const GuildBossReward& reward = bossReward(call.tables(), boss.level);
        // Ends the stay at once, so that isUp fails and the remaining time told is none.
        boss.until = call.now();
        // Beating level 7 opens 8, while beating 3 when 7 is open changes nothing. The highest
        // boss in the tables is the limit.
        boss.top = std::min(std::max(boss.top, boss.level + 1), highestBoss(call.tables()));
        // Comes after the harm has been added, so the last blow counts for the places as well.
        payPlaces(call, boss);
        sendLetter(call, call.uid(),
                   {.type = MSG_TYPE::GROUP,
                    .subject = "guild_boss_last_blow",
                    .content = "guild_boss_last_blow_text",
                    .words = {"creeps_name_" + boss.id},
                    .things = reward.final_kill_reward});
        giveToGuild(call, guild, "UBB", reward.reward);
        tellOfBoss(call, guild, boss, SYSTEM_MSG_TYPE::GUILD_BOSS_SKILLED);
        tellOfBoss(call, guild, boss, SYSTEM_MSG_TYPE::GUILD_BOSS_REWARD);
    }
}

// Null when the guild is gone or another one, when a later boss has come, or when this one has
// fallen. The end of its stay is not looked at, because the leaving job runs just then and still
// needs the boss; who minds the time asks isUp too.
Boss* stillUp(Call& call, const Guild* guild, const ThatBoss& that)
{
    Boss* boss = guild && guild->gid == that.gid ? &bossOf(call, *guild) : nullptr;
    return boss && boss->since == that.since && boss->hp > 0 ? boss : nullptr;
}

// What players have done, or the lords whom nobody plays, as a part of its whole health.
double shareOf(const Boss& boss, bool invented)
{
    std::int64_t done = 0;
    for (const auto& [uid, harm] : boss.harm)
        done += isInvented(uid) == invented ? harm : 0;
    return double(done) / double(boss.hpMax);
}

// A lord whom nobody plays strikes the boss. Together such lords take only a part of its health, and leave most to the
// players.
void strikeFromAfar(Call& call)
{
    const auto that = call.read<ThatBoss>();
    const Guild* guild = guildOf(call, call.uid());
    Boss* boss = stillUp(call, guild, that);
    if (!boss || !boss->isUp(call.now()))
        return;
    constexpr std::size_t least = 20, spread = 20; // thousandths of its health
    constexpr std::size_t again = 6;               // of ten come back
    constexpr double most = 0.35;                  // of it, by all of them
    // Checked before the blow, so the last one can pass the limit a little: from 34% a blow of
    // 3.9% leads to 37.9%.
    if (shareOf(*boss, true) >= most)
        return;
    // Between 20 and 39 thousandths: of 100000 health, 2000 to 3900.
    hurt(call, *guild, *boss, boss->hpMax * std::int64_t(least + Call::roll(spread)) / 1000);
    pushToGuild(call, *guild, push::guildBoss, newsOf(call, *boss));
    // The same parameters go along, so a strike that comes too late for this boss does nothing to
    // the next.
    if (boss->hp > 0 && Call::roll(10) < again)
        answerSoon(call, call.uid(), "guild.boss.strike", call.params());
}

// Before it can get away they finish together what players have begun in earnest.
void finishFromAfar(Call& call)
{
    constexpr double inEarnest = 0.15;
    const auto that = call.read<ThatBoss>();
    const Guild* guild = findGuild(call, that.gid);
    Boss* boss = stillUp(call, guild, that);
    if (!boss || shareOf(*boss, false) < inEarnest)
        return;
    const std::vector<std::string> friends = inventedMembers(*guild);
    // Each takes an even part of what is left, rounded up. With 10 health and three friends the
    // blows are 4, 3 and 3. Rounding up makes sure that the last one, with left at 1, takes all
    // the rest. Without friends nothing happens.
    for (auto left = std::int64_t(friends.size()); left > 0 && boss->hp > 0; --left)
        call.as(friends[std::size_t(left - 1)],
                [&](Call& his) { hurt(his, *guild, *boss, (boss->hp + left - 1) / left); });
    pushToGuild(call, *guild, push::guildBoss, newsOf(call, *boss));
}

// ---- Fighting it

BattleSide bossCamp(Call& call, const BattleOrder&)
{
    const Boss& boss = bossOf(call, ownGuild(call));
    call.require(boss.isUp(call.now()), "msg_code_237");
    call.require(fighterAgainst(call, boss).revivesAt <= call.now(), "guild_boss_revive");
    BattleSide side{.teams = bossTeams(call, boss.level)};
    Value& property = side.teams[0]["property"];
    // The team is built fresh with full health, so the wounds from earlier fights have to be put
    // in here.
    property["hp"] = boss.hp, property["hp_max"] = boss.hpMax;
    return side;
}

// The army sent with the order goes before a saved one, and preset 1 is used when neither is
// named. Inspirations then add up: three of them strengthen by three times the rate.
BattleSide inspiredArmy(Call& call, const BattleOrder& order)
{
    BattleSide side = order.form_json ? armyOf(call, *order.form_json)
                                      : armyOf(call, FormationProxyType::PRESET, order.form.value_or(1));
    const Fighter& fighter = fighterAgainst(call, bossOf(call, ownGuild(call)));
    strengthen(side, fighter.inspired * bossRules(call.tables()).inspire_rate);
    return side;
}

void payFight(Call& call, const Fight& fight, BattleServerResult& result)
{
    constexpr std::int64_t rest = 600;
    const Guild& guild = ownGuild(call);
    Boss& boss = bossOf(call, guild);
    const auto& team = fight.statistics.camps[1][bossSlot];
    // A dead boss counts as 0 whatever health is reported. If none is reported, the present health
    // stands in, which makes the harm 0.
    const double left = team.heroDead ? 0 : team.residualHp.value_or(double(boss.hp));
    // What is left is rounded up, so a boss that survives by a fraction is not felled: from 250
    // down to 99.2 counts as 150. Health above the recorded one gives 0, not a negative harm.
    const std::int64_t harm = std::clamp<std::int64_t>(boss.hp - std::int64_t(std::ceil(left)), 0, boss.hp);
    result.item_list = damageReward(call.tables(), double(harm) / double(boss.hpMax));
    call.grant(result.item_list);
    for (const std::string& id : fight.heroes())
        result.hero_list[id] = heroResult(call, id);
    call.note("union_boss", fight.won() ? "win" : "lose");
    // The rest is due after a victory as after a defeat, counted from the settling of the fight.
    fighterAgainst(call, boss).revivesAt = call.now() + rest;
    // Stands after the reward for harm and before the push, so that members are told the new
    // health.
    hurt(call, guild, boss, harm);
    pushToGuild(call, guild, push::guildBoss, newsOf(call, boss));
}

// ---- What is asked of it

GuildBossView showBoss(Call& call)
{
    Guild& guild = ownGuild(call);
    return {studiesOf(call, guild).points, toldOf(call, bossOf(call, guild))};
}

// Sorted as in payPlaces, so the ranking shown agrees with the places paid. Rows are keyed from 0
// but my_rank counts from 1: the strongest is row 0 with rank 1. Who has done no harm keeps the
// default rank.
HarmRank showHarm(Call& call)
{
    HarmRank told;
    std::vector<std::pair<std::int64_t, std::string>> order;
    for (const auto& [uid, harm] : bossOf(call, ownGuild(call)).harm)
        order.emplace_back(-harm, uid);
    std::ranges::sort(order);
    for (std::size_t place = 0; place < order.size(); ++place) {
        const auto& [harm, uid] = order[place];
        told.rows[int(place)] = {call.of<Lord>(uid).name, -harm};
        if (uid == call.uid())
            told.my_rank = int(place) + 1;
    }
    return told;
}

Inspired inspire(Call& call)
{
    const Boss& boss = bossOf(call, ownGuild(call));
    call.require(boss.isUp(call.now()), "msg_code_237");
    // Fetched through fighterAgainst, so inspirations bought against an earlier boss don't count
    // towards the limit.
    Fighter& fighter = fighterAgainst(call, boss);
    call.require(fighter.inspired < mostInspirations, "msg_code_255");
    payInspiration(call);
    return {++fighter.inspired};
}

void revive(Call& call)
{
    Fighter& fighter = fighterAgainst(call, bossOf(call, ownGuild(call)));
    // The seconds still to wait are handed to the payment, and who is already rested is refused
    // before it.
    const std::int64_t wait = fighter.revivesAt - call.now();
    call.require(wait > 0);
    payRevival(call, wait);
    fighter.revivesAt = 0;
}

SummonsBought buySummons(Call& call)
{
    // Asks for the same right as summoning, so members without it can't spend on it.
    Boss& boss = bossOf(call, ownGuild(call, GuildRight::summonBoss));
    call.require(boss.summons.purchase < bossRules(call.tables()).purchase_num, "msg_code_236");
    paySummons(call);
    ++boss.summons.purchase;
    return {boss.summons};
}

}

std::int64_t bossStays(Call& call, const Guild& guild)
{
    const Boss& boss = bossOf(call, guild);
    return secondsTo(call, boss.until);
}

void addGuildBoss(Actions& actions)
{
    // The three hooks share no state of their own; each looks up the boss and the fighter again.
    addBattleKind(actions, BattleType::pveBoss, {.opponent = bossCamp, .settle = payFight, .army = inspiredArmy});
    actions.on(action::viewGuildBoss, showBoss);
    actions.on(action::rankBossHarm, showHarm);
    actions.on(action::inspireAgainstBoss, inspire);
    actions.on(action::reviveAgainstBoss, revive);
    actions.on(action::buySummons, buySummons);
    actions.on(action::summonGuildBoss, [](Call& call, const SummonBoss& order) {
        Guild& guild = ownGuild(call, GuildRight::summonBoss);
        Boss& boss = bossOf(call, guild);
        call.note("union_boss_level", std::to_string(order.level));
        return summon(call, guild, boss, order.level);
    });
    actions.onEnter(awaitPlayer);
    actions.job("guild.boss.call", summonForPlayers);
    actions.job("guild.boss.strike", strikeFromAfar);
    actions.job("guild.boss.finish", finishFromAfar);
    (*actions.common<ChallengeHours>())["UNIONBARRIER"] = [](Call& call, ActivityEntry& entry) {
        if (const Guild* guild = guildOf(call, call.uid())) {
            entry.last_time = bossStays(call, *guild);
            entry.revive_time = secondsTo(call, call.mine<Fighter>().revivesAt);
        }
    };
    actions.job("guild.boss.leaves", [](Call& call) {
        const auto that = call.read<ThatBoss>();
        // A boss that fell has had its places paid in hurt, and stillUp gives null for it, so no
        // second letters go out from here.
        if (const Boss* boss = stillUp(call, findGuild(call, that.gid), that))
            payPlaces(call, *boss);
    });
}

}
