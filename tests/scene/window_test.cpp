/*
 * Puts SDL events into the queue, lets a hidden window hand them to a stage, and checks that the
 * touches arrive in the stage's own coordinates. The root's handler keeps a copy of each touch, so
 * their order and places can be looked at afterwards.
 */
#include "scene/gpu/window.h"

#include "core/log.h"

#include <SDL.h>
#include <gtest/gtest.h>

namespace vq
{

TEST(WindowTest, bringsMouseWheelAndFingersToTheirPlace)
{
    Log log({.quiet = true});
    std::vector<Touch> touches;
    Window window({.width = 1920, .height = 1280, .hidden = true}); // more pixels than units
    Stage stage(window.size());
    stage.root().onTouch([&](Touch& touch) { return touches.push_back(touch), true; });

    SDL_Event wheel{.wheel = {.type = SDL_MOUSEWHEEL, .preciseY = 1, .mouseX = 960, .mouseY = 320}};
    SDL_Event click{.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_LEFT, .x = 960, .y = 320}};
    SDL_PushEvent(&wheel);
    SDL_PushEvent(&click);
    // The two ids are wider than 32 bits and end in the same three digits, yet must count as two
    // fingers.
    for (const SDL_FingerID id : {0x7f0000001200, 0x7f0000002200}) {
        SDL_Event finger{.tfinger = {.type = SDL_FINGERDOWN, .fingerId = id, .x = 0.5f, .y = 0.25f}};
        SDL_PushEvent(&finger);
    }
    EXPECT_TRUE(window.handleInput(stage));
    ASSERT_EQ(touches.size(), 11u) << "for the wheel a pointer and two fingers that pinch, then three that begin";
    // SDL counts y from the top, the stage from the bottom: 320 of 1280 is a quarter down, so
    // three quarters up.
    const Vec2 there = stage.size().vec() * Vec2{0.5f, 0.75f};
    for (const Vec2 at :
         {touches[0].at(), (touches[2].at() + touches[3].at()) * 0.5f, touches[8].at(), touches[9].at()})
        EXPECT_LT(distance(at, there), 0.01f) << at.x << ' ' << at.y;
    // The mouse button and both fingers are down together by then.
    EXPECT_EQ(touches[10].fingers.size(), 3u);
}

}
