/*
 * Builds the cards of single items and of rewards, sharing one source for an item's colour and
 * description. A reward card shows its icons first, then the optional text, and repeats name and
 * description for each item only when details are asked for.
 */
#include "ui/tips_items.h"

#include "bag/rules/items.h"
#include "game/device.h"
#include "ui/look.h"

namespace vq
{

// Light enough to be read on the dark card.
std::string colorOfItem(const std::string& id)
{
    const ItemKind* kind = Device::current().tables.get<ItemKind>().find(id);
    if (!kind)
        return "goldwhite";
    // Each part goes two fifths of the way to 255, so 50 becomes 132 and 255 stays as it is; the
    // cast can't overflow.
    auto lighter = [](std::uint8_t part) { return std::uint8_t(part + (255 - part) * 2 / 5); };
    const Color color = getColorByQuality(kind->quality);
    return convertColor2({lighter(color.r), lighter(color.g), lighter(color.b)});
}

std::string itemDescription(const std::string& id)
{
    return tr("item_desc_" + id);
}

void explain(QEIconTips& tips, const ItemTips& item)
{
    tips.head({.icon = {.id = item.id}, .title = "item_name_" + item.id, .color = colorOfItem(item.id)});
    tips.line();
    tips.text(itemDescription(item.id));
}

void explain(QEIconTips& tips, const RewardTips& reward)
{
    tips.title("word_reward");
    tips.icons(reward.items);
    if (!reward.text.empty()) {
        tips.line();
        tips.text(reward.text);
    }
    if (!reward.details)
        return;
    for (const IconData& item : reward.items) {
        tips.line();
        tips.title("item_name_" + item.id, colorOfItem(item.id));
        tips.text(itemDescription(item.id));
    }
}

}
