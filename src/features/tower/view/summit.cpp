/*
 * Builds the page that celebrates a climbed tower and registers it with the features. The id in
 * the view's arguments picks the tower's row, which gives the title, the picture and the number of
 * floors, and the finished moment is handed to the base class to present.
 */
#include "campaign/view/campaign.h"
#include "tower/model/tower_mgr.h"
#include "tower/view/tower.h"
#include "ui/windows/moment_view.h"

namespace vq
{

namespace
{

// He has climbed a tower for the first time. It is opened with the tower.
class DungeonSummitView final : public MomentView
{
public:
    using MomentView::MomentView;

    void show(const ViewArgs& args) override
    {
        constexpr int lines = 4;
        const auto climbed = args.as<std::string>();
        const auto& towers = game.device.tables.get<TowerRow>();
        const TowerRow& tower = towers.at(climbed);
        Moment moment{.occasion = "tower",
                      .name = towerName(climbed),
                      .place = tr("word_theNumber", tower.mights.size()),
                      .line = fmt::format("moment_line_tower_{}", (tower.name - 1) % lines + 1),
                      .show = [this, &tower](Node& spot) {
                          showConquest(game, spot, pictureOf(tower), 1.7f, {84, -160});
                      }};
        // Several towers may name this one as their condition, and each of them is listed. If none
        // does, the list stays empty.
        for (const auto& [id, next] : towers)
            if (next.condition == climbed)
                moment.opens.push_back({pictureOf(next), towerName(id)});
        present(moment);
    }

private:
    static std::string pictureOf(const TowerRow& tower) { return fmt::format("dungeonItem{}", tower.name); }
};

}

void registerTowerSummit(Features& features)
{
    features.view<DungeonSummitView>(ChallengeDungeonMgr::SUMMIT);
}

}
