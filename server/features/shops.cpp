/*
 * Runs the shops that sell from a table of goods. Each player has a Visit for each shop, and
 * viewing, refreshing and buying all go through enter first, which brings that Visit up to date
 * before anything is shown or sold. Goods are therefore renewed when the player next comes, not at
 * the hour itself. addShop ties these steps to the actions that the first page names.
 */
#include "server/features/shops.h"

#include "core/days.h"
#include "server/engine/day.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

// A day of -1 marks a shop that the player has never entered.
struct Visit : ShopDealings {
    std::int64_t day = -1; // for which the refreshes count

    static void fields(auto& f)
    {
        ShopDealings::fields(f);
        f("day", &Visit::day);
    }
};

struct Visits {
    static constexpr auto block = "shops";
    std::map<std::string, Visit> shops;
    static void fields(auto& f) { f("shops", &Visits::shops); }
};

// So many of each group, by lot among those for lords of his level. They stand in the order of the table. Nothing for a
// shop that always has all.
std::optional<std::vector<std::string>> drawGoods(Call& call, const ShopRow& shop)
{
    if (shop.drawn.empty())
        return {};
    // Both ends of a good's level range count as fitting. If fewer goods fit than there are
    // places, all of them stay.
    const auto& goods = call.tables().get<ShopGood>(shop.goods);
    std::vector<std::string> drawn;
    for (const auto& [type, places] : shop.drawn) {
        std::vector<std::string> fitting;
        for (const auto& [id, good] : goods)
            if (good.type == type && good.lvs[0] <= call.mine<Lord>().lv && call.mine<Lord>().lv <= good.lvs[1])
                fitting.push_back(id);
        leaveByLot(fitting, places);
        drawn.insert(drawn.end(), fitting.begin(), fitting.end());
    }
    return drawn;
}

Visit& enter(Call& call, const ShopWire& wire)
{
    const ShopRow& shop = call.table<ShopRow>().at(wire.shop);
    call.require(shop.entrance_id.empty() || isFeatureOpen(call, shop.entrance_id.c_str()), "shop_locked");
    Visit& visit = call.mine<Visits>().shops[wire.shop];
    // This has to be read before isNewDay, the one step here that is handed the day to change.
    const bool isFirst = visit.day < 0;
    if (isNewDay(call, visit.day))
        visit.refreshes = 0;
    // Stands without a value mean that the shop shows all its goods, while an empty list means
    // that the draw found none. Only the latter is drawn again at the next visit, for instance
    // when the lord has grown into a level with goods.
    const bool isEmpty = visit.stands && visit.stands->empty();
    // A renewal of 0 never falls due. However many renewals were missed, they make one draw, and
    // what was bought is forgotten with it.
    if (isFirst || isEmpty || (visit.renewal > 0 && visit.renewal <= call.now())) {
        visit.bought.clear();
        visit.stands = drawGoods(call, shop);
        visit.renewal = nextRenewal(shop.renews, call.now());
    }
    return visit;
}

struct BuyGood {
    std::string id, itemid;
    int buy_num = 1;
    int page = 0;

    static void fields(auto& f)
    {
        f("id", &BuyGood::id);
        f("itemid", &BuyGood::itemid);
        f("buy_num", &BuyGood::buy_num);
        f("page", &BuyGood::page);
    }
};

void buy(Call& call, const std::vector<ShopWire>& pages)
{
    const auto order = call.read<BuyGood>();
    const auto wire = std::ranges::find(pages, order.page, &ShopWire::page);
    call.require(wire != pages.end());
    // Entering may renew the goods just before the sale. An order for something that stood there
    // earlier then finds no offer and is refused as sold out.
    Visit& visit = enter(call, *wire);
    const Shelf shelf = shelfOf(call, *wire, visit);
    const auto offer = std::ranges::find_if(shelf.offers, [&](const ShopOffer& it) {
        return wire->byItem ? it.goods.contains(order.itemid) : it.id == order.id;
    });
    call.require(offer != shelf.offers.end(), "shop_sold_out");
    buyOffer(call, *offer, order.buy_num);
    const int bought = visit.bought[offer->id] += order.buy_num;
    if (wire->coinsLeft)
        call.answer({{"buy_num", bought}, {wire->coinsLeft, call.count(offer->price.begin()->first)}});
    // The amount told is in items, not in purchases: three times an offer of 5 makes 15.
    if (wire->tellsGoods)
        call.answer({{"item", order.itemid}, {"itemnum", offer->goods.begin()->second * order.buy_num}});
}

}

std::int64_t nextRenewal(const std::vector<int>& hours, std::int64_t now)
{
    // The hours have to be in rising order, since the first one still ahead is taken. With 9, 12
    // and 18, at exactly 12 o'clock the answer is 18 today, and at 20 o'clock it is 9 tomorrow.
    for (const int at : hours)
        if (const std::int64_t moment = dayStart(double(now)) + at * hour; moment > now)
            return moment;
    return hours.empty() ? 0 : nextDayStart(double(now)) + hours.front() * hour;
}

void addShop(Actions& actions, std::vector<ShopWire> pages, Actions::Handler door)
{
    actions.keep<Visits>();
    // Each action keeps its own copy of the door, because the handlers outlive this call. The door
    // comes before the step, so whoever it refuses doesn't enter the shop.
    const auto on = [&actions, &door](const char* action, Actions::Handler step) {
        actions.on(action, [door, step = std::move(step)](Call& call) {
            if (door)
                door(call);
            step(call);
        });
    };
    // The pages are merged into one answer, in which a later page overwrites equal keys of an
    // earlier one.
    const auto view = [pages](Call& call) {
        Value answer = Value::object();
        for (const ShopWire& wire : pages)
            answer.merge_patch(writeDealings(call, wire, enter(call, wire)));
        call.answer(answer);
    };
    // The list needs at least one page. Only the first one's action names are registered, and a
    // refresh concerns that page alone.
    const ShopWire& first = pages.front();
    on(first.view, view);
    if (first.renewal)
        on(first.renewal, view);
    if (first.refresh)
        on(first.refresh, [wire = first](Call& call) {
            Visit& visit = enter(call, wire);
            // Paid from the shelf as it is before the count of refreshes goes up. The time of the
            // next renewal stays as it was.
            payRefresh(call, shelfOf(call, wire, visit));
            ++visit.refreshes;
            visit.bought.clear();
            visit.stands = drawGoods(call, call.table<ShopRow>().at(wire.shop));
            call.answer(writeDealings(call, wire, visit));
        });
    on(first.buy, [pages](Call& call) { buy(call, pages); });
}

}
