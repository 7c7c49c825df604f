#include "core/days.h"
#include "server/features/arena/ladder.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "server/features/features.h"
#include "server/features/lord/lord.h"
#include "server/features/mail.h"
#include "server/features/shops.h"
#include "server/features/world/lords.h"
#include "session/rules/session.h"
#include "task/rules/measures.h"

// The arenas. A try is taken when the battle begins, so leaving it dodges no defeat. Only who was offered to a player
// and still stands there can be attacked.

namespace vq::server
{

namespace
{

// How a player fares in one of them.
struct Fortune {
    std::int64_t day = 0;
    int used = 0, bought = 0; // tries, on that day

    std::int64_t rested = 0, renewed = 0; // until then no battle, and no other opponents
    std::map<int, std::string> offered;   // who stood where; without a name it was the computer
    int offeredAt = -1;                   // the place that he had then

    int fighting = 0; // for this place, against him
    std::string rival;
    ArenaBouts log;

    int streak = 0;      // victories in a row
    int beaten = 0;      // by others since he last looked
    bool awaits = false; // his reward at the next settlement

    static void fields(auto& f)
    {
        f("day", &Fortune::day);
        f("used", &Fortune::used);
        f("bought", &Fortune::bought);
        f("rested", &Fortune::rested);
        f("renewed", &Fortune::renewed);
        f("offered", &Fortune::offered);
        f("offeredAt", &Fortune::offeredAt);
        f("fighting", &Fortune::fighting);
        f("rival", &Fortune::rival);
        f("log", &Fortune::log);
        f("streak", &Fortune::streak);
        f("beaten", &Fortune::beaten);
        f("awaits", &Fortune::awaits);
    }
};
struct Fortunes {
    static constexpr auto block = "arenaFortunes";
    std::map<std::string, Fortune> byArena;
    static void fields(auto& f) { f("byArena", &Fortunes::byArena); }
};

// The job that pays a player for his place.
std::string settlement(const ArenaKind& arena)
{
    return fmt::format("{} settles", arena.feature);
}

std::int64_t nextSettlement(Call& call, const ArenaKind& arena)
{
    const std::int64_t today = dayStart(double(call.now())) + arenaRules(call.tables(), arena).settles * 3600;
    return call.now() < today ? today : today + secondsADay;
}

// So many places, evenly spread over a stretch of the ladder.
void offerFrom(std::vector<int>& places, int first, int last, int count)
{
    const int room = last - first + 1;
    count = std::min(count, room);
    for (int i = 0; i < count; ++i) {
        const int from = first + room * i / count, to = first + room * (i + 1) / count;
        places.push_back(from + int(Call::roll(std::size_t(to - from))));
    }
}

// All that one of the arenas does for its players.
class Hall
{
public:
    Hall(const ArenaKind& its, AutoFight fights)
        : arena(its),
          fightOut_(std::move(fights)), climbing_{.name = its.feature,
                                                  .timesADay = 3,
                                                  .turn = [this](Call& call, Dice& dice) { climb(call, dice); },
                                                  .abroad = its.abroad}
    {
    }

    const ArenaKind& arena;

    void view(Call& call);
    void refresh(Call& call);
    void ranking(Call& call);
    void admire(Call& call);
    void log(Call& call);
    void buyTry(Call& call);
    void rest(Call& call);
    void settle(Call& call);

    BattleSide army(Call& call, const BattleOrder&);
    BattleSide meet(Call& call, const BattleOrder& order);
    void fought(Call& call, const Fight& fight, BattleServerResult& result);
    void scout(Call& call);
    std::string film(Call& call);

    Fortune& fortune(Call& call);

private:
    const ArenaRules& rules(Call& call) const { return arenaRules(call.tables(), arena); }
    ArenaLadder& ladder(Call& call);
    int triesLeft(Call& call, const Fortune& his) const
    {
        return std::max(0, rules(call).free_time + his.bought - his.used);
    }
    void awaitSettlement(Call& call, Fortune& his);

    void offer(Call& call, Fortune& his);
    const std::map<int, std::string>& offered(Call& call, Fortune& his);
    ArenaFighter fighterAt(Call& call, int place);
    ArenaFighters fighters(Call& call, const std::map<int, std::string>& places);

    void climb(Call& call, Dice& dice);
    void attackPlayer(Call& call, Dice& dice, int place);
    void spreadNews(Call& call, Fortune& his, const ArenaBout& bout);
    std::string freeKey(Call& call, const Fortune& his);
    static void enter(Fortune& his, const ArenaBout& bout);

    static constexpr std::size_t mostInLog = 20;

    AutoFight fightOut_;
    Pastime climbing_;
    std::string looking_; // who is being told how all stand, and so needs no news of it
};

Fortune& Hall::fortune(Call& call)
{
    Fortune& his = call.mine<Fortunes>().byArena[arena.feature];
    if (const std::int64_t today = dayOf(double(call.now())); std::exchange(his.day, today) != today) {
        his.used = his.bought = 0;
        beginArenaDay(call, arena);
    }
    return his;
}

ArenaLadder& Hall::ladder(Call& call)
{
    standingLadder(call, arena);
    catchUp(call, climbing_);
    return standingLadder(call, arena);
}

// ---- Who can be met

// Half of them stand above him and half below, as far away as his stretch of the ladder says. The first three stand on
// the podium anyway.
void Hall::offer(Call& call, Fortune& his)
{
    const int last = lastPlace(call, arena), place = standingLadder(call, arena).placeOf(call.uid());
    const int own = place > 0 ? place : last + 1, first = arena.abroad ? 1 : 4;
    const int number = std::max(1, getSectionByRank(call.tables(), own));
    const ArenaSection& section = call.table<ArenaSection>().at(std::to_string(number));
    const int highest = std::max(first, own - section.higher_section);
    const int lowest = std::min(last, own + section.lower_section);
    const int above = std::max(0, own - highest), below = std::max(0, lowest - std::max(own, first - 1));
    const int all = rules(call).opponents, up = std::min(above, std::max(all - all / 2, all - below));
    std::vector<int> places;
    offerFrom(places, highest, own - 1, up);
    offerFrom(places, std::max(own, first - 1) + 1, lowest, std::min(below, all - up));
    his.offered.clear();
    for (const int each : places)
        his.offered[each] = standingLadder(call, arena).holderOf(each);
    his.offeredAt = place;
}

// They stay until he asks for others, or somebody has changed places.
const std::map<int, std::string>& Hall::offered(Call& call, Fortune& his)
{
    const ArenaLadder& now = standingLadder(call, arena);
    const bool stands =
        std::ranges::all_of(his.offered, [&](const auto& it) { return now.holderOf(it.first) == it.second; });
    if (his.offered.empty() || !stands || his.offeredAt != now.placeOf(call.uid()))
        offer(call, his);
    return his.offered;
}

ArenaFighter Hall::fighterAt(Call& call, int place)
{
    const std::string uid = standingLadder(call, arena).holderOf(place);
    ArenaFighter fighter{.uid = uid, .rank = place, .sword = powerAt(call, arena, place)};
    AvatarLook look;
    if (uid.empty()) {
        fighter.npc_id = std::to_string(place);
        look = npcLook(call, place);
    } else {
        const Lord& lord = call.of<Lord>(uid);
        fighter.name = lord.name;
        look = avatarLookOf(lord, true);
        if (arena.abroad)
            fighter.lv = lord.lv, fighter.head = lord.head, fighter.img = lord.img;
    }
    fighter.fashion_id = look.c, fighter.wing_id = look.w, fighter.weapon_id = look.wp;
    fighter.mounts_id = look.m > 0 ? fmt::format("MT_{}", look.m) : "";
    return fighter;
}

ArenaFighters Hall::fighters(Call& call, const std::map<int, std::string>& places)
{
    ArenaFighters all;
    for (const auto& [place, holder] : places)
        all[place] = fighterAt(call, place);
    return all;
}

// ---- What the player is told

void Hall::view(Call& call)
{
    requireOpen(call, arena.feature);
    looking_ = call.uid();
    const ArenaLadder& standing = ladder(call);
    looking_.clear();
    Fortune& his = fortune(call);
    his.beaten = 0;
    const int place = standing.placeOf(call.uid());
    awaitSettlement(call, his);

    const Lord& lord = call.mine<Lord>();
    ArenaSelf me;
    if (arena.abroad) {
        const AvatarLook look = avatarLookOf(lord, true);
        me.fashion_id = look.c, me.wing_id = look.w, me.weapon_id = look.wp;
        me.mounts_id = look.m > 0 ? lord.mount.get() : "";
        me.scores = call.count("KASC");
    } else {
        me.scores = call.count("ASC"), me.scores2 = call.count("ASH");
    }
    me.uid = call.uid(), me.name = lord.name, me.rank = place, me.sword = arenaPower(call, call.uid());
    me.attack_num = triesLeft(call, his), me.buy_num = his.bought;

    ArenaInfo info{.my_info = me,
                   .rank_time = nextSettlement(call, arena) - call.now(),
                   .pk_time = std::max<std::int64_t>(0, his.rested - call.now()),
                   .can_buy = his.bought < rules(call).buy_limit_num,
                   .need_diamond = getPriceByNum(call.tables(), his.bought)};
    (arena.abroad ? info.pk_list : info.list_rank) = fighters(call, offered(call, his));
    if (!arena.abroad) {
        info.refresh_time = std::max<std::int64_t>(0, his.renewed - call.now());
        info.top3.emplace();
        for (int first = 1; first <= 3; ++first)
            info.top3->push_back(fighterAt(call, first));
    }
    call.answer(writeRecord(info));
}

void Hall::refresh(Call& call)
{
    requireOpen(call, arena.feature);
    ladder(call);
    Fortune& his = fortune(call);
    call.require(his.renewed <= call.now(), "msg_code_4");
    his.renewed = call.now() + rules(call).refresh_cool_time;
    offer(call, his);
    call.answer(writeRecord(OtherOpponents{fighters(call, his.offered), rules(call).refresh_cool_time}));
}

void Hall::ranking(Call& call)
{
    constexpr int aPage = 20, mostListed = 100;
    const ArenaLadder& standing = ladder(call);
    const int listed = std::min(mostListed, lastPlace(call, arena));
    ArenaRanking told{.page = call.read<ArenaRankPage>().page.value_or(1),
                      .total_page = (listed + aPage - 1) / aPage,
                      .myRank = standing.placeOf(call.uid())};
    call.require(told.page >= 1 && told.page <= told.total_page);
    for (int place = (told.page - 1) * aPage + 1; place <= std::min(listed, told.page * aPage); ++place) {
        const std::string uid = standing.holderOf(place);
        const Lord& lord = call.of<Lord>(uid);
        ArenaRanked row{{.img = lord.img, .head = lord.head}, uid, lord.name, place, lord.lv,
                        powerAt(call, arena, place)};
        if (place <= 3) {
            const auto admired = standing.admired.find(uid);
            row.gain_admired = admired == standing.admired.end() ? 0 : admired->second;
        }
        told.rank[place] = std::move(row);
    }
    call.answer(writeRecord(told));
}

void Hall::admire(Call& call)
{
    const int place = call.read<OfArenaPlace>().rank;
    fortune(call);
    call.require(place >= 1 && place <= 3);
    call.require(canAdmire(call, arena), "arena_admired_today");
    ArenaLadder& standing = standingLadder(call, arena);
    const Admired admired{rules(call).admired_reward, place, ++standing.admired[standing.holderOf(place)]};
    vq::admire(call, arena, admired);
    call.answer(writeRecord(admired));
}

void Hall::log(Call& call)
{
    ArenaLadder& standing = ladder(call);
    ArenaLog all;
    for (const auto& [bouts, list] : {std::pair(&fortune(call).log, &all.arenaLog),
                                      {&standing.top, &all.top3_log},
                                      {&standing.latest, &all.new10_log}})
        for (const ArenaBout& bout : *bouts)
            list->push_back(told(call, bout));
    call.answer(writeRecord(all));
}

void Hall::buyTry(Call& call)
{
    Fortune& his = fortune(call);
    call.require(his.bought < rules(call).buy_limit_num, "msg_code_804");
    payForTry(call, his.bought++);
    call.answer(writeRecord(ArenaTries{triesLeft(call, his), getPriceByNum(call.tables(), his.bought),
                                       his.bought < rules(call).buy_limit_num}));
}

void Hall::rest(Call& call)
{
    endRest(call, std::exchange(fortune(call).rested, 0));
}

// ---- Settlements

void Hall::awaitSettlement(Call& call, Fortune& his)
{
    if (standingLadder(call, arena).placeOf(call.uid()) > 0 && !std::exchange(his.awaits, true))
        call.later(nextSettlement(call, arena) - call.now(), settlement(arena));
}

// Who hasn't been here for a week is left alone until he comes again.
void Hall::settle(Call& call)
{
    constexpr std::int64_t forgotten = 7 * secondsADay;
    const int place = standingLadder(call, arena).placeOf(call.uid());
    Fortune& his = fortune(call);
    his.awaits = false;
    for (const auto& [id, reward] : arenaRewards(call.tables(), arena))
        if (reward.holds(place)) {
            sendLetter(call, call.uid(),
                       {.subject = "mail_arena_subject",
                        .content = "mail_arena_content",
                        .words = {std::to_string(place), fmt::format("word_{}", arena.feature)},
                        .things = reward.all()});
            if (const auto points = reward.reward.find("ASC"); points != reward.reward.end())
                call.note("arena_score", "", points->second);
        }
    if (place == 1 && !arena.abroad)
        grantTitles(call, "arena_rank", 1);
    if (call.now() - lastSeen(call, call.uid()) < forgotten)
        awaitSettlement(call, his);
}

// ---- Battles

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
    const int place = std::atoi(order.b_id.c_str()), own = standing.placeOf(call.uid());
    const std::string rival = standing.holderOf(place);
    const bool onPodium = !arena.abroad && place >= 1 && place <= 3 && opensPodium(own);
    const auto offered = his.offered.find(place);
    call.require(onPodium || (offered != his.offered.end() && offered->second == rival), "msg_code_817");
    call.require(rival != call.uid(), "arena_tips7");
    call.require(his.rested <= call.now(), "msg_code_4");
    call.require(triesLeft(call, his) > 0, "arena_tips9");
    ++his.used;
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
        awaitSettlement(call, his);
    }
    bout.key = storeBattle(call, fight, freeKey(call, his));
    enterBout(call, arena, bout);
    spreadNews(call, his, bout);
    enter(his, bout);
    if (!his.rival.empty() && !isInvented(his.rival))
        call.as(his.rival, [&](Call& other) {
            enter(fortune(other), bout);
            if (bout.climbed)
                other.push(other.uid(), SOCKET_STP::ARENA_REFRESH, Value::object());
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
    return isRead || (plays(oldest.attacker) && plays(oldest.defender)) ? "" : oldest.key;
}

void Hall::enter(Fortune& his, const ArenaBout& bout)
{
    his.log.push_back(bout);
    if (his.log.size() > mostInLog)
        his.log.erase(his.log.begin());
}

void Hall::scout(Call& call)
{
    const int place = call.read<OfArenaPlace>().rank;
    call.require(place >= 1 && place <= lastPlace(call, arena));
    const BattleSide side = defenceAt(call, arena, place, standingLadder(call, arena).holderOf(place));
    call.answer(scoutReport(side, side.lord["sword"]));
}

struct OfFilm {
    std::string pk_key;
    static void fields(auto& f) { f("pk_key", &OfFilm::pk_key, needed); }
};

// A battle between others is fought when somebody first wants to see it.
std::string Hall::film(Call& call)
{
    const std::string key = call.read<OfFilm>().pk_key;
    ArenaLadder& standing = standingLadder(call, arena);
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

// Who plays is left alone after a few defeats, until he has looked again. Only who is about as strong attacks him, and
// the battle is really fought.
void Hall::attackPlayer(Call& call, Dice& dice, int place)
{
    constexpr int mostDefeats = 3;
    const std::string player = standingLadder(call, arena).holderOf(place), attacker = call.uid();
    const int from = standingLadder(call, arena).placeOf(attacker);
    Fortune& his = call.of<Fortunes>(player).byArena[arena.feature];
    const BattleSide defence = arenaArmy(call, player);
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
        ++his.beaten;
        takePlace(call, arena, attacker, place);
        if (player != looking_)
            call.push(player, SOCKET_STP::ARENA_REFRESH, Value::object());
    }
    enterBout(call, arena, bout);
    enter(his, bout);
}

void addHall(Actions& actions, const ArenaKind& arena)
{
    const auto hall = std::make_shared<Hall>(arena, autoFightOf(actions));
    const auto on = [&](const char* action, void (Hall::*handler)(Call&)) {
        actions.on(action, [hall, handler](Call& call) { (hall.get()->*handler)(call); });
    };
    on(arena.view, &Hall::view);
    on(arena.ranking, &Hall::ranking);
    on(arena.admire, &Hall::admire);
    on(arena.log, &Hall::log);
    on(arena.buyTimes, &Hall::buyTry);
    on(arena.cancelTime, &Hall::rest);
    if (*arena.refresh)
        on(arena.refresh, &Hall::refresh);
    actions.onEnter([hall](Call& call) { hall->fortune(call); });
    addBattleKind(actions, arena.battle,
                  {.opponent = [hall](Call& call, const BattleOrder& order) { return hall->meet(call, order); },
                   .settle = [hall](Call& call, const Fight& fight,
                                    BattleServerResult& result) { hall->fought(call, fight, result); },
                   .army = [hall](Call& call, const BattleOrder& order) { return hall->army(call, order); },
                   .scout = [hall](Call& call) { hall->scout(call); },
                   .storedKey = [hall](Call& call) { return hall->film(call); }});
    actions.job(settlement(arena), [hall](Call& call) { hall->settle(call); });
}

}

void addArenas(Actions& actions)
{
    actions.keep<ArenaPlace>();
    // The chat says five minutes before that the places are about to be paid for.
    actions.onEnter([](Call& call) {
        call.answer({{ArenaTime::block, writeRecord(ArenaTime{.fn = ArenaTime::OPEN,
                                                              .last_time = nextSettlement(call, homeArena) - call.now(),
                                                              .msg = {{"priority", 2}}})}});
    });
    addHall(actions, homeArena);
    addHall(actions, crossArena);
    addShop(actions, {heroArenaShop, hallowArenaShop});
    addShop(actions, {itemCrossArenaShop});

    // Stands where he belongs, and has coins for the shops.
    actions.prepared("gladiator", [](Call& call) {
        call.begin("lord60");
        for (const ArenaKind& arena : {homeArena, crossArena}) {
            int place = 1;
            while (double(powerAt(call, arena, place)) > 0.85 * double(arenaPower(call, call.uid())))
                ++place;
            takePlace(call, arena, call.uid(), place);
        }
        call.grant({{"ASC", 3000}, {"ASH", 9000}, {"KASC", 600}, {"D", 500}});
    });
    // Stands higher than he can hold.
    actions.prepared("champion", [](Call& call) {
        call.begin("gladiator");
        takePlace(call, homeArena, call.uid(), 2);
    });
}

}
