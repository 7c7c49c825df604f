/*
 * Lets the player choose weak points and then raids them one after another on the map. The first
 * window fills raids_.chosen in IslandRaidsMgr, and the second takes a copy of it when it is made,
 * so the choice has to be complete before the run opens. The run is a chain of callbacks: next,
 * march, the fight at the point, fought, the march home, and next again. Pausing holds that chain
 * between two points. Leaving the view clears the march and the routes from the map.
 */
#include "formation/model/formation_mgr.h"
#include "island/model/island_mgr.h"
#include "island/model/raids_mgr.h"
#include "island/view/map/island_map.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "ui/icons/player_head.h"
#include "ui/lists/list.h"
#include "ui/tips/tips.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// Whom the army is to raid by itself: all who are weak enough, with what they have.
class ResAutoAttackSelectView final : public View
{
public:
    explicit ResAutoAttackSelectView(Game& its) : View(its, "island_raids"), raids_(its.get<IslandRaidsMgr>()) {}

    void build() override
    {
        button("help").onClicked([this] { showTips(button("help"), std::string_view("AUTO_CHALLENGE_tips4")); });
        button("formation").onClicked([this] { game.get<FormationMgr>().toOpenView(FormationPath::eFormationNor); });
        // Disabled until the targets have come and showCount finds at least one of them chosen.
        button("go").setIsEnabled(false).onClicked([this] { sweep(); });
        raids_.rush({}, *this, [this](auto&) { showTargets(); });
    }

private:
    using Target = std::pair<std::string, RaidTarget>;
    using Amount = Items::value_type;

    void showTargets()
    {
        const RaidList& told = raids_.targets;
        label("empty").visible(told.list.empty());
        label("power").tr("AUTO_CHALLENGE_tips3", told.my_sword);
        std::vector<Target> targets(told.list.begin(), told.list.end());
        // The weakest level comes first. The sort is stable, so points of equal level keep the
        // order of the list.
        std::ranges::stable_sort(targets, {}, [](const Target& it) { return it.second.lv; });
        list("targets").show(targets, [this](ListRow& row, const Target& it) { showTarget(row, it); });
        list("soldiers")
            .show(std::vector(told.soldier.begin(), told.soldier.end()),
                  [](ListRow& cell, const std::pair<const std::string, int>& it) {
                      cell.picture("soldier").picture("avatar_S" + it.first);
                      cell.label("number").plain(std::to_string(it.second));
                  });
        showCount();
    }

    void showTarget(ListRow& row, const Target& it)
    {
        const auto& [point, target] = it;
        // The ticks live in the manager, not in the row, so a row that is filled anew shows the
        // right state and the run can read the choice later.
        row.part<QECheckBoxGroup>("chosen")
            .setCheckedAt(0, raids_.chosen.contains(point))
            .onSelectChanged(row, [this, point](int, bool chosen) {
                if (chosen)
                    raids_.chosen.insert(point);
                else
                    raids_.chosen.erase(point);
                showCount();
            });
        // Guards are told from lords by their name alone. Picture and head are both filled, and
        // this decides which of the two is seen.
        const bool isLord = target.name != RaidTarget::guards;
        row.picture("place").visible(!isLord);
        showPlace(game, row.picture("place"), point, 76);
        row.part<QEPlayerHead>("head").show(game, target).visible(isLord);
        row.label("name").plain(isLord ? target.name : tr("island_fI"));
        row.label("power").plain(std::to_string(target.sword));
        row.list("loot").show(std::vector(target.reward.begin(), target.reward.end()),
                              [](ListRow& cell, const Amount& loot) {
                                  cell.picture("icon").picture(loot.first + "_28_28");
                                  cell.label("amount").plain(convertNumber(double(loot.second)));
                              });
    }

    void showCount()
    {
        label("count").tr("AUTO_CHALLENGE_tips2", raids_.chosen.size(), raids_.targets->list.size());
        button("go").setIsEnabled(!raids_.chosen.empty());
    }

    // Whoever attacks a lord gives up his own protection.
    void sweep()
    {
        // Looks the point up in the list that was told, so a chosen point has to be in it.
        const auto isLord = [this](const std::string& point) {
            return raids_.targets->list.at(point).name != RaidTarget::guards;
        };
        // He is asked only if he has protection to lose and at least one chosen point belongs to a
        // lord. Against guards alone, or without protection, the raids begin at once.
        if (!game.get<ResIslandMgr>().isProtected() || std::ranges::none_of(raids_.chosen, isLord))
            return begin();
        askToConfirm(game, {.text = "Territory_defense_5"}, *this, [this] { begin(); });
    }

    void begin()
    {
        raids_.openView(IslandRaidsMgr::runView);
        closeView();
    }

    IslandRaidsMgr& raids_;
};

// The army goes from one chosen point to the next: there, a battle that nobody watches, and back. A defeat ends it, and
// so does the player.
class ResAutoBattleUIView final : public View
{
public:
    // left_ shrinks with each battle while all_ keeps the number at the start. all_ is read from
    // left_, so left_ must stay declared before it.
    explicit ResAutoBattleUIView(Game& its)
        : View(its, "island_raids_run"), raids_(its.get<IslandRaidsMgr>()), left_(raids_.chosen), all_(left_.size())
    {
    }

    void build() override
    {
        button("back").onClicked([this] { closeView(); });
        button("pause").onClicked([this] { pause(true); });
        button("resume").onClicked([this] { pause(false); });
        showProgress();
    }

protected:
    void onEnter() override
    {
        View::onEnter();
        // All routes are drawn as planned first, and next then marks the first as under way. The
        // other order would paint over that mark.
        for (const std::string& point : left_)
            if (ResIslandMap* land = map())
                land->showRoute(point, ResIslandMap::Route::planned);
        next();
    }

    // Runs however the view ends, by defeat, by the button or after the last point, so the map
    // doesn't keep its army or routes.
    void onExit() override
    {
        if (ResIslandMap* land = map()) {
            land->removeMarch();
            land->removeRoutes();
        }
        View::onExit();
    }

private:
    ResIslandMap* map() const { return ResIslandMap::current(game); }

    void pause(bool rests)
    {
        paused_ = rests;
        button("pause").visible(!rests);
        button("resume").visible(rests);
        // Only a step that next has really held back is made up for. Pausing and resuming during a
        // march leaves waits_ false, so no second march starts beside the first.
        if (!rests && std::exchange(waits_, false))
            next();
    }

    void showProgress() { part<QERichText>("progress").tr("AUTO_CHALLENGE_tips9", all_ - left_.size(), all_); }

    // The army sets out, and the map goes along.
    void next()
    {
        // A pause doesn't halt an army on its way. It takes effect here, before the next point.
        if (paused_) {
            waits_ = true;
            return;
        }
        // No points left, no map, or a point that the map doesn't know all give null, and the run
        // ends.
        const ResBuildBase* point = left_.empty() || !map() ? nullptr : map()->getBuildInfoById(*left_.begin());
        if (!point)
            return closeView();
        // Kept as a member because later steps still need the point after fought has erased it
        // from left_.
        point_ = *left_.begin();
        map()->showRoute(point_, ResIslandMap::Route::underWay);
        // On arrival the fight is played on the map, and when that is over the raid is sent. Its
        // result goes to fought.
        march(map()->castle().pos(), point->pos(), [this] {
            map()->addAutoFencingAction(
                point_, tied([this] { raids_.raid(point_, *this, [this](std::optional<bool> won) { fought(won); }); }));
        });
    }

    void march(Vec2 from, Vec2 to, std::function<void()> then)
    {
        map()->lookAt(from);
        map()->addMarchActionByPos(from, to, tied(std::move(then)));
        // The view travels evenly for as long as the march takes: 350 units at a speed of 70 are 5
        // seconds. Without the even pace it would not stay with the army.
        map()->lookAt(to, {.seconds = distance(from, to) / armySpeed, .even = true});
    }

    // The map may call back when this view has gone.
    std::function<void()> tied(std::function<void()> step)
    {
        // The step is dropped if the view or the map has gone, which is why the steps passed
        // through here use map() without a check of their own.
        return [view = Weak<ResAutoBattleUIView>(this), step = std::move(step)] {
            if (view && view->map())
                step();
        };
    }

    void fought(std::optional<bool> won)
    {
        // No value means that the raid gave no result, which is not a defeat: the run closes
        // without a verdict.
        if (!won || !map())
            return closeView();
        left_.erase(point_);
        showProgress();
        showVerdict(*won);
        // If the point is no longer on the map, the march starts and ends at the castle, so the
        // step after it still comes.
        const ResBuildBase* point = map()->getBuildInfoById(point_);
        const Vec2 home = map()->castle().pos();
        march(point ? point->pos() : home, home, [this, won] {
            map()->removeMarch();
            // Won with points left leads to next, where a pause may hold it. A defeat or the last
            // point closes the view, paused or not.
            map()->showRoute(point_, ResIslandMap::Route::none);
            *won && !left_.empty() ? next() : closeView();
        });
        if (*won)
            tellLoot();
    }

    void tellLoot()
    {
        if (const Items loot = raids_.promisedAt(point_); !loot.empty())
            game.prompts->showMsg(lootText(loot));
    }

    void showVerdict(bool won)
    {
        Node& verdict = add<Node>().pos(size().width / 2, size().height * 0.62f);
        verdict.add<Sprite>(won ? "battle_result_flag_win" : "battle_result_flag_lose").setScale(0.8f);
        verdict.add<QELabel>(TextOptions{.text = won ? "island_won" : "island_lost", .size = "qe_30", .face = "title"})
            .pos(0, 8);
        // The loop runs only after a victory. The stars stand at -62, 0 and 62, start after 0, 0.2
        // and 0.4 seconds, and the middle one is higher and larger.
        for (int star = 0; won && star < 3; ++star) {
            Node& it = verdict.add<Sprite>("dungeon_win_star").pos(float(star - 1) * 62, star == 1 ? 96.0f : 78.0f);
            it.setScale(0).run(sequence(wait(0.2 * star), scaleTo(0.25, star == 1 ? 0.8f : 0.6f)));
        }
        verdict.run(sequence(wait(2), removal()));
    }

    // It has to match the map's marching speed, or the view would arrive before or after the army.
    static constexpr double armySpeed = 70; // as the map lets it march

    IslandRaidsMgr& raids_;
    std::set<std::string> left_;
    const std::size_t all_;
    std::string point_;
    bool paused_ = false, waits_ = false;
};

}

// Both windows are opened through IslandRaidsMgr by its own names, and the target leads to the
// choice, not to the run.
void registerAutoRaids(Features& features)
{
    features.manager<IslandRaidsMgr>();
    features.view<ResAutoAttackSelectView>(IslandRaidsMgr::selectView);
    features.view<ResAutoBattleUIView>(IslandRaidsMgr::runView);
    features.target("view_isl_auto",
                    [](Game& game, const Value&) { game.get<IslandRaidsMgr>().openView(IslandRaidsMgr::selectView); });
}

}
