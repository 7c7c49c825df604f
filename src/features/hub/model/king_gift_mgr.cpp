/*
 * Keeps the king's boxes in step with the server. Login brings the periods; followPeriods finds
 * the present phase, asks for the boxes or clears them, and sets a timer that calls it again at
 * the next change. In between, pushes change single boxes. A box is either opened at once or first
 * picked up and shown in its window.
 */
#include "hub/model/king_gift_mgr.h"

#include "bag/model/gained.h"
#include "core/days.h"
#include "game/call_at.h"
#include "game/plot_event.h"
#include "game/pushes.h"

namespace vq
{

namespace
{

constexpr const char* noMoreBoxes = "M_box_tips27";

}

// clang-format off
KingGiftMgr::KingGiftMgr(Game& its)
    : MgrBase(its, "app.Mgr.kingGiftMgr"),
      updateBoxStatus(*this, {.done = [this](auto&, auto& standing) {
          // An answer without boxes leaves the list as it is.
          if (standing.box)
              takeOver(boxes, BindableArray(*standing.box));
      }, .silent = true}),
      pickUp(*this, {.done = [this](auto& asked, auto& picked) {
          KingBox* box = boxes.find(asked.bid);
          // The box may have been removed while the request was under way; then the pick-up is
          // given back.
          if (!box)
              return abandonGift(asked);
          // Set before the box is copied into the window's arguments, so that the window starts
          // with the new number.
          box->num = picked.num;
          openView(HeldBox::view, HeldBox{asked.bid, *box, picked.end_time});
      }}),
      getBox(*this, {.done = [this](auto& asked, auto& contents) {
          boxes.remove(asked.bid);
          showRewards(game, {contents.reward_list});
      }, .refused = [this](auto&, auto& reply) {
          game.prompts->showMsg(getView(HeldBox::view) ? reply.msg : noMoreBoxes);
      }})
// clang-format on
{
    onPush(*this, push::kingBox, [this](const BoxNews& news) { hear(news); });
    // The server tells the periods of one day only; those of the next are at the same hours.
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
        game.books.change([](Ledger& me) { me.mine<ActorInfo>().king_box_get = 0; });
        for (auto& [number, period] : periods_) {
            // The distance in whole days from the period's start to today. It is 0 for a period
            // that is already today's, so a repeated event moves nothing, and start, end and
            // notices keep their distances.
            const std::int64_t later = dayStart(game.serverTime.now()) - dayStart(double(period.start));
            period.start += later, period.end += later;
            for (auto& [minutes, moment] : period.notice)
                moment += later;
        }
        // The timer still follows the old times, so it has to be set again.
        followPeriods();
    });
}

void KingGiftMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    periods_ = readWire<GiftPeriods>(blocks.block(giftPeriodsField), giftPeriodsField);
    followPeriods();
}

void KingGiftMgr::followPeriods()
{
    constexpr double serverIsSure = 1; // seconds after a change
    state = checkKingBoxState(periods_, game.serverTime.now());
    if (state->phase == GiftState::Phase::running)
        updateBoxStatus();
    else
        boxes.updateTo({});
    // Without a further change `until` is 0, and 0 is passed on without the added second.
    callAt(game, nextPhase_, state->until > 0 ? double(state->until) + serverIsSure : 0, [this] { followPeriods(); });
}

void KingGiftMgr::hear(const BoxNews& news)
{
    // News of a box that isn't in the list is ignored.
    if (news.del == 1)
        boxes.remove(news.bid);
    else if (KingBox* box = boxes.find(news.bid))
        box->num = news.num;
}

void KingGiftMgr::open(int bid)
{
    const KingBox* box = boxes.find(bid);
    if (!box)
        return;
    // Such a box skips the check of the daily limit, which is made only before a pick-up.
    if (box->type == opensAtOnce)
        getBox({bid});
    else if (mayTakeBox(game.books))
        pickUp({bid});
    else
        game.prompts->showMsg(noMoreBoxes);
}

void KingGiftMgr::share(const KingBox& box, CHAT_CHANNEL_TYPE channel) const
{
    constexpr const char* words = "kingGift_Notice_tips1";
    const Value notice{{"key", words},
                       {"pid", box.pid.get()},
                       {"bType", box.type},
                       {"curNum", box.num.get()},
                       {"limit", getLimitByType(game.device.tables, box.type)},
                       {"type", int(SYSTEM_MSG_TYPE::GRAB_SHARE_GIFT)}};
    sendMsg({channel, words, notice});
}

}
