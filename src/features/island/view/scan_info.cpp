/*
 * Shows one island point and keeps the window in step with the model. show() stores the id and the
 * table row, then binds to the point and to its spy report; each callback redraws its own part.
 * The buttons pass the id on to the spying, rival, guard and attack windows or requests, and the
 * attack gets a callback that closes this window.
 */
#include "formation/model/formation_mgr.h"
#include "island/model/island_mgr.h"
#include "island/view/attack.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/look.h"

namespace vq
{

namespace
{

// What the spies know of a point: who holds it, how strong its guards are, what a victory brings and what it yields;
// below that the ways that lead on from here. It is opened with the point's id.
class ScanInfoBaseView final : public View
{
public:
    explicit ScanInfoBaseView(Game& its) : View(its, "island_point"), islands_(its.get<ResIslandMgr>()) {}

    void build() override
    {
        button("spy").onClicked(
            [this] { game.scenes.getScene()->views.open(IslandPath::scanGuard, ScanGuardArgs{id_}); });
        button("refresh").onClicked([this] { askForRival(game, id_); });
        button("formation").onClicked([this] { openGuards(game, id_); });
        button("attack").onClicked(
            [this] { attackPoint(game, *this, id_, "resIsland_itemFull_prompt_key", [this] { closeView(); }); });
    }

    void show(const ViewArgs& args) override
    {
        // The callbacks below read id_ and dereference row_, so both are set before anything is
        // bound.
        id_ = args.as<std::string>();
        row_ = &game.device.tables.get<IslandProduce>().at(id_);
        islands_.island.builds.bind(*this, id_, [this](const IslandPoint*) { showPoint(); });
        islands_.spied.bind(*this, id_, [this](const SpyReport* report) { showReport(report); });
        // What changeLeft() returns can reach 0 without a change to the point or its report, so
        // the buttons are also looked at on a timer.
        schedule([this] { showButtons(); }, 1);
    }

private:
    void showPoint()
    {
        const IslandPoint point = islands_.island.builds.get(id_);
        // The fourth character of the id completes the key of the name: a G there gives
        // "island_IS_G".
        setTitleName(tr("island_point_title", tr(fmt::format("island_IS_{}", id_[3])), point.lv));
        picture("building").picture(pictureOfPoint(game, id_, point));
        const IslandHolder* lord = point.lord();
        label("holder").color(colorOf(point.isMine() ? "lightblue" : lord ? "lightred" : "orange"));
        if (lord)
            label("holder").plain(lord->name);
        else
            label("holder").tr(point.isMine() ? "island_myResources" : "island_fI");
        showButtons();
    }

    void showButtons()
    {
        // Guards can be set only on the player's own points that yield no gold. Another rival can
        // be asked for only at a gold point that isn't his, and only once nothing is left of the
        // wait.
        const bool mine = islands_.island.builds.get(id_).isMine(), gold = row_->is_type == IslandType::eGold;
        button("formation").visible(mine && !gold);
        for (const char* name : {"spy", "attack"})
            button(name).visible(!mine);
        const std::int64_t left = islands_.changeLeft(id_);
        button("refresh").setIsEnabled(left == 0).visible(!mine && gold);
    }

    // Until the report is there, only the yield is known.
    void showReport(const SpyReport* report)
    {
        if (!report)
            islands_.spy(id_, *this);
        part<QEPower>("power").visible(report != nullptr);
        struct Cell {
            std::string id, text;
        };
        std::vector<Cell> cells;
        if (report) {
            part<QEPower>("power").show(report->sword);
            for (const auto& [id, amount] : report->reward)
                cells.push_back({id, convertNumber(double(amount))});
        }
        // This has to come before the yield is added: cells that are still empty mean that there
        // is no loot to head the list, so the heading speaks of the yield alone.
        label("loot").setString(cells.empty() ? "castle_yield2" : "island_point_goods");
        // The table gives amounts per second: 0.5 is shown as 1800 an hour.
        for (const auto& [id, amount] : row_->produce)
            cells.push_back({id, convertNumber(amount * 3600) + "/h"});
        list("goods").show(cells, [](ListRow& cell, const Cell& it) {
            cell.picture("icon").picture(it.id + "_28_28");
            cell.label("amount").plain(it.text);
        });
    }

    ResIslandMgr& islands_;
    std::string id_;
    const IslandProduce* row_ = nullptr;
};

}

void registerScanInfo(Features& features)
{
    features.view<ScanInfoBaseView>(IslandPath::scanInfo);
}

}
