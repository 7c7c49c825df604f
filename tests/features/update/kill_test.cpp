/*
 * Kills real processes in the middle of an update and checks that the next run shows a whole game.
 * The test program spawns itself with a filter for one disabled test, which plays the part of the
 * game. Folder and server address pass to it through the environment, and what the player would
 * see comes back in the file "seen". KillTest first times an undisturbed run, then kills others at
 * random moments within that time.
 */
#include "update_fixture.h"

#include "core/chance.h"

#include <csignal>
#include <fstream>
#include <spawn.h>
#include <sys/wait.h>

namespace vq
{
namespace
{

constexpr const char *folderName = "UPDATE_FOLDER", *serverName = "UPDATE_SERVER";

// One run of the program: it looks for what is new, starts anew with it, and writes down what the player sees.
TEST(KilledGame, DISABLED_runs)
{
    const std::filesystem::path folder = std::getenv(folderName);
    const Features features = updateFeatures();
    Device device(
        {.folder = folder / "device", .packs = {folder / "small"}, .server = std::getenv(serverName), .quiet = true},
        features);
    // isLaid starts true only to enter the loop, and exchange() clears it at once. If the update
    // is laid, the handler sets it again: this Game ends, the device reloads, and a second round
    // checks anew. Otherwise the loop ends after one round.
    for (bool isLaid = true; std::exchange(isLaid, false); isLaid ? device.reload() : void()) {
        Game game(device);
        bool over = false;
        Updater& updater = game.get<Updater>();
        updater.ready.bind(game, [&] { over = true; });
        updater.failed.bind(game, [&](UpdateFault) { over = true; });
        updater.laid.bind(game, [&] { over = isLaid = true; });
        updater.check();
        while (!over) {
            device.update(0.01);
            game.update(0.01);
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    }
    device.installed.started();
    std::ofstream(folder / "seen") << seenOn(device);
    // Leaves without destructors or a test report. The file is complete by then, since the
    // temporary stream closed at the end of its statement.
    std::_Exit(0);
}

class KillTest : public UpdateTest
{
protected:
    // Kills it after so many milliseconds; without any it may finish.
    void run(int life)
    {
        setenv(folderName, work.path().c_str(), true);
        setenv(serverName, fmt::format("http://127.0.0.1:{}/", server.port()).c_str(), true);
        // These are named variables because the argument list needs writable pointers that stay
        // valid during the spawn.
        std::string program = std::filesystem::read_symlink("/proc/self/exe"),
                    disabled = "--gtest_also_run_disabled_tests", filter = "--gtest_filter=KilledGame.DISABLED_runs",
                    quiet = "--gtest_brief=1";
        std::array<char*, 5> words{program.data(), disabled.data(), filter.data(), quiet.data(), nullptr};
        pid_t child = 0;
        ASSERT_EQ(posix_spawn(&child, program.c_str(), nullptr, nullptr, words.data(), environ), 0);
        if (life > 0) {
            std::this_thread::sleep_for(std::chrono::milliseconds(life));
            kill(child, SIGKILL);
        }
        // Also collects a killed child, so no process is left over when the next run begins on the
        // same folder.
        waitpid(child, nullptr, 0);
    }
};

TEST_F(KillTest, whoeverIsKilledDuringAnUpdatePlaysTheOldGameOrTheNewOne)
{
    const char* const wish = std::getenv("KILLS");
    const int kills = wish ? std::atoi(wish) : 10;
    using Clock = std::chrono::steady_clock;
    renew();
    const auto began = Clock::now();
    run(0);
    const auto whole = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - began);
    std::map<std::string, int> seen;
    for (int round = 0; round < kills; ++round) {
        write(round % 2 == 0 ? "old" : "new");
        release(fmt::format("release {}", round));
        run(anyFrom(1, static_cast<int>(whole.count())));
        // The run may have finished before the kill, and its file must not pass for that of the
        // next run.
        std::filesystem::remove(work / "seen");
        run(0);
        ++seen[readFile(work / "seen")];
    }
    for (const auto& [what, times] : seen)
        EXPECT_TRUE(what == allOld || what == allNew) << what << ", " << times << " times";
    // Even rounds release the old content and odd ones the new, so both must turn up. That takes
    // at least two rounds, whatever KILLS says.
    EXPECT_EQ(seen.size(), 2u) << "updates come through";
}

}
}
