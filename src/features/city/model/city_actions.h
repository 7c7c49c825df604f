#pragma once

#include "city/rules/requests.h"
#include "game/server_action.h"

namespace vq
{

using SoldierAdditions = std::map<std::string, SoldierAddition>;

// Any answer may name a building, as it stands now.
template <class Rest = NoAnswer>
struct CityAnswer : Rest {
    Value told;

    static void fields(auto& f)
    {
        Rest::fields(f);
        f("building", &CityAnswer::told);
    }
};

// The city's requests, each with what its success changes in the books. CityMgr sends them and sees to what follows.
struct CityActions {
    explicit CityActions(ModuleBase& manager);

    const ServerAction<NoParams> getMainCity, techView, getUserSoldier;
    const ServerAction<NoParams, SoldierAdditions> getSoldierAddition;
    const ServerAction<SlotAndType, CastleReport> viewBuilding;

    const ServerAction<NewBuilding, CityAnswer<Scheduled>> add;
    const ServerAction<UpgradeBuilding, CityAnswer<Scheduled>> buildingUpgrade;
    const ServerAction<SlotAndType, CityAnswer<>> immediatelyBuildingUpgrade;
    const ServerAction<FreeBuild, CityAnswer<>> freeBuild;
    const ServerAction<MoveBuilding, CityAnswer<>> move;
    const ServerAction<AtSlot, CityAnswer<>> agreeDelet;
    const ServerAction<BuyQueue, CityAnswer<Scheduled>> buySecondQueue;
    const ServerAction<UseOnCity, CityAnswer<Scheduled>> buildUseItem;

    const ServerAction<TrainSoldier, CityAnswer<>> trainSoldier;
    const ServerAction<SlotAndType, CityAnswer<>> finishTrain, finishCure;
    const ServerAction<CureSoldier, CityAnswer<>> cureSoldier;
    const ServerAction<UpgradeSoldier, CityAnswer<Scheduled>> soldierLvUp;
    const ServerAction<FireSoldier, CityAnswer<Dismissed>> fireSoldier;

    const ServerAction<StudyTech, CityAnswer<>> studyTech, immediatelyStudyTech;
    const ServerAction<NoParams, PoolReport> expPoolView;
    const ServerAction<PourExp, Poured> expPoolUse;
    const ServerAction<Evaluation> statIos;
};

// Notes the buffs of which the producers were told when the city was loaded.
void takeProductionBuffs(Ledger& me);

}
