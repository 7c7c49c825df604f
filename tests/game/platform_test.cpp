/*
 * Buys from a DesktopPlatform and checks what its payment listener is told. The purchases are kept
 * in a LocalData that outlives the platform object, so building the platform anew stands for a
 * restart of the program, after which whatever was bought but not consumed is told again. Time
 * moves only when a test advances the clock and then updates the timers.
 */
#include "charge/rules/products.h"
#include "core/local_data.h"
#include "core/log.h"
#include "core/timers.h"
#include "game/platform.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(DesktopPlatform, aPurchaseComesBackUntilItIsConsumed)
{
    Log log{{.quiet = true}};
    TempFolder folder;
    LocalData local(folder / "local.db");
    const Platform::Prices forSale{{"chest", {"0,99 €", "EUR", 990'000}}};
    Clock clock;
    Timers timers(clock);
    std::optional<DesktopPlatform> phone(std::in_place, "GooglePlay", "device", local, timers);
    std::string told, last;
    const Platform::Bought hear = [&](const auto& receipt) {
        last = receipt.value_or("");
        told += receipt ? readRecord<Receipt>(Value::parse(last)).data.productId + "; " : "nothing; ";
    };
    const auto startAnew = [&] {
        phone.emplace("GooglePlay", "device", local, timers);
        phone->initPayment(forSale, hear);
        return std::exchange(told, {});
    };

    EXPECT_EQ(startAnew(), "");
    phone->pay("crown", "60");
    EXPECT_EQ(std::exchange(told, {}), "nothing; ");
    EXPECT_EQ(phone->asked.back().with, Value::array({"crown", "60"}));

    // Two purchases of one product are two, and each is consumed by itself.
    phone->pay("chest", "60");
    const std::string first = last;
    // From here a sale is made without a word to the listener: two chests are bought, one is told,
    // and the restart brings up the other.
    phone->sells = DesktopPlatform::Sells::untold;
    phone->pay("chest", "60");
    EXPECT_EQ(std::exchange(told, {}), "chest; ");
    phone->consumePurchase(first);
    EXPECT_EQ(startAnew(), "chest; ");
    EXPECT_NE(last, first);
    phone->consumePurchase(last);
    EXPECT_EQ(startAnew(), "");

    // Until a slow store has answered, nothing is paid.
    phone->sellsAfter = 5;
    phone->pay("chest", "60");
    // 4 is short of the 5 that the store takes; 4 + 2 is past it.
    clock.advance(4);
    timers.update();
    EXPECT_EQ(std::exchange(told, {}), "");
    clock.advance(2);
    timers.update();
    EXPECT_EQ(std::exchange(told, {}), "chest; ");
    phone->consumePurchase(last);

    // Whoever says no at the counter has bought nothing.
    phone->counter = [](const DesktopPlatform::Sale& sale) { sale.answer(false); };
    phone->pay("chest", "60");
    EXPECT_EQ(told, "nothing; ");
    // This "nothing; " is left from the refusal above, since `told` wasn't emptied there. The
    // restart itself adds no purchase.
    EXPECT_EQ(startAnew(), "nothing; ");
}

}
