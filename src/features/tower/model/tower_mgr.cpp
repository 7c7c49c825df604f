/*
 * Keeps a player's state in the towers in step with the server's answers and with battles fought.
 * Opening or entering a tower sends a request, and `hear` turns the answer into either the list of
 * towers or the present run, each with its own view. Battles and sweeps then report to `fought`
 * and `swept`, which release the chosen tower once its top is reached. `towers` and `run` are
 * replaced whole, by way of a changed copy.
 */
#include "tower/model/tower_mgr.h"

#include "bag/model/gained.h"
#include "game/plot_event.h"

namespace vq
{

// clang-format off
ChallengeDungeonMgr::ChallengeDungeonMgr(Game& its)
    : MgrBase(its, "app.dungeon.DungeonMgr"), shop(*this, towerShop, SHOP),
      getReward(*this, {.done = [this](auto& tower, auto&) {
          TowerList list = towers.get();
          list.dnf_list[tower.type].reward = TowerEntry::received;
          towers = std::move(list);
          showRewards(game, {towerPrize(game.device.tables, tower.type)});
      }}),
      giveUpDNF(*this, {.done = [this](auto&, auto&) { chooseType_.clear(); }}),
      buyTimes(*this, {.done = [this](auto&, auto&) { changeRun([](TowerRun& it) { ++it.buy_num; }); }}),
      rushDnf(*this, {.rule = [this](Ledger& me, auto&, auto& sweep) { paySweep(me, run.get(), sweep); },
                      .done = [this](auto&, auto& sweep) { swept(sweep); },
                      .refused = [this](auto&, auto& reply) { showRefusal(game, reply.msg); },
                      .silent = true}),
      getDailyReward(*this, {.done = [this](auto&, auto& gift) {
          changeRun([](TowerRun& it) { it.daily_reward = 0; });
          showRewards(game, {gift.reward});
      }}),
      getTargetReward(*this, {.done = [this](auto&, auto& gift) { showRewards(game, {gift.reward}); }}),
      view_(*this, {.done = [this](auto&, auto& told) { hear(told); }}),
      enter_(*this, {.done = [this](auto&, auto& told) { hear(told); }})
// clang-format on
{
    // Retries and resets end with the day, also before the eyes of a player who stays.
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) {
        // Both counters go back to 0 together, as `retriesLeft` works from the two of them.
        changeRun([](TowerRun& it) { it.buy_num = it.rev_num = 0; });
        if (const BaseView* entry = getView(ENTRY); entry && entry->visible()) // a question may stand above it
            openTowerList();
    });
}

void ChallengeDungeonMgr::openDungeonEntryView()
{
    // The answer, not this call, decides which view opens: a `TowerList` leads to `ENTRY`, a
    // `TowerRun` to `MAIN`.
    view_();
}

void ChallengeDungeonMgr::openTowerList()
{
    view_({.d_view = 1});
}

void ChallengeDungeonMgr::enter(const std::string& tower)
{
    enter_({.type = tower});
}

void ChallengeDungeonMgr::openRanking()
{
    ranking({}, *this, [this](const TowerRanking& first) { openView(RANK, first); });
}

void ChallengeDungeonMgr::hear(const std::variant<TowerList, TowerRun>& told)
{
    // The type held in the variant picks the overload of `show`.
    std::visit([this](const auto& it) { show(it); }, told);
}

// A tower whose run is over holds him no longer.
void ChallengeDungeonMgr::show(TowerList list)
{
    // Looked up before `list` is moved away below, since the iterator points into it. The test for
    // `end` must stay first, as the others read the entry.
    const auto chosen = list.dnf_list.find(chooseType_);
    if (chosen == list.dnf_list.end() || chosen->second.open != 1 || chosen->second.attack == 1)
        chooseType_.clear();
    towers = std::move(list);
    // At midnight a smaller window may stand above it, and stays there.
    if (BaseView* entry = getView(ENTRY); entry && entry->visible())
        entry->show({});
    else
        openView(ENTRY);
    // `exchange` empties `newTop_` as it is handed over, so a new summit is celebrated once and
    // not with every later list.
    if (!newTop_.empty())
        game.scenes.openSeq(SUMMIT, std::exchange(newTop_, {}));
}

void ChallengeDungeonMgr::show(TowerRun told)
{
    // Must be read before `told` is moved into `run`.
    chooseType_ = told.type;
    run = std::move(told);
    if (getView(ENTRY))
        removeView(ENTRY);
    openView(MAIN);
}

// Use this to change `run`: the change works on a copy, and `run` is assigned once, when all of it
// is done.
void ChallengeDungeonMgr::changeRun(FunctionRef<void(TowerRun&)> change)
{
    TowerRun changed = run.get();
    change(changed);
    run = std::move(changed);
}

// Notes the result in `run` at once: the tasks look there before the server has told of the run anew.
void ChallengeDungeonMgr::fought(const TowerFloor& floor, bool won)
{
    // A defeat only counts against the retries; the floor's record stays as it is.
    if (!won)
        return changeRun([](TowerRun& it) { ++it.rev_num; });
    // Creates the floor's entry if there is none, after which `bolDnfLvMatch` answers true for it.
    changeRun([&](TowerRun& it) { it.dnf_info[floorKey(it.type, floor.lv)].dc_lv = floor.dc_lv; });
    if (floor.lv < getMaxLvByType(game.device.tables, run->type))
        return;
    chooseType_.clear();
    // `max_lv` still holds the best from before this battle, as only `dnf_info` was changed above.
    // With a top floor of 50, an earlier best of 49 makes a new summit and one of 50 does not.
    if (run->max_lv < floor.lv)
        newTop_ = run->type;
}

void ChallengeDungeonMgr::swept(const TowerSweep& sweep)
{
    // An answer without `max_lv` counts as having reached the best floor known so far.
    const int reached = sweep.max_lv.value_or(run->max_lv);
    Value info = writeRecord(sweep);
    // The floors gained, counted from where the run stands: from 12 to 30 gives 18. It is held at
    // 0 should `reached` be lower.
    info["num"] = std::max(0, reached - run->lv);
    if (reached >= getMaxLvByType(game.device.tables, run->type))
        chooseType_.clear();
    // Sent last, so that listeners already find the tower released if the top was reached.
    game.events.dispatchEvent({RAIDS_DNF_EVENT, {{"data", std::move(info)}}});
}

void ChallengeDungeonMgr::targetsTaken()
{
    changeRun([](TowerRun& it) { it.target_reward = 0; });
}

int ChallengeDungeonMgr::startingDifficulty() const
{
    // Prefers the difficulty noted for the run's present floor and falls back on `dc_lv_` if the
    // floor has no entry or its entry no difficulty. The clamp covers both sources.
    const auto last = run->dnf_info.find(floorKey(run->type, run->lv));
    const int chosen = last == run->dnf_info.end() ? dc_lv_ : last->second.dc_lv.value_or(dc_lv_);
    return std::clamp(chosen, easiestClimb, hardestClimb);
}

int ChallengeDungeonMgr::retriesLeft() const
{
    // The qualifier is needed: inside the class the plain name finds this method, which takes no
    // arguments.
    return vq::retriesLeft(game.device.tables, run->buy_num, run->rev_num);
}

std::optional<bool> ChallengeDungeonMgr::bolDnfLvMatch(const std::string& floorKey) const
{
    // Has three answers: nothing for a floor without an entry, false for an entry without a
    // difficulty, true for one with it. Callers must look at the value too, as an optional that
    // holds false still tests as true.
    const auto floor = run->dnf_info.find(floorKey);
    return floor == run->dnf_info.end() ? std::nullopt : std::optional(floor->second.dc_lv.has_value());
}

BattleRequest ChallengeDungeonMgr::battleFor(const TowerFloor& floor)
{
    // `floor.tower` must not be null here. `done` keeps its own copy of the floor, because it runs
    // only after the battle, when the caller's may be gone. Drops are granted for a win alone, but
    // `fought` hears of defeats as well.
    return {.order = {.battle_type = BattleType::pveDnf, .dc_lv = floor.dc_lv, .map_id = floor.tower->scene},
            .rule =
                [](Ledger& me, auto&, const BattleServerResult& result) {
                    if (result.won())
                        me.grant(dropsOf(result));
                },
            .done = [this, floor](auto&, const BattleServerResult& result) { fought(floor, result.won()); },
            .mayFightAgain =
                [this] {
                    if (retriesLeft() == 0)
                        game.prompts->showMsg("dungeons_no_retry");
                    return retriesLeft() > 0;
                },
            .back = [this] { openDungeonEntryView(); }};
}

void ChallengeDungeonMgr::playVideo(const OfFloor& floor, const std::string& kind)
{
    // The tower may be missing from the table; the playback then gets an empty map id.
    const TowerRow* tower = game.device.tables.get<TowerRow>().find(floor.dnf_type);
    game.get<UserBattleMgr>().pkPlayBack(
        {.battle_type = BattleType::pveDnf,
         .map_id = tower ? tower->scene : "",
         .back = [this] { openDungeonEntryView(); }},
        std::to_string(floor.lv),
        {{"lv", floor.lv}, {"dnf_id", floor.dnf_type}, {"video_type", kind}, {"battle_type", BattleType::pveDnf}});
}

}
