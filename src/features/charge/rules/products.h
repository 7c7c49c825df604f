#pragma once

#include "session/rules/ledger.h"

// What is sold for real money. A purchase goes one road: the phone's store sells and gives a receipt, the server checks
// it and credits the goods, and then the client lets the store forget it.

namespace vq
{

// Something that is sold. Its row's id is the number by which servers name it.
struct Product {
    static constexpr auto table = "payment_mb";

    std::string Android_id; // by which stores name it; without one it isn't sold
    std::string type;       // "payment" a top-up, "daily" a pack that can be bought once a day, "month" a month card
    double price = 0;       // in dollars, where the store names no other
    double original_price = 0;
    std::string currency_type = "dollar";

    int diamond = 0;
    int usual_giving_diamond = 0;    // free ones on top
    int activity_giving_diamond = 0; // or, for the first purchases, so many
    int buy_activity_num = 0;        // how many those are
    Items item;                      // and what comes along; with a month card, on each day
    std::int64_t duration_time = 0;  // seconds for which a month card runs
    double cost_performance = 0;     // times its price, which its badge shows

    // The free diamonds for somebody who has bought it so often.
    int bonus(std::int64_t bought) const
    {
        return bought < buy_activity_num && activity_giving_diamond > 0 ? activity_giving_diamond
                                                                        : usual_giving_diamond;
    }

    static void fields(auto& f)
    {
        f("Android_id", &Product::Android_id);
        f("type", &Product::type, needed);
        f("price", &Product::price, needed);
        f("original_price", &Product::original_price);
        f("currency_type", &Product::currency_type);
        f("diamond", &Product::diamond, needed);
        f("usual_giving_diamond", &Product::usual_giving_diamond);
        f("activity_giving_diamond", &Product::activity_giving_diamond);
        f("buy_activity_num", &Product::buy_activity_num);
        f("item", &Product::item);
        f("duration_time", &Product::duration_time);
        f("cost_performance", &Product::cost_performance);
    }
};
// By the store's name. Null when there is none.
const Table<Product>::Entry* productOf(Tables& tables, std::string_view storeId);

// What a store gives for a purchase. The server reads it; the client only passes it on.
struct Receipt {
    struct Data {
        std::string productId;
        std::string purchaseToken; // no two purchases have the same

        static void fields(auto& f)
        {
            f("productId", &Data::productId, needed);
            f("purchaseToken", &Data::purchaseToken, needed);
        }
    };
    Data data;
    std::string signature; // with which the store vouches for the rest

    static void fields(auto& f)
    {
        f("data", &Receipt::data, needed);
        f("signature", &Receipt::signature);
    }
};
// The receipt that the desktop's stand-in for a store gives for a product. It proves nothing to any server but the
// local one.
Receipt standInReceipt(const std::string& storeId);
bool isStandInReceipt(const Receipt& receipt);

struct Purchase {
    std::string purchaseJson; // the receipt as it is
    static void fields(auto& f) { f("purchaseJson", &Purchase::purchaseJson, needed); }
};

// What the server has credited. A receipt that comes again has brought its goods already, and lists none.
struct Credited {
    std::string product_id; // the store's name of it
    Items item_list;
    std::optional<int> vip_lv, vip_score;
    std::optional<std::int64_t> vip_time; // seconds left

    static void fields(auto& f)
    {
        f("product_id", &Credited::product_id);
        f("item_list", &Credited::item_list, within(0, mostOfAnything));
        f("vip_lv", &Credited::vip_lv);
        f("vip_score", &Credited::vip_score);
        f("vip_time", &Credited::vip_time);
    }
};
void credit(Ledger& me, const Credited& bought);

// What the top-up window offers, by the numbers of the products.
struct ProductOffer {
    int count = 0;                         // bought so often; of a pack, while it is on sale
    std::optional<std::int64_t> last_time; // seconds until it ends, if it does

    static void fields(auto& f)
    {
        f("count", &ProductOffer::count, within(0, 1'000'000));
        f("last_time", &ProductOffer::last_time, within(0, 1'000'000'000));
    }
};
struct ProductOffers {
    std::map<std::string, ProductOffer> normal, special;

    static void fields(auto& f)
    {
        f("normal", &ProductOffers::normal);
        f("special", &ProductOffers::special);
    }
};

}
