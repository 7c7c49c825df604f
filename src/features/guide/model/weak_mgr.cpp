/*
 * Turns game events into hints that are shown one at a time. An event selects the waiting hints
 * whose row names it as trigger; those whose checks pass go into a queue sorted by the table, and
 * `goToStep` shows the front one if none is current. When a hint is over, an event comes back to
 * the listener made here, `onStepOver` clears the hint, and after a short pause the next one
 * follows. `waiting_` says which hints may still come, and is rebuilt from the table and the
 * stored record. The listeners are added just once, when the lord's level first fits.
 */
#include "guide/model/weak_mgr.h"

#include "game/plot_event.h"
#include "game/scene_ids.h"
#include "guide/model/guide_mgr.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

// Never shown. The hints that lead up to one of them still are.
constexpr std::array ARY_FILTER{"MG25", "MG40", "MG45", "MG23", "MG24"};
constexpr const char* longStandby = "LongStandby";
// Seconds: before a scene is looked at, after a hint that was broken off, and after one that ran.
constexpr double afterScene = 0.1, afterQuit = 0.05, afterHint = 0.5;

bool isFiltered(const std::string& id)
{
    return std::ranges::count(ARY_FILTER, id) > 0;
}

// The result views a string inside the row, so it must not outlive the row. A row without a
// trigger gives an empty kind, which matches none of the events asked for here.
std::string_view kindOf(const WeakRow& row)
{
    return row.triggerEvent.empty() ? std::string_view() : row.triggerEvent.front();
}

// A missing parameter reads as an empty string, which `fitsScene` and `fitsTab` take as no
// restriction.
std::string paramOf(const WeakRow& row, std::size_t index)
{
    return index < row.triggerParam.size() ? textOf(row.triggerParam[index]) : std::string();
}

// The commas around both sides make whole names match: in the list "a12,b3" the scene "a1" isn't
// found, because ",a1," doesn't occur in ",a12,b3,".
bool fitsScene(const WeakRow& row, const std::string& scene)
{
    const std::string scenes = paramOf(row, 0);
    return scenes.empty() || ("," + scenes + ",").find("," + scene + ",") != std::string::npos;
}

// A row that names a tab doesn't fit while the tab is unknown.
bool fitsTab(const WeakRow& row, std::optional<int> tab)
{
    return paramOf(row, 1).empty() || (tab && paramOf(row, 1) == std::to_string(*tab));
}

// Both levels have to be below the limit of 25. At level 10 a city hint that opens at 5 is held
// back, but one that opens at 25 isn't; its own level range keeps it away until then. A row that
// names no scene fits all scenes and so is held back too.
bool isHeldBack(const WeakRow& row, int level)
{
    constexpr int limit = MicroGuideMgr::LORD_LV_OF_LIMIT_SHOW;
    return row.specialKey.empty() && kindOf(row) == PlotEvent::EnterScene && level < limit && row.open_lv < limit &&
           (fitsScene(row, User::cityScene) || fitsScene(row, hubScene) || fitsScene(row, smallHubScene));
}

// Tables count tabs from 1.
std::optional<int> tabOf(const Event& event)
{
    // An event without an index gives -1 and so no tab, while index 0 becomes tab 1.
    const int index = event.get<int>("index", -1);
    return index < 0 ? std::nullopt : std::optional(index + 1);
}

}

MicroGuideMgr::MicroGuideMgr(Game& its, Screen screen)
    : ModuleBase(its), screen_(std::move(screen)), rows_(its.device.tables.get<WeakRow>()), help_(its)
{
}

// The weak guide begins in the city, or with the level that brings the lord into the range of the table.
void MicroGuideMgr::onLogin(const LoginBlocks&, Hold)
{
    // With the guide switched off nothing is listened to and `waiting_` stays empty, so
    // `bolExistMgId` says no to each hint and `doRecordGId` does nothing.
    if (!game.device.config.MICRO_GUIDE)
        return;
    game.events.addTaskListener(*this, PlotEvent::EnterCity, [this](const TaskEvent&) {
        if (registered_ || !worksAtLevel())
            return;
        // The new listeners weren't there for the scene that is already entered, so it is looked
        // at by an explicit call.
        registerListener();
        delayTriggerEnterScene();
    });
    const Observable<int>& level = game.get<UserLordMgr>().lord.lv;
    level.bindWrites(*this, [this, before = level.get()](int now) mutable {
        // `exchange` compares the old level and keeps the new one: going from 24 to 25 counts,
        // from 25 to 26 doesn't. Reaching the limit rebuilds the list, which lets in the hints
        // that were held back. `registerListener` rebuilds it itself, hence the `else`.
        const bool hasGrownUp = std::exchange(before, now) < LORD_LV_OF_LIMIT_SHOW && now >= LORD_LV_OF_LIMIT_SHOW;
        if (!registered_ && worksAtLevel())
            registerListener();
        else if (hasGrownUp)
            handleCashList();
    });
}

// The two bounds may come from different rows. With ranges 1 to 10 and 20 to 30, level 15 works:
// the first row has opened and the second hasn't closed. Without any row to look at the answer is
// no.
bool MicroGuideMgr::worksAtLevel(bool forIdle) const
{
    const int level = game.get<UserLordMgr>().lord.lv;
    bool opened = false, unclosed = false;
    for (const auto& [id, row] : rows_) {
        if (forIdle && row.specialKey != longStandby)
            continue;
        opened |= row.open_lv <= level;
        unclosed |= level <= row.close_lv;
    }
    return opened && unclosed;
}

void MicroGuideMgr::registerListener()
{
    // Both callers test this flag first. Without it each handler would be added twice and run
    // twice for one event.
    registered_ = true;
    handleCashList();
    const auto on = [this](const char* name, std::function<void(const Event&)> handler) {
        game.events.addTaskListener(*this, name, [handler](const TaskEvent& told) { handler(told.event); });
    };
    on(PlotEvent::EnterScene, [this](const Event&) { delayTriggerEnterScene(); });
    on(PlotEvent::ExitView, [this](const Event&) { soon(0, [this] { onExitView(); }); });
    for (const char* name : {PlotEvent::EnterView, PlotEvent::ViewHeroChange, PlotEvent::ViewTabBarChange})
        on(name, [this](const Event& event) { delayTriggerEnterView(event); });
    on(PlotEvent::UserLongStandby, [this](const Event&) { onUserLongStandby(); });
    on(PlotEvent::UserStateChange, [this](const Event& event) { onUserStateChange(event); });
    on(PlotEvent::FloatMsgShow, [this](const Event& event) { onFloatMsgShow(event); });
    on(PlotEvent::MilitarySet, [this](const Event&) {
        if (!game.get<HeroMgr>().whoCan(HeroChore::lv_up_mit).empty())
            onExitView();
    });
    on(PlotEvent::LordMountChange, [this](const Event& event) {
        if (event.get<bool>("bFstGuideRideEnd"))
            onExitView();
    });
    // The loop stops at the first hint that passes, in the table's order, even if that one is in
    // the queue already. So one such event adds one hint at most.
    on(PlotEvent::ActivityStateChange, [this](const Event& event) {
        for (const std::string& id : waitingFor(event.name))
            if (doCheckCondition(id))
                break;
    });
    on(PlotEvent::GuideWeakStepOver, [this](const Event& event) {
        // Word from a hint that has been ended in the meantime carries another id than the current
        // one and is ignored.
        if (event.get<std::string>("step_id") == current_)
            onStepOver(End::ran, [this] { goToStep(); });
    });
}

// ---- Which hints may still come

std::set<std::string> MicroGuideMgr::doneIds() const
{
    // The record is an object with a version and, under "data", one list of ids for each user. A
    // missing or older version, or a user without a list, gives an empty set, and then no hint
    // counts as done.
    const Value stored = game.device.local.getData(LOCAL_CASH_KEY);
    const Value::json_pointer mine = Value::json_pointer("/data") / game.user.uid();
    std::set<std::string> ids;
    if (stored.contains("version") && stored["version"] >= LOCAL_CASH_VERSION && stored.contains(mine))
        for (const Value& id : stored[mine])
            ids.insert(textOf(id));
    return ids;
}

void MicroGuideMgr::doRecordGId(const std::string& id)
{
    // Hints with a special key are never recorded, so they can come again after a restart.
    if (!waiting_.contains(id) || !rows_.at(id).specialKey.empty())
        return;
    std::set<std::string> ids = doneIds();
    // `depend_id` names the hint that a chain leads to. If A and B both depend on C, recording C
    // stores all three and takes them off the waiting list.
    for (const auto& [other, row] : rows_) {
        if (other == id || row.depend_id == id) {
            ids.insert(other);
            waiting_.erase(other);
        }
    }
    // A record that is too old or malformed is replaced whole. Otherwise it is read, changed in
    // one place and written back, so the lists of other users survive.
    Value stored = game.device.local.getData(LOCAL_CASH_KEY);
    if (!stored.contains("version") || stored["version"] < LOCAL_CASH_VERSION || !stored["data"].is_object())
        stored = Value::object();
    stored["version"] = LOCAL_CASH_VERSION;
    stored["data"][game.user.uid()] = ids;
    game.device.local.writeData(LOCAL_CASH_KEY, stored);
}

// Builds the list anew, so ids erased during the session return unless they are recorded. The
// value is false for hints with a special key: they are known but not offered until the player has
// been idle.
void MicroGuideMgr::handleCashList()
{
    const std::set<std::string> done = doneIds();
    waiting_.clear();
    for (const auto& [id, row] : rows_)
        if (!isFiltered(id) && !done.contains(id) && !isHeldBack(row, game.get<UserLordMgr>().lord.lv))
            waiting_[id] = row.specialKey.empty();
}

std::vector<std::string> MicroGuideMgr::waitingFor(std::string_view kind) const
{
    std::vector<std::string> ids;
    for (const auto& [id, isOffered] : waiting_)
        if (isOffered && kindOf(rows_.at(id)) == kind)
            ids.push_back(id);
    // The map yields ids in alphabetical order, and the stable sort keeps that order among rows
    // with equal `sort`.
    std::ranges::stable_sort(ids, {}, [this](const std::string& id) { return rows_.at(id).sort; });
    return ids;
}

// ---- What sets a hint off

// The step isn't run if the scene has gone by then.
void MicroGuideMgr::soon(double seconds, std::function<void()> step)
{
    game.timers.performWithDelay(
        *this,
        [scene = Weak<BaseScene>(game.scenes.getScene()), step] {
            if (scene)
                step();
        },
        seconds);
}

void MicroGuideMgr::delayTriggerEnterScene()
{
    // The noted scene is the one the current hint was last checked in. If it differs, the player
    // has left: the hint is dropped without `onStepOver`, and the queue, tab, hero and card go
    // with it, since they belong to the old scene.
    if (!current_.empty() && game.scenes.getScene()->getSceneId() != help_.getCurSceneId()) {
        shown_.end();
        current_.clear();
        queue_.clear();
        help_.heroTab = {};
        help_.floatMsg = {};
        handleCashList();
    }
    soon(afterScene, [this] { onEnterScene(); });
}

void MicroGuideMgr::onEnterScene()
{
    if (!help_.bolOnScene())
        return;
    // Idleness is watched for only at levels that the idle hints cover.
    if (worksAtLevel(true))
        screen_.watchForIdle(game);
    for (const std::string& id : waitingFor(PlotEvent::EnterScene))
        if (fitsScene(rows_.at(id), help_.getCurSceneId()))
            doCheckCondition(id);
    // Sends the event itself, so that hints triggered by activities are also tried whenever a
    // scene is looked at.
    game.events.dispatchEvent({PlotEvent::ActivityStateChange});
}

void MicroGuideMgr::delayTriggerEnterView(const Event& event)
{
    // An event that lacks a tab or a hero leaves the last known one in place. If the current hint
    // has lost its use, it is ended first and the same event is then handled again, so the hints
    // for this view aren't lost.
    soon(0, [this, event] {
        if (const auto tab = tabOf(event))
            help_.heroTab.cur_tab_idx = tab;
        help_.heroTab.cur_h_id = event.get("h_id", help_.heroTab.cur_h_id);
        if (const auto end = current_.empty() ? std::nullopt : reCheckCondition())
            onStepOver(*end, [this, event] { delayTriggerEnterView(event), goToStep(); });
        else
            onEnterView(event);
    });
}

void MicroGuideMgr::onEnterView(const Event& event)
{
    const std::string view = event.get<std::string>("view");
    for (const std::string& id : waitingFor(PlotEvent::EnterView)) {
        const WeakRow& row = rows_.at(id);
        if (viewPathOf(game.device.tables, paramOf(row, 0)) == view && fitsTab(row, help_.heroTab.cur_tab_idx))
            doCheckCondition(id);
    }
}

void MicroGuideMgr::onExitView()
{
    // With the last view closed, its tab and hero are forgotten. Then the view now on top is
    // treated as just entered, and the scene is looked at as well, because scene hints need all
    // views closed.
    if (help_.topView().empty())
        help_.heroTab = {};
    delayTriggerEnterView({PlotEvent::EnterView, {{"view", help_.topView()}}});
    soon(afterScene, [this] { onEnterScene(); });
}

void MicroGuideMgr::onUserLongStandby()
{
    // The idle hints stay offered until they are over or the list is rebuilt.
    for (auto& [id, isOffered] : waiting_)
        isOffered = true;
    onExitView();
}

// These hints need no other check.
void MicroGuideMgr::onUserStateChange(const Event& event)
{
    // The table holds the state as text, so the flag is turned into "true" or "false" to compare.
    // Only the first fitting hint that isn't queued yet is taken.
    const std::string what = event.get<std::string>("key"), value = event.get<bool>("value") ? "true" : "false";
    for (const std::string& id : waitingFor(event.name))
        if (paramOf(rows_.at(id), 0) == what && paramOf(rows_.at(id), 1) == value && !std::ranges::count(queue_, id))
            return enqueue(id);
}

void MicroGuideMgr::onFloatMsgShow(const Event& event)
{
    const GuideWeakHelp::FloatMsgData card{event.get<std::string>("id"), event.get<std::string>("item")};
    // Only the card that is noted can be cleared. If B appears before A is reported hidden, A's
    // message doesn't match and B stays.
    if (event.get<bool>("bShow"))
        help_.floatMsg = card;
    else if (help_.floatMsg == card)
        help_.floatMsg = {};
    delayTriggerEnterScene();
}

// ---- One after the other

bool MicroGuideMgr::checkCondition(const std::string& id)
{
    return help_.passes(id, rows_.at(id));
}

// The result tells whether the check passed, not whether anything was added: a hint already in the
// queue gives true as well.
bool MicroGuideMgr::doCheckCondition(const std::string& id)
{
    const bool passes = checkCondition(id);
    if (passes && !std::ranges::count(queue_, id))
        enqueue(id);
    return passes;
}

void MicroGuideMgr::enqueue(const std::string& id)
{
    // While the tutorial leads, the hint is dropped rather than kept, and needs a new event to
    // come back.
    if (game.get<GuideMgr>().leads())
        return;
    queue_.push_back(id);
    // A hint with a lower `sort` may move ahead of the current one, which is why `onStepOver`
    // erases by id and not from the front.
    std::ranges::stable_sort(queue_, {}, [this](const std::string& each) { return rows_.at(each).sort; });
    goToStep();
}

void MicroGuideMgr::goToStep()
{
    if (!current_.empty() || queue_.empty())
        return;
    // Set before the check, since `reCheckCondition` reads it. The check is repeated because
    // things may have changed while the hint stood in the queue.
    current_ = queue_.front();
    if (const auto end = reCheckCondition())
        return onStepOver(*end, [this] { goToStep(); });
    screen_.show(game, shown_, rows_.at(current_), [this, id = current_](bool followed) {
        // Only the last hint of a chain, the one that depends on no other, is recorded, and only
        // if the player followed it.
        if (followed && rows_.at(id).depend_id.empty())
            doRecordGId(id);
        game.events.dispatchEvent({PlotEvent::GuideWeakStepOver, {{"step_id", id}}});
    });
}

// Why the current hint is of no use any more, if it isn't.
std::optional<MicroGuideMgr::End> MicroGuideMgr::reCheckCondition()
{
    const WeakRow& row = rows_.at(current_);
    // Called for each kind of row, as it also notes the scene that some checks read.
    const bool onScene = help_.bolOnScene();
    const std::optional<int>& tab = help_.heroTab.cur_tab_idx;
    if (kindOf(row) == PlotEvent::EnterScene &&
        !(onScene && fitsScene(row, help_.getCurSceneId()) && checkCondition(current_)))
        return End::quit;
    // An unknown tab is accepted here, unlike in `onEnterView`, so a hint isn't ended merely
    // because no event has named the tab.
    if (kindOf(row) == PlotEvent::EnterView && !(help_.topView() == viewPathOf(game.device.tables, paramOf(row, 0)) &&
                                                 checkCondition(current_) && (!tab || fitsTab(row, tab))))
        return End::quit;
    // The hint that this one leads up to no longer waits, so the chain has lost its goal. Filtered
    // hints never wait, hence their exception.
    if (!row.depend_id.empty() && !isFiltered(row.depend_id) && !waiting_.contains(row.depend_id))
        return End::aborted;
    return {};
}

void MicroGuideMgr::onStepOver(End end, std::function<void()> then)
{
    const std::string id = std::exchange(current_, {});
    const WeakRow& row = rows_.at(id);
    // A hint that quit keeps its place and may come again. One that ran or was aborted is
    // withdrawn: an idle hint until the next long standby, a link of a chain until the list is
    // rebuilt.
    if (end != End::quit && !row.specialKey.empty())
        waiting_[id] = false;
    else if (end != End::quit && !row.depend_id.empty())
        waiting_.erase(id);
    std::erase(queue_, id);
    if (id == "MG1")
        help_.floatMsg = {};
    shown_.end();
    // Ending the owner drops a continuation that is still pending, so only the newest one runs.
    continuation_.end();
    game.timers.performWithDelay(continuation_, std::move(then), end == End::ran ? afterHint : afterQuit);
}

void MicroGuideMgr::forceOverStep()
{
    // The queue is left as it is, but nothing shows from it until something calls `goToStep`
    // again, for example a newly queued hint.
    if (!current_.empty())
        onStepOver(End::quit, [] {});
}

}
