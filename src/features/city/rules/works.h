#pragma once

#include "city/rules/requests.h"

// What each of the city's actions changes. The server runs these to decide, the client to follow.

namespace vq
{

class Ledger;
struct HeroLevel;

void addBuilding(Ledger& me, const NewBuilding& order);
void upgradeBuilding(Ledger& me, const UpgradeBuilding& order);
// Finishes the builders' work at a slot for diamonds, or buys the whole next level.
void upgradeNow(Ledger& me, const SlotAndType& order);
void freeBuild(Ledger& me, const FreeBuild& order);
void moveBuilding(Ledger& me, const MoveBuilding& order);
void demolish(Ledger& me, const AtSlot& order);
void harvest(Ledger& me, const Harvest& order);
void buySecondQueue(Ledger& me, const BuyQueue& order);

void trainSoldiers(Ledger& me, const TrainSoldier& order);
void finishTraining(Ledger& me, const SlotAndType& order);
void cureSoldiers(Ledger& me, const CureSoldier& order);
void finishCure(Ledger& me, const SlotAndType& order);
void upgradeSoldier(Ledger& me, const UpgradeSoldier& order);
void fireSoldiers(Ledger& me, const FireSoldier& order);

void studyTech(Ledger& me, const StudyTech& order);
// Finishes its study for diamonds, or buys the whole next level.
void studyNow(Ledger& me, const StudyTech& order);

// Gives the end of the job or of the buff.
std::int64_t useOnCity(Ledger& me, const UseOnCity& order);

// Sets what the experience pool holds now.
void measurePool(Ledger& me, double holds);
// Sets it to what has been made at the speed so far. Call it before that speed changes; only the ends of the city's
// jobs are allowed for by Town::expPool.
void measurePool(Ledger& me);
// What one tap pours into a hero who has so much at this level: up to his next level, and above level 30
// to its middle first.
std::int64_t pourAmount(const Table<HeroLevel>& levels, int lv, std::int64_t exp, std::int64_t pool);
void pourExp(Ledger& me, const PourExp& order);

// Lets a job end at another time, if it is there: when the server names one, and for the guild's help.
void setEnd(Ledger& me, JobKind kind, int slot, std::int64_t end);

// Whom the running cure heals. Only the server knows it for sure, so the client asks for its soldiers afterwards.
struct Patients {
    static constexpr auto block = "patients";
    Items healing;
    static void fields(auto& f) { f("healing", &Patients::healing); }
};

}
