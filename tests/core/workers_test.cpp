/*
 * Runs jobs on worker threads and checks what comes back to the thread that began them. A job's
 * return value, or an empty optional if it threw, is handed to a callback on that thread, and
 * finish() sees to all that is still open. An Owner ties callbacks to something that can end
 * before its jobs do. Work can also be split by index with together(), from outside or from within
 * a job.
 */
#include "core/log.h"
#include "core/workers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <ctime>

namespace vq
{

TEST(Workers, everyJobHasOneOutcomeOnTheGameThread)
{
    Log log({.quiet = true});
    Workers workers(4);
    Owner scene, gone;
    const auto gameThread = std::this_thread::get_id();
    int sum = 0, failed = 0;
    // Atomic because the workers count in it, while sum and failed are touched only by callbacks
    // on the game thread.
    std::atomic<int> done = 0;
    for (int i = 1; i <= 100; ++i)
        workers.run(
            i % 10 == 0 ? gone : scene,
            [i, &done] {
                ++done;
                // Throws for 1, 26, 51 and 76. None of them is a multiple of ten, so all four
                // belong to scene and their failures are heard.
                require(i % 25 != 1, "a broken file");
                return i;
            },
            [&](std::optional<int> result) {
                EXPECT_EQ(std::this_thread::get_id(), gameThread);
                result ? sum += *result : ++failed;
            });
    // Ended before finish(), so the ten results of gone are dropped, though its jobs still run and
    // count in done.
    gone.end();
    workers.finish();
    EXPECT_EQ(done, 100);
    EXPECT_EQ(failed, 4);
    // 1 to 100 add up to 5050; the tens that went to gone take away 550 and the four failures 154,
    // which leaves 4346.
    EXPECT_EQ(sum, 5050 - 550 - (1 + 26 + 51 + 76));
    EXPECT_EQ(log.faults(), 4);
}

TEST(Workers, aScriptHearsOfResultsInTheOrderInWhichTheyWereBegun)
{
    Workers workers(2);
    Owner scene;
    std::atomic<bool> isSecondDone = false;
    std::string heard;
    const auto hear = [&](std::optional<char> who) { heard += who.value(); };
    // Blocks one worker until the second job is through, so the results are ready in the wrong
    // order. With a single worker this would wait forever.
    workers.run(
        scene, [&] { return isSecondDone.wait(false), '1'; }, hear);
    workers.run(
        scene,
        [&] {
            isSecondDone = true;
            isSecondDone.notify_all();
            return '2';
        },
        hear);
    workers.finish();
    EXPECT_EQ(heard, "12");
}

// Also when all are busy with work that they share themselves.
TEST(Workers, whatIsDoneTogetherIsDoneOnceAndToTheEnd)
{
    Workers workers(3);
    Owner scene;
    std::array<std::array<std::atomic<int>, 500>, 9> done{};
    const auto share = [&](std::size_t job) {
        // Called from inside a job, so a worker that waits for its share must not keep the others
        // from theirs.
        workers.together(500, [&, job](std::size_t i) { ++done[job][i]; });
        return std::ranges::count_if(done[job], [](const auto& times) { return times == 1; });
    };
    std::vector<std::ptrdiff_t> complete;
    for (std::size_t job = 1; job < done.size(); ++job)
        workers.run(
            scene, [&share, job] { return share(job); },
            [&](std::optional<std::ptrdiff_t> count) { complete.push_back(count.value_or(0)); });
    complete.push_back(share(0));
    workers.together(0, [](std::size_t) { FAIL(); });
    workers.finish();
    // Nine entries of 500: eight from the jobs and one from the game thread, each with all its
    // indices done exactly once.
    EXPECT_EQ(complete, std::vector<std::ptrdiff_t>(done.size(), 500));
}

TEST(Workers, whoHasHelpedGoesOnWithWhatWaits)
{
    constexpr int jobs = 1000;
    Workers workers(1);
    Owner scene;
    for (int job = 0; job < jobs; ++job)
        workers.run(
            scene, [&] { return workers.together(2, [](std::size_t) {}), true; }, [](std::optional<bool>) {});
    // Who looks out for more before he goes on spends a millisecond of work each time.
    const std::clock_t before = std::clock();
    workers.finish();
    // The limit is half a second for 1000 jobs. A millisecond spent on each would come to a whole
    // second.
    EXPECT_LT(std::clock() - before, jobs * CLOCKS_PER_SEC / 2000);
}

}
