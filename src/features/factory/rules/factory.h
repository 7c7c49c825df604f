#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "lord/rules/player_picture.h"
#include "session/rules/agreed.h"

// The diamond factory: friends send each other parts, and of enough parts it makes diamonds.

namespace vq
{

// What the factory makes of parts, by its kind from 1. It makes one at a time.
struct Combination {
    static constexpr auto table = "diamond_factory";

    int d = 0;             // diamonds
    std::int64_t time = 0; // seconds
    Items item;            // the parts

    static void fields(auto& f)
    {
        f("d", &Combination::d, needed);
        f("time", &Combination::time, needed);
        f("item", &Combination::item, needed);
    }
};
struct FactoryLimit {
    static constexpr auto table = "diamond_factory_limit";
    int gift = 50; // that can be collected in a day
    static void fields(auto& f) { f("gift", &FactoryLimit::gift, needed); }
};
int giftsADay(Tables& tables);

// The factory keeps its parts itself: they never lie in the bag.
struct Factory {
    static constexpr auto block = "diamondFactory";

    struct Gift : PlayerPicture {
        std::string name; // of the sender

        static void fields(auto& f)
        {
            PlayerPicture::fields(f);
            f("name", &Gift::name);
        }
    };
    struct Friend : PlayerPicture {
        std::string fname;
        int send = 0; // 1: he can be sent something today

        static void fields(auto& f)
        {
            PlayerPicture::fields(f);
            f("fname", &Friend::fname);
            f("send", &Friend::send);
        }
    };

    BindableArray<std::int64_t> my_gift; // parts
    BindableArray<Gift> gift_list;       // not collected yet
    BindableArray<Friend> friends_list;
    Observable<std::int64_t> end_time{0}; // of the combination, on the server's clock; 0 without one
    Observable<int> type{0};
    Observable<int> today_get{0}; // gifts collected today

    static void fields(auto& f)
    {
        f("my_gift", &Factory::my_gift, within(0, mostOfAnything));
        f("gift_list", &Factory::gift_list);
        f("friends_list", &Factory::friends_list, apart); // others come and go
        f("end_time", &Factory::end_time);
        f("type", &Factory::type);
        f("today_get", &Factory::today_get, within(0, 1'000'000));
    }
};

struct OfCombination {
    int type = 1;
    static void fields(auto& f) { f("type", &OfCombination::type, needed); }
};
bool canCombine(Ledger& me, int type);
void combine(Ledger& me, const OfCombination& order);
// Gives its kind.
OfCombination takeDiamonds(Ledger& me, const NoParams&);

struct SendGifts {
    std::string fid_arr; // ids with commas between them
    static void fields(auto& f) { f("fid_arr", &SendGifts::fid_arr, needed); }
    std::vector<std::string> friends() const;
};
void sendGifts(Ledger& me, const SendGifts& order);

// What was in the gift, and which one it was where the server says so.
struct GiftFound {
    Items item_list;
    static void fields(auto& f) { f("item_list", &GiftFound::item_list, within(0, mostOfAnything)); }
};
void collectGift(Ledger& me, const GiftFound& found);

}
