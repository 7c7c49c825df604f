/*
 * Keeps the list of earned titles and a countdown on the worn one. The list is loaded on demand
 * and then changed by pushes, until a new connection marks it as not loaded. The worn title lives
 * in the ledger, and the reply to an order, a push and the end of the countdown all write it
 * through wearTitle. A change of title reaches watchTitle through the binding made at login.
 */
#include "lord/model/title_mgr.h"

#include "game/call_at.h"
#include "game/pushes.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

void wearTitle(Ledger& me, const TitleNews& worn)
{
    Lord& lord = me.mine<Lord>();
    lord.title = worn.title;
    lord.title_end_time = worn.end_time.value_or(0);
}

}

// clang-format off
LordTitleMgr::LordTitleMgr(Game& its)
    : MgrBase(its, "app.lord.LordTitleMgr"),
      requestSwearTitle(*this, {.rule = [](Ledger& me, auto& order, auto& worn) { wearTitle(me, order.title ? worn : TitleNews()); },
                                .done = [this](auto& order, auto&) { swore(order); }}),
      viewTitles_(*this, {.done = [this](auto&, auto& owned) { titles.updateTo(owned); titlesLoaded_ = true; }}),
      lord_(game.get<UserLordMgr>().lord)
// clang-format on
{
}

void LordTitleMgr::onLogin(const LoginBlocks&, Hold)
{
    endTies();
    lord_.title.bind(*this, [this](const std::string&) { watchTitle(); });
    onPush(*this, push::title, [this](const TitleNews& news) { titlePushed(news); });
    // What he earned while the line was broken hasn't been heard.
    game.broadcast.onConnected(*this, [this] { titlesLoaded_ = false; });
}

void LordTitleMgr::loadTitles(Owner& owner, std::function<void()> then)
{
    // With the list at hand, `then` runs at once, before this returns.
    if (titlesLoaded_)
        return then();
    viewTitles_({}, owner, [then = std::move(then)](const OwnedTitles&) { then(); });
}

bool LordTitleMgr::hasTitle(const std::string& id) const
{
    const OwnedTitle* title = titles.find(id);
    return title && title->holdsAt(game.serverTime.now());
}

// One countdown, for whichever title he wears now.
void LordTitleMgr::watchTitle()
{
    // Remembered while a title is on, because NO_SWEAR_TITLE is sent when the lord's title is
    // already empty and still has to name it.
    if (!lord_.title->empty())
        lastTitle_ = lord_.title;
    callAt(game, untilOver_, lord_.title->empty() ? 0 : static_cast<double>(lord_.title_end_time),
           [this] { game.books.change([](Ledger& me) { wearTitle(me, {}); }); });
}

void LordTitleMgr::swore(const WearTitle& order)
{
    // The binding is on the title, not on its end time, so the countdown is set again here once
    // both are written.
    watchTitle();
    game.events.dispatchEvent({order.title ? SWEAR_TITLE : NO_SWEAR_TITLE, {{"id", lastTitle_}}});
}

void LordTitleMgr::titlePushed(const TitleNews& news)
{
    const LordTitle* row = game.device.tables.get<LordTitle>().find(news.title);
    if (!row)
        return;
    const bool worn = news.title == lord_.title.get();
    // News of a worn title without an end time leaves its entry alone. Otherwise a row time of 0
    // stores no end, and a row time of 3600 at 10000 stores 13600 unless the news brings its own
    // end.
    if (news.end_time || !worn)
        titles.set(news.title, {row->time == 0,
                                row->time == 0 ? std::nullopt
                                               : std::optional(news.end_time.value_or(game.books.now() + row->time))});
    if (worn && news.end_time) {
        game.books.change([&](Ledger& me) { wearTitle(me, news); });
        watchTitle();
    } else if (!worn && hasTitle(news.title) && game.unlocks.whyLocked("TITLE").empty()) {
        titleGained.raise(news.title);
    }
}

}
