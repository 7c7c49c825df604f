/*
 * Lists the figures of the lord's realm beside a card with his name, head, guild and title.
 * LordDetailView::build() fills the card, and show() turns the LordStatistics from its arguments
 * and a Town from CityMgr into rows of text. Each add function appends one section to a shared
 * Sheet, starting with its heading, so the order of the calls is the order on screen. The title
 * follows later changes; the sheets are built once for each show().
 */
#include "city/model/city_mgr.h"
#include "core/levels.h"
#include "hero/rules/hero.h"
#include "lord/rules/titles.h"
#include "lord/view/parts.h"
#include "ui/icons/player_head.h"
#include "ui/named.h"

namespace vq
{

namespace
{

using Sheet = std::vector<SheetRow>;

// What is absent counts as 0.
double figure(const Figures& figures, std::string_view name)
{
    const auto found = figures.find(name);
    return found == figures.end() ? 0 : found->second;
}

// Either step may find nothing, the resource or the name within it, and both give 0. The map's
// std::less<> lets it be searched by string_view without building a string.
double figure(const std::map<std::string, Figures, std::less<>>& byResource, std::string_view letter,
              std::string_view name)
{
    const auto found = byResource.find(letter);
    return found == byResource.end() ? 0 : figure(found->second, name);
}

// Rounds to two decimals at most: 12.3456 becomes 1234.56, then 1235, then "12.35".
std::string plain(double number)
{
    return fmt::format("{}", std::round(number * 100) / 100);
}

// Takes a share of 1: 0.125 reads as 12.50. Without a source the number is a bare 0, so a bonus
// that he has no means to get looks different from one that happens to be 0.00.
std::string percent(double share, bool hasSource = true)
{
    return inPercent(hasSource ? fmt::format("{:.2f}", share * 100) : "0");
}

std::string soldierName(int number)
{
    return tr(fmt::format("arms_name_S{}", number));
}

void addSoldiers(Sheet& sheet, const Town& town)
{
    sheet.push_back({"LI_tips10"});
    sheet.push_back({"LI_tips25", plain(town.effectOf(BuildId::hospital).contain_ws_num)});
    // Pairs a soldier's number with the building whose effect is shown for it, in the order of the
    // rows. The numbers don't run parallel: soldier 3 goes with B9 and soldier 2 with B8.
    constexpr std::pair<int, const char*> barracks[] = {{1, "B7"}, {3, "B9"}, {2, "B8"}, {4, "B10"}};
    for (const auto& [soldier, building] : barracks) {
        const BuildingEffect& effect = town.effectOf(building);
        // off_time is the part that remains, so 0.85 shows as 15.00 saved. An effect with no
        // soldier_id counts as no source and shows 0.
        sheet.push_back(
            {tr("LI_tips9", soldierName(soldier)), percent(1 - effect.off_time, !effect.soldier_id.empty())});
    }
    for (const int number : {1, 5, 2, 3, 4, 6, 10, 7, 8, 9, 11, 15, 12, 13, 14, 16, 20, 18, 19}) {
        const std::string id = fmt::format("S{}", number);
        const auto kind = town.soldierKind(id);
        // Finds the highest level by asking for the next one until there is no row. With rows for
        // 1 to 3 it ends at 3, and with none at 0; a gap in the levels would end the count early.
        int most = 0;
        while (town.tables.recruit(id, most + 1))
            ++most;
        // The third argument groups the numbers by fives: 1 to 5 give 1, and 6 gives 2. A kind
        // that is missing or still locked shows level 0, whatever its lv says.
        sheet.push_back({tr("LI_tips13", soldierName(number), (number + 4) / 5),
                         fmt::format("{}/{}", kind && kind->unlock ? kind->lv : 0, most)});
    }
}

void addResources(Sheet& sheet, const Town& town, const LordStatistics& told)
{
    constexpr std::array letters{"G", "W", "S", "R", "I"};
    sheet.push_back({"LI_tips11"});
    // The loop variable is a std::string, not a const char*, so that + joins texts in the keys
    // below.
    for (const std::string letter : letters)
        sheet.push_back(
            {"castle_production_" + letter, plain(figure(told.city_res, letter, "p_speed")), "", letter + "_28_28"});
    for (const std::string letter : letters)
        sheet.push_back(
            {tr("LI_tips14", tr("word_" + letter)), std::to_string(town.getStoreLimit(letter)), "", letter + "_28_28"});
}

void addResearch(Sheet& sheet, const Town& town)
{
    // One row for each technology, with the rate of the row that his level has reached. No reached
    // row means no source, so it shows 0 rather than 0.00.
    const auto studies = [&](std::initializer_list<const char*> ids) {
        for (const std::string id : ids) {
            const TechRow* row = reachedRow(town.tables.technologies, id, town.techLv(id));
            sheet.push_back({"Research_name_" + id, percent(row ? row->effect.rate : 0, row != nullptr)});
        }
    };
    // Nothing in the game raises these.
    const auto unstudied = [&](const char* text, std::initializer_list<const char*> things) {
        for (const char* thing : things)
            sheet.push_back({tr(text, tr(thing)), percent(0, false)});
    };
    // The two helpers take turns so that each group of three technologies is followed by the rows
    // of the same kind that can't be studied.
    sheet.push_back({"LI_tips12"});
    studies({"TC1", "TC4", "TC7"});
    unstudied("LI_tips24", {"item_name_R", "item_name_I"});
    studies({"TC2", "TC5", "TC8"});
    unstudied("LI_tips28", {"item_name_R", "item_name_I"});
    studies({"TC3", "TC6", "TC9"});
    unstudied("LI_tips15", {"arms_name_S4"});
}

void addTerritory(Sheet& sheet, const LordStatistics& told)
{
    sheet.push_back({"word_territory"});
    // The same entry of told.island feeds both blocks: "num" here, and "produce" in the loop
    // below.
    for (const std::string letter : {"R", "W", "S", "I"})
        sheet.push_back({tr("LI_tips22", tr("island_IS_" + letter)), plain(figure(told.island, letter, "num"))});
    for (const std::string letter : {"R", "W", "S", "I"})
        sheet.push_back(
            {"castle_production_" + letter, plain(figure(told.island, letter, "produce")), "", letter + "_28_28"});
}

// Needs no check for a lord without a guild: figures that are absent read as 0, so the rows stay
// and the shares show 0.00.
void addGuild(Sheet& sheet, const Figures& guild)
{
    sheet.insert(sheet.end(), {{"guild_SK3"},
                               {"LI_tips23", plain(figure(guild, "can_help_time"))},
                               {"LI_tips16", plain(figure(guild, "help_time")) + "s"},
                               {"LI_tips17", plain(figure(guild, "add_member_num"))},
                               {"LI_tips18", percent(figure(guild, "build_rate"))},
                               {tr("LI_tips19", soldierName(1)), percent(figure(guild, "s_type1"))},
                               {tr("LI_tips19", soldierName(3)), percent(figure(guild, "s_type3"))}});
}

void addDefence(Sheet& sheet, const Town& town)
{
    const BuildingEffect& wall = town.effectOf(BuildId::wall);
    // At wall level 0 the flag turns every share below into a plain 0, whatever the effect holds.
    const bool stands = town.levelOf(BuildId::wall) > 0;
    sheet.push_back({"LI_tips26"});
    sheet.push_back({"LI_tips20", percent(wall.hp, stands)});
    // The wall has one value for attack and one for defence, and each serves two rows.
    const std::pair<const char*, double> shares[] = {
        {"word_atk_p", wall.atk}, {"word_atk_m", wall.atk}, {"word_def_p", wall.def}, {"word_def_m", wall.def}};
    for (const auto& [name, share] : shares)
        sheet.push_back({tr("LI_tips21", tr(name)), percent(share, stands)});
}

// The lord's card with his battles below it, and beside it all figures of his realm, as they are when it opens.
class LordDetailView final : public LordView
{
public:
    explicit LordDetailView(Game& its) : LordView(its, "lord_details") {}

    void build() override
    {
        label("name").plain(lord.name.get());
        part<QEPlayerHead>("head").show(game, {.img = lord.img, .head = lord.head});
        label("level").plain(named("word_grade", lord.lv.get()));
        // Shows the part of the uid before the first underscore: "1007_3" gives "1007". Without
        // one, find() returns npos and substr() keeps the whole uid.
        label("id").plain("ID: " + lord.uid.substr(0, lord.uid.find('_')));
        label("guild").plain(named("word_guild", mgr.guildName.empty() ? tr("lord_no_guild") : mgr.guildName));
        Node& title = part<Node>("title");
        // The title's id is read at the tap, so the route gets the title worn then, not the one
        // worn when the card was built.
        title.onClick([this](const Touch&) { game.routes.goTo("lord_titles", {{"id", lord.title.get()}}); });
        lord.title.bind(*this, [this, &title](const std::string& id) {
            label("no_title").visible(id.empty());
            // The inner visible() sets the state and the outer one reads it back, so showTitle()
            // runs only when there is a title to show.
            if (title.visible(!id.empty()).visible())
                showTitle(title, id);
        });
    }

    void show(const ViewArgs& args) override
    {
        const auto told = args.as<LordStatistics>();
        // One Town serves all sections, so their figures belong to the same moment.
        const Town town = game.get<CityMgr>().town();
        showSheet(list("battles"), battleRows(town, told.base));
        Sheet sheet;
        addSoldiers(sheet, town);
        addResources(sheet, town, told);
        addResearch(sheet, town);
        addTerritory(sheet, told);
        addGuild(sheet, told.group);
        addDefence(sheet, town);
        showSheet(list("realm"), std::move(sheet));
    }

private:
    Sheet battleRows(const Town& town, const Figures& base) const
    {
        // The people limit is multiplied by this: a limit of 200 gives room for 1000 soldiers.
        constexpr int troopTypes = 5;
        // The total is wins plus losses. With 3 won and 1 lost the rate is 0.75, shown as 75.00.
        // Before the first battle, all > 0 is false, which avoids dividing by zero and shows 0.
        const double won = figure(base, "win"), lost = figure(base, "lose"), all = won + lost;
        return {{"LI_tips2", fmt::format("{}/{}", figure(base, "achievement"), tables.get<LordAchievement>().size())},
                {"word_fightingF", std::to_string(lord.sword)},
                {"LI_tips3", std::to_string(game.books.mine<Heroes>().had.size())},
                {"LI_tips4", fmt::format("{}/{}", town.fitSoldiers(), town.getPeopleLimitNum() * troopTypes)},
                {"LI_tips5", plain(all)},
                {"LI_tips6", plain(won)},
                {"LI_tips7", plain(lost)},
                {"LI_tips8", percent(all > 0 ? won / all : 0, all > 0)}};
    }
};

}

void registerStatistics(Features& features)
{
    features.view<LordDetailView>("app.lord.view.LordDetailView");
    // This target doesn't open the view itself; it calls getLordInfoMsg(), since the view needs a
    // LordStatistics in its arguments.
    features.target("view_lord_details", [](Game& game, const Value&) { game.get<UserLordMgr>().getLordInfoMsg(); });
}

}
