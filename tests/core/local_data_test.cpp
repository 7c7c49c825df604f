/*
 * Puts the store through reopening, sudden ends, broken files, full disks and a second process,
 * and checks which values come back. The fixture opens local.db in a temporary folder; a test
 * writes, then closes the store or damages the files, and opens it anew. Where survival matters,
 * the values are read through a fresh LocalData, since the one that wrote could answer from
 * memory. A killed program is imitated by copying the database and its -wal journal while the
 * store is still open.
 */
#include "core/local_data.h"
#include "core/log.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

#include <csignal>
#include <optional>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace vq
{

// While it lives, no file takes anything more.
class FullDisk
{
public:
    // A write past RLIMIT_FSIZE raises SIGXFSZ, which by default ends the process; when it is
    // ignored, the write fails with an error instead.
    FullDisk() : before_(std::signal(SIGXFSZ, SIG_IGN))
    {
        getrlimit(RLIMIT_FSIZE, &room_);
        // Just the soft limit drops to 0. A process without privileges couldn't raise the hard one
        // again afterwards.
        const rlimit none{0, room_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &none);
    }
    FullDisk(const FullDisk&) = delete;
    ~FullDisk()
    {
        // Room comes back before the signal's old handling, so that no write meets the limit while
        // the signal could end the process.
        setrlimit(RLIMIT_FSIZE, &room_);
        std::signal(SIGXFSZ, before_);
    }

private:
    void (*before_)(int);
    rlimit room_{};
};

// The order of the members matters: the path needs the folder and the store needs the path. They
// go in reverse, so the store closes while its folder and the log still exist.
class LocalDataTest : public testing::Test
{
protected:
    Log log{{.quiet = true}};
    TempFolder folder;
    std::filesystem::path file = folder / "local.db";
    std::optional<LocalData> local{file};

    void reopen()
    {
        local.reset();
        local.emplace(file);
    }
    // A copy of what would be left if the program were killed now.
    std::filesystem::path leftBy(const std::filesystem::path& store)
    {
        // copy_file refuses a target that exists, so a test can take this copy only once.
        const std::filesystem::path left = folder / "left.db";
        for (const std::string ending : {"", "-wal"})
            if (std::filesystem::exists(store.string() + ending))
                std::filesystem::copy_file(store.string() + ending, left.string() + ending);
        return left;
    }
};

TEST_F(LocalDataTest, remembersValuesAndIntegers)
{
    EXPECT_EQ(local->getData("abTestInfo"), Value::object());
    EXPECT_EQ(local->getDataByInt("LOGIN_WORLD", -1), -1);
    const Value formation = {{"hero", {1, 2.5, "H1", nullptr}}, {"open", false}};
    local->writeData("self_formation", formation);
    local->writeDataByInt("LOGIN_WORLD", 0);
    // The quote would end an SQL text if keys were pasted into statements, and \xff isn't valid
    // UTF-8. Neither may disturb the other values.
    local->writeData("self_formation'; DROP TABLE data; --", "a \xff text");
    for (int run = 0; run < 2; ++run, reopen()) {
        EXPECT_EQ(local->getData("self_formation"), formation);
        EXPECT_EQ(local->getDataByInt("LOGIN_WORLD", -1), 0);
        EXPECT_EQ(local->getDataByInt("self_formation", 7), 7);
    }
}

TEST_F(LocalDataTest, battleTuningHasOneTableOfKeysAndDefaults)
{
    using namespace battle_tuning;
    EXPECT_EQ(local->get(nearlyRule), 3);
    EXPECT_EQ(local->get(soldierScale, "hero"), 1);
    EXPECT_TRUE(local->get(shieldMusic).empty());
    // A scale keeps one decimal, so 1.25 comes back as 1.2. The last argument is joined to the
    // key, as in MUSIC_TIMESatk, and what is set for the hero leaves the footman at the default 1.
    local->set(soldierScale, 1.25, "hero");
    local->set(musicTimes, 5, "atk");
    local->set(shieldMusic, {"footman"});
    reopen();
    EXPECT_EQ(local->get(soldierScale, "hero"), 1.2);
    EXPECT_EQ(local->get(soldierScale, "footman"), 1);
    EXPECT_EQ(local->getDataByInt("MUSIC_TIMESatk"), 5);
    EXPECT_EQ(local->get(shieldMusic), std::vector<std::string>{"footman"});
    local->writeData("SHIELD_TYPE", {nullptr, "bowman"});
    EXPECT_EQ(local->get(shieldMusic), std::vector<std::string>{"bowman"});
}

// What the disk holds while the program runs is what a killed one leaves behind.
TEST_F(LocalDataTest, aKilledProgramLeavesItsLastWholeState)
{
    local->writeDataByInt("loginIndex", 1);
    local->writeDataByInt("loginIndex", 2);
    const std::string pages = readFile(file), journal = readFile(folder / "local.db-wal");
    // The cut below takes 100 bytes off; with a shorter journal the unsigned difference would
    // wrap.
    ASSERT_GT(journal.size(), 2000u);
    // With the whole journal the second write counts. Without the last 100 bytes its commit is
    // incomplete, and SQLite goes back to the one before, which set 1.
    for (const auto& [lost, loginIndex] : {std::pair(0, 2), std::pair(100, 1)}) {
        folder.write("killed.db", pages);
        folder.write("killed.db-wal", journal.substr(0, journal.size() - static_cast<std::size_t>(lost)));
        EXPECT_EQ(LocalData(folder / "killed.db").getDataByInt("loginIndex"), loginIndex);
    }
}

TEST_F(LocalDataTest, aBrokenFileGivesWayToItsCopy)
{
    const std::string text(1000, 'x');
    for (int i = 0; i < 30; ++i)
        local->writeData("key" + std::to_string(i), text);
    local.reset();
    const std::string whole = readFile(file);
    // To SQLite an empty file is a valid new database, so length 0 must be noticed as a loss by
    // the store itself. 1 and 50 end inside the 100-byte header, the others after it.
    for (const std::size_t length : {0u, 1u, 50u, 600u, 4096u, 5000u, 20000u}) {
        folder.write("local.db", whole.substr(0, length));
        local.emplace(file);
        EXPECT_EQ(local->getData("key29"), text) << length;
        local.reset();
    }
    std::filesystem::remove(file);
    local.emplace(file);
    EXPECT_EQ(local->getData("key29"), text) << "it ended between setting a broken file aside and taking the copy";
    local.reset();
    folder.write("local.db", std::string(10000, '?'));
    folder.write("local.db.copy", "broken as well");
    local.emplace(file);
    EXPECT_EQ(local->getData("key29"), Value::object());
    local->writeDataByInt("loginIndex", 1);
    reopen();
    EXPECT_EQ(local->getDataByInt("loginIndex"), 1);
    EXPECT_EQ(readFile(folder / "local.db.broken"), std::string(10000, '?'));
}

// As on a full disk.
TEST_F(LocalDataTest, withoutRoomForItsJournalItIsStillRead)
{
    local->writeDataByInt("loginIndex", 7);
    local.reset();
    // A directory in its place keeps the journal from being opened. The 7 is still read, while the
    // 8 lasts only until the store closes.
    std::filesystem::create_directory(folder / "local.db-wal");
    local.emplace(file);
    EXPECT_EQ(local->getDataByInt("loginIndex"), 7);
    local->writeDataByInt("loginIndex", 8);
    EXPECT_EQ(local->getDataByInt("loginIndex"), 8);
    local.reset();
    std::filesystem::remove(folder / "local.db-wal");
    local.emplace(file);
    EXPECT_EQ(local->getDataByInt("loginIndex"), 7);
}

// The system has ended the game, so all of its last run stands in the journal; then the disk was full.
TEST_F(LocalDataTest, onAFullDiskTheRunThatEndedSuddenlyIsStillKnown)
{
    local->writeDataByInt("loginIndex", 7);
    const std::filesystem::path later = leftBy(file);
    {
        const FullDisk disk;
        EXPECT_EQ(LocalData(later).getDataByInt("loginIndex"), 7);
    }
    // Opening without room mustn't use up the journal: a second opening still finds the 7.
    EXPECT_EQ(LocalData(later).getDataByInt("loginIndex"), 7);
}

TEST_F(LocalDataTest, whatAFullDiskDoesntTakeFollowsOnceThereIsRoom)
{
    const std::filesystem::path young = folder / "young.db";
    local->writeDataByInt("old", 1);
    local.reset();
    folder.write("local.db", "broken");
    // One store begins on the full disk, the other has a broken file and a copy to return to.
    for (const auto& store : {young, file}) {
        std::optional<LocalData> data;
        {
            const FullDisk disk;
            data.emplace(store);
            data->writeDataByInt("first", 1);
        }
        data->writeDataByInt("second", 2);
        LocalData next(store);
        EXPECT_EQ(next.getDataByInt("first"), 1) << store;
        EXPECT_EQ(next.getDataByInt("second"), 2) << store;
        // The comparison counts as 1 for the restored store and as 0, what an unknown key gives,
        // for the young one.
        EXPECT_EQ(next.getDataByInt("old"), store == file) << "the copy of a broken file isn't lost either";
    }
}

TEST_F(LocalDataTest, aSecondWindowOfTheGameLeavesTheFirstItsStore)
{
    // A file's locks are a process's own, so this takes another, which has begun before ours opens the file.
    const std::filesystem::path shared = folder / "shared.db";
    std::array<int, 2> line{};
    ASSERT_EQ(pipe(line.data()), 0);
    const pid_t second = fork();
    if (second == 0) {
        char word = 0;
        // The child waits here until the first store is open and has written.
        if (read(line[0], &word, 1) == 1)
            LocalData(shared).writeDataByInt("second", 2);
        // _exit skips the destructors and the test runner's ending, which would otherwise run on
        // the child's copy of the fixture.
        _exit(0);
    }
    LocalData first(shared);
    first.writeDataByInt("before", 1);
    EXPECT_EQ(write(line[1], "!", 1), 1);
    waitpid(second, nullptr, 0);
    for (const int end : line)
        close(end);
    first.writeDataByInt("after", 3);
    const LocalData killed(leftBy(shared));
    for (const auto& [key, value] : {std::pair("before", 1), std::pair("second", 2), std::pair("after", 3)})
        EXPECT_EQ(killed.getDataByInt(key), value) << key;
}

TEST_F(LocalDataTest, withoutADiskItLastsForTheRun)
{
    LocalData nowhere(folder / "no folder/local.db");
    nowhere.writeDataByInt("loginIndex", 1);
    EXPECT_EQ(nowhere.getDataByInt("loginIndex"), 1);
    std::filesystem::create_directory(folder / "no folder"); // there is room after all
    // The first write that finds the folder also saves what was held in memory, so loginIndex
    // reaches the disk with it.
    nowhere.writeDataByInt("more", 2);
    EXPECT_EQ(LocalData(folder / "no folder/local.db").getDataByInt("loginIndex"), 1);
}

}
