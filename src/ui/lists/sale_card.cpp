#include "ui/lists/sale_card.h"

#include "ui/lists/claimable_row.h"
#include "ui/widgets/cost_row.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

void showPrices(Parts& card, const Sale& sale)
{
    const bool cheaper = sale.usualPrice > sale.price;
    card.part<Node>("usual").visible(cheaper);
    card.picture("tag").visible(cheaper);
    if (cheaper) {
        card.label("discount").tr("sale_discount", 100 - std::lround(100.0 * sale.price / sale.usualPrice));
        const float width = card.label("usual_price").plain(std::to_string(sale.usualPrice)).textSize().width;
        card.picture("strike").size(width + 6, 2);
    }
    card.picture("coin").picture(sale.coin + "_28_28");
    card.label("price").plain(std::to_string(sale.price));
}

void offer(Game& game, Node& asker, const Sale& sale)
{
    if (sale.coin == "D" && !game.user.checkItem(sale.coin, sale.price))
        return offerTopUp(game);
    if (checkPrice(asker, game, {{sale.coin, sale.price}}))
        spendDiamonds(game, {sale.price, "sale_question", sale.promptKey, sale.coin}, asker, sale.buy);
}

}

void showSale(Game& game, Parts& card, const Sale& sale)
{
    Node& goods = card.part<Node>("goods");
    goods.size(showRewardIcons(goods, sale.goods), goods.size().height);
    card.label("name").setString(sale.goods.size() == 1 ? "item_name_" + sale.goods.begin()->first : "sale_bundle");
    card.label("times").tr("word_purchaseTimes", std::min(sale.bought, sale.limit), sale.limit);
    showPrices(card, sale);

    const bool soldOut = sale.bought >= sale.limit;
    card.part<Node>("sold_out").visible(soldOut);
    goods.opacity(soldOut ? 140 : 255);
    QEButton& buy = card.button("buy");
    const bool topsUp = sale.coin == "D" && !game.user.checkItem(sale.coin, sale.price);
    buy.setLabelString(topsUp ? "word_PAYMENT" : "word_buy").visible(!soldOut);
    buy.onClicked([&game, &buy, sale] { offer(game, buy, sale); });
}

}
