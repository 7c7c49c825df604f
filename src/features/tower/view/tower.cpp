/*
 * Shows the towers as a list of cards and registers the tower feature with its managers, windows,
 * red dots and route targets. The manager holds the tower list; the view reads it through told()
 * and itself keeps only the id of the selected card, so a write to the list is enough to have the
 * cards drawn again. A touch on a card ends in select, choose or openChest, which pass the work on
 * to the manager, to the spending of diamonds or to the route to the VIP levels.
 */
#include "tower/view/tower.h"

#include "campaign/view/campaign.h"
#include "campaign/view/scenery.h"
#include "tower/model/tower_mgr.h"
#include "ui/icons/icon.h"
#include "ui/named.h"
#include "ui/widgets/reward_box.h"
#include "ui/windows/claim_view.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

constexpr auto totalRewardDot = "bind_dungeon_rwd", shopRoute = "dungeon_shop";

constexpr int cardsInSight = 3;

// The towers side by side, each with how far the player has come, its chest and the way in; below them his resets and
// stars, and the ways to the rules, the ranking and the shop.
class DungeonEntryView final : public View
{
public:
    explicit DungeonEntryView(Game& its) : View(its, "tower_entry"), towers_(its.get<ChallengeDungeonMgr>()) {}

    void build() override;
    void show(const ViewArgs&) override;

private:
    const TowerList& told() const { return towers_.towers.get(); }
    int resetsADay() const { return getStaticEffects(game.books).dungeon_num; }
    // A tower that the list doesn't hold yields a default entry, so a card can be drawn for it
    // without a check. It returns a copy; changing it doesn't change the list.
    TowerEntry entryOf(const std::string& id) const
    {
        const auto known = told().dnf_list.find(id);
        return known == told().dnf_list.end() ? TowerEntry() : known->second;
    }

    void showCounts();
    void showCard(ListRow& card, const TowerRow& tower);
    void showLand(ListRow& card, const TowerRow& tower, bool open);
    void showChest(ListRow& card, const std::string& id, const TowerEntry& entry);
    void openChest(const std::string& id);
    void select(const std::string& id);
    void choose(const std::string& id);

    ChallengeDungeonMgr& towers_;
    std::string selected_;
};

void DungeonEntryView::build()
{
    button("help").onClicked([this] { showRules(game, {"dungeons_rule_tips"}); });
    button("ranking").onClicked([this] { towers_.openRanking(); });
    button("shop").onClicked([this] { game.routes.goTo(shopRoute); });
    // The cards read the list afresh when they are drawn, so a refresh is enough here and the rows
    // needn't be handed over again.
    towers_.towers.bindWrites(*this, [this](const TowerList&) { list("cards").refresh(); });
}

// It begins at the tower that he is climbing, or else at his highest.
void DungeonEntryView::show(const ViewArgs&)
{
    showCounts();
    std::vector<const TowerRow*> rows;
    // An id without a row in the tables is left out, since a card can't be drawn without its row.
    for (const std::string& id : told().inSight())
        if (const TowerRow* row = game.device.tables.get<TowerRow>().find(id))
            rows.push_back(row);
    list("cards").show(rows, [this](ListRow& card, const TowerRow* const& tower) { showCard(card, *tower); });
    const int first = towers_.getType().empty() ? told().highestOpen() : lastNumberOf(towers_.getType());
    // The tower comes to stand last among the cards in sight: for tower 5 the list scrolls to item
    // 3, so that 3, 4 and 5 show. Up to tower 3 no scrolling is needed.
    if (first > cardsInSight)
        list("cards").scrollToItem(std::to_string(first - cardsInSight + 1), QEScrollList::At::first);
}

void DungeonEntryView::showCounts()
{
    int stars = 0;
    for (const auto& [id, entry] : told().dnf_list)
        stars += entry.star;
    // A player without daily resets sees a plain 0 instead of a fraction over zero. With one left
    // of two it reads 1/2.
    const std::string resets = resetsADay() > 0 ? fmt::format("{}/{}", told().refresh_num, resetsADay()) : "0";
    label("resets").plain(named("dungeons_tips22", resets));
    label("stars").plain(named("dungeons_tips37", stars));
}

// Runs again at each refresh, and a card may have stood for another tower before. So every part is
// set in both cases, shown or hidden, and nothing is left over from the last tower. The name must
// be set here, because the touch handlers of the land and the chest find their tower by it.
void DungeonEntryView::showCard(ListRow& card, const TowerRow& tower)
{
    const std::string id = tower.id();
    const TowerEntry entry = entryOf(id);
    const bool open = entry.open == 1, needsReset = entry.attack == 1;
    card.name(id);
    card.onClicked([this, id] { select(id); });
    card.picture("chosen").visible(id == selected_);
    card.label("name").setString(towerName(id));
    showLand(card, tower, open);
    showChest(card, id, entry);

    card.part<Node>("progress").visible(open);
    card.label("floors").plain(named("dungeons_tips35", fmt::format("{}/{}", entry.lv, tower.mights.size())));
    card.label("won").plain(named("dungeons_tips36", entry.star));
    card.label("locked").setString(open                      ? ""
                                   : tower.condition.empty() ? tr("dungeons_locked")
                                                             : tr("dungeons_tips40", tr(towerName(tower.condition))));
    // A place without a reward is written too, or a card used again would keep the icon of its
    // former tower.
    for (int place = 1; place <= 3; ++place) {
        const auto drop = tower.reward.find(place);
        card.part<QEIcons>(fmt::format("drop{}", place))
            .show({.id = drop == tower.reward.end() ? "" : drop->second, .grey = !open});
    }

    // With fewer resets than the highest VIP levels give, the button leads to those.
    constexpr int mostResets = 2;
    // While one tower is being climbed, the buttons of the others are disabled.
    const bool isFree = towers_.getType().empty() || towers_.getType() == id;
    // With two resets a day and none left, the button is disabled, as more VIP wouldn't help. With
    // one a day and none left it stays enabled, and choose offers the way to VIP.
    const bool isSpent = needsReset && told().refresh_num == 0 && resetsADay() == mostResets;
    // Both buttons lead to choose, which decides by the entry whether to enter or to reset. Only
    // one of them is visible at a time.
    for (const auto& [name, shown] : {std::pair{"enter", !needsReset}, {"reset", needsReset}})
        card.button(name).setIsEnabled(isFree && !isSpent).onClicked([this, id] { choose(id); }).visible(open && shown);
    card.button("enter").setLabelString(towers_.getType() == id ? "dungeons_climb_on" : "word_duel");
    if (lastNumberOf(id) == 1)
        game.controls.registerControlID("btn_tower_enter", {.ctrl = &card.button("enter")});
}

// The lock and the filter are set before the early return, because a tower can open while its card
// keeps the same land.
void DungeonEntryView::showLand(ListRow& card, const TowerRow& tower, bool open)
{
    Node& frame = card.part<Node>("land");
    if (!frame.takesTouches()) // a new card, which will stand for other towers too
        frame.onClick([this, &card](const Touch&) {
            // The id is read at the time of the touch. One captured when the handler was set would
            // go stale as soon as the card is used for another tower.
            const std::string id = card.name();
            entryOf(id).open == 1 ? choose(id) : select(id);
        });
    frame.filter(open ? Filter() : lockedLook());
    card.picture("lock").visible(!open);
    // The window below is named after its land, which tells a later call that the scenery is
    // already built. This spares building it at every refresh.
    if (!frame.children().empty() && frame.children().front()->name() == tower.land)
        return;
    frame.removeAllChildren();
    const Size room = frame.size();
    auto& window = frame.add<ClipRect>(room);
    window.name(tower.land).anchor(0, 0);
    // The tower's number is the seed, so building the card again for the same tower asks for the
    // same scenery. The clearing leaves 70 free on either side: in a room 300 wide it runs from 70
    // to 230.
    window.add<Scenery>(Scenery::Plan{.size = room,
                                      .horizon = room.height * 0.46f,
                                      .regions = {{&game.device.tables.get<Land>().at(tower.land)}},
                                      .clearings = {{70, 0, room.width - 140, 60}},
                                      .scale = 0.55f,
                                      .seed = std::uint32_t(tower.name)});
    window.add<Sprite>(fmt::format("dungeonItem{}", tower.name)).anchor(0.5f, 0).pos(room.width / 2, 0).z(1);
}

void DungeonEntryView::showChest(ListRow& card, const std::string& id, const TowerEntry& entry)
{
    const Claimable box = totalReward(game.device.tables, id, entry);
    card.part<QERedDot>("waits").setShow(box.ready() && game.device.config.OPEN_RED_DOT);
    auto& chest = card.part<RewardBox>("chest").show(box.state());
    // Set once for each card, like the touch on the land, and for the same reason it asks the card
    // for its name.
    if (!chest.takesTouches())
        chest.onClick([this, &card](const Touch&) { openChest(std::string(card.name())); });
}

void DungeonEntryView::openChest(const std::string& id)
{
    select(id);
    const Claimable box = totalReward(game.device.tables, id, entryOf(id));
    if (box.taken)
        return;
    // Holds the manager and the id but not this view, so claiming doesn't depend on the view that
    // made the offer.
    auto take = [&towers = towers_, id](Owner&, const std::function<void()>& close) {
        towers.getReward({id});
        close();
    };
    towers_.openView(ChallengeDungeonMgr::REWARD, ClaimOffer{box, "dungeons_tips45", take});
}

void DungeonEntryView::select(const std::string& id)
{
    selected_ = id;
    list("cards").refresh();
}

// Enters at once unless the tower needs a reset. Then it offers a reset for diamonds if one is
// left, or else the way to more VIP. The lookup needs the tower to be in the list; the land and
// the buttons lead here only for an open tower.
void DungeonEntryView::choose(const std::string& id)
{
    select(id);
    if (told().dnf_list.at(id).attack != 1)
        return towers_.enter(id);
    if (told().refresh_num > 0) {
        // A function, not a finished value: price and entry are read when the offer is asked for.
        const auto offer = [this, id] {
            return Spending{.num = towerRules(game.device.tables).reset_price,
                            .tips = tr("dungeons_tips23", tr(towerName(id))),
                            .promptKey = "dungeon_reset",
                            .about = entryOf(id).attack};
        };
        spendDiamonds(game, offer, *this, [this, id] { towers_.enter(id); });
        return;
    }
    askToConfirm(game, {.text = "dungeons_tips50"}, *this, [this] {
        // The view closes only if the route could be taken; otherwise the player stays with the
        // towers.
        if (game.routes.goTo("more_vip"))
            closeView();
    });
}

// Gives the state of each dot by its key. The daily and target rewards come from the run, while
// the last dot is on as soon as a single tower has its chest ready.
Value towerDots(Game& game)
{
    const auto& towers = game.get<ChallengeDungeonMgr>();
    const auto isReady = [](const auto& tower) { return tower.second.reward == TowerEntry::ready; };
    return {{"dungeon_dnf_rwd_daily", towers.run->daily_reward},
            {"dungeon_dnf_rwd_target", towers.run->target_reward},
            {totalRewardDot, std::ranges::any_of(towers.towers->dnf_list, isReady)}};
}

}

void registerTowers(Features& features)
{
    features.manager<ChallengeDungeonMgr>();
    features.view<DungeonEntryView>(ChallengeDungeonMgr::ENTRY);
    features.view<ClaimView>(ChallengeDungeonMgr::REWARD);
    registerTowerClimb(features);
    registerTowerLists(features);
    registerTowerSummit(features);
    // The watch must cover everything that towerDots reads, here the tower list and the run. A
    // value read there but not watched here would leave the dots stale.
    features.redDots.push_back({RedDot::REWARD_DUNGEON_DNF, "", towerDots, [](Game& game, RedDotWatch& watch) {
                                    const auto& towers = game.get<ChallengeDungeonMgr>();
                                    watch.on(towers.towers).on(towers.run);
                                }});
    features.target("func_challenge_dungeon",
                    [](Game& game, const Value&) { game.get<ChallengeDungeonMgr>().openDungeonEntryView(); });
    features.target("view_dungeonShop", [](Game& game, const Value&) { game.get<ChallengeDungeonMgr>().shop.open(); });
    features.target("func_dungeon_ranking",
                    [](Game& game, const Value&) { game.get<ChallengeDungeonMgr>().openRanking(); });
}

}
