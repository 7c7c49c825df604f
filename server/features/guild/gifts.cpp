/*
 * Lays a guild gift on the personal shelf of each played member, where he can view it, open it or
 * clear it away by its index. giveToGuild makes one copy for each, so opening or clearing one
 * leaves the others' as they are. The contents stay in holds and reach reward only when openGift
 * copies them there.
 */
#include "server/features/guild/gifts.h"

#include "core/days.h"
#include "core/keep_newest.h"
#include "server/features/guild/together.h"
#include "server/features/invented_lords/lords.h"

namespace vq::server
{

namespace
{

struct StoredGift : GuildGift {
    Items holds;

    static void fields(auto& f)
    {
        GuildGift::fields(f);
        f("holds", &StoredGift::holds, serverOnly);
    }
};
struct GiftShelf {
    static constexpr auto block = "guild_gifts";

    std::map<int, StoredGift> gifts; // by index, which no other ever gets again
    int last = 0;

    static void fields(auto& f)
    {
        f("gifts", &GiftShelf::gifts);
        f("last", &GiftShelf::last);
    }
};

StoredGift& giftOf(Call& call, const OfGift& asked)
{
    // Called only for its refusal: the shelf is the lord's own and stays with him, but can't be
    // reached without a guild.
    ownGuild(call);
    auto& gifts = call.mine<GiftShelf>().gifts;
    const auto found = gifts.find(asked.index);
    return call.need(found == gifts.end() ? nullptr : &found->second, "guild_gift_gone");
}

GuildGifts showGifts(Call& call)
{
    ownGuild(call);
    GuildGifts told;
    for (const auto& [index, gift] : call.mine<GiftShelf>().gifts)
        told.data[index] = gift;
    return told;
}

GiftOpened openGift(Call& call, const OfGift& asked)
{
    StoredGift& gift = giftOf(call, asked);
    call.require(gift.waits(double(call.now())), "guild_gift_gone");
    gift.reward = gift.holds;
    const GiftOpened opened{gift.holds};
    takeGift(call, asked, opened);
    return opened;
}

}

void giveToGuild(Call& call, const Guild& guild, const std::string& box, const Items& holds)
{
    constexpr std::size_t mostGifts = 30;
    constexpr std::int64_t lasts = 3 * secondsADay;
    for (const auto& [uid, post] : guild.members) {
        if (isInvented(uid))
            continue;
        GiftShelf& shelf = call.of<GiftShelf>(uid);
        // last is kept apart from the map, so clearing gift 4 doesn't free its number: with last
        // at 4 the next is 5.
        StoredGift& gift = shelf.gifts[++shelf.last];
        gift.index = shelf.last, gift.time = call.now() + lasts, gift.item = box, gift.holds = holds;
        keepNewest(shelf.gifts, mostGifts);
        // gift still stands after the trimming, since it has the highest index and a map keeps
        // references when others are erased.
        call.push(uid, push::guildGift, gift);
    }
}

int giftsWaiting(Call& call)
{
    return int(std::ranges::count_if(call.mine<GiftShelf>().gifts,
                                     [&](const auto& entry) { return entry.second.waits(double(call.now())); }));
}

void addGuildGifts(Actions& actions)
{
    actions.on(action::viewGuildGifts, showGifts);
    actions.on(action::openGuildGift, openGift);
    // Refuses a gift that still waits; the action for all of them below passes over such gifts
    // instead.
    actions.on(action::clearGuildGift, [](Call& call, const OfGift& asked) {
        call.require(!giftOf(call, asked).waits(double(call.now())), "guild_gift_waits");
        call.mine<GiftShelf>().gifts.erase(asked.index);
    });
    actions.on(action::clearGuildGifts, [](Call& call) {
        std::erase_if(call.mine<GiftShelf>().gifts,
                      [&](const auto& entry) { return !entry.second.waits(double(call.now())); });
    });
}

}
