/*
 * Keeps a ladder for each arena as a map from place to uid, in which a missing place belongs to a
 * fighter of the computer, made up to suit that place. standingLadder fills the map on first use,
 * so the ladder is fetched through it. climbLadder picks somebody above a lord, settles the battle
 * by comparing their strength, enters it with enterBout and moves the two with takePlace. Such a
 * battle has only an outcome until refight makes one to fit it.
 */
#include "server/features/arena/ladder.h"

#include "core/keep_newest.h"
#include "hero/rules/team.h"
#include "hub/rules/people.h"
#include "server/features/battle/formations.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/invented_lords/nature.h"

namespace vq::server
{

namespace
{

constexpr int lordsOnTop = 100; // they hold the first places one by one
constexpr std::size_t mostBouts = 10;

// The strongest first.
std::vector<std::string> lordsFor(Call& call, const ArenaKind& arena)
{
    std::vector<std::string> lords;
    for (int world = homeWorld; world < homeWorld + (arena.abroad ? worlds : 1); ++world)
        std::ranges::move(inventedLords(world), std::back_inserter(lords));
    std::ranges::stable_sort(lords, std::greater(), [&](const std::string& uid) { return heroesOf(call, uid); });
    return lords;
}

void found(Call& call, const ArenaKind& arena, ArenaLadder& ladder)
{
    const std::vector<std::string> lords = lordsFor(call, arena);
    // Beyond the first hundred the lords are spread evenly down to limit_rank. With 280 lords and
    // 1000 places the step is 900 / 180 = 5, so the 101st lord gets place 105 and the 280th gets
    // place 1000. Abroad the step of 1 leaves no gap.
    const double step = arena.abroad ? 1
                                     : double(arenaRules(call.tables(), arena).limit_rank - lordsOnTop) /
                                           double(lords.size() - lordsOnTop);
    for (std::size_t i = 0; i < lords.size(); ++i) {
        const int place = int(i) + 1;
        ladder.lords[place <= lordsOnTop ? place : lordsOnTop + int(step * (place - lordsOnTop))] = lords[i];
    }
}

// The next one below that the computer holds.
int freeBelow(const ArenaLadder& ladder, int place)
{
    while (ladder.lords.contains(place))
        ++place;
    return place;
}

// Heroes as a lord of this level has them.
std::vector<Companion> npcHeroes(Call& call, int place, int level)
{
    std::vector<Companion> heroes = companionsOf(call.tables(), fmt::format("arena {}", place), level);
    // A hero in slot 0 doesn't fight. Power and teams both come from this list, so that a
    // fighter's figure fits the army he brings.
    std::erase_if(heroes, [](const Companion& hero) { return hero.slot == 0; });
    return heroes;
}

std::int64_t npcPower(Call& call, int place, int level)
{
    std::int64_t sum = 0;
    for (const Companion& hero : npcHeroes(call, place, level))
        sum += grownHero(call.tables(), hero.id, hero.lv).sword;
    return sum;
}

void keepLatest(ArenaBouts& bouts, const ArenaBout& bout)
{
    bouts.push_back(bout);
    keepNewest(bouts, mostBouts);
}

ArenaSide sideOf(Call& call, const std::string& uid, int place)
{
    if (uid.empty())
        return {.rank = place, .npc_id = std::to_string(place)};
    return {.uid = uid, .name = call.of<Lord>(uid).name, .rank = place};
}

}

int ArenaLadder::placeOf(const std::string& uid) const
{
    const auto held = std::ranges::find(lords, uid, [](const auto& it) -> const std::string& { return it.second; });
    return held == lords.end() ? 0 : held->first;
}

std::string ArenaLadder::holderOf(int place) const
{
    const auto held = lords.find(place);
    return held == lords.end() ? std::string() : held->second;
}

ArenaLadder& standingLadder(Call& call, const ArenaKind& arena)
{
    ArenaLadder& ladder = call.of<ArenaLadder>(arena.feature);
    if (ladder.lords.empty())
        found(call, arena, ladder);
    return ladder;
}

int lastPlace(Call& call, const ArenaKind& arena)
{
    return arena.abroad ? standingLadder(call, arena).lords.rbegin()->first
                        : arenaRules(call.tables(), arena).limit_rank;
}

void takePlace(Call& call, const ArenaKind& arena, const std::string& uid, int place)
{
    ArenaLadder& ladder = standingLadder(call, arena);
    const int before = ladder.placeOf(uid);
    // Both are read before anything changes, because stand overwrites the loser's entry.
    const std::string loser = ladder.holderOf(place);
    // Players at home have their place repeated in their own ArenaPlace, which so changes together
    // with the ladder.
    const auto stand = [&](const std::string& who, int where) {
        ladder.lords[where] = who;
        if (!arena.abroad && !isInvented(who))
            call.of<ArenaPlace>(who).rank = where;
    };
    // Cleared first, or it would wipe out the loser who moves in here; with 0 it does nothing. If
    // the winner comes from 40 to 25, the loser gets 40. If the winner had no place, the search
    // starts at 25, which is taken by now, and gives 26 or the next free one.
    ladder.lords.erase(before);
    stand(uid, place);
    if (!loser.empty())
        stand(loser, before > 0 ? before : freeBelow(ladder, place));
}

// ---- Who fights

BattleSide arenaArmy(Call& call, const std::string& uid)
{
    return call.as(uid, [](Call& his) {
        BattleSide side = armyOf(his, FormationProxyType::ARENA, 1, SoldierRule::fixed);
        const Lord& lord = his.mine<Lord>();
        side.lord.update({{"sword", powerIn(his, side)}, {"name", lord.name.get()}, {"head", lord.head.get()}});
        return side;
    });
}

BattleSide defenceAt(Call& call, const ArenaKind& arena, int place, const std::string& holder)
{
    if (!holder.empty())
        return arenaArmy(call, holder);
    const int level = levelAt(call, arena, place);
    BattleSide side{.lord = {{"npc_id", std::to_string(place)},
                             {"rank", place},
                             {"lv", level},
                             {"fashion", npcLook(call, place).c / 1000 * 1000 + 1},
                             {"sword", npcPower(call, place, level)}}};
    for (const Companion& hero : npcHeroes(call, place, level))
        side.teams.push_back(heroTeam(call.tables(), grownHero(call.tables(), hero.id, hero.lv), hero.slot));
    return side;
}

AvatarLook npcLook(Call& call, int place)
{
    const int roll = 1 + int(diceOf("arena", "looks", place).roll(100));
    // The lower bound is left out and the upper one counts, so with rows from 0 to 30 and from 30
    // to 100 a roll of 30 belongs to the first alone.
    for (const auto& [id, look] : call.table<RobotLook>())
        if (look.rate_min < roll && roll <= look.rate_max)
            return {.c = look.c, .m = look.m, .w = look.w, .wp = look.wp};
    return {};
}

std::int64_t arenaPower(Call& call, const std::string& uid)
{
    // A player's figure needs his whole army to be built, as arenaArmy puts it into the lord's
    // sword.
    return isInvented(uid) ? heroesOf(call, uid) : arenaArmy(call, uid).lord["sword"].get<std::int64_t>();
}

std::int64_t powerAt(Call& call, const ArenaKind& arena, int place)
{
    const std::string holder = standingLadder(call, arena).holderOf(place);
    return holder.empty() ? npcPower(call, place, levelAt(call, arena, place)) : arenaPower(call, holder);
}

// The level rises from that of newcomers, at the end of the ladder, to that of the lords in the first places.
int levelAt(Call& call, const ArenaKind& arena, int place)
{
    constexpr int lowest = 8;
    static const std::string lastOnTop = inventedLords().end()[-lordsOnTop]; // the weakest come first
    const int highest = std::max<int>(lowest, call.of<Lord>(lastOnTop).lv);
    const int last = arenaRules(call.tables(), arena).limit_rank;
    // With 1000 places and a highest level of 60, place 1000 has height 0 and level 8, place 550
    // has 0.5 and 8 + 26 = 34, and place 100 has 60. The clamp keeps the places before it at 60
    // too.
    const double height = double(last - place) / double(last - lordsOnTop);
    return lowest + int(double(highest - lowest) * std::clamp(height, 0.0, 1.0));
}

// ---- Battles to read of

void enterBout(Call& call, const ArenaKind& arena, const ArenaBout& bout)
{
    constexpr int podium = 3;
    ArenaLadder& ladder = standingLadder(call, arena);
    keepLatest(ladder.latest, bout);
    // A from of 0 means that the attacker had no place, and mustn't pass for one of the first
    // three.
    if (bout.to <= podium || (bout.from > 0 && bout.from <= podium))
        keepLatest(ladder.top, bout);
}

ArenaBattle told(Call& call, const ArenaBout& bout)
{
    // An attacker who climbed is shown on the place he won, any other on his old one; the defender
    // is shown on the place he defended.
    return {.time = bout.time,
            .pk_key = bout.key,
            .win = bout.won ? ownCamp : enemyCamp,
            .rank_change = bout.climbed ? ArenaBattle::placesChange : ArenaBattle::placesStay,
            .offensive = sideOf(call, bout.attacker, bout.climbed ? bout.to : bout.from),
            .defensive = sideOf(call, bout.defender, bout.to)};
}

// Fights until the side wins that is known to have won: after every three tries that go wrong, the loser's army has one
// team less.
Fight refight(Call& call, const ArenaKind& arena, const AutoFight& fightOut, const ArenaBout& bout)
{
    constexpr int triesEach = 3;
    // Both armies are built as they stand now, not as they were at the time of the bout.
    BattleSide attacker = arenaArmy(call, bout.attacker), defender = defenceAt(call, arena, bout.to, bout.defender);
    Value& losers = bout.won ? defender.teams : attacker.teams;
    for (int seed = 1;; ++seed) {
        Fight fight = fightOut(call, startOf(arena.battle, attacker, defender, std::size_t(seed)));
        // With one team left the fight is returned whoever wins, so the loop comes to an end. A
        // loser with 5 teams is cut after seeds 3, 6, 9 and 12, and seed 13 is the last.
        if (fight.won() == bout.won || losers.size() <= 1)
            return fight;
        if (seed % triesEach == 0)
            losers.erase(losers.size() - 1);
    }
}

// He sees how strong the others are, and rarely attacks somebody whom he can't beat.
void climbLadder(Call& call, Dice& dice, const ArenaKind& arena, const MeetsPlayer& meetsPlayer)
{
    constexpr double admires = 0.2, overrates = 0.15, hopeless = 0.7;
    ArenaLadder& ladder = standingLadder(call, arena);
    if (dice.happens(admires))
        ++ladder.admired[ladder.holderOf(1 + int(dice.roll(3)))];
    const int own = ladder.placeOf(call.uid());
    if (own <= 1)
        return;
    const ArenaSection& section =
        call.table<ArenaSection>().at(std::to_string(std::max(1, getSectionByRank(call.tables(), own))));
    // From one place above him up to higher_section places above, but not past the first: from 50
    // with a section of 10 it is 40 to 49, from 5 it is 1 to 4.
    const int place = own - 1 - int(dice.roll(std::size_t(std::min(section.higher_section, own - 1))));
    const std::string rival = ladder.holderOf(place);
    // Against a player nothing is entered or moved here; that is left to meetsPlayer.
    if (!rival.empty() && !isInvented(rival))
        return meetsPlayer(call, dice, place);

    // The computer's fighters are many, so they go by their level.
    const double ratio = rival.empty() ? double(call.mine<Lord>().lv) / levelAt(call, arena, place)
                                       : double(heroesOf(call, call.uid())) / double(heroesOf(call, rival));
    const bool wins = ratio > 1;
    // At a ratio of 0.65 he stays away; at 0.9 he attacks in 15 of 100 cases, and loses. An even
    // ratio of 1 counts as a defeat too.
    if (!wins && (ratio < hopeless || !dice.happens(overrates)))
        return;
    enterBout(call, arena,
              {.time = call.now(),
               .key = fmt::format("{} {}", arena.feature, ++ladder.bouts),
               .attacker = call.uid(),
               .defender = rival,
               .from = own,
               .to = place,
               .won = wins,
               .climbed = wins});
    if (wins)
        takePlace(call, arena, call.uid(), place);
}

}
