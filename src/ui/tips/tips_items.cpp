/*
 * Builds the cards of items, gifts and rewards, and supplies the colours, descriptions and sources
 * written on them. The helpers look an id up in the current device's item table on each call, so
 * no state is kept here. An id that the table lacks still gets a card: its name is goldwhite, its
 * description has an empty figure and no sources follow.
 */
#include "ui/tips/tips_items.h"

#include "bag/rules/items.h"
#include "game/device.h"
#include "ui/look.h"

namespace vq
{

std::string colorOfItem(const std::string& id)
{
    const ItemKind* kind = Device::current().tables.get<ItemKind>().find(id);
    return kind ? colorOfQuality(kind->quality) : "goldwhite";
}

// Light enough to be read on the dark card.
std::string colorOfQuality(int quality)
{
    // Moves each part two fifths of the way to 255 in whole numbers: 100 becomes 162, 0 becomes
    // 102. The result never passes 255, so the cast back to a byte loses nothing.
    auto lighter = [](std::uint8_t part) { return std::uint8_t(part + (255 - part) * 2 / 5); };
    const Color color = getColorByQuality(quality);
    return convertColor2({lighter(color.r), lighter(color.g), lighter(color.b)});
}

// A hero has the colour of an item that is as rare.
std::string colorOfHeroQuality(int quality)
{
    // Indexed by the hero's quality less one, after clamping it to 1–4: 2 gives item quality 4,
    // while 0 and 9 give 1 and 6 instead of reading outside the array.
    constexpr std::array ofItems{1, 4, 5, 6};
    return colorOfQuality(ofItems[std::size_t(std::clamp(quality, 1, int(ofItems.size()))) - 1]);
}

namespace
{

// How much an item does, as its description says it.
std::string figureOf(const ItemKind& kind)
{
    const auto buff = kind.effect.find("buff");
    // Without a buff the first stored effect is the figure, provided it is a number; with no
    // effects, or another kind of value, the figure is empty.
    if (buff == kind.effect.end())
        return kind.effect.empty() || !kind.effect.begin()->second.is_number()
                   ? ""
                   : textOf(kind.effect.begin()->second.get<double>());
    // Only values above 0 and up to 1 count as shares, so 0.15 is passed on as 15 percent. The
    // first such entry wins; without one the figure is empty.
    const auto& shares = Device::current().tables.get<ItemBuff>().at(buff->second.get<std::string>()).effect;
    const auto share =
        std::ranges::find_if(shares, [](const auto& each) { return each.second > 0 && each.second <= 1; });
    return share == shares.end() ? "" : inPercent(share->second * 100);
}

}

std::string itemDescription(const std::string& id)
{
    const ItemKind* kind = Device::current().tables.get<ItemKind>().find(id);
    return tr("item_desc_" + id, kind ? figureOf(*kind) : "");
}

void explain(QEIconTips& tips, const ItemTips& item)
{
    tips.head({.icon = {.id = item.id}, .title = "item_name_" + item.id, .color = colorOfItem(item.id)});
    tips.line();
    if (const ItemKind* kind = Device::current().tables.get<ItemKind>().find(item.id))
        for (const char* what : {"t_attack", "t_wisdom", "t_def", "t_hp"})
            if (const std::int64_t value = kind->gives(what); value > 0)
                tips.value(std::string("word_") + what, fmt::format("+{}", value), {}, "grassgreen");
    tips.text(itemDescription(item.id));
    addWays(tips, item.id);
}

void explain(QEIconTips& tips, const ChargeVipTips& gift)
{
    const std::string& id = gift.item_id;
    tips.head({.icon = {.id = id}, .title = "item_name_" + id, .color = colorOfItem(id)});
    tips.line();
    tips.title("word_source");
    tips.text(gift.desc);
    if (gift.way.empty())
        return;
    tips.line();
    tips.title("bk_access");
    for (const std::string& way : gift.way)
        tips.text(way);
}

std::vector<std::string> waysTo(const std::string& id)
{
    std::vector<std::string> names;
    if (const ItemKind* kind = Device::current().tables.get<ItemKind>().find(id))
        for (const int way : kind->get_way_tips)
            names.push_back(fmt::format("get_way_{}", way));
    return names;
}

void addWays(QEIconTips& tips, const std::string& id)
{
    const std::vector<std::string> ways = waysTo(id);
    // Leaves before the divider and heading, which would otherwise stand over an empty list.
    if (ways.empty())
        return;
    tips.line();
    tips.title("bk_access");
    for (const std::string& way : ways)
        tips.text(way);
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
