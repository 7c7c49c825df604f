#include "bag/model/item_mgr.h"
#include "shop/model/shop.h"
#include "shop/view/shop.h"
#include "ui/icons/icon.h"
#include "ui/lists/sale_card.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/item_count_box.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// A shop: a card for each offer, and below them the player's coins, the time until other goods come and the button that
// brings them at once.
class ShopView final : public View
{
public:
    explicit ShopView(Game& its) : View(its, "shop") {}

    void show(const ViewArgs& args) override;

private:
    const ShopRow& row() const { return game.device.tables.get<ShopRow>().at(shop_->key()); }

    void showShelf(const Shelf& shelf);
    void showOffer(ListRow& card, const ShopOffer& offer);
    void showRefresh(const std::optional<ShopRefresh>& refresh);
    void buy(const ShopOffer& offer);
    void askForRefresh(const ShopRefresh& refresh);

    struct Standing {
        int place = 0;
        ShopOffer offer;
    };

    Shop* shop_ = nullptr;
    BindableArray<Standing> offers_;
    Owner shown_; // what is bound to the shop and its coins
};

void ShopView::show(const ViewArgs& args)
{
    const auto given = args.as<ShopArgs>();
    require(given.shop != nullptr, "a shop's page is opened without a shop");
    shop_ = given.shop;
    shown_.endTies();
    offers_.updateTo({});
    list("offers").show(
        offers_, [this](ListRow& card, const Standing& standing) { showOffer(card, standing.offer); },
        [](const Standing& a, const Standing& b) { return a.place < b.place; });
    setTitleName(row().title);
    label("coin").plain(_TC("item_name_" + row().coin));
    part<QEIcons>("purse").show({.id = row().coin});
    bindHeld(game, shown_, row().coin, [this](std::int64_t held) {
        label("held").plain(std::to_string(held));
        list("offers").refresh();
    });
    shop_->shelf.bind(shown_, [this](const Shelf& shelf) { showShelf(shelf); });
    if (given.load)
        shop_->load();
}

void ShopView::showShelf(const Shelf& shelf)
{
    std::map<std::string, Standing> standing;
    for (const ShopOffer& offer : shelf.offers)
        standing[offer.id] = {int(standing.size()), offer};
    offers_.updateTo(std::move(standing));
    label("empty").visible(shelf.offers.empty());
    part<Node>("renewal").visible(shelf.renewal > 0);
    part<QECountdown>("left").until(game.serverTime, shelf.renewal,
                                    shelf.renewal > 0 ? [this] { shop_->load(); } : std::function<void()>());
    showRefresh(shelf.refresh);
}

void ShopView::showOffer(ListRow& card, const ShopOffer& offer)
{
    const std::string lacking = offer.need ? tr(offer.need->text, offer.need->num) : "";
    showSale(game, card,
             {.goods = offer.goods,
              .price = offer.price,
              .usualPrice = offer.usualPrice,
              .bought = offer.bought,
              .limit = offer.limit,
              .lacking = lacking,
              .buy = [this, offer] { buy(offer); }});
    card.label("times").visible(offer.limit > 1 || !offer.gives.empty());
    if (!offer.gives.empty())
        card.label("times").plain(offer.gives);
    card.label("lacking").plain(lacking).visible(!lacking.empty());
    card.button("buy").visible(lacking.empty() && offer.left() > 0);
}

void ShopView::buy(const ShopOffer& offer)
{
    if (offer.left() == 1)
        return shop_->buy(offer, 1);
    const auto& [coin, price] = *offer.price.begin();
    const std::int64_t held = game.get<UserItemMgr>().getItemById(coin);
    const std::int64_t affordable = price > 0 ? held / price : offer.left();
    askItemCount(game,
                 {.titleName = row().title,
                  .button = "word_buy",
                  .id = offer.goods.begin()->first,
                  .most = offer.left(),
                  .num = int(std::clamp<std::int64_t>(affordable, 1, offer.left())),
                  .coin = coin,
                  .price = [each = price](int count) { return each * count; }},
                 *this, [this, offer](int count) { shop_->buy(offer, count); });
}

void ShopView::showRefresh(const std::optional<ShopRefresh>& refresh)
{
    part<Node>("refreshing").visible(refresh.has_value());
    if (!refresh)
        return;
    button("refresh")
        .setLabelString(refresh->left > 0 ? fmt::format("{} ({})", tr("word_refresh"), refresh->left) : "word_refresh")
        .setIsEnabled(refresh->left > 0);
    button("refresh").onClicked([this, refresh = *refresh] { askForRefresh(refresh); });
    part<QERichText>("refresh_price").setString(priceText(game, refresh->price, "lightred"));
}

void ShopView::askForRefresh(const ShopRefresh& refresh)
{
    if (!checkPrice(*this, game, refresh.price))
        return;
    const auto& [coin, num] = *refresh.price.begin();
    createMsgBox(game,
                 {.text = tr("shop_refresh_question", num, tr("item_name_" + coin)),
                  .moreText = tr("Expedition_tips8", refresh.used),
                  .type = MsgBoxType::eQuery,
                  .promptKey = "shop_refresh_prompt_key"},
                 *this, [this](const MsgBoxAnswer& answer) {
                     if (answer.confirmed)
                         shop_->refresh();
                 });
}

}

void registerShopWindow(Features& features, const std::string& path)
{
    features.view<ShopView>(path);
}

}
