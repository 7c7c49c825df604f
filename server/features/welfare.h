#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// A month card was paid for: it runs for so many seconds more. Its product is a row of payment_mb.
void renewMonthCard(Call& call, const std::string& product, std::int64_t seconds);

}
