/*
 * Shows the gifts of the VIP levels and the lottery of nine cards, and sets the red dots for
 * gifts, draws and SVIP rewards. Both views work on the state in VipMgr: they send requests
 * through it, and the gift list redraws when the gifts, the VIP time or the level change. The gift
 * page leads to the lottery while draws are left, and to the item pages when points or time are
 * missing. The lottery is a small state machine, from open cards through shuffling and covered
 * ones to the drawn one, and taps that don't fit the state are ignored.
 */
#include "bag/model/gained.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "ui/icons/icon.h"
#include "ui/lists/claimable_row.h"
#include "ui/widgets/red_dot.h"
#include "ui/windows/tabbed_window.h"
#include "vip/view/pages.h"
#include "vip/view/vip.h"

namespace vq
{

namespace
{

constexpr auto lotteryView = "app.vip.view.VipLotteryView";
// Other pages bind these dots by the same strings, as levels.cpp does for gifts and SVIP, so a
// changed name has to change there too.
constexpr auto lotteryDot = "reward_com_vip_lottery", giftDot = "reward_com_vip_gift", svipDot = "reward_com_svip";

// A gift for each VIP level, to be claimed by whom VIP time runs for, and the way to the lottery. Also a page of the
// activities.
class VipGiftView final : public View
{
public:
    explicit VipGiftView(Game& its) : View(its, "vip_gifts"), vips_(its.get<VipMgr>()) {}

    void build() override
    {
        vips_.initVip();
        button("about").onClicked([this] { game.routes.goTo("more_vip"); });
        button("draw").onClicked([this] {
            // The manager is taken into a local first, so that nothing after closeView() reads the
            // view through `this`.
            VipMgr& vips = vips_;
            closeView();
            vips.openView(lotteryView, LotteryKind{});
        });
        bindRedDot(button("draw"), {{{RedDot::REWARD_COM, lotteryDot}}});
        vips_.vip.lotteryNum.bind(*this, [this](int draws) {
            button("draw").setIsEnabled(draws > 0);
            label("draws").tr("vip_draws", draws);
        });

        // Rows begin at level 1: with a highest level of 3 the list holds 1, 2 and 3. Level 0 gets
        // no row.
        std::vector<int> levels(static_cast<std::size_t>(getMaxVipLv(game.device.tables)));
        std::iota(levels.begin(), levels.end(), 1);
        list("gifts").show(levels, [this](ListRow& row, const int& level) { showGift(row, level); });
        // What a row offers hangs on the gift's state, the VIP time and the level, so each of the
        // three redraws the list.
        vips_.vip.gifts.bindUpdate(*this, [this](int, const VipGift&) { list("gifts").refresh(); });
        vips_.vip.until.bindWrites(*this, [this](std::int64_t) { list("gifts").refresh(); });
        game.user.actorInfo.user_info.vip_lv.bindWrites(*this, [this](int) { list("gifts").refresh(); });
        // The list is moved only once the answer is in, because the place depends on which gifts
        // wait.
        vips_.requestVipGiftData({}, *this, [this](const VipGiftsTold&) { pointGetableItem(); });
    }

private:
    int level() const { return game.user.actorInfo.user_info.vip_lv; }

    // The order of the cases matters. A level not yet reached comes first, whatever the gift's
    // state says; then a claimed gift, which would otherwise pass for an expired one, as it
    // doesn't wait either. Missing VIP time is looked at only for a gift that still waits.
    void showGift(ListRow& row, int its)
    {
        const VipGift gift = vips_.vip.gifts.get(its);
        const bool waits = isWaiting(gift, game.books.now());
        ClaimableRow it{.title = fmt::format("VIP {}", its),
                        .picture = "go_vip",
                        .badge = std::to_string(its),
                        .rewards = vipLevel(game.device.tables, its).item};
        // Only a waiting gift with a last moment gets a clock. When it runs out, the list is
        // refreshed and the row is judged anew.
        if (waits && gift.until) {
            it.until = static_cast<double>(*gift.until);
            it.timeIsUp = [this] { list("gifts").refresh(); };
        }
        if (its > level()) {
            it.words = "word_GetPoints";
            // Tab 1 of VipActiveView holds the items for points, tab 0 those for time.
            it.act = [this] { leadToItems(1); };
        } else if (gift.state() == VipGiftState::GOT) {
            it.control = ClaimControl::claimed;
        } else if (!waits) {
            it.control = ClaimControl::ended;
            it.words = "word_Expired";
        } else if (!checkVipEnabled(game.books)) {
            it.words = "word_activation";
            it.act = [this] { leadToItems(0); };
        } else {
            it.control = ClaimControl::claim;
            it.act = [this, its] {
                vips_.getVipGift({its}, *this, [this](const VipGiftContent&) { pointGetableItem(); });
            };
        }
        row.name(fmt::format("vip_{}", its));
        showClaimable(game, row, it);
    }

    void leadToItems(int tab)
    {
        VipMgr& vips = vips_;
        closeView();
        vips.openView(vipActiveView, AtTab{.tab = tab});
    }

    // Begins at the row before the first gift that he can claim or has still to reach.
    void pointGetableItem()
    {
        // At level 5 with gifts 1 and 2 claimed and 3 waiting, `first` stops at 3. List places
        // count from 0, so place 1 is the row of level 2, the one before it. If no gift waits,
        // `first` ends one past his level, and his own level's row leads. With `first` at 1 the
        // list stays at its start.
        int first = 1;
        while (first <= level() && !isWaiting(vips_.vip.gifts.get(first), game.books.now()))
            ++first;
        if (first > 1)
            list("gifts").scrollToItem(std::to_string(first - 2), QEScrollList::At::first);
    }

    VipMgr& vips_;
};

// Nine cards, of which the player turns one. They lie open until he has them shuffled. What he wins is his from the
// server's answer on, so he may leave whenever he likes but while that is on its way.
class VipLotteryView final : public View
{
public:
    explicit VipLotteryView(Game& its) : View(its, "vip_lottery"), vips_(its.get<VipMgr>()) {}

    void build() override
    {
        button("go").setIsEnabled(false).onClicked([this] { doShuffle(); });
    }

    void show(const ViewArgs& args) override
    {
        // The kind is kept for both requests, the one for the cards and the one for the draw.
        // Cards already laid out stay when the view is shown again.
        kind_ = args.as<LotteryKind>();
        if (cards_.empty())
            askForCards();
        // Each day has its own nine cards. They are laid out anew even if he has had the old ones shuffled, but not
        // once he has drawn.
        game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
            if (state_ != State::drawn)
                askForCards();
        });
    }

protected:
    // Holds the window open while a draw is under way, so that it doesn't close before the prize
    // is shown.
    bool onCloseView() override { return drawing_.held(); }

private:
    // doShuffle() leads from open to shuffling, its delayed call to covered, and pick() to drawn.
    // createCards() sets it back to open.
    enum class State { open, shuffling, covered, drawn };

    struct Card {
        Sprite& face;
        QEIcons& icon;
        Vec2 place;
    };

    static constexpr double halfTurn = 0.25;
    // Marks the delayed end of a shuffle, so that createCards() can stop it.
    static constexpr int shufflingTag = 1;

    void askForCards()
    {
        vips_.getVipLotteryItems(kind_, *this,
                                 [this](const std::vector<LotteryPrize>& prizes) { createCards(prizes); });
    }

    void createCards(const std::vector<LotteryPrize>& prizes)
    {
        constexpr std::size_t rows = 3, most = 9;
        constexpr float step = 135;
        Node& table = part<Node>("table");
        // The faces leave the table before the references to them are dropped, or the old cards
        // would lie under the new ones.
        for (Card& card : cards_)
            card.face.removeSelf();
        cards_.clear();
        // A shuffle of the old cards may still be running when a new day brings others. Its
        // delayed call would mark the new cards as covered while they lie open.
        stop(shufflingTag);
        state_ = State::open;
        label("how").setString("vip_shuffle_first");
        for (std::size_t i = 0; i < std::min(most, prizes.size()); ++i) {
            // Fills column by column, centred on the table: card_1 lies at (-135, -135), card_5 in
            // the middle at (0, 0), and card_6, with i = 5, at (0, 135). With fewer than nine
            // prizes the last places stay empty.
            const Vec2 place{step * (static_cast<float>(i / rows) - 1), step * (static_cast<float>(i % rows) - 1)};
            auto& face = table.add<Sprite>("vip_card");
            face.pos(place).name(fmt::format("card_{}", i + 1));
            auto& icon = face.add<QEIcons>(QEIcons::Options{.tips = true});
            icon.show({.id = prizes[i].item_id, .num = prizes[i].item_num}).size(76, 76).pos(60, 60);
            face.onClick([this, i](const Touch&) { pick(i); });
            cards_.push_back({face, icon, place});
        }
        button("go").setIsEnabled(!cards_.empty());
    }

    // About its vertical axis; half way it shows its other side.
    static ActionPtr turn(std::function<void()> halfWay)
    {
        // The width shrinks to 0 and grows again, 0.25 s each way. `halfWay` runs while the card
        // has no width, so the change of picture isn't seen.
        return sequence(ease(Ease::powerIn, scaleTo(halfTurn, 0, 1)), call(std::move(halfWay)),
                        ease(Ease::powerOut, scaleTo(halfTurn, 1, 1)));
    }

    void doShuffle()
    {
        // The turn takes 0.5 s and the wait another 0.5, so the cards set out for the middle at 1
        // s, are back at 1.4 s, and can be picked at 1.8 s. `beforeMeeting` must not be less than
        // a whole turn, as the wait is what remains of it.
        constexpr double beforeMeeting = 1, flight = 0.2, rest = 0.4;
        if (state_ != State::open)
            return;
        state_ = State::shuffling;
        button("go").setIsEnabled(false);
        game.device.music.playEffect("click_button_public");
        // Each card flies back to its own place; nothing is really mixed. What he wins comes with
        // the server's answer and is put on whichever card he picks. The actions point into
        // `cards_`, which therefore must not grow while they run.
        for (Card& card : cards_)
            card.face.run(sequence(turn([&card] {
                                       card.face.picture("vip_card_back");
                                       card.icon.visible(false);
                                   }),
                                   wait(beforeMeeting - 2 * halfTurn), moveTo(flight, {0, 0}),
                                   moveTo(flight, card.place)));
        performWithDelay(
            [this] {
                state_ = State::covered;
                label("how").setString("vip_pick");
            },
            beforeMeeting + 2 * flight + rest, shufflingTag);
    }

    void pick(std::size_t place)
    {
        if (state_ != State::covered)
            return;
        // Set before the request goes out, so that a second tap can't ask for another draw.
        state_ = State::drawn;
        // `drawing` also ends when no answer comes.
        vips_.getVipLotteryItem(kind_, *this, [this, place, drawing = drawing_.take()](const VipGiftContent& won) {
            // The hold passes from this callback into the action that shows the reward. Once the
            // last copy is gone, finish() runs.
            reveal(cards_[place], won.item_list, drawing);
        });
    }

    void reveal(Card& card, const Items& won, const Hold& drawing)
    {
        // The icon is changed while the card still shows its back. It has room for one item, the
        // first; showRewards() gets all that was won.
        if (!won.empty())
            card.icon.show({.id = won.begin()->first, .num = won.begin()->second});
        card.face.run(sequence(turn([&card] {
                                   card.face.picture("vip_card");
                                   card.icon.visible(true);
                               }),
                               call([this, &card, won, drawing] {
                                   auto& rays = part<Node>("shine").add<Sprite>("rays_gold");
                                   rays.pos(card.place).run(forever(rotateBy(12, 360)));
                                   showRewards(game, {won});
                               })));
    }

    // The button that shuffled now leads out. Its new handler also closes the view after a draw
    // that got no answer.
    void finish()
    {
        label("how").setString("");
        button("go").setLabelString("word_out").setIsEnabled(true).onClicked([this] { closeView(); });
    }

    VipMgr& vips_;
    LotteryKind kind_;
    State state_ = State::open;
    std::vector<Card> cards_;
    Holds drawing_{[this](bool held) {
        if (!held)
            finish();
    }};
};

bool isOpen(Game& game)
{
    return game.unlocks.whyLocked("VIPGIFT").empty();
}

void addDot(Features& features, const char* name, std::function<Value(Game&)> condition)
{
    // All three dots share this list of things to watch. A condition that comes to read something
    // else needs it added here, or its dot may go stale.
    features.redDots.push_back({RedDot::REWARD_COM, name, std::move(condition), [](Game& game, RedDotWatch& watch) {
                                    const Vip& vip = game.get<VipMgr>().vip;
                                    watch.on(vip.until)
                                        .on(vip.gifts)
                                        .on(vip.lotteryNum)
                                        .on(vip.reward_state)
                                        .on(vip.svip_lv)
                                        .on(UserLordMgr::LORD_LVUP);
                                }});
}

}

void registerVipGifts(Features& features)
{
    features.view<VipGiftView>(vipGiftView);
    features.view<VipLotteryView>(lotteryView);
    // Unlike the two below, this dot doesn't ask whether the VIPGIFT feature is unlocked.
    addDot(features, svipDot, [](Game& game) { return bolCanGetSvipReward(game.get<VipMgr>().vip); });
    addDot(features, lotteryDot, [](Game& game) { return isOpen(game) && game.get<VipMgr>().vip.lotteryNum > 0; });
    addDot(features, giftDot, [](Game& game) {
        // Without VIP time nothing can be claimed, and a dot that he can't put out would call in vain.
        return isOpen(game) && checkVipEnabled(game.books) &&
               bolCanGetVipGiftReward(game.get<VipMgr>().vip, game.books.now());
    });
}

}
