/*
 * Shows who has paid for most diamonds, this week and last, and offers the page to those with an
 * SVIP level. The manager decides at login whether the page can appear and carries the request.
 * The page asks when it is built and again when the week ends; the answer is kept in told_, from
 * which the view of last week gets its copy. Both views build their rows with pageOf.
 */
#include "charge/model/charge_mgr.h"
#include "core/time_text.h"
#include "game/call_at.h"
#include "overlay/model/ui_mgr.h"
#include "seven_day/model/seven_day_mgr.h"
#include "ui/lists/ranked_list.h"
#include "ui/named.h"
#include "ui/view.h"
#include "ui/widgets/countdown.h"
#include "vip/model/vip_mgr.h"
#include "welfare/rules/actions.h"
#include "welfare/view/pages.h"

namespace vq
{

namespace
{

// Its page is there for those with an SVIP level, where the server has such a ranking.
class TopUpRankingMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "TopUpRankingMgr";
    explicit TopUpRankingMgr(Game& its) : ModuleBase(its) {}

    void onLogin(const LoginBlocks& blocks, Hold) override
    {
        // A server without such a ranking sends no block, and then nothing is bound and the page
        // is never offered.
        if (blocks.info.value(TopUpRanking::block, Value()).is_null())
            return;
        // Bound rather than read once, so the page comes or goes when the level crosses 1 during
        // play.
        game.get<VipMgr>().vip.svip_lv.bind(
            *this, [this](int level) { game.get<CommunicateUIMgr>().offer("PAYMENT_RANKING", level >= 1); });
    }

    const Request<action::rankTopUps> requestPaymentRankView{*this};
};

// Those who are ranked, and what awaits each place.
RankedPage pageOf(const std::map<int, TopUpRanking::Place>& places, int own,
                  const std::map<int, TopUpRanking::Reward>& rewards = {})
{
    // Keyed by rank, so the rows come out in order however they were filled.
    std::map<int, RankedRow> rows;
    const auto rowAt = [&](int rank) -> RankedRow& {
        RankedRow& row = rows[rank];
        // The first cell holds the amount. Where there are rewards, a second one holds them, so
        // back() below never hits the amount.
        row.cells.resize(rewards.empty() ? 1 : 2);
        return row;
    };
    // Rewards come first, so that places nobody holds yet still show what they bring.
    for (const auto& [rank, reward] : rewards)
        rowAt(rank).cells.back().rewards = reward.reward;
    for (const auto& [key, place] : places) {
        // A row counts as held once it has a name; one with just a reward is still free. If two
        // share rank 2, the second goes to row 3, and one ranked 3 then moves on to row 4.
        int at = place.rank;
        while (rows.contains(at) && !rows.at(at).name.empty())
            ++at; // behind those who share it
        RankedRow& row = rowAt(at);
        row.name = maskedUid(place.uid);
        // The told rank decides here and for the amount, not the row to which a shared place has
        // moved.
        row.own = place.rank == own;
        row.cells.front() = {.text = showsAmount(own, place.rank) ? std::to_string(place.num) : "***",
                             .icon = "D_28_28"};
    }
    return {.rows = {rows.begin(), rows.end()}};
}

// Last week's.
class SimpleRankView final : public View
{
public:
    // Takes the answer by value, so a newer one in the page below doesn't change what is shown
    // here.
    SimpleRankView(Game& its, TopUpRanking told) : View(its, "top_ups_last"), told_(std::move(told)) {}

    void build() override
    {
        part<RankedList>("ranks").show(game, pageOf(told_.last_rank_list, told_.last_my_rank));
        const auto settled = static_cast<double>(told_.last_reward_time);
        // With nobody ranked last week there is no date to show.
        if (!told_.last_rank_list.empty())
            label("settled").plain(named("Mobattle_room_4", getTimeString(settled, TimeForm::date)));
    }

private:
    TopUpRanking told_;
};

// This week's: where the player stands, how long it goes on, who is ahead and what each place brings.
class ActivityPaymentRankView final : public View
{
public:
    explicit ActivityPaymentRankView(Game& its) : View(its, "top_ups") {}

    void build() override
    {
        fitInto(label("rule").setString("activity_rule_4"), {430, 44});
        // Copies told_ at the tap, so it passes on the latest answer and not the empty one from
        // the building of the page.
        button("last").onClicked([this] { openAbove(std::unique_ptr<View>(new SimpleRankView(game, told_))); });
        button("pay").onClicked([this] {
            ChargeMgr& store = game.get<ChargeMgr>();
            closeView();
            store.openView(chargeMainView);
        });
        // Hidden until the first answer, as the numbers before it would be mere zeros.
        part<Node>("told").visible(false);
        ask();
    }

private:
    void ask()
    {
        game.get<TopUpRankingMgr>().requestPaymentRankView({}, *this, [this](const TopUpRanking& told) { fill(told); });
    }

    // Runs for every answer, so it sets everything that depends on it anew.
    void fill(const TopUpRanking& told)
    {
        told_ = told;
        part<Node>("told").visible(true);
        label("sum").setNum(told.my_num);
        label("rank").plain(named("island_myRank", ownPlace(told.my_rank)));
        part<QECountdown>("left")
            .format([](double seconds) { return tr("activity_ends", getAtvTimerStr(seconds)); })
            .until(game.serverTime, static_cast<double>(told.end_time));
        // Asks again when the week ends, and that answer sets the next call in turn. An end that
        // is not ahead is passed as 0 instead of as a past moment.
        callAt(game, untilNextWeek_, told.end_time > game.books.now() ? double(told.end_time) : 0, [this] { ask(); });
        part<RankedList>("ranks").show(game, pageOf(told.rank_list, told.my_rank, told.top_reward));
    }

    TopUpRanking told_;
    Owner untilNextWeek_;
};

}

void registerTopUpRanking(Features& features)
{
    // The page gets its data through this manager, so the two are registered together.
    features.manager<TopUpRankingMgr>(true);
    features.view<ActivityPaymentRankView>("app.Activity.view.ActivityPaymentRankView");
}

}
