/*
 * Plays the shipped figures on a stage and checks their moves, ends, facings, clothes and drawing
 * cost, and that damaged data is refused. The fixture opens the content pack first and only then
 * creates the store of pictures. Tests let time pass through frames(), and end callbacks and named
 * points such as the head or the hand show what a figure has done.
 */
#include "core/log.h"
#include "places.h"
#include "scene/figure.h"
#include "scene/gpu/capture.h"
#include "scene/gpu/window.h"
#include "scene/puppet.h"

#include <gtest/gtest.h>

namespace vq
{

// The game's own figures on an empty stage.
class FigureTest : public testing::Test
{
protected:
    FigureTest()
    {
        EXPECT_TRUE(packs.open(shippedPack())) << "build the target `content` first";
        pictures.emplace(packs, workers);
    }

    void frames(int count)
    {
        // A hair more than a frame each, so that rounding cannot leave a step just short; 50
        // frames gain only 0.05 of one.
        for (int i = 0; i < count; ++i)
            stage.step(Puppet::frameTime * 1.001);
    }

    Log log{{.quiet = true}};
    Window window{{.hidden = true}};
    Packs packs;
    Workers workers{1};
    // Optional because it is made only after the pack is open. Declared after packs and workers,
    // it is also destroyed before them.
    std::optional<Pictures> pictures;
    Stage stage{{960, 640}};
    Node& root{stage.root()};
};

TEST_F(FigureTest, movesHaveTheLengthsThatOthersCountOn)
{
    // Lengths are in frames at 24 a second, so 16 frames are about 0.667 s.
    for (const auto& [model, move, length] :
         std::vector<std::tuple<const char*, const char*, int>>{{"MS1", "run", 16},
                                                                {"MS1", "attack", 16},
                                                                {"MS2", "attack", 18},
                                                                {"MS3", "float", 24},
                                                                {"MH5", "skill", 24},
                                                                {"MH12", "dead", 14},
                                                                {"MCH13", "hurt", 8},
                                                                {"Actor_1001", "stand", 32},
                                                                {"model_10002", "fun", 59},
                                                                {"model_10010", "fun", 34},
                                                                {"catapult", "cheer", 0}})
        EXPECT_DOUBLE_EQ(Figure(model).lengthOf(move), length / 24.0) << model << " " << move;
    EXPECT_DOUBLE_EQ(Figure("Actor_1001").wear(Gear::mount, "Mounts_8").lengthOf("run"), 1);
}

TEST_F(FigureTest, tellsTheEndOnceAndHoldsTheLastPose)
{
    Figure& knight = root.add<Figure>("MH5");
    const float upright = knight.point("head").y;
    int ends = 0;
    // Worth 100, so that a call from this move, cut short after 5 frames, would stand out from the
    // single one that is expected.
    knight.play("attack", [&] { ends += 100; });
    frames(5);
    knight.play("dead", 2, [&] { ++ends; });
    frames(27);
    EXPECT_EQ(ends, 0);
    frames(1);
    EXPECT_EQ(ends, 1);
    const Vec2 lying = knight.point("head");
    EXPECT_LT(lying.y, upright / 2);
    frames(40);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(knight.point("head"), lying);

    // A move that does not exist still ends in the next frame, and its callback may remove the
    // very figure that is being stepped.
    knight.play("no such move", [&] { knight.removeNow(); });
    frames(1);
    EXPECT_TRUE(root.children().empty());
}

TEST_F(FigureTest, pauseAndSpeedApplyAndAChangeOfClothesDoesNot)
{
    Figure& lord = root.add<Figure>("Actor_1001");
    bool ended = false;
    // At double speed the end comes after 4 + 3 + 1 = 8 frames: neither the 50 under the hold nor
    // the change of clothes may shift it.
    lord.speed(2).play("attack", [&] { ended = true; });
    frames(4);
    {
        // The pause lasts as long as this object, so the end of the block lets the figure go on.
        const Hold still = lord.pause();
        frames(50);
    }
    const float onFoot = lord.point("head").y;
    lord.costume("Actor_1008").wear(Gear::weapon, "Weapon_1108").wear(Gear::mount, "Mounts_1");
    EXPECT_GT(lord.point("head").y, onFoot + 10);
    frames(3);
    EXPECT_FALSE(ended);
    frames(1);
    EXPECT_TRUE(ended);
}

TEST_F(FigureTest, looksTheWayThatItGoes)
{
    Figure lord("Actor_1001");
    for (const auto& [way, facing] : std::vector<std::pair<Vec2, Facing>>{{{1, 1}, Facing::back},
                                                                          {{1, 0}, Facing::side},
                                                                          {{1, -1}, Facing::front},
                                                                          {{-1, -1}, Facing::front},
                                                                          {{-1, 0}, Facing::side},
                                                                          {{-1, 1}, Facing::back}}) {
        EXPECT_EQ(lord.faceAlong(way).facing(), facing);
        // From the feet the hand points where the figure looks: for a way of -1 it is left of
        // them, and two negatives give a product above 0.
        EXPECT_GT((lord.point("hand").x - lord.point("feet").x) * way.x, 0) << way.x << ", " << way.y;
    }
}

TEST_F(FigureTest, fadesAsOnePicture)
{
    Node& holder = root.add<Node>().size(200, 200);
    holder.add<Figure>("MH5").opacity(100).pos(100, 20);
    const std::vector<std::uint8_t> pixels = snapshot(holder).texture->read();
    int densest = 0;
    // Every fourth byte from 3 on is an alpha. Parts that faded one by one would add up where they
    // overlap: 100 over 100 gives 100 + 100 * 155 / 255, about 161.
    for (std::size_t alpha = 3; alpha < pixels.size(); alpha += 4)
        densest = std::max<int>(densest, pixels[alpha]);
    EXPECT_NEAR(densest, 100, 2);
}

TEST_F(FigureTest, anArmyIsOneCallAndAHeroIsLight)
{
    // Three families of 20 make 60 figures, which a single draw call has to carry.
    for (int kind = 1; kind <= 20; ++kind)
        for (const char* family : {"blue_MS", "red_MS", "MC"})
            root.add<Figure>(fmt::format("{}{}", family, kind)).pos(stage.centre());
    window.show(stage);
    EXPECT_EQ(window.canvas().count().calls, 1);

    for (int hero = 1; hero <= 31; ++hero) {
        const std::size_t before = pictures->bytes();
        const Figure figure(fmt::format("MH{}", hero));
        EXPECT_LE(pictures->bytes() - before, 1'875'000u) << hero; // 1.5 MB, and a quarter for itself at half the size
    }
    EXPECT_TRUE(pictures->missing().empty());
}

TEST_F(FigureTest, whoIsUnknownIsMissedAndHasTheCommonBust)
{
    // The start of a name picks the kind of bust, self takes the number given with it, and a name
    // that fits nothing, such as 1002, gets the common one.
    EXPECT_EQ(bustOf("H5"), "hero_bust_H5");
    EXPECT_EQ(bustOf("CH11"), "creeps_bust_CH11");
    EXPECT_EQ(bustOf("10015"), "npc_bust_10015");
    EXPECT_EQ(bustOf("self", 2001), "lord_bust_2001");
    EXPECT_EQ(bustOf("1002"), "bust_default");

    // Playing a move and asking for a point must work for an unknown figure too; its name is only
    // noted as missing.
    root.add<Figure>("MH99").play("attack").point("hand");
    frames(1);
    window.show(stage);
    EXPECT_TRUE(pictures->missing().contains("MH99"));
}

TEST_F(FigureTest, aBrokenPuppetIsRefused)
{
    const Value good = Value::parse(*packs.read("puppets/MH5.json"));
    const auto read = [](const Value& puppet) {
        // No textures are handed out, so the data alone decides; the good puppet passes in the
        // same way, so their lack is no reason to refuse.
        Puppet::read(puppet.dump(), [](const std::string&) { return std::shared_ptr<const Texture>(); });
    };
    EXPECT_NO_THROW(read(good));
    // One wrong value a row, among them a joint that is its own parent, a move without frames and
    // a puppet without views.
    for (const auto& [where, wrong] : std::vector<std::pair<const char*, Value>>{{"/views/0/joints/1/parent", 1},
                                                                                 {"/views/0/joints/1/follows/0", 32},
                                                                                 {"/views/0/parts/0/joint", 23},
                                                                                 {"/moves/run/keys/1/0", 0},
                                                                                 {"/moves/run/keys/1/1", 1e300},
                                                                                 {"/moves/run/frames", 0},
                                                                                 {"/moves/run/frames", 2000000000},
                                                                                 {"/smooth", 33},
                                                                                 {"/views", Value::array()},
                                                                                 {"/box/2", 0}}) {
        // A fresh copy each time, so that no row is refused because of the one before.
        Value broken = good;
        broken[Value::json_pointer(where)] = wrong;
        EXPECT_THROW(read(broken), DataError) << where;
    }
}

}
