/*
 * Follows the large pack as its parts download beside a game that is already up to date. begin()
 * lets some parts come by themselves, and start() asks for the rest. The tests watch isHere() for
 * single parts and state for the whole, under a change of network, a spoiled file, a pause and an
 * update.
 */
#include "update_fixture.h"

namespace vq
{
namespace
{

using State = LargePack::State;

class LargePackTest : public UpdateTest
{
protected:
    LargePack& begin()
    {
        EXPECT_EQ(check(), "ready");
        LargePack& pack = game->get<LargePack>();
        pack.begin();
        return pack;
    }
    DesktopPlatform& phone() { return static_cast<DesktopPlatform&>(*device->platform); }
    bool shows(const char* atlas) const { return !device->packs.list(std::string("atlas/") + atlas).empty(); }
};

TEST_F(LargePackTest, itsPartsComeByThemselvesAndTheRestWhenHeAsks)
{
    // Set before the pack begins, so that the first part has to come over a costly network.
    phone().network = "3g";
    LargePack& pack = begin();
    EXPECT_FALSE(pack.isHere("camelot"));
    EXPECT_TRUE(waitFor([&] { return pack.isHere("camelot"); }));
    EXPECT_TRUE(shows("hub"));
    pace = 0.5;
    waitFor([] { return false; }, 0.2);
    EXPECT_FALSE(pack.isHere("predownload_2")) << "it waits for Wi-Fi";
    phone().network = "wifi";
    EXPECT_TRUE(waitFor([&] { return pack.isHere("predownload_2"); })) << "and notices it";
    waitFor([] { return false; }, 0.2);
    EXPECT_FALSE(pack.isHere(mainPart));
    pack.start();
    EXPECT_TRUE(waitFor([&] { return pack.state == State::here; }));
    EXPECT_TRUE(pack.isHere(mainPart));
    EXPECT_TRUE(shows("rest"));
    EXPECT_EQ(pack.progress->here, pack.progress->all);

    // Checked before any new call of begin(), so the atlases must come from what is stored on the
    // device.
    device = start();
    EXPECT_TRUE(shows("hub") && shows("battle") && shows("rest")) << "the next run has it too";
    EXPECT_TRUE(begin().isHere(mainPart));
}

TEST_F(LargePackTest, aPartThatArrivesWrongEndsAloneAndCanBeTriedAgain)
{
    std::filesystem::path hub;
    for (const auto& entry : std::filesystem::directory_iterator(work / "out/res/BigPackage/camelot/atlas"))
        hub = entry;
    const std::string right = readFile(hub);
    // As long as "old hub", so the size gives nothing away and only the content shows the error.
    replaceFile(hub, "old hum");
    LargePack& pack = begin();
    pack.start();
    EXPECT_TRUE(waitFor([&] { return pack.state == State::outdated; }));
    EXPECT_FALSE(pack.isHere("camelot"));
    EXPECT_TRUE(pack.isHere("predownload_2") && shows("rest")) << "the others go on";
    replaceFile(hub, right);
    // The failed part isn't tried again by itself here; start() asks for it once the right file is
    // back.
    pack.start();
    EXPECT_TRUE(waitFor([&] { return pack.state == State::here; }));
}

TEST_F(LargePackTest, whoWantsAllOfItWhileTheListsComeGetsEachOnce)
{
    LargePack& pack = begin();
    // Comes right after begin(), so parts that are already on their way are wanted a second time.
    pack.start();
    EXPECT_TRUE(waitFor([&] { return pack.state == State::here; }));
    EXPECT_EQ(std::set(line.asked.begin(), line.asked.end()).size(), line.asked.size());
}

TEST_F(LargePackTest, aPauseLetsTheFileComeAndWaits)
{
    LargePack& pack = begin();
    pack.start();
    pack.pause();
    // Time enough for the pack to go on if the pause didn't hold.
    waitFor([] { return false; }, 0.3);
    EXPECT_FALSE(pack.isHere(mainPart));
    pack.resume();
    EXPECT_TRUE(waitFor([&] { return pack.isHere(mainPart); }));
}

TEST_F(LargePackTest, anUpdateBringsItsChangesToThePartsThatAreHere)
{
    LargePack& pack = begin();
    pack.start();
    EXPECT_TRUE(waitFor([&] { return pack.isHere(mainPart); }));
    edit("atlas/hub.zst", "new hub");
    renew();
    // The update itself carries the changed hub because its part is on the device; the large pack
    // has nothing to do afterwards.
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(atlas("hub"), "new hub");
    EXPECT_TRUE(begin().isHere(mainPart)) << "nothing is left to download";
}

}
}
