#pragma once

#include "city/rules/actions.h"
#include "city/rules/town.h"
#include "game/server_action.h"

namespace vq
{

// All that the city asks of the server. CityMgr sends it and sees to what follows.
struct CityActions {
    explicit CityActions(ModuleBase& its) : manager(its) {}

    ModuleBase& manager;

    const Request<action::viewCity> getMainCity{
        manager, {.rule = [](Ledger& me, auto&, auto&) { takeProductionBuffs(me); }, .silent = true}};
    const Request<action::viewTechnologies> techView{manager, {.silent = true}};
    const Request<action::viewSoldiers> getUserSoldier{manager, {.silent = true}};
    const Request<action::viewSoldierAdditions> getSoldierAddition{manager, {.silent = true}};
    const Request<action::viewCastle> viewBuilding{manager};

    const Request<action::addBuilding> add{manager};
    const Request<action::upgradeBuilding> buildingUpgrade{manager};
    const Request<action::upgradeNow> immediatelyBuildingUpgrade{manager};
    const Request<action::freeBuild> freeBuild{manager};
    const Request<action::moveBuilding> move{manager};
    const Request<action::demolish> agreeDelete{manager};
    const Request<action::buySecondQueue> buySecondQueue{manager};
    const Request<action::useOnCity> buildUseItem{manager};

    const Request<action::trainSoldiers> trainSoldier{manager};
    const ServerAction<SlotAndType, CityAnswer<>> finishTrain{
        manager, action::finishTraining, {.refused = HearOfEnd{*this}}},
        finishCure{manager, action::finishCure, {.refused = HearOfEnd{*this}}};
    const Request<action::cureSoldiers> cureSoldier{manager};
    const Request<action::upgradeSoldier> soldierLvUp{manager};
    // An order to finish a job that is over would buy the whole next level, so it isn't sent.
    const Request<action::upgradeSoldier> finishSoldierLvUp{
        manager, {.refused = HearOfEnd{*this}, .hasLapsed = [this](auto& order) {
                      return isOver(JobKind::soldierUpgrade, order.build_idu);
                  }}};
    // An answer that doesn't tell how long the cure still takes may mean that it is over, or that it goes on.
    const Request<action::fireSoldiers> fireSoldier{manager, {.done = [this](auto&, auto& answer) {
                                                        if (!answer.curetime_cd)
                                                            getMainCity();
                                                    }}};

    const ServerAction<StudyTech, CityAnswer<>> studyTech{manager, action::studyTech},
        immediatelyStudyTech{manager, action::studyNow};
    const Request<action::studyNow> finishStudy{manager,
                                                {.refused = HearOfEnd{*this}, .hasLapsed = [this](auto& order) {
                                                     return isOver(JobKind::research, order.build_idu);
                                                 }}};
    const Request<action::viewPool> expPoolView{manager, {.silent = true}};
    // No mask, for the finger stays on the hero while it pours.
    const Request<action::pourExp> expPoolUse{
        manager, {.refused = [this](auto&, auto& reply) { showRefusal(manager.game, reply.msg); }, .silent = true}};
    const Request<action::evaluate> statIos{manager, {.silent = true}};

private:
    // The server may reckon in another way when a job ends. A refusal is the moment to ask.
    struct HearOfEnd {
        const CityActions& its;
        void operator()(const auto&, const ServerReply& reply) const
        {
            showRefusal(its.manager.game, reply.msg);
            its.getMainCity();
        }
    };

    // Also true for a job that ends while the order is on its way: nobody needs to pay for that.
    bool isOver(JobKind kind, int slot) const
    {
        constexpr std::int64_t onTheWay = 5; // seconds
        const Town town = townOf(manager.game.books);
        const auto job = town.job(kind, slot);
        return !job || job->left(town.now) <= onTheWay;
    }
};

}
