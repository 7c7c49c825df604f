/*
 * Shows the army and lets the player send soldiers home, in three windows that lead from one to
 * the next. ArmyCountView lists the kinds with fit soldiers, a tap on a card opens
 * BarrackTrainView for that kind, and its fire button opens FireSoldierView, which hands the
 * number to CityMgr. Only the kind's id travels between them in SoldierArgs; each window looks the
 * kind up again through kindOf(), so its figures come from the town as it is then.
 */
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/soldier_card.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/slider_bar.h"

namespace vq
{

namespace
{

// The id must name a kind that the town knows; require() checks this before the optional is read.
SoldierKind kindOf(const CityMgr& city, const std::string& id)
{
    const auto kind = city.town().soldierKind(id);
    require(kind.has_value(), "there are no such soldiers");
    return *kind;
}

// Who serves is shown in colour, also when no barracks can train more of them yet.
SoldierKind inService(SoldierKind kind)
{
    // The kind is passed by value, so only this copy is unlocked. With 5 fit soldiers a locked
    // kind comes back unlocked; with none it stays as it was.
    kind.unlock |= kind.fit > 0;
    return kind;
}

// The whole army: every kind that has fit soldiers, a column for each troop type, and the way to the wounded.
class ArmyCountView final : public CityDialog
{
public:
    explicit ArmyCountView(Game& its) : CityDialog(its, "army_count") {}

    void build() override
    {
        button("hospital").onClicked([this] { city.openView("view.HospitalView"); });
        // redraw() follows the request at once, so the window fills with the figures that the city
        // holds now.
        city.requestInstituteData();
        redraw();
    }

private:
    void redraw() override
    {
        const Town town = city.town();
        part<QERichText>("total").setString(named("warChariot_standbyForce", textOf(town.fitSoldiers())));
        part<QERichText>("limit").setString(named("warChariot_upperBound", textOf(town.getPeopleLimitNum())));
        const int hospital = town.slotOf(BuildId::hospital);
        // Slot 0 means that there is no hospital, and the test stops there before asking about
        // work in it. A hospital that is being built or is already at work hides the way too.
        part<Node>("wounded").visible(town.woundedSoldiers() > 0 && hospital && !town.constructionAt(hospital) &&
                                      !town.workAt(hospital));
        label("hurt").plain(named("word_wSoldier", textOf(town.woundedSoldiers())));

        std::vector<SoldierKind> kinds = town.getAllSoldier();
        // A kind whose soldiers are all wounded gets no card here; they count only in the label
        // above.
        std::erase_if(kinds, [](const SoldierKind& kind) { return kind.fit <= 0; });
        // Highest first, by the building level needed and then by the kind's own level: (10, 2)
        // comes before (10, 1), and both before (7, 5). Equal kinds keep the town's order.
        std::ranges::stable_sort(kinds, std::greater(),
                                 [](const SoldierKind& kind) { return std::pair(kind.row->up_need_buildlv, kind.lv); });
        label("empty").visible(kinds.empty());
        // The scroll position is read before the list is filled again and put back afterwards, so
        // a redraw does not throw the player back to the start.
        const Vec2 scrolled = list("cards").scrolled();
        list("cards").show(byTroopType(kinds, true),
                           [this](ListRow& card, const SoldierCell& kind) { fill(card, kind); });
        list("cards").scrollTo(scrolled);
    }

    void fill(ListRow& card, const SoldierCell& kind)
    {
        // A cell may be empty. The closure keeps its own copy of the cell, and a tap on an empty
        // one does nothing.
        const auto explain = [this, kind] {
            if (kind)
                city.openView("view.BarrackTrainView", SoldierArgs{kind->id});
        };
        card.onClicked(explain);
        card.part<Node>("card").visible(false);
        if (!kind)
            return;
        showSoldier(card, inService(*kind));
        card.button("detail").onClicked(explain).visible(true);
    }
};

// One kind of soldiers: its card, how it fights with all that research and the lord add, and the way to dismiss some.
class BarrackTrainView final : public CityDialog
{
public:
    explicit BarrackTrainView(Game& its) : CityDialog(its, "soldier_detail") {}

    void build() override
    {
        // The binding is made before the request, so that an update brought by the answer finds a
        // listener.
        city.additions.bindUpdateTo(*this, [this] { redrawSoon(); });
        city.requestSoldierAddition();
        button("fire").onClicked([this] {
            // The number is looked up at the tap, not when the window opened, since soldiers may
            // have left meanwhile.
            if (kindOf(city, id_).fit > 0)
                city.openView("view.FireSoldierView", SoldierArgs{id_});
            else
                game.prompts->showMsg("word_nSoldiersFired");
        });
    }

    void show(const ViewArgs& given) override
    {
        const auto args = given.as<SoldierArgs>();
        id_ = args.id;
        setTitleName(soldierName(id_));
        button("fire").visible(!args.hide_firebtn);
        redraw();
    }

private:
    void redraw() override
    {
        const SoldierKind kind = kindOf(city, id_);
        list("portrait").show(std::vector{inService(kind)}, showSoldier);
        showSoldierSheet(*this, game, id_, kind.lv);
    }

    std::string id_;
};

// Sends some of a kind home for good, fit or wounded ones.
class FireSoldierView final : public View
{
public:
    explicit FireSoldierView(Game& its) : View(its, "soldier_dismiss") {}

    void show(const ViewArgs& given) override
    {
        const auto args = given.as<SoldierArgs>();
        CityMgr& city = game.get<CityMgr>();
        const SoldierKind kind = kindOf(city, args.id);
        // isfire turns the whole window to the wounded: the limit, the caption and the dismissal
        // follow the same flag.
        const int most = args.isfire ? kind.wounded : kind.fit;
        picture("head").picture("avatar_" + kind.id).size(76, 76);
        label("name").tr("city_at_level", soldierName(kind.id), kind.lv);
        label("held").plain(named(args.isfire ? "word_wSoldier" : "castle_number", textOf(most)));
        // With 40 soldiers the slider runs from 1 to 40 and starts at 40, so pressing dismiss
        // without touching it sends all of them home.
        QESliderBar& slider = part<QESliderBar>("count").setRange(1, most).setBarValue(most);
        // The number is read at the press. The window closes in the callback given to dismiss(),
        // not at the press itself.
        button("dismiss").onClicked([this, &city, &slider, args] {
            city.dismiss(args.id, slider.getNum(), args.isfire, *this, [this] { closeView(); });
        });
    }
};

}

void registerArmyDialogs(Features& features)
{
    // The names here begin with "app.city.view.", while the openView calls above write "view.";
    // the class name at the end is common to both, so a renaming must reach both places.
    features.view<ArmyCountView>("app.city.view.ArmyCountView");
    features.view<BarrackTrainView>("app.city.view.BarrackTrainView");
    features.view<FireSoldierView>("app.city.view.FireSoldierView");
}

}
