/*
 * Ties each request of the city to its route on the server, its parameters, its answer and the
 * rule that brings the answer into the ledger. The rules themselves are functions of namespace vq:
 * some carry out the order alone, while those named after... also take in what the server has
 * told, such as the end of a job. The push at the end is the one entry that the server sends
 * unasked.
 */
#pragma once

#include "city/rules/answers.h"
#include "city/rules/attack_log.h"
#include "city/rules/works.h"
#include "session/rules/agreed.h"

// What can be done in the city.

namespace vq::action
{

// These three name a record as their answer and no rule of their own.
inline constexpr AgreedRecord<NoParams, City> viewCity{"UserAction.getMainCity"};
inline constexpr AgreedRecord<NoParams, Technologies> viewTechnologies{"BuildingAction.techView"};
inline constexpr AgreedRecord<NoParams, SoldierList> viewSoldiers{"UserAction.getUserSoldier", inField};
inline constexpr AgreedView<NoParams, SoldierAdditions> viewSoldierAdditions{"UserAction.getSoldierAddition"};
// takeReport uses the answer for the type viewBuffs alone; for other types the ledger stays as it
// is.
inline constexpr AgreedView<SlotAndType, CastleReport> viewCastle{"BuildingAction.viewBuilding", takeReport};

// Scheduled may bring the end of the job. If it doesn't, the end that the order's rule has worked
// out stays.
inline constexpr Agreed<NewBuilding, CityAnswer<Scheduled>> addBuilding{"BuildingAction.add", inCity<afterAdd>};
inline constexpr Agreed<UpgradeBuilding, CityAnswer<Scheduled>> upgradeBuilding{"BuildingAction.buildingUpgrade",
                                                                                inCity<afterUpgrade>};
// The rule needs its vq:: because the constant has the same name: without it, the name would mean
// the constant that is just being defined. The same goes for the others written this way.
inline constexpr Agreed<SlotAndType, CityAnswer<>> upgradeNow{"BuildingAction.immediatelyBuildingUpgrade",
                                                              inCity<vq::upgradeNow>};
inline constexpr Agreed<FreeBuild, CityAnswer<>> freeBuild{"BuildingAction.freeBuild", inCity<vq::freeBuild>};
inline constexpr Agreed<MoveBuilding, CityAnswer<>> moveBuilding{"BuildingAction.move", inCity<vq::moveBuilding>};
inline constexpr Agreed<AtSlot, CityAnswer<>> demolish{"BuildingAction.agreeDelet", inCity<vq::demolish>};
// Unlike its neighbours it isn't wrapped in inCity and has no CityAnswer. Harvests adds a step
// that takes the early credit out of the purse.
inline constexpr Agreed<Harvest> harvest{"BuildingAction.win", vq::harvest};
inline constexpr Agreed<BuyQueue, CityAnswer<Scheduled>> buySecondQueue{"BuildingAction.buySecondQueue",
                                                                        inCity<afterHiring>};
// Serves both speeding up a job and starting a buff; afterItem tells them apart by whether such a
// job is found.
inline constexpr Agreed<UseOnCity, CityAnswer<Scheduled>> useOnCity{"BuildingAction.buildUseItem", inCity<afterItem>};

inline constexpr Agreed<TrainSoldier, CityAnswer<>> trainSoldiers{"BuildingAction.trainSoldier",
                                                                  inCity<vq::trainSoldiers>};
inline constexpr Agreed<SlotAndType, CityAnswer<>> finishTraining{"BuildingAction.finishTrain",
                                                                  inCity<vq::finishTraining>};
inline constexpr Agreed<CureSoldier, CityAnswer<>> cureSoldiers{"BuildingAction.cureSoldier", inCity<vq::cureSoldiers>};
inline constexpr Agreed<SlotAndType, CityAnswer<>> finishCure{"BuildingAction.finishCure", inCity<vq::finishCure>};
inline constexpr Agreed<UpgradeSoldier, CityAnswer<Scheduled>> upgradeSoldier{"BuildingAction.soldierLvUp",
                                                                              inCity<afterDrill>};
inline constexpr Agreed<FireSoldier, CityAnswer<Dismissed>> fireSoldiers{"BuildingAction.fireSoldier",
                                                                         inCity<afterDismissal>};

// Both take the same parameters; the route and the rule decide whether the research takes its time
// or is done at once.
inline constexpr Agreed<StudyTech, CityAnswer<>> studyTech{"BuildingAction.studyTech", inCity<vq::studyTech>};
inline constexpr Agreed<StudyTech, CityAnswer<>> studyNow{"BuildingAction.immediatelyStudyTech", inCity<vq::studyNow>};
// Changes nothing but the measure of the pool, which afterPour also renews from its own answer.
inline constexpr AgreedView<NoParams, PoolReport> viewPool{
    "BuildingAction.expPoolView",
    [](Ledger& me, const NoParams&, const PoolReport& pool) { measurePool(me, pool.produce); }};
inline constexpr Agreed<PourExp, Poured> pourExp{"BuildingAction.expPoolUse", afterPour};

// Names no rule, so the entry itself describes no change to the ledger.
inline constexpr Agreed<Evaluation> evaluate{"UserAction.statIos"};

}

namespace vq::push
{

inline constexpr AgreedPush<std::map<std::string, IslandAttack>> islandAttacked{SOCKET_STP::ISL_ATTACKED};

}
