/*
 * Lets friends exchange gifts that are opened later. The handlers go through factoryOf, which
 * starts a new day when one has come and rebuilds the friends list from that day's record of gifts
 * sent. A gift reaches the receiver's gift_list through give, whether a player sends it, an
 * invented friend does so on the new day, or the delayed job answers one. What a gift holds is
 * drawn when it is collected, not when it is given.
 */
#include "factory/rules/actions.h"

#include "peerage/rules/actions.h"
#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/engine/day.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/mail.h"

// The diamond factory. Friends whom nobody plays send a gift now and then, and one in return for each that they get.

namespace vq::server
{

namespace
{

// What a gift may hold. It depends on the lord's level: rows under "0" count from level 0 on, those under "30" from 30
// on.
struct GiftContents {
    struct Entry {
        int odds = 0;
        Items item;
        static void fields(auto& f)
        {
            f("odds", &Entry::odds, needed);
            f("item", &Entry::item, needed);
        }
    };
    static constexpr auto table = "diamond_factory_gift";
    std::vector<Entry> rows;
    static void fields(auto& f) { f("rows", &GiftContents::rows, needed); }
};

struct FactoryDay {
    static constexpr auto block = "factoryDay";

    std::int64_t day = -1;
    std::vector<std::string> sentTo; // on that day
    int received = 0;                // gifts in all, by which each gets a name of its own

    static void fields(auto& f)
    {
        f("day", &FactoryDay::day);
        f("sentTo", &FactoryDay::sentTo);
        f("received", &FactoryDay::received);
    }
};

// From the lord for whom the call stands.
void give(Call& call, const std::string& to)
{
    // A full list drops the gift without a word to the sender: the hundredth still goes in, the
    // next one doesn't, and then neither the counter nor the push is touched.
    constexpr std::size_t mostWaiting = 100;
    const Lord& sender = call.mine<Lord>();
    auto& waiting = call.of<Factory>(to).gift_list;
    if (waiting.size() >= mostWaiting)
        return;
    Factory::Gift gift;
    gift.img = sender.img, gift.head = sender.head, gift.name = sender.name;
    // The counter belongs to the receiver and isn't reset with the day, so no key comes twice.
    // Were the size of the list used instead, then after three gifts with the first collected, the
    // next would be "3" again and replace one that waits.
    waiting.set(std::to_string(++call.of<FactoryDay>(to).received), gift);
    call.push(to, push::commonRefresh, {{"type", int(COM_REFRESH_TYPE::GIFT_SENDER_INFO)}});
}

Factory& factoryOf(Call& call)
{
    Factory& factory = call.mine<Factory>();
    FactoryDay& course = call.mine<FactoryDay>();
    const std::vector<std::string> friends = friendsOf(call);
    if (isNewDay(call, course.day)) {
        course.sentTo.clear();
        factory.today_get = 0;
        // Each invented friend decides for himself, so ten of them bring about seven gifts. The
        // player's uid is captured beforehand because inside the call the uid is the friend's,
        // from whom give takes name and picture.
        for (const std::string& uid : friends)
            if (isInvented(uid) && happens(0.7))
                call.as(uid, [to = call.uid()](Call& his) { give(his, to); });
    }
    std::map<std::string, Factory::Friend> known;
    for (const std::string& uid : friends) {
        const Lord& lord = call.of<Lord>(uid);
        Factory::Friend& one = known[uid];
        one.img = lord.img, one.head = lord.head, one.fname = lord.name;
        one.send = std::ranges::count(course.sentTo, uid) == 0;
    }
    factory.friends_list.updateTo(std::move(known));
    return factory;
}

// factoryOf must come first: on a new day it empties sentTo, which would otherwise wipe out what
// is recorded here.
void send(Call& call, const SendGifts& order)
{
    factoryOf(call);
    sendGifts(call, order);
    for (const std::string& uid : order.friends()) {
        call.mine<FactoryDay>().sentTo.push_back(uid);
        // An invented lord gets nothing into a list of his own. The job runs in his name later and
        // gives to the player named in its parameters.
        if (isInvented(uid))
            answerSoon(call, uid, "factory.thank", {{"player", call.uid()}});
        else
            give(call, uid);
    }
}

GiftFound collect(Call& call)
{
    Factory& factory = factoryOf(call);
    call.require(!factory.gift_list.empty(), "DF_tips9");
    call.require(factory.today_get < giftsADay(call.tables()), "factory_enough");
    // Level 29 still draws from "0", level 30 already from "30".
    const GiftContents& contents = call.table<GiftContents>().at(call.mine<Lord>().lv < 30 ? "0" : "30");
    const GiftFound found{drawByOdds(contents.rows).item};
    collectGift(call, found);
    return found;
}

}

void addFactory(Actions& actions)
{
    actions.keep<Factory>();
    actions.on(action::viewFactory, [](Call& call) { factoryOf(call); });
    actions.on(action::sendGifts, send);
    actions.on(action::collectGift, collect);
    actions.on(action::combineParts);
    actions.on(action::takeDiamonds);
    actions.job("factory.thank", [](Call& call) { give(call, call.params().at("player")); });

    // Has parts for two combinations.
    actions.prepared("manufacturer", [](Call& call) {
        call.begin("lord60");
        call.mine<Factory>().my_gift.updateTo({{"GIFT1", 30}, {"GIFT2", 18}, {"GIFT3", 14}, {"GIFT4", 6}});
    });
}

}
