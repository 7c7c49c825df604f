#pragma once

#include "core/record.h"

namespace vq
{

struct VipTime {
    static constexpr auto block = "vipView";

    std::int64_t vip_time = 0; // seconds left

    static void fields(auto& f) { f("vip_time", &VipTime::vip_time); }
};

}
