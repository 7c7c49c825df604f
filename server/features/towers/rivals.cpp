/*
 * Keeps one ladder of tower climbers for the whole server and, for each floor, up to two filmed
 * battles, the best and the latest. Readers reach the ladder through ladderOf, which fills it with
 * invented lords and lets them climb on before anybody looks. A player's win comes in through
 * enterClimb, which moves him on the ladder first, then files his battle and decides whether the
 * kingdom hears of it. Films of invented lords start as mere entries, and keyOfFilm has them
 * fought on demand.
 */
#include "server/features/towers/rivals.h"

#include "server/engine/page.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "server/features/invented_lords/lords.h"

namespace vq::server
{

namespace
{

constexpr auto latestVideo = "latest";

// ---- The ranking

struct Standing {
    std::string uid;
    int tower = 0, floor = 0;
    bool invented = false;

    // Pairs compare the tower first, so (3, 1) is higher than (2, 30).
    std::pair<int, int> height() const { return {tower, floor}; }

    static void fields(auto& f)
    {
        f("uid", &Standing::uid);
        f("tower", &Standing::tower);
        f("floor", &Standing::floor);
        f("invented", &Standing::invented);
    }
};

// The highest first, and of two on one floor he who was there before.
struct TowerLadder {
    static constexpr auto block = "towerLadder";

    std::vector<Standing> standings;
    static void fields(auto& f) { f("standings", &TowerLadder::standings); }

    // Takes out the lord's old entry, so that each has one, then searches for his new place, which
    // needs the list sorted from the highest down. upper_bound passes over equals: with (3, 5),
    // (2, 9) and (2, 4) there, a new (2, 9) becomes third. It doesn't compare with the old height;
    // callers do, or a repeated floor would cost a lord his place among equals.
    void put(Standing standing)
    {
        std::erase_if(standings, [&](const Standing& it) { return it.uid == standing.uid; });
        standings.insert(std::ranges::upper_bound(standings, standing.height(), std::greater(), &Standing::height),
                         std::move(standing));
    }
};

// The next floor of the stairs, at the hardest.
std::optional<TowerFloor> floorAbove(Tables& tables, const Standing& standing)
{
    const auto floor = [&](int tower, int lv) {
        return getLvInfo(tables, fmt::format("DG{}", tower), lv, hardestClimb);
    };
    const auto next = floor(standing.tower, standing.floor + 1);
    // Past a tower's last floor the way leads to the first floor of the next tower; past the last
    // tower the result is empty.
    return next ? next : floor(standing.tower + 1, 1);
}

// An invented lord climbs as far as his army surely wins. The very top is left to players.
void climb(Call& call, Dice&)
{
    constexpr double sure = 0.6;         // of his power, in a floor's
    constexpr std::pair highest{12, 25}; // tower and floor
    const double strength = sure * double(call.mine<Lord>().sword);
    // Not through ladderOf, which calls climb itself and would never come to an end on an empty
    // ladder.
    TowerLadder& ladder = call.shared<TowerLadder>();
    const auto own = std::ranges::find(ladder.standings, call.uid(), &Standing::uid);
    // A newcomer starts below the first floor of the first tower. If even that is too hard for
    // him, he isn't entered at all.
    const Standing before = own == ladder.standings.end() ? Standing{call.uid(), 1, 0, true} : *own;
    Standing now = before;
    while (now.height() < highest) {
        const auto next = floorAbove(call.tables(), now);
        // A sword of 50,000 counts as 30,000 here, so he passes floors of up to that power and
        // stops before the first stronger one.
        if (!next || double(next->power) > strength)
            break;
        now.tower = next->tower->name, now.floor = next->lv;
    }
    if (now.height() > before.height())
        ladder.put(std::move(now));
}

const Pastime climbing{.name = "towers", .timesADay = 2, .turn = climb};

TowerLadder& ladderOf(Call& call)
{
    TowerLadder& ladder = call.shared<TowerLadder>();
    if (ladder.standings.empty())
        for (const std::string& uid : inventedLords())
            call.as(uid, [](Call& his) {
                // climb takes dice only because a Pastime's turn does; it doesn't roll them, so
                // the seed doesn't matter.
                Dice dice(0);
                climb(his, dice);
            });
    catchUp(call, climbing);
    return ladder;
}

Climber climberOf(Call& call, const std::string& uid)
{
    const Lord& lord = call.of<Lord>(uid);
    return {{.img = lord.img, .head = lord.head}, lord.name};
}

TowerRanking ranking(Call& call, const TowerRankPage& asked)
{
    const auto& standings = ladderOf(call).standings;
    const Page page = rankedPage(call, asked.page.value_or(1), standings.size());
    TowerRanking told{.page = page.number, .max_page = page.pages};
    for (int rank = page.first; rank <= page.last; ++rank) {
        // Ranks count from 1, places in the vector from 0.
        const Standing& it = standings[std::size_t(rank - 1)];
        const Lord& lord = call.of<Lord>(it.uid);
        told.rank_list[rank] = {climberOf(call, it.uid),       it.uid,  lord.lv, lord.sword,
                                fmt::format("DG{}", it.tower), it.floor};
    }
    told.my_rank = towerRankOf(call, call.uid());
    return told;
}

// ---- Videos

struct Film {
    std::string uid;
    int dc_lv = easiestClimb;
    std::int64_t sword = 0;
    bool stored = false; // that of an invented lord is fought when somebody first wants to see it

    // The harder climb wins, and at equal difficulty the weaker lord, hence the minus: a sword of
    // 5,000 beats one of 9,000. An equal film doesn't beat the one that is there.
    bool beats(const Film& other) const { return std::pair(dc_lv, -sword) > std::pair(other.dc_lv, -other.sword); }

    static void fields(auto& f)
    {
        f("uid", &Film::uid);
        f("dc_lv", &Film::dc_lv);
        f("sword", &Film::sword);
        f("stored", &Film::stored);
    }
};

struct FloorFilms {
    static constexpr auto block = "floorFilms";

    std::map<std::string, Film> byKind;
    static void fields(auto& f) { f("byKind", &FloorFilms::byKind); }
};

std::string filmKey(const TowerRow& tower, int floor, const std::string& kind)
{
    // keyOfFilm and enterClimb both store under this key, so they must go on building it the same
    // way.
    return floorKey(tower.id(), floor) + " " + kind;
}

// Until players do better, they are those of the invented lords who have only just passed the floor.
std::map<std::string, Film>& filmsOf(Call& call, const TowerRow& tower, int floor)
{
    auto& films = call.of<FloorFilms>("floor " + floorKey(tower.id(), floor)).byKind;
    if (!films.empty())
        return films;
    const auto& standings = ladderOf(call).standings;
    // Goes from the bottom of the ladder upwards. For floor 5 of tower 2, with invented lords at
    // (1, 20), (2, 5) and (2, 8) from below, the second gives the best film and the third the
    // latest. If none has come so far, the floor stays without films and the next call searches
    // again.
    for (auto it = standings.rbegin(); it != standings.rend() && films.size() < 2; ++it)
        if (it->invented && it->height() >= std::pair(tower.name, floor)) {
            // Settled before films[...] adds the entry, since kind and difficulty both depend on
            // it.
            const bool isBest = films.empty();
            films[isBest ? bestVideo : latestVideo] = {it->uid, isBest ? hardestClimb : easiestClimb + 1,
                                                       call.of<Lord>(it->uid).sword};
        }
    return films;
}

// He has won this floor, so he wins it again, if not at the first try.
Fight inventedWin(Call& call, const AutoFight& fightOut, const TowerFloor& floor, const std::string& lord)
{
    constexpr std::size_t mostTries = 40;
    const BattleSide own = call.as(lord, [](Call& his) { return armyOf(his, FormationProxyType::PRESET); });
    // The same guards that guardsOfFloor sets against a player.
    const BattleSide guards{.teams = enemyTeams(call.tables(), hostOf(call.tables(), floor)),
                            .lord = {{"sword", floor.power}}};
    Fight fight;
    // Seeds 1 to 40 are tried in turn and the first victory is kept; if none of them wins, the
    // request is refused.
    for (std::size_t seed = 1; !fight.won(); ++seed) {
        call.require(seed <= mostTries, "battle_not_stored");
        fight = fightOut(call, startOf(BattleType::pveDnf, own, guards, seed));
    }
    return fight;
}

TowerFloor floorNamed(Call& call, const std::string& tower, int number)
{
    // The difficulty doesn't matter here: callers want only the tower's row, and a refusal if
    // there is no such floor.
    const auto floor = getLvInfo(call.tables(), tower, number, easiestClimb);
    call.require(floor.has_value());
    return *floor;
}

FloorVideos videosOf(Call& call, const OfFloor& asked)
{
    FloorVideos videos;
    for (const auto& [kind, film] : filmsOf(call, *floorNamed(call, asked.dnf_type, asked.lv).tower, asked.lv))
        videos[kind] = climberOf(call, film.uid);
    return videos;
}

struct OfFilm {
    std::string dnf_id, video_type = bestVideo;
    int lv = 1;

    static void fields(auto& f)
    {
        f("dnf_id", &OfFilm::dnf_id, needed);
        f("lv", &OfFilm::lv, needed);
        f("video_type", &OfFilm::video_type);
    }
};

std::string keyOfFilm(Call& call, const AutoFight& fightOut)
{
    const auto asked = call.read<OfFilm>();
    const TowerRow& tower = *floorNamed(call, asked.dnf_id, asked.lv).tower;
    auto& films = filmsOf(call, tower, asked.lv);
    call.require(films.contains(asked.video_type), "battle_not_stored");
    const std::string key = filmKey(tower, asked.lv, asked.video_type);
    // Only the first request has the battle fought, at the film's own difficulty; later ones just
    // get the key. Players' films come in already marked as stored.
    if (Film& film = films.at(asked.video_type); !std::exchange(film.stored, true))
        storeBattle(call,
                    inventedWin(call, fightOut, *getLvInfo(call.tables(), tower.id(), asked.lv, film.dc_lv), film.uid),
                    key);
    return key;
}

// ---- A won floor

bool isHighest(Call& call)
{
    const auto& standings = ladderOf(call).standings;
    return !standings.empty() && standings.front().uid == call.uid();
}

// Whether nobody else has come so far.
bool isAloneOn(Call& call, const TowerRow& tower, int floor)
{
    return std::ranges::none_of(ladderOf(call).standings, [&](const Standing& it) {
        // Those who have climbed past the floor count as well, not only those who stand on it.
        return it.uid != call.uid() && it.height() >= std::pair(tower.name, floor);
    });
}

}

void enterStanding(Call& call, const TowerRow& tower, int floor)
{
    TowerLadder& ladder = ladderOf(call);
    const auto own = std::ranges::find(ladder.standings, call.uid(), &Standing::uid);
    // Winning a lower floor or the same one again changes nothing, so he keeps his place before
    // those who reached it later.
    if (own == ladder.standings.end() || own->height() < std::pair(tower.name, floor))
        ladder.put({call.uid(), tower.name, floor});
}

void enterClimb(Call& call, const TowerFloor& floor, const Fight& fight)
{
    // Has to be asked before enterStanding moves him, or nobody would ever be seen to take the
    // lead.
    const bool wasHighest = isHighest(call);
    enterStanding(call, *floor.tower, floor.lv);
    auto& films = filmsOf(call, *floor.tower, floor.lv);
    const Film film{call.uid(), floor.dc_lv, fight.start["lord"]["1"].value("sword", std::int64_t(0)), true};
    const bool isBest = !films.contains(bestVideo) || film.beats(films.at(bestVideo));
    // A film that isn't better replaces the latest one, whatever that was; a better one replaces
    // the best, which doesn't move down to latest.
    const char* kind = isBest ? bestVideo : latestVideo;
    films[kind] = film;
    storeBattle(call, fight, filmKey(*floor.tower, floor.lv, kind));

    // The kingdom hears of a top that nobody has reached before, of who has passed all others, and of a better climb.
    using enum SYSTEM_MSG_TYPE;
    const bool isTop = floor.lv == getMaxLvByType(call.tables(), floor.tower->id());
    if ((isTop && isBest) || (isHighest(call) && !wasHighest))
        raiseNotice(call, {.type = isTop && isAloneOn(call, *floor.tower, floor.lv) ? DUNGEON_DNF_1ST_CLEAR
                                   : isHighest(call) && !wasHighest                 ? DUNGEON_DNF_RANK_1ST_CLEAR
                                                                                    : DUNGEON_DNF_BEST_CLEAR,
                           .fields = {{"dnf_type", floor.tower->id()}, {"dnf_lv", floor.lv}, {"dc_lv", floor.dc_lv}}});
}

FloorRecord rivalsOn(Call& call, const TowerRow& tower, int floor)
{
    constexpr std::size_t mostShown = 3;
    FloorRecord record{.video = !filmsOf(call, tower, floor).empty()};
    // The ladder's order decides who is shown: the three who have stood on this floor longest.
    for (const Standing& it : ladderOf(call).standings)
        if (it.height() == std::pair(tower.name, floor) && it.uid != call.uid() && record.group.size() < mostShown)
            record.group.push_back(climberOf(call, it.uid));
    return record;
}

int towerRankOf(Call& call, const std::string& uid)
{
    const auto& standings = ladderOf(call).standings;
    const auto own = std::ranges::find(standings, uid, &Standing::uid);
    return own == standings.end() ? 0 : int(own - standings.begin()) + 1;
}

std::map<std::string, int> towersClimbed(Call& call)
{
    std::map<std::string, int> climbed;
    // A tower counts only from its last floor on: with 30 floors in tower 3, a lord on floor 10
    // has climbed 2, and on floor 30 he has 3. Lords without a standing are missing from the map.
    for (const Standing& it : ladderOf(call).standings)
        climbed[it.uid] = it.tower - (it.floor < getMaxLvByType(call.tables(), fmt::format("DG{}", it.tower)));
    return climbed;
}

std::function<std::string(Call&)> addTowerRivals(Actions& actions)
{
    actions.on(action::rankClimbers, ranking);
    actions.on(action::viewFloorVideos, videosOf);
    // addTowers passes this on as the battle kind's storedKey.
    return [fightOut = autoFightOf(actions)](Call& call) { return keyOfFilm(call, fightOut); };
}

}
