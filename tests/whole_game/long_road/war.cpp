/*
 * Picks and fights the battles of an automated player in the campaign and the towers. goToWar sees
 * to stamina, lets chooseStage pick a stage, and then sweeps it or hands it to fight, which lines
 * the heroes up and passes the battle on to duel. duel waits for the result, counts a defeat and
 * leads back to the city. Those counts steer what follows: mayFight closes a stage that was lost
 * too often in this sitting, and lineUp shuffles the places by the defeats of all sittings.
 * climbTowers uses the same fight for one floor at a time, and HastyFormation the same lineUp for
 * battles that begin on a formation screen.
 */
#include "traveller.h"

#include "bag/model/item_mgr.h"
#include "campaign/model/campaign_mgr.h"
#include "city/model/city_mgr.h"
#include "formation/model/formation_mgr.h"
#include "formation/rules/lineup.h"
#include "hero/model/hero_mgr.h"
#include "hero/rules/growth.h"
#include "hero/rules/ranks.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/stamina_mgr.h"
#include "lord/rules/equipment.h"
#include "task/model/task_mgr.h"
#include "tower/model/tower_mgr.h"

#include <random>

namespace vq
{

namespace
{

// He comes back to a stage that has beaten him so often in his next sitting.
constexpr int mostDefeats = 2;
// Passed in duel between the result and the way out of the battle scene, so that even an unseen
// battle costs him time.
constexpr double secondsABattle = 40;
// Compared with a hero's ran_h; one whose reach is exactly 4 still counts as striking from close.
constexpr double longestReachAtFront = 4;

// The strongest of those who can still stand.
std::vector<std::string> fittest(const HeroesById& heroes, int most)
{
    // The worth is negative so that an ascending sort puts the strongest first. A hero without
    // rate_hp counts as whole. With a sword of 1000 and half his health he is worth 1000 * 0.7 =
    // 700, and so stands behind a whole one with 800, who is worth 960.
    std::vector<std::pair<double, std::string>> able;
    for (const auto& [id, hero] : heroes)
        if (const double health = hero.rate_hp.value_or(1); health > 0)
            able.emplace_back(-double(hero.sword) * (0.2 + health), id);
    // Equal worth is decided by the id, which keeps the choice the same on every run.
    std::ranges::sort(able);
    std::vector<std::string> ids;
    for (const auto& [worth, id] : able)
        if (std::ssize(ids) < most)
            ids.push_back(id);
    return ids;
}

// Those who strike from close stand in front, and after a defeat everybody stands elsewhere in his row. Each leads the
// best soldiers of the types that he leads well.
SlotArrangement lineUp(Traveller& lord, const FormationUse& use, int defeats, int pool = 0)
{
    const Roster& roster = lord.get<HeroMgr>().roster;
    HeroesById heroes = roster.in(heroModeOf(use.mode));
    // A mode for which no heroes are recorded yet falls back on the normal ones, or nobody would
    // be lined up.
    if (heroes.empty())
        heroes = roster.in(HeroMode::normal);
    // This has to come before the load below, which moves the heroes away.
    const std::vector<std::string> chosen = fittest(heroes, heroLimit(lord.me()));
    Lineup lineup(lord.tables(), use.soldiers, heroLimit(lord.me()));
    lineup.load(std::move(heroes), {});
    // His own tally of the soldiers not yet given out. It shrinks with each hero below, so that
    // two heroes don't count on the same men.
    Stocks left = stocksOf(lord.me());
    lineup.restock(left, pool);
    // Slots 1 to 3 are the front and 4 to 9 lie behind, in the order in which they are filled.
    std::vector<int> front{2, 1, 3}, behind{5, 4, 6, 8, 7, 9};
    // The count of defeats is the seed, so the same count gives the same places again and another
    // count most likely gives others. With 0 the usual order stays.
    if (std::mt19937 ideas(defeats); defeats > 0)
        for (auto* row : {&front, &behind})
            std::ranges::shuffle(*row, ideas);
    for (const std::string& hero : chosen) {
        const bool strikesClose = lord.me().table<HeroKind>().at(hero).ran_h <= longestReachAtFront;
        // A full row sends a hero to the other one. Of four who strike from close, three take 2, 1
        // and 3 and the fourth gets 5; a seventh who strikes from afar finds 4 to 9 taken and goes
        // to the front. There must be no more heroes than the nine slots.
        std::vector<int>& row = (strikesClose && !front.empty()) || behind.empty() ? front : behind;
        lineup.place(hero, row.front());
        row.erase(row.begin());
        // Soldiers are chosen only where the rule is to use those that stand ready. Without stocks
        // the hero is placed all the same.
        if (left.empty() || use.soldiers != SoldierRule::ready)
            continue;
        // Compared from left to right: how much of a squad the stock can fill, how often the hero
        // lists its type, then the strength of the soldiers. Two stocks that both fill a squad tie
        // on the first, so the hero's liking decides.
        const auto worth = [&](const auto& stock) {
            const RecruitRow& row = *lord.get<CityMgr>().town().tables.recruit(stock.first, stock.second.lv);
            const auto& types = lord.me().table<HeroKind>().at(hero).soldier_type;
            return std::tuple(std::min(stock.second.curnum, SOLDIER_MAX_NUM), std::ranges::count(types, row.type),
                              row.sword);
        };
        const std::string kind = std::ranges::max_element(left, {}, worth)->first;
        lineup.chooseSoldiers(hero, kind);
        // A whole squad is taken off, even for a hero who got the last few men, so that the next
        // one prefers a fuller stock.
        left[kind].curnum -= SOLDIER_MAX_NUM;
    }
    return lineup.arrangement();
}

// Stands in for the formation screens. It finds its rules by its own path, so one class serves
// each path that has a row in the FormationUse table.
class HastyFormation final : public BaseView
{
public:
    HastyFormation(Traveller& lord, Game& its) : BaseView(its), lord_(lord) {}

    void show(const ViewArgs& args) override
    {
        const FormationUse& use = game.device.tables.get<FormationUse>().at(path());
        FormationMgr& formations = game.get<FormationMgr>();
        // What is known of this formation must be dropped before it is asked for below, not after.
        if (use.fresh)
            formations.forget(use.mode);
        // The answer may come after show has returned. That is why args is copied into the
        // callback, while use refers to a row of the tables and not to a local.
        formations.getFormation(use.mode, *this, [this, &use, args](const FormationRecord& known) {
            BattleRequest battle = args.as<FormationArgs>().battle;
            battle.order.form = saveNumber(use.mode, use.form.value_or(1));
            // No place is known here whose defeats could be counted, so the number of deeds varies
            // the line-up: 0 keeps the usual order, 1 and 2 give two shuffles. A record without
            // soldier_num means an empty pool.
            battle.order.form_json = lineUp(lord_, use, lord_.deedsInAll % 3, known.soldier_num.value_or(0));
            game.get<UserBattleMgr>().startBattleToServer(std::move(battle));
        });
    }

private:
    Traveller& lord_;
};

// Called after a won battle. It asks only for boxes that are ready, since a refused request would
// fail the test.
void openBoxes(Traveller& lord, const StageRow& stage)
{
    CampaignDungeonMgr& campaign = lord.get<CampaignDungeonMgr>();
    const Chapter& chapter = chapterOf(lord.tables(), stage);
    for (const auto& [stars, content] : chapter.reward)
        if (starBox(lord.me(), chapter, stars).ready())
            lord.act("box of " + chapter.id, campaign.getDungeonReward, {chapter.type, chapter.id, stars});
    if (stage.hasBoss() && bossBox(lord.me(), stage).ready())
        lord.act("box of " + stage.id, campaign.getBossReward, {stage.id});
}

// The defeats are those of this sitting, kept under the stage's id because goToWar gives that id
// to fight as the place. After the second defeat the stage is closed to him until sitDown clears
// the counts.
bool mayFight(Traveller& lord, const StageRow& stage)
{
    return lord.defeats[stage.id] < mostDefeats && isStageOpen(lord.me(), stage) &&
           triesOf(lord.me(), stage).retain() > 0;
}

// The first that he hasn't won.
const StageRow* frontier(Traveller& lord, DungeonType mode)
{
    // There may be no current stage at all, which is why the pointer is tested before anything
    // else.
    const StageRow* stage = getCurFightStage(lord.me(), getCurFightChapter(lord.me(), mode));
    return stage && !boolClearStage(lord.me(), stage->id) && mayFight(lord, *stage) ? stage : nullptr;
}

// Goes through the story tasks in their order and takes the first accepted one whose stage can be
// fought now. Null means that no task leads to a battle.
const StageRow* stageOfTasks(Traveller& lord)
{
    const TaskMgr& tasks = lord.get<TaskMgr>();
    for (const std::string& id : tasks.record.storyIds()) {
        const StageRow* stage = findStage(lord.tables(), storyRow(lord.tables(), id)->goal().key);
        if (!stage || tasks.find(id)->state != TaskStep::accepted)
            continue;
        // A stage that is still locked is replaced by the one to be won next in the same mode,
        // which brings him nearer to it. That may give null, so it is tested again below.
        if (!isStageOpen(lord.me(), *stage))
            stage = frontier(lord, stage->mode());
        if (stage && mayFight(lord, *stage))
            return stage;
    }
    return nullptr;
}

// What a hero lacks for his next rank.
void addLacking(Traveller& lord, const Hero& hero, std::vector<std::string>& wanted)
{
    for (int place = 1; place <= rankSlots; ++place) {
        if (hero.wears(place))
            continue;
        const std::string& piece = rankOf(lord.tables(), hero).item(place);
        // The piece itself may have to be composed, so what counts is what its parts still lack.
        // The same item can be added more than once; only the order matters, since stageFor tries
        // the first ones first.
        for (const auto& [item, count] : planCompose(lord.tables(), lord.get<UserItemMgr>().bag, piece).missing)
            wanted.push_back(item);
    }
}

// What a growth task waits for.
std::vector<std::string> wantedForTasks(Traveller& lord)
{
    std::vector<std::string> wanted;
    for (const auto& [id, task] : lord.get<TaskMgr>().growth) {
        const GrowthRow& row = lord.me().table<GrowthRow>().at(id);
        // From here to the end of this loop id is a hero and no longer the task. The row of the
        // task was looked up before for that reason.
        for (const std::string& id : favourites(lord)) {
            // The favourites must be heroes he owns, since the result of find is used without a
            // test.
            const Hero& hero = *lord.get<HeroMgr>().heroes.had.find(id);
            if (row.asks() == GrowthType::heroStars && hero.star < row.goal().value)
                wanted.push_back(soulStonesOf(lord.me(), id).item);
            else if (row.asks() == GrowthType::heroRank && hero.military_lv < row.goal().value)
                addLacking(lord, hero, wanted);
        }
        if (row.asks() != GrowthType::equipQuality)
            continue;
        // A piece without a next step has no EquipAdvance row and is passed over, as is one that
        // already has the quality asked for.
        for (const auto& [slot, piece] : lord.get<UserLordMgr>().lord.equip_on)
            if (const EquipAdvance* next = lord.me().table<EquipAdvance>().find(piece.id);
                next && equipKind(lord.tables(), piece.id).quality < row.goal().value)
                for (const auto& [item, count] : missingOf(lord.me(), next->need_item))
                    wanted.push_back(item);
    }
    return wanted;
}

// What his heroes lack for their ranks, the lowest rank first.
std::vector<std::string> wantedForRanks(Traveller& lord)
{
    std::vector<std::string> wanted;
    std::vector<const Hero*> team;
    for (const std::string& id : favourites(lord))
        team.push_back(lord.get<HeroMgr>().heroes.had.find(id));
    // The sort is stable, so heroes of equal rank keep the order of favourites, with the strongest
    // first.
    std::ranges::stable_sort(team, {}, &Hero::military_lv);
    for (const Hero* hero : team)
        addLacking(lord, *hero, wanted);
    return wanted;
}

// A stage that may bring the first of these things: of those that he has won with the most stars, the last.
const StageRow* stageFor(Traveller& lord, const std::vector<std::string>& wanted)
{
    // A later thing gets its turn only if no stage that he may fight brings an earlier one.
    for (const std::string& item : wanted) {
        auto stages = stagesDropping(lord.tables(), item);
        std::erase_if(stages, [&](auto* it) { return !boolClearStage(lord.me(), it->id) || !mayFight(lord, *it); });
        // The sort is ascending and stable, so the last element has the most stars and, among
        // equals, comes last in the list. Stages with 3, 2 and 3 stars become 2, 3, 3, and the
        // second of those with 3 is taken.
        std::ranges::stable_sort(stages, {}, [&](auto* it) { return getStageStar(lord.me(), it->id); });
        if (!stages.empty())
            return stages.back();
    }
    return nullptr;
}

// Each match replaces the one before, so this gives the last perfectly cleared stage in the order
// of the chapters. It compares no rewards, and is null while nothing qualifies.
const StageRow* richestStage(Traveller& lord)
{
    const StageRow* richest = nullptr;
    for (const Chapter* chapter : chaptersOf(lord.tables(), DungeonType::NOR))
        for (const StageRow* stage : stagesOf(lord.tables(), *chapter))
            if (getStageStar(lord.me(), stage->id) == perfectClear && mayFight(lord, *stage))
                richest = stage;
    return richest;
}

// Goes from the most urgent to the least: story tasks, things for growth tasks, stages not yet
// won, things for heroes, and at last any stage worth repeating. Until isGoMainCityAndLvUpToThree
// holds, only story tasks count, and null then means that he stays at home. The thought of things
// for a task is used up only when a stage for them was found.
const StageRow* chooseStage(Traveller& lord)
{
    const StageRow* stage = stageOfTasks(lord);
    if (stage || !lord.get<TaskMgr>().isGoMainCityAndLvUpToThree())
        return stage;
    // A task that waits for things takes him to one place in each sitting.
    if ((stage = stageFor(lord, wantedForTasks(lord))) && lord.occurs("things for a task"))
        return stage;
    for (const DungeonType mode : allModes)
        if ((stage = frontier(lord, mode)))
            return stage;
    // They take turns.
    std::array wanted{wantedForTasks(lord), wantedForRanks(lord), stonesOfFavourites(lord)};
    // With 4 deeds the remainder is 1, so the ranks come first, then the stones, then the tasks. A
    // list that leads nowhere passes the turn to the next one.
    std::ranges::rotate(wanted, wanted.begin() + lord.deedsInAll % std::ssize(wanted));
    for (const auto& things : wanted)
        if ((stage = stageFor(lord, things)))
            return stage;
    return richestStage(lord);
}

// The server answers with the list of towers, or with the run that is under way.
void lookAtTowers(Traveller& lord, FunctionRef<void()> ask)
{
    ChallengeDungeonMgr& towers = lord.get<ChallengeDungeonMgr>();
    // Both answers are bound before the question is asked, so that neither can be missed.
    // Whichever is written first ends the deed.
    lord.act("look at the towers", [&](Owner& owner, Traveller::Then then) {
        towers.towers.bindWrites(owner, [then](auto&) { then(); });
        towers.run.bindWrites(owner, [then](auto&) { then(); });
        ask();
    });
}

// The highest that is open, unless he has been there today.
void enterTower(Traveller& lord)
{
    ChallengeDungeonMgr& towers = lord.get<ChallengeDungeonMgr>();
    const auto& list = towers.towers->dnf_list;
    // Without a list there is nothing to choose from yet. This call only fetches it, and the next
    // one enters.
    if (list.empty())
        return lookAtTowers(lord, [&] { towers.openDungeonEntryView(); });
    // Goes through a copy, because the answer to each prize may change the list while the loop
    // still runs.
    for (const auto& [id, tower] : std::map(list))
        if (tower.reward == TowerEntry::ready)
            lord.act("prize of " + id, towers.getReward, {id});
    // The key is made from the number, so 7 becomes DG7. It must be in the list, since at throws
    // otherwise.
    const std::string highest = fmt::format("DG{}", towers.towers->highestOpen());
    if (list.at(highest).attack == 1)
        return;
    lookAtTowers(lord, [&] { towers.enter(highest); });
    // If he has been higher in this tower than the run now stands, he rushes up instead of
    // fighting each floor again, and then looks once more to learn where he is.
    if (towers.run->max_lv > towers.run->lv) {
        lord.act("climb " + highest, towers.rushDnf, {highest});
        lookAtTowers(lord, [&] { towers.openDungeonEntryView(); });
    }
}

// False when no food is left.
bool eat(Traveller& lord)
{
    UserItemMgr& items = lord.get<UserItemMgr>();
    for (const auto& [id, count] : items.bag.item_list)
        if (items.getConfigById(id).type == ItemType::PW && items.mostUseable(id) > 0) {
            // Eats as many of this food as he can use in one deed. Returning at once matters,
            // since the bag that the loop goes through has changed by then.
            lord.act("eat " + id, lord.get<StaminaMgr>().addLordStamina, {id, items.mostUseable(id)});
            return true;
        }
    return false;
}

}

std::unique_ptr<BaseView> makeHastyFormation(Traveller& lord, Game& game)
{
    return std::make_unique<HastyFormation>(lord, game);
}

// Any challenge will do, as long as it leads to a battle that UserBattleMgr records. The caller
// finds himself in the city again, whether he has won or lost.
bool duel(Traveller& lord, const std::string& deed, const std::string& place, FunctionRef<void()> challenge)
{
    UserBattleMgr& battles = lord.get<UserBattleMgr>();
    // The battle before is remembered by its address. Without that, its old result would at once
    // pass for the new one.
    const LastBattle* before = battles.last();
    lord.act(deed + " " + place, challenge,
             [&] { return battles.last() && battles.last() != before && battles.last()->result; });
    const bool won = battles.last()->result->won();
    // Three counts with different lives: the first is cleared by sitDown and limits new tries, the
    // second outlasts the sittings and varies the line-up, the third is for the diary.
    if (!won)
        ++lord.defeats[place], ++lord.defeatsInAll[place], ++lord.deeds["defeat"];
    lord.visit.pass(secondsABattle);
    battles.quitBattleScene();
    lord.await("the way back", [&] { return lord.game().scenes.getScene()->getSceneId() == User::cityScene; });
    return won;
}

bool fight(Traveller& lord, const std::string& deed, const std::string& place, BattleRequest request)
{
    const FormationUse& use = lord.me().table<FormationUse>().at(FormationPath::eFormationPreWar);
    // The defeats of all sittings are the seed, so he tries other places tomorrow as well and
    // doesn't begin again with the order that lost.
    request.order.form = 1, request.order.form_json = lineUp(lord, use, lord.defeatsInAll[place]);
    return duel(lord, deed, place, [&] { lord.get<UserBattleMgr>().startBattleToServer(request); });
}

void goToWar(Traveller& lord)
{
    const UserLordMgr& self = lord.get<UserLordMgr>();
    // The stage isn't chosen yet, so the price of a win in HERO mode serves as the measure. If he
    // has less than that and nothing to eat, he doesn't go.
    if (!lord.get<StaminaMgr>().isPowerEnough(rulesOf(lord.tables(), DungeonType::HERO).P_win) && !eat(lord))
        return;
    const StageRow* stage = chooseStage(lord);
    if (!stage)
        return;
    const ModeRules& rules = rulesOf(lord.tables(), stage->mode());
    // The scarcest of three things sets the limit: raid items, stamina for so many wins, and tries
    // left at this stage.
    const int most =
        std::min({int(lord.me().count(RAID_ID)), self.lord.power / rules.P_win, triesOf(lord.me(), *stage).retain()});
    // He sweeps a whole series or just once, nothing in between. If sweeping_num were 10, a limit
    // of 12 would give 10, a limit of 7 only 1, and 0 leads to a battle instead.
    const int sweeps = most >= rules.sweeping_num ? rules.sweeping_num : std::min(most, 1);
    if (sweeps > 0 && getStageStar(lord.me(), stage->id) == perfectClear)
        lord.act("sweep " + stage->id, lord.get<CampaignDungeonMgr>().rushDungeon, {stage->id, stage->mode(), sweeps});
    else if (fight(lord, "battle", stage->id, lord.get<CampaignDungeonMgr>().battleFor(*stage)))
        openBoxes(lord, *stage);
}

// When his retries are used up he gives up, and sweeps as far tomorrow.
void climbTowers(Traveller& lord)
{
    ChallengeDungeonMgr& towers = lord.get<ChallengeDungeonMgr>();
    if (!lord.has("DUNGEON") || !lord.get<TaskMgr>().isFinishNoviceGuide())
        return;
    // Without a run under way he only enters a tower now, and fights its first floor at the next
    // call.
    if (towers.getType().empty())
        return enterTower(lord);
    // The run holds the last floor done, so after floor 4 this looks for floor 5. It is empty
    // above the top, and then he gives up as he does without retries.
    const auto floor = getLvInfo(lord.tables(), towers.run->type, towers.run->lv + 1, easiestClimb);
    if (floor && towers.retriesLeft() > 0) {
        fight(lord, "tower", floorKey(towers.run->type, floor->lv), towers.battleFor(*floor));
    } else {
        lord.act("give up", towers.giveUpDNF);
        // The list is fetched anew after giving up, so that the next call starts from what the
        // server knows now.
        lookAtTowers(lord, [&] { towers.openTowerList(); });
    }
}

}
