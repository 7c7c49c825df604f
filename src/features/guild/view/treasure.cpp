/*
 * Shows the guild's prize wheel and registers the window together with the manager behind it. The
 * view redraws when tries or honour change. A spin goes from the button through the checks in
 * begin to the lottery request; its answer waits in won_ while the wheel turns, and the rewards
 * come up when it stops or the window closes.
 */
#include "bag/model/gained.h"
#include "game/plot_event.h"
#include "guild/model/treasure_mgr.h"
#include "guild/view/parts.h"
#include "ui/look.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/prize_wheel.h"
#include "ui/windows/rules_view.h"

namespace vq
{

namespace
{

// What members can do every day: a wheel that turns for honour, a few times until midnight.
class GuildDailyActivityView final : public GuildView
{
public:
    explicit GuildDailyActivityView(Game& its) : GuildView(its, "guild_treasure"), hunt_(its.get<GuildTreasureMgr>()) {}

    void build() override
    {
        const int price = treasureRules(game.device.tables).price;
        std::vector<Items> prizes;
        // The wheel gets the prizes in the order of the pool, and begin passes the answer's index
        // to spinTo unchanged, so sorting or skipping entries here would stop it at another prize.
        for (const PoolEntry& it : treasures(game.device.tables))
            prizes.push_back(it.item);
        part<PrizeWheel>("wheel").show(prizes);
        label("price").plain(std::to_string(price));
        bindHeld(game, *this, guildHonour, [this, price](std::int64_t held) {
            label("honour").plain(std::to_string(held));
            label("price").color(colorOf(held < price ? "red" : "darkgreen"));
        });
        hunt_.tries.bind(*this, [this](const TreasureTries& it) {
            // With 4 tries used of 3 this shows 0/3, not -1/3.
            label("tries").plain(fmt::format("{}/{}", std::max(0, it.max - it.today_num), it.max));
        });
        game.events.addTaskListener(*this, PlotEvent::NewDay, [this](const TaskEvent&) { hunt_.lotteryView(); });
        button("begin").onClicked([this] { begin(); });
        button("rules").onClicked([this] { showRules(game, {"union_TH_rule_tips"}, "word_prompt"); });
        button("earn").onClicked([this] {
            closeView();
            game.routes.goTo("guild_technology");
        });
    }

    void show(const ViewArgs&) override { hunt_.lotteryView(); }

protected:
    // Whoever closes the window while the wheel turns sees his prize at once.
    bool onCloseView() override
    {
        showWon();
        return GuildView::onCloseView();
    }

private:
    void showWon()
    {
        // Both the end of the spin and the closing of the window come here; emptying won_ on the
        // first call keeps the second from showing the prize again.
        if (!won_.empty())
            showRewards(game, {std::exchange(won_, {})});
    }

    void begin()
    {
        auto& wheel = part<PrizeWheel>("wheel");
        // A second press before the answer or during the spin is dropped, as its answer would
        // overwrite a prize in won_ that hasn't been shown.
        if (wheel.spins() || hunt_.lottery.waiting())
            return;
        if (hunt_.tries->today_num >= hunt_.tries->max)
            return game.prompts->showMsg("guild_no_tries");
        if (game.user.getItem(guildHonour) < treasureRules(game.device.tables).price)
            return game.prompts->showMsg("msg_code_222");
        hunt_.lottery({}, *this, [this, &wheel](const TreasureFound& found) {
            won_ = found.item_list;
            wheel.spinTo(found.index, [this] { showWon(); });
        });
    }

    GuildTreasureMgr& hunt_;
    Items won_; // and not yet shown
};

}

void registerGuildTreasure(Features& features)
{
    features.manager<GuildTreasureMgr>();
    features.view<GuildDailyActivityView>("app.View.Guild.GuildDailyActivityView");
}

}
