/*
 * Two windows for collecting armour parts, and the red dots that point to them. Both windows stay
 * hidden until the server has answered, then fill themselves from the suit tables and the
 * collection of owned parts. A click on the open suit's card passes that suit's icon, which serves
 * as its id, to the manager's openDetailView. Activating a part there sends a request; the
 * redrawing is left to bindings on the collection and the bag, made in build.
 */
#include "bag/model/item_mgr.h"
#include "lord/model/way_back.h"
#include "lord/view/parts.h"
#include "scene/gpu/filters.h"
#include "ui/lists/piece_list.h"
#include "ui/named.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/rich_text.h"
#include "wardrobe/model/suit_mgr.h"
#include "wardrobe/view/wardrobe.h"

namespace vq
{

namespace
{

// A window that shows nothing until the server has told the collection.
class SuitWindow : public LordView
{
public:
    using LordView::LordView;

    void show(const ViewArgs&) override
    {
        // Hidden at every show, so a window shown again does not display its old contents while
        // the new request runs.
        part<Node>("all").visible(false);
        suits.openViewHandle({}, *this, [this](const NoAnswer&) {
            part<Node>("all").visible(true);
            fill();
        });
    }

protected:
    virtual void fill() = 0;

    // The next member refers into this one, so their order of declaration must stay: members are
    // initialised in that order.
    SuitMgr& suits = game.get<SuitMgr>();
    const Pokedex& has = suits.suits;
};

// The armoury: a card for each suit, of which the open one leads to its parts.
class LordSuitView final : public SuitWindow
{
public:
    explicit LordSuitView(Game& its) : SuitWindow(its, "suits") {}

    void build() override
    {
        constexpr float cardStep = 268;
        constexpr std::size_t cardsInSight = 3;
        mgr.celebrateAfter(*this);
        // Three suits fit without scrolling, so the arrows and the scrolling come with the fourth.
        const bool more = tables.get<Suit>().size() > cardsInSight;
        list("cards").setScrollEnabled(more);
        part<Node>("arrows").visible(more);
        connectArrows(list("cards"), button("earlier"), button("later"), cardStep);
        has.pokedex.bindUpdate(*this, [this](const std::string&, const auto&) { list("cards").refresh(); });
    }

private:
    void fill() override
    {
        list("cards").show(
            tables.get<Suit>(), [this](ListRow& row, const Suit& suit) { showCard(row, suit); },
            [](const Suit& a, const Suit& b) {
                // The pairs are compared with "greater", so the open suit comes first, as true is
                // greater than false. The others follow by icon in descending order: with b open,
                // the order of a, b, c is b, c, a.
                return std::pair(a.icon == openSuit, a.icon) > std::pair(b.icon == openSuit, b.icon);
            });
    }

    void showCard(ListRow& row, const Suit& suit)
    {
        const bool open = suit.icon == openSuit;
        const int parts = has.getPartNum(suit.icon);
        row.part<Node>("card").filter(open ? Filter() : greyFilter());
        row.picture("picture").picture(suit.icon);
        row.label("name").setString(suit.item_name);
        row.label("about").setString(suit.item_desc).wrap(226);
        auto& bar = row.part<QEProgressBar>("parts");
        // The cast comes before the division, which keeps the fraction: three parts of six give
        // 0.5, where whole numbers would give 0.
        bar.updateScale(static_cast<float>(parts) / partsOfSuit);
        bar.label().plain(named("word_aA", fmt::format("{}/{}", parts, partsOfSuit)));
        auto& dot = row.part<QERedDot>("dot");
        dot.reSet();
        // The suit's icon is the key under which suitsThatCall files its answer, there named
        // suit_id. The two must stay the same, or the dot would look up the wrong entry.
        dot.bindRdId({RedDot::LORD_SUIT, suit.icon});
        // The id is copied into the handler, which runs long after this call has ended. A suit
        // that is not open answers with a message instead of a window.
        row.onClicked(
            [this, open, id = suit.icon] { open ? suits.openDetailView(id) : game.prompts->showMsg("suit_not_open"); });
    }
};

// A line for each thing that a set gives to heroes.
std::string heroLines(const SetBonus& bonus)
{
    constexpr std::pair<const char*, double Attributes::*> figures[] = {{"atk_m", &Attributes::atk_m},
                                                                        {"atk_p", &Attributes::atk_p},
                                                                        {"def_m", &Attributes::def_m},
                                                                        {"def_p", &Attributes::def_p},
                                                                        {"hp", &Attributes::hp}};
    // Each line starts with its own line break, so the caller can append the result straight after
    // the lord's line. Figures of zero are left out, and a bonus without any gives an empty
    // string. A rate of 0.05 is passed on as 5.
    std::string lines;
    for (const auto& [name, of] : figures)
        for (const auto& [group, rates] : bonus.hero_attribute)
            if (rates.*of != 0)
                lines += "\n" + tr("Equipment_Atlas_tips_5", tr(group == meleeHeroes ? "word_Melee" : "word_longRange"),
                                   tr(std::string("word_") + name), inPercent(rates.*of * 100));
    return lines;
}

// One suit: its six parts, what they give alone and together, and the price of the chosen one.
class SuitDetailView final : public SuitWindow
{
public:
    explicit SuitDetailView(Game& its) : SuitWindow(its, "suit_detail") {}

    void build() override
    {
        pieces().onChosen([this](const std::string&) { showChosen(); });
        button("activate").onClicked([this] { activate(); });
        // A change in the owned parts or in the bag can alter marks, prices and the button, so
        // either one redraws the whole window.
        has.pokedex.bindUpdate(*this, [this](const std::string&, const auto&) { refresh(); });
        game.get<UserItemMgr>().bag.item_list.bindUpdate(*this,
                                                         [this](const std::string&, std::int64_t) { refresh(); });
    }

    void show(const ViewArgs& args) override
    {
        // Set before the base class asks the server, because fill and all that it calls read the
        // suit from here.
        suit_ = &tables.get<Suit>().at(args.as<std::string>());
        setTitleName(suit_->item_name);
        SuitWindow::show(args);
    }

private:
    PieceList& pieces() { return part<PieceList>("pieces"); }

    // He begins with a part that he can pay for, or else with one that he lacks.
    void fill() override
    {
        // The pieces must be on offer before one of them can be chosen.
        refresh();
        const auto parts = getItemBySuitId(tables, suit_->icon);
        // Each true answer counts one: a part that is lacking and can be paid for scores 2, one
        // that is only lacking scores 1. Among equals the first wins, so scores of 0, 1, 2, 2
        // choose the third part.
        const auto best = std::ranges::max_element(
            parts, {}, [this](const SuitPart* part) { return canActivate(game.books, *part) + !has.has(*part); });
        // With no parts, best is the end of the list and must not be dereferenced.
        pieces().choose(parts.empty() ? "" : (*best)->icon);
    }

    // Rebuilds the list and the texts from the present records. It chooses no part itself, as only
    // fill does that; an update in the middle of browsing therefore does not jump to the best part
    // again.
    void refresh()
    {
        std::vector<ListedPiece> listed;
        for (const SuitPart* part : getItemBySuitId(tables, suit_->icon))
            listed.push_back({.key = part->icon,
                              .icon = {.id = "suit_part_" + part->icon, .grey = !has.has(*part)},
                              .name = part->part_name,
                              .quality = 5,
                              .note = attributesInLine(*part),
                              .ribbon = has.has(*part) ? "word_aA" : "",
                              .calls = canActivate(game.books, *part)});
        pieces().offer(std::move(listed));
        showBonuses();
        showChosen();
    }

    void showBonuses()
    {
        const int parts = has.getPartNum(suit_->icon);
        picture("picture").picture(suit_->icon);
        label("heading").plain(fmt::format("{} ({}/{})", tr(suit_->item_name), parts, partsOfSuit));
        showAttributes(list("attributes"), partsBonus(tables, has, suit_->icon), {}, 2);
        std::string sets;
        // The key is the number of parts from which a bonus counts. With three parts owned, the
        // bonus from 2 is green and the one from 4 is gray.
        for (const auto& [from, bonus] : suit_->attribute)
            sets += fmt::format("{}<color={}>{}\n{}{}</color>", sets.empty() ? "" : "\n",
                                parts >= from ? "darkgreen" : "gray", tr("Equipment_Atlas_tips_4", from),
                                attributesInLine(bonus.lord_attribute), heroLines(bonus));
        fitInto(part<QERichText>("sets").setString(sets), {330, 110});
    }

    void showChosen()
    {
        const SuitPart* chosen = tables.get<SuitPart>().find(pieces().chosen());
        // If the choice is not in the table, the labels, the price and the button keep what they
        // showed before.
        if (!chosen)
            return;
        label("part_name").setString(chosen->part_name);
        label("active").visible(has.has(*chosen));
        part<Node>("missing").visible(!has.has(*chosen));
        part<CostRow>("price").show(game, chosen->need_item,
                                    {{"way", static_cast<int>(LordAccessWay::lordMountStreng)}});
        button("activate").setIsEnabled(canActivate(game.books, *chosen));
    }

    void activate()
    {
        // The answer only plays the sound and the flash. It redraws nothing here.
        suits.activeHandle({suit_->icon, pieces().chosen()}, *this, [this](const NoAnswer&) {
            game.device.music.playEffect("fashion_up");
            flash(picture("picture"), "FashionStreng", 2);
        });
    }

    const Suit* suit_ = nullptr;
};

// Tells for each suit whether one of its parts can be activated. If the feature is switched off or
// locked, the object stays empty and names no suit.
Value suitsThatCall(Game& game)
{
    Value lit = Value::object();
    if (game.device.config.OPEN_LORD_SUIT && game.unlocks.whyLocked("LORD_SUIT").empty())
        for (const auto& [id, part] : game.device.tables.get<SuitPart>())
            lit[part.suit_id] = lit.value(part.suit_id, false) || canActivate(game.books, part);
    return lit;
}

}

void registerSuits(Features& features)
{
    features.manager<SuitMgr>(true);
    features.view<LordSuitView>("app.View.Suit.LordSuitView");
    features.view<SuitDetailView>(SuitMgr::detailView);
    features.redDots.push_back(
        {RedDot::LORD_SUIT, "", suitsThatCall, [](Game& game, RedDotWatch& watch) {
             // These are the things whose change calls for a new count: the owned parts, the bag
             // and the lord's level.
             watch.on(game.get<SuitMgr>().suits.pokedex).on(game.get<UserItemMgr>().bag.item_list);
             watch.on(game.get<UserLordMgr>().lord.lv);
         }});
}

}
