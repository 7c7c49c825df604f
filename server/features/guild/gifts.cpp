#include "server/features/guild/gifts.h"

#include "core/days.h"
#include "core/keep_newest.h"
#include "server/features/guild/together.h"
#include "server/features/world/lords.h"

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

StoredGift& giftOf(Call& call)
{
    ownGuild(call);
    auto& gifts = call.mine<GiftShelf>().gifts;
    const auto found = gifts.find(call.read<OfGift>().index);
    return call.need(found == gifts.end() ? nullptr : &found->second, "guild_gift_gone");
}

void showGifts(Call& call)
{
    ownGuild(call);
    GuildGifts told;
    for (const auto& [index, gift] : call.mine<GiftShelf>().gifts)
        told.data[index] = gift;
    call.answer(writeRecord(told));
}

void openGift(Call& call)
{
    StoredGift& gift = giftOf(call);
    call.require(gift.waits(double(call.now())), "guild_gift_gone");
    call.grant(gift.holds);
    gift.reward = gift.holds;
    call.answer(writeRecord(GiftOpened{gift.holds}));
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
        StoredGift& gift = shelf.gifts[++shelf.last];
        gift.index = shelf.last, gift.time = call.now() + lasts, gift.item = box, gift.holds = holds;
        keepNewest(shelf.gifts, mostGifts);
        const GuildGift& told = gift;
        call.push(uid, SOCKET_STP::GUILD_REV_GIFT, writeRecord(told));
    }
}

int giftsWaiting(Call& call)
{
    return int(std::ranges::count_if(call.mine<GiftShelf>().gifts,
                                     [&](const auto& entry) { return entry.second.waits(double(call.now())); }));
}

void addGuildGifts(Actions& actions)
{
    actions.on("GroupAction.giftView", showGifts);
    actions.on("GroupAction.getGiftOne", openGift);
    actions.on("GroupAction.delGiftOne", [](Call& call) {
        call.require(!giftOf(call).waits(double(call.now())), "guild_gift_waits");
        call.mine<GiftShelf>().gifts.erase(call.read<OfGift>().index);
    });
    actions.on("GroupAction.delGiftAll", [](Call& call) {
        std::erase_if(call.mine<GiftShelf>().gifts,
                      [&](const auto& entry) { return !entry.second.waits(double(call.now())); });
    });
}

}
