/*
 * Compares what the player holds with what a price asks, and leads him to more of what is short.
 * bindHeld() picks the store that counts an id and feeds the cells of a CostRow; showWayTo() picks
 * the window to open. checkPrice() makes the same comparison once, for a tap, and ends in
 * showWayTo() too.
 */
#include "ui/widgets/cost_row.h"

#include "bag/model/item_mgr.h"
#include "festival/model/theme_mgr.h"
#include "ui/look.h"
#include "ui/tips/tips_items.h"

namespace vq
{

namespace
{

constexpr float countHeight = 22;
constexpr float widestGap = 56;

bool isCurrency(Game& game, const std::string& id)
{
    return game.get<UserItemMgr>().getConfigById(id).pack == ItemKind::purse;
}

// The type of the items that give a resource; nothing for what isn't one.
std::optional<ItemType> packsOf(std::string_view id)
{
    constexpr std::pair<std::string_view, ItemType> packs[] = {
        {"G", ItemType::P_G}, {"W", ItemType::P_W}, {"S", ItemType::P_S}, {"I", ItemType::P_I}, {"R", ItemType::P_R}};
    for (const auto& [resource, type] : packs)
        if (resource == id)
            return type;
    return {};
}

}

void bindHeld(Game& game, Owner& owner, const std::string& id, std::function<void(std::int64_t)> handler)
{
    const bool isFestive = game.get<UserItemMgr>().getConfigById(id).pack == festivePack;
    const auto& counts = isCurrency(game, id) ? game.user.score()
                         : isFestive          ? game.get<ThemeActivityMgr>().festival.state.coins
                                              : game.get<UserItemMgr>().bag.item_list;
    // An id without an entry in the store comes as null and counts as 0.
    counts.bind(owner, id, [handler = std::move(handler)](const std::int64_t* held) { handler(held ? *held : 0); });
}

void showWayTo(Game& game, const std::string& id, std::int64_t need, const Value& access)
{
    if (id == "D")
        return offerTopUp(game);
    if (const auto packs = packsOf(id)) {
        game.routes.goTo("addItem", {{"mode", 1}, {"itemType", static_cast<int>(*packs)}, {"id", id}, {"num", need}});
        return;
    }
    // Anything but an object is replaced by an empty one, so that the id can be set. It is written
    // last and wins over an "item" in `access`.
    Value params = access.is_object() ? access : Value::object();
    params["item"] = id;
    game.routes.goTo("itemAccess", params);
}

bool checkPrice(Node& asker, Game& game, const Items& price, const Value& access)
{
    constexpr double timeToRead = 0.5;
    constexpr int tag = 1329;
    // Two passes: items first, then currencies. Only the first thing found short is reported, so a
    // price that lacks both an item and a currency speaks of the item.
    for (const bool currencies : {false, true})
        for (const auto& [id, need] : price) {
            if (isCurrency(game, id) != currencies || game.get<UserItemMgr>().getItemById(id) >= need)
                continue;
            if (id != "D")
                game.prompts->showMsg(packsOf(id) ? "res_missing_" + id : tr("cost_short", tr("item_name_" + id)));
            // The values are captured by copy, as `price` may be gone when the delay ends. "D" has
            // no message to read and so no wait.
            asker.performWithDelay([&game, item = id, num = need, access] { showWayTo(game, item, num, access); },
                                   id == "D" ? 0 : timeToRead, tag);
            return false;
        }
    return true;
}

void CostRow::show(Game& game, const Items& price, const Value& access)
{
    removeAllChildren();
    // The same two passes put the currencies last; amounts of zero or less get no cell.
    for (const bool currencies : {false, true})
        for (const auto& [id, need] : price)
            if (need > 0 && isCurrency(game, id) == currencies)
                addCell(game, id, need, access);
    onResize();
}

void CostRow::addCell(Game& game, const std::string& id, std::int64_t need, const Value& access)
{
    const float side = options_.icon;
    auto& icon = add<QEIcons>();
    icon.show({.id = id}).size(side, side).name(id);
    auto& count = icon.add<QELabel>(TextOptions{.size = "qe_16", .face = "bold"});
    count.name("count").pos(side / 2, -countHeight / 2);
    auto& more = icon.add<Sprite>("plus");
    more.size(24, 24).pos(side - 5, side - 5).z(1);
    // The handler writes to children of `icon`, which is also the owner of the binding. With 5
    // held of 8 the count is red and the plus shows; with 8 of 8 it is green and the plus is
    // hidden. The click below reads that visibility to choose between the way to more and the
    // tips.
    bindHeld(game, icon, id, [&count, &more, need, dark = options_.dark](std::int64_t held) {
        count.plain(convertNumber(static_cast<double>(held)) + "/" + convertNumber(static_cast<double>(need)));
        count.color(colorOf(held < need ? (dark ? "lightred" : "red") : (dark ? "grassgreen" : "darkgreen")));
        more.visible(held < need);
    });
    icon.onClicked([&game, &icon, &more, id, need, access] {
        if (more.visible())
            showWayTo(game, id, need, access);
        else
            showTips(icon, ItemTips{id});
    });
}

void CostRow::onResize()
{
    const auto cells = static_cast<float>(children().size());
    // With icons of 60 the step is at most 116. Five cells in a width of 400 get 80 each and start
    // at (400 - 320) / 2 = 40; two keep 116 and start at 142. The row stays centred either way.
    const float step = std::min(options_.icon + widestGap, size().width / std::max(1.0f, cells));
    float x = (size().width - step * (cells - 1)) / 2;
    for (const auto& cell : children()) {
        constexpr float apart = 8;
        cell->pos(x, (size().height + countHeight) / 2);
        // Counts on every child being a cell from addCell(), with a label named "count".
        dynamic_cast<QELabel&>(*cell->child("count")).shrink(step - apart);
        x += step;
    }
}

}
