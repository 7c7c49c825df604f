/*
 * Shows the month cards for sale or, while one runs, its remaining time and today's share. `build`
 * draws the page from what is already known, binds the cards and the shop's buttons, and then asks
 * for prices and fresh data. Every change ends in `refresh`, which fills the rows and the
 * explanation anew. `showCard` therefore has to set both sides of each choice, since a row may
 * have been filled before in another state.
 */
#include "charge/model/charge_mgr.h"
#include "charge/view/buy_button.h"
#include "launch/view/pages.h"
#include "seven_day/model/seven_day_mgr.h"
#include "ui/lists/claimable_row.h"
#include "ui/tips/tips.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/rich_text.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

namespace
{

// The month cards: what they bring at once and every day, how long the player's runs, and his share of today. Where
// there is little room, only the normal one with all that is to be known about it.
class MonthCardView final : public View
{
public:
    explicit MonthCardView(Game& its) : View(its, "month_cards"), mgr_(its.get<ActivityMgr>()) {}

    void build() override
    {
        // At exactly 800 the page still counts as narrow: one card, with the explanation beside
        // it.
        const bool isWide = size().width > roomForTwo;
        part<Node>("explanation").visible(!isWide);
        list("cards").show(isWide ? std::vector{CardKind::normal, CardKind::vip} : std::vector{CardKind::normal},
                           [this](ListRow& row, const CardKind& kind) { showCard(row, kind); });
        // Both cards are bound in either layout. In the narrow one a change of the other card
        // merely causes a refresh more.
        for (const CardKind kind : {CardKind::normal, CardKind::vip}) {
            const MonthCard& card = mgr_.welfare.card(kind);
            card.end_time.bindWrites(*this, [this](auto&) { refresh(); });
            card.is_get.bindWrites(*this, [this](int) { refresh(); });
        }
        // Bound before the prices are asked for, so that a change which the answer brings isn't
        // missed.
        game.get<ChargeMgr>().buttonsChanged.bind(*this, [this] { refresh(); });
        game.get<ChargeMgr>().askForPrices();
        explain();
        mgr_.viewActivity(NoParams(), *this, [this](auto&) { refresh(); });
    }

private:
    static constexpr float roomForTwo = 800;

    void refresh()
    {
        list("cards").refresh();
        explain();
    }

    static std::string rulesOf(const MonthCard::Offer& offer)
    {
        return fmt::format("{}<br/>{}<br/>{}", tr("month_rule_tips1", offer.diamond + offer.usual_giving_diamond),
                           tr("month_rule_tips2"), tr("month_rule_tips3"));
    }

    // "3300 Diamonds, 150 War Horns and 60 Drumsticks": all that it brings until it ends.
    static std::string allOf(const MonthCard::Offer& offer)
    {
        // With 30 days, 100 diamonds a day and 300 at once, "D" comes to 100 * 30 + 300 = 3300.
        // Five horns a day make 150.
        Items all;
        for (const auto& [id, count] : offer.item)
            all[id] = count * offer.days();
        all["D"] += offer.diamond;
        std::vector<std::string> words{tr("month_thing", all["D"], tr("item_name_D"))};
        // The diamonds already stand first in the list, so they are passed over here.
        for (const auto& [id, count] : all)
            if (id != "D")
                words.push_back(tr("month_thing", count, tr("item_name_" + id)));
        return listed(words);
    }

    void explain()
    {
        const MonthCard::Offer& offer = mgr_.welfare.month_card.list;
        part<QERichText>("rules").setString(tr("month_tips1", offer.days(), allOf(offer)) + "<br/><br/>" +
                                            rulesOf(offer));
    }

    void showCard(ListRow& row, CardKind kind)
    {
        const bool isVip = kind == CardKind::vip;
        const MonthCard& card = mgr_.welfare.card(kind);
        const bool runs = card.runs(game.books.now()), waits = card.waits(game.books.now());
        const auto* product = productOf(game.device.tables, card.list.Android_id);
        row.name(isVip ? "card_vip" : "card_normal");
        row.picture("sign").picture(isVip ? "go_vip" : "go_card");
        row.label("title").setString(isVip ? "month_name_1002" : "month_type_1001");
        row.label("all").tr("month_tips4", allOf(card.list));
        // The handlers keep references to the card, which belongs to the manager's data and not to
        // this call.
        row.button("about").onClicked([&row, &card] { showTips(row.button("about"), rulesOf(card.list)); });
        showRewardIcons(row.part<Node>("daily"), card.list.item);

        row.part<Node>("offer").visible(!runs);
        row.label("at_once").plain(std::to_string(card.list.diamond));
        row.label("free").plain(fmt::format("+{}", card.list.usual_giving_diamond));
        row.part<Node>("term").visible(runs);
        // When the time is up, the refresh is put off by a delayed call, so that the countdown
        // isn't changed from within its own callback. An end that isn't set counts as 0.
        if (runs)
            row.part<QECountdown>("left")
                .format([](double left) { return tr("month_runs", getAtvTimerStr(left)); })
                .until(game.serverTime, double(card.end_time->value_or(0)),
                       [this] { performWithDelay([this] { refresh(); }, 0); });

        const auto buy = [this, &card] { game.get<ChargeMgr>().buyItem(card.list.Android_id, card.list.diamond); };
        // Renewal is offered only while the card runs and the server allows another purchase. It
        // stays visible but disabled as long as the shop gives a reason against it.
        row.button("renew")
            .onClicked(buy)
            .setIsEnabled(game.get<ChargeMgr>().whyNot(card.list.Android_id).empty())
            .visible(runs && card.can_buy == 1);
        auto& act = row.button("act");
        // One button has three uses. A running card hands out today's share, and is disabled once
        // that is taken. Otherwise the button sells the card, or is left blank and disabled if the
        // tables have no product for it.
        if (runs)
            act.setLabelString(waits ? "word_receive" : "word_aReceive").setIsEnabled(waits).onClicked([this, kind] {
                mgr_.getMonthCardReward(kind);
            });
        else if (product)
            sellWith(act, game, product->row, card.list.diamond);
        else
            act.setLabelString("").setIsEnabled(false);
        // The button may still have its dot from an earlier refresh, and must not get a second
        // one.
        if (!getBindRedDot(act))
            bindRedDot(act, {{{RedDot::REWARD_ACTIVITIES, isVip ? "rwd_com_month_card_2" : "rwd_com_month_card_1"}},
                             {-6, -6}});
    }

    ActivityMgr& mgr_;
};

}

void registerMonthCards(Features& features)
{
    features.view<MonthCardView>(monthCardView);
}

}
