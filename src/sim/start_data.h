#pragma once

#include "core/value.h"
#include "sim/constants.h"
#include "sim/coordinate.h"
#include "sim/tables.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

// What a server sends to have a battle fought, and the player's own uses of skills, which come back with the result.

namespace vq::sim
{

// What a team brings along for the whole battle. Health below 10 is a share (0.1 raises it by a tenth), otherwise
// points.
struct TeamBonuses : Bonuses {
    double hp = 0;

    static void fields(auto& f)
    {
        Bonuses::fields(f);
        f("hp", &TeamBonuses::hp);
    }
};

struct BattleSoldierRecord {
    std::string id;
    int num = 0;
    std::optional<Value> property; // laid over the soldier's row

    static void fields(auto& f)
    {
        f("id", &BattleSoldierRecord::id);
        f("num", &BattleSoldierRecord::num);
        f("property", &BattleSoldierRecord::property);
    }
};

struct BattleTeamRecord {
    int teamPos = 0;            // 1 to 9: 1 to 3 stand in front, one in each row
    std::optional<int> heroPos; // 0 in front of the soldiers, 1 among them, 2 behind
    std::string heroid;
    std::string heroidu; // the player's own hero; it names the team
    std::optional<int> militaryLv, star;
    std::optional<Value> property; // laid over the hero's row
    TeamBonuses buff, soldierBuff;
    std::optional<std::map<std::string, int>> skills; // levels; without it the hero knows its four skills at level 1
    BattleSoldierRecord soldier;
    SoldierFeature soldierFeature;      // counts for camp 1 alone
    std::map<std::string, double> item; // what the team drops when it falls

    bool hasSoldiers() const { return !soldier.id.empty() && soldier.num != 0; }

    static void fields(auto& f)
    {
        f("team_pos", &BattleTeamRecord::teamPos, needed);
        f("hero_pos", &BattleTeamRecord::heroPos);
        f("heroid", &BattleTeamRecord::heroid);
        f("heroidu", &BattleTeamRecord::heroidu);
        f("military_lv", &BattleTeamRecord::militaryLv);
        f("star", &BattleTeamRecord::star);
        f("property", &BattleTeamRecord::property);
        f("buff", &BattleTeamRecord::buff);
        f("soldier_buff", &BattleTeamRecord::soldierBuff);
        f("skills", &BattleTeamRecord::skills);
        f("soldier", &BattleTeamRecord::soldier);
        f("soldier_feature", &BattleTeamRecord::soldierFeature);
        f("item", &BattleTeamRecord::item);
    }
};

struct LordProperty {
    double atkP = 0, atkM = 0, defP = 0, defM = 0;

    static void fields(auto& f)
    {
        f("atk_p", &LordProperty::atkP);
        f("atk_m", &LordProperty::atkM);
        f("def_p", &LordProperty::defP);
        f("def_m", &LordProperty::defM);
    }
};

struct BattleLordRecord {
    LordProperty lordProperty;
    std::map<std::string, int> lordSkills; // levels
    double sword = 0;                      // the lord's power: the weaker side waits for the stronger one's first blow

    static void fields(auto& f)
    {
        f("lord_property", &BattleLordRecord::lordProperty);
        f("lord_skills", &BattleLordRecord::lordSkills);
        f("sword", &BattleLordRecord::sword);
    }
};

// Where a lord skill is aimed.
struct LordTarget {
    std::string teamId;          // of a skill for one team
    std::optional<Cell> cell;    // of a wall, a monster or an area
    std::optional<Point> worldP; // of an area: the finger on the screen, where the display shows the effect
};

// One use of a hero's ultimate skill or of a lord skill by the player.
struct BattleReplayEvent {
    std::string teamId; // the hero's team, or
    std::string lordId; // the lord skill
    int frameIndex = 0; // the step after which it was used
    LordTarget target;
};

struct BattleStartData {
    std::vector<BattleTeamRecord> camps[2];
    BattleLordRecord lords[2];
    std::int64_t seed = 0;
    std::optional<BattleType> battleType;
    std::vector<BattleReplayEvent> replay;
};

// Beyond any real figure of a battle, and small enough for a whole battle to stay in numbers.
inline constexpr double largestNumber = 1e12;

// Throws DataError that names the place: "campList.1.0.team_pos: is missing".
BattleStartData readStartData(const Value& value);

Value writeReplayEvent(const BattleReplayEvent& event);

}
