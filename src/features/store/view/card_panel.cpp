/*
 * Shows the month card and redraws it when its reward is taken, its time runs out or fresh welfare
 * data arrives. Each time refresh() works out anew whether the card runs and whether a reward
 * waits, and sets the texts, the countdown and the one button from these two facts.
 */
#include "seven_day/model/seven_day_mgr.h"
#include "store/view/pages.h"
#include "ui/icons/icon.h"
#include "ui/lists/claimable_row.h"
#include "ui/widgets/countdown.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

namespace
{

// Beside the hero shop: what the month card brings each day, to be taken there by who has one.
class MonthCardPanel final : public View
{
public:
    explicit MonthCardPanel(Game& its) : View(its, "month_card_panel"), welfare_(its.get<ActivityMgr>()) {}

    // Draws what is already known first, then asks for the current state, so the panel isn't empty
    // while the answer is on its way.
    void show(const ViewArgs&) override
    {
        card().is_get.bindWrites(*this, [this](int) { refresh(); });
        refresh();
        welfare_.viewActivity({}, *this, [this](auto&) { refresh(); });
    }

private:
    const MonthCard& card() const { return welfare_.welfare.month_card; }

    void refresh()
    {
        // Stands in for the length of the card when its list gives no positive number of days.
        constexpr int usualDays = 30;
        const bool runs = card().runs(game.books.now()), waits = welfare_.canGetMonthCardReward(CardKind::normal);
        label("days").tr("hero_shop_tips2", card().list.days() > 0 ? card().list.days() : usualDays);
        list("goods").show(
            std::vector<std::pair<std::string, std::int64_t>>(card().list.item.begin(), card().list.item.end()),
            [](ListRow& row, const std::pair<std::string, std::int64_t>& thing) {
                row.part<QEIcons>("icon").show({.id = thing.first, .num = thing.second});
            });
        part<Node>("validity").visible(runs);
        // The countdown is set only while the card runs. Its end calls refresh(), which hides it
        // and offers the card for sale again.
        if (runs)
            part<QECountdown>("left")
                .format(getAtvTimerStr)
                .until(game.serverTime, double(card().end_time->value_or(0)), [this] { refresh(); });
        QEButton& act = button("act");
        // A waiting reward can be received; a running card without one shows a disabled button;
        // without a card the button sells one.
        act.setLabelString(waits ? "word_receive" : runs ? "word_aReceive" : "word_buy").setIsEnabled(waits || !runs);
        // A running card leaves the button enabled only if a reward waits, so asking for runs is
        // enough here.
        act.onClicked([this, runs] {
            runs ? welfare_.getMonthCardReward(CardKind::normal)
                 : leaveFor(*this, "activity_gather", {{"tabIndex", "MONTH_CARD"}});
        });
    }

    ActivityMgr& welfare_;
};

}

void registerCardPanel(Features& features)
{
    features.view<MonthCardPanel>(cardPanel);
}

}
