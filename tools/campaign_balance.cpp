// Sends armies of random heroes against every stage of the campaign. One of the stage's recommended power should win
// eight times in ten, and one of 70 % of it seldom.
//
//     campaign-balance         tells how often they win, chapter by chapter
//     campaign-balance tune    finds the might with which it would be so, as a list for each stage table
//     campaign-balance usual   tells the power that players usually have at each level
//     campaign-balance towers [tune]   the first two for the towers' floors

#include "campaign/rules/stages.h"
#include "core/table_files.h"
#include "hero/rules/team.h"
#include "places.h"
#include "sim/battle.h"
#include "tower/rules/floors.h"

#include <atomic>
#include <fmt/ranges.h>
#include <numeric>
#include <random>
#include <thread>

using namespace vq;

namespace
{

constexpr int armiesAStage = 30, topLevel = 100;
constexpr double wantedWins = 0.8, weakShare = 0.7;

struct Team {
    Value record;
    std::int64_t power = 0;
};

class Trial
{
public:
    explicit Trial(const std::filesystem::path& content) : fights_(tablesIn(content / "tables"))
    {
        packs_.open(content);
        for (const auto& [id, kind] : tables.get<HeroKind>()) {
            if (kind.sort != 1)
                continue;
            (kind.ran_h <= 4 ? close_ : far_).push_back(id);
            for (int level = 1; level <= topLevel; ++level) {
                Hero hero = grownHero(tables, id, level);
                hero.soldier_num = std::min(level, hero.soldier_num); // a young city has few
                teams_[id].push_back({heroTeam(tables, hero, 1), hero.sword});
            }
        }
    }

    std::int64_t usualPower(int level)
    {
        std::int64_t sum = 0;
        for (const auto& [id, levels] : teams_)
            sum += levels[std::size_t(level - 1)].power;
        return sum * getCurFmtCount(tables, level, 0) / std::ssize(teams_);
    }

    // The share of battles that armies of this power win.
    double wins(const EnemyHost& host, double power, int armies = armiesAStage, int firstSeed = 1)
    {
        const Value enemy = enemyTeams(tables, host);
        int won = 0;
        for (int seed = firstSeed; seed < firstSeed + armies; ++seed) {
            // As in the arena, heroes use their skills by themselves.
            sim::Battle battle(fights_, sim::readStartData({{"campList", {{"1", army(power, seed)}, {"2", enemy}}},
                                                            {"seed", seed},
                                                            {"pk_type", int(sim::BattleType::pvpArena)}}));
            while (!battle.state().over)
                battle.mainLoop();
            won += battle.state().statistics.winner == 1;
        }
        return double(won) / armies;
    }

    double fittingMight(const StageRow& stage)
    {
        EnemyHost host = stage.host;
        return fit([&](double might) { return host.might = might, wins(host, double(stage.power)); });
    }

    // A floor has one might for its three difficulties, so each meets a third of the armies.
    double wins(const TowerRow& tower, int number, double share, int firstSeed)
    {
        constexpr int armies = armiesAStage / hardestClimb;
        double sum = 0;
        for (int difficulty = easiestClimb; difficulty <= hardestClimb; ++difficulty, firstSeed += armies) {
            TowerFloor floor = *getLvInfo(tables, tower.id(), number, difficulty);
            floor.tower = &tower;
            sum += wins(hostOf(tables, floor), share * double(floor.power), armies, firstSeed);
        }
        return sum / hardestClimb;
    }

    double fittingMight(TowerRow tower, int floor)
    {
        return fit(
            [&](double might) { return tower.mights[std::size_t(floor - 1)] = might, wins(tower, floor, 1, 1); });
    }

private:
    static double fit(FunctionRef<double(double might)> winsAgainst)
    {
        double weak = 0.3, strong = 2.4;
        for (int step = 0; step < 7; ++step) {
            const double might = std::sqrt(weak * strong);
            (winsAgainst(might) >= wantedWins - 1e-9 ? weak : strong) = might;
        }
        return weak;
    }

    // Heroes join and rise one by one until they have the power; every second one strikes from close and stands in
    // front.
    Value army(double power, int seed)
    {
        constexpr std::size_t slots[] = {2, 5, 1, 6, 3, 4};
        std::mt19937 dice{unsigned(seed)};
        std::vector<std::string> kinds[] = {close_, far_};
        for (auto& kind : kinds)
            std::ranges::shuffle(kind, dice);
        std::map<std::size_t, const Team*> chosen;
        double sum = 0;
        for (int level = 1; level <= topLevel && sum < power; ++level)
            for (std::size_t i = 0; i < std::size_t(getCurFmtCount(tables, level, 0)) && sum < power; ++i) {
                const Team* risen = &teams_.at(kinds[i % 2][i / 2])[std::size_t(level - 1)];
                const Team* before = std::exchange(chosen[slots[i]], risen);
                sum += double(risen->power - (before ? before->power : 0));
            }
        Value teams = Value::array();
        for (const auto& [slot, team] : chosen) {
            teams.push_back(team->record);
            teams.back()["team_pos"] = slot;
        }
        return teams;
    }

    Packs packs_;
    sim::BattleTables fights_;
    std::vector<std::string> close_, far_;
    std::map<std::string, std::vector<Team>> teams_; // by hero and level

public:
    Tables tables{packs_};
};

// Asks the same of every stage, on all cores.
template <class Stage, class Question>
auto ofEach(const std::vector<Stage>& stages, Question question)
{
    std::vector<double> answers(stages.size());
    std::atomic<std::size_t> next = 0;
    std::vector<std::jthread> workers;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        workers.emplace_back([&] {
            for (std::size_t n; (n = next++) < stages.size();)
                answers[n] = question(stages[n]);
        });
    workers.clear();
    return answers;
}

// They are judged by other armies than those that they were tuned with.
void tryTowers(Trial& trial, bool tune)
{
    for (const auto& entry : trial.tables.get<TowerRow>()) {
        const TowerRow& tower = entry.row;
        std::vector<int> floors(tower.mights.size());
        std::iota(floors.begin(), floors.end(), 1);
        const auto winsAt = [&](double share) {
            return ofEach(floors, [&](int floor) { return 100 * trial.wins(tower, floor, share, 1 + armiesAStage); });
        };
        if (tune)
            fmt::print("{}: [{:.2f}]\n", entry.id,
                       fmt::join(ofEach(floors, [&](int floor) { return trial.fittingMight(tower, floor); }), ", "));
        else
            fmt::print("{:4} wins {:3.0f}   at 70 % {:3.0f}\n", entry.id, fmt::join(winsAt(1), " "),
                       fmt::join(winsAt(weakShare), " "));
    }
}

}

int main(int argc, char** argv)
{
    const std::string wanted = argc > 1 ? argv[1] : "";
    Trial trial(inSource("content"));
    if (wanted == "usual") {
        for (int level = 1; level <= topLevel; ++level)
            fmt::print("{}: {}\n", level, trial.usualPower(level));
        return 0;
    }
    if (wanted == "towers") {
        tryTowers(trial, argc > 2 && argv[2] == std::string("tune"));
        return 0;
    }
    for (const DungeonType mode : allModes) {
        std::vector<double> mights;
        for (const Chapter* chapter : chaptersOf(trial.tables, mode)) {
            const auto stages = stagesOf(trial.tables, *chapter);
            const auto winsAt = [&](double share) {
                return ofEach(stages,
                              [&](auto* stage) { return 100 * trial.wins(stage->host, share * double(stage->power)); });
            };
            if (wanted == "tune")
                std::ranges::copy(ofEach(stages, [&](auto* stage) { return trial.fittingMight(*stage); }),
                                  std::back_inserter(mights));
            else
                fmt::print("{:6} wins {:3.0f}   at 70 % {:3.0f}\n", chapter->id, fmt::join(winsAt(1), " "),
                           fmt::join(winsAt(weakShare), " "));
        }
        if (!mights.empty())
            fmt::print("{}: [{:.2f}]\n", namesOf(mode).table, fmt::join(mights, ", "));
    }
}
