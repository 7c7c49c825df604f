/*
 * Puts the opening film between a new account's sign-in and the rest of the session. A listener
 * holds the session, plays the film to some test groups and releases the hold when the film is
 * over or was not shown.
 */
#include "prologue/view/prologue.h"

#include "game/game.h"
#include "game/plot_event.h"
#include "prologue/model/story_mgr.h"
#include "prologue/view/lord_choice.h"
#include "prologue/view/opening.h"
#include "prologue/view/story_scene.h"

namespace vq
{

namespace
{

// The server counts the foreword and the first painting as step 1.
void playOpening(BaseScene& scene, std::function<void()> finish)
{
    User& user = scene.game.user;
    user.taskLog("plot", 1);
    scene.game.device.music.playMusic("plot_bg");
    // Leaving shot 0 reports 1 and is logged as step 2; skipping at shot 0 is logged as 1.
    const OpeningArgs args{.began = [&user](int shot) { user.taskLog("plot", shot + 1); },
                           .passed = [&user](int shot) { user.taskLog("pass_plot", shot + 1); },
                           .over = finish};
    // If the view doesn't open, nobody else would call finish, and the session would stay held.
    if (!scene.views.open(openingView, args))
        finish();
}

}

void listenForOpening(BaseScene& scene)
{
    Game& game = scene.game;
    if (game.device.config.SKIP_GUIDE)
        return;
    game.events.addTaskListener(scene, PlotEvent::PrePlayStory, [&scene, &game](const TaskEvent& story) {
        // The listener serves one story and then goes.
        story.removeMe();
        const bool isNew = story.event.get<bool>("bNewUser");
        if (!isNew && !story.event.get<bool>("isDebug"))
            return;
        // The session goes on from here, so its hold must not wait for the view to be destroyed.
        const auto finish = [&game, isNew, waiting = std::make_shared<Hold>(story.wait())] {
            // A debug run sees the film without being given the task.
            if (isNew)
                game.get<LoginStoryMgr>().setTask("MQ_1");
            game.device.music.stopMusic();
            waiting->release();
        };
        const std::string& group = game.user.getABTest();
        group == "a0" || group == "a3" ? playOpening(scene, finish) : finish();
    });
}

void registerPrologue(Features& features)
{
    features.manager<LoginStoryMgr>();
    registerOpening(features);
    registerStoryScene(features);
    registerLordChoice(features);
}

}
