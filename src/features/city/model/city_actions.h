#pragma once

#include "city/rules/requests.h"
#include "game/server_action.h"

namespace vq
{

using SoldierAdditions = std::map<std::string, SoldierAddition>;

// The city's requests, each with what its success changes in the books. CityMgr sends them and sees to what follows.
struct CityActions {
    explicit CityActions(ModuleBase& manager);

    const ServerAction<NoParams> getMainCity, techView, getUserSoldier;
    const ServerAction<NoParams, SoldierAdditions> getSoldierAddition;
    const ServerAction<SlotAndType, CastleReport> viewBuilding;

    const ServerAction<NewBuilding, Scheduled> add;
    const ServerAction<UpgradeBuilding, Scheduled> buildingUpgrade;
    const ServerAction<SlotAndType> immediatelyBuildingUpgrade;
    const ServerAction<FreeBuild> freeBuild;
    const ServerAction<MoveBuilding> move;
    const ServerAction<AtSlot> agreeDelet;
    const ServerAction<BuyQueue, Scheduled> buySecondQueue;
    const ServerAction<UseOnCity, Scheduled> buildUseItem;

    const ServerAction<TrainSoldier> trainSoldier;
    const ServerAction<SlotAndType> finishTrain, finishCure;
    const ServerAction<CureSoldier> cureSoldier;
    const ServerAction<UpgradeSoldier, Scheduled> soldierLvUp;
    const ServerAction<FireSoldier, Dismissed> fireSoldier;

    const ServerAction<StudyTech> studyTech, immediatelyStudyTech;
    const ServerAction<NoParams, PoolReport> expPoolView;
    const ServerAction<PourExp, Poured> expPoolUse;
    const ServerAction<Evaluation> statIos;
};

// Notes the buffs of which the producers were told when the city was loaded.
void takeProductionBuffs(Ledger& me);

}
