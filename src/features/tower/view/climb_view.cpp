/*
 * Shows the run that ChallengeDungeonMgr holds and turns the player's taps into battles,
 * purchases, sweeps and surrender. DungeonMainView::show builds the stairs and then calls
 * refreshData, which fills the panel for one floor and ends in refreshBuyTimes; a tap on a landing
 * or a difficulty enters again at refreshData. A write to the run refreshes just the retries and
 * the buttons. A sweep goes through DungeonRaidsView, which asks the server, plays the rows of
 * sweptFloors, stops at boxes and at last closes both windows.
 */
#include "bag/model/gained.h"
#include "campaign/view/campaign.h"
#include "formation/model/formation_mgr.h"
#include "scene/effects.h"
#include "scene/figure.h"
#include "tower/model/tower_mgr.h"
#include "tower/view/tower.h"
#include "ui/icons/player_head.h"
#include "ui/lists/claimable_row.h"
#include "ui/lists/result_roll.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/widgets/atlas_num.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// One floor of the stairs: its leader on his landing, the stars that he was beaten for, the lords who have come so
// far, and while he is chosen the way to the videos.
class DungeonMonster final : public Node, public Parts
{
public:
    // won is the number of floors won in this run. With won = 3, floors 1 to 3 show as beaten, 4
    // is the next to fight, and 5 is grey with its box still standing.
    DungeonMonster(Game& game, const TowerFloor& floor, const FloorRecord& record, int won,
                   std::function<void()> tapped)
        : Parts(this), lv(floor.lv), hasVideo_(record.video == 1)
    {
        addLayout(game, *this, "tower_floor");
        name(fmt::format("floor{}", lv));
        figure().costume("M" + floor.boss_id).face(Facing::front);
        if (lv > won + 1)
            for (const char* grey : {"plate", "leader"})
                part<Node>(grey).filter(lockedLook());
        label("number").setString(tr("word_theNumber", lv));
        part<Node>("beaten").visible(lv <= won);
        picture("box").visible(lv % floorsABox == 0 && lv > won);
        part<Node>("tap").onClick([tapped = std::move(tapped)](const Touch&) { tapped(); });
        // The handler outlives the constructor's arguments, so it keeps its own copy of the
        // tower's id and the floor.
        button("video").onClicked([&game, at = OfFloor{floor.tower->id(), lv}] {
            game.get<ChallengeDungeonMgr>().openView(ChallengeDungeonMgr::VIDEO, at);
        });

        // The difficulty doubles as the number of stars. A floor without a record of a win gets
        // none, and a figure out of range can't draw more than three.
        const int stars = std::clamp(record.dc_lv.value_or(0), 0, hardestClimb);
        for (int i = 0; i < stars; ++i)
            part<Node>("stars").add<Sprite>("star").size(30, 30).pos(centred(i, stars, 30), 0);
        const int lords = std::min(int(record.group.size()), 4);
        for (int i = 0; i < lords; ++i) {
            auto& head = part<Node>("group").add<QEPlayerHead>(QEPlayerHead::Options{.round = true});
            head.show(game, record.group[std::size_t(i)]).size(38, 38).pos(centred(i, lords, 40), 0);
            head.onClick([&game](const Touch&) { game.prompts->showMsg("word_notOpen"); });
        }
    }

    const int lv;

    // refreshData calls this on each landing, so choosing one floor also puts the others to rest
    // and hides their video buttons.
    void setPlaying(bool playing)
    {
        playing ? figure().loop("stand") : figure().hold("stand");
        picture("shine").visible(playing);
        button("video").visible(playing && hasVideo_);
    }

private:
    // Offsets lie evenly around zero: three at step 30 stand at -30, 0 and 30, two at -15 and 15.
    static float centred(int index, int count, float step) { return step * (float(index) - float(count - 1) / 2); }
    Figure& figure() const { return part<Figure>("leader"); }

    bool hasVideo_;
};

// Inside a tower: four floors of its stairs, and beside them what the chosen one asks and pays at each difficulty.
// From here the player fights, buys retries, sweeps and gives up. It closes to the list of towers.
class DungeonMainView final : public View
{
public:
    explicit DungeonMainView(Game& its) : View(its, "tower_climb"), towers_(its.get<ChallengeDungeonMgr>()) {}

    void build() override;
    void show(const ViewArgs&) override;

private:
    bool onCloseView() override;

    Tables& tables() const { return game.device.tables; }
    const TowerRun& climb() const { return towers_.run.get(); }
    // Once the whole tower is won this lies one above the top, so whoever looks the floor up has
    // to limit it or rule that case out first.
    int nextFloor() const { return climb().lv + 1; }

    void showStairs();
    void refreshData(int floor);
    void showDifficulties();
    void refreshBuyTimes();
    void challenge();
    void showTipsBuyRetryTimes();
    void giveUp();
    void sweep();

    ChallengeDungeonMgr& towers_;
    // Points at nodes that belong to the landings. showStairs empties it when it removes them.
    std::vector<DungeonMonster*> monsters_;
    // shown_ is the floor in the panel, which may be one already won or one still out of reach; a
    // battle goes to nextFloor() regardless.
    int dc_lv_ = hardestClimb, shown_ = 1;
};

void DungeonMainView::build()
{
    for (int difficulty = easiestClimb; difficulty <= hardestClimb; ++difficulty)
        button(fmt::format("difficulty{}", difficulty)).onClicked([this, difficulty] {
            // The manager is told too, since startingDifficulty may fall back on this choice at
            // the next opening. The panel then returns to the next floor, even if another one was
            // chosen.
            towers_.setLastDCLV(dc_lv_ = difficulty);
            refreshData(nextFloor());
        });
    button("challenge").onClicked([this] { challenge(); });
    game.controls.registerControlID("btn_tower_challenge", {.ctrl = &button("challenge")});
    button("buy").onClicked([this] { showTipsBuyRetryTimes(); });
    button("give_up").onClicked([this] { giveUp(); });
    button("sweep").onClicked([this] { sweep(); });
    label("rules").onClick([this](const Touch&) { showRules(game, {"dungeons_condition_tips"}); });
    // Buying a retry changes the run while this window is open. Stairs, stars and the number of
    // battles are not redrawn here; that takes a new show.
    towers_.run.bindWrites(*this, [this](const TowerRun&) { refreshBuyTimes(); });
}

void DungeonMainView::show(const ViewArgs&)
{
    const TowerRow& tower = tables().get<TowerRow>().at(climb().type);
    setTitleName(towerName(climb().type));
    picture("hall").color(colorOf(tower.light));
    label("stars").plain(named("dungeons_tips38", climb().star_num));
    label("battles").setString(tr("dungeons_battles", climb().challenge_times));
    // Difficulty and stairs have to be set before refreshData, which reads dc_lv_ and marks the
    // chosen one among monsters_.
    dc_lv_ = towers_.startingDifficulty();
    showStairs();
    refreshData(nextFloor());
}

bool DungeonMainView::onCloseView()
{
    towers_.openTowerList();
    // False lets the window close; DungeonRaidsView returns true to stay open.
    return false;
}

// Of more floors than there are landings, the highest are left out.
void DungeonMainView::showStairs()
{
    // Sorted by number, because the run's text keys would put floor 10 before floor 9. The records
    // are only pointed at, so the run must not change until the stairs stand.
    std::map<int, const FloorRecord*> floors;
    for (const auto& [key, record] : climb().dnf_info)
        if (key.starts_with("DG"))
            floors[lastNumberOf(key)] = &record;
    // The member is emptied before the nodes go, so it never holds a removed one.
    for (DungeonMonster* monster : std::exchange(monsters_, {}))
        monster->removeNow();
    for (const auto& [number, record] : floors) {
        // The easiest difficulty serves here because a landing uses only the tower, the number and
        // the leader, which are the same at all three.
        const auto floor = getLvInfo(tables(), climb().type, number, easiestClimb);
        if (!floor || monsters_.size() == TowerRun::floorsShown)
            continue;
        // Numbered by the landings filled so far, so a floor that the tower doesn't have leaves no
        // gap.
        Node& landing = part<Node>(fmt::format("landing{}", monsters_.size() + 1));
        monsters_.push_back(&landing.add<DungeonMonster>(game, *floor, *record, climb().lv,
                                                         [this, lv = floor->lv] { refreshData(lv); }));
    }
}

void DungeonMainView::refreshData(int number)
{
    // In a tower of 20 floors that is fully won the next floor would be 21; the panel then stays
    // at 20, and the lookup below finds its floor.
    shown_ = std::min(number, getMaxLvByType(tables(), climb().type));
    const TowerFloor floor = getLvInfo(tables(), climb().type, shown_, dc_lv_).value();
    for (DungeonMonster* monster : monsters_)
        monster->setPlaying(monster->lv == shown_);
    label("floor").setString(tr("word_theNumber", shown_));
    part<QEAtlasNum>("power").number(floor.power);
    label("hero").setString("word_" + recommendedHero(tables(), floor));
    Items rewards = floor.reward;
    // The box is not part of the floor's own reward, so its icon is added here for floors 5, 10
    // and so on.
    if (shown_ % floorsABox == 0)
        rewards["DBOX1"] = 1;
    Node& icons = part<Node>("rewards");
    const float width = showRewardIcons(icons, rewards);
    icons.pos(part<Node>("rewards_middle").pos() - Vec2{width / 2, 0});
    showDifficulties();
    // refreshBuyTimes can only switch this button on. Switching it off here first means that, with
    // all purchases used, it goes dead at the next choice of a floor.
    button("buy").setIsEnabled(false);
    refreshBuyTimes();
}

void DungeonMainView::showDifficulties()
{
    for (int difficulty = easiestClimb; difficulty <= hardestClimb; ++difficulty) {
        QEButton& tab = button(fmt::format("difficulty{}", difficulty));
        tab.setScale(difficulty == dc_lv_ ? 1 : 0.8f).color(colorOf(difficulty == dc_lv_ ? "white" : "#a89c90"));
        if (difficulty == dc_lv_)
            picture("chosen").pos(tab.pos());
    }
}

// Right after the last purchase the button still answers, to say why there are no more.
void DungeonMainView::refreshBuyTimes()
{
    if (climb().buy_num < towerRules(tables()).buy_num)
        button("buy").setIsEnabled(true);
    const int left = towers_.retriesLeft();
    label("retries").plain(named("word_revivalTimes", left));
    label("retries").color(colorOf(left > 0 ? "brown" : "red"));
    // With floor 4 next, floor 2 counts as won and hides the ways to fight. Floor 5 shows them,
    // but its challenge button stays off, as it does on floor 4 without retries.
    const bool isWon = shown_ < nextFloor();
    part<Node>("ways").visible(!isWon);
    label("defeated").visible(isWon);
    button("challenge").setIsEnabled(shown_ == nextFloor() && left > 0);
}

void DungeonMainView::challenge()
{
    // The button works only while the shown floor is the next one, which can't be so above the
    // top, so the floor exists. The battle and the enemy's formation are both made from it and
    // have to match.
    const TowerFloor floor = getLvInfo(tables(), climb().type, nextFloor(), dc_lv_).value();
    game.get<FormationMgr>().toOpenView(FormationPath::eDungeonPre,
                                        {.battle = towers_.battleFor(floor),
                                         .enemy = enemyFormationOf(tables(), hostOf(tables(), floor), floor.power)});
}

void DungeonMainView::showTipsBuyRetryTimes()
{
    const int most = towerRules(tables()).buy_num;
    if (climb().buy_num >= most)
        return game.prompts->showMsg("msg_code_804");
    // Price and counts are read when the offer is called, not when it is made, so each call
    // reflects the purchases up to then. With coefficients 20 and 10, the third retry costs 20 +
    // 10 * 2 = 40.
    const auto offer = [this, most] {
        const int bought = climb().buy_num, price = retryPrice(tables(), bought);
        return Spending{.num = price,
                        .tips = tr("dungeons_increase", price),
                        .promptKey = "dungeon_retry",
                        .moreTips = tr("dungeons_bought_today", bought, most),
                        .about = towers_.retriesLeft(),
                        .viewId = ChallengeDungeonMgr::USE_DIAMOND};
    };
    spendDiamonds(game, offer, *this, [this] { towers_.buyTimes(); });
}

void DungeonMainView::giveUp()
{
    askToConfirm(game, {.text = "dungeons_tips48", .type = MsgBoxType::eQuery}, *this,
                 [this] { towers_.giveUpDNF({}, *this, [this](const NoAnswer&) { closeView(); }); });
}

void DungeonMainView::sweep()
{
    // A sweep only repeats floors won in earlier runs. With a best of 0 there are none yet;
    // otherwise this run has already come level with the best.
    if (climb().max_lv <= climb().lv)
        return game.prompts->showMsg(climb().max_lv == 0 ? "dungeons_tips47" : "dungeons_no_sweep");
    towers_.openView(ChallengeDungeonMgr::RAIDS);
}

// Sweeps the tower up to the player's best floor and unrolls what each has paid. Every box waits a moment for him to
// open it. Once begun it can't be closed; at its end it closes the tower too.
class DungeonRaidsView final : public View
{
public:
    explicit DungeonRaidsView(Game& its) : View(its, "tower_sweep"), towers_(its.get<ChallengeDungeonMgr>()) {}

    void build() override
    {
        const int best = towers_.run->max_lv;
        part<QERichText>("head").setString(tr("dungeons_tips30", best, best));
        button("sweep").onClicked([this] { requestDataFromServer(); });
        button("open").onClicked([this] { openBox(); });
        fadeForever(picture("waiting"), 1.2, 150);
    }

private:
    static constexpr int boxSeconds = 3, countdownTag = 1;

    // What the server pays is to be seen, so it stays from the request on.
    bool onCloseView() override { return sweeping_; }

    // Locks both the button and the frame's cross, while onCloseView covers the other ways of
    // closing.
    void setSweeping(bool sweeping)
    {
        sweeping_ = sweeping;
        button("sweep").setIsEnabled(!sweeping);
        button("frame_close").visible(!sweeping);
    }

    void requestDataFromServer()
    {
        setSweeping(true);
        // The last callback unlocks the window again, so that a request without a result doesn't
        // leave the player shut in.
        towers_.rushDnf(
            {towers_.run->type}, *this, [this](const TowerSweep& sweep) { unroll(sweep); },
            [this] { setSweeping(false); });
    }

    void unroll(const TowerSweep& sweep)
    {
        std::vector<ResultRoll::Entry> entries;
        // The rows start above the run's lv, so the run must still be the one from before the
        // sweep. From lv 3 to 6 they are 4, 5, the box of 5, and 6.
        for (const SweptFloor& row : sweptFloors(game.device.tables, towers_.run.get(), sweep)) {
            entries.push_back({.title = row.isBox ? tr("dungeons_tips43") : tr("word_theNumber", row.floor),
                               .items = row.item,
                               .stressed = row.isBox});
            if (row.isBox)
                entries.back().pause = [this, items = row.item](std::function<void()> goOn) {
                    // The roll stands still until goOn is called. It is kept with a copy of the
                    // items, since the rows are gone once this loop ends.
                    box_ = items, goOn_ = std::move(goOn);
                    offerBox(boxSeconds);
                };
        }
        picture("waiting").visible(false);
        part<ResultRoll>("roll").play(std::move(entries), [this] { finish(); });
    }

    void showBoxButton(bool shown)
    {
        part<Node>("box").visible(shown);
        button("sweep").visible(!shown);
    }

    void offerBox(int seconds)
    {
        // Called with 3, 2, 1 and 0, a second apart; at 0 the box opens without a tap.
        if (seconds == 0)
            return openBox();
        showBoxButton(true);
        label("countdown").setString(tr("dungeons_tips33", tr("word_timeTips5", seconds)));
        performWithDelay([this, seconds] { offerBox(seconds - 1); }, 1, countdownTag);
    }

    // The roll goes on when the popup has left, so that no countdown runs out behind it.
    void openBox()
    {
        // After a tap the countdown is still running and would come back to show the button for a
        // box already opened.
        stop(countdownTag);
        showBoxButton(false);
        // Taking goOn_ out leaves it empty, so a second call for the same box neither shows the
        // reward again nor moves the roll on twice.
        if (goOn_)
            showRewards(game, {box_}, *this, std::exchange(goOn_, {}));
    }

    void finish()
    {
        game.prompts->showMsg("word_completeSweep");
        // Has to come before closeView, as onCloseView would still refuse. The sweep button stays
        // off, since nothing is left to ask for.
        sweeping_ = false;
        // The tower's window may be gone already, hence the check. Closing it opens the list of
        // towers.
        if (BaseView* tower = towers_.getView(ChallengeDungeonMgr::MAIN))
            tower->closeView();
        closeView();
    }

    ChallengeDungeonMgr& towers_;
    bool sweeping_ = false;
    Items box_;
    // Filled only while a box waits to be opened.
    std::function<void()> goOn_;
};

}

void registerTowerClimb(Features& features)
{
    // The manager opens both windows by these keys, so the names here and in openView have to be
    // the same constants.
    features.view<DungeonMainView>(ChallengeDungeonMgr::MAIN);
    features.view<DungeonRaidsView>(ChallengeDungeonMgr::RAIDS);
}

}
