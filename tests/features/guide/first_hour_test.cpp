/*
 * Sends a pupil, who taps what the guide points at, through the first hour of the game and checks
 * that he gets to its end. The tests vary the road: extra taps, restarts after or just before a
 * lesson is saved, a step done ahead of time, a server with other habits. Most skip the opening,
 * follow the guide until a condition holds, disturb the game and follow again. The last test plays
 * nothing and checks the guide's tables against the actions, checks, texts and views that exist.
 */
#include "formation/model/formation_mgr.h"
#include "guide/model/weak_help.h"
#include "guide/view/actions.h"
#include "guide/view/dialogs.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "server/engine/server.h"
#include "task/model/task_mgr.h"
#include "task/rules/actions.h"
#include "tour/city_visit.h"
#include "tour/guide_steps.h"
#include "tour/unsteady_line.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// What arriving means: the guide's tasks are over, nothing was logged as a fault, no text was
// missing, and no mask is left to catch his taps. The first missing text is looked up only when
// the check fails, so an empty set is never dereferenced.
void expectArrival(Visit& visit)
{
    EXPECT_TRUE(visit.get<TaskMgr>().isGuideTaskOver()) << "he is at " << visit.get<TaskMgr>().getNowMQTaskId();
    EXPECT_EQ(visit.device().log.faults(), 0);
    EXPECT_TRUE(visit.device().language.missing().empty()) << *visit.device().language.missing().begin();
    EXPECT_FALSE(visit.game().scenes.getScene()->hasGuideMask());
}

TEST(FirstHour, AStrangerWhoTapsWhatHeIsShownArrives)
{
    Visit visit({.firstHour = true});
    skipOpening(visit);
    Pupil pupil(visit);
    pupil.before = [&] {
        if (visit.find("btn_task_1"))
            EXPECT_EQ(visit.find("btn_npc_close"), nullptr) << "a tap on it would count as an answer";
    };
    // Minutes on the device's clock, which the visit drives, and not the time the test takes to
    // run.
    const double began = visit.device().clock.now(), mostMinutes = 10;
    // The condition says when to stop early. One that is always false lets him go on for as long
    // as the guide leads him.
    pupil.follow([] { return false; });
    expectArrival(visit);
    EXPECT_LT(pupil.longestWait, 20);
    EXPECT_LT((visit.device().clock.now() - began) / 60, mostMinutes);

    visit.tap("btn_bag");
    EXPECT_NE(visit.views().top(), nullptr) << "the game is his";
    visit.comeBack();
    EXPECT_FALSE(visit.get<GuideMgr>().leads());
}

TEST(FirstHour, SoDoesWhoTapsEverythingTwiceOrThreeTimes)
{
    Visit visit({.firstHour = true});
    skipOpening(visit);
    Pupil(visit, 1).follow([] { return false; });
    expectArrival(visit);
}

// One road, with a restart at the end of each lesson, whether or not a request has told the server of it.
TEST(FirstHour, HeArrivesAlsoWhenTheGameStartsAnewAfterEachSavedStep)
{
    Visit visit({.firstHour = true});
    skipOpening(visit);
    Pupil pupil(visit);
    // Lessons are broken off only once he is in the city; the road up to there is walked in one
    // go.
    pupil.follow([&] { return visit.game().scenes.getScene()->getSceneId() == User::cityScene; });
    std::set<std::string> lessons;
    while (visit.get<GuideMgr>().leads()) {
        // Made anew in each round together with the flag it writes to, so that a binding does not
        // reach into a round that is over.
        Owner listener;
        bool saved = false;
        visit.get<GuideMgr>().recorded.bind(listener, [&](const std::string& lesson) {
            saved = true;
            EXPECT_TRUE(lessons.insert(lesson).second) << lesson << " is given twice";
        });
        pupil.follow([&] { return saved; });
        // Without this a pupil who got stuck would be sent round again and again, as the guide
        // would still be leading.
        ASSERT_FALSE(HasFailure());
        visit.comeBack();
    }
    expectArrival(visit);
    // Guards against a run that passes because hardly any lesson was saved and so hardly any
    // restart took place.
    EXPECT_GT(lessons.size(), 20u);
}

// One restart in each lesson, when all of it but its last step is done.
TEST(FirstHour, HeArrivesAlsoWhenTheGameStartsAnewJustBeforeEachLessonIsSaved)
{
    Visit visit({.firstHour = true});
    skipOpening(visit);
    Pupil pupil(visit);
    pupil.follow([&] { return visit.game().scenes.getScene()->getSceneId() == User::cityScene; });
    std::map<std::string, std::string> lastButOne; // step, and its lesson
    // A row with isRecord 1 saves its lesson, so the step before it is the last moment at which
    // the lesson is still unsaved. The map leads from that step to the lesson: if row B saves
    // lesson L and follows row A, finishing A is the place to break off.
    for (const auto& [id, row] : visit.device().tables.get<GuideRow>())
        if (row.isRecord == 1)
            lastButOne[row.predecessor()] = row.recordId;
    std::set<std::string> broken;
    while (visit.get<GuideMgr>().leads()) {
        Owner listener;
        bool breaks = false;
        visit.game().events.addTaskListener(listener, PlotEvent::GuideStepComplete, [&](const TaskEvent& done) {
            const auto step = lastButOne.find(done.event.get<std::string>("stepId"));
            // insert tells whether the lesson is new, so it is broken only once. After the restart
            // he passes the same step again and must get beyond it, or the loop would not end. The
            // |= keeps a break that a later step of the same run would otherwise clear.
            breaks |= step != lastButOne.end() && broken.insert(step->second).second;
        });
        pupil.follow([&] { return breaks; });
        ASSERT_FALSE(HasFailure());
        // The guide may also come to its end without another break, and then there is nothing to
        // restart.
        if (breaks)
            visit.comeBack();
    }
    expectArrival(visit);
    EXPECT_GT(broken.size(), 20u);
}

// What he did in the lesson so far is saved already, and is neither turned round nor explained when he is led through
// it again.
TEST(FirstHour, ARestartInTheFirstBattleLeavesHisFormationAsItIs)
{
    Visit visit({.firstHour = true});
    skipOpening(visit);
    Pupil pupil(visit);
    // The scene alone is not enough: a battle before he has chosen a lord does not count.
    const auto fights = [&] {
        return visit.game().user.hasSelectLord() && visit.game().scenes.getScene()->getSceneId() == battleScene;
    };
    // Asks the server and not the game, since what is saved there is what a restart brings back.
    // Without an entry for type "1" the placement is simply empty.
    const auto formation = [&] {
        const Value all = visit.ask("AttackAction.viewFormation", {{"type", 0}})["info"]["formation"];
        return placementOf(readWire<FormationEntry>(all.value("1", Value::object())));
    };
    const Placement taught{{2, "H21"}, {5, "H1"}};
    int explained = 0;
    // Adds one at most for each call, however many of the two lines are showing.
    pupil.before = [&] { explained += visit.find("guide_line_fight_3") || visit.find("guide_line_fight_4"); };
    for (int start = 0; start < 2; ++start) {
        pupil.follow(fights);
        EXPECT_EQ(formation(), taught);
        // The count is not reset between the rounds: two explanations in the first, and still two
        // after the second, which therefore gave none.
        EXPECT_EQ(explained, 2) << start;
        visit.comeBack();
    }
}

TEST(FirstHour, WhoHasPromotedHisHeroBeforeHeIsShownHowGoesOn)
{
    Visit visit({.firstHour = true});
    skipOpening(visit);
    Pupil pupil(visit);
    // Stops where this lesson is saved and the promotion has not been shown yet. He then promotes
    // H1 on his own, filling all the places first, and the guide has to cope with a hero who is at
    // level 2 already.
    pupil.follow([&] { return visit.get<GuideMgr>().isSaved("recordId_16"); });
    HeroMgr& heroes = visit.get<HeroMgr>();
    heroes.militarySetAll({"H1"});
    visit.wait();
    heroes.militaryUpgrade({"H1"});
    visit.wait();
    ASSERT_EQ(heroes.heroes.had.get("H1").military_lv, 2);
    visit.comeBack();
    pupil.follow([] { return false; });
    expectArrival(visit);
}

// It leaves him waiting for his first harvest, and tells that a task is done only with its next answer.
TEST(FirstHour, HeArrivesAlsoOnAServerWithOtherHabits)
{
    Visit visit({.firstHour = true});
    visit.server().extend([](server::Actions& actions) {
        actions.on(action::acceptTask, [](server::Call& call, const OfTask& task) {
            // Has to come first, as the task is looked up and dereferenced in the next line.
            acceptTask(call, task.id);
            return TaskAnswer{*call.mine<Tasks>().find(task.id), task.id, int(task.type)};
        });
    });
    // Holds the task part of one answer until the next. The first answer goes out with an empty
    // part while its own, say A, is kept; the second carries A while B is kept. It lives out here
    // because the hook is called once per request.
    Value late = Value::object();
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest&) {
        return UnsteadyLine::Mishap{.retold = [&](const std::string& body) {
            // Parses without throwing. A body that is no JSON object goes on unchanged.
            Value answer = Value::parse(body, nullptr, false);
            if (answer.is_object() && answer.value("info", Value()).is_object())
                answer["info"]["task"] = std::exchange(late, answer["info"].value("task", Value::object()));
            return answer.is_object() ? answer.dump() : body;
        }};
    };
    skipOpening(visit);
    Pupil pupil(visit);
    pupil.follow([] { return false; });
    ASSERT_EQ(visit.get<TaskMgr>().getNowMQTaskId(), "MQ_72") << "there is nothing to harvest yet";
    // Time for the harvest to ripen. Gathering it by hand lets the guide take the lead again, and
    // only then can the pupil follow it to the end.
    visit.pass(300);
    tapBubble(visit, "B11", "harvest");
    visit.waitFor("the next lesson", [&] { return visit.get<GuideMgr>().leads(); });
    pupil.follow([] { return false; });
    EXPECT_TRUE(visit.get<TaskMgr>().isGuideTaskOver());
    EXPECT_LT(pupil.longestWait, 20);
}

// Not every row is met on the road: a battle may end before a skill is ready, and hints come weeks later.
TEST(GuideTables, NameOnlyWhatThereIs)
{
    Visit visit(Visit::Options{});
    Tables& tables = visit.device().tables;
    // An empty key is allowed and means that there is no text to show.
    const auto expectText = [&](const std::string& key) {
        EXPECT_TRUE(key.empty() || visit.device().language.hasKey(key)) << key;
    };
    const GuideActions actions = guideActions();
    const Table<GuideRow>& steps = tables.get<GuideRow>();
    for (const auto& [id, row] : steps) {
        SCOPED_TRACE(id);
        // Only G1 may begin without a predecessor. Any other row must name one that is in the
        // table, or the chain would break there.
        EXPECT_TRUE(row.predecessor().empty() ? id == "G1" : steps.find(row.predecessor()) != nullptr);
        EXPECT_TRUE(row.action.empty() || actions.contains(row.action));
        EXPECT_TRUE(row.checkMethod.empty() || GuideStep::knowsCheck(row.checkMethod));
        EXPECT_TRUE(std::ranges::all_of(row.triggerEvent, GuideStep::knowsTrigger));
        expectText(row.tip);
        // Only these actions have spoken lines among their parameters. The other parameters of
        // such a row are not objects and are skipped.
        if (row.action.ends_with("Dlg") || row.action.ends_with("ToPos"))
            for (const Value& said : row.actionParam)
                if (said.is_object()) {
                    const auto line = readRecord<GuideLine>(said);
                    expectText(line.content), expectText(nameKeyOf(line));
                }
    }
    const Table<WeakRow>& hints = tables.get<WeakRow>();
    for (const auto& [id, row] : hints) {
        SCOPED_TRACE(id);
        EXPECT_TRUE(row.checkMethod.empty() || GuideWeakHelp::knows(row.checkMethod));
        EXPECT_TRUE(row.depend_id.empty() || hints.find(row.depend_id));
        for (const GuideLine& line : row.text)
            expectText(line.content);
    }
    for (const auto& [id, view] : tables.get<GuideViewRow>())
        EXPECT_TRUE(visit.features.views.contains(view.path) || id == "view_battle_main" || id == "view_message") << id;
}

}

}
