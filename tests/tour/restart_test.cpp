/*
 * Checks what outlives an end of the game: saved settings after a restart, the running game after
 * an absence, and the telemetry after a return to the foreground. A Visit supplies the device and
 * the game, and the tests move its clock or restart it.
 */
#include "core/files.h"
#include "game/usage_report.h"
#include "tour/visit.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

TEST(Restart, findsWhatWasSavedAndForgetsTheRest)
{
    Visit visit;
    Device& device = visit.device();
    const std::string english = tr("word_cancel");
    device.settings.langVersion = "de";
    device.settings.saveSetting();
    // Changed after saveSetting(), so these two must be back at 100 and true after the restart,
    // while the saved language stays "de".
    device.settings.bgMusicVol = 7;
    device.config.MUSIC_EFFECT = false;
    visit.comeBack();
    EXPECT_EQ(device.language.getNowLang(), "de");
    EXPECT_NE(tr("word_cancel"), english);
    EXPECT_EQ(device.language.getDefaultLangData("word_cancel"), english);
    EXPECT_EQ(device.settings.bgMusicVol, 100);
    EXPECT_TRUE(device.config.MUSIC_EFFECT);
}

// As a phone does it: the program stands still, and the first frame after it is as long as the absence.
void leave(Visit& visit, double seconds)
{
    visit.device().window->inFront.raise(false);
    visit.device().clock.advance(seconds);
    visit.device().window->inFront.raise(true);
    visit.pass(10);
}

TEST(Absence, leavesWhatIsOnTheScreenAsItWasUntilTheGameStartsAnew)
{
    Visit visit(Visit::Options{});
    // Held weakly, so that it doesn't keep the game alive and turns false once the game is gone.
    Weak<Game> game = visit.game();
    leave(visit, 5000);
    EXPECT_TRUE(game) << "a sign-in doesn't grow old";
    visit.enter();
    // Taken again, since the checks that follow concern the game as it is after entering.
    game = visit.game();
    Node& walker = visit.game().stage.root().add<Node>();
    walker.run(moveBy(60, {60, 0}));
    // Just below the limit the game lives on, and the walker hasn't jumped by the length of the
    // absence. Reaching the limit starts the game anew.
    leave(visit, Timers::restartTime - 20);
    EXPECT_EQ(walker.pos().x, 0);
    EXPECT_TRUE(game);
    leave(visit, Timers::restartTime);
    EXPECT_FALSE(game);
    EXPECT_TRUE(visit.findText("err_away")) << "he hears why he stands at the gate again";
}

TEST(WayIn, isToldToTheStatisticsAndItsFilesAreCounted)
{
    Visit visit;
    Device& device = visit.device();
    const Value account = Value::array({"TDGAAccount", "setAccount", Value::array({visit.game().user.uid()})});
    const auto timesTold = [&] {
        return std::ranges::count(static_cast<DesktopPlatform&>(*device.platform).asked, account,
                                  &DesktopPlatform::Asked::with);
    };
    EXPECT_EQ(timesTold(), 1);
    visit.game().enterBackground();
    visit.game().enterForeground();
    // The account is told once on the way in and once more on coming to the foreground.
    EXPECT_EQ(timesTold(), 2);

    // A snapshot for comparison: fetching the picture once more has to raise its count by exactly
    // one.
    const Value used = device.usage.getFileUsedInfo();
    EXPECT_GT(used.at("music/castle.ogg").at("fs"), 0);
    EXPECT_EQ(used.at("login_back").at("tp"), "frame");
    device.pictures->get("login_back");
    const auto timesUsed = [](const Value& files) { return files.at("login_back").at("n").get<int>(); };
    EXPECT_EQ(timesUsed(device.usage.getFileUsedInfo()), timesUsed(used) + 1) << "the telemetry goes on counting";
    printFolderLog(visit.game());
    EXPECT_THAT(readFile(device.folder / "folderInfo.txt"), testing::HasSubstr("\nmusic/castle.ogg\t"));
}

}
}
