/*
 * Describes in lines of markup what a building's level gives. initEffectDesc builds up to three
 * sections: the present level, the next one, and the first later level that opens something, if
 * the next opens nothing. Each section joins or picks from two sources, the figures of the level's
 * effect and the things it unlocks. EffectDescView keeps the lines it last drew and builds its
 * labels anew when they differ.
 */
#include "city/view/dialogs/effect_desc.h"

#include "city/view/dialogs/dialog.h"
#include "ui/named.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

using Lines = std::vector<std::string>;

std::string exactHourly(double perSecond)
{
    // The small addition makes up for rounding in the product. A rate of 100 an hour, kept per
    // second, may come back as 99.9999999, which the cast would cut to 99.
    const double amount = perSecond * 3600 + 1e-6;
    return (amount < 10000 ? textOf(std::int64_t(amount)) : convertNumber(amount)) + "/h";
}

std::string extra(const std::string& amount)
{
    return " " + coloured("darkgreen", "(+" + amount + ")");
}

std::string opens(const std::string& what)
{
    return tr("castle_unlocks", what);
}

// What comes within reach with a level.
Lines unlocks(const CityTables& tables, const std::string& kind, int lv)
{
    Lines lines;
    if (kind == BuildId::institute)
        for (const auto& [key, row] : tables.technologies) {
            // Levels of one technology that open together are named once, by the lowest. If levels
            // 1 to 3 all need institute 5, level 1 is listed, and 2 and 3 are skipped because the
            // level before them has the same need.
            const TechRow* before = tables.technology(row.id, row.lv - 1);
            if (row.up_need_buildlv == lv && (!before || before->up_need_buildlv != lv))
                lines.push_back(opens(tr("city_at_level", technologyName(row.id), row.lv)));
        }
    // Level 1 is left out here, as the loop below announces the soldier itself.
    for (const auto& [key, row] : tables.recruits)
        if (row.lv > 1 && row.up_need_build == kind && row.up_need_buildlv == lv)
            lines.push_back(opens(tr("city_at_level", soldierName(row.soldier_id), row.lv)));
    for (const auto& soldiers : tables.getCanTrainedSoldier(kind))
        if (soldiers.unlock_lv == lv)
            lines.push_back(opens(soldierName(soldiers.id)));
    // A new castle opens so many at once that they share a line, and leave room for what comes next.
    std::vector<std::string> buildings;
    // The row is used without a test, so kind and lv must name a level that exists. The search in
    // initEffectDesc makes sure of that before it calls.
    std::ranges::transform(tables.building(kind, lv)->effect.unlock_build, std::back_inserter(buildings), buildingName);
    if (!buildings.empty())
        lines.push_back(opens(listed(buildings)));
    return lines;
}

void describeStore(Lines& lines, const BuildingEffect& effect, double researched)
{
    // A title with no value, under which the indented stores follow.
    lines.push_back(named("word_capacity", ""));
    for (const char* letter : {"W", "R", "I", "S", "G"})
        lines.push_back(
            fmt::format("  <a img={}_20_20></a> {}", letter, convertNumber(double(effect.storeLimit(letter)))));
    lines.push_back(named("word_ProtectionRatio", percent(effect.protect_rate_res)) +
                    (researched > 0 ? extra(percent(researched)) : ""));
    lines.push_back(named("add_protect_rate", convertNumber(effect.add_protect_rate)));
}

// The figures of a level. With a slot, what research and buffs add there stands beside them.
Lines figures(const Town& town, const BuildingEffect& effect, int slot = 0)
{
    Lines lines;
    // The amount only decides whether the line appears, and a figure of zero is left out. What is
    // shown is the value.
    const auto line = [&](double amount, const char* key, const std::string& value) {
        if (amount > 0)
            lines.push_back(named(key, value));
    };
    const auto made = town.productionAt(slot);
    const double more = made ? made->extra_speed() : 0;
    line(effect.every_soldier_limit, "warChariot_upperBound", textOf(effect.every_soldier_limit));
    line(effect.p_speed, "castle_yield2", exactHourly(effect.p_speed) + (more > 0 ? extra(exactHourly(more)) : ""));
    line(effect.h_limit, "castle_storageLimit", convertNumber(effect.h_limit));
    // Shows what off_time leaves: 0.75 gives 25%. It hangs on max_output, because a building
    // without output has no reduction to show and would otherwise claim 100%.
    line(effect.max_output, "castle_trainingR", coloured("darkgreen", percent(1 - effect.off_time)));
    line(effect.max_output, "word_max_output", textOf(effect.max_output));
    line(effect.unlock_e_area, "word_unlockQuantity", textOf(effect.unlock_e_area));
    line(effect.exp_limit, "practice_expWLimit", convertNumber(effect.exp_limit));
    line(effect.add_exp_speed, "word_add_exp_speed", convertNumber(std::round(effect.add_exp_speed * 3600)) + "/h");
    line(effect.contain_ws_num, "word_contain_ws_num", textOf(effect.contain_ws_num));
    line(effect.atk, "city_army_atk", percent(effect.atk));
    line(effect.def, "city_garrison_def", percent(effect.def));
    line(effect.hp, "city_garrison_hp", percent(effect.hp));
    if (effect.can_help_num > 0)
        lines.insert(lines.end(),
                     {tr("embassy_helpNumber", effect.can_help_num), tr("embassy_timesOfHelp", effect.help_time)});
    // The limit for G stands for the whole store: when it is zero, none of the store's lines
    // appear. Without a slot the researched share is 0 and its bracket is dropped.
    if (effect.store_limit_g > 0)
        describeStore(lines, effect, slot ? town.rate(TechType::protection) : 0);
    return lines;
}

Lines joined(Lines first, const Lines& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

}

std::vector<EffectLine> initEffectDesc(const Town& town, int slot)
{
    const BuildingRow* row = town.rowAt(slot);
    // An empty slot, or a building that can't be upgraded, has no description at all.
    if (!row || !row->upgrade)
        return {};
    const std::string& kind = row->build_id;
    std::vector<EffectLine> all;
    // A section with no lines gets one that says so, and a title never stands alone.
    const auto section = [&](const std::string& title, const Lines& lines, EffectLine::Style style) {
        all.push_back({title + tr("word_colon"), style});
        for (const std::string& line : lines.empty() ? Lines{tr("word_notHaveing")} : lines)
            all.push_back({line});
    };
    section(tr("castle_nowrRank"), joined(figures(town, row->effect, slot), unlocks(town.tables, kind, row->lv)),
            EffectLine::Style::heading);
    const BuildingRow* next = town.tables.building(kind, row->lv + 1);
    if (!next)
        return all;
    const Lines coming = unlocks(town.tables, kind, next->lv);
    // No slot is passed for the next level, so its figures are the bare ones of the table.
    section(tr("castle_nextLevel"), joined(figures(town, next->effect), coming), EffectLine::Style::heading);
    // Only unlocks count here, not better figures. For a building at level 5, if 6 and 7 open
    // nothing and 8 does, the section names level 8 and the search stops. It also ends at the last
    // level in the table.
    for (int lv = next->lv + 1; coming.empty() && town.tables.building(kind, lv); ++lv)
        if (const Lines later = unlocks(town.tables, kind, lv); !later.empty()) {
            section(tr("castle_newContent", lv), later, EffectLine::Style::farHeading);
            break;
        }
    return all;
}

void EffectDescView::show(const Town& town, int slot)
{
    // The order must match EffectLine::Style, whose value is the index: entry, heading,
    // farHeading.
    static const TextOptions looks[] = {
        {.size = "qe_18", .color = "brown"}, {.color = "darkorange", .face = "bold"}, {.color = "red", .face = "bold"}};
    std::vector<EffectLine> lines = initEffectDesc(town, slot);
    // Windows may call this at every redraw. Equal lines leave the labels as they are.
    if (lines == lines_)
        return;
    lines_ = std::move(lines);
    content().removeAllChildren();
    for (const EffectLine& line : lines_) {
        // A gap goes before each heading except one at the very top.
        if (line.style != EffectLine::Style::entry && !content().children().empty())
            content().add<Node>().size(1, 6);
        TextOptions look = looks[std::size_t(line.style)];
        // The wrap is taken from the present width, so the view needs its size before show is
        // called.
        look.text = line.markup, look.wrap = size().width - 10, look.align = "left";
        content().add<QERichText>(look).anchor(0, 1);
    }
    stack(2);
}

}
