/*
 * Runs what the main windows of both arenas share: build() wires the buttons and binds the values
 * of the Arena, so that tries, rest, settlement and news follow the model. Arena info with a close
 * time ends the window; other info goes to the derived window through showArena(), and then the
 * news are asked for. showNews() builds the lines and turnNews() rolls them, both by way of news_
 * and newest_.
 */
#include "arena/view/hall.h"

#include "formation/model/formation_mgr.h"
#include "scene/clip.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/red_dot.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// A turn comes every 5 seconds and its roll takes 1 of them, so a line stands still for 4.
constexpr double newsSeconds = 5, newsRoll = 1;

}

void ArenaHall::build()
{
    button("back").onClicked([this] {
        // Only this way out clears the flag, which keeps the offer of the pack from coming twice.
        // After a settlement the window closes without clearing it.
        arena_.hasOfferedPack = false;
        closeView();
    });
    game.controls.registerControlID("btn_arean_return", {.ctrl = &button("back")});
    button("shop").onClicked([this] { arena_.openShop(); });
    button("log").onClicked([this] { arena_.OpenArenaLog(); });
    button("formation").onClicked([this] { game.get<FormationMgr>().toOpenView(FormationPath::eArena); });
    button("ranking").onClicked([this] { arena_.openRankList(); });
    bindRedDot(button("ranking"),
               {.ids = {{arena_.arena.abroad ? RedDot::CROSS_ARENA_ADMIRED : RedDot::ARENA_ADMIRED}}});
    button("rewards").onClicked([this] { arena_.openWindow(Arena::REWARD); });
    button("help").onClicked([this] {
        const int tries = arenaRules(game.device.tables, arena_.arena).free_time;
        showRules(game, {"arena_tips1", tr("arena_tips2", tries), "arena_tips3", "arena_tips4", "arena_tips5",
                         "arena_tips6", "arena_tips24"});
    });
    button("more").onClicked([this] { buyTry(); });
    button("finish").onClicked([this] { endRest(); });

    arena_.tries.bind(*this, [this](const ArenaTries& tries) {
        label("tries").plain(std::to_string(tries.attack_num));
        button("more").setIsEnabled(tries.can_buy == 1);
    });
    arena_.restsUntil.bind(*this, [this](const auto& until) { showRest(until); });
    arena_.settles.bind(*this, [this](const auto& moment) { showSettlement(moment); });
    arena_.log.bindWrites(*this, [this](const ArenaLog&) { showNews(); });
    arena_.info.bind(*this, [this](const ArenaInfo& told) {
        if (!told.close_time.is_null())
            return tellSettled();
        showArena(told);
        arena_.readNews();
        if (stage())
            tellEntered();
    });
}

void ArenaHall::onEnter()
{
    View::onEnter();
    // The first line has no roll before it, so its turn comes after 4 seconds; from then on
    // turnNews() keeps the period of 5.
    performWithDelay([this] { turnNews(); }, newsSeconds - newsRoll);
}

void ArenaHall::showRest(std::optional<double> until)
{
    // A moment that has passed counts as no rest, so a late or old value doesn't bring the panel
    // up.
    const bool rests = until && *until > game.serverTime.now();
    part<Node>("resting").visible(rests);
    if (rests)
        part<QECountdown>("rest").until(game.serverTime, *until, [this] { part<Node>("resting").visible(false); });
}

void ArenaHall::showSettlement(std::optional<double> moment)
{
    if (moment)
        part<QECountdown>("settles").until(game.serverTime, *moment, [this] { tellSettled(); });
}

// The places have been paid for, and the window closes; he may come in again at once.
void ArenaHall::tellSettled()
{
    // This is reached from within a binding of the info or at the end of a countdown. The delay of
    // zero puts the box off until that call is through.
    performWithDelay(
        [this] { createMsgBox(game, {.text = "arena_tips16"}, *this, [this](const MsgBoxAnswer&) { closeView(); }); },
        0);
}

void ArenaHall::buyTry()
{
    const auto offer = [this] {
        // With 2 tries bought, the price is looked up for 2 while the text speaks of number 3.
        const int price = getPriceByNum(game.device.tables, arena_.triesBought());
        return Spending{.num = price,
                        .tips = tr("arena_tips10", arena_.triesBought() + 1, price),
                        .promptKey = arena_.arena.promptKey,
                        .about = arena_.getAttackNums()};
    };
    spendDiamonds(game, offer, *this, [this] { arena_.BuyTimes(); });
}

void ArenaHall::endRest()
{
    const auto offer = [this] {
        // Seconds are rounded up for the price, so 61.2 left are paid as 62. Without a rest the
        // end counts as 0, `left` falls below zero and `about` becomes false.
        const double left = arena_.restsUntil->value_or(0) - game.serverTime.now();
        const std::int64_t price = arenaRestPrice(game.books, std::int64_t(std::ceil(left)));
        return Spending{.num = int(price),
                        .tips = tr("arena_tips8", price),
                        .promptKey = "ArenaMain_finish_immed",
                        .about = left > 0};
    };
    spendDiamonds(game, offer, *this, [this] { arena_.refreshWaitTime(); });
}

// ---- The news of the first three, one line after the other

void ArenaHall::showNews()
{
    news_ = arena_.log->top3_log;
    // Newest first; battles of the same time keep the order of the log.
    std::ranges::stable_sort(news_, std::greater(), &ArenaBattle::time);
    // The lines are built anew with the first one in sight. An index kept from a longer list could
    // point past the end of this one.
    newest_ = 0;
    Node& room = part<Node>("news");
    room.removeAllChildren();
    auto& window = room.add<ClipRect>(room.size());
    window.anchor(0, 0).name("window");
    for (std::size_t i = 0; i < news_.size(); ++i) {
        const ArenaBattle& battle = news_[i];
        Node& line = window.add<Node>().anchor(0, 0).size(room.size());
        // All but the first wait one height below, cut off by the clip. turnNews() finds the lines
        // by these names, so both places must form them alike.
        line.pos(0, i == 0 ? 0 : -room.size().height).name(fmt::format("news{}", i));
        const float middle = room.size().height / 2;
        auto& age = line.add<QELabel>(TextOptions{.size = "qe_16", .color = "grassgreen", .align = "left"});
        age.plain(ago(game.serverTime.now() - double(battle.time))).anchor(0, 0.5f).pos(0, middle);
        auto& camera = line.add<QEButton>(QEButton::Options{.image = "arena_camera"});
        // Each piece is placed by the one before it: an age 50 wide puts the camera at 80 and the
        // text at 108.
        camera.pos(age.textSize().width + 30, middle).name("play");
        auto& text = line.add<QERichText>(TextOptions{.size = "qe_18", .align = "left"});
        createNewLogText(text, arena_, battle);
        text.anchor(0, 0.5f).pos(camera.pos().x + 28, middle);
        text.shrink(room.size().width - text.pos().x, room.size().height);
        camera.onClicked([this, key = battle.pk_key] { arena_.PlayBack(key); });
    }
}

// The line in sight rolls up, and the next one follows it.
void ArenaHall::turnNews()
{
    // The next turn is set before the lines are counted, so the turning goes on with fewer than
    // two and takes up news that come later.
    performWithDelay([this] { turnNews(); }, newsSeconds);
    if (news_.size() < 2)
        return;
    // news_ is filled only by showNews(), which makes this child in the same call, so with two
    // lines it exists.
    Node& window = *part<Node>("news").child("window");
    const float height = window.size().height;
    Node& old = *window.child(fmt::format("news{}", newest_));
    newest_ = (newest_ + 1) % news_.size();
    old.run(moveTo(newsRoll, {0, height}));
    // After its own last turn this line was left above the window, so it's put below again before
    // it rolls in. With two lines that happens from the second turn on.
    window.child(fmt::format("news{}", newest_))->pos(0, -height).run(moveTo(newsRoll, {0, 0}));
}

}
