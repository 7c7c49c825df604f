/*
 * Leads a player along two trails of stages, the expedition against other lords and the ruins
 * against hosts made for him, with one set of functions for both. Requests go through journeysOn
 * first, which starts a trail that is new or has sunk. Setting out fixes the power from which all
 * foes of the journey are measured, and fills up the army that the battles wear down. A win moves
 * him one stage on and leaves a chest, which he has to open before the next battle.
 */
#include "campaign/rules/enemies.h"
#include "core/days.h"
#include "expedition/rules/actions.h"
#include "hero/rules/team.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/battle/army_left.h"
#include "server/features/battle/formations.h"
#include "server/features/chat/notices.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/invented_lords/nature.h"
#include "server/features/lord/lord.h"
#include "server/features/shops.h"
#include "task/rules/measures.h"

#include <numeric>

// What an army suffers on a trail stays until the player sets out anew: the fallen of his pool of soldiers, wounds and
// rage. A new day brings resets, not health. The ruins of the ancient expedition sink every three weeks, and others
// rise the same day.

namespace vq::server
{

namespace
{

// The number of the present ruins is the time divided by this, so they change for all players at
// the same moment, whenever each of them began.
constexpr std::int64_t ruinsLast = 21 * secondsADay;

struct Journeys {
    static constexpr auto block = "expeditions";

    struct Journey {
        // The last stage that he has won; `opened` tells of the chest of that stage, not of the
        // next.
        int pass = 0;
        bool opened = false;
        std::int64_t power = 0; // with which he has set out

        TrailProgress progress() const { return {pass, opened}; }

        static void fields(auto& f)
        {
            f("pass", &Journey::pass);
            f("opened", &Journey::opened);
            f("power", &Journey::power);
        }
    };
    std::array<Journey, 2> on; // by trail
    Journey& along(Trail trail) { return on[std::size_t(trail)]; }

    std::vector<std::string> rivals; // the lords along the expedition; none before he first looks
    int section = 1;
    std::int64_t day = 0;
    int resets = 0; // on that day
    // No real number of ruins, so the first look finds a change and sets out.
    std::int64_t ruins = -1;

    static void fields(auto& f)
    {
        f("on", &Journeys::on);
        f("rivals", &Journeys::rivals);
        f("section", &Journeys::section);
        f("day", &Journeys::day);
        f("resets", &Journeys::resets);
        f("ruins", &Journeys::ruins);
    }
};

const AncientStage& stageOfRuins(Call& call, int stage)
{
    return call.table<AncientStage>().at(std::to_string(stage));
}

FormationProxyType modeOf(Trail trail)
{
    // Each trail has a mode of its own, which keeps its army apart from that of the other.
    return trail == Trail::expedition ? FormationProxyType::EXPEDITION : FormationProxyType::ANCIENT_EP;
}

// The power of the strongest heroes whom he can place, also if he leaves some at home: that must not bring weaker foes.
std::int64_t powerOfBest(Call& call)
{
    std::vector<std::int64_t> heroes;
    for (const auto& [id, hero] : call.mine<Heroes>().had)
        heroes.push_back(hero.sword);
    std::ranges::sort(heroes, std::greater());
    // Cuts the sorted list to the heroes who can be placed, and doesn't lengthen it when he has
    // fewer. Of 900, 700 and 400 with two places, 1600 counts.
    heroes.resize(std::min(heroes.size(), std::size_t(heroLimit(call))));
    return std::accumulate(heroes.begin(), heroes.end(), std::int64_t(0));
}

void setOut(Call& call, Trail trail)
{
    // Replaces the whole journey, so the stages and the chest go back to nothing as well. The
    // power then stays as it is until he sets out again: heroes who grow on the way make the later
    // stages easier.
    call.mine<Journeys>().along(trail) = {.power = powerOfBest(call)};
    armyLeft(call, modeOf(trail)) = {.soldiers = expeditionRules(call.tables()).soldier_num};
}

// Fifteen lords, each nearly as strong as his stage asks.
void findRivals(Call& call)
{
    constexpr std::size_t choice = 4;
    Journeys& journeys = call.mine<Journeys>();
    // Needs a journey that has set out, as section and rivals both follow from its power.
    const std::int64_t power = journeys.along(Trail::expedition).power;
    const auto& sections = expeditionRules(call.tables()).sections;
    // Counts the thresholds that he has reached; they have to be in rising order. With 1000, 5000
    // and 20000, a power of 5000 has reached two of them and gives section 3.
    journeys.section = 1 + int(std::ranges::upper_bound(sections, power) - sections.begin());
    journeys.rivals.clear();
    for (int stage = 1; stage <= stagesOfATrail; ++stage) {
        const double share = expeditionStage(call.tables(), journeys.section, stage).capability_ratio;
        // Asks for as many more as are chosen already, since those are struck out next. At stage
        // 15 that makes 4 + 14 = 18, of whom at least 4 remain if that many lords are found.
        auto fitting = lordsAbout(call, std::int64_t(double(power) * share), choice + journeys.rivals.size());
        std::erase_if(fitting, [&](const Match& it) { return std::ranges::count(journeys.rivals, it.uid) > 0; });
        // Drawn among the first four of those left, or among fewer if there are no four. With
        // nobody left, at() throws.
        journeys.rivals.push_back(fitting.at(Call::roll(std::min(choice, fitting.size()))).uid);
    }
}

Journeys& expeditionToday(Call& call)
{
    call.require(isFeatureOpen(call, "EXPEDITION"), "notUnlock_activity");
    Journeys& journeys = call.mine<Journeys>();
    if (isNewDay(call, journeys.day))
        journeys.resets = 0;
    // No power means that he has not set out. This has to come before the search for rivals, which
    // builds on the power.
    if (journeys.along(Trail::expedition).power == 0)
        setOut(call, Trail::expedition);
    // The list is empty before his first look and after a reset, so this also finds the new rivals
    // for a journey begun anew.
    if (journeys.rivals.empty())
        findRivals(call);
    return journeys;
}

Journeys& ruinsNow(Call& call)
{
    call.require(isFeatureOpen(call, "EXPEDITION"), "notUnlock_activity");
    Journeys& journeys = call.mine<Journeys>();
    // Stores the present number and compares the one before in a single step, so his first request
    // after a change sets out and the later ones don't.
    if (const std::int64_t ruins = call.now() / ruinsLast; std::exchange(journeys.ruins, ruins) != ruins) {
        setOut(call, Trail::ancient);
    }
    return journeys;
}

Journeys& journeysOn(Call& call, Trail trail)
{
    return trail == Trail::expedition ? expeditionToday(call) : ruinsNow(call);
}

// ---- What the player is told

ExpeditionInfo view(Call& call)
{
    // Has to come first: it makes sure that there is a rival for each stage below.
    const Journeys& journeys = expeditionToday(call);
    ExpeditionInfo info{.pass = journeys.on[0].pass,
                        .open_box = journeys.on[0].opened,
                        .num = journeys.resets,
                        .ed_gold = call.count("EPG"),
                        .section_id = journeys.section};
    for (int stage = 1; stage <= stagesOfATrail; ++stage) {
        const Lord& lord = call.of<Lord>(journeys.rivals.at(std::size_t(stage - 1)));
        info.npc_list[stage] = {{.img = lord.img, .head = lord.head}, lord.lv};
    }
    return info;
}

// Some lords who have gone far, the farthest first. They get farther with each day since the ruins rose.
std::map<int, std::string> pioneers(Call& call)
{
    constexpr int told = 6;
    const std::int64_t ruins = call.now() / ruinsLast;
    // From 0 on the day the ruins rise to 20 on their last.
    const int days = int((call.now() - ruins * ruinsLast) / secondsADay);
    const std::vector<std::string> lords = inventedLords();
    std::map<int, std::string> news;
    for (int place = 1; place <= told; ++place) {
        // Follows from the number of the ruins and the place alone, without a roll, so all players
        // read the same names until the ruins sink.
        const std::string& uid = lords[std::size_t(ruins * 31 + place * 17) % lords.size()];
        // On the first day the six stand at stages 3, 2, 1, 1, 1 and 1, and each day takes them
        // one further. From day 17 on even the sixth has 4 + 17 - 6 = 15, the end.
        news[place] = fmt::format("{} ({}/{})", call.of<Lord>(uid).name.get(),
                                  std::clamp(4 + days - place, 1, stagesOfATrail), stagesOfATrail);
    }
    return news;
}

AncientInfo viewRuins(Call& call)
{
    const Journeys& journeys = ruinsNow(call);
    // Read after ruinsNow, which may just have given him a fresh army.
    const ArmyLeft& army = armyLeft(call, FormationProxyType::ANCIENT_EP);
    AncientInfo info{.pass = journeys.on[1].pass,
                     .residue = (journeys.ruins + 1) * ruinsLast - call.now(),
                     .pass_info = pioneers(call),
                     .soldier_num = army.soldiers,
                     .hero_list = writeRecord(army.heroes)};
    // A next battle is refused while a chest waits, so the chests before the last stage won must
    // have been opened. The last one alone can still be open to him, which is told as 1.
    for (int stage = 1; stage <= info.pass; ++stage)
        info.open_box[stage] = stage < info.pass || journeys.on[1].opened ? AncientInfo::received : 1;
    return info;
}

// ---- Chests and resets

// The world hears who has come to the end of the ruins, and of the best that he brings home.
void praise(Call& call, const Items& found)
{
    // What goes into the purse counts as quality 0, so that coins don't stand before a real find.
    // Among equals the first in the list is named. The list must not be empty, as the best is read
    // without a check.
    const auto quality = [&](const auto& it) {
        const ItemKind& kind = kindOf(call, it.first);
        return kind.pack == ItemKind::purse ? 0 : kind.quality;
    };
    const auto best = std::ranges::max_element(found, {}, quality);
    raiseNotice(call, {.type = SYSTEM_MSG_TYPE::EXPEDITION_ATV,
                       .fields = {{"item_id", best->first}, {"item_num", best->second}}});
}

Claimed openChest(Call& call, Trail trail)
{
    // Brings the trail up to date before the chest is looked at: if the ruins have sunk since, the
    // journey is new and no chest waits.
    Journeys::Journey& journey = journeysOn(call, trail).along(trail);
    call.require(journey.progress().chestWaits(), "claim_locked");
    journey.opened = true;
    Claimed found;
    if (trail == Trail::ancient) {
        found.reward_list = stageOfRuins(call, journey.pass).must_reward;
        if (journey.pass == stagesOfATrail)
            praise(call, found.reward_list);
    } else {
        const int section = call.mine<Journeys>().section;
        const ExpeditionStage& stage = expeditionStage(call.tables(), section, journey.pass);
        const auto& surprises = expeditionRules(call.tables()).surprises;
        found.reward_list = stage.must_reward;
        // Each draw is made from the whole list, so the same surprise can come twice and adds up,
        // also with what the stage gives for certain. The counts grow with the section: 5 of a
        // thing are 15 in section 3.
        for (int draw = 0; draw < stage.draw_num; ++draw)
            for (const auto& [id, count] : surprises.at(Call::roll(surprises.size())))
                found.reward_list[id] += count * section;
    }
    call.grant(found.reward_list);
    return found;
}

void reset(Call& call)
{
    // On a new day this sets the resets back to 0 before limit and price are looked at.
    Journeys& journeys = expeditionToday(call);
    call.require(journeys.resets < resetsADay(call), "expedition_no_reset");
    // The price is that for the resets made before this one; the count goes up afterwards.
    call.pay(resetPrice(call.tables(), journeys.resets++));
    setOut(call, Trail::expedition);
    // Left empty for the next look, which chooses rivals and section by the power just measured.
    journeys.rivals.clear();
}

// ---- Battles

// What the next stage asks. A fresh army beats much more, but this one has to last for all of them.
std::int64_t powerOfNext(Call& call, Trail trail)
{
    Journeys& journeys = call.mine<Journeys>();
    const Journeys::Journey& journey = journeys.along(trail);
    // The journey must be up to date and not at its end, as the stage after the last one won is
    // looked up.
    if (trail == Trail::ancient)
        return std::int64_t(double(journey.power) * stageOfRuins(call, journey.pass + 1).might);
    const ExpeditionStage& stage = expeditionStage(call.tables(), journeys.section, journey.pass + 1);
    // capability_ratio alone chose the rival; `might` then sets how much of that he brings. With a
    // power of 100000, a ratio of 0.8 and a might of 0.5 he fights with 40000.
    return std::int64_t(double(journey.power) * stage.capability_ratio * stage.might);
}

// In a young world all lords are about equally strong, so a rival's strength is scaled to what the stage asks.
BattleSide rivalArmy(Call& call, const std::string& lord, std::int64_t power)
{
    BattleSide side = call.as(lord, [](Call& his) { return armyOf(his, FormationProxyType::PRESET); });
    // The lower bound of 1 keeps a lord without strength from causing a division by zero.
    const double share = double(power) / double(std::max<std::int64_t>(1, heroesOf(call, lord)));
    // Heroes and soldiers are scaled alike, and a team without soldiers gives a null pointer,
    // which is passed over. Figures are rounded up so that a small one doesn't vanish: at a share
    // of 0.8, 1001 becomes 801.
    for (Value& team : side.teams)
        for (Value* figures : {&team["property"], team.contains("soldier") ? &team["soldier"]["property"] : nullptr})
            for (const char* name : {"atk_p", "atk_m", "def_p", "def_m", "hp"})
                if (figures)
                    (*figures)[name] = std::ceil((*figures)[name].get<double>() * share);
    side.lord = Value::object(); // he stays at home with his skills
    return side;
}

BattleSide enemyOn(Call& call, Trail trail)
{
    Journeys& journeys = journeysOn(call, trail);
    const TrailProgress progress = journeys.along(trail).progress();
    // The journey remembers a single chest. A win with this one still closed would put the next in
    // its place, and its reward would be lost.
    call.require(!progress.chestWaits(), "msg_code_1295");
    call.require(progress.next() <= stagesOfATrail, "Expedition_tips3");
    const std::int64_t power = powerOfNext(call, trail);
    // The rivals are counted from 0 and the stages from 1, so the number of stages won is the
    // place of the next rival.
    if (trail == Trail::expedition)
        return rivalArmy(call, journeys.rivals.at(std::size_t(progress.pass)), power);
    return {.teams = enemyTeams(call.tables(),
                                hostOfPower(call.tables(), stageOfRuins(call, progress.next()).formation, power))};
}

Value scout(Call& call, Trail trail)
{
    // Goes first, as it brings the journey up to date and refuses where there is no next stage to
    // ask about.
    const BattleSide enemy = enemyOn(call, trail);
    return scoutReport(enemy, powerOfNext(call, trail));
}

void settle(Call& call, Trail trail, const Fight& fight)
{
    // Wear and the deed are noted for a defeat too; only the way forward depends on a win.
    wearDown(call, modeOf(trail), fight);
    call.note(trail == Trail::expedition ? "expedition" : "ruins", fight.won() ? "win" : "lose");
    Journeys::Journey& journey = journeysOn(call, trail).along(trail);
    // Asked again, although enemyOn has asked before the battle: after a win the chest waits, so
    // settling a second win before it is opened moves him no further.
    if (!fight.won() || journey.progress().chestWaits() || journey.pass >= stagesOfATrail)
        return;
    ++journey.pass;
    journey.opened = false;
    // Noted as text under its own number, which is how the seven-day tasks look for the farthest
    // stage.
    if (trail == Trail::expedition)
        call.note("expedition_stage", std::to_string(journey.pass));
}

// On both trails, with all chests open.
void travelTo(Call& call, int stage)
{
    for (const Trail trail : {Trail::expedition, Trail::ancient}) {
        // Before the two lines that follow, since it clears stage and chest.
        setOut(call, trail);
        Journeys::Journey& journey = call.mine<Journeys>().along(trail);
        journey.pass = stage;
        journey.opened = true;
    }
    // Without this the first look at the ruins would take them for new ones and set out again, and
    // the stages would be gone.
    call.mine<Journeys>().ruins = call.now() / ruinsLast;
}

void addTrail(Actions& actions, Trail trail, BattleType type)
{
    addBattleKind(
        actions, type,
        {.opponent = [trail](Call& call, const BattleOrder&) { return enemyOn(call, trail); },
         .settle = [trail](Call& call, const Fight& fight, BattleServerResult&) { settle(call, trail, fight); },
         .army = [trail](Call& call, const BattleOrder&) { return armyOf(call, modeOf(trail), 1, SoldierRule::pool); },
         .scout = [trail](Call& call) { return scout(call, trail); }});
}

}

void addExpeditions(Actions& actions)
{
    actions.keep<Journeys>();
    addShop(actions, {expeditionShop});
    addTrail(actions, Trail::expedition, BattleType::pveExpedition);
    addTrail(actions, Trail::ancient, BattleType::pveAncientEp);
    actions.on(action::viewExpedition, view);
    actions.on(action::resetExpedition, reset);
    actions.on(action::openExpeditionChest, [](Call& call) { return openChest(call, Trail::expedition); });
    actions.on(action::viewRuins, viewRuins);
    actions.on(action::openRuinsChest, [](Call& call) { return openChest(call, Trail::ancient); });

    // Stands before the last stage of the first map on both trails, with coins and diamonds.
    actions.prepared("traveller", [](Call& call) {
        call.begin("lord60");
        call.grant({{"D", 2000}, {"EPG", 3000}});
        travelTo(call, STAGE_NUM_PER_PAGE - 1);
    });
    // An army as most lords of the level have it.
    for (const int level : {25, 50, 90})
        actions.prepared(fmt::format("traveller{}", level), [level](Call& call) {
            call.begin("lord60");
            setLordLevel(call, level);
            auto& had = call.mine<Heroes>().had;
            // The former heroes go first, so that the power measured when he sets out comes from
            // the companions alone.
            had.updateTo({});
            Placement placed;
            for (const Companion& it : companionsOf(call.tables(), "120_1", level)) {
                had.set(it.id, grownHero(call.tables(), it.id, it.lv));
                // Those without a slot are his as well, but stay out of the formation.
                if (it.slot > 0)
                    placed[it.slot] = it.id;
            }
            prepareFormation(call, placed);
        });
    // Has been everywhere, and could set out anew.
    actions.prepared("homecomer", [](Call& call) {
        call.begin("lord60");
        travelTo(call, stagesOfATrail);
    });
}

}
