#include "core/log.h"
#include "core/workers.h"

#include <gtest/gtest.h>

#include <atomic>

namespace vq
{

TEST(Workers, everyJobHasOneOutcomeOnTheGameThread)
{
    Log log({.quiet = true});
    Workers workers(4);
    Owner scene, gone;
    const auto gameThread = std::this_thread::get_id();
    int sum = 0, failed = 0;
    std::atomic<int> done = 0;
    for (int i = 1; i <= 100; ++i)
        workers.run(
            i % 10 == 0 ? gone : scene,
            [i, &done] {
                ++done;
                require(i % 25 != 1, "a broken file");
                return i;
            },
            [&](std::optional<int> result) {
                EXPECT_EQ(std::this_thread::get_id(), gameThread);
                result ? sum += *result : ++failed;
            });
    gone.end();
    workers.finish();
    EXPECT_EQ(done, 100);
    EXPECT_EQ(failed, 4);
    EXPECT_EQ(sum, 5050 - 550 - (1 + 26 + 51 + 76));
    EXPECT_EQ(log.faults(), 4);
}

}
