#include "core/log.h"
#include "scene/label.h"
#include "scene/window.h"

#include <gtest/gtest.h>

namespace vq
{

// A sheet to look at: build/sheets/text.png.
TEST(Text, sheet)
{
    Window window({.width = 1920, .height = 1280, .hidden = true});
    Fonts fonts;
    Stage stage(window.size());
    Node& root = stage.root();
    root.add<Node>();
    const std::string words[] = {
        "The quick brown fox jumps over the lazy dog 0123456789",
        "Größenwahn, Zwölf Boxkämpfer jagen Viktor quer über den Deich",
        "กษัตริย์ผู้กล้าหาญปกป้องอาณาจักรจากมังกร",
        "勇敢的国王保护王国免受巨龙侵袭 勇敢な王は竜から王国を守る",
        "용감한 왕은 용으로부터 왕국을 지킨다",
        "Отважный король защищает королевство от дракона",
        "The player محمد العربي has joined your guild (12)",
        "Ο γενναίος βασιλιάς προστατεύει το βασίλειο",
        "Vị vua dũng cảm bảo vệ vương quốc khỏi con rồng 🐉",
    };
    float y = 620;
    for (const std::string& each : words) {
        root.add<Label>(each, 16).anchor(0, 0.5f).pos(10, y);
        root.add<Label>(each, 24).anchor(0, 0.5f).pos(460, y);
        y -= 34;
    }
    std::filesystem::create_directories(VORQUILL_BUILD "/sheets");
    window.show(stage);
    EXPECT_TRUE(window.capture(VORQUILL_BUILD "/sheets/text.png"));
}

}
