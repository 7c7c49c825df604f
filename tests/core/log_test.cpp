/*
 * Checks what the log writes to its file, what it hands on through deliver, and how it bears
 * floods, old files and a full disk. Faults come in through guard and report, and wait until
 * deliver passes them to a callback with their level.
 */
#include "core/files.h"
#include "core/log.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

namespace vq
{

class LogTest : public testing::Test
{
protected:
    // Takes the first entry it meets, so the folder must hold the log's file and nothing else.
    std::filesystem::path file() const { return std::filesystem::directory_iterator(folder.path())->path(); }

    TempFolder folder;
};

TEST_F(LogTest, aFaultIsReportedOnceAndItsTraceWrittenOnce)
{
    Log log({folder.path(), true});
    std::string reported;
    // Three frames with two faults each count as 6, but each text is delivered and traced only in
    // the first frame.
    for (int frame = 0; frame < 3; ++frame) {
        guard("frame", [] { throw Error("no such hero"); });
        report("no such item", BugLevel::eHigh);
        log.deliver([&](const std::string& text, int level) {
            reported += fmt::format("{} {}; ", level, text.substr(0, text.find('\n')));
        });
    }
    EXPECT_EQ(reported, "3 no such hero (in a frame); 2 no such item; ");
    EXPECT_EQ(log.faults(), 6);
    const std::string text = readFile(file());
    const std::size_t first = text.find("TestBody()"), second = text.find("TestBody()", first + 1);
    EXPECT_NE(second, text.npos) << "each names the functions it came through: " << text;
    EXPECT_EQ(text.find("TestBody()", second + 1), text.npos);
}

TEST_F(LogTest, aFaultWhoseTextAlwaysDiffersFloodsNeitherDiskNorServer)
{
    Log log({folder.path(), true});
    int reported = 0;
    // This text alone has 1048576 bytes, more than the file may reach below, so a single text has
    // to be cut as well.
    report(std::string(1 << 20, 'x'));
    for (int frame = 0; frame < 5000; ++frame)
        report(fmt::format("lost at {}", frame));
    log.deliver([&](const std::string&, int) { ++reported; });
    EXPECT_LT(reported, 1000);
    EXPECT_LT(std::filesystem::file_size(file()), 1000000u);
}

TEST_F(LogTest, filesOfPastWeeksGo)
{
    for (const auto& [name, days] : {std::pair{"12_01_26.txt", 15}, {"12_10_26.txt", 3}}) {
        folder.write(name, "");
        std::filesystem::last_write_time(folder / name,
                                         std::filesystem::file_time_type::clock::now() - std::chrono::days(days));
    }
    const Log log({folder.path(), true});
    EXPECT_FALSE(std::filesystem::exists(folder / "12_01_26.txt"));
    EXPECT_TRUE(std::filesystem::exists(folder / "12_10_26.txt"));
}

TEST_F(LogTest, theConfigurationDecidesWhatIsWrittenWhere)
{
    Log log({folder.path(), true});
    printInfo("one");
    log.configure(1, true);
    // The expected text finds this line by __LINE__ - 3, so nothing may be put in or taken out
    // between here and the comparison.
    printError("two");
    log.configure(0, false);
    printInfo("three");
    EXPECT_EQ(readFile(file()), fmt::format("[INFO] one\n[log_test.cpp#Line:{}][ERR] two\n", __LINE__ - 3));
}

TEST_F(LogTest, aFullDiskStopsNobody)
{
    const std::filesystem::path today = (Log({folder.path(), true}), file());
    std::filesystem::remove(today);
    // Opening /dev/full succeeds, but writing to it fails as on a disk without room.
    std::filesystem::create_symlink("/dev/full", today);
    const Log log({folder.path(), true});
    for (int i = 0; i < 3; ++i)
        EXPECT_NO_THROW(printInfo("{}", std::string(100000, 'x')));
}

}
