#include "core/files.h"
#include "scene/gpu/capture.h"
#include "ui/icons/player_head.h"
#include "ui/screen_fixture.h"

namespace vq
{
namespace
{

class ServerImageTest : public ScreenTest
{
protected:
    ServerImage& image() { return put<ServerImage>({40, 40}); }
    // Lets the workers come to an end.
    void wait() { device->workers.finish(); }
    static const Texture* shown(const ServerImage& image) { return image.picture().texture.get(); }

    // Saves and reads back a real PNG, four bytes a pixel, so that an answer can hold something
    // that decodes.
    std::string picture(int width, int height)
    {
        const auto file = folder.path() / "any.png";
        savePng(file, width, height, std::vector<std::uint8_t>(std::size_t(width * height) * 4, 200));
        return readFile(file);
    }
};

TEST_F(ServerImageTest, comesOnceForAllWhoShowItAndIsKept)
{
    ServerImage &first = image(), &second = image();
    first.show(*game, "/heads/7.png", "default");
    second.show(*game, "/heads/7.png", "default");
    const Texture* standIn = shown(first);
    wait();
    ASSERT_EQ(http->waiting(), 1u);
    EXPECT_EQ(http->asked().url, device->config.HTTP_SERVER_URL + "heads/7.png");
    http->answer(picture(60, 20));
    EXPECT_EQ(shown(first), standIn) << "until it has been read";
    wait();
    EXPECT_NE(shown(first), standIn);
    EXPECT_EQ(shown(first), shown(second));
    EXPECT_EQ(first.size(), (Size{40, 40}));
    // Both turn to another picture first, so the next check can't pass on what was still shown.
    for (ServerImage* each : {&first, &second})
        each->show(*game, "", "default");
    EXPECT_NE(shown(first.show(*game, "/heads/7.png", "default")), standIn) << "a row that comes back has it at once";

    // The next start of the program finds it in its folder.
    ServerPictures later(*http, device->workers, device->config.ICON_RES_PATH);
    bool came = false;
    // A call with null would leave came false, so the picture itself must have arrived.
    later.get(*game, device->config.HTTP_SERVER_URL + "heads/7.png", [&](const Picture* kept) { came = kept; });
    wait();
    EXPECT_TRUE(came);
    EXPECT_EQ(http->waiting(), 0u);
}

TEST_F(ServerImageTest, aPictureThatShipsIsShownAtOnce)
{
    const Size coin = device->pictures->get("G_28_28").size;
    // The name leads to the shipped G_28_28 with or without the #, and the ending is no part of
    // the key.
    for (const char* name : {"G_28_28.png", "#G_28_28.png"})
        EXPECT_EQ(image().show(*game, name, "default").picture().size, coin) << name;
    EXPECT_NE(image().show(*game, "nobody.png", "default").picture().size, coin);
    wait();
    EXPECT_EQ(http->waiting(), 0u);
    EXPECT_TRUE(device->pictures->missing().empty());
}

TEST_F(ServerImageTest, theStandInStaysWhenNoGoodPictureComes)
{
    std::string endless = picture(4, 4);
    // In a PNG the width begins at byte 16 and the height at byte 20, highest byte first, so each
    // 4 becomes 0x40000004 = 1073741828.
    endless[16] = endless[20] = 0x40; // says that it is a billion pixels wide and high
    const std::pair<const char*, HttpReply> answers[] = {
        {"refused", {.status = 404}},
        {"no picture", {.status = 200, .body = "<html>"}},
        {"cut off", {.status = 200, .body = picture(30, 30).substr(0, 40)}},
        {"endless", {.status = 200, .body = endless}},
    };
    for (const auto& [name, answer] : answers) {
        // Every round asks for the same address, so a failure that was remembered would leave
        // nothing waiting.
        ServerImage& head = image();
        head.show(*game, "https://somewhere/a.png", "default");
        const Texture* standIn = shown(head);
        wait();
        ASSERT_EQ(http->waiting(), 1u) << name << ": each time it is asked for anew";
        http->answer(answer);
        wait();
        EXPECT_EQ(shown(head), standIn) << name;
    }
}

TEST_F(ServerImageTest, aRowThatShowsSomebodyElseByNowIsLeftAlone)
{
    ServerImage& head = image();
    // The second show() comes before the answer, which then arrives for a widget that has moved
    // on.
    head.show(*game, "/a.png", "default").show(*game, "", "default");
    const Texture* standIn = shown(head);
    wait();
    http->answer(picture(4, 4));
    wait();
    EXPECT_EQ(shown(head), standIn);
}

TEST(PictureUrl, leadsToTheWebOnly)
{
    const std::pair<const char*, const char*> cases[] = {
        {"/heads/7.png", "http://game/heads/7.png"},
        {"https://a/b.png", "https://a/b.png"},
        {"file:///etc/passwd", ""},
        {"../b.png", ""},
        {"", ""},
    };
    for (const auto& [given, url] : cases)
        EXPECT_EQ(pictureUrl(given, "http://game/"), url) << given;
}

TEST(PlayerPicture, goesFromThePortraitToTheLordsHead)
{
    struct Case {
        PlayerPicture player;
        const char* portrait;
        const char* drawn;
    };
    // def_img beats all else and leaves no portrait; otherwise fimg goes before img. Where there
    // is a portrait, 1001 is drawn even with head 3001.
    const Case cases[] = {
        {{}, "", "LordIcon_1001"},
        {{.head = 3001}, "", "LordIcon_3001"},
        {{.img = "/a", .head = 3001}, "/a", "LordIcon_1001"},
        {{.img = "/a", .fimg = "/b"}, "/b", "LordIcon_1001"},
        {{.fimg = "/b", .head = 2001, .def_img = "guard"}, "", "guard"},
    };
    for (const Case& each : cases) {
        EXPECT_EQ(each.player.portrait(), each.portrait);
        EXPECT_EQ(each.player.drawn(), each.drawn);
    }
}

}
}
