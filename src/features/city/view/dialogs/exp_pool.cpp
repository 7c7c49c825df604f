/*
 * Lets the player pour stored experience into heroes. A touch on a row leads to pour, which checks
 * the limits and sends one request at a time, and a success leads to celebrate, which sends stars
 * and raises the figures when they arrive. The screen therefore keeps its own copy of each hero's
 * level and experience in shown_, apart from the real ones in heroes_. The order of the rows is
 * fixed when the window is built, since a row's key is its place in order_.
 */
#include "city/rules/works.h"
#include "city/view/dialogs/dialog.h"
#include "core/exp_levels.h"
#include "hero/model/hero_mgr.h"
#include "ui/icons/icon.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/rich_text.h"

#include <random>

namespace vq
{

namespace
{

// The spring of experience and the heroes beside it. A tap on a hero pours once, a held finger again and again.
class UnitingView final : public CityDialog
{
public:
    explicit UnitingView(Game& its) : CityDialog(its, "exp_pool"), heroes_(its.get<HeroMgr>().heroes.had) {}

    void build() override
    {
        city.viewExpPool();
        std::vector<std::string> ids;
        for (const auto& [id, hero] : heroes_) {
            ids.push_back(id);
            shown_[id] = {hero.lv, hero.exp};
        }
        // Highest level first. The stable sort keeps heroes of equal level in the order of their
        // ids' arrival.
        std::ranges::stable_sort(ids, std::greater(), [this](const std::string& id) { return shown_[id].lv; });
        order_ = ids;
        list("heroes").show(ids, [this](ListRow& row, const std::string& id) { fill(row, id); });
        label("empty").visible(ids.empty());
        // The pool's figures are read again each second, so they move on even when no change is
        // announced.
        schedule([this] { redraw(); }, 1);
        redraw();
    }

private:
    // How far a hero has come on the screen, where he rises only when the stars have reached him.
    struct Shown {
        int lv = 1;
        std::int64_t exp = 0;
    };

    const Table<HeroLevel>& levels() const { return game.device.tables.get<HeroLevel>(); }
    ListRow* rowOf(const std::string& id)
    {
        // The position in order_ serves as the list's key, and the press handler reads it back the
        // same way. Sorting order_ anew while the rows stand would pour into the wrong hero.
        return list("heroes").getItem(std::to_string(std::ranges::find(order_, id) - order_.begin()));
    }

    void redraw() override
    {
        const ExpPool pool = city.town().expPool();
        // The speed is per second. A share of 1 gives the plain rate, and pool.bonus gives the
        // extra alone.
        const auto hourly = [&](double share) { return convertNumber(std::round(pool.speed * share * 3600)) + "/h"; };
        // A pool without a limit is drawn empty, which also avoids a division by zero.
        part<QEExpWater>("water").setRate(pool.exp_limit > 0 ? float(pool.produce) / float(pool.exp_limit) : 0);
        label("held").plain(convertNumber(double(pool.produce)) + "/" + convertNumber(double(pool.exp_limit)));
        part<QERichText>("limit").setString(named("practice_upperLimit", convertNumber(double(pool.exp_limit))));
        part<QERichText>("speed").setString(named("word_add_exp_speed", hourly(1)) +
                                            (pool.bonus > 0 ? coloured("darkgreen", " +" + hourly(pool.bonus)) : ""));
    }

    void fill(ListRow& row, const std::string& id)
    {
        showProgress(row, id);
        row.label("name").tr("hero_name_" + id);
        row.picture("flash").opacity(0);
        // A row can be filled more than once, but its touch layer is added a single time. That is
        // why the handler asks for the row's key when pressed and doesn't keep the id.
        if (row.child("press"))
            return;
        Node& press = row.add<Node>().name("press").size(row.size()).anchor(0, 0).swallowTouch(false);
        press.onTouch([this](Touch& touch) {
            // A new touch clears dry_, while the later phases of the same touch leave it as it
            // was.
            dry_ = dry_ && !touch.began();
            return false;
        });
        press.onLongClick([this, &row] { pour(order_.at(std::stoul(row.key()))); });
    }

    void showProgress(ListRow& row, const std::string& id)
    {
        // Reads the copy on the screen, so a redrawn row doesn't give away a rise before the stars
        // land.
        const Shown& hero = shown_[id];
        const LevelProgress progress = getCurrentLevelExp(levels(), hero.lv, hero.exp);
        row.part<QEIcons>("head").show({.id = id});
        row.label("level").tr("city_level", hero.lv);
        auto& bar = row.part<QEProgressBar>("exp");
        bar.updateScale(progress.rate());
        bar.label().plain(convertNumber(double(progress.learned)) + "/" + convertNumber(double(progress.span)));
    }

    void pour(const std::string& id)
    {
        // A held finger calls this repeatedly. Calls are dropped while a request is on its way, or
        // once this touch has emptied the pool.
        if (pouring_ || dry_)
            return;
        const Town town = city.town();
        const Hero& hero = *heroes_.find(id);
        const std::int64_t pool = town.expPool().produce;
        if (hero.lv >= int(levels().size()))
            return game.prompts->showMsg("exp_tips1");
        if (hero.lv >= town.lordLv)
            return game.prompts->showMsg("practice_heroClassMAX");
        const std::int64_t amount = pourAmount(levels(), hero.lv, hero.exp, pool);
        // This pour empties the pool. What the pool makes afterwards is poured only at a new touch.
        dry_ = amount == pool;
        // With an empty pool, amount and pool are both 0 and dry_ has just been set, so a held
        // finger brings this message once and not at every repeat.
        if (amount <= 0)
            return game.prompts->showMsg("practice_lackOfExp");
        pouring_ = true;
        city.pour(id, amount, *this, [this, id](bool poured) {
            // Cleared after a failure too, or no further pour could start.
            pouring_ = false;
            if (poured)
                celebrate(id);
        });
        game.stage.keepDoubleTap();
    }

    void celebrate(const std::string& id)
    {
        constexpr double starsTake = 1.2;
        redraw();
        game.device.music.playEffect("click_B16_useexp");
        if (ListRow* row = rowOf(id)) {
            row->picture("flash").run(sequence(fadeIn(0.15), fadeOut(0.15)));
            sendStars(fromWorld(part<Node>("water").worldPos()), fromWorld(row->part<Node>("head").worldPos()));
        }
        // The level and experience are noted now, so a further pour during the flight isn't shown
        // by these stars.
        performWithDelay(
            [this, id, reached = Shown{heroes_.find(id)->lv, heroes_.find(id)->exp}] {
                // The exchange stores the new state and hands back the old one: from level 5 to 7
                // gives 2.
                const int risen = reached.lv - std::exchange(shown_[id], reached).lv;
                // The row is looked up again, as the one found before the delay may be gone.
                ListRow* row = rowOf(id);
                if (row)
                    showProgress(*row, id);
                if (row && risen > 0)
                    row->part<QEIcons>("head").showLevelUp(risen, 0);
            },
            starsTake);
    }

    void sendStars(Vec2 from, Vec2 to)
    {
        std::uniform_real_distribution<float> aside(-1, 1);
        for (int i = 0; i < 8; ++i) {
            // The bend lies 0 to 320 to the right of the midpoint and up to 260 above or below it,
            // so the stars spread out.
            const Vec2 bend = (from + to) * 0.5f + Vec2{160 + 160 * aside(chance_), 260 * aside(chance_)};
            Node& star = add<Sprite>("icon_exp").pos(from).opacity(0).setScale(0.7f).z(10);
            // The last star waits 0.175 s, fades in for 0.1 s and flies for 0.9 s. It lands at
            // 1.175 s, just before starsTake, so these times should be changed together.
            star.run(sequence(wait(0.025 * i), fadeIn(0.1), together(bezierTo(0.9, from, bend, to), rotateBy(0.9, 300)),
                              fadeOut(0.1), removal()));
        }
    }

    const BindableArray<Hero>& heroes_;
    std::vector<std::string> order_;
    std::map<std::string, Shown> shown_;
    bool pouring_ = false;
    bool dry_ = false;
    std::minstd_rand chance_;
};

}

void registerExpPool(Features& features)
{
    features.view<UnitingView>("app.city.view.UnitingView");
}

}
