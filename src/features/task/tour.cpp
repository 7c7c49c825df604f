#include "task/model/task_mgr.h"
#include "tour/city_visit.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

void expectState(Visit& visit, const std::string& id, TaskStep state)
{
    visit.waitFor("the state of " + id, [&] {
        const Task* task = visit.get<TaskMgr>().find(id);
        return task && task->state == state;
    });
}

// A new lord's first task from its offer to its reward, and the way to his second.
const Walk first{"tasks-first", Walk::guest, [](Visit& visit) {
                     visit.tap("btn_task");
                     visit.picture("offered");
                     visit.tap("tasks/MQ_10/go");
                     expectState(visit, "MQ_10", TaskStep::accepted);
                     visit.tap("tasks/MQ_10/go", 1.5);
                     visit.picture("way");
                     tapBuilding(visit, "73");
                     visit.tap("btn_build_ok");
                     visit.tap("btn_build_imed");
                     expectState(visit, "MQ_10", TaskStep::complete);
                     visit.wait();
                     visit.tap("btn_task");
                     visit.picture("complete");
                     visit.tap("tasks/MQ_10/claim", 0.7);
                     visit.picture("banner");
                     visit.wait(0.7);
                     visit.picture("reward");
                     visit.wait(3);
                     visit.tap("frame_close");
                     visit.tap("task_main_rend", 1.2);
                     visit.picture("tracked");
                     visit.tap("task_main_rend");
                     visit.part("gold_one");
                 }};

const Walk novice{"tasks-novice", "story_novice", [](Visit& visit) {
                      visit.tap("task_main_rend");
                      visit.waitFor("the gift", [&] { return visit.find("btn_task_1") != nullptr; });
                      visit.wait();
                      visit.picture("gift");
                      visit.tap("btn_task_1");
                      visit.picture("taken");
                  }};

const Walk busy{"tasks-busy", "story_busy", [](Visit& visit) {
                    visit.picture("tracker");
                    visit.tap("btn_task");
                    visit.picture("story");
                    visit.tapTab("word_growUp");
                    visit.picture("growth");
                    visit.tap("tasks/GD_70/claim", 4);
                    expectState(visit, "GD_100", TaskStep::accepted);
                    visit.picture("next");
                    visit.tap("tasks/GD_100/go", 1.5);
                    visit.picture("way");
                }};

const Walk over{"tasks-over", "lord60", [](Visit& visit) {
                    visit.tap("btn_task");
                    visit.picture("");
                }};

}

}
