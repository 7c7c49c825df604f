/*
 * Trains soldiers in one barracks and leads other features to the right one. show() takes the
 * slot, loads its kinds and chooses one; from then on the slot, the chosen place and the slider
 * decide together what plan() asks of the town. A change of the slider or the city ends in
 * showOrder(), which shows either the order with its price or the batch under way. The recruit
 * target finds the barracks for a troop type and opens the same window with its slot.
 */
#include "city/model/city_signs.h"
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/job_buttons.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/dialogs/soldier_card.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/slider_bar.h"

#include <numeric>

namespace vq
{

namespace
{

constexpr const char* barracksView = "app.city.view.BarracksView";
constexpr int firstRecruits = 2;

// One barracks: a card for each kind that it will ever train, a slider for how many, and their price. While recruits
// drill or wait to be fetched, they take the slider's place. It is opened with the slot.
class BarracksView final : public CityDialog
{
public:
    explicit BarracksView(Game& its) : CityDialog(its, "barracks") {}

    void build() override
    {
        // The start button gets an id of its own, by which the controls can find it inside the job
        // buttons.
        game.controls.registerControlID("btn_camp_train", {.ctrl = part<JobButtons>("buttons").child("start")});
        slider().onChanged(*this, [this](int) { countChanged(); });
        addArrows(list("cards"));
    }

    void show(const ViewArgs& args) override
    {
        slot_ = args.as<int>();
        const Town town = city.town();
        require(town.rowAt(slot_), "no barracks stands there");
        setTitleName(tr("city_at_level", buildingName(town.at(slot_)->build_id), town.getBuildLvByIdu(slot_)));
        kinds_ = town.getSoldierInfoByBuild(town.at(slot_)->build_id);
        // The list holds places, not the kinds themselves. redraw() replaces kinds_, and a refresh
        // then fills the cards from the new values without building the list again.
        std::vector<std::size_t> places(kinds_.size());
        std::iota(places.begin(), places.end(), 0);
        list("cards").show(places, [this](ListRow& card, const std::size_t& place) { fill(card, place); });
        const auto unlocked = std::ranges::count(kinds_, true, &SoldierKind::unlock);
        // Chooses the last unlocked kind, counting on the unlocked ones standing first: 3 unlocked
        // give place 2. With none unlocked the place stays at 0 instead of falling to -1.
        selectSoldier(std::size_t(std::max<std::ptrdiff_t>(unlocked - 1, 0)));
        list("cards").scrollToItem(std::to_string(chosen_));
        showArrows(list("cards"));
    }

private:
    QESliderBar& slider() { return part<QESliderBar>("count"); }
    const std::string& soldier() const { return kinds_.at(chosen_).id; }
    // The town's figure may fall below zero; the slider must never be given less than 0.
    int allowance() const { return std::max(city.town().getLeftTrainNumById(soldier()), 0); }
    Plan plan() { return city.town().planTraining(slot_, soldier(), slider().getNum()); }

    void fill(ListRow& card, std::size_t place)
    {
        constexpr float enlarged = 1.26f;
        const SoldierKind& kind = kinds_.at(place);
        Node& face = card.part<Node>("card").setScale(enlarged);
        // The row is sized by hand with the same factor as the scaled card, so that enlarged
        // neighbours do not overlap.
        card.size(face.size().width * enlarged, face.size().height * enlarged);
        showSoldier(card, kind);
        card.part<Node>("chosen").visible(place == chosen_);
        card.button("detail").visible(true);
        card.button("detail").onClicked(
            [this, id = kind.id] { city.openView("view.BarrackTrainView", SoldierArgs{id}); });
        card.button("upgrade").visible(kind.unlock && kind.canUpgrade);
        // The manager is captured by itself because closeView() comes first, and after it nothing
        // should be reached through this window.
        card.button("upgrade").onClicked([this, &manager = city] {
            closeView();
            manager.openView("view.TrainingGroundView");
        });
        // Locked kinds cannot be chosen. Tapping the chosen one again does nothing either, which
        // keeps the number already set on the slider.
        card.onClicked([this, place] {
            if (kinds_.at(place).unlock && place != chosen_)
                selectSoldier(place);
        });
    }

    void selectSoldier(std::size_t place)
    {
        // The choice is stored first because allowance() below asks about the chosen soldier.
        chosen_ = place;
        const int most = city.town().rowAt(slot_)->effect.max_output;
        // The guide waits until the recruits are trained, so it is a small batch.
        const int offered = game.get<CitySigns>().guided ? std::min(most, firstRecruits) : most;
        // The value goes to 0 before the range changes, as 0 fits the old range and the new. With
        // an output of 50 and an allowance of 30 the slider starts at 30; while guided it starts
        // at 2.
        slider().setBarValue(0).setRange(0, most).setBarValue(std::min(offered, allowance()));
        redraw();
    }

    void countChanged()
    {
        // Dragging past the allowance pulls the slider back each time but shows the message at
        // most once in this span. After a message at 10.0 a drag at 10.3 is corrected silently,
        // and one at 10.5 speaks again.
        constexpr double quietTime = 0.5;
        if (slider().getNum() <= allowance())
            return showOrder();
        slider().setBarValue(allowance());
        if (game.serverTime.now() < quietUntil_)
            return;
        quietUntil_ = game.serverTime.now() + quietTime;
        game.prompts->showMsg("word_upperBound");
    }

    void redraw() override
    {
        const Town town = city.town();
        // kinds_ must not be empty here; show() fills it, and its first kind tells which building
        // to ask for.
        kinds_ = town.getSoldierInfoByBuild(kinds_.front().build_id);
        list("cards").refresh();
        // The allowance may have shrunk since the last drawing, so the number is lowered to it but
        // never raised.
        slider().setBarValue(std::min(slider().getNum(), allowance()));
        showOrder();
    }

    void showOrder()
    {
        const auto batch = city.workAt(slot_);
        part<Node>("order").visible(!batch);
        part<Node>("batch").visible(batch.has_value());
        followJob(part<QEProgressBar>("progress"), game, batch);
        if (batch) {
            // A batch with no time left has not gone: its recruits wait to be fetched, and the
            // caption says so.
            const bool runs = batch->left(city.town().now) > 0;
            const std::string who = fmt::format("{} ({})", soldierName(batch->subject), batch->amount);
            label("recruits").plain(named(runs ? "castle_production" : "city_recruits_ready", who));
            return part<JobButtons>("buttons").follow(game, *batch, closing());
        }
        const Plan wanted = plan();
        showCosts(part<Node>("costs"), game, wanted.need_res);
        // At 0 soldiers an empty plan is offered in place of the real one.
        part<JobButtons>("buttons").offer(game, slider().getNum() > 0 ? wanted : Plan(),
                                          [this](bool atOnce) { trainSoldier(atOnce); });
    }

    void trainSoldier(bool atOnce)
    {
        // The plan is made anew at the press, as resources may have changed since the price was
        // drawn. A number of 0 is turned away before the requirements are looked at.
        const Plan wanted = plan();
        if (slider().getNum() == 0)
            return game.prompts->showMsg("msg_code_416");
        if (const Requirement* unmet = wanted.firstUnmet(atOnce))
            return game.prompts->showMsg(unmet->inHouse ? "city_busy"
                                                        : tr("word_unableTrain", resourceName(unmet->id)));
        city.train(slot_, soldier(), slider().getNum(), atOnce, *this, closing());
    }

    int slot_ = 0;
    std::vector<SoldierKind> kinds_;
    std::size_t chosen_ = 0;
    double quietUntil_ = 0;
};

// Leads to the barracks that trains a troop type.
void recruit(Game& game, const Value& params)
{
    // A missing type reads as 0, and anything below 1 is ignored.
    const int type = params.value("soldier_type", 0);
    if (type < 1)
        return;
    const Town town = game.get<CityMgr>().town();
    const char* kind = barracksFor(type);
    // Without the barracks the player gets only a message, and the windows he has open stay.
    if (town.levelOf(kind) == 0)
        return game.prompts->showMsg("castle_tips18");
    Views& views = game.scenes.getScene()->views;
    views.closeAll();
    views.open(barracksView, town.slotOf(kind));
}

}

void registerBarracks(Features& features)
{
    features.view<BarracksView>(barracksView);
    features.target("view_army_recruit", recruit);
}

}
