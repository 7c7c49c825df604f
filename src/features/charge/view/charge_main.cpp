/*
 * Shows what ChargeMgr offers and keeps it current. The view fills its lists once when built, and
 * from then on observers refresh them when buttons, month cards or the set of special offers
 * change. Rows hold only a key, by which the product is looked up in the tables, while the offer
 * adds how often it was bought and when it ends. Both kinds of row hand their buy button to
 * sellWith. An offer that runs out is dropped from the manager, whose removal signal then corrects
 * the page numbers.
 */
#include "bag/rules/items.h"
#include "charge/model/charge_mgr.h"
#include "charge/view/buy_button.h"
#include "charge/view/pages.h"
#include "core/days.h"
#include "guild/model/guild_mgr.h"
#include "ui/icons/icon.h"
#include "ui/lists/page_view.h"
#include "ui/look.h"
#include "ui/tips/tips_items.h"
#include "ui/widgets/countdown.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

namespace
{

// Diamonds for real money: the top-ups on the left, and on the right the month cards and the packs of the day, one at a
// time.
class ChargeMainView final : public View
{
public:
    explicit ChargeMainView(Game& its)
        : View(its, "charge_main"), charge_(its.get<ChargeMgr>()), cards_(its.get<ActivityMgr>())
    {
    }

    void build() override
    {
        list("offers").show(charge_.normal,
                            [this](ListRow& row, const ChargeMgr::Offer& offer) { showTopUp(row, offer); });
        // The comparison puts month cards before packs; it ranks two cards, or two packs, as
        // equal.
        specials().show(
            charge_.special, [this](ListRow& row, const ChargeMgr::Offer& offer) { showSpecial(row, offer); },
            [](const ChargeMgr::Offer& a, const ChargeMgr::Offer& b) { return a.isMonthCard > b.isMonthCard; });
        // The chosen number is worked out while its row is filled, so a turned page needs the
        // numbers filled again.
        specials().onPageChange(*this, [this](int) { list("numbers").refresh(); });
        // One handler serves adding and removing: it ignores what changed and counts the pages
        // anew.
        const auto countPages = [this](auto&&...) { showNumbers(); };
        charge_.special.bindAdd(*this, countPages);
        charge_.special.bindRemove(*this, countPages);
        showNumbers();
        // Price, paying state and enabled state are read only while a row is filled, so both lists
        // are filled again here.
        charge_.buttonsChanged.bind(*this, [this] {
            list("offers").refresh();
            specials().refresh();
        });
        // A month card counts as sold by canBuyMonthCard and not by its offer's count, so its
        // pages need this signal of their own.
        for (const CardKind kind : {CardKind::normal, CardKind::vip})
            cards_.welfare.card(kind).can_buy.bindWrites(*this, [this](int) { specials().refresh(); });
    }

    void show(const ViewArgs&) override { charge_.refreshView(); }

private:
    QEPageView& specials() { return part<QEPageView>("specials"); }

    const Product& productOf(const ListRow& row) const { return game.device.tables.get<Product>().at(row.key()); }

    void showTopUp(ListRow& row, const ChargeMgr::Offer& offer)
    {
        const Product& product = productOf(row);
        const int bonus = product.bonus(offer.count);
        // True when exactly one purchase is left of the limit: with buy_activity_num 1 it holds at
        // count 0 and ends at count 1. The "once" picture then takes the title's place.
        const bool isOnce = product.buy_activity_num - offer.count == 1;
        row.name("offer_" + row.key());
        row.picture("once").visible(isOnce);
        row.label("title").setString(productName(row.key(), product)).visible(!isOnce);
        row.label("amount").plain(std::to_string(product.diamond));
        row.label("bonus").plain(std::to_string(bonus));
        // The handler is set once per row and looks up the product at the click, so it follows the
        // row's key when the row is filled again.
        if (Sprite& gift = row.picture("gift"); !gift.takesTouches()) // a new row, which will be filled again
            gift.onClick([this, &row, &gift](const Touch&) { showGift(gift, productOf(row)); });
        // The diamonds passed on include the bonus, so the purchase is started with the same sum
        // that the two labels show in parts.
        sellWith(row.button("buy"), game, product, product.diamond + bonus);
    }

    // What comes along. VIP time and points count at once, so the words tell them. A chest for his guild is nothing to
    // somebody without one.
    void showGift(Node& box, const Product& product)
    {
        std::vector<IconData> icons;
        std::int64_t score = 0, seconds = 0;
        std::string more;
        for (const auto& [id, count] : product.item) {
            // The item's type alone marks a chest for the guild. Skipped chests add neither an
            // icon nor points nor time.
            const bool isForGuild = kindOf(game.books, id).type == ItemType::UB;
            if (isForGuild && !game.get<GuildMgr>().isMember())
                continue;
            // Assigned and not appended, so several guild chests still give one sentence.
            if (isForGuild)
                more = "<br/>" + tr("charge_guild_chest");
            icons.push_back({.id = id, .num = count});
            score += kindOf(game.books, id).gives("vip_score") * count;
            seconds += kindOf(game.books, id).gives("vip_time") * count;
        }
        // Whole hours, rounded down. 90000 seconds give 25 hours and are told in hours; from 48
        // hours on days are told, so 71 hours read as 2 days.
        const std::int64_t hours = seconds / 3600;
        const std::string time = hours < 48 ? tr("charge_hours", hours) : tr("charge_days", hours / 24);
        showTips(box, RewardTips{.items = icons, .text = tr("item_desc_VIPscoretime", score, time) + more});
    }

    void showSpecial(ListRow& row, const ChargeMgr::Offer& offer)
    {
        const Product& product = productOf(row);
        const int total = product.diamond + product.bonus(offer.count);
        // Empty for a product that is no month card; the sold check below relies on that.
        const auto card = cards_.cardKindOf(product.Android_id);
        row.name("special_" + row.key());
        row.label("title").setString(productName(row.key(), product));
        if (offer.isMonthCard) {
            row.picture("chest").picture(card == CardKind::vip ? "go_vip" : "go_card");
            // The duration is in seconds and is divided down to whole days.
            row.label("limit").tr("charge_each_day", product.duration_time / secondsADay);
        } else {
            row.picture("chest").picture("reward_box_boss");
            row.label("limit").setString("word_buyonetime2");
        }
        row.picture("tag").visible(product.cost_performance > 0);
        // The table holds a factor: 2.5 becomes "250" before inPercent dresses it. At zero or
        // below the tag around it is hidden.
        row.label("worth").plain(inPercent(fmt::format("{:.0f}", product.cost_performance * 100)));
        row.part<Node>("time").visible(offer.ends.has_value());
        // The id is copied as a number, so the callback doesn't depend on the row's later key.
        // std::stoi throws on a key that doesn't begin with a number.
        if (offer.ends)
            row.part<QECountdown>("left").until(game.serverTime, *offer.ends,
                                                [this, id = std::stoi(row.key())] { end(id); });
        row.label("total").plain(std::to_string(total));
        row.list("goods").show(
            std::vector<std::pair<std::string, std::int64_t>>(product.item.begin(), product.item.end()),
            [](ListRow& line, const std::pair<std::string, std::int64_t>& thing) {
                line.part<QEIcons>("icon").show({.id = thing.first});
                line.label("name").setString("item_name_" + thing.first);
                line.label("count").plain(fmt::format("×{}", thing.second));
            });
        // Must come before the sold check, since sellWith sets label and enabled state itself and
        // would overwrite "charge_sold".
        sellWith(row.button("buy"), game, product, total);
        if (card ? !cards_.canBuyMonthCard(*card) : offer.count > 0)
            row.button("buy").setLabelString("charge_sold").setIsEnabled(false);
    }

    // Removes an offer whose time is over, and asks for the next one. Both wait for the next frame, since here the
    // offer's own row is still at work.
    void end(int id)
    {
        // Only the id is carried into the delayed step, so it needs nothing from the row that it
        // is about to remove.
        performWithDelay(
            [this, id] {
                charge_.dropSpecial(id);
                charge_.refreshView();
            },
            0);
    }

    // With one pack there is nothing to choose.
    void showNumbers()
    {
        // Pages count from 0 inside and from 1 on the screen: three offers give 0, 1, 2, shown as
        // 1, 2, 3 and named page_1 to page_3.
        std::vector<int> pages(charge_.special.size());
        std::iota(pages.begin(), pages.end(), 0);
        list("numbers").visible(pages.size() > 1);
        list("numbers").show(pages, [this](ListRow& row, const int& page) {
            row.name(fmt::format("page_{}", page + 1));
            const bool isChosen = page == specials().getCurPage();
            row.label("number").plain(std::to_string(page + 1)).color(colorOf(isChosen ? "brown" : "goldwhite"));
            row.picture("chosen").visible(isChosen);
            // The click only turns the page. The colours follow through the page-change handler
            // bound in build.
            row.onClicked([this, page] { specials().setCurPage(page, true); });
        });
    }

    ChargeMgr& charge_;
    ActivityMgr& cards_;
};

}

void registerChargeMain(Features& features)
{
    features.view<ChargeMainView>(chargeMainView);
}

}
