/*
 * Draws a trail of battles as pages of a map, where the player fights the next stage, opens the
 * chest that follows it and, on the expedition, can start over. One view class serves both trails,
 * and isAncient() picks the parts, bindings and rules that differ. Progress lives in the manager:
 * a tap calls it, a write to its data runs refresh(), and the maps are drawn again from
 * progress(). The view itself keeps little more than the number of maps it last filled in. At the
 * end the views, the jump targets and the red dot of the reset button are registered.
 */
#include "expedition/view/expedition.h"

#include "campaign/view/campaign.h"
#include "campaign/view/scenery.h"
#include "expedition/model/expedition_mgr.h"
#include "lord/model/lord_mgr.h"
#include "scene/animation.h"
#include "scene/figure.h"
#include "seven_day/model/seven_day_mgr.h"
#include "shop/view/shop.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/lists/page_view.h"
#include "ui/named.h"
#include "ui/view.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/reward_box.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/claim_view.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

constexpr Size spotSpace{1120, 685}; // on which the tables place stages and chests
// showMap() keeps the arrow this far below the upper edge, so that it isn't cut off over a high
// spot.
constexpr float arrowRoom = 136;     // from what the arrow points at up to its top
// The red dot's rule writes its value under this key and the reset button reads it there, so both
// must use the same one.
constexpr auto resetDot = "daily_reset";

// A trail on its three maps: who waits at each stage as far as the player has come, the chests, and an arrow to what
// comes next. The second map turns up when the last chest of the first one is open.
class TrailView final : public View
{
public:
    TrailView(Game& its, Trail trail)
        : View(its, "trail"), trail_(trail), expeditions_(its.get<ExpeditionMgr>()),
          row_(trailRow(its.device.tables, trail))
    {
    }

    void build() override;
    void show(const ViewArgs&) override;

private:
    // Asked for anew at each call instead of being kept, so that handlers which run later see the
    // present state.
    TrailProgress progress() const { return expeditions_.progress(trail_); }
    bool isAncient() const { return trail_ == Trail::ancient; }
    QEPageView& maps() const { return part<QEPageView>("maps"); }

    void buildExpedition();
    void buildAncient();
    void refresh();
    void showButtons();
    void showMap(ListRow& map, int page);
    void addStage(Node& map, int stage, Vec2 at);
    void addChest(Node& map, int stage, Vec2 at);
    void tapStage(int stage);
    void tapChest(RewardBox& chest, int stage);
    void askForReset();

    const Trail trail_;
    ExpeditionMgr& expeditions_;
    const TrailRow& row_;
    // How many maps the page view was last filled with. 0 makes the next refresh() fill it anew.
    int pages_ = 0;
};

void TrailView::build()
{
    setTitleName(row_.title);
    part<Node>("expedition").visible(!isAncient());
    part<Node>("ancient").visible(isAncient());
    button("before").onClicked([this] { maps().turnPage(-1); });
    button("after").onClicked([this] { maps().turnPage(1); });
    // A page can also change outside refresh(), and the two arrow buttons must follow it then too.
    maps().onPageChange(*this, [this](int) { showButtons(); });
    button("help").onClicked([this] {
        showRules(game, {isAncient() ? "ancient_rule_tips" : "Expedition_rule_tips", "BattleDescription_Hero"});
    });
    // Each half binds the record of its own trail, so a write to the other trail's record doesn't
    // redraw this view.
    isAncient() ? buildAncient() : buildExpedition();
}

void TrailView::buildExpedition()
{
    button("shop").onClicked([this] { expeditions_.shop.open(); });
    button("reset").onClicked([this] { askForReset(); });
    bindRedDot(button("reset"), {.ids = {{RedDot::EXPEDITION_DOT, resetDot}}});
    part<QEIcons>("coin").show({.id = "EPG"});
    bindHeld(game, *this, "EPG", [this](std::int64_t held) { label("coins").plain(std::to_string(held)); });
    // Stages, rivals, chests and the count of resets are all read again after a write, so no
    // single change needs handling of its own.
    expeditions_.info.bindWrites(*this, [this](auto&) { refresh(); });
}

void TrailView::buildAncient()
{
    expeditions_.ancient.bindWrites(*this, [this](auto&) { refresh(); });
}

void TrailView::show(const ViewArgs&)
{
    // Maps count from 1, so 0 differs from any real number and refresh() fills the page view from
    // the start instead of just redrawing its rows.
    pages_ = 0;
    refresh();
    // Opens on the furthest map. Maps count from 1 and the page view from 0, so map 3 is page 2
    // there.
    maps().setCurPage(progress().page() - 1);
    showButtons();
    // The manager is asked second, so hearsOfEnd() isn't called while stages are still to be won.
    if (progress().pass >= stagesOfATrail && expeditions_.hearsOfEnd(trail_))
        game.prompts->showMsg("Expedition_tips3");
}

void TrailView::refresh()
{
    const int pages = progress().page();
    // Stores the new number and compares the old one in a single step. With the same number the
    // maps are redrawn in place and the player stays on his page. When it goes from 1 to 2, the
    // page view gets the numbers 1 and 2 and moves to index 1, the new map.
    if (std::exchange(pages_, pages) == pages) {
        maps().refresh();
    } else {
        std::vector<int> numbers;
        for (int page = 1; page <= pages; ++page)
            numbers.push_back(page);
        maps().show(std::move(numbers), [this](ListRow& map, int page) { showMap(map, page); });
        maps().setCurPage(pages - 1, pages > 1);
    }
    showButtons();
    if (isAncient()) {
        // The end of the countdown is handed to the manager. This view changes when the ancient
        // record is written, through the binding of buildAncient().
        part<QECountdown>("left").format(getAtvTimerStr).untilNews(game.serverTime, expeditions_.ancientEnd(), [this] {
            expeditions_.renewRuins();
        });
        std::vector<std::string> news;
        for (const auto& [place, who] : expeditions_.ancient->pass_info)
            news.push_back(who);
        list("pioneers").show(std::move(news), [](ListRow& row, const std::string& who) {
            row.part<QERichText>("news").tr("themeactivity_expedition_tips1", who);
        });
        return;
    }
    const int left = expeditions_.resetsLeft();
    label("resets").plain(named("word_ResidualFrequency", left));
    // With no resets left the button still works if some level brings more, because askForReset()
    // then offers the way there. It is disabled when neither is the case.
    button("reset").setIsEnabled(left > 0 || levelWithMoreResets(game.device.tables, expeditions_.info->num));
}

void TrailView::showButtons()
{
    // On map 2 of 3 both buttons show, on the first map just the one onwards, and with a single
    // map none.
    const int page = maps().getCurPage() + 1;
    button("before").visible(page > 1);
    button("after").visible(page < pages_);
}

void TrailView::showMap(ListRow& map, int page)
{
    // A refresh draws on the same row again. Without this, stages, chests and arrows would pile up
    // on it.
    map.removeAllChildren();
    const auto &stages = row_.stages.at(page), &chests = row_.chests.at(page);
    // The tables measure from the top left, the map from the bottom left, so the height is turned
    // over. The spot {560, 137} becomes the shares 0.5 and 1 - 0.2 = 0.8, which is (500, 480) on a
    // map of 1000 by 600.
    const auto placeOf = [&](const std::array<float, 2>& spot) {
        return Vec2{spot[0] / spotSpace.width, 1 - spot[1] / spotSpace.height} * map.size().vec();
    };
    // The road comes in from beyond the left edge at the height of the first stage. The seed
    // depends on the map and the trail alone, so a redraw asks for the same scenery, while the
    // maps of one trail get different seeds.
    Scenery::Plan plan{.size = map.size(),
                       .horizon = map.size().height * 0.86f,
                       .regions = {{&game.device.tables.get<Land>().at(row_.lands.at(std::size_t(page - 1)))}},
                       .road = {{-20, placeOf(stages.front()).y}},
                       .scale = 0.6f,
                       .seed = std::uint32_t(10 * page + int(trail_))};
    // The road passes a stage, then its chest, then the next stage. Every one of these spots gets
    // a clearing of 100 by 90 around it: for a spot at (300, 200) it begins at (250, 176).
    for (std::size_t place = 0; place < stages.size(); ++place)
        for (const Vec2 at : {placeOf(stages[place]), placeOf(chests[place])}) {
            plan.road.push_back(at);
            plan.clearings.push_back({at.x - 50, at.y - 24, 100, 90});
        }
    // It leaves beyond the right edge at the height of the last chest, which is the last point
    // added above.
    plan.road.push_back({map.size().width + 20, plan.road.back().y});
    map.add<Scenery>(plan);

    auto& arrow = map.add<GuideArrow>(GuideArrow::Options{.target = {0, 130}, .picture = "guide_arrow_green"});
    arrow.z(3).name("arrow");
    for (std::size_t place = 0; place < stages.size(); ++place) {
        // Stages count on from map to map, while a place begins at 0 on each. The first place of
        // the second map is thus the stage right after STAGE_NUM_PER_PAGE.
        const int stage = STAGE_NUM_PER_PAGE * (page - 1) + int(place) + 1;
        // The pad is drawn for hidden stages too, so the player sees how many are still to come.
        map.add<Sprite>("campaign_pad").pos(placeOf(stages[place]) - Vec2{0, 6});
        addStage(map, stage, placeOf(stages[place]));
        addChest(map, stage, placeOf(chests[place]));
        // At most one stage is the next one, so the arrow is switched on just on the map that
        // holds it. It points at the chest while that waits, otherwise at the stage.
        if (stage == progress().next()) {
            const Vec2 next = placeOf(progress().chestWaits() ? chests[place] : stages[place]);
            // On a map 600 high the arrow stands at 464 at most, so for a spot at 480 it sits a
            // little lower than the spot.
            arrow.pos(next.x, std::min(next.y, map.size().height - arrowRoom));
            arrow.setShow(true);
        }
    }
}

// The stage behind a closed chest is in sight on the expedition.
void TrailView::addStage(Node& map, int stage, Vec2 at)
{
    const StageState state = stateOf(progress(), stage);
    // With 4 stages won and the fourth chest still closed, stage 5 counts as hidden. The
    // expedition draws it all the same, but not stage 6, and among the ruins neither is drawn.
    if (state == StageState::hidden && (isAncient() || stage != progress().pass + 1))
        return;
    Node& spot = map.add<Node>();
    spot.name(fmt::format("stage{}", stage)).pos(at).z(1);
    addLayout(game, spot, "trail_stage");
    const Parts parts(&spot);
    const bool won = stage <= progress().pass;
    auto& boss = parts.part<Figure>("boss");
    if (isAncient())
        boss.costume("M" + game.device.tables.get<AncientStage>().at(std::to_string(stage)).boss_id);
    const auto& rivals = expeditions_.info->npc_list;
    // The list is looked up by stage and may have no rival for it. The lord's part is then hidden
    // and nothing is read from the missing entry.
    const auto rival = rivals.find(stage);
    parts.part<Node>("lord").visible(!isAncient() && rival != rivals.end());
    if (!isAncient() && rival != rivals.end()) {
        parts.part<QEPlayerHead>("head").show(game, rival->second, won);
        parts.label("lv").plain(std::to_string(rival->second.lv));
    }
    if (state == StageState::toFight)
        parts.part<Node>("fire").addChild(getPlayingAnimation("dungeon_battle_fire"));
    // A won stage stands still in the locked look. It gets no tap handler below, so tapStage()
    // never hears of it.
    if (won)
        boss.hold("stand").filter(lockedLook());
    parts.picture("won").visible(won);
    if (!won)
        parts.part<Node>("tap").onClick([this, stage](const Touch&) { tapStage(stage); });
}

void TrailView::addChest(Node& map, int stage, Vec2 at)
{
    const StageState state = stateOf(progress(), stage);
    if (state == StageState::hidden)
        return;
    // Chests 3, 6, 9 and so on are gold, those between them wood.
    auto& chest = map.add<RewardBox>(RewardBox::Options{.chest = stage % 3 == 0 ? "gold" : "wood"});
    chest.name(fmt::format("chest{}", stage)).size(66, 66).anchor(0.5f, 0.3f).pos(at).z(2);
    // What is neither opened nor waiting counts as locked, which includes the chest of the stage
    // that is fought next.
    chest.show(state == StageState::chestOpened  ? ClaimState::taken
               : state == StageState::chestWaits ? ClaimState::ready
                                                 : ClaimState::locked);
    chest.onClick([this, &chest, stage](const Touch&) { tapChest(chest, stage); });
}

void TrailView::tapStage(int stage)
{
    // A waiting chest holds up every fight, even when the stage behind it is in sight. Without
    // one, a tap on a stage other than the next does nothing.
    if (progress().chestWaits())
        game.prompts->showMsg("msg_code_1295");
    else if (stage == progress().next())
        expeditions_.prepareBattle(trail_);
}

// Among the ruins a chest shows first what it holds.
void TrailView::tapChest(RewardBox& chest, int stage)
{
    // On the expedition a ready chest opens at once, without a window. Locked and opened ones, and
    // all of those among the ruins, go on to the claim window below.
    if (chest.state() == ClaimState::ready && !isAncient()) {
        game.device.music.playEffect("campaign_box");
        // Ends what the chest is playing, including the sequence of an earlier tap. The request
        // comes last in the sequence, after 0.12 + 0.1 + 0.1 = 0.32 seconds, so a quick second tap
        // starts the movement over instead of asking twice.
        chest.stopAll();
        chest.run(sequence(scaleTo(0.12, 1.2f, 0.75f), scaleTo(0.1, 0.9f, 1.25f), scaleTo(0.1, 1),
                           call([this] { expeditions_.openChest(trail_, *this, [] {}); })));
        return;
    }
    // The number of surprises stands in the expedition's table, so the ruins skip the lookup and
    // count as having none.
    const int surprises =
        isAncient() ? 0 : expeditionStage(game.device.tables, expeditions_.info->section_id, stage).draw_num;
    game.scenes.getScene()->views.open(
        ClaimView::path,
        ClaimOffer{.box = {.reward = expeditions_.chestOf(trail_, stage),
                           .progress = chest.state() == ClaimState::ready,
                           .taken = chest.state() == ClaimState::taken},
                   .wanted = surprises > 0 ? tr("expedition_surprises", surprises) : "expedition_chest",
                   .take = [this](Owner& window, std::function<void()> taken) {
                       // The request belongs to the claim window that passes itself in, not to the
                       // map behind it.
                       expeditions_.openChest(trail_, window, std::move(taken));
                   }});
}

void TrailView::askForReset()
{
    // There are three ways from here: no resets left, a reset that costs diamonds, and a free one.
    // The first must be tested first, for a price says nothing when no reset is to be had.
    const int used = expeditions_.info->num;
    const Items price = resetPrice(game.device.tables, used);
    // A chest that still waits is lost by the reset. The warning goes into both questions that
    // lead to one, and not into the offer of a higher level, which resets nothing.
    const std::string loss =
        progress().chestWaits() ? fmt::format("<br/><color=red>{}</color>", tr("expedition_chest_lost")) : "";
    if (expeditions_.resetsLeft() == 0) {
        // refresh() enables the button without resets just when such a level exists, so the 0 is a
        // mere fallback.
        const auto level = levelWithMoreResets(game.device.tables, used);
        askToConfirm(game, {.text = tr("Expedition_tips6", level.value_or(0))}, *this, [this] {
            // The map closes only if the route could be taken. Otherwise the player stays where he
            // was.
            if (game.routes.goTo("more_vip"))
                closeView();
        });
    } else if (!price.empty()) {
        // Price and warning are copied, since the offer can be asked for after this method has
        // ended. The number of used resets is read afresh each time.
        const auto offer = [this, price, loss] {
            return Spending{
                .num = int(price.at("D")), .tips = tr("Expedition_tips10") + loss, .about = expeditions_.info->num};
        };
        spendDiamonds(game, offer, *this, [this] { expeditions_.reset(); });
    } else {
        askToConfirm(game,
                     {.text = tr(progress().pass >= stagesOfATrail ? "Expedition_tips4" : "Expedition_tips5") + loss,
                      .type = MsgBoxType::eQuery,
                      .about = [this] { return expeditions_.info->num; }},
                     *this, [this] { expeditions_.reset(); });
    }
}

}

void registerExpeditions(Features& features)
{
    features.manager<ExpeditionMgr>();
    // Each maker keeps its own copy of the trail, because it is called long after the pair of this
    // loop is gone.
    for (const auto& [path, trail] :
         {std::pair{ExpeditionMgr::MAP, Trail::expedition}, {ExpeditionMgr::ANCIENT_MAP, Trail::ancient}})
        features.view(path, [trail = trail](Game& game) { return std::make_unique<TrailView>(game, trail); });
    features.target("view_expedition",
                    [](Game& game, const Value&) { game.get<ExpeditionMgr>().openMap(Trail::expedition); });
    features.target("func_ancient_expedition",
                    [](Game& game, const Value&) { game.get<ExpeditionMgr>().openMap(Trail::ancient); });
    features.target("view_expeditionShop", [](Game& game, const Value&) { game.get<ExpeditionMgr>().openShop(); });
    // A new day brings resets, and who has come to the end has a use for them.
    features.redDots.push_back(
        {RedDot::EXPEDITION_DOT, "",
         [](Game& game) {
             const auto& expeditions = game.get<ExpeditionMgr>();
             const bool isDone = expeditions.info->pass >= stagesOfATrail;
             // A locked expedition never shows the dot. Otherwise new resets light it at any
             // stage, and leftover resets only after the last stage is won.
             return Value{{resetDot, game.unlocks.whyLocked("EXPEDITION").empty() &&
                                         (expeditions.newResets.get() || (isDone && expeditions.resetsLeft() > 0))}};
         },
         [](Game& game, RedDotWatch& watch) {
             const auto& expeditions = game.get<ExpeditionMgr>();
             // What the rule above reads must be watched here, or the dot keeps an old value. The
             // lord's level is watched too, although the rule doesn't read it directly.
             watch.on(expeditions.info).on(expeditions.newResets);
             watch.on(game.get<UserLordMgr>().lord.lv);
         }});
}

}
