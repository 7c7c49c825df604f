/*
 * Keeps a selection over the bag's goods in step with the bag. Picks write into counts, updates of
 * the bag trim or drop entries there, and worth looks each picked key up in the bag again to
 * multiply its count by what one piece brings.
 */
#include "bag/model/picks.h"

namespace vq
{

Picks::Picks(UserItemMgr& items, Rules rules) : items_(items), rules_(std::move(rules))
{
    // With 5 picked and 3 left after a sale, the count falls to 3. New pieces don't raise it,
    // since the smaller number wins.
    items_.goods.bindUpdate(*this, [this](const std::string& key, const Goods&) {
        if (const Goods* goods = items_.goods.find(key); !goods)
            counts.remove(key);
        else if (has(key))
            counts.set(key, std::min(counts.get(key), goods->num));
    });
}

void Picks::pick(const std::string& key, bool picked)
{
    const Goods* goods = items_.goods.find(key);
    if (picked && goods && takes(*goods))
        counts.set(key, goods->num);
    else
        counts.remove(key);
}

void Picks::pickQuality(int quality, bool picked)
{
    // The quality is remembered even when the bag has nothing of it. Goods that arrive later
    // aren't picked by this.
    if (picked)
        qualities_.insert(quality);
    else
        qualities_.erase(quality);
    for (const auto& [key, goods] : items_.goods)
        if (items_.getConfigById(goods.id).quality == quality && takes(goods))
            pick(key, picked);
}

void Picks::setCount(const std::string& key, std::int64_t count)
{
    if (has(key))
        counts.set(key, std::clamp<std::int64_t>(count, 1, items_.goods.get(key).num));
}

Items Picks::worth() const
{
    Items sum;
    for (const auto& [key, count] : counts)
        for (const auto& [id, each] : rules_.brings(items_.goods.get(key).id))
            sum[id] += each * count;
    return sum;
}

}
