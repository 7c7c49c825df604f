/*
 * Exercises loading and showing pictures with a small pack, written afresh into a temporary
 * folder. Files go through Packs to Pictures, which unpacks an atlas at once on a get or ahead of
 * time on the workers, and from there to sprites, animations and particles on a stage.
 * workers.finish() lets the background loads end and report before a test looks at the outcome. A
 * test that changes the catalogue calls reload() before it relies on the change.
 */
#include "core/files.h"
#include "core/log.h"
#include "scene/animation.h"
#include "scene/gpu/capture.h"
#include "scene/gpu/filters.h"
#include "scene/gpu/image.h"
#include "scene/gpu/window.h"
#include "scene/particles.h"
#include "scene/stage.h"
#include "temp_folder.h"

#include <SDL_image.h>

#include <gtest/gtest.h>

namespace vq
{

// A small pack: three frames of an animation in the atlas "map_1", and "map_2" whose file is broken.
class PicturesTest : public testing::Test
{
protected:
    PicturesTest()
    {
        // map_1.png has 6 x 2 white pixels, three frames of 2 x 2 side by side. The sizes are 1, 2
        // and 3 wide, so a width tells which frame is shown, and 9 x 9 would tell that island came
        // from its own entry and not from the default.
        folder.write("pictures.json", R"({
            "atlases": { "map_1": { "file": "map_1.png" }, "map_2": { "file": "map_2.png" } },
            "pictures": {
                "default": { "atlas": "map_1", "frame": [0, 0, 2, 2], "size": [1, 1] },
                "wave_1": { "atlas": "map_1", "frame": [0, 0, 2, 2], "size": [1, 1] },
                "wave_2": { "atlas": "map_1", "frame": [2, 0, 2, 2], "size": [2, 1] },
                "wave_3": { "atlas": "map_1", "frame": [4, 0, 2, 2], "size": [3, 1] },
                "island": { "atlas": "map_2", "frame": [0, 0, 2, 2], "size": [9, 9] } } })");
        folder.write("animations.json", R"({
            "wave": { "frames": 3 },
            "walk": { "frames": 4, "hold": 2, "atlases": ["map_1"], "size": [5, 5], "boxes": [[0, 0, 0, 2, 2, 4, 6], [0, 2, 0, 2, 2, 0, 0]] },
            "blaze": { "frames": 1, "atlases": ["map_1"], "size": [4, 4], "scale": 0.5, "boxes": [[0, 0, 0, 2, 2, 0, 0]] } })");
        folder.write("map_2.png", "no picture");
        folder.write("shaders/broken.fsh", "vec4 shade(");
        folder.write("particles/drop.json", R"({ "picture": "wave_1", "burst": 5, "life": [1, 1], "duration": 0.1 })");
        savePng(folder.path() / "map_1.png", 6, 2, std::vector<std::uint8_t>(6 * 2 * 4, 255));
        packs.open(folder.path());
        pictures.emplace(packs, workers);
    }

    // Destroyed from the bottom up: the stage goes first, then Pictures and the workers, so the
    // window with its graphics context outlasts the textures.
    Log log{{.quiet = true}};
    Window window{{.hidden = true}};
    TempFolder folder;
    Packs packs;
    // A single worker takes one job after another, which aLargeGroupIsUnpackedInParts counts on.
    Workers workers{1};
    std::optional<Pictures> pictures;
    Stage stage{{960, 640}};
    Node& root{stage.root()};
};

TEST_F(PicturesTest, whatIsMissingOrBrokenGivesTheDefault)
{
    // Folder and ending don't matter for the search, so this is wave_2.
    EXPECT_EQ(pictures->get("sea/wave_2.png").size, (Size{2, 1}));
    EXPECT_EQ(pictures->get("island").size, (Size{1, 1}));
    EXPECT_EQ(pictures->get("nowhere").size, (Size{1, 1}));
    EXPECT_TRUE(pictures->missing().contains("nowhere"));
}

TEST_F(PicturesTest, anUpdateBringsItsOwnAtlases)
{
    const Picture before = pictures->get("wave_1");
    EXPECT_EQ(pictures->get("island").size, (Size{1, 1})) << "its atlas is broken";
    const TempFolder update;
    update.write("pictures.json", R"({
        "atlases": { "map_1": { "file": "map_1.png" }, "map_2": { "file": "map_2.png" } },
        "pictures": {
            "wave_1": { "atlas": "map_1", "frame": [0, 0, 4, 4], "size": [2, 2] },
            "island": { "atlas": "map_2", "frame": [0, 0, 4, 4], "size": [2, 2] } } })");
    for (const char* file : {"map_1.png", "map_2.png"})
        savePng(update.path() / file, 4, 4, std::vector<std::uint8_t>(4 * 4 * 4, 255));
    packs.open(update.path());
    pictures->reload();
    EXPECT_EQ(pictures->get("wave_1").texture->width(), 4);
    EXPECT_EQ(pictures->get("island").size, (Size{2, 2}));
    // The picture taken before the reload still holds the old texture, while a new get finds the
    // one from the pack opened last.
    EXPECT_EQ(before.texture->width(), 6);
    EXPECT_TRUE(pictures->missing().empty());
}

// Also where a side is odd or has a single pixel, as pictures from a server may.
TEST_F(PicturesTest, aPictureOfAnySizeBringsItsPixels)
{
    for (const auto& [width, height] : {std::pair(1, 1), std::pair(5, 1), std::pair(3, 5), std::pair(4, 2)}) {
        const auto pixels = static_cast<std::size_t>(width * height);
        std::vector<std::uint8_t> rgba;
        for (std::size_t i = 0; i < pixels; ++i)
            rgba.insert(rgba.end(), {200, 100, 0, 51});
        ASSERT_TRUE(savePng(folder.path() / "any.png", width, height, rgba));
        const std::string where = fmt::format("{} x {}", width, height);

        Image image = readForeignImage(readFile(folder.path() / "any.png"), 8, workers);
        addHalf(image);
        const std::uint8_t* const half = image.half.get();
        // Colours are multiplied by their alpha on reading: 51 of 255 is a fifth, so 200, 100, 0
        // become 40, 20, 0. Sides are halved downwards, 3 x 5 to 1 x 2, and a side of one pixel
        // gives 0, where there is nothing to compare.
        for (int at = 0; at < (width / 2) * (height / 2) * 4; at += 4)
            EXPECT_TRUE(half[at] == 40 && half[at + 3] == 51) << where;
        const std::vector<std::uint8_t> shown = upload(image)->read();
        ASSERT_EQ(shown.size(), rgba.size()) << where;
        EXPECT_EQ(std::vector(shown.end() - 4, shown.end()), (std::vector<std::uint8_t>{40, 20, 0, 51})) << where;
    }
}

// As a portrait could be made that unpacks to more than the memory has.
TEST_F(PicturesTest, aPictureThatHidesItsSizeIsNone)
{
    const std::vector<std::uint8_t> rgba(16 * 16 * 4, 255);
    ASSERT_TRUE(savePng(folder.path() / "any.png", 16, 16, rgba));
    const std::string png = readFile(folder.path() / "any.png");
    const std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)> picture(
        IMG_Load((folder.path() / "any.png").c_str()), &SDL_FreeSurface);
    ASSERT_EQ(IMG_SaveJPG(picture.get(), (folder.path() / "any.jpg").c_str(), 90), 0);
    const std::string jpg = readFile(folder.path() / "any.jpg");
    const auto widthOf = [this](const std::string& file, int longestSide) {
        return readForeignImage(file, longestSide, workers).width;
    };
    EXPECT_EQ(widthOf(png, 16), 16);
    EXPECT_EQ(widthOf(jpg, 16), 16);
    // An unknown part that looks like a size of 1 x 1, and a mark without a length that leads to one in a note.
    constexpr std::string_view unknown("\0\0\0\x08"
                                       "abCd"
                                       "\0\0\0\1\0\0\0\1"
                                       "\xfe\xff\xbc\xdc",
                                       20);
    // Put between the 8 bytes of the signature and the first real part, the 1 x 1 lies at byte 16,
    // where a plain file has its width and height. The part's name has to be looked at, not just
    // the place.
    const std::string hiddenPng = png.substr(0, 8).append(unknown) + png.substr(8);
    std::string hiddenJpg = "\xff\xd8\xff\xd0" + jpg.substr(2, 18) + "\xff\xfe\xff\xff" + std::string(65533, ' ');
    // Byte 2 holds ff d0, a mark without a length. Were the next two bytes, ff e0, taken for one,
    // the search would go on at 4 + 0xffe0 = 65508, inside the note of spaces, and find this 1 x
    // 1.
    hiddenJpg.replace(2 + 2 + 0xffe0, 9, std::string_view("\xff\xc0\0\x11\x08\0\1\0\1", 9));
    hiddenJpg += jpg.substr(20);
    // Both are really 16 wide, so a limit of 8 has to refuse them.
    for (const std::string& file : {hiddenPng, hiddenJpg})
        EXPECT_THROW(widthOf(file, 8), DataError);
    // The limit of 16 would allow the whole picture, so what fails here is the missing end, from
    // an empty file up to one byte short.
    for (std::size_t length = 0; length < png.size(); ++length)
        EXPECT_THROW(widthOf(png.substr(0, length), 16), DataError) << "some of these had no end";
}

TEST_F(PicturesTest, theFramesOfAFigureAreFoundByTheirNumbers)
{
    const auto walk = pictures->frames("walk");
    ASSERT_EQ(walk->size(), 4u);
    // A box serves two frames, so index 1 still has the first. Its closing 4 and 6 count pixels
    // from the left and the top, two to a unit: 4 / 2 = 2 across, and 5 - 6 / 2 - 1 = 1 up from
    // the bottom.
    EXPECT_EQ((*walk)[1].frame, (Rect{2, 1, 1, 1})) << "two frames each";
    EXPECT_EQ((*walk)[2].frame, (Rect{0, 4, 1, 1}));
    EXPECT_EQ(pictures->get("walk_4.png").size, (Size{5, 5}));
    // At 0.5 pixels to a unit, 2 pixels cover 2 / 0.5 = 4 units.
    EXPECT_EQ(pictures->frames("blaze")->front().frame, (Rect{0, 0, 4, 4})) << "painted more coarsely";
    for (const char* name : {"walk_0", "walk_5", "walk_", "walk", "_1"})
        EXPECT_FALSE(pictures->has(name)) << name;
}

TEST_F(PicturesTest, wholeGroupsAreLoadedAheadAndLetGoWhenNobodyShowsThem)
{
    Owner scene;
    std::string told;
    pictures->preload(scene, {"map*", "wave_1", "nowhere"},
                      [&](int done, int total) { told += fmt::format("{}/{} ", done, total); });
    workers.finish();
    // map* finds two atlases, wave_1 lies in one of them and nowhere finds nothing, so the total
    // is 2.
    EXPECT_EQ(told, "1/2 2/2 ") << "a broken one counts as done";
    EXPECT_GT(pictures->bytes(), 0u);
    auto wave = pictures->frames("wave");
    pictures->releaseUnused();
    EXPECT_GT(pictures->bytes(), 0u);
    wave.reset();
    pictures->releaseUnused();
    EXPECT_EQ(pictures->bytes(), 0u);
}

// A scene's atlases would take gigabytes if all were unpacked side by side.
TEST_F(PicturesTest, aLargeGroupIsUnpackedInParts)
{
    constexpr int atlases = 20;
    Value catalogue{{"pictures", Value::object()}};
    // The catalogue claims 2048 x 2048 x 4 bytes, 16 MiB, for each atlas, though the file is tiny.
    // The parts go by the claimed size, so the test has a large group that loads quickly.
    for (int i = 0; i < atlases; ++i)
        catalogue["atlases"][fmt::format("land_{}", i)] = {{"file", "map_1.png"}, {"size", {2048, 2048}}};
    folder.write("pictures.json", catalogue.dump());
    pictures->reload();
    int loaded = 0, loadedAtOnce = 0;
    pictures->preload(root, {"land_*"}, [&](int done, int) { loaded = done; });
    // The only worker comes to this after the first part.
    workers.run(
        root, [] { return true; }, [&](std::optional<bool>) { loadedAtOnce = loaded; });
    workers.finish();
    // In one single part this would be 20, and with one atlas at a time 1.
    EXPECT_GT(loadedAtOnce, 1);
    EXPECT_LT(loadedAtOnce, 8);
    EXPECT_EQ(loaded, atlases);
}

TEST_F(PicturesTest, whatIsNeededBeforeItsGroupHasComeIsThereAtOnceAndOnce)
{
    std::string told;
    pictures->preload(root, {"map*"}, [&](int done, int total) { told += fmt::format("{}/{} ", done, total); });
    const Picture wave = pictures->get("wave_1");
    EXPECT_EQ(wave.texture->width(), 6);
    workers.finish();
    // What the worker brings later doesn't replace the texture already handed out, and the group
    // still counts the atlas as done.
    EXPECT_EQ(pictures->get("wave_1").texture, wave.texture);
    EXPECT_TRUE(told.ends_with("2/2 "));
}

// When the memory is full, what was shown before makes room, and not what the coming scene has yet to show.
TEST_F(PicturesTest, whatWasLoadedAheadStaysUntilItIsShown)
{
    folder.write("pictures.json", R"({
        "atlases": { "old": { "file": "map_1.png" }, "next": { "file": "map_1.png" },
                     "huge": { "file": "map_1.png", "size": [8000, 8000] } },
        "pictures": { "old": { "atlas": "old", "frame": [0, 0, 2, 2], "size": [1, 1] },
                      "huge": { "atlas": "huge", "frame": [0, 0, 2, 2], "size": [1, 1] } } })");
    pictures->reload();
    pictures->get("old");
    pictures->preload(root, {"next"}, [](int, int) {});
    workers.finish();
    const std::size_t two = pictures->bytes();
    pictures->get("huge");
    // All three atlases come from the same small file, so one gone and one come leaves the sum as
    // it was. It is the size claimed for huge that makes room necessary.
    EXPECT_EQ(pictures->bytes(), two) << "old has gone, huge has come";
    pictures->releaseUnused("next");
    EXPECT_LT(pictures->bytes(), two);
}

// So the windows that are opened most stay quick, however many others were open since.
TEST_F(PicturesTest, whatAPlayerMayWantSoonGivesWayLast)
{
    folder.write("pictures.json", R"({
        "atlases": { "old": { "file": "map_1.png", "size": [100, 100] }, "often": { "file": "map_1.png", "size": [100, 100] },
                     "huge": { "file": "map_1.png", "size": [4580, 4580] } },
        "pictures": { "old": { "atlas": "old", "frame": [0, 0, 2, 2], "size": [1, 1] },
                      "often": { "atlas": "often", "frame": [0, 0, 2, 2], "size": [1, 1] },
                      "huge": { "atlas": "huge", "frame": [0, 0, 2, 2], "size": [1, 1] } } })");
    pictures->reload();
    pictures->get("often");
    // often was asked for before old, so by age alone it would go first; loadAhead turns that
    // round.
    pictures->loadAhead(root, {"often"});
    pictures->get("old");
    pictures->get("huge");
    const std::size_t two = pictures->bytes();
    pictures->releaseUnused("old");
    EXPECT_EQ(pictures->bytes(), two) << "old has gone already";
    pictures->releaseUnused("often");
    EXPECT_LT(pictures->bytes(), two);
}

TEST_F(PicturesTest, theNameOfAnAtlasMeansAllItsPages)
{
    folder.write("pictures.json", R"({ "pictures": {}, "atlases": {
        "ui": { "file": "map_1.png" }, "ui-2": { "file": "map_1.png" }, "ui_war": { "file": "map_1.png" } } })");
    pictures->reload();
    constexpr std::size_t page = 6 * 2 * 4 + 3 * 1 * 4; // with itself at half the size
    const auto load = [this](const std::string& name) {
        pictures->preload(root, {name}, [](int, int) {});
        workers.finish();
        return pictures->bytes();
    };
    // ui takes in ui-2 but not ui_war, which is a name of its own.
    EXPECT_EQ(load("ui"), 2 * page);
    EXPECT_EQ(load("ui_war"), 3 * page);
    pictures->releaseUnused("ui");
    EXPECT_EQ(pictures->bytes(), page);
    load("ui");
    pictures->keep({"ui"});
    pictures->releaseUnused();
    // Without a name, releaseUnused lets go of what is unused except for what keep names, so
    // ui_war is the one to leave.
    EXPECT_EQ(pictures->bytes(), 2 * page);
}

TEST_F(PicturesTest, whatIsOversizedGivesWayToTheCopyBelow)
{
    const TempFolder update;
    update.write("animations.json", R"({ "wave": { "frames": 2000000000 } })");
    savePng(update.path() / "map_1.png", 5000, 1, std::vector<std::uint8_t>(5000 * 4, 255));
    packs.open(update.path());
    pictures->reload();
    // The newer pack comes first, but its 5000 pixels in a row and its two billion frames are each
    // refused, and the older file and entry take their place.
    EXPECT_EQ(pictures->get("wave_1").texture->width(), 6);
    EXPECT_EQ(pictures->frames("wave")->size(), 3u);
}

TEST_F(PicturesTest, anAnimationShowsEachFrameInItsTimeAndKeepsTheLast)
{
    auto& sprite = root.add<Sprite>();
    bool ended = false;
    sprite.run(sequence(getAnimation("wave", 0.1), call([&] { ended = true; })), 1);
    std::string widths;
    for (int i = 0; i < 5; ++i) {
        // The first half step puts each look in the middle of a frame: 0.05, 0.15 and 0.25 show 1,
        // 2 and 3. By 0.35 the animation is over and the last frame stays.
        stage.step(i == 0 ? 0.05 : 0.1);
        widths += std::to_string(static_cast<int>(sprite.size().width));
    }
    EXPECT_EQ(widths, "12333");
    EXPECT_TRUE(ended);
    sprite.run(forever(getAnimation("unknown")));
    stage.step(1);
    EXPECT_EQ(sprite.size().width, 3);
}

TEST_F(PicturesTest, particlesLeaveWithTheLastOfThem)
{
    Weak<Particles> drops(root.add<Particles>("drop"));
    stage.step(0.5);
    EXPECT_EQ(drops->count(), 5u);
    // This makes 1.6 seconds, and the drops live for 1. The step of 0 after it gives the removal
    // of the node time to take effect.
    stage.step(1.1);
    stage.step(0);
    EXPECT_FALSE(drops);
    auto& snow = root.add<Particles>(ParticleKind{.picture = "wave_1", .rate = 50, .life = {1, 2}});
    stage.step(600);
    // 600 seconds at 50 a second would be 30000 births if the whole gap were made up for.
    EXPECT_LE(snow.count(), 5u) << "after an absence";
    folder.write("particles/odd.json", R"({ "rate": 50, "life": [1e300, 1] })");
    packs.open(folder.path());
    Weak<Particles> unknown(root.add<Particles>("unknown")), odd(root.add<Particles>("odd"));
    for (int i = 0; i < 3; ++i)
        stage.step(0.1);
    EXPECT_FALSE(unknown || odd);
}

TEST_F(PicturesTest, aBrokenShaderLeavesThePictureAsItIs)
{
    root.add<Sprite>("wave_1").size(20, 20).anchor(0, 0).filter(shaderFilter("broken"));
    root.add<Sprite>("wave_1").size(20, 20).anchor(0, 0).pos(20, 0).filter(shaderFilter("unknown"));
    window.canvas().start(window.size(), window.pixelWidth(), window.pixelHeight());
    stage.draw(window.canvas());
    window.canvas().finish();
    // The sprites cover 0 to 20 and 20 to 40, so these columns run through their middles. The
    // atlas is white, which is also what Color() stands for here.
    for (const int x : {10, 30}) {
        Color colour;
        glReadPixels(x, 10, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &colour);
        EXPECT_EQ(colour, Color()) << x;
    }
    EXPECT_EQ(log.faults(), 1);
}

}
