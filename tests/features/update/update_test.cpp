/*
 * Plays whole updates through: a publisher writes a release, a server on the same machine hands it
 * out, and a device fetches it and lays it. check() returns as soon as the updater reports an
 * outcome and leaves the game running. update() goes on from there: it drops the game, reloads the
 * device if something was laid and notes that the start has worked. Tests that need a start which
 * comes to nothing therefore call start() without update() after it. A second group spoils
 * published files between release and update, and the last one calls the readers and writers of
 * lists and versions directly.
 */
#include "archive.h"
#include "update_fixture.h"

#include "core/digest.h"

#include <zlib.h>

namespace vq
{
namespace
{

using testing::HasSubstr;

TEST_F(UpdateTest, whatHasChangedTakesItsPlaceAsAWhole)
{
    EXPECT_EQ(update(), "ready") << "what shipped is right";
    renew();
    // check() only lays the release and leaves the device as it is, so the packs that are open
    // still read the old files. The switch comes with reload(), and the game that was built on
    // this device has to go before it.
    EXPECT_EQ(check(), "laid");
    EXPECT_EQ(seen(), allOld) << "this game goes on as it began";
    game.reset();
    device->reload();
    EXPECT_EQ(seen(), allNew);
    EXPECT_EQ(check(), "ready");
    EXPECT_EQ(device->config.VERSION.updVersion, "two");
    device = start();
    EXPECT_EQ(seen(), allNew) << "the next run too";
}

TEST_F(UpdateTest, aPackageLiesOverAllElseAsLongAsTheServerNamesIt)
{
    // Only the table is in the package, so just the first of the four words from seen() changes:
    // "feast" is cut to "fea", while the greeting of texts/en/ stays "old".
    writeArchive(work / "feast.zip", {{"tables/greeting.json", "feast"}});
    packages = {work / "feast.zip"};
    release("one");
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(seen(), "fea old old old");
    device = start();
    EXPECT_EQ(update(), "ready");
    // The label and the package's name stay the same and only the content differs, so names alone
    // can't tell the device that there is something to fetch.
    writeArchive(work / "feast.zip", {{"tables/greeting.json", "more feast"}});
    release("one");
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(seen(), "mor old old old");
    device = start();
    // Once no package is named, the pack's own table must show again. A "mor" here would mean that
    // the package still lies on top.
    packages.clear();
    renew();
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(seen(), allNew);
}

TEST_F(UpdateTest, testersHaveAResourceServerOfTheirOwn)
{
    // The manifest and the stored switch have to be there before start(), because the config is
    // settled when a device is made.
    work.write("small/version_fortest.manifest", R"({"ResUrl": "http://127.0.0.1:1/"})");
    device->local.writeData("debug_res_url", "yes");
    device = start();
    EXPECT_EQ(device->config.UPDATE_FILE, "version_fortest");
}

TEST_F(UpdateTest, aFileThatIsGoneSpeaksNoMore)
{
    edit("tables/feast/old.json", R"({"row": 1})");
    // Label "one" is the only one for which the fixture also writes the small folder, so this is
    // how a file gets into what a device ships with.
    release("one");
    device = start();
    std::filesystem::remove(work / "pack/tables/feast/old.json");
    release("two");
    // The device never meets "two", the release in which the file went missing. "three" must still
    // tell it so, and the name then reads as an empty object and not as the row from before.
    release("three");
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(device->packs.read("tables/feast/old.json"), "{}");
}

TEST_F(UpdateTest, aLineThatIsCutAnywhereLeavesTheOldGameAndTheRestForNextTime)
{
    renew();
    // renew() changes one table, one text and eight layouts, which makes the ten.
    constexpr int downloads = 12; // the version file, a list and ten files
    for (int whole = 0; whole < downloads; ++whole) {
        // Without its folder the device begins again with what shipped, so no pass profits from
        // files that an earlier one has fetched.
        std::filesystem::remove_all(work / "device");
        line.good = whole;
        device = start();
        EXPECT_THAT(update(), HasSubstr("fault")) << whole;
        EXPECT_EQ(seen(), allOld) << whole;
        // The line allows exactly what is still missing, and one download more would end in a
        // fault. The version file is asked for at each check, but a list and files that came whole
        // are kept. After 5 good downloads (version, list, three files) that leaves 12 - 4 = 8:
        // the version and seven files. After 0 or 1 nothing but the version can have come, so it
        // is 12 again.
        line.good = downloads - std::max(0, whole - 1);
        device = start();
        EXPECT_EQ(update(), "laid") << "only what was missing is asked for, after " << whole;
        EXPECT_EQ(seen(), allNew) << whole;
    }
}

TEST_F(UpdateTest, anUpdateThatDoesntStartGivesWayAndIsLeftAlone)
{
    renew();
    EXPECT_EQ(check(), "laid");
    // Neither pass calls installed.started(), so both count as starts that failed. Two are put up
    // with, and the third start falls back to the old files.
    for (int crash = 0; crash < 2; ++crash) {
        device = start();
        EXPECT_EQ(seen(), allNew) << crash;
    }
    device = start();
    EXPECT_EQ(seen(), allOld);
    EXPECT_EQ(update(), "ready") << "not this one again";
    EXPECT_EQ(seen(), allOld);
    // What is left alone is that one release and not updates as such: other content under a new
    // label is laid again. seen() cuts "new and better" to "new", hence allNew.
    edit("tables/greeting.json", "new and better");
    release("three");
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(seen(), allNew);
}

TEST_F(UpdateTest, aReleaseThatHasWorkedIsOnlyMendedWhenItDoesntStart)
{
    renew();
    EXPECT_EQ(update(), "laid");
    // Here update() has already noted a good start, unlike in the test before. Two closed starts
    // still lead back to the old files, but the release may be laid again.
    for (int closed = 0; closed < 2; ++closed)
        device = start();
    EXPECT_EQ(seen(), allNew);
    for (const bool isDamaged : {true, false}) {
        // This has to happen before the third start, while inForce() still names the new release.
        if (isDamaged)
            replaceFile(device->installed.placeOf(device->installed.inForce(), "") / "layouts/0.json", "damaged");
        device = start();
        EXPECT_EQ(seen(), allOld);
        line.whole.clear();
        EXPECT_EQ(update(), "laid");
        EXPECT_EQ(seen(), allNew);
        // What was laid before is checked and used again, so the list and the sound files aren't
        // fetched. With one damaged layout two downloads come whole, and with none just the
        // version file.
        EXPECT_EQ(line.whole.size(), isDamaged ? 2u : 1u) << "the version file, and what is damaged";
        // Two more starts without started() bring the next pass to the same edge. After the last
        // pass they change nothing that is looked at.
        for (int closed = 0; closed < 2; ++closed)
            device = start();
    }
}

TEST_F(UpdateTest, programsAreComparedAsNumbers)
{
    // The device's own version lies between 1.07 and 1.1. The higher number asks for a new
    // program, while the lower one sends the device to HighVersion/ for its files.
    release("two", {{"PKG_VERSION", 1.1}}); // 1.10
    EXPECT_EQ(check(), "program 1.1");
    release("two", {{"PKG_VERSION", 1.07}});
    EXPECT_EQ(check(), fmt::format("fault {}", int(UpdateFault::noVersion))) << "nothing lies in HighVersion/";
    std::filesystem::create_directories(work / "out/HighVersion");
    renew();
    // The plain release is copied whole into HighVersion/, and that folder itself is left out so
    // that it isn't copied into itself. Only then is 1.07 published again at the top.
    for (const auto& entry : std::filesystem::directory_iterator(work / "out"))
        if (entry.path().filename() != "HighVersion")
            std::filesystem::copy(entry, work / "out/HighVersion" / entry.path().filename(),
                                  std::filesystem::copy_options::recursive);
    release("two", {{"PKG_VERSION", 1.07}});
    device = start();
    EXPECT_EQ(update(), "laid");
    EXPECT_EQ(seen(), allNew);
}

TEST_F(UpdateTest, muchOverAMobileNetworkWaitsForAnAnswer)
{
    edit("layouts/0.json", std::string(5000, 'b'));
    release("two", Value::object(), {{"noWifiMaxSize", 4}});
    static_cast<DesktopPlatform&>(*device->platform).network = "3g";
    // The amount is the plain size of the one changed file, 5000 bytes, and not what its packed
    // stream would take.
    EXPECT_EQ(check(), "costly 5000");
    Owner watching;
    bool laid = false;
    // The bindings made in check() ended with its local owner, so the answer needs one of its own.
    // The game is still alive, because check() doesn't drop it as update() would.
    game->get<Updater>().laid.bind(watching, [&] { laid = true; });
    game->get<Updater>().fetchAnyway();
    EXPECT_TRUE(waitFor([&] { return laid; }));
}

// ---- A server that means no good

class HostileServerTest : public UpdateTest
{
protected:
    std::filesystem::path published(const std::string& name) const { return work / "out" / name; }
    // A refusal has two halves: the right fault, and a device that still shows the old game after
    // it.
    void expectNothingBut(const std::string& fault)
    {
        EXPECT_EQ(update(), fault);
        EXPECT_EQ(seen(), allOld);
    }
    static std::string fault(UpdateFault fault) { return fmt::format("fault {}", int(fault)); }
    // Gives a valid zlib stream of nothing but zeros, which shrink about a thousand to one: 40 <<
    // 20 of them travel as some 40 KB. compress2 sets packed to the true length, and the rest of
    // the buffer is cut off.
    static std::string zeros(std::size_t size)
    {
        const std::string content(size, '\0');
        uLongf packed = compressBound(size);
        std::string bytes(packed, '\0');
        compress2(reinterpret_cast<Bytef*>(bytes.data()), &packed, reinterpret_cast<const Bytef*>(content.data()), size,
                  9);
        bytes.resize(packed);
        return bytes;
    }
};

TEST_F(HostileServerTest, aVersionFileOfSomebodyElseIsRefused)
{
    renew();
    const std::string version = readFile(published("version.dat"));
    VersionFile other = readVersionFile(version, keys.open);
    // The content is unchanged and only the key is another, so nothing but the signature can give
    // it away.
    replaceFile(published("version.dat"), writeVersionFile(other, newSigningKeys().secret));
    expectNothingBut(fault(UpdateFault::badVersion));
    replaceFile(published("version.dat"), "return {}");
    expectNothingBut(fault(UpdateFault::badVersion));
    // Two MiB of blanks count as no version at all, the same fault as for a file that isn't there,
    // and not as a bad one.
    replaceFile(published("version.dat"), std::string(2 << 20, ' '));
    expectNothingBut(fault(UpdateFault::noVersion));
}

TEST_F(HostileServerTest, aListThatIsEndlessOrAnothersIsRefused)
{
    renew();
    const VersionFile version = readVersionFile(readFile(published("version.dat")), keys.open);
    const auto list = published(version.hashString + ".dat");
    replaceFile(list, zeros(40 << 20));
    expectNothingBut(fault(UpdateFault::wrong));
    // This is a real list of the same release, only in the wrong place. A list is signed together
    // with its name, so it doesn't pass for another.
    std::filesystem::copy_file(published(version.BigPackHash + ".dat"), list,
                               std::filesystem::copy_options::overwrite_existing);
    expectNothingBut(fault(UpdateFault::garbled));
}

TEST_F(HostileServerTest, aFileThatIsntWhatTheListSaysIsRefused)
{
    renew();
    const auto layout = published("res/layouts/3.json");
    const std::string right = readFile(layout);
    // The list gives this layout 906 bytes ("new 3 " and 900 letters), but the stream unpacks to
    // 60 MiB.
    replaceFile(layout, zeros(60 << 20));
    expectNothingBut(fault(UpdateFault::wrong));
    replaceFile(layout, "no stream at all");
    expectNothingBut(fault(UpdateFault::garbled));
    // The refused tries must leave nothing behind that stops a later good one.
    replaceFile(layout, right);
    EXPECT_EQ(update(), "laid");
}

TEST(ReleaseTest, noFileLandsOutsideItsPack)
{
    const SigningKeys keys = newSigningKeys();
    const std::string digest(32, 'a');
    // Writes a list of one file and reads it back with matching keys, so a refusal comes from the
    // entry itself and not from the signature.
    const auto reads = [&](const ListedFile& file) {
        try {
            return readFileList(writeFileList({file}, "x", keys.secret), "x", keys.open).size() == 1;
        } catch (const DataError&) {
            return false;
        }
    };
    EXPECT_TRUE(reads({.origin = "res/BigPackage/camelot/a.png", .md5 = digest, .size = 1}));
    for (const char* origin :
         {"../a", "res/../../a", "/etc/a", "res//a", "res/./a", "res\\a", "C:a", "res/a/", "", "res/a\nb"})
        EXPECT_FALSE(reads({.origin = origin, .md5 = digest, .size = 1})) << origin;
    EXPECT_FALSE(reads({.origin = "res/a", .md5 = digest, .size = std::uint64_t(1) << 40}));
    EXPECT_FALSE(reads({.origin = "res/a", .md5 = "../a", .size = 1}));

    const ListedFile part{.origin = "res/BigPackage/camelot/a.png"};
    EXPECT_EQ(part.nameIn("camelot"), "a.png");
    // nameIn() gives the name inside the part that is asked for, and an empty one if the file
    // belongs elsewhere. The main pack, "", doesn't take a part's file either.
    EXPECT_EQ(part.nameIn("big"), "") << "a part can't write into another";
    EXPECT_EQ(part.nameIn(""), "");
}

TEST(ReleaseTest, aFileThatTheDiskDoesntKeepIsFetchedAnew)
{
    const TempFolder folder;
    folder.write("right", "a");
    std::filesystem::create_symlink("/dev/null", folder / "lost"); // whose bytes can't be forced to a disk
    // The file that can't be forced to disk is removed as well as reported, which is why the
    // second call goes through. is_symlink looks at the link itself and not at its target.
    EXPECT_ANY_THROW(settle(folder.path()));
    EXPECT_FALSE(std::filesystem::is_symlink(folder / "lost"));
    EXPECT_NO_THROW(settle(folder.path()));
}

TEST(ReleaseTest, aDeviceTakesThePackagesThatAreMeantForIt)
{
    // Joins the names of the chosen packages in the order in which they would be taken, each
    // without its last four characters, ".zip".
    const auto taken = [](std::vector<Package> offered, bool isWifi, const std::vector<Package>& here = {}) {
        VersionFile version;
        version.filelist = std::move(offered);
        std::string names;
        for (const Package& package : version.packages(1.1, isWifi, here))
            names += package.name.substr(0, package.name.size() - 4) + " ";
        return names;
    };
    // A lower priority goes first, and equal ones keep the order of the list.
    EXPECT_EQ(taken({{.name = "a.zip"}, {.name = "b.zip"}, {.name = "c.zip", .priority = 0}}, true), "c a b ");
    EXPECT_EQ(taken({{.name = "a.zip", .network = "wifi"}, {.name = "b.zip", .network = "wwan"}}, false), "b ");
    EXPECT_EQ(taken({{.name = "a.zip", .network = "wifi"}}, false, {{.name = "a.zip"}}), "a ") << "it is there already";
    // The number in the name is compared with the program's 1.1 as a number, so 1.10 fits and 1.09
    // doesn't.
    EXPECT_EQ(taken({{.name = "preload_package1.10.zip"}, {.name = "preload_package1.09.zip"}}, true),
              "preload_package1.10 ");
    EXPECT_EQ(taken({{.name = "a.zip", .type = "cmd"},
                     {.name = "b.rar"},
                     {.name = "c.zip", .act = "remove"},
                     {.name = "d.zip", .skip = true}},
                    true),
              "");
}

TEST(ReleaseTest, theFormIsReadAsOthersWriteIt)
{
    const SigningKeys keys = newSigningKeys();
    const std::string text =
        "return {engineVersion=\"1.10\", hashString = \"a\",\n\t[\"resVersion\"] = \"7\", preDownload = "
        "{{name=\"camelot\",hash=\"b\",size=5,needWifi=true,},}, BigPackHash=\"c\", BigPackSize=0}";
    // The signature covers the word "version", a line break and the text, but not the closing line
    // that carries it.
    const std::string sealed = fmt::format("{}\n-- signed {}\n", text, signatureOf("version\n" + text, keys.secret));
    const VersionFile version = readVersionFile(sealed, keys.open);
    EXPECT_EQ(version.engineVersion, 1.1);
    EXPECT_EQ(version.resVersion, "7");
    ASSERT_EQ(version.preDownload.size(), 1u);
    EXPECT_TRUE(version.preDownload[0].needWifi);
    const std::string list =
        fmt::format("local md5 = {{\n\t[1] = {{\n\t\t[\"file\"] = \"a.png\",\n\t\t[\"splitPath\"] = "
                    "\"camelot/a.png\",\n\t\t[\"size\"] = 3,\n\t\t[\"md5\"] = \"{}\",\n\t}},\n}}\n\nreturn md5",
                    std::string(32, 'a'));
    const FileList files = readFileList(
        fmt::format("{}\n-- signed {}\n", list, signatureOf("md5\n" + list, keys.secret)), "md5", keys.open);
    ASSERT_EQ(files.size(), 1u);
    EXPECT_EQ(files[0].nameIn("camelot"), "a.png");

    std::string changed = sealed;
    // "1.10" becomes "2.10", which is still well formed, so only the signature can refuse it.
    changed[changed.find("1.10")] = '2';
    EXPECT_THROW(readVersionFile(changed, keys.open), DataError);
}

}
}
