/*
 * Shows one campaign stage and leads from it into a battle or into sweeps. StageDetail finds its
 * row when shown, fills the window from the tables and the player's books, and keeps tries, horns
 * and stamina current through bindings. Its buttons check the rules, then hand over to the
 * formation window or to RaidsView, which asks for its sweeps on opening. Both views keep a bare
 * pointer to the stage's row, which show() must set before a button's handler reads it.
 */
#include "bag/model/item_mgr.h"
#include "campaign/view/campaign.h"
#include "campaign/view/scenery.h"
#include "formation/model/formation_mgr.h"
#include "hero/view/item_access.h"
#include "lord/model/lord_mgr.h"
#include "scene/animation.h"
#include "scene/figure.h"
#include "ui/lists/result_roll.h"
#include "ui/look.h"
#include "ui/tips/tips_lord.h"
#include "ui/view.h"
#include "ui/widgets/atlas_num.h"

namespace vq
{

namespace
{

constexpr auto heroExperience = "EXP_H"; // stands among the drops as if it were an item

// One stage: who waits there, what it drops and costs, the way into the battle and, once it is won, the sweeps.
class StageDetail final : public View
{
public:
    explicit StageDetail(Game& its) : View(its, "campaign_stage_detail"), campaign_(its.get<CampaignDungeonMgr>()) {}

    void build() override;
    void show(const ViewArgs& args) override;

private:
    void onScaleOver() override;
    bool onCloseView() override;

    Tables& tables() const { return game.device.tables; }
    bool ledForItem() const { return campaign_.lead().type == CampaignDungeonMgr::LeadType::item; }
    int longSweep() const { return rulesOf(tables(), stage_->mode()).sweeping_num; }

    void showEnemies();
    void showDrops();
    void showCounts();
    void fight();
    void sweep(int times);

    CampaignDungeonMgr& campaign_;
    const StageRow* stage_ = nullptr;
    // Owns the bindings of showCounts() apart from the view itself, so that a second show() can
    // end the old ones while the view lives on.
    Owner shown_;
};

void StageDetail::build()
{
    button("fight").onClicked([this] { fight(); });
    part<Node>("swords").addChild(getPlayingAnimation("dungeon_battle_sword", 0.05));
    button("sweep_once").onClicked([this] { sweep(1); });
    button("sweep_often").onClicked([this] { sweep(longSweep()); });
    const auto until = campaign_.doubleUntil();
    picture("double").visible(until.has_value()).onClick([this, until](const Touch&) {
        showTips(picture("double"), UntilTips{"state_name_double", "state_desc_double", game.serverTime, *until});
    });
    if (ledForItem()) // otherwise the map does it
        game.get<UserLordMgr>().celebrateAfter(*this);
}

void StageDetail::show(const ViewArgs& args)
{
    const std::string id = args.as<AtStage>().stage_id;
    stage_ = findStage(tables(), id.empty() ? campaign_.lead().stage : id);
    require(stage_ != nullptr, "there is no such stage");
    const DungeonType mode = stage_->mode();
    setTitleName(fmt::format("{} {}-{}", tr(namesOf(mode).title), stage_->chapter_index, stage_->section));
    label("name").setString(stage_->name());
    label("words").setString(stage_->description());
    label("mode").setString(mode == DungeonType::NOR     ? ""
                            : mode == DungeonType::ELITE ? "copy_eliteDesc"
                                                         : "copy_heroDesc");
    fitInto(label("words"), {360, 110 - label("mode").textSize().height});
    part<QEAtlasNum>("power").number(stage_->power);

    // The stars also decide the layout: from one star on, sweeps and horns are shown and the fight
    // button moves aside, though sweep() itself wants perfectClear.
    const int stars = getStageStar(game.books, stage_->id);
    for (int star = 1; star <= perfectClear; ++star)
        picture(fmt::format("star{}", star)).picture(star <= stars ? "dungeon_win_star" : "dungeon_win_star_off");
    for (const char* forSweeps : {"sweeps", "horns_held"})
        part<Node>(forSweeps).visible(stars > 0);
    button("sweep_once").setLabelString(tr("copy_sweep", 1));
    button("sweep_often").setLabelString(tr("copy_sweep", longSweep()));
    button("fight").setIsEnabled(isStageOpen(game.books, *stage_));
    button("fight").pos(part<Node>(stars > 0 ? "fight_aside" : "fight_alone").pos());
    showEnemies();
    showDrops();
    showCounts();
    game.stage.keepOff(part<Node>("sweeps")); // who taps his rewards away may have opened it, and taps on
}

void StageDetail::onScaleOver()
{
    const Size face = button("fight").size();
    game.controls.registerControlID("btn_enter_dungeon",
                                    {.ctrl = &button("fight"), .size = Size{face.width + 25, face.height + 25}});
}

bool StageDetail::onCloseView()
{
    if (ledForItem())
        campaign_.setCurLeadStageId();
    return false;
}

// The leaders of its host stand in their land, the boss in front.
void StageDetail::showEnemies()
{
    Node& frame = part<Node>("picture");
    // show() may come again for another stage, whose picture would else lie over the last one.
    frame.removeAllChildren();
    const Size room = frame.size();
    auto& window = frame.add<ClipRect>(room);
    // The seed is the stage's power, so a stage gets the same landscape at each opening. The
    // clearing keeps the strip where the figures stand free of scenery.
    window.anchor(0, 0).add<Scenery>(
        Scenery::Plan{.size = room,
                      .horizon = room.height * 0.6f,
                      .regions = {{&tables().get<Land>().at(chapterOf(tables(), *stage_).scene)}},
                      .clearings = {{40, 0, room.width - 80, 70}},
                      .scale = 0.6f,
                      .seed = std::uint32_t(stage_->power)});
    std::vector<std::string> leaders;
    // The boss goes to the front of the list, the others behind in their order: slots a, boss, c
    // give boss, a, c. Cutting the list to five below therefore doesn't drop the boss.
    for (const auto& [slot, team] : enemyFormationOf(tables(), stage_->host, 0).teams)
        leaders.insert(team.id == stage_->boss_id ? leaders.begin() : leaders.end(), team.id);
    constexpr std::size_t mostShown = 5;
    const std::size_t shown = std::min(leaders.size(), mostShown);
    for (std::size_t i = 0; i < shown; ++i) {
        // Figures go outwards by turns: i = 0 has rank 0, 1 and 2 have rank 1, 3 and 4 have rank
        // 2, odd ones to the left. An even number is moved by 27 to stay centred: four stand at
        // 27, -27, 81 and -81 from the middle.
        const float rank = float((i + 1) / 2), side = i % 2 ? -1 : 1;
        auto& figure = window.add<Figure>("M" + leaders[i]);
        const bool isMonster = leaders[i].find('H') == std::string::npos;
        // Each rank further out is smaller and lies further back: a monster of rank 2 has scale
        // 1.35 - 0.16 = 1.19 and z 7. The growing skip keeps like figures from moving in step.
        figure.skip(0.4 * double(i)).setScale((isMonster ? 1.35f : 1.05f) - 0.08f * rank).z(9 - int(rank));
        figure.pos(room.width / 2 + side * rank * 54 + (shown % 2 ? 0 : 27), 44 + 8 * rank);
    }
}

void StageDetail::showDrops()
{
    std::vector<std::string> drops{heroExperience};
    for (const StageReward::Drop& drop : rewardOf(tables(), *stage_).reward)
        drops.push_back(drop.item);
    // Stable, so that drops of equal sort keep the table's order, with the experience first among
    // its equals.
    std::ranges::stable_sort(drops, {}, [&](const std::string& id) { return kindOf(game.books, id).sort; });
    list("drops").show(drops, [](ListRow& row, const std::string& id) { row.part<QEIcons>("icon").show({.id = id}); });
}

void StageDetail::showCounts()
{
    shown_.endTies();
    campaign_.progress.dayoff.bind(shown_, [this](const auto&) {
        // Counted anew from the books at each change, whatever value the binding passes. A
        // remainder below zero is shown as none: -1 of 3 reads "0/3", in red.
        const Allowance tries = triesOf(game.books, *stage_);
        label("tries").plain(fmt::format("{}/{}", std::max(0, tries.retain()), tries.total));
        label("tries").color(colorOf(tries.retain() > 0 ? "brown" : "red"));
    });
    game.get<UserItemMgr>().bag.item_list.bind(
        shown_, RAID_ID, [this](const std::int64_t* held) { label("horns").plain(std::to_string(held ? *held : 0)); });
    game.get<UserLordMgr>().lord.power.bind(shown_, [this](int stamina) {
        const int cost = rewardOf(tables(), *stage_).P_win;
        label("cost").plain(fmt::format("{}  ({})", cost, tr("copy_held", stamina)));
        label("cost").color(colorOf(stamina >= cost ? "brown" : "red"));
    });
}

void StageDetail::fight()
{
    if (!checkCanStartBattle(game, *stage_, 1))
        return;
    BattleRequest battle = campaign_.battleFor(*stage_);
    // Captures the game and the row but not this, so that it can still be asked once this window
    // is gone.
    battle.mayFightAgain = [&game = game, stage = stage_] { return checkCanStartBattle(game, *stage, 1); };
    game.get<FormationMgr>().toOpenView(
        FormationPath::eFormationPreWar,
        {.battle = std::move(battle), .enemy = enemyFormationOf(tables(), stage_->host, stage_->power)});
}

void StageDetail::sweep(int times)
{
    if (getStageStar(game.books, stage_->id) < perfectClear)
        return game.prompts->showMsg("copy_tips9");
    // The last argument lets the check start the whole sweep over, stars included, with the same
    // times. RaidsView checks again by itself before it asks for the sweep.
    if (checkCanRaids(game, *stage_, times, *this, [this, times] { sweep(times); }))
        campaign_.openView(CampaignDungeonMgr::RAIDS_VIEW, AtStage{stage_->id, times});
}

// Sweeps a stage as soon as it opens, unrolls the spoils battle by battle, and sweeps again at its button.
class RaidsView final : public View
{
public:
    explicit RaidsView(Game& its) : View(its, "campaign_raids") {}

    void build() override
    {
        button("again").onClicked([this] { onRaids(); });
    }

    void show(const ViewArgs& args) override
    {
        const auto at = args.as<AtStage>();
        stage_ = findStage(game.device.tables, at.stage_id);
        require(stage_ != nullptr, "there is no such stage");
        times_ = at.times;
        onRaids();
    }

private:
    bool onCloseView() override
    {
        game.events.dispatchEvent({RAIDS_END, {{"stage_id", stage_->id}}});
        // Raised at the end of a roll too; here it serves a window that is closed before its roll
        // has run out.
        game.events.dispatchEvent({CampaignEvent::surpriseBoxDue});
        return false;
    }

    void onRaids()
    {
        if (!checkCanRaids(game, *stage_, times_, *this, [this] { onRaids(); }))
            return;
        // Taken only after the check has passed, so that a refusal leaves the button free. It is
        // given back when the roll has ended, or by the last callback here.
        busy_ = button("again").rest();
        game.get<CampaignDungeonMgr>().rushDungeon(
            {stage_->id, stage_->mode(), times_}, *this, [this](const Swept& swept) { unroll(swept); },
            [this] { busy_.release(); });
    }

    void unroll(const Swept& swept)
    {
        // The same for each battle: 100 from the table and 20 on top make 120. The last entry
        // multiplies it by the battles that came back, not by times_, so three give 360.
        const std::int64_t exp = rewardOf(game.device.tables, *stage_).hero_exp + swept.expOnTop();
        const auto learned = [](std::int64_t amount) {
            return fmt::format("{} <color=darkgreen>+{}</color>", tr("copy_heroExp"), convertNumber(double(amount)));
        };
        std::vector<ResultRoll::Entry> entries;
        Items total;
        for (const Items& found : swept.item_list) {
            entries.push_back({tr("copy_warDoor", entries.size() + 1), learned(exp), dropsOf({.item_list = found})});
            // Adds up the items that the entries show, so that the last one agrees with them: 2
            // and 3 of one item make 5.
            for (const auto& [id, count] : entries.back().items)
                total[id] += count;
        }
        entries.push_back({"copy_spoils", learned(exp * std::ssize(swept.item_list)), total, true});
        game.device.music.playEffect("campaign_horn");
        part<ResultRoll>("roll").play(std::move(entries), [this] {
            busy_.release();
            game.prompts->showMsg("word_completeSweep");
            game.events.dispatchEvent({CampaignEvent::surpriseBoxDue});
        });
    }

    const StageRow* stage_ = nullptr;
    int times_ = 1;
    Hold busy_;
};

}

void registerStageDetail(Features& features)
{
    features.view<StageDetail>(CampaignDungeonMgr::STAGE_DETAIL);
    features.view<RaidsView>(CampaignDungeonMgr::RAIDS_VIEW);
}

}
