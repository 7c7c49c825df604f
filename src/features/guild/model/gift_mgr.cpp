/*
 * Keeps the player's guild gifts and the number of those he can still open. A view replaces the
 * whole list through take(), and a push merely causes a silent new reading. Opening a gift changes
 * its entry in place. count() derives the number from the list and sets an alarm for the next gift
 * to run out, so it has to run after the list is written.
 */
#include "guild/model/gift_mgr.h"

#include "bag/model/gained.h"
#include "game/call_at.h"
#include "game/pushes.h"
#include "guild/model/guild_mgr.h"

namespace vq
{

// clang-format off
GuildGiftMgr::GuildGiftMgr(Game& its)
    : MgrBase(its, "app.Mgr.GuildGiftMgr"),
      getGiftView(*this, {.done = [this](auto&, auto& told) { take(told); }}),
      getOneGift(*this, {.done = [this](const OfGift& gift, const GiftOpened& it) {
          GuildGift opened = gifts.get(gift.index);
          opened.reward = it.reward_list;
          gifts.set(gift.index, std::move(opened));
          count();
          showRewards(game, {it.reward_list});
      }}),
      clearGift(*this, {.done = [this](const OfGift& gift, auto&) { gifts.remove(gift.index); }}),
      cleanAllGift(*this, {.done = [this](auto&, auto&) {
          std::map<int, GuildGift> left;
          // Gifts that still wait are kept. Those that go weren't in the count, so it needs no new
          // sum.
          for (const auto& [index, gift] : gifts)
              if (gift.waits(game.serverTime.now()))
                  left[index] = gift;
          gifts.updateTo(std::move(left));
      }}),
      refresh_(*this, {.done = [this](auto&, auto& told) { take(told); }, .silent = true})
// clang-format on
{
    onPush(*this, push::guildGift, [this](auto&) { refresh_(); });
    game.get<GuildMgr>().info.isMember.bindWrites(*this, [this](int isMember) {
        if (!isMember)
            take({});
    });
}

void GuildGiftMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    waiting = readWire<GuildAtLogin>(blocks.block(GuildAtLogin::block)).group_gifts_num;
}

void GuildGiftMgr::take(const GuildGifts& told)
{
    std::map<int, GuildGift> fresh = told.data;
    // The index comes as the key of the map. It is copied into each gift, so that an entry taken
    // out of the list still tells which one it is.
    for (auto& [index, gift] : fresh)
        gift.index = index;
    gifts.updateTo(std::move(fresh));
    count();
}

// Counts anew when the next one runs out.
void GuildGiftMgr::count()
{
    const double now = game.serverTime.now();
    int sum = 0;
    double next = 0;
    for (const auto& [index, gift] : gifts)
        if (gift.waits(now)) {
            ++sum;
            // Here 0 means that no waiting gift has been met yet. With two that end at 500 and
            // 300, next becomes 300 and waiting 2, and the alarm at 300 counts again.
            next = next == 0 ? double(gift.time) : std::min(next, double(gift.time));
        }
    waiting = sum;
    callAt(game, alarm_, next, [this] { count(); });
}

}
