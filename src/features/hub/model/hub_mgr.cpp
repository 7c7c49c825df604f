/*
 * Leads the talks with the hub's people: which tasks somebody lists, how he greets the lord, and
 * how a task's pages follow each other. Other code fills `tasks`; talk then opens either a
 * greeting with the list or, if the lord came for a task, that task's first page. Each answer
 * opens the next page, until the last one raises a signal, calls onTask, or does both.
 */
#include "hub/model/hub_mgr.h"

#include "task/rules/tasks.h"

namespace vq
{

namespace
{

constexpr std::size_t mostTasksListed = 3;
constexpr int firstLine = 1, firstLineHandingIn = 11;

std::string lineKey(const NpcTask& task, int line)
{
    // A task MQ_3 without lines of its own has task_dialog_MQ_3_1 as its first key.
    return fmt::format("{}_{}", task.lines.empty() ? "task_dialog_" + task.id : task.lines, line);
}

int firstLineOf(const NpcTask& task)
{
    return task.state == NpcTask::State::complete ? firstLineHandingIn : firstLine;
}

// Where the story has no words for the player, he says the obvious.
std::string replyTo(const NpcTask& task, int line)
{
    // Indexed by NpcTask::State, so its order must stay that of the enum: complete, accepted,
    // offered.
    constexpr std::array byState{"npc_reply_handIn", "npc_reply_underWay", "npc_reply_accept"};
    const std::string own = lineKey(task, line + 1);
    return tr(LangManager::current().hasKey(own) ? own : byState.at(static_cast<std::size_t>(task.state)));
}

std::string greetingOf(Game& game, int npc)
{
    const std::string rested = fmt::format("npc_rested_{}", npc);
    // The rested greeting needs both a text for this person and the end of the main story.
    const bool sleepsAgain = LangManager::current().hasKey(rested) &&
                             game.unlocks.reaches(Fact::taskDone, 1, fmt::format("MQ_{}", MainTask::lastOfStory));
    return tr(sleepsAgain ? rested : fmt::format("npc_dialog_{}", npc));
}

}

const char* NpcTask::mark() const
{
    // In the order of NpcTask::State, like the replies above.
    constexpr std::array byState{"task_yellow_question", "task_white_question", "task_yellow_exclamation"};
    return byState.at(static_cast<std::size_t>(state));
}

HubMgr::HubMgr(Game& its) : MgrBase(its, "app.Mgr.HubMgr") {}

std::vector<NpcTask> HubMgr::tasksOf(int npc) const
{
    const auto found = tasks->find(npc);
    std::vector<NpcTask> listed = found == tasks->end() ? std::vector<NpcTask>() : found->second;
    // Being stable, it keeps the order in which the tasks were written within each state, so main
    // tasks stay ahead. The cut comes after it, so that tasks to hand in are the last to be
    // dropped.
    std::ranges::stable_sort(listed, {}, &NpcTask::state);
    listed.resize(std::min(listed.size(), mostTasksListed));
    return listed;
}

std::string HubMgr::markOf(int npc) const
{
    const std::vector<NpcTask> listed = tasksOf(npc);
    return listed.empty() ? "" : listed.front().mark();
}

// Somebody who has just greeted the lord doesn't greet him again if he has a task for him, or gave him one that is
// done.
std::string HubMgr::greet(int npc)
{
    constexpr double moment = 180;
    const double now = game.device.clock.now();
    // True only if nobody else greeted him in between: after A, B and A again, the second greeting
    // of A is a full one, however soon it comes.
    const bool again = std::exchange(greeter_, npc) == npc && now - greetedAt_[npc] < moment;
    greetedAt_[npc] = now;
    const std::vector<NpcTask> listed = tasksOf(npc);
    if (!again || listed.empty() || listed.front().state == NpcTask::State::accepted)
        return greetingOf(game, npc);
    return tr(listed.front().state == NpcTask::State::complete ? "npc_back" : "npc_again");
}

void HubMgr::talk(int npc, std::function<void(const NpcTask&)> onTask)
{
    // An errand counts for one talk only, even if that talk can't begin with it.
    const Errand errand = std::exchange(errand_, {});
    const std::vector<NpcTask> listed = tasksOf(npc);
    // Looked for among the listed tasks, so one that was cut from the list leads to the ordinary
    // greeting.
    const auto wanted = std::ranges::find(listed, errand.task, &NpcTask::id);
    if (wanted != listed.end() && wanted->state != NpcTask::State::accepted && wanted->opensAt == 0 &&
        (errand.midTalk || greetedAt_.contains(npc))) {
        openView(NpcPage::view, pageOf(npc, *wanted, firstLineOf(*wanted), onTask));
        return;
    }
    openView(NpcPage::view, NpcPage{.npcId = npc,
                                    .content = greet(npc),
                                    .tasks = listed,
                                    .chosen = [this, npc, onTask](const NpcTask& task) {
                                        showPage(npc, task, firstLineOf(task), onTask);
                                    }});
}

// He says the odd lines, and the player answers with the even ones.
NpcPage HubMgr::pageOf(int npc, const NpcTask& task, int line, const std::function<void(const NpcTask&)>& onTask)
{
    const bool isLast = line + 2 == firstLineHandingIn || !LangManager::current().hasKey(lineKey(task, line + 2));
    NpcPage page{.npcId = npc,
                 .content = tr(lineKey(task, line)),
                 .reply = replyTo(task, line),
                 .reward = isLast ? task.reward : Items(),
                 .isLast = isLast};
    // Copies the task and the callback, because the player answers long after this call has
    // returned.
    page.answered = [=, this] {
        if (!isLast)
            return showPage(npc, task, line + 2, onTask);
        // A task handed in ends here; onTask hears only of offered and accepted ones, the offered
        // after taskAccepted was raised.
        if (task.state == NpcTask::State::complete)
            return taskHandedIn.raise(task.id);
        if (task.state == NpcTask::State::offered)
            taskAccepted.raise(task.id);
        onTask(task);
    };
    return page;
}

void HubMgr::showPage(int npc, const NpcTask& task, int line, const std::function<void(const NpcTask&)>& onTask)
{
    const NpcPage page = pageOf(npc, task, line, onTask);
    if (page.isLast && task.state == NpcTask::State::complete && getView(NpcPage::receiveView))
        removeView(NpcPage::receiveView);
    // With the next frame, when the tap that turns the page is over; a dialog that was closed meanwhile stays so.
    if (BaseView* dialog = getView(NpcPage::view))
        dialog->performWithDelay([this, page] { openView(NpcPage::view, page); }, 0);
}

}
