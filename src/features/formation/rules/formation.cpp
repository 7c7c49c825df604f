/*
 * Translates formations between the shapes that the screens, the server and the books use, and
 * writes a saved one into the books. placementOf() and entryOf() turn slot-to-hero into
 * hero-to-slot and back. After a save, followTeams() lets assignTeams() change the heroes of the
 * mode and then moves the lord's sword by the difference. The rest reads an enemy's teams, maps
 * modes to their numbers and hero states, and fills the lord's free skill slots.
 */
#include "formation/rules/formation.h"

#include "city/rules/city.h"
#include "formation/rules/formation_use.h"
#include "hero/rules/team.h"
#include "lord/rules/power.h"
#include "lord/rules/skills.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

// A place told as an object instead of a plain slot number. placementOf() needs only its
// `team_pos`, readEnemyFormation() the hero as well.
struct Placed {
    int team_pos = 0;
    Value hero;

    static void fields(auto& f)
    {
        f("team_pos", &Placed::team_pos);
        f("hero", &Placed::hero);
    }
};

struct ToldEnemy {
    struct Teams {
        std::map<std::string, Placed> order;
        static void fields(auto& f) { f("order", &Teams::order); }
    };
    Teams hformation;
    // The number comes as text and is parsed in readEnemyFormation().
    std::string hsword;

    static void fields(auto& f)
    {
        f("hformation", &ToldEnemy::hformation);
        f("hsword", &ToldEnemy::hsword);
    }
};

// Slots are counted from 1, so 0 is no slot.
bool isSlot(int slot)
{
    return slot >= 1 && slot <= formationSlots;
}

void assignOwn(Ledger& me, const TeamChoice& choice)
{
    auto& had = me.mine<Heroes>().had;
    // A hero that the player doesn't have is passed over, so get() below is asked only for known
    // ones.
    if (!had.contains(choice.heroidu))
        return;
    Hero hero = had.get(choice.heroidu);
    hero.hero_pos = choice.hero_pos;
    // Without a soldier the choice only moves the hero, and he keeps the soldiers he had. With
    // one, the level comes from the player's own soldiers and the number is set to the full
    // `SOLDIER_MAX_NUM`.
    if (choice.soldier_id) {
        hero.soldier_id = *choice.soldier_id;
        hero.soldier_lv = me.mine<SoldierList>().get(hero.soldier_id).lv;
        hero.soldier_num = SOLDIER_MAX_NUM;
    }
    had.set(hero.id, hero);
}

void assignState(std::optional<HeroStates>& states, const TeamChoice& choice)
{
    // Both the states of the mode and the entry of this hero may be missing yet, and are created
    // here.
    Value& state = (states ? *states : states.emplace())[choice.heroidu];
    if (!state.is_object())
        state = Value::object();
    state["hero_pos"] = choice.hero_pos;
    if (choice.soldier_id) {
        state["soldier_id"] = *choice.soldier_id;
        // The nested object may still name the former soldier. That is erased so that it can't
        // contradict the new id beside it.
        if (state.contains("soldier") && state["soldier"].is_object())
            state["soldier"].erase("soldier_id");
    }
}

// Marks the heroes of this placement as being in battle and all other normal ones as not. The
// exchange gives back the old mark, so only heroes whose mark really changes are written to the
// books.
void takeTheField(Ledger& me, const Placement& placed)
{
    const std::map<std::string, Value> order = entryOf(placed).order;
    auto& had = me.mine<Heroes>().had;
    for (auto [id, hero] : Roster(me.mine<Heroes>()).in(HeroMode::normal))
        if (std::exchange(hero.battle_on, order.contains(id)) != order.contains(id))
            had.set(id, hero);
}

}

Placement placementOf(const SlotArrangement& arrangement)
{
    Placement placed;
    for (const auto& [slot, choice] : arrangement)
        placed[slot] = choice.heroidu;
    return placed;
}

FormationEntry entryOf(const Placement& placement)
{
    FormationEntry entry;
    // {1: A, 3: B} becomes {A: 1, B: 3}. A hero in two slots would keep only the one that is
    // written last.
    for (const auto& [slot, hero] : placement)
        entry.order[hero] = slot;
    return entry;
}

Placement placementOf(const FormationEntry& entry)
{
    Placement placed;
    // A place can be a plain number or an object with `team_pos`. Heroes whose slot is out of
    // range are left out of the placement.
    for (const auto& [hero, place] : entry.order)
        if (const int slot = place.is_object() ? readWire<Placed>(place).team_pos : readWire<int>(place); isSlot(slot))
            placed[slot] = hero;
    return placed;
}

std::vector<std::string> heroesOnParade(const FormationRecord& record)
{
    std::vector<std::string> heroes;
    // Only formation number 1 counts. Without it the list is empty.
    if (const auto first = record.formation.find(1); first != record.formation.end())
        for (const auto& [place, hero] : placementOf(first->second))
            heroes.push_back(hero);
    return heroes;
}

TeamLook lookOf(const Hero& hero)
{
    return {hero.id, hero.soldier_id, hero.hero_pos, hero.lv, hero.soldier_num, hero.rate_hp};
}

EnemyFormation readEnemyFormation(const Value& record)
{
    auto told = readWire<ToldEnemy>(record, "enemy formation");
    EnemyFormation enemy;
    for (auto& [key, team] : told.hformation.order) {
        // An entry without a valid slot or without a hero is skipped, and the other teams are
        // still read.
        if (!isSlot(team.team_pos) || !team.hero.is_object())
            continue;
        // The soldiers' fields are laid over the hero's own, so that one flat object holds
        // everything TeamLook reads. value() returns a copy, which is needed because the hero is
        // changed while it is read.
        if (const Value soldiers = team.hero.value("soldier", Value()); soldiers.is_object())
            team.hero.update(soldiers);
        enemy.teams[team.team_pos] = readWire<TeamLook>(team.hero, "enemy team");
    }
    // Text that doesn't begin with a number leaves `enemy.sword` as it was.
    if (std::int64_t sword = 0;
        std::from_chars(told.hsword.data(), told.hsword.data() + told.hsword.size(), sword).ec == std::errc())
        enemy.sword = sword;
    return enemy;
}

// Four modes have a single formation with a fixed number, whatever is shown: DEFENCE gives 100
// even for 2, while PRESET gives the 2.
int saveNumber(FormationProxyType mode, int shown)
{
    static const std::map<FormationProxyType, int> fixed{{FormationProxyType::DEFENCE, 100},
                                                         {FormationProxyType::ARENA, 200},
                                                         {FormationProxyType::EXPEDITION, 300},
                                                         {FormationProxyType::ANCIENT_EP, 400}};
    return fixed.contains(mode) ? fixed.at(mode) : shown;
}

HeroMode heroModeOf(FormationProxyType mode)
{
    // The order must match FormationProxyType, whose value is the index. A mode beyond the end
    // makes at() throw.
    constexpr std::array modes{HeroMode::normal,   HeroMode::arena,      HeroMode::defence,
                               HeroMode::guildWar, HeroMode::expedition, HeroMode::ancientEp};
    return modes.at(static_cast<std::size_t>(mode));
}

int heroLimit(Ledger& me)
{
    return getCurFmtCount(me.tables(), me.mine<Lord>().lv, validVipLevel(me));
}

const std::string& limitTip(Tables& tables, int limit)
{
    return tables.get<FormationSize>().at(std::to_string(limit)).remind;
}

void assignTeams(Ledger& me, const SetFormation& saved)
{
    // Each of these modes keeps its heroes' positions in a place of its own. For the remaining
    // modes the books stay as they are.
    for (const auto& [slot, choice] : saved.form_json) {
        if (saved.type == FormationProxyType::PRESET)
            assignOwn(me, choice);
        else if (saved.type == FormationProxyType::ARENA)
            assignState(me.mine<Heroes>().arenaHad, choice);
        else if (saved.type == FormationProxyType::DEFENCE)
            assignState(me.mine<Heroes>().defenceHad, choice);
    }
    // Of the presets only the first decides who is in battle; saving another one leaves those
    // marks alone.
    if (saved.type == FormationProxyType::PRESET && saved.form == 1)
        takeTheField(me, placementOf(saved.form_json));
}

void followTeams(Ledger& me, const SetFormation& saved)
{
    // Some of what makes him strong the client may not have asked for yet. That part is in both sums.
    const std::int64_t before = swordOf(me);
    assignTeams(me, saved);
    Lord& lord = me.mine<Lord>();
    // Only the difference is added, so what the sum can't see stays in: with 5000 told and a sum
    // that goes from 3000 to 3200, the lord has 5200.
    lord.sword = lord.sword + swordOf(me) - before;
}

SkillSlots fillSkillSlots(Ledger& me, SkillSlots used)
{
    const Lord& lord = me.mine<Lord>();
    // Slots with a skill that the lord doesn't have are freed first, so that others can take them.
    std::erase_if(used, [&](const auto& slot) { return !lord.have_skill.contains(slot.second); });
    const int open = std::min(lordSkillSlots, getHadSkillNumByLordLv(me.tables(), lord.lv));
    for (const auto& known : lord.have_skill) {
        // This looks at the slots anew in each round, which ends the loop as soon as the skill is
        // placed. Otherwise one skill would take every free slot. try_emplace() leaves taken slots
        // alone: with three open, {1: A} and the skills A and B, B goes to slot 2.
        const auto stands = [&] {
            return std::ranges::any_of(used, [&](auto& in) { return in.second == known.first; });
        };
        for (int slot = 1; slot <= open && !stands(); ++slot)
            used.try_emplace(slot, known.first);
    }
    return used;
}

}
