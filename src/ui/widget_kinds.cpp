#include "scene/sprite.h"
#include "ui/button.h"
#include "ui/label.h"
#include "ui/layout.h"
#include "ui/list.h"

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
    static const std::map<std::string, WidgetKind, std::less<>> kinds = {
        {"button", widgetKind<QEButton>()},   {"group", group()},     {"label", widgetKind<QELabel>()},
        {"list", widgetKind<QEScrollList>()}, {"picture", picture()}, {"scroll", widgetKind<UIScrollView>()},
    };
    return kinds;
}

}
