/*
 * Turns the kind name of a layout part into a WidgetKind: a maker, which gets the part's value and
 * returns a new node, together with the names of its option fields. Pictures, texts, clips and
 * groups have makers written here; the other kinds in the table come straight from
 * widgetKind<T>(). findWidgetKind looks in this fixed table first and then among the widgets of
 * the current device's features, and returns null for a name that neither knows.
 */
#include "game/device.h"
#include "scene/figure.h"
#include "scene/sprite.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/layout.h"
#include "ui/lists/hero_strip.h"
#include "ui/lists/list.h"
#include "ui/lists/page_view.h"
#include "ui/lists/piece_list.h"
#include "ui/lists/ranked_list.h"
#include "ui/lists/result_roll.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/battle_fire.h"
#include "ui/widgets/button.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/drop_down.h"
#include "ui/widgets/label.h"
#include "ui/widgets/prize_wheel.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/resource_num.h"
#include "ui/widgets/reward_box.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/score_bar.h"
#include "ui/widgets/slider_bar.h"
#include "ui/widgets/switch.h"
#include "ui/widgets/tab_bar.h"
#include "ui/widgets/text_input.h"
#include "ui/widgets/upgrade_panel.h"
#include "ui/widgets/vip_sign.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// A picture by name, in its own size or stretched to the part's.
struct PictureOptions {
    std::string picture;
    bool glow = false;
    static void fields(auto& f)
    {
        // Layouts write this field as `source`, although the member is called `picture`; changing
        // the string would break those that use it.
        f("source", &PictureOptions::picture, needed);
        f("glow", &PictureOptions::glow);
    }
};

// Sprite is made from a bare picture name and not from a record, so the maker reads the options
// itself and sets the glow afterwards.
WidgetKind picture()
{
    return {[](const Value& value) {
                const auto options = readRecord<PictureOptions>(value);
                auto sprite = std::make_unique<Sprite>(options.picture);
                sprite->glowing(options.glow);
                return sprite;
            },
            layout::fieldNames<PictureOptions>()};
}

// A text whose anchor is on its left or right side has its lines aligned to that side, unless `align` says otherwise.
template <class Text>
WidgetKind text()
{
    // Keeps the field names of the usual kind and replaces only its maker.
    WidgetKind kind = widgetKind<Text>();
    kind.make = [](const Value& part) {
        auto options = readRecord<TextOptions>(part);
        const auto anchor = part.find("anchor");
        // An anchor that isn't a string is passed over, since get_ref below needs one. Only the
        // end of the name counts: one that ends in "left" gives "left", and one that ends in
        // neither side leaves `align` as it was read.
        if (!part.contains("align") && anchor != part.end() && anchor->is_string())
            for (const char* side : {"left", "right"})
                if (anchor->get_ref<const std::string&>().ends_with(side))
                    options.align = side;
        return std::make_unique<Text>(options);
    };
    return kind;
}

// A group that shows nothing outside itself.
WidgetKind clip()
{
    return {[](const Value&) { return std::make_unique<ClipRect>(Size()); }, {}};
}

WidgetKind group()
{
    return {[](const Value&) { return std::make_unique<Node>(); }, {}};
}

}

// The table is built on the first call and never changed, so a pointer into it stays good until
// the program ends. Its names win: a feature's widget called "button" would not be found here.
// std::less<> lets find() take the string_view without making a string of it.
const WidgetKind* findWidgetKind(std::string_view name)
{
    // clang-format off
    static const std::map<std::string, WidgetKind, std::less<>> kinds = {
        {"battle_fire", widgetKind<BattleFire>()},
        {"button", widgetKind<QEButton>()},
        {"check", widgetKind<QECheckBoxGroup>()},
        {"clip", clip()},
        {"costs", widgetKind<CostRow>()},
        {"countdown", widgetKind<QECountdown>()},
        {"diamond_button", widgetKind<QEUseDiamondBtn>()},
        {"drop_down", widgetKind<QEDropDownList>()},
        {"figure", widgetKind<Figure>()},
        {"group", group()},
        {"head", widgetKind<QEPlayerHead>()},
        {"heroes", widgetKind<QECommonHeroScrollView>()},
        {"icon", widgetKind<QEIcons>()},
        {"input", widgetKind<QETextInput>()},
        {"label", text<QELabel>()},
        {"list", widgetKind<QEScrollList>()},
        {"number", widgetKind<QEAtlasNum>()},
        {"page_bar", widgetKind<QEPageBar>()},
        {"pages", widgetKind<QEPageView>()},
        {"pieces", widgetKind<PieceList>()},
        {"picture", picture()},
        {"power", widgetKind<QEPower>()},
        {"progress", widgetKind<QEProgressBar>()},
        {"prize_wheel", widgetKind<PrizeWheel>()},
        {"ranking", widgetKind<RankedList>()},
        {"red_dot", widgetKind<QERedDot>()},
        {"result_roll", widgetKind<ResultRoll>()},
        {"reward_box", widgetKind<RewardBox>()},
        {"resource", widgetKind<QEResourceNumBtn>()},
        {"rich_text", text<QERichText>()},
        {"score_bar", widgetKind<ScoreBar>()},
        {"scroll", widgetKind<UIScrollView>()},
        {"slider", widgetKind<QESliderBar>()},
        {"switch", widgetKind<QESwitch>()},
        {"tabs", widgetKind<QETabBar>()},
        {"upgrade", widgetKind<UpgradePanel>()},
        {"vip_sign", widgetKind<VipSign>()},
        {"water", widgetKind<QEExpWater>()},
    };
    // clang-format on
    if (const auto common = kinds.find(name); common != kinds.end())
        return &common->second;
    // Asked anew on every call and not copied into the static table, because the answer depends on
    // which device is current.
    const auto& widgets = Device::current().features.widgets;
    const auto own = widgets.find(name);
    // The features keep ownership of the kind; the caller gets a bare pointer that lasts no longer
    // than their entry.
    return own == widgets.end() ? nullptr : own->second.get();
}

}
