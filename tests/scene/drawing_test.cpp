/*
 * Draws small scenes in a hidden window and reads single pixels back to check shapes, text, clips,
 * masks, layers, filters and snapshots. A test fills the stage through root, calls draw() and then
 * asks at() for colours, since at() reads whatever was drawn last. Some tests drive the canvas
 * directly, between its own start() and finish(). Expected values follow from positions and sizes:
 * a box 20 wide at 10 covers the pixels 10 to 29.
 */
#include "core/log.h"
#include "scene/clip.h"
#include "scene/gpu/capture.h"
#include "scene/gpu/filters.h"
#include "scene/gpu/window.h"
#include "scene/progress.h"
#include "scene/shapes.h"
#include "scene/spare/fog.h"
#include "scene/text/label.h"

#include <gtest/gtest.h>

namespace vq
{

constexpr Color red = rgb(0xff0000), green = rgb(0x00ff00), blue = rgb(0x0000ff), black = rgb(0);

// GoogleTest finds this by its name and argument type when a comparison fails; int keeps the
// channels from being written as characters.
static void PrintTo(Color c, std::ostream* out)
{
    *out << int{c.r} << ' ' << int{c.g} << ' ' << int{c.b} << ' ' << int{c.a};
}

static Picture painted(int width, int height, const std::vector<Color>& pixels)
{
    // The cast relies on a Color being exactly r, g, b and a, one byte each.
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(pixels.data());
    const Size size{static_cast<float>(width), static_cast<float>(height)};
    return {std::make_shared<Texture>(width, height, bytes), {}, size, {0, 0, size.width, size.height}, {}};
}

// What a player would see, pixel by pixel, on a screen with one pixel a unit.
class DrawingTest : public testing::Test
{
protected:
    void draw()
    {
        window.canvas().start(window.size(), window.pixelWidth(), window.pixelHeight());
        stage.draw(window.canvas());
        window.canvas().finish();
    }
    // The pixel whose left bottom corner is at this point.
    Color at(int x, int y)
    {
        Color colour;
        glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &colour);
        // The alpha left in the window is not part of what is seen, so it is set to 255 and
        // colours compare by r, g and b.
        return colour.withAlpha(255);
    }

    Log log{{.quiet = true}};
    // Members go in reverse order, so the stage with its nodes is gone before the window they were
    // drawn in.
    Window window{{.hidden = true}};
    Stage stage{window.size()};
    Node& root{stage.root()};
};

TEST_F(DrawingTest, edgesOnWholePixelsAreSharpAndOthersSmooth)
{
    root.add<Box>(Size{20, 20}, red).anchor(0, 0).pos(10, 10);
    // Half of pixel column 50 is covered, which gives 255 / 2, about 128.
    root.add<Box>(Size{20, 20}, red).anchor(0, 0).pos(50.5f, 10);
    root.add<Disc>(30, red).border(green, 4).pos(200, 100);
    // Six wide around its points, the line covers y from 7 to 13. The pixel at (341, 8) lies past
    // the end of one stretch and below the start of the other, so only a joined corner fills it.
    root.add<Line>(std::vector<Vec2>{{300, 10}, {340, 10}, {340, 50}}, 6, blue);
    draw();
    EXPECT_EQ(at(9, 15), black);
    EXPECT_EQ(at(10, 15), red);
    EXPECT_EQ(at(29, 29), red);
    EXPECT_EQ(at(30, 29), black);
    EXPECT_NEAR(at(50, 15).r, 128, 2);
    EXPECT_EQ(at(200, 100), red);
    EXPECT_EQ(at(230, 100), green);
    EXPECT_EQ(at(233, 100), black);
    EXPECT_EQ(at(320, 8), blue);
    EXPECT_EQ(at(341, 8), blue) << "the corner is filled";
    EXPECT_EQ(at(338, 48), blue);
}

TEST_F(DrawingTest, whatFailsToDrawItselfCostsOneFrame)
{
    struct Broken final : Node {
        void draw(Canvas& canvas, const Matrix&, Color) override
        {
            // The layer is still open when the error leaves, so the box drawn later is seen only
            // if the canvas does not carry that layer into the next frame.
            canvas.beginLayer({0, 0, 20, 20});
            throw Error("broken");
        }
    };
    Node& broken = root.add<Broken>();
    EXPECT_NO_THROW(window.show(stage));
    EXPECT_NO_THROW(fadeAway(broken, root, 1)) << "a window that closes has more to do";
    broken.removeNow();
    root.add<Box>(Size{20, 20}, red).anchor(0, 0);
    draw();
    EXPECT_EQ(at(10, 10), red);
}

TEST_F(DrawingTest, aBentAreaIsFilledAsItIsDrawn)
{
    root.add<Polygon>(std::vector<Vec2>{{0, 0}, {0, 60}, {20, 60}, {20, 20}, {60, 20}, {60, 0}}, red);
    draw();
    EXPECT_EQ(at(5, 55), red);
    EXPECT_EQ(at(55, 5), red);
    EXPECT_EQ(at(40, 40), black);
}

TEST_F(DrawingTest, lettersHaveTheirTextsColourAndEmojiTheirOwn)
{
    Fonts fonts;
    for (const auto& [text, colour] : {std::pair{"国王", red}, {"💚", green}}) {
        Label& label = root.add<Label>(text, 40, red);
        label.pos(200, 200);
        draw();
        int whole = 0, strange = 0;
        for (int y = 170; y < 230; ++y)
            for (int x = 150; x < 250; ++x) {
                const Color seen = at(x, y);
                // The label is red both times, so a tinted heart would show more red than green
                // and count as strange. Black ground compares 0 with 0 and counts for nothing.
                const int own = colour == red ? seen.r : seen.g, other = colour == red ? seen.g + seen.b : seen.r;
                whole += own > 180;
                strange += other > own;
            }
        EXPECT_GT(whole, 100) << text;
        EXPECT_EQ(strange, 0) << text;
        label.visible(false);
    }
}

TEST_F(DrawingTest, lightIsAddedToWhatIsThere)
{
    root.add<Box>(Size{20, 20}, rgb(0x004000)).anchor(0, 0);
    // Channels add up: 004000 and ff0000 give ff4000, where a plain picture would hide the box.
    root.add<Sprite>(painted(1, 1, {red})).glowing(true).size(20, 20).anchor(0, 0);
    draw();
    EXPECT_EQ(at(5, 5), rgb(0xff4000));
}

TEST_F(DrawingTest, aStretchedPictureKeepsItsCapsWhereItsEdgesWereTrimmed)
{
    // Of 6 x 6 units the outer one is empty and was trimmed; caps of 2 leave 2 in the middle.
    std::vector<Color> pixels(16, green);
    for (int i : {0, 3, 12, 15})
        pixels[static_cast<std::size_t>(i)] = red;
    Picture frame = painted(4, 4, pixels);
    frame.size = {6, 6};
    frame.frame = {1, 1, 4, 4};
    // Each cap of 2 is one trimmed unit and one red pixel, and caps are not stretched: at a width
    // of 40, column 0 stays empty, 1 and 38 are red and 39 is empty. The green middle takes up the
    // rest.
    frame.slice = {2, 2, 2, 2};
    root.add<Sprite>(frame).size(40, 20).anchor(0, 0);
    draw();
    EXPECT_EQ(at(0, 10), black);
    EXPECT_EQ(at(1, 1), red);
    EXPECT_EQ(at(38, 18), red);
    EXPECT_EQ(at(39, 18), black);
    EXPECT_GT(at(20, 10).g, 250);
}

TEST_F(DrawingTest, aClipCutsWhatIsSeenAndTouched)
{
    auto& list = root.add<ClipRect>(Size{100, 100});
    list.anchor(0, 0).pos(50, 50);
    int taps = 0;
    // Centred at 100 on the stage, the box runs from -100 to 300, so the tap at 160 meets the box
    // but falls outside the clip, which ends at 150.
    list.add<Box>(Size{400, 20}, red).pos(50, 50).onClick([&](const Touch&) { ++taps; });
    draw();
    EXPECT_EQ(at(50, 100), red);
    EXPECT_EQ(at(149, 100), red);
    EXPECT_EQ(at(49, 100), black);
    EXPECT_EQ(at(150, 100), black);
    stage.tap({60, 100});
    stage.tap({160, 100});
    EXPECT_EQ(taps, 1);
}

TEST_F(DrawingTest, whatGoesOnBeyondAClipFadesOutBeforeItsEdge)
{
    struct List : ClipRect {
        List() : ClipRect({100, 100}) {}
        Insets fade() const override { return {.bottom = 40}; }
    };
    auto& list = root.add<List>();
    // Twice as large, the list covers 50 to 250 and its fade is 80 high: y 90 is half way and
    // shows 128, and from 130 on the red is full.
    list.anchor(0, 0).pos(50, 50).setScale(2);
    // A clip inside the fading one: it ends at 50 + 2 * 50 = 150, and the outer fade must still
    // reach what it holds.
    auto& row = list.add<ClipRect>(Size{50, 100});
    row.anchor(0, 0);
    row.add<Box>(Size{400, 400}, red).anchor(0, 0);
    root.add<Box>(Size{20, 20}, red).anchor(0, 0);
    draw();
    EXPECT_NEAR(at(100, 50).r, 0, 4);
    EXPECT_NEAR(at(100, 90).r, 128, 4);
    EXPECT_EQ(at(100, 131), red);
    EXPECT_EQ(at(100, 249), red) << "the other edges stay sharp";
    EXPECT_EQ(at(51, 200), red);
    EXPECT_EQ(at(151, 200), black);
    EXPECT_EQ(at(10, 10), red) << "nothing else fades";
}

TEST_F(DrawingTest, aMaskKeepsOrCutsWhatItsShapesCover)
{
    root.add<Box>(Size{960, 640}, green).anchor(0, 0);
    for (const bool holes : {false, true}) {
        // The same shapes twice: on the left red shows only inside the discs, and 300 further
        // right only outside them.
        auto& mask = root.add<Mask>().inverted(holes);
        mask.pos(holes ? 300 : 0, 0);
        mask.add<Box>(Size{200, 200}, red).anchor(0, 0);
        mask.shapes().add<Disc>(20, black).pos(50, 50);
        mask.shapes().add<Disc>(20, black).pos(150, 60);
    }
    draw();
    const std::tuple<int, int, bool> cases[] = {{50, 50, true}, {150, 60, true}, {100, 50, false}, {150, 30, false}};
    for (const auto& [x, y, covered] : cases) {
        EXPECT_EQ(at(x, y), covered ? red : green) << x << ' ' << y;
        EXPECT_EQ(at(x + 300, y), covered ? green : red) << x << ' ' << y;
    }
}

TEST_F(DrawingTest, masksLieInEachOther)
{
    auto& outer = root.add<Mask>();
    outer.shapes().add<Box>(Size{100, 100}, black).anchor(0, 0);
    // Inverted inside the outer one: 0 to 50 is cut out, 50 to 100 shows red, and beyond 100 the
    // outer mask hides the rest.
    auto& inner = outer.add<Mask>().inverted(true);
    inner.add<Box>(Size{200, 200}, red).anchor(0, 0);
    inner.shapes().add<Box>(Size{50, 50}, black).anchor(0, 0);
    // Drawn after both, to show that no mask stays in force.
    root.add<Box>(Size{10, 10}, blue).anchor(0, 0).pos(150, 150);
    draw();
    EXPECT_EQ(at(25, 25), black);
    EXPECT_EQ(at(75, 75), red);
    EXPECT_EQ(at(125, 75), black);
    EXPECT_EQ(at(155, 155), blue);
}

TEST_F(DrawingTest, masksThatShareAPlaceKeepTheirOwnPictures)
{
    // Every second one touches the one before it or lies on it, and all lie in a mask themselves.
    auto& outer = root.add<Mask>();
    outer.shapes().add<Box>(Size{300, 15}, black).anchor(0, 0);
    const std::pair<float, Color> heads[] = {{0, red}, {20, green}, {30, blue}, {100, red}, {110, green}};
    for (const auto& [x, colour] : heads) {
        auto& head = outer.add<Mask>();
        // Each picture is 100 wide while its shape is 20, so a head that got a neighbour's shape
        // would spill its colour into the wrong columns.
        head.pos(x, 0).add<Box>(Size{100, 100}, colour).anchor(0, 0);
        head.shapes().add<Box>(Size{20, 20}, black).anchor(0, 0);
    }
    draw();
    const std::pair<int, Color> cases[] = {{10, red},  {19, red},   {20, green}, {29, green},  {30, blue},
                                           {49, blue}, {50, black}, {109, red},  {110, green}, {130, black}};
    for (const auto& [x, colour] : cases) {
        EXPECT_EQ(at(x, 10), colour) << x;
        EXPECT_EQ(at(x, 17), black) << x;
    }
}

TEST_F(DrawingTest, layersOverEachOtherKeepApart)
{
    // Each goes half over the one before, and the last one over the screen's edge.
    Canvas& canvas = window.canvas();
    canvas.start(window.size(), window.pixelWidth(), window.pixelHeight());
    const std::pair<float, Color> boxes[] = {{60, red}, {50, green}, {40, blue}, {-10, red}};
    for (const auto& [x, colour] : boxes) {
        const Rect area{x, 5, 20, 20};
        canvas.beginLayer(area);
        canvas.quad(canvas.white(), Matrix(), {x, 0, 20, 30}, TextureArea(), colour); // wider than its layer
        canvas.beginLayer(area);
        // White is left at x + 5 to x + 14 and at y 5 to 14. For the blue one at 40 that means
        // white at 47, but blue at 41, at 57 and higher up at (47, 20).
        canvas.pushClip({x + 5, 5, 10, 10});
        canvas.quad(canvas.white(), Matrix(), area, TextureArea(), rgb(0xffffff));
        canvas.popClip();
        canvas.endLayer();
        canvas.endLayer();
    }
    canvas.finish();
    constexpr Color white = rgb(0xffffff);
    // Later boxes cover earlier ones: 61 is white from the middle of the green one, 55 to 64,
    // although the red one begins at 60.
    const std::tuple<int, int, Color> dots[] = {{41, 7, blue},   {47, 7, white},  {57, 7, blue}, {61, 7, white},
                                                {67, 7, green},  {71, 7, white},  {77, 7, red},  {81, 7, black},
                                                {47, 20, blue},  {62, 20, green}, {72, 20, red}, {47, 3, black},
                                                {47, 26, black}, {1, 7, white},   {7, 7, red},   {12, 7, black}};
    for (const auto& [x, y, colour] : dots)
        EXPECT_EQ(at(x, y), colour) << x << ", " << y;
}

TEST_F(DrawingTest, layersOutliveAFullBuffer)
{
    Canvas& canvas = window.canvas();
    const auto box = [&](float x, Color colour) {
        canvas.quad(canvas.white(), Matrix(), {x, 0, 10, 10}, TextureArea(), colour);
    };
    // Six runs, from 32763 to 32768 quads, start the three layers one quad later each time, so
    // that the buffer fills up at a different step of them.
    for (int before = 32768 - 5; before <= 32768; ++before) {
        canvas.start(window.size(), window.pixelWidth(), window.pixelHeight());
        // Quads without size take their place in the buffer but leave no pixel.
        for (int i = 0; i < before; ++i)
            canvas.quad(canvas.white(), Matrix(), {500, 500, 0, 0}, TextureArea(), black);
        // The third layer lies exactly where the first one was and is laid down with a clear
        // colour, so (5, 5) must stay red; blue there would mean that the tint was lost.
        for (const auto& [x, colour] : {std::pair(0.0f, red), std::pair(20.0f, green), std::pair(0.0f, blue)}) {
            canvas.beginLayer({x, 0, 20, 20});
            box(x, colour);
            canvas.endLayer(Blend::normal, nullptr, colour == blue ? Color(0, 0, 0, 0) : Color());
        }
        canvas.finish();
        EXPECT_EQ(at(5, 5), red) << before;
        EXPECT_EQ(at(25, 5), green) << before;
    }
}

TEST_F(DrawingTest, picturesOfManyAtlasesGoOutTogether)
{
    std::vector<std::unique_ptr<Texture>> inks;
    for (std::uint8_t i = 0; i < 20; ++i) {
        const std::vector<Color> dots(9, Color(i * 10, 255 - i * 10, 100));
        const auto* pixels = reinterpret_cast<const std::uint8_t*>(dots.data());
        inks.push_back(
            std::make_unique<Texture>(3, 3, pixels, pixels)); // with itself at half the size, as atlases have
    }
    Canvas& canvas = window.canvas();
    // Unmixed, each quad needs its own call, since neighbours never share a texture. Mixed, eight
    // textures go out at once: seven calls of 8 and one of 4 make 60.
    for (const auto& [mixes, calls] : {std::pair(false, 60), std::pair(true, 8)}) {
        canvas.mixTextures(mixes);
        canvas.start(window.size(), window.pixelWidth(), window.pixelHeight());
        // 7 and 20 have no common divisor, so any twenty quads in a row use twenty different
        // textures. Quad 3 takes ink 21 % 20 = 1, whose colour is (10, 245, 100).
        const auto ink = [&](int i) -> const Texture& { return *inks[std::size_t(i * 7 % 20)]; };
        for (int i = 0; i < 60; ++i)
            canvas.quad(ink(i), Matrix(), {10.0f * i, 0, 10, 10}, TextureArea(), Color());
        canvas.finish();
        EXPECT_EQ(canvas.count().calls, calls);
        for (int i = 0; i < 60; ++i) {
            const auto shade = static_cast<std::uint8_t>(i * 7 % 20 * 10);
            EXPECT_EQ(at(i * 10 + 5, 5), Color(shade, 255 - shade, 100)) << i;
        }
    }
}

TEST_F(DrawingTest, aThresholdMakesPartlyClearPixelsCountWhollyOrNotAtAll)
{
    for (const float threshold : {0.25f, 0.75f}) {
        auto& mask = root.add<Mask>().threshold(threshold);
        mask.pos(threshold < 0.5f ? 0 : 100, 0);
        mask.add<Box>(Size{50, 50}, red).anchor(0, 0);
        // An alpha of 128 is about 0.5: above 0.25, so the left one shows wholly, and below 0.75,
        // so the right one shows nothing.
        mask.shapes().add<Box>(Size{50, 50}, black.withAlpha(128)).anchor(0, 0);
    }
    draw();
    EXPECT_EQ(at(25, 25), red);
    EXPECT_EQ(at(125, 25), black);
}

TEST_F(DrawingTest, aSnapshotIsUprightAndLooksLikeItsNode)
{
    auto& view = root.add<Node>().size(40, 40).pos(100, 100).setScale(3).rotation(30);
    view.add<Box>(Size{40, 20}, red).anchor(0, 0);
    view.add<Box>(Size{20, 20}, blue).anchor(0, 0).pos(-10, 20); // sticks out
    // The node's own place, scale and turn are left out, so the size is 40 x 40. What sticks out
    // is kept but does not count in the size: blue from -10 on shows from 300 - 10 = 290.
    const Picture picture = snapshot(view);
    view.visible(false);
    root.add<Sprite>(picture).anchor(0, 0).pos(300, 300);
    draw();
    EXPECT_EQ(picture.size, (Size{40, 40}));
    EXPECT_EQ(at(320, 310), red);
    EXPECT_EQ(at(339, 301), red);
    EXPECT_EQ(at(291, 330), blue);
    EXPECT_EQ(at(320, 330), black);
    EXPECT_EQ(at(340, 310), black);
}

// A list's content may be a hundred screens long.
TEST_F(DrawingTest, ofWhatFadesAwayOnlyWhatTheScreenShowsIsKept)
{
    auto& panel = root.add<Node>().size(400, 300).pos(480, 320);
    auto& list = panel.add<ClipRect>(Size{400, 300});
    // Hung by its top edge from the top of the list at 300, the box reaches 89,700 units below the
    // panel.
    list.anchor(0, 0).add<Box>(Size{400, 90000}, red).anchor(0, 1).pos(0, 300);
    fadeAway(panel, root, 1);
    panel.removeNow();
    draw();
    // The cast relies on fadeAway() having put its sprite last among root's children.
    const auto& trace = static_cast<const Sprite&>(*root.children().back());
    EXPECT_LE(trace.picture().texture->height(), 645);
    EXPECT_EQ(at(480, 320), red);
    EXPECT_EQ(at(281, 171), red);
    EXPECT_EQ(at(480, 165), black);
}

TEST_F(DrawingTest, progressShowsItsPartOfAPicture)
{
    using Fill = Progress::Fill;
    const Picture picture = painted(1, 1, {red});
    // Which of the points right, below, left and above the centre are seen.
    const std::tuple<Fill, float, const char*> cases[] = {
        {Fill::right, 50, "-oxo"},     {Fill::left, 40, "x---"},      {Fill::up, 40, "-x--"},
        {Fill::down, 40, "---x"},      {Fill::right, 0, "----"},      {Fill::clockwise, 35, "x--o"},
        {Fill::clockwise, 60, "xx-o"}, {Fill::clockwise, 100, "xxxx"}};
    int column = 0;
    for (const auto& [fill, percent, seen] : cases) {
        // Each case has a column of its own, so those drawn before may stay.
        const int x = 50 + 100 * column++;
        root.add<Progress>(picture, fill).percent(percent).size(80, 80).pos(static_cast<float>(x), 50);
        draw();
        const std::pair<int, int> points[] = {{x + 30, 50}, {x, 20}, {x - 30, 50}, {x, 80}};
        for (int i = 0; i < 4; ++i)
            if (seen[i] != 'o') { // on the border
                EXPECT_EQ(at(points[i].first, points[i].second), seen[i] == 'x' ? red : black) << column << ' ' << i;
            }
    }
}

TEST_F(DrawingTest, looksGoOnAndOff)
{
    auto& box = root.add<Box>(Size{20, 20}, rgb(0x6496c8));
    box.pos(100, 100).filter(greyFilter());
    draw();
    // The weights for red, green and blue and the constant give 20 + 45 + 100 + 25.5 = 190.5.
    EXPECT_NEAR(at(100, 100).r, 0.2 * 100 + 0.3 * 150 + 0.5 * 200 + 0.1 * 255, 2);
    EXPECT_EQ(at(100, 100).r, at(100, 100).b);
    // A turn of 120 degrees moves each channel on by one: (100, 150, 200) becomes (200, 100, 150).
    box.filter(hueFilter(120));
    draw();
    EXPECT_NEAR(at(100, 100).r, 200, 2);
    EXPECT_NEAR(at(100, 100).g, 100, 2);
    // The box ends at 110, so a line of 3 covers the pixels 110 to 112; 115 lies beyond it.
    box.filter(outlineFilter(green, 3)).opacity(128);
    draw();
    EXPECT_NEAR(at(111, 100).g, 128, 2) << "the line lies outside and fades with the node";
    EXPECT_EQ(at(115, 100), black);
    box.filter({}).opacity(255);
    draw();
    EXPECT_EQ(at(100, 100), rgb(0x6496c8));
    EXPECT_EQ(at(111, 100), black);
}

TEST_F(DrawingTest, aLookReachesWhatIsMaskedOrOutlinedBelow)
{
    // With no weights and a constant of 1, whatever this look reaches turns white, which is what
    // Color() is. Only the outline of the second box keeps its own green.
    auto& card = root.add<Node>().filter(greyFilter({0, 0, 0, 1}));
    auto& head = card.add<Mask>();
    head.shapes().add<Box>(Size{20, 20}, black).anchor(0, 0);
    head.add<Box>(Size{50, 50}, red).anchor(0, 0);
    card.add<Box>(Size{20, 20}, red).anchor(0, 0).pos(50, 0).filter(outlineFilter(green));
    draw();
    EXPECT_EQ(at(10, 10), Color());
    EXPECT_EQ(at(60, 10), Color());
    EXPECT_EQ(at(49, 10), green);
}

TEST_F(DrawingTest, anOutlineLeavesOutWhatStandsBeside)
{
    root.add<Box>(Size{20, 20}, red).anchor(0, 0).pos(50, 50).filter(outlineFilter(green, 4));
    // Its only box stands at the top, y 110 to 129. No blue line may form around the red
    // neighbour, which ends at 70, so (71, 60) stays green.
    auto& tall = root.add<Node>().size(20, 80).anchor(0, 0).pos(74, 50).filter(outlineFilter(blue, 4));
    tall.add<Box>(Size{20, 20}, red).anchor(0, 0).pos(0, 60);
    draw();
    EXPECT_EQ(at(71, 60), green);
    EXPECT_EQ(at(71, 120), blue);
}

TEST_F(DrawingTest, fogClearsAtTheNearestCornerOfTheGrid)
{
    root.add<Box>(Size{240, 240}, red).anchor(0, 0);
    auto& fog = root.add<FogWarMap>(Size{240, 240});
    fog.color(black).anchor(0, 0);
    fog.onUpdateSprite({90, 90}); // midway between four corners: the lower left one
    // A point far outside the grid must clear nothing, not even the corner nearest to it.
    fog.onUpdateSprite({5000, 5000});
    draw();
    EXPECT_GT(at(60, 60).r, 240);
    // The corner at (60, 60) is clear and the next one, at (60, 120), is not; half way between
    // them half of the red shows.
    EXPECT_NEAR(at(60, 90).r, 128, 4);
    EXPECT_EQ(at(120, 120), black);
    EXPECT_EQ(at(2, 2), black);
}

}
