/*
 * Builds one large scene from the shipped pack, cell by cell, lets it run, draws it once and saves
 * the result as a picture. A cell holds a title and the nodes for one kind of drawing. The lasting
 * particles get five seconds to develop before the last cells are added, which are caught shortly
 * after their start. The test then looks for missing pictures and logged faults; how the sheet
 * looks is left to the eye.
 */
#include "core/log.h"
#include "places.h"
#include "scene/clip.h"
#include "scene/effects.h"
#include "scene/figure.h"
#include "scene/gpu/capture.h"
#include "scene/gpu/filters.h"
#include "scene/gpu/window.h"
#include "scene/progress.h"
#include "scene/shapes.h"
#include "scene/spare/fog.h"
#include "scene/text/font.h"

#include <gtest/gtest.h>

namespace vq
{

// All that the scene can draw on one sheet, to look at: build/scene_sheet.png. It uses the game's own pictures,
// particles and shaders, so it also tells when one of them is missing or broken.
TEST(SceneSheet, drawsEverythingWithoutAFault)
{
    Log log({.quiet = true});
    Packs packs;
    // ASSERT and not EXPECT, since without the pack nothing below can be judged.
    ASSERT_TRUE(packs.open(shippedPack())) << "build the target `content` first";
    Workers workers;
    Window window({.width = 1920, .height = 1280, .hidden = true});
    // Declared before the stage, as are the fonts, so that they are still there when its nodes are
    // destroyed.
    Pictures pictures(packs, workers);
    const Fonts fonts;
    Stage stage(window.size());
    Node& root = stage.root();
    root.add<Box>(stage.size(), rgb(0x59708a)).anchor(0, 0);

    int cells = 0;
    auto cell = [&](const char* title) -> Node& {
        auto& node = root.add<Node>().size(150, 150);
        // Six to a row, 150 wide with a gap of 10, filled from the top: index 7 is column 1, row
        // 1, so 165 and 325. Row 3 is the last that fits, at 485 - 480 = 5, which leaves room for
        // 24 cells.
        node.anchor(0, 0).pos(static_cast<float>(cells % 6) * 160 + 5, 485 - static_cast<float>(cells / 6) * 160);
        ++cells;
        node.add<Box>(Size{150, 150}, rgb(0x33435a), 8).anchor(0, 0);
        node.add<Label>(title, 11.0f).pos(75, 8);
        return node;
    };

    Node& shapes = cell("shapes");
    shapes.add<Disc>(20, rgb(0xe0b040)).border(rgb(0x402000), 3).pos(30, 115);
    // The fill is fully transparent, so this one is a mere ring.
    shapes.add<Disc>(20, Color{0, 0, 0, 0}).border(rgb(0xffffff), 1).pos(80, 115);
    shapes.add<Box>(Size{30, 30}, rgb(0xb03030), 6).border(rgb(0xffffff), 2).pos(125, 115).rotation(20);
    shapes.add<Line>(std::vector<Vec2>{{10, 30}, {50, 80}, {60, 30}, {100, 70}}, 4, rgb(0x80e0ff));
    shapes.add<Line>(std::vector<Vec2>{{10, 22}, {140, 28}}, 0.5f, rgb(0xffffff));
    shapes.add<Polygon>(std::vector<Vec2>{{105, 30}, {140, 30}, {140, 85}, {125, 50}, {105, 85}}, rgb(0x60c060));

    Node& clip = cell("clip and mask");
    auto& list = clip.add<ClipRect>(Size{60, 100});
    list.pos(40, 80);
    list.add<Sprite>("home_land").setScale(0.3f).pos(40, 50);
    auto& head = clip.add<Mask>();
    // What goes into shapes() gives the outline, what is added to the mask itself is seen through
    // it.
    head.shapes().add<Disc>(30, rgb(0)).pos(110, 105);
    head.add<Sprite>("hero_bust_H1").setScale(0.35f).pos(110, 95);
    // Inverted, so the disc and the star become holes in the dark box.
    auto& dark = clip.add<Mask>().inverted(true);
    dark.add<Box>(Size{60, 40}, rgb(0)).opacity(180).pos(110, 45);
    dark.shapes().add<Disc>(14, rgb(0)).pos(95, 45);
    dark.shapes().add<Sprite>("star").setScale(0.7f).pos(125, 45);

    Node& progress = cell("progress");
    using Fill = Progress::Fill;
    const std::pair<Fill, float> bars[] = {{Fill::right, 10}, {Fill::right, 65}, {Fill::left, 65}};
    float y = 130;
    for (const auto& [fill, percent] : bars) {
        progress.add<Sprite>("bar_back").size(130, 16).pos(75, y);
        progress.add<Progress>("bar_green", fill).percent(percent).size(126, 12).pos(75, y);
        y -= 20;
    }
    const std::pair<Fill, float> pies[] = {
        {Fill::clockwise, 30}, {Fill::clockwise, 70}, {Fill::up, 40}, {Fill::down, 40}};
    float x = 22;
    for (const auto& [fill, percent] : pies) {
        progress.add<Progress>("btn_blue", fill).percent(percent).size(30, 50).pos(x, 50);
        x += 35;
    }

    auto knight = [&](Node& parent, Vec2 at, const Filter& look) -> Node& {
        return parent.add<Figure>("MH1").anchor(0.5f, 0.5f).pos(at).setScale(0.55f).filter(look);
    };
    Node& filters = cell("plain, grey, hue, outline");
    // An empty look leaves the figure plain, to compare the three others with.
    knight(filters, {40, 112}, {});
    knight(filters, {110, 112}, greyFilter());
    knight(filters, {40, 56}, hueFilter(120));
    knight(filters, {110, 56}, outlineFilter());
    Node& shaders = cell("gold, blue, faded, tinted");
    knight(shaders, {40, 112}, shaderFilter("gold"));
    knight(shaders, {110, 112}, shaderFilter("blue"));
    knight(shaders, {40, 56}, outlineFilter()).opacity(120);
    knight(shaders, {110, 56}, {}).color(rgb(0x60ff60));

    Node& captured = cell("snapshot, soft snapshot");
    auto& card = captured.add<Sprite>("panel_parchment").size(70, 90).pos(40, 80);
    card.add<Label>("Camelot", 16.0f, rgb(0x503010)).pos(35, 70);
    card.add<Sprite>("star").pos(35, 30);
    captured.add<Sprite>(snapshot(card)).pos(110, 80);
    // Added after the sharp snapshot at the same place, so it lies on top, at half its scale.
    captured.add<Sprite>(snapshot(card, 0.25f)).pos(110, 80).setScale(0.5f);

    for (const char* name : {"fire", "smoke", "blossom"}) {
        // Cut off above the title, which has the lowest 20 of the cell.
        auto& sky = cell(name).add<ClipRect>(Size{150, 130});
        sky.anchor(0, 0).pos(0, 20);
        auto& particles = sky.add<Particles>(name);
        particles.pos(75, 50);
        if (std::string_view(name) == "blossom")
            particles.size(200, 10).pos(110, 125);
    }
    Node& fog = cell("fog of war");
    fog.add<Sprite>("home_land").size(150, 130).pos(75, 85);
    auto& mist = fog.add<FogWarMap>(Size{150, 130}, Size{15, 13});
    mist.pos(75, 85);
    // The steps of 15 and 13 match the second size given to the fog, so the 24 places spread
    // evenly: four rows of five and one of four.
    for (int i = 0; i < 24; ++i)
        mist.onUpdateSprite({30 + static_cast<float>(i % 5) * 15, 40 + static_cast<float>(i / 5) * 13});

    Node& light = cell("light, multiply, screen");
    light.add<Sprite>("home_land").size(150, 130).pos(75, 85);
    light.add<Sprite>("glow").glowing(true).color(rgb(0xffc060)).setScale(0.7f).pos(35, 90);
    light.add<Sprite>("rays_gold").blend(Blend::multiply).setScale(0.3f).pos(80, 90);
    light.add<Sprite>("rays_gold").blend(Blend::screen).setScale(0.3f).pos(120, 90);

    Node& slices = cell("nine parts");
    slices.add<Sprite>("btn_green").size(130, 40).pos(75, 120);
    slices.add<Sprite>("btn_green").size(40, 70).pos(30, 55);
    slices.add<Sprite>("frame_min").size(80, 70).pos(100, 55);

    Node& figures = cell("figures");
    const char* actions[] = {"run", "attack", "dead", "hurt"};
    for (int i = 0; i < 4; ++i) {
        auto& soldier = figures.add<Figure>("MS1", i % 2 ? "red" : "blue");
        // i % 2 picks the colour and the column, i / 2 the row and with it the facing.
        soldier.face(i < 2 ? Facing::front : Facing::back).hold(actions[i], 0.3);
        soldier.pos(40 + static_cast<float>(i % 2) * 70, 12 + static_cast<float>(i / 2) * 60);
    }
    cell("bust").add<Figure>(bustOf("H2")).setScale(0.35f).pos(75, 22);

    for (int frame = 0; frame < 300; ++frame)
        stage.step(1 / 60.0);
    // From here 12 steps, 0.2 seconds, pass before the sheet is drawn. The fire moves for 0.4, so
    // it is caught half way: (20, 40) plus half of (90, 60) is (65, 70).
    cell("a moving fire").add<Particles>("fire").pos(20, 40).run(moveBy(0.4, {90, 60}));
    cell("spark").add<Particles>("spark").pos(75, 75);
    cell("reward").add<Particles>("reward").pos(75, 75);
    for (int frame = 0; frame < 12; ++frame)
        stage.step(1 / 60.0);
    window.show(stage);
    EXPECT_TRUE(window.capture(inBuild("scene_sheet.png")));
    // The message is put together only when the check fails, so begin() is never read from an
    // empty set.
    EXPECT_TRUE(pictures.missing().empty()) << *pictures.missing().begin();
    EXPECT_EQ(log.faults(), 0);
}

}
