/*
 * Fills the tables that a fight reads and refuses the whole set if a row doesn't fit. The
 * BattleTables constructor loads one table after another, reduces the anger constants to plain
 * numbers and runs Check last, because a row of one table may name rows of another. Check goes
 * through the rows, remembering the table and id in hand, and its tests report through need, which
 * puts that place into the message. The first failure throws DataError out of the constructor, so
 * no half-checked BattleTables comes to be. readTarget also serves Check, as a test of a skill's
 * target text.
 */
#include "sim/tables.h"

namespace vq::sim
{

namespace
{

struct ConstantRow {
    double shuzhi = 0;
    static void fields(auto& f) { f("shuzhi", &ConstantRow::shuzhi, needed); }
};

// The initializers run in the order written, so with several rows missing the error names the
// first of them.
AngerGains readAnger(const Table<ConstantRow>& constants)
{
    auto points = [&](std::string_view name) {
        const ConstantRow* row = constants.find(name);
        if (!row)
            throw DataError(fmt::format("table fight_constant: there is no row {}", name));
        return row->shuzhi;
    };
    return {.heroInitial = points("hero_initial_anger"),
            .attackHero = points("attack_hero_anger"),
            .beAttackedHero = points("be_attacked_hero_anger"),
            .beAttackedSoldier = points("be_attacked_soldier_anger"),
            .killHero = points("kill_hero_anger"),
            .killSoldier = points("kill_soldier_anger")};
}

// Checks what one row can't know by itself: that the ids in it exist and that its columns go together.
class Check
{
public:
    explicit Check(const BattleTables& tables) : tables_(tables) {}

    // The order decides only which of several failures is reported first, as every table is loaded
    // by now.
    void all()
    {
        rows("SkillAnimationConfig", tables_.scripts, [this](const SkillScript& row) { script(row); });
        rows("skill_buff", tables_.buffs, [this](const BuffRow& row) { buff(row); });
        rows("skill", tables_.skills, [this](const SkillRow& row) { skill(row); });
        rows("skill_lord_effect", tables_.lordSkills, [this](const LordSkillRow& row) { lordSkill(row); });
        rows("hero", tables_.heroes, [this](const HeroRow& row) { hero(row); });
        rows("soldier", tables_.soldiers, [this](const SoldierRow& row) { soldier(row); });
    }

private:
    template <class Row, class Look>
    void rows(std::string_view table, const Table<Row>& rows, Look look)
    {
        // Sets table_ and id_ before each look, because place and named read them from there
        // instead of taking them as arguments.
        for (const auto& [id, row] : rows) {
            table_ = table;
            id_ = id;
            look(row);
        }
    }

    // Gives, for example, "table skill, row SK501_H1_3.skid".
    std::string place(std::string_view column) const { return fmt::format("table {}, row {}.{}", table_, id_, column); }

    void need(bool holds, std::string_view column, std::string_view what) const
    {
        if (!holds)
            throw DataError(fmt::format("{}: {}", place(column), what));
    }

    template <class Row>
    void known(const Table<Row>& table, std::string_view id, std::string_view column) const
    {
        // Asks for level 1 alone; whether further levels exist isn't tested here.
        need(findRow(table, id, 1).has_value(), column, fmt::format("there is no {}", id));
    }

    void knownBuff(std::string_view id, std::string_view effect) const
    {
        // An empty id means that the effect brings no buff, so it passes.
        if (!id.empty())
            known(tables_.buffs, id, fmt::format("{}.buff_id", effect));
    }

    void script(const SkillScript& row) const
    {
        // The test for an empty list must come first, or steps[0] would read past its end.
        need(!row.steps.empty() && row.steps[0].next, "steps.0.next", "is missing");
        for (const ScriptStep& step : row.steps)
            need(step.action == ScriptAction::none || step.speed > 0, "steps", "a moving step needs a speed");
    }

    // Guards against a row that was copied and not renamed.
    void named(std::string_view name, std::string_view column) const
    {
        // A row "SK501_H1_3" may call itself by its full id or, without the level, "SK501_H1".
        need(name == id_ || name == record::splitLevel(id_).name, column, "is not what the row is called");
    }

    void buff(const BuffRow& row) const
    {
        named(row.buffId, "buff_id");
        need(row.dTime > 0, "d_time", "above 0");
        // A missing interval is allowed, for a buff that acts once; an interval of 0 is not.
        need(!row.interval || *row.interval > 0, "interval", "above 0");
        // Comparing the two answers demands both or neither: a state without a kind fails, and so
        // does a plain buff that names one.
        need((row.type == BuffType::state) == (row.state != BuffState::none), "state",
             "for the type state, and only there");
        need(!row.inbuff || row.positive, "inbuff", "a shield from harmful buffs would end itself");
    }

    void skill(const SkillRow& row) const
    {
        named(row.skid, "skid");
        need(row.effectSelf || row.effectEnemy, "effect_enemy", "is missing, and so is effect_self");
        // The skid doubles as the script's name, and a passive skill needs no script.
        if (row.type != SkillRow::passive)
            known(tables_.scripts, row.skid, "skid");
        // The pairs hold pointers into the row, so neither effect is copied; a side that is absent
        // is skipped.
        for (const auto& [column, effect] :
             {std::pair("effect_self", &row.effectSelf), {"effect_enemy", &row.effectEnemy}})
            if (*effect) {
                // The result is dropped: the call is made for the DataError that malformed text
                // raises, with the column's full place in it.
                readTarget((*effect)->target, place(fmt::format("{}.target", column)));
                knownBuff((*effect)->buffId, column);
                // A passive skill with hp -0.5 passes, one with -1 fails. Active skills aren't
                // held to this.
                need(row.type != SkillRow::passive || (*effect)->hp > -1, fmt::format("{}.hp", column),
                     "a passive skill leaves some health");
            }
    }

    void lordSkill(const LordSkillRow& row) const
    {
        named(row.skid, "skid");
        need(row.effectSelf || row.effectEnemy, "effect_enemy", "is missing, and so is effect_self");
        for (const auto& [column, effect] :
             {std::pair("effect_self", &row.effectSelf), {"effect_enemy", &row.effectEnemy}})
            if (*effect)
                knownBuff((*effect)->buffId, column);
        // The wall is the one lord skill checked for health instead of a script; the others need
        // one named after them, such as "Lord_SK1" for SK1.
        if (row.skid == lordWall)
            need(row.effectSelf && row.effectSelf->hp > 0, "effect_self.hp", "a wall needs health");
        else
            known(tables_.scripts, fmt::format("Lord_{}", row.skid), "skid");
        // Here target is a hero's id, not units and teams, so it is looked up among the heroes and
        // not given to readTarget.
        if (row.skid == lordSummon)
            known(tables_.heroes, row.effectSelf ? row.effectSelf->target : "", "effect_self.target");
        // A missing interval counts as 0 and fails like one.
        if (row.skid == lordLastingArea)
            need(row.effectEnemy && row.effectEnemy->time && row.effectEnemy->interval.value_or(0) > 0,
                 "effect_enemy.interval", "a lasting area needs time and interval");
    }

    void hero(const HeroRow& row) const
    {
        // Pointers keep each slot's identity: the loop tells sk4 by its address, so the same id in
        // two slots is still judged slot by slot.
        const std::pair<const char*, const std::string*> slots[] = {
            {"sk1", &row.sk1}, {"sk2", &row.sk2}, {"sk3", &row.sk3}, {"sk4", &row.sk4}};
        for (const auto& [column, id] : slots) {
            if (id->empty())
                continue;
            known(tables_.skills, *id, column);
            // known has thrown already if the skill isn't there, so findRow's result can be
            // dereferenced. The comparison works both ways: a passive skill in sk1 fails, and so
            // does an active one in sk4.
            need((findRow(tables_.skills, *id, 1)->type == SkillRow::passive) == (id == &row.sk4), column,
                 "sk4 is the passive skill, and no other");
        }
        // Both orders are joined to be tested at once: "0" and "012" pass, "03" fails. Only loop2
        // must have digits, since loop1 may be left out of the fight's order.
        need((row.loop1 + row.loop2).find_first_not_of("012") == std::string::npos, "loop_1", "the digits 0, 1 and 2");
        need(!row.loop2.empty(), "loop_2", "an attack order that repeats can't be empty");
        unit(row, "");
    }

    void soldier(const SoldierRow& row) const
    {
        need(row.type >= SoldierClass::footman && row.type <= SoldierClass::pikeman, "type", "a class from 1 to 5");
        // The prefix makes the message name the nested column, as in "property.hp"; a hero has
        // these columns at the top of its row.
        unit(row.property, "property.");
    }

    void unit(const UnitStats& row, const std::string& place) const
    {
        // These four default to 0 and aren't marked as needed in UnitStats, so a column left out
        // is caught here.
        need(row.hp > 0, place + "hp", "above 0");
        need(row.ranH > 0, place + "ran_h", "above 0");
        need(row.spdA > 0, place + "spd_a", "above 0");
        need(row.spdM > 0, place + "spd_m", "above 0");
    }

    const BattleTables& tables_;
    // Views and not copies, meaningful only while rows is at work on the row they name.
    std::string_view table_, id_;
};

}

Target readTarget(std::string_view text, std::string_view place)
{
    // The first underscore divides the text: "team1_weak2" gives the units team1 and the teams
    // weak2.
    const std::size_t line = text.find('_');
    if (line == text.npos)
        throw DataError(fmt::format("{}: units and teams joined by _, not \"{}\"", place, text));
    return {readRecord<TargetUnits>(text.substr(0, line), place),
            readRecord<TargetTeams>(text.substr(line + 1), place)};
}

BattleTables::BattleTables(const std::function<Value(std::string_view)>& table)
{
    auto load = [&](auto& rows, const char* name) {
        // The member's own type picks the row type, so one lambda serves every table; decltype
        // gives a reference here, which must be stripped before a table can be built from it.
        rows = std::remove_reference_t<decltype(rows)>(table(name), name);
    };
    load(heroes, "hero");
    load(soldiers, "soldier");
    load(skills, "skill");
    load(buffs, "skill_buff");
    load(lordSkills, "skill_lord_effect");
    load(scripts, "SkillAnimationConfig");
    // This table may be absent: null leaves heroFrames empty.
    if (const Value frames = table("HeroAnimationConfig"); !frames.is_null())
        heroFrames = Table<FramesRow>(frames, "HeroAnimationConfig");
    load(atkParams, "skill_atk_params");
    // The table of constants is a temporary; only the six numbers outlive this line.
    anger = readAnger(Table<ConstantRow>(table("fight_constant"), "fight_constant"));
    Check(*this).all();
}

}
