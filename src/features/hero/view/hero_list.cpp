/*
 * Shows the player's heroes and those still to be called as one list, with a divider between them,
 * filtered by the role of the chosen tab. arrange turns the two groups into cells keyed by hero
 * id, and the list draws its rows from these cells through fill. A change in the heroes or the bag
 * only arranges again, while a new tab also sets up the list. On the way arrange picks the heroes
 * whom the guide points at, and fillOwned marks their cards.
 */
#include "hero/rules/growth.h"
#include "hero/rules/ranks.h"
#include "hero/view/item_access.h"
#include "hero/view/look.h"
#include "hero/view/rank_slot.h"
#include "hero/view/windows.h"
#include "lord/model/lord_mgr.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/red_dot.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

// Indexed by the tab. The empty type at 0 lets every role through.
constexpr std::array<std::string_view, 5> typeOfTab{"", "DPS", "T", "SP", "BALAN"};
// Stands as a key among the hero ids, so it must be sorted out before an id is looked up in the
// tables.
constexpr const char* divider = "not_owned";
constexpr float dividerHeight = 40;

// Those whose pictures ship with the program. The others are shown once the large pack is here.
constexpr std::string_view smallPackageHeroes[] = {"H1",  "H2",  "H3",  "H4",  "H7",  "H12", "H13",
                                                   "H14", "H16", "H21", "H26", "H27", "H28"};

// The player's heroes and, below them, those that soul stones can call; all of them, or those of one role.
class HeroBrowseView final : public View
{
public:
    explicit HeroBrowseView(Game& its) : View(its, "hero_list"), heroes_(its.get<HeroMgr>()) {}

    void build() override
    {
        part<QETabBar>("tabs").onTabClicked(*this, [this](int tab) { showRole(typeOfTab.at(std::size_t(tab))); });
        part<QETabBar>("tabs").setSelectIndex(0);
        // Leaves the update first and arranges afterwards, with a delay of 0.
        const auto changed = [this](const auto&...) { performWithDelay([this] { arrange(); }, 0, arrangeTag); };
        heroes_.heroes.had.bindUpdate(*this, changed);
        game.books.mine<Bag>().item_list.bindUpdate(*this, changed);
        game.controls.registerControlID("btn_hero_list_close", {&button("frame_close")});
        game.get<UserLordMgr>().celebrateAfter(*this);
    }

private:
    static constexpr int arrangeTag = 1;

    // What the list needs besides the id, which is the key of the row.
    struct Cell {
        int place = 0;
        int toCall = 0; // his place among those who aren't here yet, from 1
    };

    Tables& tables() const { return game.device.tables; }

    void showRole(std::string_view role)
    {
        // The view stays valid because it points into the constant names of typeOfTab.
        role_ = role;
        arrange();
        list("heroes").show(
            cells_, [this](ListRow& row, const Cell& cell) { fill(row, cell); },
            [](const Cell& a, const Cell& b) { return a.place < b.place; });
    }

    // Builds the cells anew for the present role. With two owned heroes and three others the owned
    // ones get places 0 and 1, the divider 2 and the others 3 to 5, these counted 1 to 3 for
    // calling.
    void arrange()
    {
        const auto ofRole = [this](std::vector<std::string> ids) {
            std::erase_if(ids,
                          [&](auto& id) { return !role_.empty() && tables().get<HeroKind>().at(id).type != role_; });
            return ids;
        };
        const auto owned = ofRole(heroes_.owned()), others = ofRole(heroes_.notOwned());
        std::map<std::string, Cell> cells;
        int place = 0, toCall = 0;
        for (const std::string& id : owned)
            cells[id] = {place++};
        // With one group empty there is nothing to divide.
        if (!owned.empty() && !others.empty())
            cells[divider] = {place++};
        for (const std::string& id : others)
            cells[id] = {place++, ++toCall};

        // Whom the guide shall point at for a chore. If the hero who can do it is hidden by the
        // chosen role, the first owned hero of this tab takes his part; with no owned hero here
        // the id is kept, though no owned card will match it.
        const auto pointAt = [&](HeroChore chore) {
            const std::string id = heroes_.whoCan(chore);
            return cells.contains(id) || owned.empty() ? id : owned.front();
        };
        forSkills_ = pointAt(HeroChore::lv_up_skl);
        forStars_ = pointAt(HeroChore::lv_up_star);
        label("count").tr("hero_count", owned.size(), owned.size() + others.size());
        // Comes after the choice of the guide's heroes, since fillOwned compares the ids of the
        // rows with them.
        cells_.updateTo(std::move(cells));
    }

    void fill(ListRow& row, const Cell& cell)
    {
        const std::string& id = row.key();
        Node& card = row.part<Node>("card").visible(id != divider);
        row.part<Node>("divider").visible(id == divider);
        row.size(id == divider ? Size{list("heroes").size().width, dividerHeight} : card.size());
        // The divider has no entry among the heroes, so it leaves before the lookup below and
        // carries no control.
        if (id == divider)
            return markInRow(game, card, {});

        const HeroKind& kind = tables().get<HeroKind>().at(id);
        const Hero* hero = heroes_.heroes.had.find(id);
        row.picture("back").picture(fmt::format("hero_quality_frame_{}", hero ? hero->quality : 0)).size(card.size());
        row.picture("role").picture("hero_type_" + kind.type);
        row.label("name").setString(kind.name);
        showQuality(row.label("quality"), hero ? hero->quality : kind.quality);
        row.part<Node>("owned").visible(hero != nullptr);
        row.part<Node>("stranger").visible(!hero);
        // Emptied before fillOwned or fillStranger binds to it, so that nothing of an earlier
        // filling stays.
        row.part<QERedDot>("dot").reSet();
        showStars(row.part<Node>("stars"), hero ? hero->star : 0);
        hero ? fillOwned(row, *hero) : fillStranger(row, id, cell.toCall);
        row.onClicked([this, id] { open(id); });
    }

    void fillOwned(ListRow& row, const Hero& hero)
    {
        row.part<QEIcons>("head").show(portraitOf(hero));
        row.picture("emblem").picture(rankEmblem(hero.military_lv));
        showRank(row.label("rank"), hero.military_lv);
        // One dot stands for the whole card: four kinds of growth and each rank slot are bound to
        // it. Slot 3 of H1 has the key H1_3.
        auto& dot = row.part<QERedDot>("dot");
        for (const RedDot id :
             {RedDot::HERO_UP_STAR, RedDot::HERO_UP_ASCEND, RedDot::HERO_UP_SKILL, RedDot::HERO_ATV_TSKL})
            dot.bindRdId({id, hero.id});
        for (int position = 1; position <= rankSlots; ++position) {
            row.part<HeroMitItem>(slotKey(position)).show(game, hero, position);
            dot.bindRdId({RedDot::HERO_RANK, fmt::format("{}_{}", hero.id, position)});
        }

        // A card has a control of its own and up to two more, if the guide points at this hero for
        // skills, for stars or for both.
        std::vector<std::string> controls{"btn_hero_list_" + hero.id};
        if (hero.id == forSkills_)
            controls.push_back("btn_hero_list_head");
        if (hero.id == forStars_)
            controls.push_back("btn_hero_list_head_2");
        markInRow(game, row.part<Node>("card"), controls);
    }

    // Shows one of three states: closed, gathering while stones are missing, or ready with the
    // button to call him.
    void fillStranger(ListRow& row, const std::string& id, int place)
    {
        const SoulStones stones = soulStonesOf(game.books, id);
        const bool open = isOpenHero(tables(), id);
        row.part<QEIcons>("head").show({.id = id, .grey = true});
        row.part<QERedDot>("dot").bindRdId({RedDot::HERO_CALL, id});
        row.part<Node>("closed").visible(!open);
        row.part<Node>("gathering").visible(open && !stones.suffice());
        row.picture("stone").picture(stones.item + "_80_80");
        showGathered(row.part<QEProgressBar>("stones"), stones);
        row.button("more").onClicked(
            [this, id, item = stones.item] { showWays(game, item, AccessWay::heroBrowseSoul, id); });

        QEButton& call = row.button("summon").onClicked([this, id] { heroes_.summon({id}); });
        call.visible(open && stones.suffice());
        markInRow(game, row.part<Node>("card"), {});
        // Named by his place among those not here yet, not by his id, so the first of them is
        // btn_hero_summon_1 when he can be called.
        if (call.visible())
            markInRow(game, call, {fmt::format("btn_hero_summon_{}", place)});
    }

    void open(const std::string& id)
    {
        // The download route is asked last and only for a hero who is neither owned nor in the
        // small package; his window opens if it answers true.
        if (heroes_.heroes.had.contains(id) || std::ranges::count(smallPackageHeroes, id) ||
            game.routes.goTo("bp_download"))
            heroes_.openHero(id);
    }

    HeroMgr& heroes_;
    std::string_view role_;
    BindableArray<Cell> cells_;
    std::string forSkills_, forStars_; // whom the guide points at
};

}

void registerHeroList(Features& features)
{
    features.view<HeroBrowseView>(HeroMgr::browseView);
    features.target("view_hero_list",
                    [](Game& game, const Value&) { game.get<HeroMgr>().openView(HeroMgr::browseView); });
    // Registered here for both windows: the cards use this widget, and so does the hero's own
    // window.
    registerWidget<HeroMitItem>(features, "rank_slot");
}

}
