/*
 * Plays through the prologue's scenes as a guest would and takes pictures at chosen moments. A
 * step mostly waits until something is on the stage, lets some seconds pass and then takes its
 * picture, so the steps have to keep the order of the story. The siege is driven through
 * LoginStoryMgr directly, in place of the guide.
 */
#include "prologue/model/story_mgr.h"
#include "prologue/view/lord_choice.h"
#include "task/model/task_mgr.h"
#include "tour/hub_steps.h"
#include "tour/opening_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// The opening, as players of the group see it who skip the siege.
void opening(Visit& visit)
{
    // The flag is set before the guest starts to play, so that it already holds when the story
    // begins.
    visit.game().user.debugFlags = {"a3"};
    playAsGuest(visit);
    visit.wait(4.6);
    visit.picture("foreword");
    const struct {
        const char *painting, *name;
        double after;
    } stops[] = {{"sc1", "bell", 5},   {"sc2", "stone", 9},      {"sc4", "descent", 2.5},
                 {"sc3", "blow", 2},   {"sc5", "captains", 2.5}, {"sc6", "yawns", 2},
                 {"sc7", "army", 2.5}, {"sc8", "wall", 3},       {"sc9", "sword", 7.5}};
    // The stops follow the order of the film, in which sc4 comes before sc3. Each count of seconds
    // starts anew when its painting is found, so a delay in one scene doesn't shift the pictures
    // of the next.
    for (const auto& [painting, name, after] : stops) {
        visit.waitFor(painting, [&] { return visit.find(painting) != nullptr; });
        visit.wait(after);
        visit.picture(name);
    }
    visit.waitFor("the choice", [&] { return visit.find("choose") != nullptr; });
    visit.wait(2);
    visit.picture("choice");
    // The middle lord, 1001, is picked beforehand, so this tap also shows the choice moving to the
    // left.
    visit.tap("lord_2001");
    visit.tap("choose", 2.2);
    visit.picture("chosen");
}

// The last talk of the story, what it tells then, and the reward.
void ending(Visit& visit)
{
    constexpr int king = 10001;
    runAndTalkWithNPCByIdInOtherScene(visit.game(), king);
    awaitNpcDialog(visit);
    turnToLastPage(visit);
    visit.tap("btn_task_1", 0);
    visit.waitFor("the ending", [&] { return visit.views().get(TaskMgr::endingView) != nullptr; });
    visit.wait(4);
    visit.picture("foreword");
    for (const auto& [painting, name, after] :
         {std::tuple{"sc1", "bell", 5.0}, {"end_town", "town", 4.0}, {"end_stone", "stone", 8.0}}) {
        visit.waitFor(painting, [&] { return visit.find(painting) != nullptr; });
        visit.wait(after);
        visit.picture(name);
    }
    // The view goes away at the film's end, and the reward is looked for only after that.
    visit.waitFor("the end", [&] { return !visit.views().get(TaskMgr::endingView); });
    visit.wait(1.5);
    visit.picture("reward");
}

// The scenes by themselves; the guide's own walk shows them with its talk.
void siege(Visit& visit)
{
    playAsGuest(visit);
    visit.game().user.enterPreGuideScene(2);
    visit.waitFor("the talk", [&] { return visit.find("guide_dialog") != nullptr; });
    visit.wait();
    visit.picture("parley");
    visit.game().user.enterPreGuideScene();
    visit.wait(4);
    visit.picture("army");
    LoginStoryMgr& story = visit.get<LoginStoryMgr>();
    story.startBoomAtkAndMoveMap();
    // Here the waits add up, for nothing is awaited between them: the pictures come about 1.9,
    // 4.1, 7.5 and 11.2 seconds after the assault begins.
    for (const auto& [name, after] : {std::pair{"assault", 1.9}, {"catapults", 2.2}, {"stone", 3.4}, {"impact", 3.7}}) {
        visit.wait(after);
        visit.picture(name);
    }
    visit.wait(2);
    story.startAttackMonster({});
    visit.wait(5);
    visit.picture("march");
    visit.wait(16);
    visit.picture("battle");
    // The battle has a scene of its own, so it is over once the current scene is the story's
    // again.
    visit.waitFor(
        "the end of the battle", [&] { return visit.game().scenes.getScene()->getSceneId() == User::storyScene; }, 180);
    visit.wait(2);
    visit.picture("burning");
    story.selectHero();
    visit.wait(2);
    visit.picture("choice");
    chooseLord(visit, 3001);
    visit.wait();
    visit.picture("city");
}

void carousel(Visit& visit)
{
    playAsGuest(visit);
    // The usual choice is closed first, so that the carousel doesn't open together with it.
    visit.game().scenes.getScene()->views.close(User::lordChoice);
    visit.open(heroSelectView);
    // A drag of 200 to the right ends in a turn that brings the left lord to the front. The wait
    // leaves time for that turn.
    visit.drag({400, 400}, {600, 400});
    visit.wait(1.5);
    visit.picture("");
}

const Walk walks[] = {
    {"opening", Walk::firstHour, opening},
    {"siege", Walk::atSignIn, siege},
    {"sign-in-carousel", Walk::atSignIn, carousel},
    {"ending", "story_end", ending},
};

}

}
