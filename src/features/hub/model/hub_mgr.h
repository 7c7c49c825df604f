#pragma once

#include "core/observable.h"
#include "game/module_base.h"
#include "session/rules/ledger.h"

namespace vq
{

// A task as one of the town's people knows it.
struct NpcTask {
    enum class State { complete, accepted, offered }; // in the order in which he speaks of them

    std::string id;
    bool main = true;
    State state = State::offered;
    std::string title; // a finished text
    Items reward;      // with experience as "EXPL"
    int opensAt = 0;   // the lord's level, while he is below it
    // Where the lord is taken after the talk: to a stage of the campaign, to the arena, or nowhere.
    std::string stage;
    bool arena = false;
    // The beginning of its lines' keys: "_1" and on, and from "_11" on when it is handed in. "task_dialog_ID" if empty.
    std::string lines;

    // The picture that stands for its state.
    const char* mark() const;
};

struct NpcPage;

// What the hub's people have to say, and how the tasks hear of it.
class HubMgr final : public MgrBase
{
public:
    static constexpr const char* key = "hubMgr";
    explicit HubMgr(Game& its);

    // The tasks write this, by the id of the one who offers a task or takes it in: main tasks first, and no others that
    // the lord is too low for. Marks and dialogs follow.
    Observable<std::map<int, std::vector<NpcTask>>> tasks;
    // The player has answered a talk's last page; the tasks ask the server.
    Signal<const std::string&> taskAccepted, taskHandedIn;

    // The lord sets out for a cell, and has arrived where he was being led.
    Signal<int, int> walkBegan;
    Signal<> ledThere;

    // The three that his dialog lists.
    std::vector<NpcTask> tasksOf(int npc) const;
    // The picture above his head; empty for none.
    std::string markOf(int npc) const;
    // The lord comes for a task: his next talk begins with it. Somebody who hasn't greeted him since the start does
    // that first, unless the lord comes straight from another talk (`midTalk`).
    void comeFor(std::string task, bool midTalk = false) { errand_ = {std::move(task), midTalk}; }
    // Opens his dialog. `onTask` hears of a task that the lord is to set out for.
    void talk(int npc, std::function<void(const NpcTask&)> onTask);

    // The cell where the lord stood when he last left the hub.
    std::optional<std::array<int, 2>> lastCell;

private:
    std::string greet(int npc);
    NpcPage pageOf(int npc, const NpcTask& task, int line, const std::function<void(const NpcTask&)>& onTask);
    void showPage(int npc, const NpcTask& task, int line, const std::function<void(const NpcTask&)>& onTask);

    struct Errand {
        std::string task;
        bool midTalk = false;
    };
    Errand errand_;
    std::map<int, double> greetedAt_; // by who has greeted him since the start
    int greeter_ = 0;                 // the last of them
};

// One page of a dialog with one of the people.
struct NpcPage {
    static constexpr const char* view = "app.View.Camelot.CamelotDlgView";
    // Smaller dialogs of the same look: one page of a task, a greeting with a button, a bare list.
    static constexpr const char* receiveView = "app.View.Camelot.CamelotRecieveTaskView";
    static constexpr const char* talkView = "app.View.Camelot.CamelotTalkView";
    static constexpr const char* taskView = "app.View.Camelot.CamelotTaskView";

    int npcId = 0;
    std::string content; // what he says
    std::vector<NpcTask> tasks;
    std::function<void(const NpcTask&)> chosen; // never hears of one that the lord is too low for
    std::string reply;                          // what the player can answer
    std::function<void()> answered;
    Items reward;
    bool isLast = false;
};

}
