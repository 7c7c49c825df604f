/*
 * Puts small island widgets on the overlay: medals, the day's victories, the defence formation and
 * the time of protection. In build each one ties its buttons to a route or a manager, and those
 * with numbers bind to facts of ResIslandMgr, so a change in the model redraws them without a call
 * from outside. The medal count last shown is kept in that manager and not in the view.
 * registerIslandOverlay makes them known by name.
 */
#include "formation/model/formation_mgr.h"
#include "island/model/island_mgr.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "ui/notices/show_msg.h"
#include "ui/tips/tips.h"
#include "ui/view.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/countdown.h"

// What the overlay shows on the islands only.

namespace vq
{

namespace
{

constexpr auto challenge = "island_challenge", tasks = "res_island_task", protection = "res_island_protection";

// The player's medals, beside his power.
class MedalCounter final : public View
{
public:
    explicit MedalCounter(Game& its) : View(its, "island_medals") {}

    void build() override
    {
        ResIslandMgr& islands = game.get<ResIslandMgr>();
        islands.island.medal.bind(*this, [this, &islands](std::int64_t medals) {
            auto& number = part<QEAtlasNum>("medals").number(medals);
            // The new count is stored before the comparison, so one gain is shown once, even when
            // the view is built anew. With 100 remembered and 120 arriving, 20 is shown as gained.
            // A first count, with nothing remembered, and a drop show no gain.
            if (const auto before = std::exchange(islands.shownMedals, medals); before && *before < medals)
                showGainOf(number, medals - *before);
        });
        button("more").onClicked([this] { game.routes.goTo(challenge); });
        part<Node>("purse").onClick([this](const Touch&) { game.routes.goTo(challenge); });
    }
};

// The day's victories, with the chests that they open, and the way to the day's tasks.
class DailyVictories final : public View
{
public:
    explicit DailyVictories(Game& its) : View(its, "island_victories"), islands_(its.get<ResIslandMgr>()) {}

    void build() override
    {
        button("tasks").onClicked([this] { game.routes.goTo(tasks); });
        game.controls.registerControlID("messages", {.ctrl = &part<Node>("messages")});
        button("help").onClicked([this] { showTips(button("help"), std::string_view("world_task_tips5")); });
        // The written value is ignored, because the bar is worked out afresh from the whole game.
        // The lambda is generic so that facts of different types can be followed.
        const auto follow = [this](const auto& fact) { fact.bindWrites(*this, [this](const auto&) { refresh(); }); };
        follow(islands_.day.win_times), follow(islands_.day.task_state), follow(islands_.island.medal);
        // Draws the first state, which must not wait for one of the facts to be written.
        refresh();
    }

private:
    void refresh() { part<ScoreBar>("bar").show(dailyVictories(game)); }

    ResIslandMgr& islands_;
};

// Who defends the castle when others come.
class DefenceButton final : public View
{
public:
    explicit DefenceButton(Game& its) : View(its, "island_defence") {}

    void build() override
    {
        button("open").onClicked([this] { game.get<FormationMgr>().toOpenView(FormationPath::eFormationDefence); });
    }
};

// How long nobody may attack the player, and the way to more of that.
class TerritoryDefenceButton final : public View
{
public:
    explicit TerritoryDefenceButton(Game& its) : View(its, "island_protection") {}

    void build() override
    {
        button("open").onClicked([this] { game.routes.goTo(protection); });
        game.get<ResIslandMgr>().island.end_safe_time.bind(*this, [this](std::int64_t until) { showTime(until); });
    }

private:
    void showTime(std::int64_t until)
    {
        // A time equal to now counts as over. That is why the countdown can end with showTime(0):
        // zero lies before the present and leads to the "off" label.
        const bool runs = until > game.books.now();
        label("off").visible(!runs);
        part<QECountdown>("left").visible(runs);
        if (runs)
            part<QECountdown>("left").until(game.serverTime, double(until), [this] { showTime(0); });
    }
};

}

void registerIslandOverlay(Features& features)
{
    features.view<MedalCounter>("app.View.resIsland.MedalCounter");
    features.view<DailyVictories>("app.View.resIsland.DailyVictories");
    features.view<DefenceButton>("app.View.resIsland.DefenceButton");
    features.view<TerritoryDefenceButton>("app.View.resIsland.TerritoryDefenceButton");
}

}
