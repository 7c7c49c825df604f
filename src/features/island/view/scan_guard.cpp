/*
 * Shows a spied formation with its loot and lord, and starts the battle against it. It opens
 * either for a point, whose report comes from ResIslandMgr, or for a revenge, which brings its own
 * report. revenge_ is set before anything is drawn, and its presence decides which details appear
 * and what the duel button does.
 */
#include "battle/view/player_view.h"
#include "formation/model/formation_mgr.h"
#include "formation/view/area.h"
#include "island/model/island_mgr.h"
#include "island/view/attack.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "ui/icons/icon.h"
#include "ui/named.h"
#include "ui/widgets/countdown.h"

namespace vq
{

namespace
{

// A formation as the spies have seen it, with its lord, the loot, and the way into battle.
class ScanGuardFormationView final : public View
{
public:
    explicit ScanGuardFormationView(Game& its) : View(its, "island_guard"), islands_(its.get<ResIslandMgr>()) {}

    void build() override
    {
        button("back").onClicked([this] { closeView(); });
        part<FormationAreaPanel>("enemy").lay({.front = true, .red = true});
        button("duel").onClicked([this] { revenge_ ? takeRevenge() : attack(); });
    }

    void show(const ViewArgs& args) override
    {
        const auto given = args.as<ScanGuardArgs>();
        revenge_ = given.revenge;
        id_ = given.b_id;
        if (revenge_) {
            label("duel_text").tr("task_name_BQ_1000");
            part<QECountdown>("left").until(game.serverTime, double(revenge_->until));
            // A revenge carries its report, so nothing is bound or asked for.
            return showReport(revenge_->guardData);
        }
        // Without a report for this point the spies are sent. Their call has no callback, as a
        // report stored under the same id comes back through this binding.
        islands_.spied.bind(*this, id_, [this](const SpyReport* report) {
            if (report)
                showReport(*report);
            else
                islands_.spy(id_, *this);
        });
    }

private:
    void showReport(const SpyReport& report)
    {
        part<FormationAreaPanel>("enemy").show(report.defence.teams);
        showLord(report);
        const auto fill = [](ListRow& cell, const IconData& it) { cell.widget<QEIcons>().show(it).size(52, 52); };
        std::vector<IconData> loot, yield;
        for (const auto& [id, amount] : report.reward)
            loot.push_back({.id = id, .num = amount});
        list("loot").show(loot, fill);
        // The table's amounts are multiplied by 3600 and rounded to whole numbers: 0.05 becomes
        // 180. A revenge is about a lord and not a point, so the table isn't looked into and the
        // room is hidden.
        if (!revenge_)
            for (const auto& [id, amount] : game.device.tables.get<IslandProduce>().at(id_).produce)
                yield.push_back({.id = id, .num = std::llround(amount * 3600)});
        part<Node>("yield_room").visible(!revenge_);
        list("yield").show(yield, fill);
    }

    // Guards whom nobody leads have no card.
    void showLord(const SpyReport& report)
    {
        Node& room = part<Node>("lord");
        // A report can be shown more than once, so the old card and guild are cleared first. The
        // early return below then leaves nothing of an earlier lord.
        room.removeAllChildren();
        label("guild").plain("");
        BattleOpponent lord{.medal = report.medal, .sword = report.sword};
        if (revenge_ && report.lord) {
            // Only the picture part is overwritten, so medals and power stay as the report gave
            // them. Name and level lie outside that part and are copied singly.
            static_cast<PlayerPicture&>(lord) = *report.lord;
            lord.name = report.lord->name, lord.lv = report.lord->lv;
        } else if (const IslandPoint* point = islands_.pointAt(id_); point && point->lord()) {
            // For a point the lord is taken from the map's data and not from the report.
            static_cast<PlayerPicture&>(lord) = *point->lord();
            lord.name = point->lord()->name, lord.lv = point->lord()->lv;
        } else {
            return;
        }
        label("guild").plain(report.gname.empty() ? "" : named("word_guild", report.gname));
        auto card = std::make_unique<BattlePlayerView>(game, lord, !revenge_);
        card->prepare();
        room.addChild(std::move(card)).anchor(0, 1).pos(0, room.size().height);
    }

    void attack()
    {
        // The window closes through the callback given to attackPoint, not right at the tap.
        attackPoint(game, *this, id_, "attack_resIsland_itemFull_prompt_key", [this] { closeView(); });
    }

    void takeRevenge()
    {
        // With no revenge left he gets a message and the window stays. Otherwise the formation
        // view receives both the battle and the spied defence.
        if (revenge_->canRevengeNum <= 0)
            return game.prompts->showMsg("allianceBattle_tips42");
        game.get<FormationMgr>().toOpenView(FormationPath::eFormationPreWar,
                                            {.battle = revenge_->battle, .enemy = revenge_->guardData.defence});
    }

    ResIslandMgr& islands_;
    std::string id_;
    std::optional<Revenge> revenge_;
};

}

void registerScanGuard(Features& features)
{
    features.view<ScanGuardFormationView>(IslandPath::scanGuard);
}

}
