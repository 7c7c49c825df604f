/*
 * Shows an item, how many the player holds, and the ways to get more. listWays gathers stages that
 * drop the item and places named in the item table, turns both into the same kind of row, and puts
 * the open ones first. A tap on a row runs the action stored in it: a stage first saves where the
 * player came from, a place closes windows and follows its route. The ways are listed again when
 * raids end, and the number held follows the bag.
 */
#include "hero/view/item_access.h"

#include "bag/model/item_mgr.h"
#include "hero/view/windows.h"
#include "ui/icons/icon.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/widgets/cost_row.h"

namespace vq
{

namespace
{

constexpr const char* itemAccessView = "app.hero.view.ItemAccessView";
constexpr int buying = 7, stoneStore = 14; // ways, as the item table counts them

// One row of the list, whatever it leads to. The action is set for closed ways too, as a tap then
// tells why nothing opens.
struct Way {
    std::string title, note;
    std::string icon;
    bool open = true;
    std::function<void()> go;
};

// "Chapter 2 (Elite)" for "BRE2_5".
std::string chapterOf(const std::string& stage)
{
    // In BRE2_5 the third letter E gives the mode, the first digit is at 3 and the underscore at
    // 4, so one character, 2, is the chapter. An id shorter than three characters counts as normal
    // mode.
    const char mode = stage.size() > 2 ? stage[2] : ' ';
    // Without a digit the search gives npos, which substr would answer with an exception; the size
    // gives an empty number instead.
    const std::size_t number = std::min(stage.find_first_of("0123456789"), stage.size());
    return fmt::format("{} ({})", tr("chapter_index", stage.substr(number, stage.find('_') - number)),
                       tr(mode == 'E'   ? "copy_eliteMode"
                          : mode == 'H' ? "copy_heroMode"
                                        : "copy_normalMode"));
}

Way wayToStage(Game& game, const StageWay& stage, const ItemAccess& access)
{
    Way way{chapterOf(stage.id), game.device.language.tryGet(stage.name), "go_map", stage.open};
    if (!stage.open) {
        way.go = [&game] { game.prompts->showMsg("notUnlock_chapter"); };
        return way;
    }
    way.note += fmt::format(" ({})", named("word_challengeTimes", stage.triesLeft));
    // Saves and tells before leaving, since the stage's own action comes last. The access is
    // copied, as the tap comes long after the list was filled.
    way.go = [&game, access, go = stage.go] {
        game.get<HeroMgr>().saveCloseViewData(static_cast<AccessWay>(access.way), access.idu, access.position);
        game.events.dispatchEvent({HeroEvent::leavingForStage, {{"way", access.way}, {"idu", access.idu}}});
        go();
    };
    return way;
}

std::string iconOfWay(int way)
{
    static const std::map<int, const char*> icons{
        {1, "go_map"}, {2, "go_summon"},   {3, "go_days"},   {4, "go_gift"},   {5, "go_map"},   {8, "go_map"},
        {9, "go_map"}, {11, "go_dungeon"}, {33, "go_guild"}, {34, "go_theme"}, {35, "go_tasks"}};
    // Ways without an entry, buying and the stone store among them, take the sign of the shop.
    return icons.contains(way) ? icons.at(way) : "go_shop";
}

// To buy the item, only this window closes; every other way closes all windows.
Way wayToPlace(Game& game, int way, const std::string& item)
{
    return {tr(fmt::format("get_way_{}", way)), {}, iconOfWay(way), true, [&game, way, item] {
                Views& views = game.scenes.getScene()->views;
                // The windows are closed before the route is followed, so that they don't close
                // what it opens.
                way == buying ? views.close(itemAccessView) : views.closeAll();
                game.routes.accessRoute(way, {{"item", item}});
            }};
}

// An item, how many the player has, and the ways to more.
class ItemAccessView final : public View
{
public:
    explicit ItemAccessView(Game& its) : View(its, "item_access") {}

    void show(const ViewArgs& args) override
    {
        const auto access = args.as<ItemAccess>();
        part<QEIcons>("icon").show({.id = access.item});
        label("name").setString("item_name_" + access.item);
        // The view may be shown again for another item; the ties to the former one must not go on
        // writing its number.
        shown_.endTies();
        if (access.item == "GEM_RANDOM")
            bindGems();
        else
            bindHeld(game, shown_, access.item, [this](std::int64_t held) { showHeld(held); });
        // Copies the access, because it runs again whenever raids end, when the tries left may
        // have changed.
        const auto fill = [this, access](const auto&...) {
            label("none").visible(!listWays(game, list("ways"), access));
        };
        game.events.addTaskListener(shown_, RAIDS_END, fill);
        fill();
    }

private:
    void showHeld(std::int64_t held) { label("held").plain(named("castle_have", convertNumber(double(held)))); }

    // Where gems of any kind are asked for, all of them count.
    void bindGems()
    {
        const UserItemMgr& items = game.get<UserItemMgr>();
        const auto count = [this, &items](const auto&...) {
            std::int64_t held = 0;
            // Sums over the bag: 3 of one gem and 2 of another give 5, and other items add 0.
            for (const auto& [id, num] : items.bag.item_list)
                held += items.getConfigById(id).type == ItemType::GEM ? num : 0;
            showHeld(held);
        };
        items.bag.item_list.bindUpdate(shown_, count);
        // The first count is made by hand; the tie above is there for later changes.
        count();
    }

    // Holds the ties to the bag and to the end of raids for the item shown now.
    Owner shown_;
};

}

void showWays(Game& game, const std::string& item, AccessWay from, const std::string& hero)
{
    game.get<HeroMgr>().openView(itemAccessView, ItemAccess{item, static_cast<int>(from), hero});
}

// Fills the list and returns whether there is any way at all, so that the caller can show its own
// words for none.
bool listWays(Game& game, QEScrollList& list, const ItemAccess& access)
{
    std::vector<Way> ways;
    // The function that finds the stages may not be set, and then the item table alone gives the
    // ways.
    if (const auto& stagesDropping = game.get<HeroMgr>().stagesDropping)
        for (const StageWay& stage : stagesDropping(access.item))
            ways.push_back(wayToStage(game, stage, access));
    if (const ItemKind* kind = game.device.tables.get<ItemKind>().find(access.item))
        for (const int way : kind->get_way)
            if (game.routes.leadsAnywhere(std::to_string(way)) &&
                (way != stoneStore || game.unlocks.whyLocked("STONESTORE").empty()))
                ways.push_back(wayToPlace(game, way, access.item));
    // Stable, so the order within both groups stays: a closed stage, an open stage and a shop
    // become open stage, shop, closed stage.
    std::ranges::stable_partition(ways, &Way::open); // what helps today stands first

    list.show(ways, [](ListRow& row, const Way& way) {
        const Color ink = colorOf(way.open ? "brown" : "gray");
        row.picture("sign").picture(way.icon).opacity(way.open ? 255 : 120);
        // Without a note the title is anchored at its middle; with one it is anchored at its edge,
        // which leaves room for the second text.
        row.label("title").plain(way.title).color(ink).anchor(0, way.note.empty() ? 0.5f : 0);
        row.label("note").plain(way.note).color(ink);
        row.picture("on").visible(way.open);
        row.picture("lock").visible(!way.open);
        row.onClicked(way.go);
    });
    return !ways.empty();
}

void registerItemAccess(Features& features)
{
    features.view<ItemAccessView>(itemAccessView);
}

}
