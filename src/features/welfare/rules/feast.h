#pragma once

#include "core/bindable_array.h"
#include "session/rules/ledger.h"

// Twice a day the kitchen lays a table for the lord, and he may eat once at each meal.

namespace vq
{

inline constexpr int feastStamina = 60;

// The hours of one day, on the server's clock. Every day has the same.
struct FeastTimes {
    static constexpr auto block = "daily_stamina_time";

    std::int64_t s1 = 0, e1 = 0, s2 = 0, e2 = 0; // from when to when
    std::int64_t now_local_time = 0;             // when the server said so

    bool known() const { return s1 > 0 && s1 < e1 && e1 < s2 && s2 < e2; }

    static void fields(auto& f)
    {
        f("s1", &FeastTimes::s1, apart);
        f("e1", &FeastTimes::e1, apart);
        f("s2", &FeastTimes::s2, apart);
        f("e2", &FeastTimes::e2, apart);
        f("now_local_time", &FeastTimes::now_local_time, apart);
    }
};

// Something stands under 1 and 2 once he has had that meal today.
struct FeastMeals : BindableArray<int, int> {
    static constexpr auto block = "daily_stamina";
};

struct FeastHour {
    int meal = 0;            // 1 or 2 while it is served
    std::int64_t until = 0;  // its end, or the beginning of the next one
    std::int64_t begins = 0; // the next one that is still to come
};
FeastHour feastAt(const FeastTimes& times, std::int64_t now);

// What a meal changes in the client's records.
struct FeastAnswer {
    FeastTimes daily_stamina_time;
    static void fields(auto& f) { f("daily_stamina_time", &FeastAnswer::daily_stamina_time); }
};
void eat(Ledger& me, const FeastAnswer& told);

}
