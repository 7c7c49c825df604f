#include "charge/rules/products.h"
#include "game/game_fixture.h"
#include "game/purchases.h"

namespace vq
{
namespace
{

constexpr auto chest = "chest", crown = "crown";

// A player who buys on a desktop, and a server that has answered when the test says so.
class PurchasesTest : public GameTest
{
protected:
    PurchasesTest() { begin(); }

    // A new start of the program.
    void begin()
    {
        game.reset();
        device.reset();
        start();
        serve();
    }
    // A new game.
    void serve(const std::string& player = "Ann")
    {
        server.end();
        purchases().serve(player, {{chest, {"$1"}}, {crown, {"$2"}}}, server,
                          [this](const std::string& receipt) { asked.push_back(receipt); });
    }
    Purchases& purchases() { return *device->purchases; }
    DesktopPlatform& phone() { return dynamic_cast<DesktopPlatform&>(*device->platform); }
    static std::string productOf(const std::string& receipt)
    {
        return readRecord<Receipt>(Value::parse(receipt)).data.productId;
    }
    std::string underWay()
    {
        std::string all;
        for (const char* product : {chest, crown})
            all += purchases().isUnderWay(product) ? product + std::string("; ") : "";
        return all;
    }

    Owner server;
    std::vector<std::string> asked; // what the server was told
};

TEST_F(PurchasesTest, aProductIsUnderWayUntilItIsDeliveredOrNotBought)
{
    phone().sellsAfter = 60;
    purchases().buy(chest, "60");
    purchases().buy(crown, "60");
    EXPECT_EQ(underWay(), "chest; crown; ");
    pass(61);
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(underWay(), "chest; crown; ");
    purchases().delivered(asked[0]);
    EXPECT_EQ(underWay(), "crown; ");
    ASSERT_EQ(asked.size(), 2); // one after the other
    EXPECT_EQ(productOf(asked[1]), crown);
    purchases().delivered(asked[1]);
    EXPECT_EQ(underWay(), "");

    // Who doesn't buy has said so of what he was asked about last.
    purchases().buy(chest, "60");
    pass(1);
    phone().counter = [](const DesktopPlatform::Sale& sale) { sale.answer(false); };
    purchases().buy(crown, "60");
    EXPECT_EQ(underWay(), "chest; ");
}

TEST_F(PurchasesTest, aStoreThatNeverAnswersIsGivenUpAfterSomeMinutes)
{
    const auto never = [this] { phone().sellsAfter = 1e6; };
    never();
    purchases().buy(chest, "60");
    pass(200, 1);
    const double now = device->clock.now();
    begin();
    device->clock.set(now);
    EXPECT_EQ(underWay(), "chest; ");
    int changes = 0;
    purchases().changed.bind(server, [&] { ++changes; });
    pass(400, 1);
    EXPECT_EQ(underWay(), "");
    EXPECT_EQ(changes, 1);

    // The time of the first one doesn't end the second.
    never();
    purchases().buy(chest, "60");
    pass(200, 1);
    phone().counter = [](const DesktopPlatform::Sale& sale) { sale.answer(false); };
    purchases().buy(chest, "60");
    phone().counter = {};
    purchases().buy(chest, "60");
    pass(200, 1);
    EXPECT_EQ(underWay(), "chest; ");
}

TEST_F(PurchasesTest, aReceiptIsToldToWhicheverGameIsThereUntilTheServerHasAnswered)
{
    phone().sellsAfter = 5;
    purchases().buy(chest, "60");
    server.end();
    pass(6);
    EXPECT_TRUE(asked.empty());
    serve();
    serve(); // its answer was lost
    ASSERT_EQ(asked.size(), 2);
    EXPECT_EQ(asked[0], asked[1]);
    EXPECT_TRUE(purchases().refused(asked[0]));
    EXPECT_EQ(underWay(), "chest; ") << "who has paid isn't asked to pay again";
    pass(400, 1);
    ASSERT_EQ(asked.size(), 3);
    EXPECT_FALSE(purchases().refused(asked[2])) << "he is told once";
    begin();
    ASSERT_EQ(asked.size(), 4);
    const std::string receipt = asked[3];
    purchases().delivered(receipt);

    // A store that has forgotten nothing tells of it again. It is reminded, and the server left alone.
    device->local.writeData("STORE_UNCONSUMED", Value::array({receipt}));
    begin();
    EXPECT_EQ(asked.size(), 4);
    EXPECT_EQ(phone().asked.back().what, "consumePurchase");
    EXPECT_EQ(underWay(), "");
}

TEST_F(PurchasesTest, whoSignsInNextDoesNotGetWhatAnotherHasPaidFor)
{
    phone().sellsAfter = 60;
    purchases().buy(chest, "60");
    serve("Ben");
    pass(61);
    EXPECT_TRUE(asked.empty());
    purchases().buy(crown, "60");
    pass(61);
    ASSERT_EQ(asked.size(), 1);
    EXPECT_EQ(productOf(asked[0]), crown) << "what waits for Ann holds up nobody";
    purchases().delivered(asked[0]);
    begin(); // the store tells of it anew
    ASSERT_EQ(asked.size(), 2);
    EXPECT_EQ(productOf(asked[1]), chest);
    purchases().delivered(asked[1]);

    // It takes so long that it is for sale again, and another changes his mind.
    phone().sellsAfter = Purchases::patience + 60;
    purchases().buy(chest, "60");
    pass(Purchases::patience + 1, 1);
    phone().counter = [](const DesktopPlatform::Sale& sale) { sale.answer(false); };
    serve("Ben");
    purchases().buy(chest, "60");
    phone().counter = {};
    pass(60);
    EXPECT_EQ(asked.size(), 2);
    serve();
    ASSERT_EQ(asked.size(), 3);
    purchases().delivered(asked[2]);

    phone().sellsAfter = 0;
    serve("");
    purchases().buy(chest, "60");
    ASSERT_EQ(asked.size(), 4) << "one of which nobody knows the payer goes to whoever is there";
}

}
}
