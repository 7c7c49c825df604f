#pragma once

#include "task/model/task_mgr.h"

namespace vq
{

// Shows the player's tasks where he meets them, in the overlay's tracker and over the heads of the hub's people, and
// answers the taps there.
class TaskSigns final : public ModuleBase
{
public:
    static constexpr const char* key = "taskSigns";
    explicit TaskSigns(Game& its);

    // The two arrows beside the tracker: to the story's next step, and to a growth reward on the way to the castle.
    Observable<bool> storyArrow{false}, growthArrow{false};

    void onLogin(const LoginBlocks&, Hold) override { show(); }

private:
    // The arrow rests while the lord is on the way that it has shown him.
    struct QuickTaskGuide {
        std::string id;
        TaskStep state;
        std::optional<std::pair<int, int>> goal; // the cell that he was sent to
        bool followed = false;
    };

    void talkOn();
    void show();
    void showTracked();
    void showPeople();
    void showArrows();
    void tapped(const std::string& id);
    void walkBegan(std::pair<int, int> cell);

    TaskMgr& tasks_;
    std::optional<QuickTaskGuide> guide_;
};

}
