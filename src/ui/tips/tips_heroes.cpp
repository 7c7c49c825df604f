/*
 * Turns rows of the game's tables into rows of a tip card, with one explain for each kind of
 * record. Skills take the longest way: the row for an id and level is looked up, its effects
 * become arguments of a translated text, and the lines go under a heading for the current or the
 * next level. A skill, buff or soldier without a row yields nothing, and the card leaves that part
 * out.
 */
#include "ui/tips/tips_heroes.h"

#include "game/device.h"
#include "hero/rules/attributes.h"
#include "sim/tables.h"
#include "ui/named.h"
#include "ui/tips/tips_items.h"

namespace vq
{

namespace
{

constexpr double endless = 600; // a buff of so many seconds lasts as long as the battle

// Empty where the table has no row for this id and level; the callers take that as nothing to
// tell.
template <class Row>
std::optional<Row> rowOf(const char* table, const std::string& id, int lv)
{
    return findRow(Device::current().tables.get<Row>(table), id, lv);
}

// A share as a percentage, anything from 10 on as it is. There is no minus: the text itself says "less".
std::string figure(double value)
{
    // 0.125 goes to inPercent as 12.5, while 250.4 becomes 250. The limit is tested without the
    // sign, so -250 is a plain number too.
    const double size = std::abs(value);
    return size >= 10 ? textOf(std::round(size)) : inPercent(std::round(size * 1000) / 10);
}

std::string signedFigure(double value)
{
    return (value < 0 ? "-" : "") + figure(value);
}

// The numbers of an effect that differ from the defaults, in the order of its columns.
template <class Effect>
TextArgs figures(const Effect& effect, std::string (*write)(double))
{
    // A default value gives no argument, so a number's place in the text depends on which others
    // are set: if only the second and fourth doubles differ, they become the first and second
    // arguments. Columns of other types are passed over.
    TextArgs all;
    const Effect idle{};
    auto field = [&](const char*, auto member, auto...) {
        if constexpr (std::same_as<std::remove_cvref_t<decltype(effect.*member)>, double>)
            if (effect.*member != idle.*member)
                all.push_back(write(effect.*member));
    };
    Effect::fields(field);
    return all;
}

void addBuff(std::vector<std::string>& lines, const std::string& id, int lv)
{
    const auto buff = id.empty() ? std::nullopt : rowOf<sim::BuffRow>("skill_buff", id, lv);
    if (!buff)
        return;
    TextArgs words = figures(buff->effect, figure);
    // The duration goes before the effect's numbers. From 600 seconds on it is left out and the
    // numbers move up by one, so the text of such a buff must not count on a duration.
    if (buff->dTime < endless)
        words.insert(words.begin(), buff->dTime);
    lines.push_back(LangManager::current().get("hero_sk_" + buff->buffId, words));
}

template <class Effect>
void addBlow(std::vector<std::string>& lines, const std::optional<Effect>& enemy)
{
    if (enemy && enemy->dmgBase)
        lines.push_back(
            tr(enemy->atkType == sim::AttackKind::magic ? "hero_sk_ATK" : "hero_sk_MAK", std::round(*enemy->dmgBase)));
}

template <class Skill>
void addBuffs(std::vector<std::string>& lines, const Skill& skill, int lv)
{
    if (skill.effectEnemy)
        addBuff(lines, skill.effectEnemy->buffId, lv);
    if (skill.effectSelf)
        addBuff(lines, skill.effectSelf->buffId, lv);
}

// With the grade; empty when there are no such soldiers.
std::string soldierName(const std::string& id)
{
    constexpr std::array grades{"I", "II", "III", "IV"};
    const auto soldier = rowOf<sim::SoldierRow>("soldier", id, 1);
    if (!soldier)
        return {};
    // Grades count from 1, so 3 gives III; one outside 1 to 4 makes at throw.
    return tr("arms_name_" + id) + " " + grades.at(static_cast<std::size_t>(soldier->grade - 1));
}

std::vector<std::string> heroSkillEffects(const std::string& id, int lv)
{
    std::vector<std::string> lines;
    const auto skill = rowOf<sim::SkillRow>("skill", id, lv);
    if (!skill)
        return lines;
    // A passive skill gets a single line with all its numbers, from effectSelf if there is one,
    // else from effectEnemy. Their signs are kept here, unlike in the lines for buffs.
    if (skill->type == sim::SkillRow::passive) {
        if (const auto& effect = skill->effectSelf ? skill->effectSelf : skill->effectEnemy)
            lines.push_back(LangManager::current().get("Effect_" + id, figures(*effect, signedFigure)));
        return lines;
    }
    addBlow(lines, skill->effectEnemy);
    if (skill->effectSelf && skill->effectSelf->hp != 0)
        lines.push_back(tr("hero_sk_hp", figure(skill->effectSelf->hp)));
    addBuffs(lines, *skill, lv);
    return lines;
}

std::vector<std::string> lordSkillEffects(const std::string& id, int lv)
{
    std::vector<std::string> lines;
    const auto skill = rowOf<sim::LordSkillRow>("skill_lord_effect", id, lv);
    if (!skill)
        return lines;
    addBlow(lines, skill->effectEnemy);
    if (id == sim::lordSummon)
        lines.push_back(tr("lord_sk_" + id, lv));
    else if (skill->effectSelf && skill->effectSelf->hp != 0)
        lines.push_back(tr("lord_sk_" + id, figure(skill->effectSelf->hp)));
    addBuffs(lines, *skill, lv);
    return lines;
}

}

std::vector<std::string> skillEffects(const std::string& id, int lv, SkillOwner owner)
{
    switch (owner) {
    case SkillOwner::hero:
        return heroSkillEffects(id, lv);
    case SkillOwner::lord:
        return lordSkillEffects(id, lv);
    case SkillOwner::legion:
        break; // their description says it all
    }
    return {};
}

void explain(QEIconTips& tips, const SkillTips& skill)
{
    constexpr std::array prefixes{"", "lord_", "new_legion_"};
    // The owner's number is the index, so the order of prefixes has to follow that of SkillOwner.
    const std::string prefix = prefixes[static_cast<std::size_t>(skill.owner)];
    // Stays empty for other owners and for a missing row; head then leaves out its lower line.
    std::string energy;
    if (skill.owner == SkillOwner::lord)
        if (const auto row = rowOf<sim::LordSkillRow>("skill_lord_effect", skill.id, skill.lv))
            energy = named("word_EC", textOf(std::abs(row->mp)));
    tips.head({.icon = {.id = skill.id},
               .style = IconType::SKILL,
               .title = prefix + "name_" + skill.id,
               .note = tr("lord_level", skill.lv),
               .under = energy});
    if (!skill.missing.empty())
        tips.text(skill.missing, "lightred");
    tips.line();
    tips.text(prefix + "desc_" + skill.id);

    // The second pair looks one level ahead. Where the table ends at the current level, that list
    // is empty and its heading and dividing line are dropped with it. Legion skills get neither
    // section, as skillEffects returns nothing for them.
    const std::pair<const char*, int> levels[] = {{"forging_currentEf", skill.lv}, {"castle_upEffect", skill.lv + 1}};
    for (const auto& [title, lv] : levels) {
        const auto lines = skillEffects(skill.id, lv, skill.owner);
        if (lines.empty())
            continue;
        tips.line();
        tips.title(title);
        for (const std::string& line : lines)
            tips.text(line);
    }
    if (skill.unlock)
        tips.button("word_unlock", skill.unlock, skill.canUnlock);
}

void explain(QEIconTips& tips, const HeroTips& its)
{
    const Hero& hero = its.hero;
    tips.head({.icon = {.id = hero.id, .star = hero.star, .military_lv = hero.military_lv, .type = hero.type},
               .style = IconType::HERO,
               .title = "hero_name_" + hero.id,
               .note = tr("lord_level", hero.lv)});
    tips.line();
    // Keeps the key and the colour within the known qualities; 0 is shown as 1.
    const int quality = std::clamp(hero.quality, 1, Hero::topQuality);
    tips.value("Qulity_item", fmt::format("hero_quality_{}", quality), {}, colorOfHeroQuality(quality));
    const std::string rank = std::to_string(hero.military_lv);
    const MilitaryQuality* step = Device::current().tables.get<MilitaryQuality>().find(rank);
    tips.value("word_militaryRank", "rank_name_RK" + rank, {}, colorOfQuality(step ? step->quality : 1));
    if (const std::string soldiers = soldierName(hero.soldier_id); !soldiers.empty())
        tips.value("word_soldier", soldiers);
}

void explain(QEIconTips& tips, const HeroShareTips& hero)
{
    const std::pair<const char*, const char*> rows[] = {{"lord_attribute_tips3", "a_hp"},
                                                        {"lord_attribute_tips4", "a_atk_p"},
                                                        {"lord_attribute_tips5", "a_atk_m"},
                                                        {"lord_attribute_tips6", "a_def_p"},
                                                        {"lord_attribute_tips7", "a_def_m"}};
    tips.title("lord_attribute_tips2");
    const auto& shares = Device::current().tables.get<HeroKind>().at(hero.id).hero_coe;
    for (const auto& [name, share] : rows) {
        // A share that the hero's row lacks is shown as 0, so the card has all five rows.
        const auto found = shares.find(share);
        tips.value(name, figure(found == shares.end() ? 0 : found->second), {}, "grassgreen");
    }
}

void explain(QEIconTips& tips, const SoldierBoxTips& box)
{
    tips.head({.icon = {.id = box.id}, .title = "item_name_" + box.id, .color = colorOfItem(box.id)});
    tips.line();
    // Picture and name are one piece of markup; soldiers without a row keep the picture and lose
    // the name.
    for (const auto& [id, num] : box.soldiers)
        tips.value(fmt::format("<a img=avatar_{} scale=0.4></a> {}", id, soldierName(id)), std::to_string(num));
    tips.line();
    tips.text(itemDescription(box.id));
}

}
