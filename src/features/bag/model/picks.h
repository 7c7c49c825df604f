#pragma once

#include "bag/model/item_mgr.h"

namespace vq
{

// What the player picks from his bag to give it away together: which things, and how many of each. It never holds more
// than he has, so after a sale the picks go by themselves, and after a refusal they are still there.
class Picks : public Owner
{
public:
    // What can be picked here, and what one of it brings.
    struct Rules {
        std::function<bool(const ItemKind&)> takes;
        std::function<Items(const std::string& id)> brings;
    };
    Picks(UserItemMgr& items, Rules rules);

    BindableArray<std::int64_t> counts; // by the key in the bag

    bool takes(const Goods& goods) const { return rules_.takes(items_.getConfigById(goods.id)); }
    bool has(const std::string& key) const { return counts.contains(key); }
    // Picks all there is of something, or nothing of it.
    void pick(const std::string& key, bool picked);
    void pickQuality(int quality, bool picked);
    const std::set<int>& qualities() const { return qualities_; }
    // At least one.
    void setCount(const std::string& key, std::int64_t count);

    Items all() const { return {counts.begin(), counts.end()}; }
    // What all of it brings.
    Items worth() const;

private:
    UserItemMgr& items_;
    Rules rules_;
    std::set<int> qualities_; // that were picked as a whole
};

}
