// Fights thousands of battles between teams of equal strength and tells how they go: how long they last, whether the
// first loss decides them, and how each hero and each soldier class fares. For whoever tunes content/tables.
//
//     battle-balance [CONTENT]     CONTENT, the folder that holds "tables", is the source's own unless told otherwise

#include "core/table_files.h"
#include "core/tables.h"
#include "hero/rules/team.h"
#include "places.h"
#include "sim/battle.h"

#include <atomic>
#include <fstream>
#include <random>
#include <thread>

using namespace vq;
using namespace vq::sim;

namespace
{

// How far the teams have come.
constexpr int stages[] = {1, 20, 50, 80, 110};

// The winner is compared with 1 and 2, the numbers of the camps. firstHeroLost stays 0 when no
// hero falls.
struct Outcome {
    double seconds = 0;
    int winner = 0;
    int firstHeroLost = 0; // the camp
};

// Builds the record of each hero at each of the stages once, so that thousands of battles needn't
// do it again. After construction it is only read, through const methods, which lets all threads
// share one Arena.
class Arena
{
public:
    explicit Arena(const std::filesystem::path& content) : tables_(tablesIn(content / "tables"))
    {
        Packs packs;
        packs.open(content);
        Tables tables(packs);
        for (const auto& [id, kind] : tables.get<HeroKind>()) {
            if (kind.sort != 1)
                continue;
            heroes_.push_back(id);
            soldierClass_[id] = kind.soldier_type.at(0);
            // Records exist only for the levels in stages. Asking camp() for another level makes
            // teams_.at throw, so a new level has to be added there first.
            for (const int level : stages)
                teams_[{id, level}] = heroTeam(tables, grownHero(tables, id, level), 1);
        }
    }

    const std::vector<std::string>& heroes() const { return heroes_; }
    int soldierClass(const std::string& hero) const { return soldierClass_.at(hero); }

    // Teams as the server would send them, those who strike from close in front.
    Value camp(std::vector<std::string> side, int level) const
    {
        // The partition is stable, so within the close and the far group the order of the side is
        // kept. Far, close, far becomes close, far, far.
        std::stable_partition(side.begin(), side.end(), [&](const std::string& hero) { return strikesClose(hero); });
        Value teams = Value::array();
        for (const std::string& hero : side) {
            teams.push_back(teams_.at({hero, level}));
            // The size already counts the team just added, so positions start at 1.
            teams.back()["team_pos"] = teams.size();
        }
        return teams;
    }

    Outcome fight(const Value& camp1, const Value& camp2, int seed) const
    {
        Battle battle(tables_, readStartData({{"campList", {{"1", camp1}, {"2", camp2}}},
                                              {"seed", seed},
                                              {"pk_type", static_cast<int>(BattleType::pvpArena)}}));
        Outcome outcome;
        while (!battle.state().over) {
            battle.mainLoop();
            // The search runs after each step until it finds a loss, and then never again. If both
            // camps lose their first hero within the same step, camp 1 is the one noted.
            for (int camp = 0; camp < 2 && !outcome.firstHeroLost; ++camp)
                for (const auto& team : battle.state().statistics.camps[camp])
                    if (team.heroDead)
                        outcome.firstHeroLost = camp + 1;
        }
        outcome.seconds = battle.state().frameIndex * stepTime;
        outcome.winner = battle.state().statistics.winner;
        return outcome;
    }

private:
    bool strikesClose(const std::string& hero) const { return tables_.heroes.at(hero).ranH <= 4; }

    BattleTables tables_;
    std::vector<std::string> heroes_;
    std::map<std::string, int> soldierClass_;
    std::map<std::pair<std::string, int>, Value> teams_; // by hero and level
};

// Runs work(0) ... work(count - 1) on all cores.
void spread(int count, const std::function<void(int)>& work)
{
    // Threads draw the next number from one counter, so a long battle holds up only its own
    // thread. The workers are declared after the counter and thus joined before it goes, which is
    // also why spread returns only when all the work is done. No exception may leave work, as that
    // would end the program.
    std::atomic<int> next = 0;
    std::vector<std::jthread> workers;
    // hardware_concurrency may be 0 when the number of cores is unknown, and one thread is needed
    // at least.
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        workers.emplace_back([&] {
            for (int n; (n = next++) < count;)
                work(n);
        });
}

struct Tally {
    int won = 0, fought = 0;
    double share() const { return fought ? 100.0 * won / fought : 0; }
};

// Random teams of equal stage.
void teamsOfEqualStage(const Arena& arena)
{
    constexpr int battles = 2000; // a level
    std::map<std::string, Tally> heroes;
    fmt::print("{:>5} {:>4} {:>4} {:>4} {:>5} {:>6} {:>7} {:>13} {:>18}\n", "level", "10%", "half", "90%", "<60 s",
               ">120 s", "time up", "camp 1 wins %", "first loss loses %");
    for (const int stage : stages) {
        std::vector<Outcome> outcomes(battles);
        std::vector<std::array<std::vector<std::string>, 2>> sides(battles);
        spread(battles, [&](int n) {
            // Seeded by the battle's number alone, so each stage sees the same 2000 pairings, and
            // differences between the rows come from the level.
            std::mt19937 random(n);
            std::vector<std::string> pool = arena.heroes();
            std::shuffle(pool.begin(), pool.end(), random);
            // Sides of 4, 5 or 6 in turn. Both are cut from one shuffled pool, so no hero stands
            // in both camps, and the pool must hold at least 12.
            const int size = 4 + n % 3;
            for (int camp = 0; camp < 2; ++camp)
                sides[n][camp].assign(pool.begin() + camp * size, pool.begin() + (camp + 1) * size);
            // Each battle writes only to its own places in outcomes and sides, which are sized
            // beforehand, so no lock is needed. The tallies are summed up later on one thread.
            outcomes[n] = arena.fight(arena.camp(sides[n][0], stage), arena.camp(sides[n][1], stage), n);
        });
        std::vector<double> seconds;
        Tally camp1, loss;
        int quick = 0, slow = 0, timeUp = 0;
        for (int n = 0; n < battles; ++n) {
            const Outcome& outcome = outcomes[n];
            seconds.push_back(outcome.seconds);
            quick += outcome.seconds < 60;
            // The columns overlap: a battle of 180 seconds counts as slow and as timeUp.
            slow += outcome.seconds > 120;
            timeUp += outcome.seconds > 179;
            camp1.won += outcome.winner == 1, ++camp1.fought;
            // Here "won" means that the first loss did decide: with the first hero lost by camp 1
            // and camp 2 winning, it goes up. Battles without a loss are left out of the share.
            if (outcome.firstHeroLost)
                loss.won += outcome.winner != outcome.firstHeroLost, ++loss.fought;
            for (int camp = 0; camp < 2; ++camp)
                for (const std::string& hero : sides[n][camp])
                    heroes[hero].won += outcome.winner == camp + 1, ++heroes[hero].fought;
        }
        // Sorted, the times at places 200, 1000 and 1800 of 2000 give the 10%, half and 90%
        // columns.
        std::sort(seconds.begin(), seconds.end());
        fmt::print("{:>5} {:>4.0f} {:>4.0f} {:>4.0f} {:>4.0f}% {:>5.0f}% {:>6.1f}% {:>13.0f} {:>18.0f}\n", stage,
                   seconds[battles / 10], seconds[battles / 2], seconds[battles * 9 / 10], 100.0 * quick / battles,
                   100.0 * slow / battles, 100.0 * timeUp / battles, camp1.share(), loss.share());
    }
    std::vector<std::pair<double, std::string>> order;
    for (const auto& [hero, tally] : heroes)
        order.emplace_back(tally.share(), hero);
    // Sorting through reverse iterators puts the highest share first.
    std::sort(order.rbegin(), order.rend());
    fmt::print("\nheroes by battles won, %:");
    for (const auto& [share, hero] : order)
        fmt::print(" {} {:.0f}", hero, share);
    fmt::print("\n");
}

// Armies whose heroes all lead the same class of soldiers.
void soldierClasses(const Arena& arena)
{
    constexpr int battles = 100; // a pair of classes
    constexpr const char* names[] = {"footman", "bowman", "cavalryman", "magicman", "pikeman"};
    // Shared by all threads without a lock. Each n is a different pair of attacking and defending
    // class, and so writes to tallies that no other n touches.
    std::array<std::array<std::array<Tally, 2>, 5>, 5> won{}; // by class, class and whether it attacks or defends
    spread(25, [&](int n) {
        // Runs through all 25 pairs: n = 7 has class 2 attack class 3, which fills won[1][2][0]
        // and won[2][1][1].
        const int classes[2] = {n / 5 + 1, n % 5 + 1};
        std::mt19937 random(n);
        for (int i = 0; i < battles; ++i) {
            std::array<Value, 2> camps{Value::array(), Value::array()};
            for (int camp = 0; camp < 2; ++camp) {
                std::vector<std::string> side = arena.heroes();
                std::erase_if(side, [&](const std::string& hero) { return arena.soldierClass(hero) != classes[camp]; });
                std::shuffle(side.begin(), side.end(), random);
                // Each class needs at least four heroes. With fewer, resize would add empty names,
                // for which there is no team.
                side.resize(4);
                // Both camps take the same stage, and the five stages take turns, so each gets 20
                // of the 100 battles.
                camps[camp] = arena.camp(side, stages[i % std::size(stages)]);
            }
            const int winner = arena.fight(camps[0], camps[1], i).winner;
            // One battle counts twice, for the attacker's class in its row and for the defender's
            // class in its own.
            Tally &attack = won[classes[0] - 1][classes[1] - 1][0], &defence = won[classes[1] - 1][classes[0] - 1][1];
            attack.won += winner == 1, ++attack.fought;
            defence.won += winner == 2, ++defence.fought;
        }
    });
    fmt::print("\nbattles that the row's soldiers win against the column's, %, attacking / defending\n{:>10}", "");
    for (const char* name : names)
        fmt::print(" {:>10}", name);
    for (int row = 0; row < 5; ++row) {
        fmt::print("\n{:>10}", names[row]);
        for (int column = 0; column < 5; ++column)
            fmt::print("  {:>3.0f} / {:>3.0f}", won[row][column][0].share(), won[row][column][1].share());
    }
    fmt::print("\n");
}

}

int main(int count, char** arguments)
try {
    const Arena arena(count > 1 ? arguments[1] : inSource("content").string());
    teamsOfEqualStage(arena);
    soldierClasses(arena);
} catch (const std::exception& error) {
    fmt::print(stderr, "battle-balance: {}\n", error.what());
    return 2;
}
