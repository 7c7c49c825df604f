/*
 * Keeps a player's formations and slotted lord skills, and musters his camp for a battle from
 * them. Saving runs through saveFormation, which checks the teams before it stores them; views and
 * armies read back through arrangementOf, which falls back on the first preset. Both forms of
 * armyOf end in muster, which picks the state of the heroes for the mode, has soldiers assigned
 * and adds the city's support to each team. The prepared accounts at the end save their teams by
 * the same path as a player.
 */
#include "server/features/battle/formations.h"

#include "city/rules/army.h"
#include "city/rules/town.h"
#include "formation/rules/actions.h"
#include "formation/rules/formation_use.h"
#include "hero/rules/growth.h"
#include "lord/rules/power.h"
#include "lord/rules/skills.h"
#include "server/engine/actions.h"
#include "server/features/battle/army_left.h"
#include "server/features/guild_war/war.h"
#include "server/features/invented_lords/lords.h"

namespace vq::server
{

namespace
{

// Modes are kept by their integer value, so renumbering the enumerators would mix up what is
// saved. The inner number is the one that saveNumber gives, or that of the giants' preset.
struct Formations {
    static constexpr auto block = "formations";

    std::map<int, std::map<int, SlotArrangement>> saved; // by mode and number
    std::map<int, int> used;                             // the number that was saved last, by mode
    SkillSlots skills;

    // A mode without formations gets an empty map here, so callers can search or count at once.
    std::map<int, SlotArrangement>& of(FormationProxyType mode) { return saved[static_cast<int>(mode)]; }

    static void fields(auto& f)
    {
        f("saved", &Formations::saved);
        f("used", &Formations::used);
        f("skills", &Formations::skills);
    }
};

void requireMode(Call& call, FormationProxyType mode)
{
    // Compares by the order of the enumerators: a mode counts as known only while it stands
    // between these two.
    call.require(mode >= FormationProxyType::PRESET && mode <= FormationProxyType::ANCIENT_EP);
}

// The reference points into the player's own block, so it holds only until that formation is saved
// again or removed.
const SlotArrangement& arrangementOf(Call& call, FormationProxyType mode, int form)
{
    Formations& formations = call.mine<Formations>();
    // Tries the mode's own formation, then the first preset. For ARENA and 1 with nothing saved,
    // the second round looks up PRESET and 1; if that is missing too, the call is refused.
    for (const auto& [kind, number] : {std::pair(mode, form), {FormationProxyType::PRESET, 1}})
        if (const auto& saved = formations.of(kind); saved.contains(saveNumber(kind, number)))
            return saved.at(saveNumber(kind, number));
    call.refuse("formation_tips1");
}

// The expeditions' formations are saved under other numbers than they are told. Who has fallen still stands there, and
// is left at home.
void tellExpedition(Call& call, FormationProxyType mode, FormationRecord& record)
{
    const bool isAncient = mode == FormationProxyType::ANCIENT_EP;
    const ArmyLeft& army = armyLeft(call, mode);
    record.formation = {{isAncient ? 14 : 8, entryOf(placementOf(arrangementOf(call, mode, 1)))}};
    record.soldier_num = army.soldiers;
    (isAncient ? record.theme_expedition_herolist : record.expedition_herolist) = writeRecord(army.heroes);
    lookAtPool(call, mode);
}

// In the guild war all heroes are as worn as the army. Until the player has set it up, his first preset fights there.
void tellWarArmy(Call& call, FormationRecord& record)
{
    // Without the test for a first preset, arrangementOf would refuse, and the player couldn't
    // open the view at all.
    if (record.formation.empty() && call.mine<Formations>().of(FormationProxyType::PRESET).contains(1))
        record.formation[1] = entryOf(placementOf(arrangementOf(call, FormationProxyType::GUILD_WAR, 1)));
    record.war_formation_data = Value::array();
    // The list stays empty while the army is whole. At 0.6 every hero that the player has is told
    // with rate_hp 0.6, not just those who are placed.
    if (const double left = armyLeftInWar(call); left < 1)
        for (const auto& [id, hero] : call.mine<Heroes>().had)
            record.war_formation_data.push_back({{"hero_id", id}, {"rate_hp", left}});
}

FormationRecord viewFormation(Call& call, const OfMode& asked)
{
    const FormationProxyType mode = asked.type;
    requireMode(call, mode);
    FormationRecord record;
    // Relies on the expeditions being the last modes in the enumeration. They are told one
    // formation, the others all that are saved.
    if (mode >= FormationProxyType::EXPEDITION)
        tellExpedition(call, mode, record);
    else
        for (const auto& [number, teams] : call.mine<Formations>().of(mode))
            record.formation[number] = entryOf(placementOf(teams));
    // So he sees who fights for him until he saves another one.
    const bool fightsForHim = mode == FormationProxyType::ARENA || mode == FormationProxyType::DEFENCE;
    // Only shown, not saved: the entry stands under the number that a first formation of this mode
    // would get, and it follows the preset until the player saves his own.
    if (fightsForHim && record.formation.empty())
        record.formation[saveNumber(mode, 1)] = entryOf(placementOf(arrangementOf(call, mode, 1)));
    if (mode == FormationProxyType::GUILD_WAR)
        tellWarArmy(call, record);
    for (const auto& [skill, level] : call.mine<Lord>().have_skill)
        record.lord_skill.had[skill] = level;
    // The filled slots are told but not assigned to the block here; setLordSkill and slotNewSkills
    // do that.
    record.lord_skill.used = fillSkillSlots(call, call.mine<Formations>().skills);
    return record;
}

FormationSaved setFormation(Call& call, const SetFormation& asked)
{
    saveFormation(call, asked);
    return {asked.form, {{asked.form, entryOf(placementOf(asked.form_json))}}};
}

// A skill that stands in another slot changes places with the one that was here.
SkillSlots setLordSkill(Call& call, const SetLordSkill& asked)
{
    const Lord& lord = call.mine<Lord>();
    call.require(lord.have_skill.contains(asked.skill_id));
    SkillSlots& used = call.mine<Formations>().skills;
    // Filled before the slot is checked, so that a slot that has only just been filled can be
    // chosen too.
    used = fillSkillSlots(call, used);
    call.require(used.contains(asked.numero));
    // With A in slot 1 and B in slot 2, asking for B in slot 1 first puts A into slot 2, and then
    // B into slot 1. A skill that stood nowhere simply replaces the old one. The loop must come
    // first, while the old skill can still be read from its slot.
    for (auto& [slot, skill] : used)
        if (skill == asked.skill_id)
            skill = used[asked.numero];
    used[asked.numero] = asked.skill_id;
    return used;
}

// Runs after each action, so that a skill gained by any of them finds its slot without the feature
// that gave it knowing of slots.
void slotNewSkills(Call& call)
{
    SkillSlots& used = call.mine<Formations>().skills;
    // A player with neither slots nor skills is passed over.
    if (!used.empty() || call.mine<Lord>().have_skill.size() > 0)
        used = fillSkillSlots(call, used);
}

void add(Value& figures, const Properties& more)
{
    // Amounts add up with what is there already. A zero is skipped, so it leaves no key behind.
    for (const auto& [name, amount] : more)
        if (amount != 0)
            figures[name] = figures.value(name, 0.0) + amount;
}

// What research, the war chariot or the wall, and running buffs add.
void addCitySupport(Call& call, Value& team, const Hero& hero, Stance stance)
{
    Properties shares = armyShares(townOf(call), stance);
    // Comes before the test for soldiers, since a hero who leads none has these shares as well.
    add(team["buff"], shares);
    if (!team.contains("soldier"))
        return;
    // Research counts for the hero's kind of soldiers, and goes to their own properties instead of
    // the shares.
    add(team["soldier"]["property"], researchBonus(call, hero.soldier_id));
    shares.erase("hp"); // that of "buff" reaches the soldiers too
    add(team["soldier_buff"], shares);
}

// Both saved formations and those that fight only once pass through here, so muster can take
// slots, heroes and soldiers as given.
void requireTeams(Call& call, const SlotArrangement& teams)
{
    call.require(!teams.empty(), "formation_tips1");
    requireRoom(call, teams.size());
    std::set<std::string> heroes;
    for (const auto& [slot, team] : teams) {
        // Slots count from 1, rows from 0: the last slot is formationSlots, but the last row is
        // teamRows - 1.
        call.require(slot >= 1 && slot <= formationSlots && team.hero_pos >= 0 && team.hero_pos < teamRows);
        // The insertion fails for a hero who already stands in another slot, which refuses the
        // formation.
        call.require(call.mine<Heroes>().had.contains(team.heroidu) && heroes.insert(team.heroidu).second);
        // A team may name no soldiers at all; one that it does name must be in the player's list.
        call.require(!team.soldier_id || call.mine<SoldierList>().contains(*team.soldier_id),
                     "formation_no_such_soldiers");
    }
}

// Heroes lead the soldiers that they have been given last, unless the formation has a say in it.
BattleSide muster(Call& call, FormationProxyType mode, const SlotArrangement& formation, SoldierRule soldiers,
                  bool hasOwnSoldiers)
{
    Placement placed = placementOf(formation);

    Roster roster(call.mine<Heroes>());
    int pool = 0;
    // The fallen leave only the placement. They still get an entry in heroes below, but no team,
    // since teams are made from the placement. If nobody is left, the battle is refused.
    if (soldiers == SoldierRule::pool) {
        const ArmyLeft& army = armyLeft(call, mode);
        std::erase_if(placed, [&](const auto& team) { return army.hasFallen(team.second); });
        call.require(!placed.empty(), "formation_tips1");
        roster.takeExpedition(heroModeOf(mode), writeRecord(army.heroes), {});
        pool = army.soldiers;
    }
    HeroesById heroes;
    for (const auto& [slot, choice] : formation) {
        // A hero whom the roster finds for this mode goes in as he is there, unless hasOwnSoldiers
        // is set. Otherwise he, or the stored hero if the roster has none, is combined with what
        // the formation chose for him.
        const auto inMode = roster.find(heroModeOf(mode), choice.heroidu);
        heroes[choice.heroidu] =
            inMode && !hasOwnSoldiers
                ? *inMode
                : withState(inMode.value_or(call.mine<Heroes>().had.get(choice.heroidu)), writeRecord(choice));
    }
    assignSoldiers(call.tables(), heroes, placed, soldiers, stocksOf(call), pool);

    std::vector<std::string> skills;
    // For the arena and the defence the lord is built with an empty list of skills.
    if (mode != FormationProxyType::ARENA && mode != FormationProxyType::DEFENCE)
        for (const auto& [slot, skill] : fillSkillSlots(call, call.mine<Formations>().skills))
            skills.push_back(skill);
    BattleSide side{.lord = battleLord(call, skills), .name = call.mine<Lord>().name};
    for (const auto& [slot, id] : placed) {
        side.teams.push_back(heroTeam(call, heroes.at(id), slot));
        // Only DEFENCE counts as defending; the arena's formation gets the shares of an attacker.
        addCitySupport(call, side.teams.back(), heroes.at(id),
                       mode == FormationProxyType::DEFENCE ? Stance::defending : Stance::attacking);
    }
    return side;
}

}

void requireRoom(Call& call, std::size_t heroes)
{
    const int limit = heroLimit(call);
    // Compares signed with unsigned by value. A plain comparison would turn a negative limit into
    // a huge one.
    call.require(std::cmp_less_equal(heroes, limit), limitTip(call.tables(), limit));
}

void saveFormation(Call& call, const SetFormation& formation)
{
    requireMode(call, formation.type);
    // Checks range and numbering at once. Form 0 is clamped to 1, so it passes only if saveNumber
    // gives 0 for the first formation of this mode. The giants' preset is let through by its own
    // number.
    const int shown = std::clamp(formation.form, 1, presetFormations);
    const bool isForGiants = formation.type == FormationProxyType::PRESET && formation.form == giantsFormation;
    call.require(isForGiants || formation.form == saveNumber(formation.type, shown));
    requireTeams(call, formation.form_json);
    // Nothing is written before the checks above have passed. A formation of the same number is
    // replaced whole.
    call.mine<Formations>().of(formation.type)[formation.form] = formation.form_json;
    call.mine<Formations>().used[int(formation.type)] = formation.form;
    assignTeams(call, formation);
}

void prepareFormation(Call& call, const Placement& placed)
{
    SetFormation formation;
    for (const auto& [slot, id] : placed) {
        // An empty recommendation becomes no soldiers, which requireTeams accepts. Passed on as an
        // empty name, it would be looked up in the player's list.
        const std::string soldiers = recommendedSoldiers(call.tables(), id, stocksOf(call));
        formation.form_json[slot] = {id, soldiers.empty() ? std::nullopt : std::optional(soldiers),
                                     call.table<HeroKind>().at(id).heroPos()};
    }
    // Type and form keep their defaults. The usual checks apply, so the player must have the
    // heroes already, and room for them.
    saveFormation(call, formation);
}

int formInUse(Call& call, FormationProxyType mode)
{
    const auto& used = call.mine<Formations>().used;
    const auto it = used.find(int(mode));
    // The lookup adds no entry, and 1 stands for a mode in which nothing has been saved.
    return it == used.end() ? 1 : it->second;
}

BattleSide armyOf(Call& call, FormationProxyType mode, int form, SoldierRule soldiers)
{
    makeWhole(call);
    // Only for a pool does the formation's own choice go before the state that the roster has for
    // the mode.
    return muster(call, mode, arrangementOf(call, mode, form), soldiers, soldiers == SoldierRule::pool);
}

// These teams haven't passed saveFormation, so they are checked here. As a PRESET they bring the
// lord's skills and attack.
BattleSide armyOf(Call& call, const SlotArrangement& teams)
{
    requireTeams(call, teams);
    return muster(call, FormationProxyType::PRESET, teams, SoldierRule::full, true);
}

std::int64_t powerIn(Call& call, const BattleSide& side)
{
    std::int64_t power = 0;
    // Reads the stored hero, so what has been added to the team, as by strengthen, doesn't count.
    // Each id must be one of the caller's heroes.
    for (const Value& team : side.teams)
        power += call.mine<Heroes>().had.get(team["heroid"].get<std::string>()).sword;
    return power;
}

void strengthen(BattleSide& side, const std::map<std::string, double>& shares)
{
    // Shares are added, not multiplied: 0.10 and then 0.15 make 0.25.
    for (Value& team : side.teams)
        for (const char* group : {"buff", "soldier_buff"})
            for (const auto& [what, share] : shares)
                team[group][what] = team[group].value(what, 0.0) + share;
}

void strengthen(BattleSide& side, double more)
{
    // Zero or less leaves the camp untouched, without even a key for the attacks.
    if (more > 0)
        strengthen(side, {{"atk_p", more}, {"atk_m", more}});
}

void addFormations(Actions& actions)
{
    addSoldierPools(actions);
    actions.on(action::viewFormation, viewFormation);
    actions.on(action::setFormation, setFormation);
    actions.on(action::setLordSkill, setLordSkill);
    actions.afterEach(slotNewSkills);

    actions.newAccount([](Call& call) {
        // An account without heroes gets no formation, since there is no first hero to place and
        // an empty one would be refused.
        if (const auto& had = call.mine<Heroes>().had; had.size() > 0)
            prepareFormation(call, {{2, had.begin()->first}});
    });
    actions.prepared("lord60", [](Call& call) {
        prepareFormation(call, {{1, "H4"}, {2, "H5"}, {3, "H15"}, {4, "H2"}, {6, "H3"}, {8, "H14"}});
    });
    // The same with one team short of soldiers, and no bed left in the hospital.
    actions.prepared("worn_army", [](Call& call) {
        call.begin("lord60");
        Soldiers& kind = soldiersOf(call, call.mine<Heroes>().had.get("H5").soldier_id);
        kind.curnum = 8, kind.wnum = townOf(call).hospitalBeds();
        // The sum has to follow both counts: with 20 beds it becomes 8 + 20 = 28.
        kind.sum = kind.curnum + kind.wnum;
    });
    // The same with more skills than slots.
    actions.prepared("tactician", [](Call& call) {
        call.begin("lord60");
        Lord& lord = call.mine<Lord>();
        lord.lv = 80;
        // The level is set directly here, so the experience has to be brought into line with it.
        lord.exp = expAt(call.table<LordLevel>(), lord.lv);
        for (const SkillTier& tier : skillTiers(call.tables()))
            lord.have_skill.set(tier.skills[0], 1);
    });
}

}
