/*
 * Fills a card with the goods, price and count of one sale and takes a press on its button through
 * to the purchase. `showSale` gives the button its own copy of the sale; a press runs `offer`,
 * which stops at the first obstacle and otherwise buys at once or asks first. The player's
 * diamonds are looked up again at the press, so the button's caption may lag behind until the card
 * is filled anew.
 */
#include "ui/lists/sale_card.h"

#include "ui/lists/claimable_row.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

void showPrices(Game& game, Parts& card, const Sale& sale)
{
    // Only the first coin counts for the discount; an empty price counts as 0.
    const std::int64_t price = sale.price.empty() ? 0 : sale.price.begin()->second;
    const bool cheaper = sale.usualPrice > price;
    card.part<Node>("usual").visible(cheaper);
    card.picture("tag").visible(cheaper);
    if (cheaper) {
        // A usual price of 300 and a price of 200 give 100 - 67 = 33.
        card.label("discount").tr("sale_discount", 100 - std::lround(100.0 * double(price) / double(sale.usualPrice)));
        const float width = card.label("usual_price").plain(std::to_string(sale.usualPrice)).textSize().width;
        card.picture("strike").size(width + 6, 2);
    }
    // A sold out card passes the usual colour for lacking coins too, so it doesn't warn of them.
    const std::string_view lacking = sale.onDark ? "lightred" : "red", usual = sale.onDark ? "gold" : "darkgreen";
    card.part<QERichText>("price").setString(priceText(game, sale.price, sale.bought < sale.limit ? lacking : usual));
}

bool lacksDiamonds(Game& game, const Sale& sale)
{
    const auto diamonds = sale.price.find("D");
    return diamonds != sale.price.end() && !game.user.checkItem("D", diamonds->second);
}

// "Soul Coin ×5 and Lucky Clover"
std::string namesOf(const Items& goods)
{
    std::vector<std::string> names;
    for (const auto& [id, num] : goods)
        names.push_back(tr("item_name_" + id) + (num > 1 ? fmt::format("\u00a0×{}", num) : ""));
    return listed(names);
}

void offer(Game& game, Node& asker, const Sale& sale)
{
    if (!sale.lacking.empty())
        return game.prompts->showMsg(sale.lacking);
    // Diamonds come before the other coins: a player short of both is led to the top-up.
    if (lacksDiamonds(game, sale))
        return offerTopUp(game);
    if (!checkPrice(asker, game, sale.price))
        return;
    if (sale.promptKey.empty())
        return sale.buy();
    const auto spending = [&game, sale] {
        const auto& [coin, num] = *sale.price.begin();
        return Spending{.num = int(num),
                        .tips = tr("sale_question", namesOf(sale.goods), Markup{priceText(game, sale.price)}),
                        .promptKey = sale.promptKey,
                        .coin = coin,
                        .priceInTips = sale.price.size() > 1,
                        .about = sale.about ? sale.about() : Value()};
    };
    spendDiamonds(game, spending, asker, sale.buy);
}

}

std::string priceText(Game& game, const Items& price, std::string_view lacking)
{
    std::string text;
    for (const auto& [coin, num] : price) {
        // The no-break space keeps a picture with its number; the plain one between coins lets the
        // line wrap.
        text += fmt::format("{}<a img={}_28_28></a>\u00a0", text.empty() ? "" : " ", coin);
        text += game.books.count(coin) < num ? fmt::format("<font color=QEColor.{}>{}</font>", lacking, num)
                                             : std::to_string(num);
    }
    return text;
}

void showSale(Game& game, Parts& card, const Sale& sale)
{
    Node& goods = card.part<Node>("goods");
    goods.size(showRewardIcons(goods, sale.goods), goods.size().height);
    card.label("name").setString(sale.goods.size() == 1 ? "item_name_" + sale.goods.begin()->first : "sale_bundle");
    // Seven bought of a limit of five shows as five.
    card.label("times").tr("word_purchaseTimes", std::min(sale.bought, sale.limit), sale.limit);
    showPrices(game, card, sale);

    const bool soldOut = sale.bought >= sale.limit;
    card.part<Node>("sold_out").visible(soldOut);
    goods.opacity(soldOut ? 140 : 255);
    QEButton& buy = card.button("buy");
    buy.setLabelString(lacksDiamonds(game, sale) ? "word_PAYMENT" : "word_buy").visible(!soldOut);
    buy.onClicked([&game, &buy, sale] { offer(game, buy, sale); });
}

}
