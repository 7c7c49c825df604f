/*
 * Checks how StorePlatform turns the game's wishes into calls to the phone and the phone's
 * messages into callbacks. A fake phone writes down each call as text and keeps the answer
 * functions, so a test can reply when it likes. News comes back in two ways: through the answer
 * handed over with a call, or through a named message sent with tells(). The channel given to the
 * store decides which plugins are called at all.
 */
#include "game/game_fixture.h"
#include "game/store_platform.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

using LoginType = Platform::LoginType;
using testing::ElementsAre;
using testing::IsEmpty;

class StoreTest : public GameTest
{
protected:
    struct Phone final : PhoneSide {
        // Gives back text only for getSafeInsets. With `edges` empty the phone behaves like a
        // package that doesn't know the question.
        std::string call(std::string_view object, const std::string& method, const Value& args, Answer answer) override
        {
            calls.push_back(fmt::format("{} {}{}", object, method, args.dump()));
            // Calls without an answer function leave no entry, so answers.back() is the last call
            // that expects a reply, not simply the last call.
            if (answer)
                answers.push_back(std::move(answer));
            return method == "getSafeInsets" ? edges : "";
        }
        std::string edges;
        std::vector<std::string> calls;
        std::vector<Answer> answers;
    };

    StoreTest() { start(); }
    // Empties the list as it reads it, so each comparison sees just the calls since the one
    // before.
    std::vector<std::string> called() { return std::exchange(phone.calls, {}); }

    Phone phone;
    Owner player;
};

TEST_F(StoreTest, eachStoreCallsWhatItHas)
{
    const auto doAll = [&](const char* channel) {
        StorePlatform store(channel, phone, *device->platform, "page");
        // The same VK login is asked of every channel, but the channel decides: GooglePlay and
        // GooglePlayCompatible turn to Facebook, Russia to VK.
        store.login(LoginType::LOGIN_WITH_VK, player, [](auto&, auto&) {});
        store.logout();
        store.pay("chest", "60");
        store.share({{"shareType", 2}});
        store.inviteFriend({});
        return called();
    };
    const char* const buy = R"(pluginGooglPlay launchPurchaseFlow["chest","60"])";
    EXPECT_THAT(doAll("GooglePlay"), ElementsAre("pluginFaceBook loginFacebook[]", "pluginFaceBook logout[]", buy,
                                                 R"(pluginFaceBook share[0,"{\"shareType\":2}"])",
                                                 R"(pluginFaceBook invateFriend[0,"{\"appLinkUrl\":\"page\"}"])"));
    // Compared with GooglePlay there is no call for the logout, and the invitation carries a title
    // instead of a link.
    EXPECT_THAT(doAll("Russia"), ElementsAre(R"(pluginVK login[""])", buy, R"(pluginVK share[0,"{\"shareType\":2}"])",
                                             R"(pluginVK invateFriend[0,"{\"title\":\"invite_friend\"}"])"));
    // Shares through shareLink with the object itself, where the others pass it as a string of
    // JSON. An invitation makes no call.
    EXPECT_THAT(doAll("GooglePlayCompatible"), ElementsAre("pluginFaceBook loginFacebook[]", "pluginFaceBook logout[]",
                                                           buy, R"(pluginFaceBook shareLink[0,{"shareType":2}])"));
    for (const char* without : {"QQ", "Win32", "Brannik"})
        EXPECT_THAT(doAll(without), IsEmpty()) << without;
    EXPECT_EQ(storeOf("Windows").channel, "GooglePlay");
}

TEST_F(StoreTest, thePhoneTellsWhatItCoversOfTheScreen)
{
    StorePlatform store("GooglePlay", phone, *device->platform, "page");
    EXPECT_EQ(store.coveredEdges(), Insets()) << "an older package has no answer";
    phone.edges = R"({"left":132,"right":132,"bottom":63})";
    // The phone didn't mention the top, so it stays at its default.
    EXPECT_EQ(store.coveredEdges(), (Insets{.left = 132, .bottom = 63, .right = 132}));
}

TEST_F(StoreTest, whatThePhoneTellsReachesWhoWaitsForIt)
{
    StorePlatform store("GooglePlay", phone, *device->platform, "page");
    std::string heard;
    phone.tells("M_HandlePurchase", "early"); // nobody hears it yet
    store.initPayment({{"chest", {}}}, [&](const auto& receipt) { heard += receipt.value_or("nothing") + "; "; });
    // A purchase left over from earlier reaches the same listener as a fresh one, before anything
    // is paid in this run.
    phone.tells("M_UnHandledPurchase", "first");
    store.pay("chest", "60");
    phone.tells("M_HandlePurchase", "second");
    phone.tells("M_HandlePurchaseFailed", "no money");
    EXPECT_EQ(heard, "first; second; nothing; ");

    // The store consumes what it has told of last, so for any other it must tell again.
    called();
    // "second" was the last receipt told, so "first" can't be consumed directly: the store starts
    // payment again to hear of it anew. The failure that came after "second" doesn't count as a
    // receipt.
    store.consumePurchase("first");
    store.consumePurchase("second");
    EXPECT_THAT(called(), ElementsAre("pluginGooglPlay initGooglePayment[]", "pluginGooglPlay consumePurchase[]"));

    Platform::Prices prices;
    store.queryInventoryAsync(player, [&](const Platform::Prices& told) { prices = told; });
    phone.tells(
        "M_HandleQueryInventory",
        R"({"sku_data":[{"Sku":"chest","Price":"0,99 €","PriceCurrencyCode":"EUR","PriceAmountMicros":"990000"}]})");
    // The phone sends the micros as a string, "990000"; they arrive as a number.
    EXPECT_EQ(prices["chest"].micros, 990'000);

    std::string who;
    const auto hear = [&](const auto& account, const std::string& fault) { who = account ? account->id : fault; };
    store.login(LoginType::LOGIN_WITH_GOOGLE, player, hear);
    phone.answers.back()(R"({"id":"g7","displayName":"Ann"})");
    EXPECT_EQ(who, "g7");
    store.login(LoginType::LOGIN_WITH_GOOGLE, player, hear);
    // A failed login comes as a message instead of an answer, and the fault is put together from
    // its two fields.
    phone.tells("M_HandleLoginError", R"({"LoginType":"Google","msg":"is asleep"})");
    EXPECT_EQ(who, "Google is asleep");
    store.login(LoginType::LOGIN_WITH_GOOGLE, player, hear);
    // The login is bound to its owner. Once he has ended, the late answer must change nothing, so
    // the old fault is still there.
    player.end();
    phone.answers.back()(R"({"id":"late"})");
    EXPECT_EQ(who, "Google is asleep");
}

}
}
