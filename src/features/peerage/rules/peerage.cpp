/*
 * Reads the ladder of titles from its table, whose size is the highest title, and settles a
 * purchase in the store.
 */
#include "peerage/rules/peerage.h"

namespace vq
{

namespace
{

struct PeerageTitle {
    static constexpr auto table = "lord_prestige_title";
    std::int64_t prestige_need = 0;
    static void fields(auto& f) { f("prestige_need", &PeerageTitle::prestige_need, needed); }
};

}

int topPeerage(Tables& tables)
{
    return static_cast<int>(tables.get<PeerageTitle>().size());
}

std::int64_t prestigeNeed(Tables& tables, int title)
{
    return tables.get<PeerageTitle>().at(std::to_string(title)).prestige_need;
}

int peerageAt(Tables& tables, std::int64_t prestige)
{
    // With needs of 0, 100 and 300, a prestige of 120 fails 3 and stops at 2. Title 1 isn't
    // checked: the walk down ends there.
    int title = topPeerage(tables);
    while (title > 1 && prestigeNeed(tables, title) > prestige)
        --title;
    return title;
}

void buyAsPeer(Ledger& me, const NobilityShopping& order, const PeerageGoods& bought)
{
    const PeerageOffer& offer = me.need(me.table<PeerageOffer>().find(std::to_string(order.id)));
    me.pay({{offer.god_type, offer.price}});
    // The goods come from the answer, the price from the table.
    me.grant(bought.item_list);
}

}
