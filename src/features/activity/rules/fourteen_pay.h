#pragma once

#include "core/record.h"

namespace vq
{

// The rewards for diamonds that are bought within the first fourteen days.
struct FourteenPay {
    static constexpr auto block = "fourteenpayView";

    struct Goal {
        std::map<std::string, Value> list; // the steps by number
        std::int64_t last_time = 0;        // seconds left
        std::int64_t now = 0;              // diamonds bought so far

        static void fields(auto& f)
        {
            f("list", &Goal::list);
            f("last_time", &Goal::last_time);
            f("now", &Goal::now);
        }
    };
    Goal D_payment;

    static void fields(auto& f) { f("D_payment", &FourteenPay::D_payment); }
};

}
