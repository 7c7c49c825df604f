/*
 * Shows how the last battle ended and lets the player leave, fight again, replay it or open the
 * analysis. build sets what both outcomes share and then takes one of two ways: a victory follows
 * the timetable of victoryTimes, with flag and stars, heroes, spoils and at last the buttons,
 * while a defeat fills the list of tips. heroesOf and dropsShown gather the data for the victory
 * beforehand, since the timetable depends on how many there are. A ranking by harm is added to
 * either when the battle has one. Closing leads out of the battle scene.
 */
#include "bag/rules/items.h"
#include "battle/model/battle_mgr.h"
#include "battle/view/effect_kit.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "result/rules/analysis.h"
#include "result/view/lose_tips.h"
#include "result/view/result.h"
#include "scene/figure.h"
#include "scene/particles.h"
#include "ui/icons/icon.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

constexpr auto guideFigure = "10015"; // who consoles the player
constexpr Size iconSize{70, 70};
constexpr float iconStep = 82;

// A hero's icon as it stands after the battle, with the number of levels he gained.
struct HeroShown {
    IconData icon;
    int lv_up_num = 0;

    bool learned() const { return icon.exp_obtain > 0 || lv_up_num > 0; }
};

// None when nobody has learned anything. What the result doesn't say of a hero is taken from the start data and from
// his record.
std::vector<HeroShown> heroesOf(Game& game, const LastBattle& battle)
{
    const BattleKind& kind = battleKind(game.device.tables, battle.request.order.battle_type);
    // The start data is read as a result only if the result lists no heroes at all; the two lists
    // aren't mixed.
    const auto told = battle.result->hero_list.empty() ? readResult(battle.start).hero_list : battle.result->hero_list;
    // Needed for the teams as they went into battle, so it can do without statistics. The player's
    // camp comes first, as ownCamp is the default.
    const DamageAnalysis before = analyse(game.device.tables, battle.start, *battle.result, {});
    std::vector<HeroShown> heroes;
    for (const TeamReport& team : before.camps[0].teams) {
        // The order is that of the teams. A team whose hero isn't in the list is left out, and so
        // are heroes in the list who have no team.
        const auto entry = told.find(team.heroid);
        if (entry == told.end())
            continue;
        const HeroResult& hero = entry->second;
        // May be null if the player doesn't have this hero; his progress then counts as 0.
        const Hero* owned = game.get<HeroMgr>().heroes.had.find(hero.id);
        const double ownRate = owned ? progressOf(*owned, game.device.tables.get<HeroLevel>()).rate() : 0;
        // Stands in when the result is silent about a hero's experience: a battle worth 120 with
        // 30 added for him gives 150. Without a set amount it is the default of an icon.
        const std::int64_t usual = battle.request.hero_exp > 0 ? battle.request.hero_exp + hero.vip_add_exp.value_or(0)
                                                               : IconData().exp_obtain;
        const int lv = hero.lv.value_or(team.lv);
        // What the result says of a hero wins over what the team brought along. Levels gained are
        // the difference between the two, 2 for a hero who went from 10 to 12, and never below 0.
        // They count only in kinds of battle that have level_ups.
        heroes.push_back({{.id = hero.id,
                           .lv = lv,
                           .star = hero.star.value_or(team.star),
                           .military_lv = hero.military_lv.value_or(team.military_lv),
                           .exp_rate = float(hero.exp_rate.value_or(ownRate)),
                           .exp_obtain = hero.exp_obtain.value_or(usual)},
                          kind.level_ups ? std::max(0, lv - team.lv) : 0});
    }
    // One hero who learned something is enough to keep the whole row, including those who got
    // nothing.
    if (std::ranges::none_of(heroes, &HeroShown::learned))
        heroes.clear();
    return heroes;
}

std::vector<IconData> dropsShown(Game& game, const LastBattle& battle)
{
    // What the result brought comes first, then what the request had earned. An item found in both
    // gets two icons. The sort is stable, so items of equal rank keep this order.
    std::vector<IconData> drops;
    for (const Items& found : {dropsOf(*battle.result), battle.request.earned})
        for (const auto& [id, count] : found)
            drops.push_back({id, count});
    std::ranges::stable_sort(drops, {}, [&](const IconData& drop) { return kindOf(game.books, drop.id).sort; });
    return drops;
}

// Victory with stars, experience and spoils, or defeat with the ways to grow stronger. It stays until its scene goes.
class BattleResultView final : public View
{
public:
    explicit BattleResultView(Game& its) : View(its, "battle_result") {}

    void build() override;

private:
    void onEnter() override;
    bool onCloseView() override;

    UserBattleMgr& battles() const { return game.get<UserBattleMgr>(); }
    const LastBattle& battle() const { return *battles().last(); }
    const BattleServerResult& result() const { return *battle().result; }

    void createMenu();
    void createResultWin();
    void makeRoom(bool learned, bool found);
    void rejoice();
    void showStars();
    void showHeroes(const std::vector<HeroShown>& heroes, double arrival);
    void showDrops(const std::vector<IconData>& drops);
    void addHarmRank(const HarmRank& rank);

    EffectKit kit_{game.device.tables};
};

void BattleResultView::build()
{
    require(battles().last() && battle().result, "there is no result to show");
    // Not each other's opposite. When win is 0 neither the flag nor the tips are shown, yet the
    // verdict and the figure are those of a defeat.
    const bool won = result().won(), lost = result().win == enemyCamp;
    if (result().win == 0)
        report("BattleResultView createResult, error result: win = 0.");
    part<Node>("dim").stopTouches();
    part<Figure>("bust")
        .costume(bustOf(won ? "self" : guideFigure, game.get<UserLordMgr>().lord.head))
        .loop(won ? "stand" : "console");
    picture("niche").picture(won ? "battle_result_niche_win" : "battle_result_niche_lose");
    picture("glory").visible(won).run(forever(rotateBy(24, 360)));
    picture("flag").picture(won ? "battle_result_flag_win" : "battle_result_flag_lose").visible(won || lost);
    label("verdict").tr(won ? "battle_victory" : "battle_defeat");
    part<Node>("win").visible(won);
    part<Node>("lose").visible(lost);
    createMenu();
    if (won)
        createResultWin();
    else if (lost)
        showLoseTips(*this, list("tips"));
    if (battle().harmRank)
        addHarmRank(*battle().harmRank);
}

void BattleResultView::createMenu()
{
    // Decides which of two buttons is shown, confirm or continue_battle. They are never visible
    // together.
    const bool again = !result().won() && battleKind(game.device.tables, battle().request.order.battle_type).again;
    button("close").onClicked([this] { closeView(); });
    // The answer tells whether the key was used up, so other keys are passed on.
    onKey([this](const std::string& key) {
        if (key == "back")
            closeView();
        return key == "back";
    });
    button("confirm").onClicked([this] { closeView(); }).visible(!again);
    button("continue_battle").onClicked([this] { battles().fightAgain(); }).visible(again);
    button("damage_analysis").onClicked([this] { battles().showDamageAnalysis(); });
    button("play_back").onClicked([this] { battles().replayLastBattle(); });
    // The id goes to whichever of the two buttons is visible.
    game.controls.registerControlID("btn_battle_confirm", {button(again ? "continue_battle" : "confirm")});
    if (!result().won())
        game.controls.registerControlID("btn_battle_close", {button("close")});
}

void BattleResultView::onEnter()
{
    game.device.music.playEffect(result().won() ? "Battle_Win" : "Battle_Lose");
    part<Node>("panel").setScale(0.8f).opacity(0).run(
        sequence(together(scaleTo(0.2, 1.05f), fadeIn(0.1)), scaleTo(0.1, 1), call([this] {
                     // After a victory createResultWin tells this later, when the buttons come.
                     // Here it is told for the other outcomes, once the panel has sprung into
                     // place, so each outcome has just one moment for it.
                     if (!result().won())
                         tellEntered();
                 })));
    // A direct fight needs no tap: the window closes by itself after 3 seconds.
    if (battles().direct_fight)
        performWithDelay([this] { closeView(); }, 3);
}

void BattleResultView::createResultWin()
{
    const std::vector<HeroShown> heroes = heroesOf(game, battle());
    const std::vector<IconData> drops = dropsShown(game, battle());
    const bool levelUp = std::ranges::any_of(heroes, [](const HeroShown& hero) { return hero.lv_up_num > 0; });
    // Counts what will really be shown. An empty row of heroes or spoils takes no time of its own.
    const VictoryTimes times = victoryTimes(int(heroes.size()), levelUp, int(drops.size()));

    // Hidden until the last step below brings it back.
    part<Node>("menu").visible(false);
    // Moves the flag and stars if need be, so it has to come before they appear.
    makeRoom(!heroes.empty(), !drops.empty());
    label("time_up").visible(battle().timeUp);
    // The flag is there from the start but can't be seen. After 0.3 seconds it fades in while
    // shrinking from double size, and the first star sets out at the same moment.
    picture("flag").setScale(2).opacity(0).run(
        sequence(wait(times.flag), together(fadeIn(0.1), ease(Ease::backOut, scaleTo(0.3, 1)))));
    performWithDelay([this] { showStars(); }, times.flag);
    rejoice();
    // Heroes and times are copied into the delayed call, because the local ones are gone by the
    // time it runs. The same goes for the drops below.
    performWithDelay([this, heroes, times] { showHeroes(heroes, times.arrival); }, times.heroes);
    performWithDelay([this, drops] { showDrops(drops); }, times.drops);
    performWithDelay(
        [this] {
            part<Node>("menu").visible(true).opacity(0).run(fadeIn(0.15));
            tellEntered();
        },
        times.buttons);
}

// Leaves out the experience or the spoils where there are none, and moves the rest to the middle. Without both, the
// stars and the flag stand there.
void BattleResultView::makeRoom(bool learned, bool found)
{
    // How far things move, in the layout's units. Experience on its own goes down by 70 and spoils
    // on their own go up by 70; with both nothing moves. With neither, the stars, the glory and
    // the flag go down by 175.
    constexpr float alone = 70, glory = 175;
    part<Node>("learned").visible(learned);
    part<Node>("spoils").visible(found);
    picture("line").visible(learned && found);
    const auto move = [this](const char* name, float up) {
        Node& node = part<Node>(name);
        node.pos(node.pos() + Vec2{0, up});
    };
    if (learned != found)
        move(learned ? "learned" : "spoils", learned ? -alone : alone);
    if (learned || found)
        return;
    picture("glory").setScale(0.8f).z(1); // over the parchment, no longer behind it
    // Each of these gets the same z as the glory, which would otherwise cover them now that it has
    // been raised.
    for (const char* name : {"glory", "star2", "star3", "star1", "flag"}) {
        move(name, -glory);
        part<Node>(name).z(1);
    }
    constexpr float belowTheFlag = 100;
    label("time_up").anchor(0.5f, 0.5f).pos(part<Node>("win").size().width / 2, belowTheFlag);
}

// The lord cheers in a shower of paper.
void BattleResultView::rejoice()
{
    constexpr double seconds = 2.6;
    auto& lord = part<Figure>("bust").loop("cheer");
    performWithDelay([&lord] { lord.loop("stand"); }, seconds);
    // The negative age of 0.3 holds the confetti back until the flag comes.
    add<EffectLayer>().play({.effect = &kit_.get({"confetti"}),
                             .at = {size().width / 2, size().height},
                             .age = -float(VictoryTimes::flag)});
}

void BattleResultView::showStars()
{
    // A result that says nothing of stars shows no places either, whereas 0 stars would show three
    // empty ones. With 2 stars the third place stays empty.
    for (int number = 1; number <= 3 && result().star; ++number) {
        Sprite& place = picture(fmt::format("star{}", number));
        place.visible(true);
        if (number > *result().star)
            continue;
        const Vec2 middle{place.size().width / 2, place.size().height / 2};
        // Each star starts large and turned and falls into its place, 0.2 seconds after the one
        // before. Sound and sparks follow when it has landed.
        place.add<Sprite>("dungeon_win_star")
            .pos(middle)
            .setScale(3.5f)
            .rotation(-120)
            .opacity(0)
            .run(sequence(wait(0.2 * (number - 1)), together(fadeIn(0.1), scaleTo(0.25, 1), rotateTo(0.25, 0)),
                          call([this, &place, middle] {
                              game.device.music.playEffect("G_ding");
                              place.add<Particles>("spark").pos(middle);
                          })));
    }
}

void BattleResultView::showHeroes(const std::vector<HeroShown>& heroes, double arrival)
{
    Node& row = part<Node>("heroes");
    for (std::size_t k = 0; k < heroes.size(); ++k) {
        auto& icon = row.add<QEIcons>(QEIcons::Options{.style = IconType::HERO});
        // Icons of 70 stand 82 apart, so the first has its middle at 41 and the second at 123.
        // They start out to the right by three quarters of the window's width.
        const Vec2 place{iconStep * (float(k) + 0.5f), row.size().height / 2};
        icon.show(heroes[k].icon).size(iconSize).name(heroes[k].icon.id).pos(place + Vec2{0.75f * size().width, 0});
        // These waits and ways are the ones victoryTimes adds up: the last of 3 heroes is in place
        // after 0.54 + 0.218 seconds, and arrival has 0.2 on top. A change here has to be made
        // there too.
        icon.run(
            sequence(wait(VictoryTimes::betweenHeroes * double(k + 1)), moveTo(VictoryTimes::wayOf(int(k)), place)));
        // Takes the common arrival, not the hero's own, so the level-ups wait for the whole row.
        if (heroes[k].lv_up_num > 0)
            icon.showLevelUp(heroes[k].lv_up_num, arrival);
    }
}

void BattleResultView::showDrops(const std::vector<IconData>& drops)
{
    auto& row = part<UIScrollView>("drops");
    // At least as wide as the row itself, and wider when there are many: 10 drops take 820.
    row.contentSize({std::max(row.size().width, iconStep * float(drops.size())), row.size().height});
    for (std::size_t i = 0; i < drops.size(); ++i)
        performWithDelay(
            [this, &row, drop = drops[i], i] {
                // The icon is only made when its turn comes, 0.3 seconds after the one before, and
                // the row then scrolls to it so that the newest can be seen.
                auto& icon = row.content().add<QEIcons>(QEIcons::Options{.tips = true});
                icon.show(drop).size(iconSize).name(drop.id).pos(iconStep * (float(i) + 0.5f), row.size().height / 2);
                icon.showStampEft();
                row.scrollToNode(icon, 0.15);
                game.device.music.playEffect("click_mouse");
            },
            VictoryTimes::betweenDrops * double(i));
}

void BattleResultView::addHarmRank(const HarmRank& rank)
{
    // One colour for each of the three medals, and the last for everybody below.
    constexpr std::array colours{"lightred", "coppergold", "#D98CF0", "ricewhite"};
    Node &panel = part<Node>("panel"), &ranking = part<Node>("ranking").visible(true);
    // Beside the window where the screen has room for both, or else above it: every screen is as high as the two.
    const Rect safe = game.stage.safeArea();
    const float beside = ranking.bounds().right(), above = panel.size().height + ranking.size().height;
    // With a panel 800 wide and a beside of 300, the screen must offer 1100. The panel then moves
    // right by half of beside, 150, which keeps the two centred together, and the ranking goes to
    // its left.
    if (safe.width >= panel.size().width + beside) {
        panel.pos(panel.pos() + Vec2{beside / 2, 0});
        ranking.pos(-ranking.size().width, panel.size().height);
    } else {
        // Centres both as one block. With 1000 of height, a panel of 600 and a ranking of 300,
        // that leaves a margin of 50 below, and the panel is put at 50 + 300 = 350.
        panel.pos(panel.pos().x, safe.y + (safe.height - above + panel.size().height) / 2);
    }
    const auto members = rank.rows | std::views::values;
    std::vector<HarmRank::Row> rows(members.begin(), members.end());
    // The rows come in the order of their keys, which needn't be that of the harm. Those with
    // equal harm keep the order of their keys.
    std::ranges::stable_sort(rows, std::greater(), &HarmRank::Row::output_num);
    list("ranks").show(rows, [colours](ListRow& row, const HarmRank::Row& member) {
        // The row's key is its index as text, starting at 0. Places 0 to 2 get medals 1 to 3 and
        // no number. Place 5 shows the number 6 in the last colour; its medal picture is capped at
        // 3 and hidden.
        const std::size_t place = std::stoul(row.key()), medals = colours.size() - 1;
        const Color colour = colorOf(colours[std::min(place, medals)]);
        row.picture("medal")
            .picture(fmt::format("result_medal_{}", std::min(place + 1, medals)))
            .visible(place < medals);
        row.label("place").plain(place < medals ? "" : std::to_string(place + 1));
        row.label("name").plain(member.name).color(colour);
        row.label("harm").plain(std::to_string(member.output_num)).color(colour);
    });
    if (rank.my_rank && !rank.rows.empty())
        label("my_rank").plain(named("island_myRank", *rank.my_rank));
}

bool BattleResultView::onCloseView()
{
    // When a team of the player's has an hdead above 0, he is told first, and the scene is quit
    // once he has answered, whatever the answer. Otherwise it is quit at once.
    const auto own = result().soldier_dead_array.find(ownCamp);
    if (own != result().soldier_dead_array.end() &&
        std::ranges::any_of(own->second, [](const auto& team) { return team.second.hdead > 0; }))
        createMsgBox(game, {.text = "hospital_tips1"}, *this,
                     [this](const MsgBoxAnswer&) { battles().quitBattleScene(); });
    else
        battles().quitBattleScene();
    // True in both cases, as the window isn't to close by itself but goes with its scene.
    return true;
}

}

void registerResult(Features& features)
{
    features.view<BattleResultView>(UserBattleMgr::resultView);
    // Registers the analysis as well, so whoever calls registerResult has both windows.
    registerDamageAnalysis(features);
}

}
