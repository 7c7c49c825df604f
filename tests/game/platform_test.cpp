#include "game/platform.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(DesktopPlatform, aPurchaseComesBackUntilItIsConsumed)
{
    DesktopPlatform phone("GooglePlay", "device");
    phone.store["chest"] = {"0,99 €", "EUR", 990'000};
    Owner shop;
    std::string told;
    const Platform::Bought hear = [&](const auto& receipt) {
        told += receipt ? Value::parse(*receipt)["data"]["productId"].template get<std::string>() + "; " : "nothing; ";
    };
    phone.pay("crown", "60", shop, hear);
    phone.initPayment({"chest"}, shop, hear);
    EXPECT_EQ(std::exchange(told, {}), "nothing; ");
    phone.pay("chest", "60", shop, hear);
    phone.initPayment({"chest"}, shop, hear);
    phone.consumePurchase();
    phone.initPayment({"chest"}, shop, hear);
    EXPECT_EQ(told, "chest; chest; ");
    EXPECT_EQ(phone.asked.front().with, Value::array({"crown", "60"}));
}

}
