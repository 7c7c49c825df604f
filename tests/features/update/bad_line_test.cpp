/*
 * Breaks updates and downloads of the large pack in many ways and checks that the player is left
 * with one complete game, old or new. The fixture's line decides how many replies arrive well and
 * how the next ones fail, while a new device from start() stands for closing the program and
 * opening it again. An update that check() reports as laid comes into force at the next start.
 * Whether it stays depends on what the tests report to device->installed: waits(), loads() or
 * started(). Starts that end without such a report count against the update, until the one before
 * it returns.
 */
#include "update_fixture.h"

namespace vq
{
namespace
{

using testing::IsEmpty;

// Who closes the game, declines, loses the line, has no room or comes back late.
class BadLineTest : public UpdateTest
{
protected:
    // Plays on with what he has.
    LargePack& play()
    {
        // Going on comes first, then the large pack, and last the report that the game has loaded
        // and started. Without started() the next starts would count as failures of the update.
        game->get<Updater>().goOn();
        LargePack& pack = game->get<LargePack>();
        pack.begin();
        device->installed.loads();
        device->installed.started();
        return pack;
    }
    void playWithCamelot()
    {
        EXPECT_EQ(check(), "ready");
        const LargePack& pack = play();
        EXPECT_TRUE(waitFor([&] { return pack.isHere("camelot"); }));
    }
    // Each start replaces the device without reporting started(), which is what a program that
    // dies while starting looks like to the next one.
    void crash(int times)
    {
        for (int i = 0; i < times; ++i)
            device = start();
    }
    std::vector<std::string> fetchedTwice()
    {
        // Sorting puts equal names side by side for adjacent_find(), but it also loses the order
        // of arrival in line.whole. A name that came three times is listed twice.
        std::ranges::sort(line.whole);
        std::vector<std::string> twice;
        for (auto at = line.whole.begin(); (at = std::adjacent_find(at, line.whole.end())) != line.whole.end(); ++at)
            twice.push_back(*at);
        return twice;
    }
    DesktopPlatform& phone() { return static_cast<DesktopPlatform&>(*device->platform); }

    // More good replies than a test here uses up.
    static constexpr int endless = 1 << 20;
};

// ---- Whatever happens, he has a whole game, and nothing comes twice

struct Trouble {
    // Only for the trace of a failing case; the other two members decide what happens.
    const char* what;
    HttpReply::End end = HttpReply::End::answered; // of the downloads; none for a line that crawls
    // The game is dropped in the middle of its download instead of being told to go on without the
    // update.
    bool closes = false;
};

class TroubleTest : public BadLineTest
{
protected:
    // He begins the update and doesn't come to its end.
    void suffer(const Trouble& trouble, int good)
    {
        device = start();
        // So many replies come well before the trouble begins.
        line.good = good;
        line.spoiled.end = trouble.end;
        // Closing the game and losing patience both need a line that is slow but unbroken, so it
        // crawls unless the downloads are to end with an error.
        line.crawls = trouble.end == HttpReply::End::answered;
        pace = 1;
        if (trouble.closes) {
            device->installed.waits(); // the update scene is there
            game = std::make_unique<Game>(*device);
            game->get<Updater>().check();
            // The count falls below zero once a reply beyond the good ones is asked for, so the
            // game is surely left in the middle of the trouble.
            EXPECT_TRUE(waitFor([&] { return line.good < 0; }));
        } else {
            EXPECT_NE(check(), "laid");
            play();
        }
        // From here the line is good again, so that only what the trouble left behind can spoil
        // the next step.
        line.good = endless;
        pace = 0.01;
    }

    void tell(const Trouble& trouble, int good, int times, const char* had)
    {
        // The device goes before its folder is deleted, so that no open device works on files that
        // vanish. Each story then begins from an empty folder.
        device.reset();
        std::filesystem::remove_all(work / "device");
        line = {};
        write(had);
        release("before");
        device = start();
        update();
        const std::string before = seen();
        // Both "old" and "mid" have three letters, so the start of what is seen tells whether the
        // first release is in force.
        EXPECT_EQ(before.substr(0, 3), had);
        renew();
        for (int time = 0; time < times; ++time) {
            // The first attempt breaks at the step under test, the second after a single reply.
            suffer(trouble, time == 0 ? good : 1);
            EXPECT_EQ(seen(), before);
        }
        if (times == 2) {
            // The release in between changes one more file, so the last update has to bring both
            // changes in one go.
            edit("layouts/0.json", "newest");
            release("newest");
        }
        device = start();
        // A new start after the trouble must still show the earlier game; only the undisturbed
        // update after it may change that.
        EXPECT_EQ(seen(), before);
        EXPECT_EQ(update(), "laid");
        EXPECT_EQ(seen(), allNew);
        // What the broken attempts had fetched whole must be used by the last update, not fetched
        // again.
        EXPECT_THAT(fetchedTwice(), IsEmpty());
    }
};

// Once, and twice with another release in between; with and without an update in force.
TEST_F(TroubleTest, atEachStepOfAnUpdate)
{
    using End = HttpReply::End;
    constexpr Trouble troubles[] = {{.what = "closes the game", .closes = true},
                                    {.what = "won't wait any longer"},
                                    {.what = "loses the line", .end = End::failed},
                                    {.what = "has no room", .end = End::unwritten}};
    // The number is how many replies come well: 1 stops the update at its list, 8 lets some files
    // through.
    constexpr std::pair<const char*, int> steps[] = {{"while the list comes", 1}, {"in the middle of the files", 8}};
    for (const Trouble& trouble : troubles)
        for (const auto& [step, good] : steps)
            for (const int times : {1, 2})
                for (const char* had : {"old", "mid"}) {
                    SCOPED_TRACE(fmt::format("{} {}, {} times, with {}", trouble.what, step, times, had));
                    tell(trouble, good, times, had);
                }
}

TEST_F(BadLineTest, aLineThatCrawlsAsksAndGoesOn)
{
    renew();
    line = {.good = 4, .crawls = true};
    pace = 1;
    EXPECT_EQ(check(), "crawls");
    Updater& updater = game->get<Updater>();
    Owner watching;
    int asked = 0;
    // Bound only after check() has seen the first question, so the counter shows later ones.
    // waitOn() is what allows the game to ask again.
    updater.crawls.bind(watching, [&] { ++asked; });
    waitFor([] { return false; }, 0.2);
    EXPECT_EQ(asked, 0) << "once is enough";
    updater.waitOn();
    EXPECT_TRUE(waitFor([&] { return asked == 1; }));
}

TEST_F(BadLineTest, noRoomIsToldWithWhatIsNeeded)
{
    const std::string noRoom = fmt::format("fault {}", int(UpdateFault::unwritten));
    line = {.good = 0, .spoiled = {.end = HttpReply::End::unwritten}};
    EXPECT_EQ(check(), noRoom);
    // Nothing arrived, not even the list, so the size can't be known yet and stays 0.
    EXPECT_EQ(game->get<Updater>().needed(), 0u);
    edit("layouts/0.json", std::string(5000, 'b'));
    release("two");
    // Two replies bring the version file and the list but none of the files. The need is then
    // exactly the 5000 bytes of the one file that changed.
    line.good = 2;
    EXPECT_EQ(check(), noRoom);
    EXPECT_EQ(game->get<Updater>().needed(), 5000u);
}

// ---- Does it start?

TEST_F(BadLineTest, whoClosesTheGameWhileItWaitsKeepsHisUpdate)
{
    renew();
    EXPECT_EQ(check(), "laid");
    // Four starts would be too many if they counted, but waits() reports each time that the game
    // got as far as its question.
    for (int time = 0; time < 4; ++time) {
        device = start();
        device->installed.waits();
        EXPECT_EQ(seen(), allNew) << time;
    }
    for (int time = 0; time < 2; ++time) {
        // loads() makes the end count again. Two such ends add up in spite of the waits() after
        // each start, and by the next start he is back on the old game.
        device->installed.loads(); // and ends on the way to the sign-in
        device = start();
        device->installed.waits();
    }
    device = start();
    EXPECT_EQ(seen(), allOld);
}

TEST_F(BadLineTest, anUpdateThatDoesntStartGivesWayToTheOneBefore)
{
    write("mid");
    release("two");
    EXPECT_EQ(update(), "laid");
    device = start();
    write("new");
    release("three");
    EXPECT_EQ(check(), "laid");
    crash(3);
    EXPECT_EQ(seen(), "mid mid mid mid");
    // The server still offers the release that failed, and it must not be laid a second time.
    EXPECT_EQ(update(), "ready") << "not this one again";
    line.whole.clear();
    edit("layouts/0.json", "newest");
    release("four");
    device = start();
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(seen(), allNew);
    // The files of the refused update are still on the device and serve the next one, so only the
    // changed layout has to come.
    EXPECT_EQ(line.whole.size(), 3u) << "the version file, the list, and what was wrong";
}

// While the device still notes that it is loading, the next start may go back to the one before.
TEST_F(BadLineTest, whoHasNoRoomToNoteThatAnUpdateHasStartedKeepsTheOneBefore)
{
    write("mid");
    release("two");
    EXPECT_EQ(update(), "laid");
    renew();
    device = start();
    EXPECT_EQ(check(), "laid");
    device = start();
    // A folder that isn't empty stands where the new note would be written, so started() can't
    // record its success.
    const auto inTheWay = work / "device/update/1.08/update.json.new";
    std::filesystem::create_directories(inTheWay / "full");
    device->installed.started();
    std::filesystem::remove_all(inTheWay);
    // Two starts are enough here, where other tests need three, because the start above still
    // counts as unfinished.
    crash(2);
    EXPECT_EQ(seen(), "mid mid mid mid");
}

TEST_F(BadLineTest, aRefusedUpdateStaysAwayWhenAPartComes)
{
    renew();
    EXPECT_EQ(check(), "laid");
    crash(3);
    EXPECT_EQ(seen(), allOld);
    // The arrival of a part must leave the note about the refused update as it was.
    playWithCamelot();
    device = start();
    EXPECT_EQ(update(), "ready");
    EXPECT_EQ(seen(), allOld);
}

TEST_F(BadLineTest, anOlderReleaseIsntTaken)
{
    const auto file = work / "out/version.dat";
    const std::string old = readFile(file);
    renew();
    EXPECT_EQ(update(), "laid");
    // The second offer has no number but a valid signature, so it can't be turned away merely for
    // being badly signed.
    VersionFile unnumbered = readVersionFile(old, keys.open);
    unnumbered.number.reset();
    for (const std::string& offered : {old, writeVersionFile(unnumbered, keys.secret)}) {
        replaceFile(file, offered);
        device = start();
        EXPECT_EQ(update(), "ready");
        EXPECT_EQ(seen(), allNew);
    }
}

// ---- The large pack

TEST_F(BadLineTest, whoDeclinesHasTheLargePackOfTheReleaseThatHePlays)
{
    edit("atlas/hub.zst", "new hub");
    write("new");
    release("two", Value::object(), {{"noWifiMaxSize", 0}});
    phone().network = "3g";
    EXPECT_THAT(check(), testing::StartsWith("costly"));
    // The server already offers the new hub, but the part has to match the release in force, so
    // the old one comes.
    const LargePack& pack = play();
    EXPECT_TRUE(waitFor([&] { return pack.isHere("camelot"); }));
    EXPECT_EQ(atlas("hub"), "old hub");
    phone().network = "wifi";
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(atlas("hub"), "new hub");
}

TEST_F(BadLineTest, whatTheServerNoLongerHasWaitsForTheNextUpdate)
{
    EXPECT_EQ(check(), "ready");
    std::filesystem::remove_all(work / "out/res/BigPackage/camelot");
    LargePack& pack = play();
    pack.start();
    EXPECT_TRUE(waitFor([&] { return pack.state == LargePack::State::outdated; }));
    EXPECT_TRUE(pack.isHere("predownload_2")) << "the others come";
    renew();
    device = start();
    EXPECT_EQ(update(), "laid");
    playWithCamelot();
}

TEST_F(BadLineTest, whoHasNoRoomForTheLargePackIsTold)
{
    EXPECT_EQ(check(), "ready");
    line = {.good = 0, .spoiled = {.end = HttpReply::End::unwritten}};
    LargePack& pack = play();
    EXPECT_TRUE(waitFor([&] { return pack.state == LargePack::State::full; }));
    // The pack stays full until start() is called again, even when there is room.
    line.good = endless;
    pack.start();
    EXPECT_TRUE(waitFor([&] { return pack.isHere(mainPart); }));
}

TEST_F(BadLineTest, aPartOfAnotherReleaseIsntHere)
{
    playWithCamelot();
    edit("atlas/hub.zst", "new hub");
    release("one"); // a new package from the store, without any line
    // With no reply at all, only the lists in the new package can show that the part on the device
    // belongs to another release.
    line.good = 0;
    device = start();
    check();
    LargePack& pack = play();
    EXPECT_FALSE(pack.isHere("camelot"));
    line.good = endless;
    pace = 1;
    EXPECT_TRUE(waitFor([&] { return pack.isHere("camelot"); })) << "it is asked for again";
    EXPECT_EQ(atlas("hub"), "new hub");
}

TEST_F(BadLineTest, atlasesThatNoReleaseNamesGo)
{
    // Collects contents, not names, so two files with the same content count once.
    const auto hubs = [&] {
        std::set<std::string> found;
        for (const auto& each : std::filesystem::recursive_directory_iterator(work / "device"))
            if (each.path().filename().string().starts_with("hub."))
                found.insert(readFile(each));
        return found;
    };
    playWithCamelot();
    for (const char* hub : {"second", "third"}) {
        edit("atlas/hub.zst", hub);
        release(hub);
        device = start();
        EXPECT_EQ(update(), "laid");
        // After "third" the hub called "second" must be gone, while the shipped one stays for a
        // fall back.
        EXPECT_EQ(hubs(), (std::set<std::string>{"old hub", hub})) << "what shipped may come into force again";
    }
}

// ---- What earlier programs have left

TEST_F(BadLineTest, anUpdateOfAnEarlierProgramBeginsTheNext)
{
    renew();
    EXPECT_EQ(update(), "laid");
    device.reset();
    const auto updates = work / "device/update/1.08";
    // Folder and note take the form that an earlier program left. This program doesn't play from
    // them, but it finds the files there and fetches at most two others.
    std::filesystem::rename(updates / "1", updates / "0123456789abcdef");
    replaceFile(updates / "update.json",
                R"({"update": {"pack": "0123456789abcdef", "lists": {"": "abc", "camelot": "def"}, "packages": [],
                    "resVersion": "two"}, "starts": 1, "leftAlone": "fedcba9876543210"})");
    line.whole.clear();
    device = start();
    EXPECT_EQ(seen(), allOld);
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(seen(), allNew);
    EXPECT_LE(line.whole.size(), 2u) << "the version file, and the list";
}

}
}
