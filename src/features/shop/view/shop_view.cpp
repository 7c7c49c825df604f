/*
 * Shows one shop, whichever is handed in through ShopArgs, and draws it again when its shelf is
 * written. Taps go back to the Shop as buy, refresh or load, and what comes of them returns
 * through the shelf, so the handlers leave the cards alone. show has to run before the other
 * methods, because they use the shop that it stores. The two functions at the end give pages of
 * their own the same sale and countdown.
 */
#include "bag/model/item_mgr.h"
#include "game/plot_event.h"
#include "hero/rules/growth.h"
#include "seven_day/model/seven_day_mgr.h"
#include "shop/model/shop.h"
#include "shop/view/shop.h"
#include "ui/icons/icon.h"
#include "ui/lists/sale_card.h"
#include "ui/named.h"
#include "ui/tips/tips.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/item_count_box.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// The hero whose soul stone is sold, if he can be called or can rise: how many of them the player has, and how many he
// still lacks.
std::string wayToHero(Game& game, const Items& goods)
{
    // Looks at the first of the goods alone, so there must be at least one.
    const std::string& stone = goods.begin()->first;
    if (kindOf(game.books, stone).type != ItemType::HS)
        return {};
    // A stone's id is its hero's id with one more character at the end, so cutting that off gives
    // the hero.
    const std::string hero = stone.substr(0, stone.size() - 1);
    const bool isHere = game.books.count(hero) > 0;
    if (!isHere && !isOpenHero(game.device.tables, hero))
        return {};
    const SoulStones stones = soulStonesOf(game.books, hero);
    // With 12 held of 30 needed he lacks 18; with 40 held the difference would be -10, so it stops
    // at 0.
    return named("hero_shop_tips6", stones.held) + "<br/>" +
           named(isHere ? "hero_shop_tips8" : "hero_shop_tips7",
                 std::max<std::int64_t>(0, stones.needed - stones.held));
}

// A shop: a card for each offer, and below them the player's coins, the time until other goods come and the button that
// brings them at once.
class ShopView final : public View
{
public:
    explicit ShopView(Game& its) : View(its, "shop") {}

    void show(const ViewArgs& args) override;

private:
    const ShopRow& row() const { return game.device.tables.get<ShopRow>().at(shop_->key()); }

    void standBeside(const std::string& path);
    void showPurse(ListRow& purse, const std::string& coin);
    void showShelf(const Shelf& shelf);
    void showOffer(ListRow& card, const ShopOffer& offer);
    void showRefresh(const std::optional<ShopRefresh>& refresh);
    void buy(const ShopOffer& offer);
    void askForRefresh(const ShopRefresh& refresh);

    // An offer with its place on the shelf. The offers are kept in a map sorted by id, so without
    // the place their order would be lost.
    struct Standing {
        int place = 0;
        ShopOffer offer;
    };

    // Not owned. It is null until show sets it, and the shop has to outlive the page's use of it.
    Shop* shop_ = nullptr;
    BindableArray<Standing> offers_;
    Owner shown_; // what is bound to the shop and its coins
};

void ShopView::show(const ViewArgs& args)
{
    const auto given = args.as<ShopArgs>();
    require(given.shop != nullptr, "a shop's page is opened without a shop");
    shop_ = given.shop;
    // The page can be shown again with another shop. Ties to the former one end here, or its shelf
    // would still draw on this page.
    shown_.endTies();
    offers_.updateTo({});
    list("offers").show(
        offers_, [this](ListRow& card, const Standing& standing) { showOffer(card, standing.offer); },
        [](const Standing& a, const Standing& b) { return a.place < b.place; });
    setTitleName(row().title);
    if (!given.aside.empty())
        standBeside(given.aside);
    const std::vector<std::string> coins = shop_->coins();
    // A shop that names no coins of its own gets the purses of its table row.
    list("purses").show(coins.empty() ? row().purses() : coins,
                        [this](ListRow& purse, const std::string& coin) { showPurse(purse, coin); });
    // What it had when he was here last may have gone.
    showShelf(given.load ? Shelf() : shop_->shelf.get());
    shop_->shelf.bindWrites(shown_, [this](const Shelf& shelf) { showShelf(shelf); });
    // Refreshes are counted by the day, whenever the goods change.
    game.events.addTaskListener(shown_, PlotEvent::NewDay, [this](const TaskEvent&) {
        // A shop without a refresh has no daily count to renew, so it isn't asked again.
        if (shop_->shelf->refresh)
            shop_->load();
    });
    // Loading comes last, when the shelf is already bound, so that the answer is drawn. The empty
    // shelf shown above has just turned on the label that says there is nothing, which would be
    // wrong while the answer is on its way.
    if (given.load) {
        label("empty").visible(false); // until it is known
        shop_->load();
    }
}

void ShopView::standBeside(const std::string& path)
{
    constexpr float gap = 4;
    Node &room = part<Node>("aside"), &offers = list("offers");
    // Runs once per page: a second show would otherwise add another page and narrow the list
    // again. With a room 200 wide, 204 are taken; a list 1000 wide becomes 796 and moves right by
    // 102, so its right edge stays where it was if its position is its middle.
    if (room.children().empty()) {
        addPage(room, path).show({});
        const float taken = room.size().width + gap;
        offers.size(offers.size().width - taken, offers.size().height).pos(offers.pos() + Vec2{taken / 2, 0});
    }
}

void ShopView::showPurse(ListRow& purse, const std::string& coin)
{
    constexpr float beside = 98, alone = 240; // the width of a coin's name, beside another purse and without one
    purse.label("coin").setString("item_name_" + coin).shrink(row().purses().size() > 1 ? beside : alone);
    purse.part<QEIcons>("icon").show({.id = coin});
    // The cards are drawn again with each change of the coins, because what they show depends on
    // what the player holds.
    bindHeld(game, purse, coin, [this, &purse](std::int64_t held) {
        purse.label("held").plain(convertNumber(double(held)));
        list("offers").refresh();
    });
    purse.button("more")
        .onClicked([this, coin] { showWayTo(game, coin, 0); })
        .visible(!kindOf(game.books, coin).get_way.empty());
}

void ShopView::showShelf(const Shelf& shelf)
{
    std::map<std::string, Standing> standing;
    // The size is read before the new entry goes in, so places count from 0: the first offer gets
    // 0, the second 1. Ids have to differ, as a later offer replaces an earlier one with the same
    // id.
    for (const ShopOffer& offer : shelf.offers)
        standing[offer.id] = {int(standing.size()), offer};
    offers_.updateTo(std::move(standing));
    // An end time alone doesn't mean that the shop is over; it counts as closed when no offers are
    // left either.
    const bool isClosed = shelf.closes > 0 && shelf.offers.empty();
    label("empty").setString(isClosed ? "activity_alreadyEnd" : "shop_empty").visible(shelf.offers.empty());
    auto& left = part<QECountdown>("left");
    part<Node>("renewal").visible(shelf.renewal > 0 || (shelf.closes > 0 && !isClosed));
    picture("clock").visible(shelf.renewal > 0);
    label("renewal_is").setString(shelf.renewal > 0 ? "word_SRT" : "duel_tips5");
    // New goods take precedence where a shelf has both times. With neither, the row that holds the
    // countdown is hidden, so it can keep its old state.
    if (shelf.renewal > 0)
        awaitNewGoods(left, game, *shop_);
    else if (shelf.closes > 0)
        left.format(getAtvTimerStr).until(game.serverTime, shelf.closes);
    showRefresh(shelf.refresh);
}

void ShopView::showOffer(ListRow& card, const ShopOffer& offer)
{
    const std::string lacking = offer.need ? tr(offer.need->text, offer.need->num) : "";
    // The handler takes a copy of the offer, since it runs long after this call and the shelf may
    // have been replaced by then.
    Sale sale = saleOf(*shop_, offer, [this, offer] { buy(offer); });
    sale.lacking = lacking;
    showSale(game, card, sale);
    const bool tellsMore = offer.limit > 1 || !offer.gives.empty();
    card.label("times").visible(tellsMore);
    if (!offer.gives.empty())
        card.label("times").plain(offer.gives);
    // The usual price stands above the price, or beside it where something else is told there.
    const Vec2 above = card.label("times").pos();
    card.part<Node>("usual").pos(tellsMore ? Vec2{above.x + 58, card.part<Node>("price").pos().y} : above);
    card.label("lacking").plain(lacking).visible(!lacking.empty());
    // An offer can be bought when nothing is lacking and some of it is left; otherwise the button
    // is gone, not just disabled.
    card.button("buy").visible(lacking.empty() && offer.left() > 0);
    const std::string way = wayToHero(game, offer.goods);
    card.button("way").onClicked([&card, way] { showTips(card.button("way"), way); }).visible(!way.empty());
}

void ShopView::buy(const ShopOffer& offer)
{
    // Offers that aren't sold in numbers go straight to the shop, one at a time.
    if (!offer.inNumbers)
        return shop_->buy(offer, 1);
    const auto& [coin, price] = *offer.price.begin();
    const std::int64_t held = game.get<UserItemMgr>().getItemById(coin);
    // Suggests as many as he can pay: 250 coins at 60 each give 4, or 3 if just 3 are left. With
    // 50 coins it is 0, which the clamp raises to 1. Something free is limited by what is left.
    // The clamp needs at least one left, and a division by a price of 0 has to be avoided.
    const std::int64_t affordable = price > 0 ? held / price : offer.left();
    View& question = askItemCount(game,
                                  {.titleName = row().title,
                                   .button = "word_buy",
                                   .id = offer.goods.begin()->first,
                                   .most = offer.left(),
                                   // Nobody spends all of his diamonds by mistake.
                                   .num = coin == "D" ? 1 : int(std::clamp<std::int64_t>(affordable, 1, offer.left())),
                                   .coin = coin,
                                   .price = [each = price](int count) { return each * count; }},
                                  *this, [this, offer](int count) { shop_->buy(offer, count); });
    // The question is tied to the offer: it makes sense while the shelf still has what he was
    // asked about.
    endWith(question, *this, [this, offer] { return shop_->shelf->has(offer); });
}

void ShopView::showRefresh(const std::optional<ShopRefresh>& refresh)
{
    part<Node>("refreshing").visible(refresh.has_value());
    if (!refresh)
        return;
    // With 3 left the button reads the word and "(3)"; with none left it has the bare word and is
    // disabled.
    button("refresh")
        .setLabelString(refresh->left > 0 ? fmt::format("{} ({})", tr("word_refresh"), refresh->left) : "word_refresh")
        .setIsEnabled(refresh->left > 0);
    // Keeps a copy, because the refresh belongs to a shelf that the next answer overwrites.
    button("refresh").onClicked([this, refresh = *refresh] { askForRefresh(refresh); });
    part<QERichText>("refresh_price").setString(priceText(game, refresh->price, "lightred"));
}

void ShopView::askForRefresh(const ShopRefresh& refresh)
{
    if (refresh.price.empty())
        return shop_->refresh();
    if (!checkPrice(*this, game, refresh.price))
        return;
    // The question is about the goods that stand there now, which a refresh throws away, and about today's price. When
    // one of these changes, it ends.
    const auto offer = [this] {
        // Reads the shelf afresh and not the refresh that was tapped, so a changed price is
        // noticed. An empty Spending stands for there being nothing to pay any more.
        const auto& now = shop_->shelf->refresh;
        if (!now || now->price.empty())
            return Spending();
        const auto& [coin, num] = *now->price.begin();
        Spending spending{.num = int(num),
                          .tips = tr("shop_refresh_question", num, tr("item_name_" + coin)),
                          .promptKey = now->promptKey,
                          .moreTips = tr("Expedition_tips8", now->used),
                          .coin = coin};
        // The ids of the goods are part of what is asked, so other goods on the shelf make it a
        // different question.
        for (const ShopOffer& good : shop_->shelf->offers)
            spending.about.push_back(good.id);
        return spending;
    };
    spendDiamonds(game, offer, *this, [this] { shop_->refresh(); });
}

}

Sale saleOf(Shop& shop, const ShopOffer& offer, std::function<void()> buy)
{
    // The shop is held by reference and must outlive the sale, while the offer is copied.
    return {.goods = offer.goods,
            .price = offer.price,
            .usualPrice = offer.usualPrice,
            .bought = offer.bought,
            .limit = offer.limit,
            .promptKey = offer.promptKey,
            .about = [&shop, offer] { return shop.shelf->has(offer); },
            .buy = std::move(buy)};
}

void awaitNewGoods(QECountdown& left, Game& game, Shop& shop)
{
    // Takes the renewal time as it is now, so this has to be called again after each new shelf, as
    // showShelf does.
    left.untilNews(game.serverTime, shop.shelf->renewal, [&shop] { shop.load(); });
}

void registerShopWindow(Features& features, const std::string& path)
{
    features.view<ShopView>(path);
}

}
