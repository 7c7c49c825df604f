/*
 * Checks the way from recipe files to finished atlas pages. The fixture fills a temporary folder
 * with a few small recipes, and the tests add drawings and families to it. Some stop at the SVG
 * text or at the recipes that are read; the others go on to paint the pictures into a cache and
 * lay them on pages, in that order, since laying gets the same cache folder that painting filled.
 * Pictures are handed to `layAtlas` as pointers into `Recipes`, which must therefore stay alive
 * and unchanged until the laying is done.
 */
#include "atlas.h"
#include "builder.h"

#include "temp_folder.h"

#include <gmock/gmock.h>

namespace vq::art
{

using testing::HasSubstr;
using testing::Not;

// A small kingdom of recipes: one colour, one gradient, two drawings, one figure.
struct Art : testing::Test {
    Art()
    {
        folder.write("palette.json",
                     R"({"red": {"light": "#f88", "base": "#f00"}, "blue": {"light": "#88f", "base": "#00f"}})");
        folder.write("look.svg", R"(<svg viewBox="0 0 1 1">
  <linearGradient id="gold"><stop stop-color="{red.light}"/></linearGradient>
  <linearGradient id="unused"/>
</svg>)");
        // "all" holds what every costume starts from. The page adds nothing, so it stays red, of
        // height 1 and without a hat; the prince takes crown, height and strike frames from the
        // king and changes only the colour.
        folder.write("costumes.json", R"({
            "all": {"rig": "stick", "stance": "sword", "stature": 1, "tall": 1, "hat": "", "mount": "", "colour": "red"},
            "king": {"hat": "crown", "tall": 2, "strike_frames": 16}, "prince": {"like": "king", "colour": "blue"}, "page": {}})");
        // The two views list the same parts in opposite orders. The hat needs a costume that names
        // one, and is drawn only while mood is 1.
        folder.write("rigs.json", R"({"stick": {"size": [10, "20 * tall"],
            "joints": [{"name": "feet"}, {"name": "arm", "on": "feet", "at": [1, "-10 * tall"], "turn": "arm"}],
            "parts": {"arm": {"on": "arm", "draw": "limb", "box": [-2, -2, 4, 10]},
                      "hat": {"on": "feet", "draw": "hat/{hat}", "needs": "hat", "box": [-2, -2, 4, 4], "when": "mood", "is": 1}},
            "views": {"front": {"parts": ["arm", "hat"]}, "side": {"parts": ["hat", "arm"]}}}})");
        // The keys of "strike" are out of order on purpose, and "sword" overrides only the arm of
        // the rest pose: y stays 1 from "person".
        folder.write("moves.json", R"({"values": {"smooth": ["arm", "y"], "choices": ["mood", "riding"]},
            "person": {"rest": {"arm": 10, "y": 1}, "stand": {"frames": 2, "keys": {"0": {}}}},
            "sword": {"like": "person", "rest": {"arm": 30},
                      "strike": {"frames": 12, "keys": {"0": {}, "9": {"arm": 90, "mood": 1}, "3": {"y": 2}}}}})");
        draw(
            "square",
            R"(<svg viewBox="0 0 {w} {h}"><rect id="r" width="{w - 2 * 1}" height="{h}" fill="{colour.base}"/><use href="#r"/></svg>)");
        draw("limb", R"(<svg viewBox="0 0 1 1"><rect width="1" height="8" fill="{colour.base}"/></svg>)");
        draw("hat/crown", R"(<svg viewBox="0 0 1 1"><circle r="1"/></svg>)");
    }

    void draw(const std::string& name, std::string_view svg) { folder.write("drawings/" + name + ".svg", svg); }
    // Made anew on each call, so that two calls have nothing in common but the files in the folder
    // and its cache.
    Drawings drawings() { return {folder.path(), folder / "icons", folder / "cache"}; }
    std::string document(std::string_view body, const Parameters& told = {})
    {
        return drawings().documentOf(body, told, {20, 10});
    }
    // Writes the same file each time, so a second call in a test replaces the first one's
    // families. Faults start with the file's name, "ui".
    Recipes read(std::string_view families)
    {
        folder.write("pictures/ui.json", families);
        Drawings pens = drawings();
        return readRecipes(folder.path(), pens);
    }
    // Gives an empty text if nothing is thrown, which fails a check for any part of a message.
    // Exceptions other than Error pass through and fail the test.
    std::string faultOf(const std::function<void()>& step)
    {
        try {
            step();
        } catch (const Error& e) {
            return e.what();
        }
        return "";
    }

    TempFolder folder;
};

TEST_F(Art, aDrawingIsToldItsSizeColoursAndParts)
{
    // Sums are worked out with what the caller is told: x is 20 - 18 = 2, and {of} becomes blue.
    // Inside the square w is its own 8, so the rectangle is 8 - 2 * 1 = 6 wide, in blue's base
    // colour.
    std::string svg = document(R"(<draw name="square" x="{w - 18}" y="0" w="8" h="4" colour="{of}"/>)",
                               {{"w", "20"}, {"of", "blue"}});
    EXPECT_THAT(svg, HasSubstr(R"(<svg x="2" y="0" width="8" height="4" viewBox="0 0 8 4")"));
    EXPECT_THAT(svg, HasSubstr(R"(width="6" height="4" fill="#00f")"));
}

TEST_F(Art, partsKeepTheirIdsApartAndOnlyWhatIsUsedIsDefined)
{
    // The raw string needs its own delimiter, because the text contains a bracket followed by a
    // quote after #gold, which would end a plain one.
    std::string two =
        R"svg(<draw name="square" times="2" x="{i}" y="0" w="8" h="4" colour="red"/><rect fill="url(#gold)"/>)svg";
    std::string svg = document(two);
    // Both copies of the square have an id "r". Each gets its own prefix, in the id and in the
    // references to it, or the second copy would point to the first one's rectangle. The shared
    // gradient keeps its plain id.
    EXPECT_THAT(svg, HasSubstr(R"(<rect id="p1-r")"));
    EXPECT_THAT(svg, HasSubstr(R"(<use href="#p2-r"/>)"));
    EXPECT_THAT(svg, HasSubstr(R"(id="gold"><stop stop-color="#f88")"));
    EXPECT_THAT(svg, Not(HasSubstr("unused")));
    EXPECT_EQ(svg, document(two)) << "what is painted once must not be painted again";
}

TEST_F(Art, aFaultNamesItsDrawing)
{
    draw("endless", R"(<svg viewBox="0 0 1 1"><draw name="endless" x="0" y="0" w="1" h="1"/></svg>)");
    // A missing colour and an unknown one aren't noticed at the tag but where the square asks for
    // {colour.base}, so both give the same message. The last case has no tag at all: a sum in
    // plain text is worked out too.
    for (auto& [body, fault] : std::vector<std::pair<const char*, const char*>>{
             {R"(<draw name="square" x="0" y="0" w="8" h="4"/>)", "square: nobody says what {colour.base} is"},
             {R"(<draw name="square" x="0" y="0" w="8" h="4" colour="pink"/>)", "nobody says what {colour.base} is"},
             {R"(<draw name="endless" x="0" y="0" w="8" h="4"/>)", "it draws itself"},
             {R"(<draw name="nothing" x="0" y="0" w="8" h="4"/>)", "nothing.svg"},
             {R"(<draw name="square" x="0)", "without its end"},
             {"{1 + }", "can't work out {1 + }"}})
        EXPECT_THAT(faultOf([&] { document(body); }), HasSubstr(fault)) << body;
}

TEST_F(Art, aFamilyHasEveryMemberOnce)
{
    // "of w" sets two names together: "red": 20 means of = red with w = 20, not a cross of both.
    // Crossed with the two states this makes 2 * 2 = 4 buttons, and the empty state leaves the
    // name without an ending. Three frames make flag_1 to flag_3 and one animation.
    Recipes recipes = read(R"([
        { "name": "btn_{of}{state}", "draw": "square", "size": ["{w}", 10], "slice": [1, 2, 3, 4],
          "each": { "of w": { "red": 20, "blue": 30 }, "state": { "": { "colour": "{of}" }, "_off": { "colour": "red" } } } },
        { "name": "flag", "draw": "square", "size": [4, 4], "colour": "red", "frames": 3, "loop": true } ])");
    std::vector<std::string> names;
    for (const Picture& picture : recipes.pictures)
        names.push_back(fmt::format("{} {}", picture.name, picture.size.w));
    EXPECT_THAT(names, testing::UnorderedElementsAre("btn_red 20", "btn_red_off 20", "btn_blue 30", "btn_blue_off 30",
                                                     "flag_1 4", "flag_2 4", "flag_3 4"));
    EXPECT_EQ(recipes.animations.at("flag").frames, 3);

    EXPECT_THAT(faultOf([&] {
                    read(R"([{ "name": "a", "draw": "square", "size": [1, 1], "colour": "red" },
                             { "name": "a", "draw": "square", "size": [1, 1], "colour": "blue" }])");
                }),
                HasSubstr("two pictures are named a"));
    // A JSON parser commonly keeps only one of two equal keys, so a member would vanish silently
    // unless the repetition is caught while reading.
    EXPECT_THAT(faultOf([&] {
                    read(R"([{ "name": "{id}", "draw": "square", "size": [1, 1],
                               "each": { "id colour": { "a": "red", "b": "red", "a": "blue" } } }])");
                }),
                HasSubstr("\"a\" stands twice"));
    EXPECT_THAT(faultOf([&] { read(R"([{ "name": "a", "draw": "square", "size": [-1, "w"], "colour": "red" }])"); }),
                HasSubstr("ui: \"a\": the size -1 can't be"));
}

TEST_F(Art, aPuppetHasEachPartOnceAndWholePosesAsItsKeys)
{
    // King and prince have an arm and a hat each, the page only an arm: 2 + 2 + 1 = 5 pictures.
    // The page's arm looks like the king's, and the crown uses no colour, so that only three
    // digests differ.
    Recipes recipes = read(R"([{ "name": "M{wears}", "views": ["front", "side"], "scale": 0.5, "fine": 3,
                                 "each": { "wears": ["king", "prince", "page"] } }])");
    std::set<std::string> looks;
    for (const Picture& picture : recipes.pictures)
        looks.insert(picture.digest);
    EXPECT_EQ(recipes.pictures.size(), 5) << "both views share them, and the page has no hat";
    EXPECT_EQ(looks.size(), 3) << "a red arm, a blue arm, a crown";

    const Value& prince = recipes.puppets.at("Mprince");
    // The prince is 2 tall, so his rig measures 10 by 40; at scale 0.5 that is 5 by 20, centred on
    // x = 0. The joint's place isn't scaled: -10 * 2 only changes its sign, because y points down
    // in the drawing and up here.
    EXPECT_EQ(prince["box"], Value::parse("[-2.5, 0, 5, 20]"));
    EXPECT_EQ(prince["views"][0]["joints"][1]["at"], Value::parse("[1, 20]")) << "upwards, as in the game";
    EXPECT_EQ(prince["moves"]["strike"]["frames"], 16);
    // Each key is its frame, then arm and y, then mood and riding. Stretching 12 frames to 16
    // moves key 3 to 4 and key 9 to 12. Values are added to the rest pose: 90 + 30 = 120 for the
    // arm, 2 + 1 = 3 for y. What a key leaves out returns to rest instead of carrying over, hence
    // y is 1 again at the end.
    EXPECT_EQ(prince["moves"]["strike"]["keys"], Value::parse("[[0,30,1,0,0], [4,30,3,0,0], [12,120,1,1,0]]"));
    EXPECT_EQ(recipes.puppets.at("Mpage")["moves"]["strike"]["frames"], 12);
}

TEST_F(Art, aDrawingHoldsAFigureInThePoseThatItIsTold)
{
    const auto posed = [&](const char* told) {
        return document(
            fmt::format(R"(<draw name="puppet" wears="king" view="front" x="0" y="0" w="1" h="1" {}/>)", told));
    };
    // Without a told pose the figure stands in its rest pose, with the arm at the sword's 30. A
    // told angle replaces it: 75 stays 75 and isn't added to 30, unlike the keys of a move.
    EXPECT_THAT(posed(""), HasSubstr("translate(1 -20) rotate(30)"));
    EXPECT_THAT(posed(""), Not(HasSubstr("<circle")));
    EXPECT_THAT(posed(R"(arm="75")"), HasSubstr("rotate(75)"));
    EXPECT_THAT(posed(R"(mood="1")"), HasSubstr("<circle"));
    EXPECT_THAT(faultOf([&] { document(R"(<shape tone="green" at="0 0 1"/>)"); }), HasSubstr("there is no tone green"));
}

// The stride counts bytes, so the row is found before the cast and the column after it. Nothing
// checks the range: x and y must lie on the surface. A pixel reads as alpha, red, green, blue from
// the highest byte down.
uint32_t pixel(cairo_surface_t* surface, int x, int y)
{
    return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(surface) +
                                       y * cairo_image_surface_get_stride(surface))[x];
}

TEST_F(Art, anAtlasHoldsItsPicturesApartAndIsLaidOnlyWhenTheyChange)
{
    draw("dot", R"(<svg viewBox="0 0 20 10"><rect x="5" y="2" width="4" height="4" fill="{colour.base}"/></svg>)");
    const char* families = R"([
        { "name": "full_{colour}", "draw": "plain", "size": [20, 10], "slice": [1, 1, 1, 1], "each": { "colour": ["red", "blue"] } },
        { "name": "dot", "draw": "dot", "size": [20, 10], "colour": "red" } ])";
    draw("plain", R"(<svg viewBox="0 0 {w} {h}"><rect width="{w}" height="{h}" fill="{colour.base}"/></svg>)");
    Recipes recipes = read(families);
    std::vector<const Picture*> all;
    for (const Picture& picture : recipes.pictures)
        all.push_back(&picture);
    // Returns how many pictures it had to paint; the second call finds all three in the cache.
    EXPECT_EQ(paint(recipes.pictures, folder / "cache"), 3);
    EXPECT_EQ(paint(recipes.pictures, folder / "cache"), 0);

    Value part = layAtlas("ui", all, folder / "cache", folder / "out");
    Surface page = readPicture(folder / "out/atlas/ui.zst");
    for (auto& [name, colour] : std::map<std::string, uint32_t>{{"full_red", 0xffff0000}, {"full_blue", 0xff0000ff}}) {
        auto frame = part["pictures"][name]["frame"].get<std::array<int, 4>>();
        EXPECT_EQ(frame[2], 40);
        // The edge colour has to go on beyond the frame, here also in the row above it, so that
        // smoothing at the border doesn't mix in a neighbour or the empty page.
        for (int x : {frame[0] - 1, frame[0], frame[0] + frame[2]}) // one pixel more on each side
            EXPECT_EQ(pixel(page.get(), x, frame[1] - 1), colour) << name << " at " << x;
    }
    const Value& dot = part["pictures"]["dot"];
    // Two pixels go to a unit, so the dot's square starts at pixel (10, 4) and is 8 wide. Trimming
    // leaves one clear pixel around it: the frame starts at (9, 3) and is 8 + 2 = 10 wide, while
    // "size" keeps the untrimmed units.
    EXPECT_EQ(dot["trim"], Value({9, 3}));
    EXPECT_EQ(dot["frame"][2], 10);
    EXPECT_EQ(dot["size"], Value({20, 10}));

    auto written = std::filesystem::last_write_time(folder / "out/atlas/ui.zst");
    EXPECT_EQ(layAtlas("ui", all, folder / "cache", folder / "out"), part);
    EXPECT_EQ(std::filesystem::last_write_time(folder / "out/atlas/ui.zst"), written);
    // Another pack with an atlas of the same name shares the cache, and mustn't change what the
    // first pack gets afterwards.
    layAtlas("ui", {all[0]}, folder / "cache", folder / "another pack");
    EXPECT_EQ(layAtlas("ui", all, folder / "cache", folder / "out"), part);
    // Unchanged pictures aren't reason enough to skip the work: the page must also still be there.
    std::filesystem::remove(folder / "out/atlas/ui.zst");
    layAtlas("ui", all, folder / "cache", folder / "out");
    EXPECT_TRUE(std::filesystem::exists(folder / "out/atlas/ui.zst"));
}

TEST_F(Art, picturesStayApartOnAPageOfHalfTheSize)
{
    draw("plain", R"(<svg viewBox="0 0 {w} {h}"><rect width="{w}" height="{h}" fill="{colour.base}"/></svg>)");
    // The halves matter: 8.5 and 9.5 units become 17 and 19 pixels, odd widths that would leave a
    // border inside a block of two by two.
    Recipes recipes = read(R"([{ "name": "{colour}{n}", "draw": "plain", "size": ["{n}", "{n}"],
                                 "each": { "colour": ["red", "blue"], "n": [8.5, 9.5, 10] } }])");
    std::vector<const Picture*> all;
    for (const Picture& picture : recipes.pictures)
        all.push_back(&picture);
    paint(recipes.pictures, folder / "cache");
    const auto [width, height] =
        layAtlas("ui", all, folder / "cache", folder / "out")["atlases"]["ui"]["size"].get<std::array<int, 2>>();
    ASSERT_EQ(height % 2, 0);
    Surface page = readPicture(folder / "out/atlas/ui.zst");
    // Every block of two by two pixels must have one colour, so that halving the page mixes no
    // neighbours; (5, 3) is compared with (4, 2). The assertion stops at the first difference
    // rather than reporting thousands.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            ASSERT_EQ(pixel(page.get(), x, y), pixel(page.get(), x / 2 * 2, y / 2 * 2)) << x << ", " << y;
}

TEST_F(Art, smallPagesHoldTheirPicturesInOrderAndALargeOneAlone)
{
    draw("plain", R"(<svg viewBox="0 0 {w} {h}"><rect width="{w}" height="{h}" fill="red"/></svg>)");
    // At two pixels a unit the first four are 54 to 60 wide and fill a page of 128 two by two. The
    // fifth opens the next one, and 400 pixels exceed the side and get a page of their own. The
    // last would fit beside the fifth, 62 + 52 = 114, but order forbids going back.
    Recipes recipes = read(R"([{ "name": "p{n}", "draw": "plain", "size": ["{n}", "{n}"],
                                 "each": { "n": [27, 28, 29, 30, 31, 200, 26] } }])");
    std::vector<const Picture*> all;
    for (const Picture& picture : recipes.pictures)
        all.push_back(&picture);
    paint(recipes.pictures, folder / "cache");
    const Value laid = layAtlas("icons", all, folder / "cache", folder / "out", {.side = 128});
    std::vector<std::string> pages;
    for (const Picture* picture : all)
        pages.push_back(laid["pictures"][picture->name]["atlas"]);
    EXPECT_THAT(pages, testing::ElementsAre("icons", "icons", "icons", "icons", "icons-2", "icons-3", "icons-4"));
}

TEST_F(Art, whatIsTooMuchForOnePageGoesToTheNext)
{
    // The comment with {n} makes the three drawings differ; without it they would be one and the
    // same look. Each is 1200 pixels wide, so two don't fit side by side in 2048.
    draw("plain", R"(<svg viewBox="0 0 {w} {h}"><rect width="{w}" height="{h}" fill="red"/><!-- {n} --></svg>)");
    Recipes recipes = read(R"([{ "name": "p{n}", "draw": "plain", "size": [600, 600], "each": { "n": [1, 2, 3] } }])");
    std::vector<const Picture*> all;
    for (const Picture& picture : recipes.pictures)
        all.push_back(&picture);
    paint(recipes.pictures, folder / "cache");
    Value part = layAtlas("big", all, folder / "cache", folder / "out");
    EXPECT_EQ(part["atlases"].size(), 3);
    EXPECT_TRUE(part["atlases"].contains("big-2"));

    // A background alone is painted coarser rather than cut.
    recipes = read(R"([{ "name": "sky", "draw": "plain", "size": [1140, 640], "n": 0 }])");
    // At two pixels a unit the sky would be 2280 wide, over the limit of 2048. The pointers in
    // `all` belong to the recipes just replaced and mustn't be used from here on.
    paint(recipes.pictures, folder / "cache");
    part = layAtlas("sky", {&recipes.pictures[0]}, folder / "cache", folder / "out");
    EXPECT_LE(part["atlases"]["sky"]["size"][0], 2048);
    // Dividing the pixels by the scale gives the width in units again, within one because pixels
    // are whole.
    EXPECT_NEAR(part["pictures"]["sky"]["frame"][2].get<double>() / part["pictures"]["sky"]["scale"].get<double>(),
                1140, 1);
}

TEST_F(Art, theCacheForgetsWhatNobodyBuildsWith)
{
    const auto longAgo = std::filesystem::file_time_type::clock::now() - std::chrono::days(40);
    for (const char* name : {"painted/old", "painted/used"}) {
        folder.write(name, "");
        std::filesystem::last_write_time(folder / name, longAgo);
    }
    // Asking is also using: it must renew the file's time, or `tidy` would remove this one like
    // the other. So it has to come before.
    EXPECT_TRUE(isKept(folder / "painted/used"));
    EXPECT_FALSE(isKept(folder / "painted/new"));
    tidy(folder.path());
    EXPECT_FALSE(std::filesystem::exists(folder / "painted/old"));
    EXPECT_TRUE(std::filesystem::exists(folder / "painted/used"));
}

}
