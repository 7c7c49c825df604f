#include "guide/model/guide_mgr.h"

#include "city/model/city_signs.h"
#include "game/plot_event.h"
#include "prologue/model/story_mgr.h"
#include "session/model/client_data_mgr.h"
#include "task/model/task_mgr.h"

namespace vq
{

namespace
{

constexpr int lastOfFirstChapter = 10000;
constexpr int mostFailures = 2; // of one lesson; then the player is left in peace until the next start
// Seconds for which the screen may stay shut: while steps wait for an event, and while one of them is at work.
constexpr int patienceWaiting = 30, patienceDoing = 60;
constexpr int untilAsked = 4; // and after which the server is asked for the task that they may wait for

// Of "G10" or "recordId_10"; 0 without one.
int numberIn(std::string_view id)
{
    int number = 0;
    id.remove_prefix(std::min(id.find_first_of("0123456789"), id.size()));
    std::from_chars(id.data(), id.data() + id.size(), number);
    return number;
}

}

GuideMgr::GuideMgr(Game& its, const Table<GuideRow>& rows, GuideActions actions)
    : ModuleBase(its), actions_(std::move(actions)), rows_(rows), popupsFree_([this](bool) { holdPopups(); })
{
}

GuideMgr::~GuideMgr()
{
    leading_ = false;
    removeAllSteps();
}

void GuideMgr::init()
{
    game.events.addTaskListener(*this, PlotEvent::EnterScene,
                                [this](const TaskEvent& told) { enterScene(told.event.get<std::string>("scene")); });
    game.events.addTaskListener(*this, PlotEvent::BattleEnd, [this](const TaskEvent& told) {
        if (leading_ && !game.user.uid().empty() && told.event.get<int>("result") != 1)
            goAstray();
    });
    game.events.addTaskListener(*this, PlotEvent::TaskComplete, [this](const TaskEvent&) {
        game.timers.performWithDelay(
            *this, [this] { leadOn(); }, 1); // he sees first what he has done
    });
    game.get<LoginStoryMgr>().lordChosen.bind(*this, [this] { removeAllSteps(); });
}

void GuideMgr::onLogin(const LoginBlocks&, Hold)
{
    if (game.device.config.SKIP_GUIDE)
        return;
    if (game.user.uid().empty())
        return beginAnew();
    // Where the player stands is told by his tasks and by what he has saved.
    game.events.addTaskListener(*this, PlotEvent::LoginComplete, [this](const TaskEvent& everybodyIsReady) {
        everybodyIsReady.removeMe();
        beginAnew();
    });
}

void GuideMgr::beginAnew()
{
    astray_ = false;
    removeAllSteps();
    // The news of a lesson's end rides on the next request, which a restart may have cut off.
    progress_ =
        std::max({progress_, numberIn(textOf(game.get<ClientDataMgr>().data.get("task"))), lastLessonOfStory()});

    const bool taskOver = !game.user.uid().empty() && game.get<TaskMgr>().isGuideTaskOver();
    std::vector<std::string> first;
    for (const auto& [id, row] : rows_)
        if (!row.noInit && !isStepOver(id, taskOver) &&
            (row.predecessor().empty() || isStepOver(row.predecessor(), taskOver)))
            first.push_back(id);
    lead(!first.empty() && !taskOver);
    for (const std::string& id : first)
        create(id, true)->checkUnique();
}

// The last lesson that the player has passed, as far as the story tells.
int GuideMgr::lastLessonOfStory() const
{
    int last = 0;
    for (const auto& [id, row] : rows_)
        if (row.reached && stateOf(row.reached->task) >= row.reached->state)
            last = std::max(last, numberIn(row.recordId));
    return last;
}

int GuideMgr::stateOf(const std::string& task) const
{
    if (game.user.uid().empty())
        return 0;
    const TaskMgr& tasks = game.get<TaskMgr>();
    if (tasks.isTaskOver(task))
        return handedIn;
    const Task* now = tasks.getNowMQTask();
    return now && now->id == task ? static_cast<int>(now->state) : 0;
}

bool GuideMgr::isSaved(std::string_view recordId) const
{
    return progress_ > 0 && numberIn(recordId) <= progress_;
}

bool GuideMgr::isStepOver(std::string_view id, bool guideTaskOver) const
{
    const GuideRow* row = rows_.find(id);
    if (!check(row != nullptr, fmt::format("the guide has no step {}", id)))
        return false;
    return (guideTaskOver && numberIn(id) <= lastOfFirstChapter) || isSaved(row->recordId);
}

GuideStep* GuideMgr::getStep(std::string_view id) const
{
    const auto found = running_.find(id);
    return found == running_.end() ? nullptr : found->second.get();
}

const GuideAction* GuideMgr::action(std::string_view name) const
{
    const auto found = actions_.find(name);
    return found == actions_.end() ? nullptr : &found->second;
}

std::shared_ptr<GuideStep> GuideMgr::create(const std::string& id, bool resumed)
{
    return running_[id] = std::make_shared<GuideStep>(*this, id, rows_.at(id), resumed);
}

void GuideMgr::loadStep(const std::string& id)
{
    if (check(rows_.find(id) && !getStep(id) && !isStepOver(id), fmt::format("the guide can't load the step {}", id)))
        create(id, false)->checkUnique();
}

void GuideMgr::removeStep(const std::string& id)
{
    const auto step = running_.extract(id);
    if (!step)
        return;
    if (step.mapped()->isDoing())
        report(fmt::format("the guide's step {} is removed while it acts", id));
    step.mapped()->stop();
}

void GuideMgr::removeAllSteps()
{
    // First none of them listens any more, since one may wait for another's end.
    for (const auto& [id, step] : running_)
        step->acting.end();
    for (const auto& [id, step] : std::exchange(running_, {}))
        step->stop();
}

void GuideMgr::gotoStep(const std::string& id)
{
    while (!running_.empty() && !getStep(id))
        running_.begin()->second->over();
    // `over` doesn't tell this step that the one before it has ended.
    if (GuideStep* step = getStep(id); step && !step->row.follows.empty() && !step->isDoing())
        step->directDoAction({});
}

// All successors listen before any of them checks or acts.
void GuideMgr::onStepOver(const GuideStep& step)
{
    secondsShut_ = 0;
    if (step.row.isRecord == 1) {
        progress_ = std::max(progress_, numberIn(step.row.recordId));
        game.get<ClientDataMgr>().setDataAtNextRequest("guide_id", step.row.recordId);
        recorded.raise(step.row.recordId);
    }
    game.tracking.finishGuideStep(step.id);
    std::vector<std::shared_ptr<GuideStep>> next;
    for (const auto& [id, row] : rows_) {
        if (row.predecessor() != step.id || (row.recordId != step.row.recordId && isStepOver(id)))
            continue;
        next.push_back(create(id, false));
        game.tracking.startGuideStep(id);
    }
    running_.erase(step.id);
    for (const auto& successor : next)
        successor->checkUnique();
}

// ---- The player's freedom

void GuideMgr::lead(bool leading)
{
    leading_ = leading;
    game.get<CitySigns>().guided = leading;
    watching_.end();
    secondsShut_ = 0;
    if (leading)
        game.timers.start(watching_, "guide", Timers::forever, 1, [this](const TimerEvent&) { watch(); });
    else if (BaseScene* scene = std::exchange(masked_, {}).get())
        scene->closeGuideMask();
    holdPopups();
}

void GuideMgr::holdPopups()
{
    popupsWait_ = leading_ && !popupsFree_.held() ? game.scenes.holdPopups() : Hold();
}

bool GuideMgr::isBetweenScenes() const
{
    const BaseScene* scene = game.scenes.getScene();
    return !scene || scene->getSceneId() == "TransitionScene" || scene->getSceneId() == "LoginScene";
}

void GuideMgr::attend()
{
    secondsShut_ = 0;
    BaseScene* scene = game.scenes.getScene();
    if (!leading_ || isBetweenScenes() || masked_ == scene)
        return;
    masked_ = scene;
    scene->createGuideMask();
}

void GuideMgr::enterScene(const std::string& scene)
{
    if (astray_ && scene == User::cityScene)
        beginAnew();
    attend();
}

// Once a second: a shut screen on which nothing is asked of the player must not stay so.
void GuideMgr::watch()
{
    bool doing = false, asked = false;
    std::vector<std::string> ids;
    for (const auto& [id, step] : running_) {
        doing |= step->isDoing();
        asked |= step->waitsForPlayer;
        ids.push_back(id);
    }
    if (asked || !masked_ || !masked_->hasGuideMask() || game.loading.held())
        secondsShut_ = 0;
    else if (++secondsShut_ > (doing ? patienceDoing : patienceWaiting))
        letGo(fmt::format("nothing comes of the steps {}", fmt::join(ids, ", ")));
    else if (!doing && secondsShut_ % untilAsked == 0 && !game.user.uid().empty())
        game.get<TaskMgr>().askForStates();
}

void GuideMgr::letGo(const std::string& why)
{
    // Who has done by himself what a lesson is about may find nothing to tap there. The next one begins in the city.
    if (lastLessonOfStory() > progress_) {
        removeAllSteps();
        astray_ = true;
        game.timers.performWithDelay(
            *this, [this] { game.user.enterCityScene(); }, 0);
        return;
    }
    report("the guide lets the player go: " + why);
    goAstray();
}

// Who was let go and has done by himself what the lesson is about goes on with the next, unless he is busy.
void GuideMgr::leadOn()
{
    const BaseScene* scene = game.scenes.getScene();
    if (astray_ && scene && scene->getSceneId() == User::cityScene && !scene->views.top() &&
        lastLessonOfStory() > progress_)
        game.user.enterCityScene();
}

void GuideMgr::goAstray()
{
    removeAllSteps();
    lead(false);
    // In the prologue there is nothing that he could do by himself.
    if (game.user.uid().empty())
        game.get<LoginStoryMgr>().selectHero();
    else
        astray_ = ++failures_[progress_] < mostFailures;
}

void GuideMgr::forceGuideOver()
{
    lead(false);
    game.tracking.finishAllGuideStep();
    game.events.dispatchEvent({PlotEvent::ForceGuideOver});
}

}
