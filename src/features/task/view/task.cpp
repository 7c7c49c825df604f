/*
 * Shows the player's tasks and registers all that belongs to them. TaskMgr holds the story and
 * growth lists; a TaskPage turns each Task into a ClaimableRow, and the row's button passes the
 * task on to followTask. When a task has been handed in, the banner plays and then sends the event
 * that tells of a changed main or branch task. Red dots and facts are not stored here but worked
 * out from TaskMgr and TaskSigns whenever they are asked for.
 */
#include "task/view/task.h"

#include "bag/model/gained.h"
#include "scene/particles.h"
#include "task/model/task_signs.h"
#include "task/model/task_ways.h"
#include "ui/lists/claimable_row.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

// These keys are used twice, for the tabs and for registering the pages, and must be the same in
// both places.
constexpr auto storyPage = "app.View.Task.PlotPage", growthPage = "app.View.Task.GrowthPage";
// Both dots share the id REWARD_TASK, so the name alone tells one tab's dot from the other's.
constexpr auto storyDot = "task_rwd_plot", growthDot = "task_rwd_grow";

// The card of any task, without its picture.
ClaimableRow cardOf(Game& game, const Task& task)
{
    // Starts from the defaults of ClaimableRow, which stay for whatever is not set below. A task
    // without a row in the tables simply gets no rewards.
    ClaimableRow card{.title = titleOf(task), .note = descriptionOf(game, task)};
    if (const TaskRow* row = taskRow(game.device.tables, task.id))
        card.rewards = row->rewards();
    const auto [done, needed] = countOf(task);
    if (task.kind() != TaskKind::main)
        card.progress = {done, needed};
    // The locked case has to be asked before the plain offer, since both are in the offered state.
    // With opensAt 12 the card is locked and its words carry the 12; with opensAt 0 it reads
    // "word_accept". An accepted task matches no branch and keeps the default control.
    if (task.state == TaskStep::offered && task.opensAt > 0)
        card.control = ClaimControl::locked, card.words = tr("word_unlockL", task.opensAt);
    else if (task.state == TaskStep::offered)
        card.words = "word_accept";
    else if (task.state == TaskStep::complete)
        card.control = ClaimControl::claim;
    else if (task.state == TaskStep::rewarded)
        card.control = ClaimControl::claimed, card.words = "task_fn_4";
    return card;
}

// With the face of whom the player has to see.
ClaimableRow storyCard(Game& game, const Task& task)
{
    ClaimableRow card = cardOf(game, task);
    const int npc = npcOf(game, task);
    // An npc of 0 stands for nobody: 7 gives "avatar_7", 0 gives the general picture.
    card.picture = npc ? fmt::format("avatar_{}", npc) : "go_tasks";
    card.badge = task.kind() == TaskKind::main ? "word_mainLine" : "word_branch";
    // Once the task is complete, its description gives way to the name of the one to report to.
    // The guide is left out, so her tasks keep their description.
    if (npc && npc != guideNpc && task.isComplete())
        card.note = tr("task_report", tr(fmt::format("npc_name_{}", npc)));
    return card;
}

ClaimableRow growthCard(Game& game, const Task& task)
{
    constexpr std::array pictures{"go_city", "go_heroes", "go_lord"};
    ClaimableRow card = cardOf(game, task);
    const GrowthRow* row = game.device.tables.get<GrowthRow>().find(task.id);
    // The table counts from 1, the array from 0. Sort 1 gives "go_city" and 3 "go_lord"; 4 lies
    // past the end and gets "go_tasks". A sort of 0 wraps round to a huge unsigned number and so
    // falls back to the same picture, as does a missing row.
    const std::size_t sort = row ? static_cast<std::size_t>(row->sort) - 1 : pictures.size();
    card.picture = sort < pictures.size() ? pictures[sort] : "go_tasks";
    return card;
}

// A card for each task of the story, or for each growth task. Its button takes the player to the task's next step.
class TaskPage final : public View
{
public:
    TaskPage(Game& its, bool ofStory) : View(its, "task_page"), ofStory_(ofStory) {}

    void build() override
    {
        TaskMgr& mgr = game.get<TaskMgr>();
        const BindableArray<Task>& tasks = ofStory_ ? mgr.story : mgr.growth;
        list("tasks").show(
            tasks, [this](ListRow& row, const Task& task) { fill(row, task); }, comesFirst);
        // The text is set once for the page; showWhy only decides whether it can be seen.
        label("why").setString(ofStory_ ? "task_no_story" : "task_no_growth");
        // Holds references to this page's own nodes, which is why it is bound to the page below.
        // An empty list shows the reason and no mark, one or two tasks show the mark, three or
        // more show neither.
        const auto showWhy = [&none = part<Node>("none"), &mark = picture("mark"), &tasks] {
            none.visible(tasks.empty());
            mark.visible(!tasks.empty() && tasks.size() < 3); // where no cards are
        };
        mgr.changed.bind(*this, showWhy);
        // Sets both nodes for the list as it stands now, before any change is reported.
        showWhy();
    }

private:
    void fill(ListRow& row, const Task& task)
    {
        ClaimableRow card = ofStory_ ? storyCard(game, task) : growthCard(game, task);
        // The button keeps its own copy of the task, so a later change of the list cannot pull it
        // away.
        card.act = [this, task] { act(task); };
        showClaimable(game, row, card);
        // Runs at each filling of the row, so the id follows the main task from its "go" button to
        // its "claim" button when the state changes.
        if (task.kind() == TaskKind::main)
            game.controls.registerControlID("btn_task_main", {.ctrl = &row.button(task.isComplete() ? "claim" : "go")});
    }

    // By value: the row goes with the window.
    void act(Task task)
    {
        // Closing the views destroys this page too, so the game is fetched first. After closeAll
        // only this reference and the copied task may be used, no member.
        Game& its = game;
        // A task that is settled on the spot leaves the window open; any other needs a free view
        // of the scene.
        if (!isSettledOnTheSpot(its, task))
            its.scenes.getScene()->views.closeAll();
        followTask(its, task);
    }

    bool ofStory_;
};

// The task window: the story on one tab, growth on the other.
class TaskView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTitleName("word_task");
        setTabs({{.text = "word_plot", .page = storyPage, .redDots = {{RedDot::REWARD_TASK, storyDot}}},
                 {.text = "word_growUp", .page = growthPage, .redDots = {{RedDot::REWARD_TASK, growthDot}}}});
    }
};

// The banner of a task that was handed in. It grows, and fades while the reward comes.
class TaskCompleteEft final : public View
{
public:
    explicit TaskCompleteEft(Game& its) : View(its, "task_banner") {}

    void show(const ViewArgs& args) override
    {
        constexpr double growing = 0.5, fading = 0.6;
        // Copied out of the arguments, because the delayed step below needs it after this call has
        // returned.
        const auto id = args.as<std::string>();
        Node& banner = part<Node>("banner");
        game.device.music.playEffect("task_complete");
        part<Node>("confetti").add<Particles>("reward");
        // Turns for the whole 1.1 seconds of growing and fading together.
        picture("rays").run(rotateBy(growing + fading, 40));
        banner.setScale(0.5f).run(ease(Ease::backOut, scaleTo(growing, 1)));
        performWithDelay(
            [this, &banner, id] {
                // The banner is taken out of this view and given to the scene, so that it can fade
                // on after the view has closed. It removes itself at the end. The event is sent
                // before closeView, while this object is still sure to exist.
                std::unique_ptr<Node> lingering = banner.detach();
                lingering->run(sequence(fadeOut(fading), removal()));
                game.scenes.addTopView(std::move(lingering));
                tellNewTask(id);
                closeView();
            },
            growing);
    }

private:
    // A growth task changes nothing in the tracker and sends no event, with the one exception
    // named here.
    void tellNewTask(const std::string& old) const
    {
        constexpr auto lastBeforeCastle = "GD_60"; // with it the main task comes back into the tracker
        if (getTaskAtt(old) == TaskKind::main || old == lastBeforeCastle)
            game.events.dispatchEvent({TaskMgr::CHANGE_MAIN_TASK_ID});
        else if (getTaskAtt(old) == TaskKind::branch)
            game.events.dispatchEvent({TaskMgr::CHANGE_BRANCH_TASK_ID});
    }
};

// The gift at the end of the tutorial. It is the player's already; however he closes this, it flies to him.
class NoviceRewardView final : public View
{
public:
    explicit NoviceRewardView(Game& its) : View(its, "task_novice") {}

    void build() override
    {
        Node& icons = part<Node>("rewards");
        // The width comes from the icons that were laid out, the height stays as it was.
        icons.size(showRewardIcons(icons, noviceReward(game.device.tables)), icons.size().height);
        button("take").onClicked([this] { closeView(); });
        game.controls.registerControlID("btn_task_1", {.ctrl = &button("take")});
    }

protected:
    bool onCloseView() override
    {
        // Sits in the closing itself, so the button and any other way out both pass here. The
        // exchange returns the old value: false the first time, which shows the rewards, and true
        // after that, so they cannot fly twice.
        if (!std::exchange(taken_, true))
            showRewards(game, {noviceReward(game.device.tables)});
        return View::onCloseView();
    }

private:
    bool taken_ = false;
};

void registerRedDots(Features& features)
{
    // The stored functions outlive this call, so they take `lit` by value; only the local helper
    // refers to `features`.
    const auto ofTasks = [&](RedDot id, const char* name, bool (*lit)(const TaskMgr&)) {
        features.redDots.push_back({id, name, [lit](Game& game) { return lit(game.get<TaskMgr>()); },
                                    [](Game& game, RedDotWatch& watch) {
                                        // Each of these dots watches both lists, even where its
                                        // test concerns one, so a change in either has it worked
                                        // out again.
                                        watch.on(game.get<TaskMgr>().story).on(game.get<TaskMgr>().growth);
                                    }});
    };
    ofTasks(RedDot::REWARD_TASK, storyDot, [](const TaskMgr& it) { return it.getTaskPlotCanGetReward(); });
    ofTasks(RedDot::REWARD_TASK, growthDot, [](const TaskMgr& it) { return it.getTaskGrowCanGetReward(); });
    ofTasks(RedDot::NPC_DIALOG_ENTRY, "ARENA",
            [](const TaskMgr& it) { return it.bolMainTaskIsArenaType(it.getNowMQTaskId()); });

    // Takes a pointer to a member instead of a value: the sign is looked up in the TaskSigns of
    // the game that asks, and the same pointer tells what to watch.
    const auto ofSigns = [&](RedDot id, const char* name, Observable<bool> TaskSigns::*arrow) {
        features.redDots.push_back(
            {id, name, [arrow](Game& game) { return (game.get<TaskSigns>().*arrow).get(); },
             [arrow](Game& game, RedDotWatch& watch) { watch.on(game.get<TaskSigns>().*arrow); }});
    };
    ofSigns(RedDot::TASK, "special_guide_main_task", &TaskSigns::storyArrow);
    ofSigns(RedDot::TASK_GROWTH, "grow_task", &TaskSigns::growthArrow);
}

}

void registerTasks(Features& features)
{
    features.manager<TaskMgr>(true);
    features.manager<TaskSigns>(true);
    features.view<TaskView>(TaskMgr::taskView);
    features.view<TaskCompleteEft>(TaskMgr::bannerView);
    features.view<NoviceRewardView>(TaskMgr::noviceView);
    // Both pages are one class that needs a flag, so they are registered with a function that
    // makes them and not by type alone.
    features.view(storyPage, [](Game& game) { return std::make_unique<TaskPage>(game, true); });
    features.view(growthPage, [](Game& game) { return std::make_unique<TaskPage>(game, false); });
    features.fact(Fact::taskDone,
                  [](Game& game, const std::string& id) { return game.get<TaskMgr>().bolFinishTask(id); });
    // True for the present main task only; one that is already finished answers to taskDone
    // instead.
    features.fact(Fact::mainTask,
                  [](Game& game, const std::string& id) { return game.get<TaskMgr>().getNowMQTaskId() == id; });
    registerRedDots(features);
}

}
