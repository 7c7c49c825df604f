#include "scene/sprite.h"
#include "ui/atlas_num.h"
#include "ui/button.h"
#include "ui/check_box.h"
#include "ui/countdown.h"
#include "ui/drop_down.h"
#include "ui/hero_strip.h"
#include "ui/icon.h"
#include "ui/label.h"
#include "ui/layout.h"
#include "ui/list.h"
#include "ui/page_view.h"
#include "ui/player_head.h"
#include "ui/progress_bar.h"
#include "ui/red_dot.h"
#include "ui/resource_num.h"
#include "ui/rich_text.h"
#include "ui/slider_bar.h"
#include "ui/spend_diamonds.h"
#include "ui/tab_bar.h"
#include "ui/text_input.h"
#include "ui/vip_sign.h"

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
        f("source", &PictureOptions::picture, needed);
        f("glow", &PictureOptions::glow);
    }
};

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

WidgetKind group()
{
    return {[](const Value&) { return std::make_unique<Node>(); }, {}};
}

}

const std::map<std::string, WidgetKind, std::less<>>& widgetKinds()
{
    // clang-format off
    static const std::map<std::string, WidgetKind, std::less<>> kinds = {
        {"button", widgetKind<QEButton>()},
        {"check", widgetKind<QECheckBoxGroup>()},
        {"countdown", widgetKind<QECountdown>()},
        {"diamond_button", widgetKind<QEUseDiamondBtn>()},
        {"drop_down", widgetKind<QEDropDownList>()},
        {"group", group()},
        {"head", widgetKind<QEPlayerHead>()},
        {"heroes", widgetKind<QECommonHeroScrollView>()},
        {"icon", widgetKind<QEIcons>()},
        {"input", widgetKind<QETextInput>()},
        {"label", widgetKind<QELabel>()},
        {"list", widgetKind<QEScrollList>()},
        {"number", widgetKind<QEAtlasNum>()},
        {"page_bar", widgetKind<QEPageBar>()},
        {"pages", widgetKind<QEPageView>()},
        {"picture", picture()},
        {"power", widgetKind<QEPower>()},
        {"progress", widgetKind<QEProgressBar>()},
        {"red_dot", widgetKind<QERedDot>()},
        {"resource", widgetKind<QEResourceNumBtn>()},
        {"rich_text", widgetKind<QERichText>()},
        {"scroll", widgetKind<UIScrollView>()},
        {"slider", widgetKind<QESliderBar>()},
        {"tabs", widgetKind<QETabBar>()},
        {"vip_sign", widgetKind<VipSign>()},
        {"water", widgetKind<QEExpWater>()},
    };
    // clang-format on
    return kinds;
}

}
