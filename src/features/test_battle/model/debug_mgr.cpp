/*
 * Runs battles for tests, between two custom camps or against the stages of the campaign, and
 * counts how often each hero fought. startBattle builds both camps, logs them and starts one
 * battle; nextRound moves on to the next stage and lowers loop, and at 0 no further battle starts.
 * Building a camp changes its formation in place, so what was drawn by chance stays there for the
 * next round. The usage log is read at the start and rewritten with every battle, which lets the
 * counts go on from one run of the program to the next.
 */
#include "test_battle/model/debug_mgr.h"

#include "battle/model/battle_mgr.h"
#include "campaign/rules/stages.h"
#include "core/files.h"
#include "core/time_text.h"
#include "hero/rules/skills.h"
#include "hero/rules/team.h"

#include <fstream>
#include <sstream>

namespace vq
{

namespace
{

constexpr int presetTeams = 6, soldierKinds = 10, highestLevel = 100;

TestFormation preset()
{
    TestFormation teams;
    // The teams stand in slots 1 to 6 with heroes H1 to H6.
    for (int slot = 1; slot <= presetTeams; ++slot)
        teams.push_back({slot, fmt::format("H{}", slot)});
    return teams;
}

const char* soldierKey(bool enemy)
{
    return enemy ? "enemy_soldier_data" : "self_soldier_data";
}

// Empty where the team has no such field.
std::string fieldOf(const Value& team, const char* pointer)
{
    const Value found = team.value(Value::json_pointer(pointer), Value());
    // A string is returned as it is, since dump would put quotes around it; a number such as 12
    // becomes "12".
    return found.is_null() ? "" : found.is_string() ? found.get<std::string>() : found.dump();
}

std::string logLine(const std::string& time, const Value& team, const char* side, const std::string& place)
{
    return fmt::format("{}\t{}\t{}\t{}\t{}\t{}\t{}\t{}\t{}\t{}\n", time, fieldOf(team, "/team_pos"),
                       fieldOf(team, "/heroid"), fieldOf(team, "/hero_pos"), fieldOf(team, "/property/lv"),
                       soldierKindOf(fieldOf(team, "/soldier/id")), fieldOf(team, "/soldier/property/lv"),
                       fieldOf(team, "/soldier/num"), side, place);
}

}

DebugMgr::DebugMgr(Game& its)
    : ModuleBase(its), pvpOwn_(preset()), pvpEnemy_(preset()), pve_(preset()),
      usageFile_(its.device.folder / "debug" / "battle_log.txt"),
      dayFile_(its.device.folder / "debug" /
               fmt::format("battle_{}.txt", getTimeString(its.device.clock.now(), TimeForm::date, "_")))
{
    std::error_code ignored; // without the folder there are no logs, but battles
    std::filesystem::create_directories(usageFile_.parent_path(), ignored);
    readUsage();
}

std::vector<std::string> DebugMgr::heroes() const
{
    std::vector<std::string> ids;
    for (const auto& [id, kind] : game.device.tables.get<HeroKind>())
        if (!kind.soulstone.empty())
            ids.push_back(id);
    return ids;
}

// ---- The run

void DebugMgr::startBattle()
{
    UserBattleMgr& battles = game.get<UserBattleMgr>();
    // With no rounds left nothing starts, and this is how a run ends.
    if (loop <= 0 || !battles.direct_fight)
        return;
    if (!isPvp && !exists(curid)) {
        // Ends the run, or each further call would ask for the same stage again.
        loop = 0;
        return game.prompts->showMsg(tr("test_battle_no_stage", curid.barrierId()));
    }
    const Value own = customFormation(formation(isPvp, false));
    Tables& tables = game.device.tables;
    const Value enemy =
        isPvp ? customFormation(pvpEnemy_) : enemyTeams(tables, findStage(tables, curid.barrierId())->host);
    // Camps are logged before the fight, so a battle counts from its start, however it ends.
    output(own, enemy);
    battles.startTestBattle(
        {.order = {.battle_type = BattleType::eveDebug}, .back = [this] { game.scenes.getScene()->views.open(panel); }},
        {{"campList", {{"1", own}, {"2", enemy}}}});
}

void DebugMgr::nextRound()
{
    // Between custom camps each battle uses up one round. In the campaign a round is a whole pass
    // over the stretch, so loop falls only when nextStage has come to its end.
    if (isPvp || nextStage())
        loop = std::max(0, loop - 1);
}

bool DebugMgr::exists(const StageCursor& stage) const
{
    return findStage(game.device.tables, stage.barrierId()) != nullptr;
}

// Whether a pass is complete: at the end of the stretch, or of the campaign.
bool DebugMgr::nextStage()
{
    StageCursor next{curid.chapter, curid.section + 1};
    // After the last section of a chapter comes the first of the next. If chapter 1 has ten
    // sections, a stretch from 1-9 to 2-2 runs 1-9, 1-10, 2-1, 2-2 and then starts over at 1-9.
    if (!exists(next))
        next = {curid.chapter + 1, 1};
    const bool complete = curid == endid || !exists(next);
    curid = complete ? startid : next;
    return complete;
}

bool DebugMgr::setBarrier(std::string range)
{
    // Takes four numbers, parted by commas, wide commas, dots or spaces: "1.1,2.5" becomes "1 1 2
    // 5" and means from 1-1 to 2-5.
    constexpr std::string_view wideComma = "\uFF0C";
    for (std::size_t at; (at = range.find(wideComma)) != std::string::npos;)
        range.replace(at, wideComma.size(), ",");
    std::ranges::replace(range, '.', ',');
    std::ranges::replace(range, ',', ' ');
    std::istringstream numbers(range);
    StageCursor from, to;
    numbers >> from.chapter >> from.section >> to.chapter >> to.section;
    // Anything after the fourth number is refused, as are stages that don't exist. The cursors are
    // set only after all checks, so a refused range leaves the old one in force.
    if (std::string more; !numbers || numbers >> more || !exists(from) || !exists(to))
        return false;
    startid = curid = from, endid = to;
    return true;
}

// ---- The camps

std::string DebugMgr::anySoldier()
{
    // Both ends count, so this gives S1 to S10.
    return fmt::format("S{}", std::uniform_int_distribution(1, soldierKinds)(dice_));
}

void DebugMgr::refreshFormation(TestFormation& teams)
{
    std::array slots{1, 2, 3, 4, 5, 6, 7, 8, 9};
    std::vector<std::string> ids = heroes();
    // Shuffling and then taking from the front means that no slot or hero comes twice within a
    // camp. There are nine slots, and at() throws if a formation has more teams than slots or
    // heroes.
    std::ranges::shuffle(slots, dice_);
    std::ranges::shuffle(ids, dice_);
    for (std::size_t i = 0; i < teams.size(); ++i) {
        // Each switch draws its own part anew; what is switched off keeps its value from before.
        if (config.formation)
            teams[i].team_pos = slots.at(i);
        if (config.heros)
            teams[i].heroid = ids.at(i), teams[i].lv = std::uniform_int_distribution(1, highestLevel)(dice_);
        if (config.soldier)
            teams[i].soldier = anySoldier();
    }
}

// Heroes of one star, who know all their skills at level 1.
Value DebugMgr::customFormation(TestFormation& teams)
{
    refreshFormation(teams);
    Tables& tables = game.device.tables;
    Value camp = Value::array();
    for (const TestFormationEntry& entry : teams) {
        // A team with an unknown hero is left out, so the camp can be smaller than the formation.
        if (!check(tables.get<HeroKind>().find(entry.heroid) != nullptr, "there is no hero " + entry.heroid))
            continue;
        Hero hero = newHero(tables, entry.heroid);
        hero.lv = entry.lv, hero.star = hero.hero_pos = 1;
        hero.soldier_id = entry.soldier, hero.soldier_num = SOLDIER_MAX_NUM;
        for (const HeroSkill& skill : ownSkills(tables, hero.id))
            hero.skills[skill.id] = 1;
        camp.push_back(heroTeam(tables, hero, entry.team_pos));
        camp.back().erase("heroidu"); // both camps may have him
    }
    return camp;
}

std::string DebugMgr::getSoldierType(bool enemy, const std::string& hero) const
{
    const Value kinds = game.device.local.getData(soldierKey(enemy));
    // The key is checked first, because reading a missing one from a constant object is undefined.
    // Nothing saved, or no string, gives S1.
    return kinds.contains(hero) && kinds[hero].is_string() ? kinds[hero].get<std::string>() : "S1";
}

void DebugMgr::setSoldierType(bool enemy, const std::string& hero, const std::string& soldier)
{
    Value kinds = game.device.local.getData(soldierKey(enemy));
    // Covers the first choice, when there is no object yet. The whole object is written back, so
    // the other heroes keep theirs.
    if (!kinds.is_object())
        kinds = Value::object();
    kinds[hero] = soldier;
    game.device.local.writeData(soldierKey(enemy), kinds);
}

// ---- The logs

void DebugMgr::readUsage()
{
    std::ifstream file(usageFile_);
    // The first line holds the number of battles. The line of headings after it is passed over,
    // since "attack" is no number. From "H3 4 2 6" come 4 attacks and 2 defences; the total is
    // worked out anew when writing.
    std::string line, hero;
    if (std::getline(file, line))
        battles_ = std::atoi(line.c_str());
    for (Usage usage; std::getline(file, line);)
        if (std::istringstream(line) >> hero >> usage.atk >> usage.def)
            usage_[hero] = usage;
}

void DebugMgr::output(const Value& own, const Value& enemy)
{
    const std::string time = getTimeString(game.device.clock.now(), TimeForm::clock);
    std::ofstream day(dayFile_, std::ios::app);
    for (const Value* camp : {&own, &enemy})
        for (const Value& team : *camp) {
            // The day's log only grows, with one line for each team, while the usage file below is
            // replaced as a whole.
            day << logLine(time, team, camp == &own ? "atk" : "def", isPvp ? "pvp" : curid.barrierId());
            // The own camp always counts as attacking and the other as defending, also against a
            // stage.
            if (const std::string hero = fieldOf(team, "/heroid"); !hero.empty())
                ++(camp == &own ? usage_[hero].atk : usage_[hero].def);
        }

    std::vector<std::pair<std::string, Usage>> heroes(usage_.begin(), usage_.end());
    std::ranges::sort(heroes, [](const auto& a, const auto& b) { return naturalLess(a.first, b.first); });
    // The layout must match readUsage: the count alone on the first line, then the headings, then
    // the heroes.
    std::string text = fmt::format("{}\nID\tattack\tdefence\ttotal\n", ++battles_);
    for (const auto& [hero, usage] : heroes)
        text += fmt::format("{}\t{}\t{}\t{}\n", hero, usage.atk, usage.def, usage.atk + usage.def);
    guard("test battle log", [&] { replaceFile(usageFile_, text); });
}

}
