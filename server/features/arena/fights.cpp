/*
 * Carries out the battles of an arena. For a player's own battle, meet checks the order, takes the
 * try and notes place and rival in his Fortune; fought reads them back when the battle is over,
 * pays, moves him on the ladder and writes the logs. Lords whom nobody plays come through climb,
 * and attackPlayer handles their whole battle against a player in one go. Both ways ask freeKey
 * for a key before the new battle enters the log, since enter may drop the oldest one.
 */
#include "core/keep_newest.h"
#include "server/features/arena/hall.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "task/rules/measures.h"

// The battles of an arena: what a player's own one costs and brings, and those of the lords whom nobody plays.

namespace vq::server
{

namespace
{

struct OfFilm {
    std::string pk_key;
    static void fields(auto& f) { f("pk_key", &OfFilm::pk_key, needed); }
};

}

BattleSide Hall::army(Call& call, const BattleOrder&)
{
    BattleSide army = arenaArmy(call, call.uid());
    requireRoom(call, army.teams.size());
    return army;
}

BattleSide Hall::meet(Call& call, const BattleOrder& order)
{
    requireOpen(call, arena.feature);
    Fortune& his = fortune(call);
    const ArenaLadder& standing = standingLadder(call, arena);
    // Text that is no number becomes 0, a place that isn't offered, so it is refused below.
    const int place = std::atoi(order.b_id.c_str()), own = standing.placeOf(call.uid());
    const std::string rival = standing.holderOf(place);
    const bool onPodium = !arena.abroad && place >= 1 && place <= 3 && opensPodium(own);
    const auto offered = his.offered.find(place);
    // An offered place counts only while the same lord holds it; the podium needs no offer.
    call.require(onPodium || (offered != his.offered.end() && offered->second == rival), "msg_code_817");
    call.require(rival != call.uid(), "arena_tips7");
    call.require(his.rested <= call.now(), "msg_code_4");
    call.require(triesLeft(call, his) > 0, "arena_tips9");
    // After the checks above, so an order refused by them costs no try.
    ++his.used;
    // fought needs these to tell whom he went for, as the ladder may change during the battle.
    his.fighting = place, his.rival = rival;
    return defenceAt(call, arena, place, rival);
}

void Hall::fought(Call& call, const Fight& fight, BattleServerResult& result)
{
    Fortune& his = fortune(call);
    const ArenaLadder& standing = standingLadder(call, arena);
    const int points = fight.won() ? rules(call).score_win : rules(call).score_failure;
    result.item_list[rules(call).coin] = points;
    for (const std::string& hero : fight.heroes())
        result.hero_list[hero] = heroResult(call, hero);
    settleArenaBattle(call, arena, result);
    if (!arena.abroad) {
        call.note("arena", fight.won() ? "win" : "lose");
        call.note("arena_score", "", points);
    }
    if (!fight.won())
        his.rested = call.now() + rules(call).cool_time;

    // Meanwhile others may have changed places. It is the rival who was beaten, wherever he stands now.
    const int own = standing.placeOf(call.uid());
    // The place he can win: where the rival stands now, or, if nobody held the attacked one, that
    // place while it is still empty, else 0. If he attacked 12 and the rival has since moved to 9,
    // a player on 20 gets 9, but one on 8 stays where he is.
    const int place =
        his.rival.empty() ? (standing.holderOf(his.fighting).empty() ? his.fighting : 0) : standing.placeOf(his.rival);
    ArenaBout bout{.time = call.now(),
                   .stored = true,
                   .attacker = call.uid(),
                   .defender = his.rival,
                   .from = own,
                   .to = his.fighting,
                   .won = fight.won(),
                   .climbed = fight.won() && place > 0 && (own == 0 || place < own)};
    if (bout.climbed) {
        bout.to = place;
        takePlace(call, arena, call.uid(), place);
        // After takePlace, since it does nothing for a player without a place.
        awaitSettlement(call, his);
    }
    // Has to come before enter, which may drop the very battle whose key is used again.
    bout.key = storeBattle(call, fight, freeKey(call, his));
    enterBout(call, arena, bout);
    spreadNews(call, his, bout);
    enter(his, bout);
    if (!his.rival.empty() && !isInvented(his.rival))
        call.as(his.rival, [&](Call& other) {
            enter(fortune(other), bout);
            if (bout.climbed)
                other.push(other.uid(), push::arenaPlaceLost);
        });
}

void Hall::spreadNews(Call& call, Fortune& his, const ArenaBout& bout)
{
    his.streak = bout.won ? his.streak + 1 : 0;
    if (arena.abroad)
        return;
    if (bout.climbed && bout.to == 1)
        raiseNotice(call, {.type = SYSTEM_MSG_TYPE::ARENA_PK_1ST});
    if (!bout.defender.empty())
        raiseReached(call, SYSTEM_MSG_TYPE::ARENA_WIN_CONTINUE, his.streak - 1, his.streak,
                     {{"offensive", {{"name", call.mine<Lord>().name.get()}}},
                      {"defensive", {{"name", call.of<Lord>(bout.defender).name.get()}}},
                      {"num", his.streak}});
}

// A full log lets go of its oldest battle, whose place the new one takes unless somebody else remembers it.
std::string Hall::freeKey(Call& call, const Fortune& his)
{
    if (his.log.size() < mostInLog)
        return {};
    const ArenaBout& oldest = his.log.front();
    const ArenaLadder& standing = standingLadder(call, arena);
    const bool isRead = std::ranges::count(standing.top, oldest.key, &ArenaBout::key) > 0 ||
                        std::ranges::count(standing.latest, oldest.key, &ArenaBout::key) > 0;
    const auto plays = [](const std::string& uid) { return !uid.empty() && !isInvented(uid); };
    // A key is used again if no list of the ladder and no second player's log may still point to
    // it. After a battle between two players the other's log may hold it as well, so nothing is
    // returned; against an invented lord or an empty place the old key is.
    return isRead || (plays(oldest.attacker) && plays(oldest.defender)) ? "" : oldest.key;
}

void Hall::enter(Fortune& his, const ArenaBout& bout)
{
    his.log.push_back(bout);
    keepNewest(his.log, mostInLog);
}

Value Hall::scout(Call& call)
{
    const int place = call.read<OfArenaPlace>().rank;
    call.require(place >= 1 && place <= lastPlace(call, arena));
    const BattleSide side = defenceAt(call, arena, place, standingLadder(call, arena).holderOf(place));
    return scoutReport(side, side.lord["sword"]);
}

// A battle between others is fought when somebody first wants to see it.
std::string Hall::film(Call& call)
{
    const std::string key = call.read<OfFilm>().pk_key;
    ArenaLadder& standing = standingLadder(call, arena);
    // The key is compared first, so exchange marks the asked battle alone, and a second look
    // doesn't fight it again. An unknown key is simply returned.
    for (ArenaBouts* bouts : {&standing.top, &standing.latest})
        for (ArenaBout& bout : *bouts)
            if (bout.key == key && !std::exchange(bout.stored, true))
                storeBattle(call, refight(call, arena, fightOut_, bout), key);
    return key;
}

// ---- The lords whom nobody plays

void Hall::climb(Call& call, Dice& dice)
{
    climbLadder(call, dice, arena, [this](Call& his, Dice& luck, int place) { attackPlayer(his, luck, place); });
}

// A lord whom nobody plays attacks a player. After a few defeats the player is left alone until he has looked at the
// arena again. Only lords of about his strength attack him, and the battle is really fought.
void Hall::attackPlayer(Call& call, Dice& dice, int place)
{
    constexpr int mostDefeats = 3;
    // Copies, because takePlace below changes the ladder from which they come.
    const std::string player = standingLadder(call, arena).holderOf(place), attacker = call.uid();
    const int from = standingLadder(call, arena).placeOf(attacker);
    // Not through fortune(), which works for the lord of the call, and that is the attacker here.
    Fortune& his = call.of<Fortunes>(player).byArena[arena.feature];
    const BattleSide defence = arenaArmy(call, player);
    // A strength of 800 or 1600 against 1000 still fights, 799 doesn't. The 1.0 keeps a defence
    // without strength from dividing by 0.
    const double ratio = double(heroesOf(call, attacker)) / std::max(1.0, defence.lord["sword"].get<double>());
    if (his.beaten >= mostDefeats || ratio < 0.8 || ratio > 1.6)
        return;
    const Fight fight =
        fightOut_(call, startOf(arena.battle, arenaArmy(call, attacker), defence, 1 + dice.roll(1'000'000)));
    const ArenaBout bout{.time = call.now(),
                         .key = storeBattle(call, fight, freeKey(call, his)),
                         .stored = true,
                         .attacker = attacker,
                         .defender = player,
                         .from = from,
                         .to = place,
                         .won = fight.won(),
                         .climbed = fight.won()};
    if (fight.won()) {
        // Battles that the player wins don't count, and view sets the number back to 0.
        ++his.beaten;
        takePlace(call, arena, attacker, place);
        // view is just answering the player whom it marks, and that reply shows his new place.
        if (player != looking_)
            call.push(player, push::arenaPlaceLost);
    }
    enterBout(call, arena, bout);
    enter(his, bout);
}

}
