/*
 * Shows the last battle's damage analysis as a window with both camps side by side. Opening it
 * runs analyse once over whatever the battle manager kept; the outcome stays in a member, from
 * which the list's rows are filled and the bars get their common scale. Tapping a leader shows the
 * same team as text. Closing it either just goes back or, for a battle from the past, leaves the
 * battle scene.
 */
#include "battle/model/battle_mgr.h"
#include "game/fighter_name.h"
#include "result/rules/analysis.h"
#include "result/view/result.h"
#include "ui/named.h"
#include "ui/tips/tips.h"
#include "ui/view.h"

namespace vq
{

namespace
{

std::string soldiersOf(const TeamReport& team)
{
    return team.soldier_id.empty() ? tr("battle_no_soldiers")
                                   : tr("city_at_level", tr("arms_name_" + team.soldier_id), team.soldier_lv);
}

std::string aboutTeam(const TeamReport& team)
{
    // A team without a hero goes by the name of its soldiers.
    const std::string name = team.heroid.empty() ? "arms_name_" + team.soldier_id : fighterNameKey(team.heroid);
    // Losses out of the number that set out, such as 30/200.
    const auto ofAll = [&team](int lost) { return fmt::format("{}/{}", lost, team.num); };
    return fmt::format("{}\n{}\n{}\n{}\n{}", tr(name), named("panelLe_arms", soldiersOf(team)),
                       named("word_death", ofAll(team.losses.dead)), named("word_injured", ofAll(team.losses.hurt)),
                       named("word_hurt", team.h_damage));
}

// The two camps side by side, team by team: who led whom, what they lost and how hard they struck.
class BattleDamageAnalysis final : public View
{
public:
    explicit BattleDamageAnalysis(Game& its) : View(its, "battle_analysis") {}

    void build() override
    {
        const LastBattle* battle = game.get<UserBattleMgr>().last();
        require(battle != nullptr, "there is no battle to analyse");
        // A battle without a result or without statistics is analysed with empty ones, so the
        // start data alone is enough to fill the window.
        analysis_ = analyse(game.device.tables, battle->start, battle->result.value_or(BattleServerResult()),
                            battle->statistics.value_or(sim::BattleStatistics()), battle->watchedFrom);
        for (std::size_t side = 0; side < 2; ++side) {
            const CampReport& camp = analysis_.camps[side];
            label(fmt::format("name{}", side)).plain(camp.nameKey.empty() ? camp.name : tr(camp.nameKey));
            label(fmt::format("verdict{}", side)).tr(camp.won ? "battle_victory" : "battle_defeat");
            picture(fmt::format("ribbon{}", side))
                .picture(camp.won ? "battle_result_title_win" : "battle_result_title_lose");
        }
        // The list fills line by line, so the camps take turns.
        std::vector<std::size_t> cells(2 * std::max(analysis_.camps[0].teams.size(), analysis_.camps[1].teams.size()));
        // Even cells belong to the first camp and odd ones to the second, and half the cell's
        // number is the team. With 3 teams against 1 there are 6 cells, and cell 3 would be the
        // second team of the second camp, which doesn't exist.
        std::iota(cells.begin(), cells.end(), 0);
        list("teams").show(cells, [this](ListRow& row, const std::size_t& cell) {
            const auto& teams = analysis_.camps[cell % 2].teams;
            // A cell without a team stays in the list with its content hidden. Left out, it would
            // shift the cells after it to the wrong side.
            row.part<Node>("team").visible(cell / 2 < teams.size());
            if (cell / 2 < teams.size())
                fill(row, teams[cell / 2], cell % 2 == 0);
        });
    }

private:
    void fill(ListRow& row, const TeamReport& team, bool isOwn) const
    {
        auto& leader = row.part<QEIcons>("leader");
        leader.show({.id = team.heroid.empty() ? team.soldier_id : team.heroid,
                     .lv = team.lv,
                     .star = team.star,
                     .military_lv = team.military_lv});
        // The team is copied into the handler, which runs long after this call.
        leader.onClicked([&leader, team] { showTips(leader, std::string_view(aboutTeam(team))); });
        row.label("soldiers").plain(soldiersOf(team));
        row.label("dead").plain(fmt::format("{}/{}", team.losses.dead, team.num));
        row.label("hurt").plain(fmt::format("{}/{}", team.losses.hurt, team.num));
        // The hero's part first, then the soldiers': 500 in all with 200 from the soldiers reads
        // "300 / 200".
        row.label("damage").plain(fmt::format("{} / {}", team.h_damage - team.s_damage, team.s_damage));

        const Size room = row.part<Node>("fill").size();
        // Lengths are measured against the strongest team of both camps, so bars can be compared
        // across the sides. The 1 keeps a battle without any damage from dividing by zero.
        const auto lengthOf = [&](std::int64_t damage) {
            return room.width * float(damage) / float(std::max<std::int64_t>(1, analysis_.h_total_damage));
        };
        // The long bar stands for the whole damage and the other for the hero's part. If the best
        // team dealt 1000 and this one 500, 200 of it by soldiers, they take 50% and 30% of the
        // room, and the 20% between them is the soldiers' part. Without such a part the long bar
        // is hidden, as both would be equally long.
        row.picture("all").size(lengthOf(team.h_damage), room.height).visible(team.s_damage > 0);
        row.picture("hero")
            .picture(isOwn ? "battle_result_bar_green" : "battle_result_bar_red")
            .size(lengthOf(team.h_damage - team.s_damage), room.height);
    }

    // After a battle from the past this is the last window, and leads out.
    bool onCloseView() override
    {
        UserBattleMgr& battles = game.get<UserBattleMgr>();
        // Read before the scene is quit, so that the answer doesn't hang on what quitting does to
        // the last battle.
        const bool leadsOut = battles.last()->isHistory;
        if (leadsOut)
            battles.quitBattleScene();
        return leadsOut;
    }

    DamageAnalysis analysis_;
};

}

void registerDamageAnalysis(Features& features)
{
    features.view<BattleDamageAnalysis>(UserBattleMgr::analysisView);
}

}
