#pragma once

#include "city/rules/requests.h"
#include "session/rules/ledger.h"

// The city's actions as the client follows them: first what the action changes, then what the server says of it. Where
// that names an end, it holds over the one that we have worked out.

namespace vq
{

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
// Other servers may tell more of a building than its rule knows.
void takeBuilding(Ledger& me, Value told);

// Makes an action's agreed rule of a function below or in works.h. After it, the building counts that the answer names.
template <auto rule>
inline constexpr auto inCity = [](Ledger& me, const auto& asked, const auto& answer) {
    if constexpr (std::invocable<decltype(rule), Ledger&, decltype(asked), decltype(answer)>)
        rule(me, asked, answer);
    else
        rule(me, asked);
    takeBuilding(me, answer.told);
};

void takeReport(Ledger& me, const SlotAndType& order, const CastleReport& got);
void afterAdd(Ledger& me, const NewBuilding& order, const Scheduled& got);
void afterUpgrade(Ledger& me, const UpgradeBuilding& order, const Scheduled& got);
void afterHiring(Ledger& me, const BuyQueue& order, const Scheduled& got);
void afterItem(Ledger& me, const UseOnCity& order, const Scheduled& got);
void afterDrill(Ledger& me, const UpgradeSoldier& order, const Scheduled& got);
void afterDismissal(Ledger& me, const FireSoldier& order, const Dismissed& got);
void afterPour(Ledger& me, const PourExp& order, const Poured& got);

// Notes the buffs of which the producers were told when the city was loaded.
void takeProductionBuffs(Ledger& me);

}
