/*
 * Lets the player choose how many wounded of each kind to heal, and starts the cure. The choice
 * lives in chosen_, which the sliders and the "all" box write, and showOrder derives the price,
 * the box and the buttons from it. redraw compares the town's wounded with those last shown, drops
 * choices that no longer hold and rebuilds the rows if need be. While a cure is running, the same
 * place shows its progress.
 */
#include "city/rules/army.h"
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/job_buttons.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/dialogs/soldier_card.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/slider_bar.h"

namespace vq
{

namespace
{

// The hospital: the wounded by kind, a slider for each, and the price of healing them.
class HospitalView final : public CityDialog
{
public:
    explicit HospitalView(Game& its) : CityDialog(its, "hospital") {}

    void build() override
    {
        // The box overwrites every slider's number, and the refresh then makes the rows read them
        // again.
        part<QECheckBoxGroup>("all").onSelectChanged(*this, [this](int, bool all) {
            for (const SoldierKind& kind : wounded_)
                chosen_[kind.id] = all ? kind.wounded : 0;
            list("wounded").refresh();
            showOrder();
        });
        // The opening choice must stand before redraw, whose rows and price are drawn from it.
        chosen_ = affordableCure(city.town());
        redraw();
    }

private:
    void redraw() override
    {
        const Town town = city.town();
        const std::vector<SoldierKind> before = std::exchange(wounded_, woundedKinds(town));
        // A kind of which some were dismissed has to be chosen anew.
        for (const SoldierKind& kind : before)
            if (town.soldiers.get(kind.id).wnum != kind.wounded)
                chosen_.erase(kind.id);
        // Rows are rebuilt only when the counts differ, so a redraw for another reason, such as a
        // changed score, doesn't disturb the sliders. The scroll position is put back after a
        // rebuild.
        if (!std::ranges::equal(before, wounded_, {}, &SoldierKind::wounded, &SoldierKind::wounded)) {
            const Vec2 scrolled = list("wounded").scrolled();
            list("wounded").show(wounded_, [this](ListRow& row, const SoldierKind& kind) { fill(row, kind); });
            list("wounded").scrollTo(scrolled);
        }
        label("empty").visible(wounded_.empty());
        part<Node>("heading").visible(!wounded_.empty());
        label("beds").plain(
            named("hospital_totalInjury", fmt::format("{}/{}", town.woundedSoldiers(), town.hospitalBeds())));
        showOrder();
    }

    void fill(ListRow& row, const SoldierKind& kind)
    {
        row.picture("head").picture("avatar_" + kind.id).size(62, 62);
        row.label("name").plain(soldierName(kind.id));
        row.label("level").tr("city_level", kind.lv);
        // The kind is copied, because the slider calls this long after fill has returned.
        const auto showCount = [&row, kind](int count) {
            row.label("count").plain(fmt::format("{}/{}", count, kind.wounded));
        };
        const auto count = int(chosen_[kind.id]);
        showCount(count);
        row.part<QESliderBar>("slider")
            .setRange(0, kind.wounded)
            .setBarValue(count)
            .onChanged(row, [this, showCount, id = kind.id](int now) {
                chosen_[id] = now;
                showCount(now);
                showOrder();
            });
        row.button("fire").onClicked(
            [this, id = kind.id] { city.openView("view.FireSoldierView", SoldierArgs{.id = id, .isfire = true}); });
    }

    void showOrder()
    {
        const Town town = city.town();
        const auto cure = city.workAt(town.slotOf(BuildId::hospital));
        const Plan plan = town.planCure(chosen_);
        const auto isWhole = [this](const SoldierKind& kind) { return chosen_[kind.id] == kind.wounded; };
        // The tick follows the sliders: it is set when each kind is chosen in full, and moving one
        // slider down takes it away.
        part<QECheckBoxGroup>("all").setCheckedAt(0, std::ranges::all_of(wounded_, isWhole));
        followJob(part<QEProgressBar>("progress"), game, cure);
        // A cure that is already running has no price left to show, so the list of costs is
        // emptied.
        showCosts(part<Node>("costs"), game, cure ? Items() : plan.need_res);
        if (cure)
            part<JobButtons>("buttons").follow(game, *cure, closing());
        else
            part<JobButtons>("buttons").offer(game, plan, [this](bool atOnce) { heal(atOnce); });
    }

    void heal(bool atOnce)
    {
        // Sliders at zero leave entries behind. They are removed from a copy, so that an empty
        // order means nobody was chosen, while chosen_ still matches the rows.
        Items patients = chosen_;
        std::erase_if(patients, [](const auto& kind) { return kind.second == 0; });
        const Plan plan = city.town().planCure(patients);
        if (patients.empty())
            return game.prompts->showMsg("hospital_selectWounded");
        // An unmet need inside the house means that it is busy. Otherwise the message names the
        // resource that is short.
        if (const Requirement* unmet = plan.firstUnmet(atOnce))
            return game.prompts->showMsg(unmet->inHouse ? "city_busy" : tr("castle_name_B2", resourceName(unmet->id)));
        city.cure(patients, atOnce, *this, closing());
    }

    std::vector<SoldierKind> wounded_;
    Items chosen_;
};

}

void registerHospital(Features& features)
{
    features.view<HospitalView>("app.city.view.HospitalView");
}

}
