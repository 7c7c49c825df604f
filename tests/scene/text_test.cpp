#include "core/log.h"
#include "scene/label.h"
#include "scene/sprite.h"
#include "scene/window.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

Picture plain(std::vector<std::uint8_t> rgba, int height = 1)
{
    return {std::make_shared<Texture>(1, height, rgba.data()), {}, {1, 1}, {0, 0, 1, 1}, {}};
}

}

// Sheets to look at: build/sheets/text_1.png as a common screen shows them, text_2.png as a fine one does.
class TextSheet : public testing::TestWithParam<int>
{
protected:
    Label& put(std::string_view text, const TextStyle& style, float x, float y)
    {
        auto& label = stage.root().add<Label>(text, style);
        label.anchor(0, 1).pos(x, y);
        return label;
    }
    void box(const Label& label)
    {
        auto& frame = stage.root().add<Sprite>(white);
        frame.color(rgb(0x804020)).opacity(50).size(label.size()).anchor(label.anchor()).pos(label.pos()).z(-1);
    }

    Window window{{.width = 960 * GetParam(), .height = 640 * GetParam(), .hidden = true}};
    Fonts fonts;
    Stage stage{window.size()};
    Picture white = plain({255, 255, 255, 255});
};

TEST_P(TextSheet, isWorthALook)
{
    Node& root = stage.root();
    root.add<Sprite>(white).color(rgb(0xe9d3a4)).size(480, 640).anchor(0, 0).z(-2);
    root.add<Sprite>(white).color(rgb(0x3b2415)).size(480, 640).anchor(0, 0).pos(480, 0).z(-2);
    const std::string_view words[] = {
        "The old king counts 0123456789 sheep",
        "Zwölf Boxkämpfer jagen Viktor über den Deich",
        "กษัตริย์ผู้กล้าหาญปกป้องอาณาจักรจากมังกร",
        "勇敢的国王保护王国免受巨龙侵袭",
        "勇敢な王は竜から王国を守る",
        "용감한 왕은 용으로부터 왕국을 지킨다",
        "Отважный король защищает королевство",
        "Ο γενναίος βασιλιάς, Vị vua dũng cảm",
        "محمد العربي has joined your guild (12) ❤️🐉",
    };
    float y = 632;
    for (const auto& each : words) {
        put(each, {.size = 16, .color = rgb(0x3a2212)}, 10, y);
        put(each, {.size = 20, .face = Face::bold, .color = rgb(0xffe5c4), .outline = 1.5f}, 490, y);
        y -= 27;
    }

    const TextStyle brown{.size = 18, .color = rgb(0x4c2f16)};
    y -= 4;
    box(put("Donaudampfschifffahrtsgesellschaftskapitän zu sein verlangt Übung.", brown, 10, y).wrap(210));
    box(put("กษัตริย์ผู้กล้าหาญปกป้องอาณาจักรจากมังกรไฟที่ดุร้าย", brown, 240, y).wrap(210).align(0.5f, 0.5f));
    y -= 110;
    box(put("Three lines are all that this letter may take, and the rest of what it has to say stays untold.", brown,
            10, y)
            .wrap(150)
            .maxLines(3));
    box(put("勇敢的国王保护王国免受巨龙侵袭，直到黎明。", brown, 170, y).wrap(130).align(1, 0.5f));
    auto& fixed = put("Right top in its box", brown, 320, y);
    fixed.align(1, 1).size(130, 80);
    box(fixed);
    y -= 90;
    box(put("Ausrüstungsverbesserung", brown, 10, y).shrink(120));
    box(put("Ausrüstung", brown, 140, y).shrink(120));
    put("🏰👨‍👩‍👧 \xff broken \xc3( text", brown, 270, y);

    const TextStyle title{.size = 34,
                          .face = Face::title,
                          .color = rgb(0xfff3b0),
                          .foot = rgb(0xe08a1e),
                          .outline = 2.5f,
                          .outlineColor = rgb(0x2a1206),
                          .shadow = {0, -2.5f},
                          .shadowColor = Color{0, 0, 0, 130}};
    y = 380;
    put("Royal Guild Hall", title, 490, y);
    put("Königliche Größe", {.size = 26, .face = Face::title, .outline = 2}, 490, y - 50)
        .fill(plain({255, 240, 200, 255, 255, 160, 60, 255, 190, 40, 20, 255, 255, 220, 120, 255}, 4));
    put("皇家公会大厅 왕국", title, 490, y - 90);
    put("Plain 12, as small as it gets: 1,250 / 3,000", {.size = 12, .color = rgb(0xffe5c4)}, 490, y - 140);
    put("Shadow", {.size = 22, .color = rgb(0xffffff), .shadow = {1, -1}}, 490, y - 165);
    put("Turned", {.size = 22, .color = rgb(0x75e55e)}, 620, y - 165).rotation(12);
    put("Scaled", {.size = 11, .color = rgb(0x75e55e)}, 720, y - 165).setScale(2);

    std::filesystem::create_directories(VORQUILL_BUILD "/sheets");
    window.show(stage);
    window.show(stage);
    EXPECT_TRUE(window.capture(fmt::format(VORQUILL_BUILD "/sheets/text_{}.png", GetParam())));
}

INSTANTIATE_TEST_SUITE_P(Screens, TextSheet, testing::Values(1, 2));

}
