#pragma once

#include "session/rules/agreed.h"
#include "seven_day/rules/seven_day.h"

// What can be asked of a new lord's two events. The first question is about either of them.

namespace vq::action
{

inline constexpr AgreedRecord<SevenDayFlag, FirstSevenDays> viewFirstSevenDays{"SevenTaskAction.sevenTaskView"};
inline constexpr AgreedRecord<SevenDayFlag, SecondSevenDays> viewSecondSevenDays{viewFirstSevenDays.name};
// Only the server checks by its clock whether the day has come. The client takes the day of what is claimed for today.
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
