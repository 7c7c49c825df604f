/*
 * Picks the packs of one type that suit an svip level, both bounds included, and lists the
 * cheapest first.
 */
#include "offer/rules/offers.h"

namespace vq
{

std::vector<std::pair<int, const OfferedPack*>> packsFor(Tables& tables, const char* type, int svip)
{
    std::vector<std::pair<int, const OfferedPack*>> packs;
    for (const auto& [id, pack] : tables.get<OfferedPack>())
        if (pack.type == type && pack.need_svip_lv_min <= svip && svip <= pack.need_svip_lv_max)
            packs.emplace_back(std::stoi(id), &pack);
    // Packs of equal price keep the table's order.
    std::ranges::stable_sort(packs, {}, [](const auto& pack) { return pack.second->price; });
    return packs;
}

}
