/*
 * Fills the soldier cards and the sheet of fighting values that several dialogs share. Its
 * functions keep no state of their own: each takes a kind of soldiers or an id with a level, and
 * writes texts, pictures and handlers into the parts of a layout. byTroopType settles the order of
 * the cells in a grid, and showSoldier then fills a single cell. showSoldierSheet reads the table
 * row of a level and hands its two records on as property lines and as shares against other
 * troops.
 */
#include "city/view/dialogs/soldier_card.h"

#include "city/rules/requests.h"
#include "city/view/dialogs/dialog.h"
#include "core/levels.h"
#include "scene/figure.h"
#include "scene/gpu/filters.h"
#include "sim/tables.h"
#include "ui/look.h"
#include "ui/tips/tips.h"

namespace vq
{

namespace
{

// The width of the grid. Types count from 1, so type 5 stands in the last column, x = 4.
constexpr std::size_t troopTypes = 5;

using Shares = std::vector<std::pair<std::string, double>>;

// In these languages the words for the kind of attack don't fit.
bool showsAttackType()
{
    return std::ranges::count(std::array<std::string_view, 5>{"hu", "es", "bg", "fr", "id"},
                              LangManager::current().getNowLang()) == 0;
}

// A property that the kind itself lacks gets no line, even where there is a bonus for it. Values
// under 10 keep their fraction, so 1.25 stays, while 132.6 is shown as 133. Bonuses are rounded
// down, so one of 0.9 isn't shown.
std::vector<std::string> propertyLines(const Value& own, const Properties& added)
{
    std::vector<std::string> lines;
    for (const std::string key : {"atk_p", "atk_m", "hp", "def_p", "def_m", "range", "ran_h", "spd_a", "spd_m"}) {
        const double value = own.value(key, 0.0), more = added.contains(key) ? std::floor(added.at(key)) : 0;
        if (value > 0)
            lines.push_back(named("word_" + key, textOf(value < 10 ? value : std::round(value))) +
                            (more > 0 ? coloured("darkgreen", " +" + textOf(more)) : ""));
    }
    if (showsAttackType())
        lines.push_back(named("word_atk_type", tr("word_atk_" + own.value("atk_type", "p"))));
    return lines;
}

void showFeature(ListRow& row, const Shares::value_type& feature)
{
    const auto& [key, share] = feature;
    const std::string amount = (share > 0 ? "+" : "") + percent(share);
    row.picture("icon").picture(key + "_80_80").size(60, 60);
    row.label("amount").plain(amount).color(colorOf(share > 0 ? "darkgreen" : "red"));
    // The tip is made now and copied into the handler, because the feature it comes from belongs
    // to the list's data.
    row.onClicked([&row, tip = tr(key, amount)] { showTips(row, tip); });
}

}

void showSoldier(ListRow& card, const SoldierKind& kind)
{
    constexpr std::array numerals{"I", "II", "III", "IV"};
    card.part<Node>("card").visible(true);
    card.part<Node>("look").filter(kind.unlock ? Filter() : greyFilter());
    card.picture("back").picture(fmt::format("soldier_card_{}", kind.row->type));
    // Speed 0 makes the figure of a locked kind stand frozen.
    card.part<Figure>("figure").costume("card_M" + kind.id).loop("stand").speed(kind.unlock ? 1 : 0);
    card.label("grade").plain(numerals.at(std::size_t(kind.row->grade - 1)));
    card.label("name").plain(soldierName(kind.id));
    card.label("level").tr("city_level", kind.lv);

    // A locked kind of which the player has some still shows their number, and its lock as well.
    const bool counted = kind.unlock || kind.fit > 0;
    const std::string wounded = kind.wounded > 0 ? coloured("lightred", " +" + textOf(kind.wounded)) : "";
    const std::string opensWith = tr("city_at_level", buildingName(kind.build_id), kind.unlock_lv);
    card.part<QERichText>("count").setString(counted ? named("castle_existingQuantity", textOf(kind.fit) + wounded)
                                                     : opensWith);
    card.picture("lock").visible(!kind.unlock);
    // A caller that wants one of these parts must turn it on after this call.
    for (const char* name : {"chosen", "detail", "upgrade", "bar"})
        card.part<Node>(name).visible(false);
}

std::vector<SoldierCell> byTroopType(const std::vector<SoldierKind>& kinds, bool closeUp)
{
    std::map<int, std::vector<SoldierKind>> columns;
    for (const SoldierKind& kind : kinds)
        columns[kind.row->type].push_back(kind);
    std::vector<SoldierCell> cells;
    std::size_t place = 0;
    for (const auto& [type, column] : columns) {
        const std::size_t x = closeUp ? place++ : std::size_t(type - 1);
        // The grid grows by whole rows and never shrinks: columns of 3 and 4 kinds need 15 and
        // then 20 cells, and a later column of 2 leaves the 20. Cells that no kind fills stay
        // empty.
        cells.resize(std::max(cells.size(), column.size() * troopTypes));
        for (std::size_t y = 0; y < column.size(); ++y)
            cells[y * troopTypes + x] = column[y];
    }
    return cells;
}

void showSoldierSheet(const Parts& sheet, Game& game, const std::string& id, int lv)
{
    const auto row = findRowOrHighest(game.device.tables.get<sim::SoldierRow>("soldier"), fmt::format("{}_{}", id, lv));
    require(row.has_value(), "there are no such soldiers");
    const Value own = writeRecord(row->property), against = writeRecord(row->feature);
    sheet.list("properties")
        .show(propertyLines(own, game.get<CityMgr>().additions.get(id)),
              [](ListRow& cell, const std::string& line) { cell.part<QERichText>("line").setString(line); });
    Shares features;
    // A share of zero is neither strength nor weakness, so it gets no row.
    for (const auto& [key, share] : against.items())
        if (share != 0)
            features.emplace_back(key, share);
    sheet.list("features").show(features, showFeature);
    // A kind without a range of its own counts as one that fights at range 1.
    sheet.label("advice").tr(own.value("range", 1) == 1 ? "infantry_suggest" : "longRange_suggest");
}

}
