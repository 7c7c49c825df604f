/*
 * Handles sweeps, reward boxes and battles of the campaign, and the way back to the window that
 * led there. battleFor() packs a stage into a request: its rule changes the ledger, `done` tells
 * the listeners, and `back` opens the next window through comeBack(). lead_ holds the stage and
 * the purpose that brought the player there. fewerDiamonds_ and doubleUntil_ are read at login and
 * used later for star boxes and doubled drops. The constructor also gives the hero manager a
 * function that lists the stages where an item drops.
 */
#include "campaign/model/campaign_mgr.h"

#include "activity/rules/young_world.h"
#include "bag/model/gained.h"
#include "game/device.h"
#include "game/plot_event.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/way_back.h"
#include "task/model/task_mgr.h"

namespace vq
{

namespace
{

// A block without an end time keeps the 0, which doubleUntil() takes for an event with no end
// named; a missing block leaves the optional around it empty.
struct Doubled {
    double end_time = 0;
    static void fields(auto& f) { f("end_time", &Doubled::end_time); }
};

// What the basic information says of the server's events.
struct Events {
    struct DoubleAct {
        std::optional<Doubled> dungeon;
        static void fields(auto& f) { f("dungeon", &DoubleAct::dungeon); }
    };

    DoubleAct double_act;
    static void fields(auto& f) { f("double_act", &Events::double_act); }
};

Learned learnedFrom(const BattleServerResult& result)
{
    // A copy, because the result is used again: battleFor() passes its info on to tell(). The
    // heroes are taken out before reading and added below from the result's own list, where they
    // are keyed by id; the keys are dropped, so H1 and H2 become a plain list of two.
    Value info = result.info;
    info.erase("hero_list");
    auto learned = readWire<Learned>(info, "battle result");
    for (const auto& [id, hero] : result.hero_list)
        learned.hero_list.push_back(hero);
    return learned;
}

}

// clang-format off
CampaignDungeonMgr::CampaignDungeonMgr(Game& its)
    : MgrBase(its, "app.Mgr.DungeonMgr"),
      rushDungeon(*this, {.done = [this](auto& sweep, auto& swept) {
          // A sweep has no fight, so its answer is completed to look like a victory of the own
          // camp. One sweep is told as the same event as a fought battle, any other number as
          // CHALLENGE_TENFB.
          Value info = writeRecord(swept);
          info["win"] = ownCamp, info["num"] = sweep.times;
          tell(sweep.times == 1 ? CampaignEvent::CHALLENGE_FB : CampaignEvent::CHALLENGE_TENFB,
               stageOf(game.books, sweep.type, sweep.index), std::move(info));
      }}),
      getDungeonReward(*this, {.done = [this](auto&, auto& got) { showRewards(game, {got.reward_list}); }, .says = "copy_tips3"}),
      getBossReward(*this, {.done = [this](auto&, auto& got) { showRewards(game, {got.reward_list}); }, .says = "copy_tips3"})
// clang-format on
{
    keep(progress);
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
        game.books.change([](Ledger& me) { endCampaignDay(me); });
    });
    game.get<HeroMgr>().stagesDropping = [this](const std::string& item) {
        std::vector<StageWay> ways;
        for (const StageRow* stage : stagesDropping(game.device.tables, item))
            ways.push_back({stage->id, stage->name(), isStageOpen(game.books, *stage),
                            triesOf(game.books, *stage).retain(), [this, stage] {
                                // Set before the view opens: the type later makes comeBack()
                                // return to the hero's windows and not to the map.
                                setCurLeadStageId(stage->id, LeadType::item);
                                openView(STAGE_DETAIL);
                            }});
        // Open stages come first, and within both groups the order stays: closed A, open B, closed
        // C, open D become B, D, A, C.
        std::ranges::stable_partition(ways, &StageWay::open);
        return ways;
    };
}

void CampaignDungeonMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    if (!blocks.info.contains(Campaign::block))
        dungeonView_();
    const auto events = readWire<Events>(blocks.info, "basic information");
    fewerDiamonds_ = isYoungWorld(blocks.info);
    // Emptied first, so that an event from an earlier login doesn't live on when this one brings
    // none.
    doubleUntil_.reset();
    if (events.double_act.dungeon)
        doubleUntil_ = events.double_act.dungeon->end_time;
    readTablesAhead();
}

// Each of these takes most of a frame to work out, which no window should wait for.
void CampaignDungeonMgr::readTablesAhead()
{
    // The result is of no use to the callback; what counts is that the tables have been read by
    // the time a window asks for them.
    game.device.workers.run(
        *this,
        [&tables = game.device.tables] {
            for (const DungeonType mode : allModes)
                tables.get<StageRow>(namesOf(mode).table);
            return &tables.get<StageReward>();
        },
        [](auto) {});
}

// The map forgets the lead when it closes with its scene, so the battle's request keeps a copy.
BattleRequest CampaignDungeonMgr::battleFor(const StageRow& stage)
{
    UserLordMgr& lord = game.get<UserLordMgr>();
    return {.order = {.battle_type = BattleType::pveDungeon,
                      .b_id = stage.id,
                      .dungeon_type = int(stage.mode()),
                      .map_id = stage.scene},
            .rule =
                [&stage](Ledger& me, auto&, const BattleServerResult& result) {
                    endBattle(me, stage, result);
                    takeOverLearned(me, learnedFrom(result));
                },
            .done = [this, &stage](auto&, auto& result) { tell(CampaignEvent::CHALLENGE_FB, stage, result.info); },
            .back =
                [this, &lord, &stage, from = lead_, wasWon = boolClearStage(game.books, stage.id),
                 before = LevelUp{lord.lord.lv, lord.lord.sword}] {
                    // wasWon and `before` were captured when the request was made, so this
                    // compares the time before the battle with now. A defeat or a repeated win
                    // gives false, and comeBack() then gets null.
                    const bool isNew = !wasWon && boolClearStage(game.books, stage.id);
                    comeBack(from, isNew ? &stage : nullptr);
                    if (isNew && isGreatVictory(game.device.tables, stage))
                        game.scenes.openSeq(MOMENT_VIEW, stage.id);
                    lord.openLordLvUpView(before);
                },
            .hero_exp = rewardOf(game.device.tables, stage).hero_exp};
}

void CampaignDungeonMgr::tell(const char* event, const StageRow& stage, Value info)
{
    if (const Value box = info.value("surpriseBox", Value()); box != false)
        game.events.dispatchEvent({CampaignEvent::surpriseBoxFound, {{"box", box}}});
    // `info` is this method's own copy, so the result it came from stays as it was.
    info["stage_id"] = stage.id, info["dungeon_type"] = int(stage.mode());
    game.events.dispatchEvent({event, {{"data", std::move(info)}}});
}

// A task that the battle has completed comes first, and so does the tutorial. `won` is a stage won for the first time.
void CampaignDungeonMgr::comeBack(const Lead& from, const StageRow* won)
{
    // Clears the lead at once, so `from` has to be a copy and not lead_ itself; battleFor()
    // captures one.
    setCurLeadStageId();
    const TaskMgr& tasks = game.get<TaskMgr>();
    if (tasks.bolMainTaskFinishAndCanGetReward(from.task))
        return setCurLeadTaskId();
    // With the tutorial in force, the task manager decides whether a window opens here; if not,
    // the player stays where he is.
    if (!game.device.config.SKIP_GUIDE && !tasks.isAutoOpenMap())
        return;
    if (from.type == LeadType::item) {
        game.get<HeroMgr>().openAllRelevantView();
        game.get<LordWayBack>().openAllRelevantView();
    } else {
        openView(MAP, wayOn(won));
    }
}

// The chapter opens at once, with the next stage pointed out. When it is through, the map shows the road to the next.
AtCampaign CampaignDungeonMgr::wayOn(const StageRow* won) const
{
    // The empty answer opens the map without a chapter. It stands for a battle that won nothing
    // new as well as for a stage that has none after it.
    if (!won || !stageAfter(game.device.tables, *won))
        return {};
    return {.chapterId = won->chapter, .bAutoOpen = true};
}

void CampaignDungeonMgr::setCurLeadStageId(std::string stage, LeadType type)
{
    // lead_.task is left alone, as a task can outlast the choice of a stage.
    lead_.stage = std::move(stage), lead_.type = type;
}

bool CampaignDungeonMgr::isFinishNoviceGuide() const
{
    // Where the guide is switched off, it counts as finished without a look at the tasks.
    return game.device.config.SKIP_GUIDE || game.get<TaskMgr>().isFinishNoviceGuide();
}

bool CampaignDungeonMgr::isGuideTaskOver() const
{
    return game.device.config.SKIP_GUIDE || game.get<TaskMgr>().isGuideTaskOver();
}

// With an end of 0 the drops stay doubled: the server has named none.
std::optional<double> CampaignDungeonMgr::doubleUntil() const
{
    // An empty optional is not greater than 0, so it isn't over and comes back empty, and 0 comes
    // back as 0. An end of 100 is over as soon as the server's time reaches 100.
    const bool isOver = doubleUntil_ > 0 && doubleUntil_ <= game.serverTime.now();
    return isOver ? std::nullopt : doubleUntil_;
}

Claimable CampaignDungeonMgr::starBoxOf(const Chapter& chapter, int stars) const
{
    Claimable box = starBox(game.books, chapter, stars);
    // Replaces the reward alone; whether the box can be claimed stays as starBox() found it. The
    // flag comes from onLogin(), which has to run first.
    if (fewerDiamonds_)
        box.reward = withFewerDiamonds(game.device.tables, YoungWorld::starBoxes, box.reward);
    return box;
}

}
