/*
 * Reckons from the tables what a box holds and what one more help costs.
 */
#include "surprise/rules/boxes.h"

namespace vq
{

const SurpriseRule& surpriseRule(Tables& tables)
{
    return tables.get<SurpriseRule>().at("rule");
}

Items contentOf(Tables& tables, const SurpriseBox& box)
{
    const SurpriseRule& rule = surpriseRule(tables);
    // With 0.5 for each helper, 3 helpers make the share 2.5, so 10 of a thing become 25. Helpers
    // beyond the limit add nothing.
    const double share = 1 + rule.help_addition * std::min(box.helpers(), rule.help_people_limit);
    Items goods = tables.get<SurpriseReward>().at(std::to_string(box.box_id)).reward;
    for (auto& [id, num] : goods)
        num = std::llround(double(num) * share);
    return goods;
}

void buyHelp(Ledger& me, int bought)
{
    const SurpriseRule& rule = surpriseRule(me.tables());
    // The limit is checked before the payment. By the default rule the third help, with 2 bought,
    // costs 10 + 5 * 2 = 20.
    me.require(bought < rule.mostToBuy(), "M_box_tips19");
    me.pay({{"D", rule.helpPrice(bought)}});
}

}
