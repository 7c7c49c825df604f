#pragma once

#include "session/rules/agreed.h"
#include "seven_day/rules/seven_day.h"

// What can be asked of a new lord's two events. The first question is about either of them.

namespace vq::action
{

inline constexpr AgreedRecord<SevenDayFlag, FirstSevenDays> viewFirstSevenDays{"SevenTaskAction.sevenTaskView"};
inline constexpr AgreedRecord<SevenDayFlag, SecondSevenDays> viewSecondSevenDays{viewFirstSevenDays.name};
// The client counts the day of a claim by what is claimed, the server by its clock.
inline constexpr Agreed<SevenDayOrder, SevenDayScore> claimSevenDayTask{
    "SevenTaskAction.getSevenTask", [](Ledger& me, const SevenDayOrder& order, const SevenDayScore& answer) {
        vq::claimSevenDayTask(me, order, order.date);
        sevenDayEvent(me, order.flag).score = answer.score;
    }};
inline constexpr Agreed<SevenDayOrder> buySevenDaySale{
    "SevenTaskAction.sevenSnap",
    [](Ledger& me, const SevenDayOrder& order) { vq::buySevenDaySale(me, order, order.date); }};
inline constexpr Agreed<SevenDayBoxId> openSevenDayBox{"SevenTaskAction.openBox", vq::openSevenDayBox};

}
