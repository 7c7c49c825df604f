/*
 * Takes wars through a cycle of pause, vote, fight and prizes, and draws the guilds that meet.
 * Each guild keeps the number of its war, and each war is a record under that number. Nothing runs
 * while nobody asks: ownWar, the planned job and the chat rounds call follow, which catches up
 * with the time passed, musters the warriors, lets the field fight and concludes. Concluding pays,
 * clears the war and gathers its next sides in the same record. The actions at the end read or
 * change a war only after that.
 */
#include "core/days.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/challenges.h"
#include "server/features/chat/notices.h"
#include "server/features/guild/together.h"
#include "server/features/guild_war/field.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/lord/lord.h"
#include "server/features/mail.h"
#include "server/features/shops.h"

// When wars take place and between whom, who fights in them, and what they pay.

namespace vq::server
{

namespace
{

constexpr std::int64_t untilFirst = 300; // seconds from the question for it to a guild's first war
// In the usual course a war's end is followed by the pause, then by the voting, and then by at
// least the notice before the chosen hour.
constexpr std::int64_t pause = 2 * hour, voting = 2 * hour, notice = 600;
constexpr std::int64_t exile = 60; // of who has left a war, until he may come back
constexpr int options = 3;

// The war that a guild is in.
struct GuildInWar {
    static constexpr auto block = "guild_in_war";
    // Zero stands for no war, so numbers begin at 1.
    std::int64_t war = 0;
    static void fields(auto& f) { f("war", &GuildInWar::war); }
};

struct WarBook {
    static constexpr auto block = "guild_wars";
    // The highest number given out. Wars keep their numbers and are used again, so arrange can go
    // through all of them from 1 up to this.
    std::int64_t last = 0;
    static void fields(auto& f) { f("last", &WarBook::last); }
};

// When the last war ended for which a lord had his part of a guild's prize.
struct PrizeInWar {
    static constexpr auto block = "prize_in_war";
    std::int64_t last = 0;
    static void fields(auto& f) { f("last", &PrizeInWar::last); }
};

// What the planned job carries, so that it finds its war again.
struct ThatWar {
    std::int64_t war = 0;
    static void fields(auto& f) { f("war", &ThatWar::war, needed); }
};

War& warOf(Call& call, std::int64_t id)
{
    return call.of<War>(fmt::format("war {}", id));
}

std::int64_t& placeInWar(Call& call, std::int64_t gid)
{
    // Handed out as a reference, because callers assign through it to put a guild into a war or
    // take it out.
    return call.of<GuildInWar>(ownerOf(gid)).war;
}

// ---- Between whom

// How little two guilds are a match: in what all their lords can do together, and in what one of them can.
double mismatch(Call& call, Guild& one, Guild& other)
{
    // The logarithm makes double and half equally far apart, about 0.69 each. Raising both to at
    // least 1 keeps a guild without any power from giving infinity.
    const auto ratio = [](double a, double b) { return std::abs(std::log(std::max(1.0, a) / std::max(1.0, b))); };
    const auto all = [&](Guild& guild) { return double(powerOf(call, guild)); };
    // The total weighs twice, the average lord once. At 2000 against 1000 with ten lords each this
    // gives about 2.08; with twenty lords against ten the averages agree and 1.39 remains.
    return 2 * ratio(all(one), all(other)) +
           ratio(all(one) / double(one.members.size()), all(other) / double(other.members.size()));
}

// Nobody leads a war on once his guild has been dissolved, and the others would wait there for ever.
void endDeserted(Call& call)
{
    for (const Guild* waiting : allGuilds(call)) {
        // A guild without a war looks at number 0 here, whose sides are empty, so nothing comes of
        // it.
        War& war = warOf(call, placeInWar(call, waiting->gid));
        const bool hasToPay = war.ticks > 0; // it ends in this very second, and its job comes next
        const bool isWanted = war.isOn(call.now()) || hasToPay || std::ranges::any_of(war.sides, [&](const auto& side) {
                                  const Guild* guild = findGuild(call, side.second.gid);
                                  return guild && isPlayed(*guild);
                              });
        if (isWanted)
            continue;
        // The guilds are released before the sides are cleared, since the sides are the only list
        // of them. Later turns of the outer loop then find them free.
        for (const auto& [group, side] : war.sides)
            placeInWar(call, side.gid) = 0;
        war.sides.clear();
    }
}

// Guilds that somebody plays stay together. The others change from war to war: those come who are the best match for
// the first.
void gather(Call& call, War& war, Guild& first)
{
    // Deserted wars go first, so that their guilds are among the free ones below.
    endDeserted(call);
    std::vector<Guild*> sides{&first};
    for (const auto& [group, side] : war.sides) {
        Guild* guild = findGuild(call, side.gid);
        if (guild && guild != &first && isPlayed(*guild))
            sides.push_back(guild);
        else
            placeInWar(call, side.gid) = 0;
    }
    // Only guilds without a war can be drawn in. The first is left out by name, as its own number
    // may be zero at this point too.
    std::vector<Guild*> free;
    for (Guild* guild : allGuilds(call))
        if (placeInWar(call, guild->gid) == 0 && guild != &first)
            free.push_back(guild);
    // False sorts before true, so played guilds come first and the smaller mismatch decides among
    // equals. The values are worked out once per guild, not at each comparison of the sort.
    std::map<Guild*, std::pair<bool, double>> order;
    for (Guild* guild : free)
        order[guild] = {!isPlayed(*guild), mismatch(call, first, *guild)};
    std::ranges::stable_sort(free, {}, [&](Guild* guild) { return order.at(guild); });
    for (Guild* guild : free)
        if (std::ssize(sides) < warGroups)
            sides.push_back(guild);

    war.sides.clear();
    // Drawing at random decides who gets which group. Groups count from 1 because groupOf answers
    // 0 for a guild that isn't in the war. Each side is written anew, so no vote is carried over
    // from the war before.
    for (int group = 1; !sides.empty(); ++group) {
        const auto drawn = sides.begin() + std::ptrdiff_t(Call::roll(sides.size()));
        war.sides[group] = {.gid = (*drawn)->gid, .name = (*drawn)->name, .flag = (*drawn)->flag};
        placeInWar(call, (*drawn)->gid) = war.id;
        sides.erase(drawn);
    }
}

// A guild's first war begins as soon as its lords have had time to gather. It is that of another played guild if one is
// about to begin, so friends can meet.
War& arrange(Call& call, Guild& guild)
{
    std::int64_t& last = call.shared<WarBook>().last;
    for (std::int64_t id = 1; id <= last; ++id) {
        War& war = warOf(call, id);
        const auto unplayed = std::ranges::find_if(war.sides, [&](const auto& side) {
            const Guild* other = findGuild(call, side.second.gid);
            return !other || !isPlayed(*other);
        });
        // At second 1000 this finds wars that start from 1001 to 1300 and still have a side nobody
        // plays. One that has begun is never joined this way.
        if (war.start > call.now() && war.start <= call.now() + untilFirst && unplayed != war.sides.end()) {
            // The guild that makes room is free for another war, and the newcomer takes over its
            // group.
            placeInWar(call, unplayed->second.gid) = 0;
            unplayed->second = {.gid = guild.gid, .name = guild.name, .flag = guild.flag};
            placeInWar(call, guild.gid) = id;
            return war;
        }
    }
    War& war = warOf(call, ++last);
    // A vote that begins and ends now is no vote: the war goes straight to waiting for its start.
    // As the start is already set, follow doesn't replace it with a voted hour.
    war = {.id = last, .voteFrom = call.now(), .voteUntil = call.now(), .start = call.now() + untilFirst};
    gather(call, war, guild);
    return war;
}

// ---- When

std::int64_t fullHourAfter(std::int64_t moment)
{
    // Rounds up to a full hour counted from the start of that day: 01:00:01 becomes 02:00, while
    // 01:00:00 stays as it is.
    const std::int64_t midnight = dayStart(double(moment));
    return midnight + (moment - midnight + hour - 1) / hour * hour;
}

std::int64_t hourOf(const War& war, int option)
{
    // A vote ending at 18:00 offers 19:00, 20:00 and 21:00, because the ten minutes of notice
    // already reach into the next hour. One ending at 17:50 offers 18:00 first.
    return fullHourAfter(war.voteUntil + notice) + (option - 1) * hour;
}

// Each guild has a voice. Of two hours with the same the earlier counts, and the last one if nobody has voted.
int chosenOption(const War& war)
{
    // Place 0 collects the guilds that haven't voted, and the search for the best starts behind
    // it. Voices of 1, 0 and 1 give option 1, since max_element returns the first of equals.
    std::array<int, options + 1> voices{};
    for (const auto& [group, side] : war.sides)
        ++voices.at(std::size_t(side.vote));
    const auto best = std::max_element(voices.begin() + 1, voices.end());
    return *best == 0 ? options : int(best - voices.begin());
}

WarPhase phaseOf(const War& war, std::int64_t now)
{
    // The order matters: a running war is recognised before the times of its vote are looked at.
    // Whatever is left after the vote is waiting for the start.
    return war.isOn(now)         ? WarPhase::war
           : now < war.voteFrom  ? WarPhase::beforeVote
           : now < war.voteUntil ? WarPhase::vote
                                 : WarPhase::beforeWar;
}

std::int64_t untilNextPhase(const War& war, std::int64_t now)
{
    // Indexed by the number of the phase, so the places must keep in step with WarPhase.
    const std::array<std::int64_t, 6> ends{0, war.voteFrom, 0, war.voteUntil, war.start, war.end()};
    return ends.at(std::size_t(phaseOf(war, now))) - now;
}

// Tells those who fight against each other. What took place while nobody looked is no news.
void tellSides(Call& call, const War& war, std::int64_t moment, int id, const Value& fields = Value::object())
{
    constexpr std::int64_t news = 600;
    std::vector<const Guild*> fighting;
    for (const auto& [group, side] : war.sides)
        if (const Guild* guild = findGuild(call, side.gid))
            fighting.push_back(guild);
    // A war that is caught up with ten minutes or more after the event raises no notice, nor does
    // one with fewer than two guilds still existing.
    if (call.now() - moment >= news || fighting.size() < 2)
        return;
    for (const Guild* guild : fighting)
        if (isPlayed(*guild))
            raiseNotice(call, {.type = SYSTEM_MSG_TYPE::GUILD_WAR_ATV, .id = id, .fields = fields, .gid = guild->gid});
}
constexpr int begins = 40, isOver = 41; // the notices' rows

// ---- How it ends

// A guild has its prize at most once in a pause and a voting, and so has a lord who goes from one to another. For his
// own deeds he is always paid.
void pay(Call& call, const WarField& field)
{
    constexpr std::array prizes{80, 50, 30, 20};
    constexpr int pointsForCoin = 4, hammersWithASack = 5;
    const WarRanking& told = field.war.last;
    for (const RankedWarrior& lord : told.ranking) {
        // Invented lords get nothing, and neither does a lord without points who isn't there at
        // the end. Absent lords with points are paid.
        if (isInvented(lord.uid_w) || (lord.score == 0 && !field.war.warriors.at(lord.uid_w).isHere))
            continue;
        const auto guild = std::ranges::find(told.group_ranking, lord.g_name, &RankedGuild::g_name);
        Items things;
        // Whole coins only: 11 points give 2, and fewer than 4 give none and leave no entry.
        if (const std::int64_t coins = lord.score / pointsForCoin; coins > 0)
            things["UWC"] = coins;
        std::int64_t& lastPrize = call.of<PrizeInWar>(lord.uid_w).last;
        // Measured from the end of the last war that paid him to the start of this one. The next
        // war of the same guild lies at least a pause and a voting later, so only a quicker change
        // of guild fails here.
        const bool hasPrize = field.war.start - lastPrize >= pause + voting;
        if (hasPrize) {
            lastPrize = field.war.end();
            // The first of four gets 4 sacks and 20 hammers, the last 1 sack and 5 hammers.
            const std::int64_t sacks = std::ssize(prizes) + 1 - guild->rank;
            things["UWC"] += prizes.at(std::size_t(guild->rank - 1));
            things["FS1"] = hammersWithASack * sacks, things["RES17"] = things["RES2"] = sacks;
        }
        sendLetter(call, lord.uid_w,
                   {.type = MSG_TYPE::GROUP,
                    .subject = "guild_war_letter",
                    .content = hasPrize ? "guild_war_letter_text" : "guild_war_letter_again",
                    .words = {asName(lord.g_name), std::to_string(guild->rank), std::to_string(lord.score)},
                    .things = things});
        if (guild->rank == 1)
            call.as(lord.uid_w, [](Call& his) { grantTitles(his, "union_war", 1); });
    }
}

void conclude(Call& call, War& war, WarField& field)
{
    // The result is stored first, because pay and the notice read it from the war, and it must
    // outlive the warriors cleared below.
    war.last = field.standings();
    field.tellAll(war::over, {std::int32_t(war.last.group_ranking.front().gid)});
    pay(call, field);
    tellSides(call, war, war.end(), isOver, {{"g_name", war.last.group_ranking.front().g_name}});

    // Of a long time in which nobody was there only the end takes place.
    const std::int64_t from = std::max(war.end(), call.now() - pause - voting);
    war.voteFrom = from + pause;
    war.voteUntil = war.voteFrom + voting;
    // A start of 0 makes follow choose the hour once the voting is over, and fought at 0 makes it
    // muster again.
    war.start = war.fought = war.ticks = 0;
    war.warriors.clear();
    war.removed.clear();
    ++war.index;
    // The first played guild in order of groups becomes the one the others are matched to, and the
    // return keeps gather from running twice. If nobody plays any of them, the sides stay.
    for (const auto& [group, side] : war.sides)
        if (Guild* guild = findGuild(call, side.gid); guild && isPlayed(*guild))
            return gather(call, war, *guild);
}

// ---- What is asked

WarView view(Call& call, const NoParams&, WarHost& host)
{
    // A guild without a war gets one by this very look, since ownWar arranges it.
    War& war = ownWar(call, host);
    const std::int64_t now = call.now();
    WarView told{.time_part = phaseOf(war, now), .index = war.index, .is_gp = 1, .host = "127.0.0.1"};
    told.port = host.premises->warPort;
    told.timer = untilNextPhase(war, now);
    for (const auto& [group, side] : war.sides) {
        Guild* guild = findGuild(call, side.gid);
        told.group_list[group] = {side.gid, side.name, guild ? powerOf(call, *guild) : 0};
    }
    for (const RankedGuild& guild : war.last.group_ranking)
        told.last_rank[guild.rank] = guild;
    told.option = war.sides.at(war.groupOf(ownGuild(call).gid)).vote;
    // The hours on offer are told as seconds from now, and only while they can be voted for.
    if (told.time_part == WarPhase::vote)
        for (int option = 1; option <= options; ++option)
            told.option_timer[option] = hourOf(war, option) - now;
    if (told.time_part == WarPhase::war)
        told.start_time = war.start;
    return told;
}

// Presidents and their deputies speak for a guild.
void requireLeader(Call& call, std::string_view otherwise)
{
    // Relies on the posts being ordered by rank, so that the president passes as well.
    call.require(ownGuild(call).members.at(call.uid()) >= Post::vicePresident, otherwise);
}

void vote(Call& call, const WarVote& asked, WarHost& host)
{
    const int option = asked.option;
    War& war = ownWar(call, host);
    requireLeader(call, "allianceBattle_tips21");
    // One voice for the whole guild: the first leader to vote decides, and it can't be changed
    // afterwards.
    int& own = war.sides.at(war.groupOf(ownGuild(call).gid)).vote;
    call.require(phaseOf(war, call.now()) == WarPhase::vote && option >= 1 && option <= options);
    call.require(own == 0, "word_alreadyVoted");
    own = option;
}

void mayEnter(Call& call, const NoParams&, WarHost& host)
{
    War& war = ownWar(call, host);
    call.require(war.isOn(call.now()), "activity_alreadyEnd");
    call.require(!war.isRemoved(call.uid()), "group_war_1002");
    // The wait applies only to somebody who has already been a warrior in this war, and he is told
    // the seconds left.
    if (const auto own = war.warriors.find(call.uid()); own != war.warriors.end())
        if (const std::int64_t wait = own->second.mayEnter - call.now(); wait > 0)
            call.refuseWith("guild_war_exile", {{"last_time", wait}});
}

WarRoster showRoster(Call& call, const NoParams&, WarHost& host)
{
    const War& war = ownWar(call, host);
    const Guild& guild = ownGuild(call);
    WarRoster told;
    for (const auto& [uid, warrior] : war.warriors)
        if (warrior.group == war.groupOf(guild.gid) && !war.isRemoved(uid))
            told.warrios[uid] = warrior.place;
    // Before the muster there are no warriors yet, so the roster is shown as it would be drawn up
    // now, with places counted from 1.
    if (war.warriors.empty())
        for (const std::string& uid : rosterOf(call, war, guild))
            told.warrios.emplace(uid, int(told.warrios.size()) + 1);
    for (const auto& [uid, post] : guild.members) {
        const Lord& lord = call.of<Lord>(uid);
        WarMember& member = told.member[uid];
        member.name = lord.name, member.head = lord.head, member.img = lord.img;
        // Whoever rides on the field is there, also when nobody plays him.
        const auto warrior = war.warriors.find(uid);
        const bool rides = warrior != war.warriors.end() && warrior->second.isHere;
        member.online = rides || call.now() - lastSeen(call, uid) < stillThere;
    }
    return told;
}

void chooseWarriors(Call& call, const SetWarriors& chosen, WarHost& host)
{
    War& war = ownWar(call, host);
    requireLeader(call, "guild_jurisdiction");
    // Once warriors have been mustered, the choice is closed.
    call.require(war.warriors.empty());
    // The list of the removed is shared by all sides, so only names from the own guild are dropped
    // before it is filled again. If A and B are chosen out of A, B and C, only C ends up on it,
    // whatever was chosen before.
    std::erase_if(war.removed, [&](const std::string& uid) { return ownGuild(call).members.contains(uid); });
    for (const auto& [uid, post] : ownGuild(call).members)
        if (!chosen.fid_w_json.contains(uid))
            war.removed.push_back(uid);
}

void remove(Call& call, const KickWarrior& whom, WarHost& host)
{
    const std::string uid = whom.uid_w.value_or(call.uid());
    War& war = ownWar(call, host);
    if (uid != call.uid()) {
        requireLeader(call, "guild_jurisdiction");
        call.require(ownGuild(call).members.contains(uid), "guild_not_member");
        // Somebody sent away by a leader is shut out by this list. Who leaves by himself isn't put
        // on it and may return after his exile.
        war.removed.push_back(uid);
    }
    const auto warrior = war.warriors.find(uid);
    if (warrior == war.warriors.end() || !war.isOn(call.now()))
        return;
    WarField field(call, war, host);
    // Dismissing also tells the one who is sent away; who leaves by himself knows it.
    uid == call.uid() ? field.vanish(uid) : field.dismiss(uid);
    warrior->second.mayEnter = call.now() + exile;
}

WarRanking rank(Call& call, const NoParams&, WarHost& host)
{
    War& war = ownWar(call, host);
    // During a war the standings are worked out afresh, and otherwise the result of the last one
    // is shown.
    return war.isOn(call.now()) ? WarField(call, war, host).standings() : war.last;
}

// ---- Prepared accounts

Guild* playedGuild(Call& call)
{
    const std::vector<Guild*> all = allGuilds(call);
    const auto played = std::ranges::find_if(all, [](const Guild* guild) { return isPlayed(*guild); });
    return played == all.end() ? nullptr : *played;
}

// Two who fight beside and against the player who has led a guild into a war.
void beAlly(Call& call)
{
    call.begin("lord60");
    enlist(call, call.need(playedGuild(call)), call.uid());
}

void beEnemy(Call& call)
{
    call.begin("lord60");
    const Guild& friends = call.need(playedGuild(call));
    const War& war = warOf(call, placeInWar(call, friends.gid));
    // The return ends the search at the first side that isn't the player's, so he joins just one
    // enemy guild.
    for (const auto& [group, side] : war.sides)
        if (side.gid != friends.gid)
            return enlist(call, call.need(findGuild(call, side.gid)), call.uid());
}

}

int War::groupOf(std::int64_t gid) const
{
    const auto side = std::ranges::find(sides, gid, [](const auto& it) { return it.second.gid; });
    return side == sides.end() ? 0 : side->first;
}

// The common way to a guild's war for actions and frames. It arranges a first war if there is none
// and brings any war up to the present, so callers can trust its phase and its sides.
War& ownWar(Call& call, WarHost& host)
{
    Guild& guild = ownGuild(call);
    const std::int64_t id = placeInWar(call, guild.gid);
    War& war = id == 0 ? arrange(call, guild) : warOf(call, id);
    follow(call, war, host);
    return war;
}

void follow(Call& call, War& war, WarHost& host)
{
    while (true) {
        // The votes are counted only now, once the voting is over and no start has been set.
        if (war.start == 0 && call.now() >= war.voteUntil)
            war.start = hourOf(war, chosenOption(war));
        if (war.start == 0 || call.now() < war.start)
            return;
        // Conclude sets this back to 0, so each war is mustered once, even if the call comes long
        // after its start.
        if (war.fought == 0) {
            WarField(call, war, host).muster();
            tellSides(call, war, war.start, begins);
        }
        WarField field(call, war, host);
        // The field never goes beyond the war's end, however late the call is.
        field.pass(std::min(call.now(), war.end()));
        if (call.now() < war.end())
            return;
        // The loop then looks at the next war in the same record. As conclude puts the end of its
        // vote at now or later, and the start comes after that, this round returns.
        conclude(call, war, field);
    }
}

void keepGoing(Call& call, War& war)
{
    const std::int64_t now = call.now();
    const bool isSeen = std::ranges::any_of(war.warriors, [](const auto& it) {
        return it.second.isHere && it.second.goneSince == 0 && !isInvented(it.first);
    });
    // With a connected player on the field the war moves on each second; otherwise one job at its
    // end is enough.
    const std::int64_t next = isSeen ? now + 1 : war.end();
    // A job that is due soon enough isn't planned twice. If one waits for the end and a player
    // enters, the next second is earlier, so another is planned.
    if (!war.isOn(now) || (war.ticks > now && war.ticks <= next))
        return;
    war.ticks = next;
    call.later(next - now, "war.goes on", writeRecord(ThatWar{war.id}));
}

std::vector<std::string> rosterOf(Call& call, const War& war, const Guild& guild)
{
    std::vector<std::string> all;
    for (const auto& [uid, post] : guild.members)
        if (!war.isRemoved(uid))
            all.push_back(uid);
    // Players come before invented lords, and within each kind the stronger sword goes first. The
    // list is cut only after sorting, so the weakest miss out.
    std::ranges::stable_sort(
        all, {}, [&](const std::string& uid) { return std::pair(isInvented(uid), -call.of<Lord>(uid).sword.get()); });
    all.resize(std::min<std::size_t>(all.size(), warriorPlaces));
    return all;
}

bool joinRoster(Call& call, War& war, WarHost& host)
{
    const int group = war.groupOf(ownGuild(call).gid);
    const auto known = war.warriors.find(call.uid());
    if (war.isRemoved(call.uid()))
        return false;
    // Who is known in this group only has to have sat out his exile. Somebody who fought for
    // another group is enlisted anew for the guild he is in now.
    if (known != war.warriors.end() && known->second.group == group)
        return known->second.mayEnter <= call.now();
    return WarField(call, war, host).enlist(call.uid(), group);
}

double armyLeftInWar(Call& call)
{
    const Guild* guild = guildOf(call, call.uid());
    const std::int64_t id = guild ? placeInWar(call, guild->gid) : 0;
    // An answer of 1 means a whole army. It also stands for lords outside a war, before or after
    // it, and for the fallen. The war is only looked at here, neither arranged nor moved on.
    if (id == 0)
        return 1;
    const War& war = warOf(call, id);
    const auto own = war.warriors.find(call.uid());
    return war.isOn(call.now()) && own != war.warriors.end() && !own->second.isDead() ? own->second.health : 1;
}

std::int64_t untilWar(Call& call, std::int64_t gid)
{
    const std::int64_t war = placeInWar(call, gid);
    return war == 0 ? 0 : secondsTo(call, warOf(call, war).start);
}

void addGuildWar(Actions& actions)
{
    // One host serves all actions, the job and the socket; each handler holds its share, so it
    // lives as long as they do.
    const auto host = std::make_shared<WarHost>();
    host->premises = actions.common<Premises>();
    addWarLine(actions, host);
    addShop(actions, {warShop});
    const auto on = [&]<class Asked, class Answer>(const Agreed<Asked, Answer>& action, auto step) {
        actions.on(action, [host, step](Call& call, const Asked& asked) { return step(call, asked, *host); });
    };
    on(action::viewWar, view);
    on(action::voteForWarHour, vote);
    on(action::mayEnterWar, mayEnter);
    on(action::viewWarriors, showRoster);
    on(action::chooseWarriors, chooseWarriors);
    on(action::removeWarrior, remove);
    on(action::rankWar, rank);
    actions.job("war.goes on", [host](Call& call) {
        War& war = warOf(call, call.read<ThatWar>().war);
        // Following comes first, as it may conclude the war. Then it is no longer on, keepGoing
        // plans nothing and the chain of jobs ends.
        follow(call, war, *host);
        keepGoing(call, war);
    });

    // Who sits in his city is called to it.
    actions.common<ChatRounds>()->push_back([host](Call& call) {
        for (const Guild* guild : allGuilds(call))
            if (const std::int64_t id = placeInWar(call, guild->gid); id != 0 && isPlayed(*guild))
                follow(call, warOf(call, id), *host);
    });

    // A guild's first war isn't arranged for a look at the list of events.
    (*actions.common<ChallengeHours>())["UNIONWAR"] = [host](Call& call, ActivityEntry& entry) {
        const Guild* guild = guildOf(call, call.uid());
        if (!guild || placeInWar(call, guild->gid) == 0)
            return;
        const War& war = ownWar(call, *host);
        entry.time = {{"time_part", int(phaseOf(war, call.now()))}, {"timer", untilNextPhase(war, call.now())}};
    };

    // Leads a guild whose first war is about to begin.
    actions.prepared("warLeader", [](Call& call) {
        call.begin("guildLeader");
        call.begin("lord60");
        // Arranged directly, so the war starts within 300 seconds, either as a new one or in the
        // place of an unplayed guild.
        arrange(call, ownGuild(call));
    });
    actions.prepared("warAlly", beAlly);
    actions.prepared("warEnemy", beEnemy);
}

}
