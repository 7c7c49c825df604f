/*
 * Plays the festival's two games of chance and lists what an egg can hold. In both games the
 * server's answer waits in `won_` while an animation runs, and showWon() hands it over when that
 * ends or, through onExit(), when the player leaves earlier. The two game pages keep their time
 * line current by giving showThemeClock() their own showTime(), which starts the next phase when
 * one has run out. The prize list is opened from the egg page with the egg as its argument, and
 * registerThemeGames() ties all three views to their paths.
 */
#include "bag/model/gained.h"
#include "festival/view/pages.h"
#include "scene/animation.h"
#include "ui/tips/tips.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/prize_wheel.h"

namespace vq
{

namespace
{

constexpr auto eggPrizes = "app.View.ThemeActivity.checkBoxRewardView";

// A game that takes its time to show what the player has won. Whoever doesn't wait and leaves sees it at once.
class PrizeGame : public View
{
protected:
    PrizeGame(Game& its, const char* layout) : View(its, layout), themes_(its.get<ThemeActivityMgr>()) {}

    void onExit() override
    {
        // The end of the animation may not come once the page is closed, so what is still waiting
        // is shown from here.
        showWon();
        View::onExit();
    }

    void showWon()
    {
        // The exchange empties `won_` before the rewards are shown. Whichever comes second, the
        // end of the animation or the exit, finds nothing and shows nothing.
        if (!won_.empty())
            showRewards(game, {std::exchange(won_, {})});
    }

    ThemeActivityMgr& themes_;
    Items won_; // and not yet shown
};

// The wheel: a turn for some of the festival's coins. What it stops at is the player's at once; the light only takes
// its time to say so.
class ThemeActivityLottery final : public PrizeGame
{
public:
    explicit ThemeActivityLottery(Game& its) : PrizeGame(its, "theme_wheel") {}

    void build() override
    {
        const Theme& theme = themes_.theme();
        part<PrizeWheel>("wheel").show(theme.lottery);
        part<CostRow>("price").show(game, {{theme.coin, theme.consume}});
        button("begin").onClicked([this] { begin(); });
        showTime();
    }

private:
    void showTime()
    {
        showThemeClock(*this, themes_.festival.time_arr.get(), [this] { showTime(); });
    }

    void begin()
    {
        auto& wheel = part<PrizeWheel>("wheel");
        const Theme& theme = themes_.theme();
        // A second turn before the first has been shown would overwrite `won_`. The price is
        // checked last, so that it isn't asked for while a turn is under way.
        if (wheel.spins() || themes_.getLotteryReward.waiting() ||
            !checkPrice(*this, game, {{theme.coin, theme.consume}}))
            return;
        themes_.getLotteryReward({}, *this, [this, &wheel](const WheelStop& stop) {
            // This is set before the wheel starts, so that onExit() finds it at any moment of the
            // turn.
            won_ = stop.reward_list;
            wheel.spinTo(stop.index, [this] { showWon(); });
        });
    }
};

// Two eggs, and hammers for them: silver ones are the festival's coins, golden ones are bought or won.
class ThemeActivityNewLottery final : public PrizeGame
{
public:
    explicit ThemeActivityNewLottery(Game& its) : PrizeGame(its, "theme_eggs") {}

    void build() override
    {
        // Both eggs have the same parts, told apart by the name in front: "silver_break" and
        // "gold_break", for example.
        for (const Egg egg : {Egg::silver, Egg::gold}) {
            const std::string name = nameOf(egg);
            part<CostRow>(name + "_price").show(game, {{hammerFor(egg), hammersForAnEgg}});
            button(name + "_break").onClicked([this, egg] { strike(egg); });
            button(name + "_prizes").onClicked([this, egg] { themes_.openView(eggPrizes, egg); });
        }
        button("more").onClicked([this] { game.routes.goTo("buyItem", {{"id", hammerFor(Egg::gold)}}); });
        button("log").onClicked(
            [this] { themes_.getEggLog({}, *this, [this](const EggLog& it) { showLog(it.log); }); });
        showTime();
    }

private:
    static std::string nameOf(Egg egg) { return egg == Egg::silver ? "silver" : "gold"; }

    void showTime()
    {
        const ThemeActivity& it = themes_.festival;
        // In the very second of `eggs_end` the eggs can't be struck any more.
        const bool runs = game.books.now() < it.eggs_end;
        for (const char* used : {"silver_break", "gold_break", "more"})
            button(used).setIsEnabled(runs);
        // The end stands in the place of the reward time as well, because there is nothing to
        // collect later: the clock goes from running straight to over.
        showThemeClock(*this, {it.eggs_start, it.eggs_end, it.eggs_end}, [this] { showTime(); });
    }

    void strike(Egg egg)
    {
        // One `won_` serves both eggs, so while the silver one is breaking the golden one can't be
        // struck either.
        if (!won_.empty() || themes_.breakEgg.waiting() ||
            !checkPrice(*this, game, {{hammerFor(egg), hammersForAnEgg}}))
            return;
        themes_.breakEgg({egg}, *this, [this, egg](const InTheEgg& got) {
            constexpr double frame = 0.06, frames = 12;
            Sprite& whole = picture(nameOf(egg) + "_egg");
            auto broken = getPlayingAnimation("theme_egg_" + nameOf(egg), frame);
            // The whole egg is only hidden, not removed, because the next strike needs it again.
            // The pieces take its position.
            broken->pos(whole.pos());
            Node& piece = content().addChild(std::move(broken));
            whole.visible(false);
            won_ = got.reward;
            // The pieces stay for 12 frames of 0.06 seconds, 0.72 seconds in all. Then the egg is
            // whole again and the reward appears.
            performWithDelay(
                [this, &whole, &piece] {
                    piece.removeSelf();
                    whole.visible(true);
                    showWon();
                },
                frame * frames);
        });
    }

    void showLog(const std::vector<EggLog::Entry>& log)
    {
        constexpr std::size_t newest = 12; // as many as the screen has room for
        std::string lines;
        // Each reward of an entry gets a line of its own, with a break before every line but the
        // first.
        for (const EggLog::Entry& it : log | std::views::take(newest))
            for (const auto& [id, num] : it.reward)
                lines += fmt::format("{}{}", lines.empty() ? "" : "<br/>",
                                     tr(fmt::format("Esteregg_tip_{}", int(it.type)), tr("item_name_" + id), num));
        showTips(button("log"), lines.empty() ? tr("theme_no_eggs") : lines);
    }
};

// What one of the eggs can hold.
class CheckBoxRewardView final : public View
{
public:
    explicit CheckBoxRewardView(Game& its) : View(its, "theme_egg_prizes") {}

    void show(const ViewArgs& args) override
    {
        // Without an argument the silver egg's prizes are shown.
        const Egg egg = args.empty() ? Egg::silver : args.as<Egg>();
        std::vector<std::string> ids;
        for (const auto& [id, prize] : game.device.tables.get<EggPrize>())
            if (prize.type == int(egg))
                ids.push_back(prize.reward.begin()->first);
        // An icon stands for the first item of a prize's reward, so a prize in the table needs at
        // least one.
        list("prizes").show(std::move(ids),
                            [](ListRow& row, const std::string& id) { row.part<QEIcons>("icon").show({.id = id}); });
    }
};

}

void registerThemeGames(Features& features)
{
    features.view<ThemeActivityLottery>(wheelPage);
    features.view<ThemeActivityNewLottery>(eggPage);
    features.view<CheckBoxRewardView>(eggPrizes);
}

}
