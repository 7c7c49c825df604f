/*
 * Holds the player's factory data and keeps it fresh: it is fetched at login, on a new day, on the
 * return to the foreground and when the server tells of gifts. Answers to the requests show
 * rewards or send an event, and changes in the data are passed on to the city, its signs and the
 * push notices.
 */
#include "factory/model/factory_mgr.h"

#include "bag/model/gained.h"
#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "game/plot_event.h"
#include "game/pushes.h"
#include "peerage/rules/actions.h"
#include "setting/model/push_notices.h"

namespace vq
{

// clang-format off
DiamondFactoryMgr::DiamondFactoryMgr(Game& its)
    : MgrBase(its, "app.Mgr.DiamondFactoryMgr"),
      sentGiftTo(*this, {.done = [this](auto&, auto&) { game.events.dispatchEvent({giftsSent}); }, .says = "M_box_tips10"}),
      getGift(*this, {.done = [this](auto&, auto& found) {
          showRewards(game, {.items = found.item_list, .home = "btn_bag"});
          updateData(); // our rule takes the first gift, another server may have taken another one
      }}),
      getCompositionDiamond(*this, {.done = [this](auto&, auto& of) {
          // The answer names just the kind, so the diamonds are looked up. A kind missing from our
          // table shows no reward.
          if (const auto* row = game.books.table<Combination>().find(std::to_string(of.type)))
              showRewards(game, {{{"D", row->d}}});
      }})
// clang-format on
{
    keepLater(factory);
    factory.end_time.bindWrites(*this, [this](std::int64_t ends) {
        game.get<CityMgr>().compositionTime = ends;
        game.get<PushNoticeHelp>().push(PnId::D_FACTORY_F);
    });
    factory.gift_list.bindUpdate(*this, [this](const std::string&, const Factory::Gift&) {
        // Judged by the whole list at every update, so the sign goes out with the last gift.
        game.get<CitySigns>().giftsWaiting = !factory.gift_list.empty();
    });
    game.get<PushNoticeHelp>().follow(PnId::D_FACTORY_F, [this] {
        std::vector<Notice> due;
        // An end of 0 means that nothing is being made, and the empty list then leaves no notice
        // due.
        if (factory.end_time > 0)
            due.push_back({.time = double(factory.end_time)});
        return due;
    });
    // Nobody tells a player who is away of what friends send.
    for (const char* event : {PlotEvent::NewDay, PlotEvent::EnterForeground})
        game.events.addTaskListener(*this, event, [this](const TaskEvent&) { updateData(); });
    onPush(*this, push::commonRefresh, [this](const Value& told) {
        // This push serves several kinds of news, and just the one about gifts is worth a request
        // here.
        if (readWire<CommonRefresh>(told).type == static_cast<int>(COM_REFRESH_TYPE::GIFT_SENDER_INFO))
            updateData();
    });
}

void DiamondFactoryMgr::onLogin(const LoginBlocks&, Hold)
{
    updateData();
}

}
