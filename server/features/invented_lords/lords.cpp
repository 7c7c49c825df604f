#include "server/features/invented_lords/lords.h"

#include "core/days.h"

#include "hero/rules/growth.h"
#include "hero/rules/team.h"
#include "lord/rules/power.h"
#include "server/engine/actions.h"
#include "server/features/invented_lords/nature.h"

namespace vq::server
{

namespace
{

// Men and women take turns.
constexpr std::array givenNames{"Aldric",   "Brenna", "Cedran",  "Dorothea", "Edwin",   "Fiora",  "Gawen",   "Hilda",
                                "Jorund",   "Isolde", "Kestrel", "Maelis",   "Leofric", "Oriana", "Norbert", "Quenby",
                                "Percival", "Rowena", "Sigmar",  "Tamsin",   "Ulric",   "Vesna",  "Wilmot",  "Ysolda"};
constexpr std::array mensLooks{1001, 3001};
constexpr int womensLook = 2001;
// The first ten live here, and three in each of the neighbouring worlds.
constexpr std::array houses{"Ashford",  "Briar",    "Crane",     "Dunmoor",     "Elmstead", "Falconer", "Greyhill",
                            "Hawthorn", "Ironwood", "Larkspur",  "Mossgrove",   "Netherby", "Oakshott", "Pennywell",
                            "Quarrier", "Ravensby", "Stonewell", "Thistledown", "Underhill"};
constexpr std::size_t housesHere = 10, housesAbroad = 3;
static_assert(housesHere + housesAbroad * (worlds - 1) == houses.size());

std::size_t housesIn(int world)
{
    return world == homeWorld ? housesHere : housesAbroad;
}

struct Place {
    int number = 0, world = 0;
};
Place placeOf(std::string_view uid)
{
    Place place;
    const char* end = uid.data() + uid.size();
    const char* line = std::from_chars(uid.data(), end, place.number).ptr;
    if (line != end)
        std::from_chars(line + 1, end, place.world);
    return place;
}

struct WorldAge {
    static constexpr auto block = "worldAge";

    std::int64_t opening = 0;
    std::int64_t grown = -1; // the day, from 0, for which the lords have grown

    static void fields(auto& f)
    {
        f("opening", &WorldAge::opening);
        f("grown", &WorldAge::grown);
    }
};

struct Strengths {
    static constexpr auto block = "strengths";

    std::map<std::string, std::int64_t> heroes; // of every lord, by uid
    std::map<int, std::int64_t> besides;        // what an invented lord's power counts beside his heroes, by level

    static void fields(auto& f)
    {
        f("heroes", &Strengths::heroes);
        f("besides", &Strengths::besides);
    }
};

// What the list of all says of a player's heroes.
struct Weighed {
    static constexpr auto block = "weighed";

    std::int64_t heroes = -1;
    static void fields(auto& f) { f("heroes", &Weighed::heroes); }
};

// How far lords get who play for an hour a day.
int levelAfter(double days)
{
    constexpr std::array<std::pair<double, double>, 12> road{{{0, 1},
                                                              {0.2, 12},
                                                              {1, 21},
                                                              {3, 26},
                                                              {5, 30},
                                                              {10, 39},
                                                              {20, 52},
                                                              {30, 60},
                                                              {60, 74},
                                                              {180, 90},
                                                              {365, 100},
                                                              {1000, 110}}};
    const auto next = std::ranges::upper_bound(road, days, {}, &std::pair<double, double>::first);
    if (next == road.end())
        return int(road.back().second);
    const auto& [fromDay, from] = next[-1];
    return int(from + (next->second - from) * (days - fromDay) / (next->first - fromDay));
}

void invent(Call& call)
{
    call.shared<WorldAge>().opening = call.now();
    std::size_t firstHouse = 0;
    for (int world = homeWorld; world < homeWorld + worlds; firstHouse += housesIn(world++)) {
        std::size_t number = 0;
        for (const std::string& uid : inventedLords(world)) {
            // Neighbours in a list are of different houses.
            const std::size_t name = number % givenNames.size(), turn = number / givenNames.size();
            Lord& lord = call.of<Lord>(uid);
            lord.uid = uid;
            lord.name =
                fmt::format("{} {}", givenNames[name], houses[firstHouse + (turn + 3 * name) % housesIn(world)]);
            lord.head = lord.fashion = name % 2 == 1 ? womensLook : mensLooks[diceOf(uid, "looks").roll(2)];
            ++number;
        }
    }
}

using KnownPowers = std::map<std::pair<std::string, int>, std::int64_t>; // by hero and level

// Hundreds of lords share a few heroes, so each is worked out once.
std::int64_t powerOfHeroes(Tables& tables, const std::string& lord, int level, KnownPowers& known)
{
    std::int64_t sum = 0;
    for (const Companion& companion : companionsOf(tables, lord, level)) {
        if (companion.slot == 0)
            continue;
        const auto [power, isNew] = known.try_emplace({companion.id, companion.lv});
        if (isNew)
            power->second = grownHero(tables, companion.id, companion.lv).sword;
        sum += power->second;
    }
    return sum;
}

// Gear and castle are the same for all of one level, so one of them is made whole and the others go by him.
std::int64_t powerBesides(Call& call, const std::string& lord)
{
    const auto [known, isNew] = call.shared<Strengths>().besides.try_emplace(call.of<Lord>(lord).lv);
    if (isNew)
        known->second = call.as(lord, [](Call& his) {
            makeWhole(his);
            return swordOf(his) - heroesStrength(his);
        });
    return known->second;
}

// All of them rise once a day, when somebody is there to see it.
void rise(Call& call)
{
    WorldAge& age = call.shared<WorldAge>();
    const std::int64_t today = (call.now() - age.opening) / secondsADay;
    if (std::exchange(age.grown, today) == today)
        return;
    KnownPowers known;
    for (int world = homeWorld; world < homeWorld + worlds; ++world)
        for (const std::string& uid : inventedLords(world)) {
            Lord& lord = call.of<Lord>(uid);
            const int level = levelAfter(double(today + 1) * zealOf(uid));
            if (lord.sword > 0 && level == lord.lv)
                continue;
            lord.lv = level;
            const std::int64_t heroes = call.shared<Strengths>().heroes[uid] =
                powerOfHeroes(call.tables(), uid, level, known);
            lord.sword = heroes + powerBesides(call, uid);
        }
}

// Follows every request, so the list of all is opened only when there is something to write.
void weighHeroes(Call& call)
{
    const std::int64_t heroes = heroesStrength(call);
    if (std::exchange(call.mine<Weighed>().heroes, heroes) != heroes)
        call.shared<Strengths>().heroes[call.uid()] = heroes;
}

}

std::vector<std::string> inventedLords(int world)
{
    std::vector<std::string> uids;
    for (std::size_t number = 1; number <= givenNames.size() * housesIn(world); ++number)
        uids.push_back(fmt::format("{}_{}", number, world));
    return uids;
}

bool isInvented(std::string_view uid)
{
    const Place place = placeOf(uid); // accounts have higher numbers
    return place.number >= 1 && place.number <= int(givenNames.size() * housesIn(place.world));
}

double zealOf(std::string_view lord)
{
    constexpr double least = 0.05, most = 10; // half of them play less than three quarters of an hour a day
    const Place place = placeOf(lord);
    return least * std::pow(most / least, place.number / double(givenNames.size() * housesIn(place.world)));
}

std::vector<Match> lordsAbout(Call& call, std::int64_t heroes, std::size_t count, Among among)
{
    std::vector<Match> all;
    for (const auto& [uid, power] : call.shared<Strengths>().heroes)
        if (uid != call.uid() && livesHere(uid) && power > 0 && (among == Among::everybody || isInvented(uid)))
            all.push_back({uid, power});
    std::ranges::stable_sort(all, {}, [&](const Match& match) { return std::abs(match.heroes - heroes); });
    all.resize(std::min(all.size(), count));
    return all;
}

std::int64_t heroesOf(Call& call, const std::string& uid)
{
    const auto& all = call.shared<Strengths>().heroes;
    const auto found = all.find(uid);
    return found == all.end() ? 0 : found->second;
}

std::int64_t worldOpening(Call& call)
{
    return call.shared<WorldAge>().opening;
}

void ageWorld(Call& call, int days)
{
    std::int64_t& opening = call.shared<WorldAge>().opening;
    opening = std::min(opening, call.now() - days * secondsADay);
    rise(call);
}

void addInventedLords(Actions& actions)
{
    actions.newWorld([](Call& call) {
        invent(call);
        rise(call);
    });
    actions.beforeEach(rise);
    actions.beforeEach(noteVisit);
    actions.afterEach(weighHeroes);
}

}
