/*
 * Takes a game and its device down while a worker is still busy with a job that uses the current
 * pictures, and expects the job to have ended by then.
 */
#include "game_fixture.h"

namespace vq
{

TEST_F(GameTest, thePicturesStayUntilNobodyUnpacksThemAnyMore)
{
    options.window = Window::Options{.hidden = true};
    start();
    Owner scene;
    std::atomic<bool> isUnderWay = false, hasEnded = false;
    const auto unpack = [&] {
        isUnderWay = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        Pictures::current();
        return hasEnded = true;
    };
    device->workers.run(scene, unpack, [](std::optional<bool>) {});
    // Nothing is torn down before the job has begun, so the teardown falls into its sleep.
    while (!isUnderWay)
        std::this_thread::yield();
    game.reset();
    device.reset();
    EXPECT_TRUE(hasEnded);
}

}
