#pragma once

#include "game/module_base.h"

#include <filesystem>
#include <random>

namespace vq
{

struct TestFormationEntry {
    int team_pos = 1;
    std::string heroid = "H1";
    int lv = 1;
    std::string soldier = "S1";
};
using TestFormation = std::vector<TestFormationEntry>;

struct StageCursor {
    int chapter = 1, section = 2;

    std::string barrierId() const { return fmt::format("BR{}_{}", chapter, section); }
    bool operator==(const StageCursor&) const = default;
};

// For developers: battles between camps of their own making, or against a stretch of the campaign, again and again. No
// server hears of them. Who fought is written into two logs in the folder "debug".
class DebugMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "debugMgr";
    static constexpr const char* panel = "app.battle.debug.DebugMainView";
    explicit DebugMgr(Game& its);

    int loop = 10; // battles still to fight; against the campaign, passes over the stretch
    bool isPvp = true;
    struct Random {
        bool formation = false, heros = false, level = false, soldier = false;
    } config;
    StageCursor startid, endid, curid;

    TestFormation& formation(bool pvp, bool enemy) { return !pvp ? pve_ : enemy ? pvpEnemy_ : pvpOwn_; }
    // The heroes that players can own.
    std::vector<std::string> heroes() const;

    // Only while the battle manager's direct_fight is on. The panel opens again after it.
    void startBattle();
    void nextRound();
    // "1,2,1,4": from a chapter and section to another. What names no stages changes nothing.
    bool setBarrier(std::string range);

    // The soldier chooser's notes, by hero. The kinds are kept on the device.
    std::string getSoldierType(bool enemy, const std::string& hero) const;
    void setSoldierType(bool enemy, const std::string& hero, const std::string& soldier);
    std::string anySoldier();
    std::map<std::string, int> heroPlaces;

private:
    struct Usage {
        int atk = 0, def = 0;
    };

    bool exists(const StageCursor& stage) const;
    bool nextStage();
    void refreshFormation(TestFormation& teams);
    Value customFormation(TestFormation& teams);
    void readUsage();
    void output(const Value& own, const Value& enemy);

    TestFormation pvpOwn_, pvpEnemy_, pve_;
    std::mt19937 dice_{std::random_device()()};
    std::filesystem::path usageFile_, dayFile_;
    int battles_ = 0;
    std::map<std::string, Usage> usage_;
};

}
