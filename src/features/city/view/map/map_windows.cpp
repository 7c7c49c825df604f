/*
 * Lets the player choose and place a new building, and shows the hints while one is moved. The
 * first window works on one slot for as long as it is open: turning the wheel sets kind_, which
 * decides the preview on the map, the texts and the plan, and starting the plan closes the window.
 * On its way out it gives back what it borrowed from the map and the overlay. Both windows hold
 * the map weakly, since it may go before them.
 */
#include "city/view/map/map_windows.h"

#include "city/rules/build_choices.h"
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/job_buttons.h"
#include "city/view/dialogs/requirement_list.h"
#include "city/view/map/city_view.h"
#include "city/view/map/wheel.h"
#include "game/plot_event.h"
#include "overlay/model/ui_mgr.h"
#include "scene/gpu/filters.h"
#include "ui/named.h"

namespace vq
{

namespace
{

// What to build on a free slot: the kinds on a wheel, the chosen one standing on the plot, and then what it takes.
class QEBuildSelect final : public CityDialog
{
public:
    explicit QEBuildSelect(Game& its) : CityDialog(its, "build_wheel"), map_(CityView::current(its)) {}

    void build() override
    {
        stopTouches();
        for (const char* name : {"shade", "wheel_page"})
            appear(part<Node>(name));
        wheel().chosen.bind(*this, [this](int index) { choose(choices_.at(static_cast<std::size_t>(index))); });
        button("back").onClicked([this] { closeView(); });
        button("to_castle").onClicked([this] {
            // Closes without leading the camera back, which would work against the move that the
            // next call starts.
            leave(false);
            city.openBuildSelectView(BuildId::castle);
        });
        button("choose").onClicked([this] { showNeeds(true); });
        needs().followed.bind(*this, [this](const Requirement&) { leave(false); });
        game.controls.registerControlID("btn_build_ok", {.ctrl = &button("choose")});
        game.controls.registerControlID("btn_build_imed", {.ctrl = buttons().child("start")});
    }

    void show(const ViewArgs& args) override
    {
        const auto wanted = args.as<BuildSelectArgs>();
        // The slot is settled by the first call. A later one for the open window can just turn the
        // wheel to another kind.
        if (slot_ == 0) {
            require(map_ && map_->getPedestal(wanted.pos), "the wheel needs a slot of the city's map");
            slot_ = wanted.pos;
            overlay_ = game.get<CommunicateUIMgr>().hide();
            beside_ = map_->showBeside(slot_);
            // Needs slot_, whose plot decides which kinds are offered.
            fillWheel();
        }
        if (!wanted.build_id.empty())
            turnTo(wanted.build_id);
    }

protected:
    // From the page of needs, going back leads to the wheel first. A window that is leaving on
    // purpose skips that step.
    bool onCloseView() override
    {
        const bool back = !leaving_ && part<Node>("needs_page").visible();
        if (back)
            showNeeds(false);
        return back;
    }

    void onExit() override
    {
        overlay_.release();
        beside_.release();
        if (preview_)
            preview_->removeNow();
        // The callback holds the game and not the window, which may be gone when the camera
        // arrives.
        if (map_ && returns_)
            map_->undoLookAt([&its = game] { its.events.dispatchEvent({PlotEvent::CameraComplete}); });
        CityDialog::onExit();
    }

private:
    Wheel& wheel() { return part<Wheel>("wheel"); }
    RequirementList& needs() { return part<RequirementList>("needs"); }
    JobButtons& buttons() { return part<JobButtons>("buttons"); }

    // A castle that rises meanwhile opens more, which then comes first.
    void fillWheel()
    {
        const Town town = city.town();
        const auto before = std::exchange(choices_, choicesFor(town, map_->getPedestal(slot_)->row.type));
        // The wheel is rebuilt just when the kinds or their order differ. Otherwise it stays as
        // the player turned it, and the locks alone are looked at again.
        if (!std::ranges::equal(before, choices_, {}, &BuildChoice::build_id, &BuildChoice::build_id)) {
            wheel().removeAllChildren();
            for (const BuildChoice& choice : choices_) {
                Node& item = wheel().add<Sprite>("icon_frame_bg").size(118, 118).name(choice.build_id);
                item.add<Sprite>(choice.build_id + "_94_94").pos(59, 66);
            }
            // Returns to the kind chosen before. At the first filling kind_ is empty, so the wheel
            // starts at the first item.
            turnTo(kind_);
        }
        // Child i of the wheel belongs to choice i, so nothing else may be added to the wheel.
        for (std::size_t i = 0; i < choices_.size(); ++i)
            wheel().children()[i]->filter(lockOn(choices_[i]) ? greyFilter() : Filter());
        for (const char* name : {"about", "marker"})
            part<Node>(name).visible(!choices_.empty());
        label("none").visible(choices_.empty());
        showLock();
    }

    void turnTo(const std::string& kind)
    {
        const auto found = std::ranges::find(choices_, kind, &BuildChoice::build_id);
        // A kind that is not on offer turns the wheel to its first item.
        wheel().turnTo(found == choices_.end() ? 0 : static_cast<int>(found - choices_.begin()), false);
    }

    // Both the castle and the lord must be high enough. With a castle of 5 and a kind that needs
    // 8, the lock is {8, 0} if the lord suffices. If the lord is at 7 and 10 is asked, it is {8,
    // 10}.
    std::optional<Lock> lockOn(const BuildChoice& choice) const
    {
        const Town town = city.town();
        const bool lordLow = choice.lord_lv > town.lordLv;
        if (choice.unlock_lv <= town.castleLv() && !lordLow)
            return {};
        return Lock{choice.unlock_lv, lordLow ? choice.lord_lv : 0};
    }

    void showLock()
    {
        const auto choice = std::ranges::find(choices_, kind_, &BuildChoice::build_id);
        if (choice == choices_.end())
            return;
        const std::optional<Lock> lock = lockOn(*choice);
        label("count").plain(named("castle_built", choice->build_num));
        label("lock").plain(lock ? whatOpens(*lock) : "").visible(lock.has_value());
        // The way to the castle is offered when the castle's level is what is lacking, not for the
        // lord's level alone.
        button("to_castle").visible(choice->unlock_lv > city.town().castleLv());
        button("choose").setIsEnabled(!lock);
    }

    void choose(const BuildChoice& choice)
    {
        // The same kind again changes nothing, so a rebuilt wheel does not make the preview spring
        // up anew.
        if (std::exchange(kind_, choice.build_id) == choice.build_id)
            return;
        if (preview_)
            preview_->removeNow();
        const Vec2 middle = map_->middleOf(slot_);
        auto& preview = map_->add<BuildingBody>(game.device.tables, kind_);
        // A kind with levels is shown as it looks at level 1, any other at its own age.
        preview.comeOfAge(hasLevels(city.town(), kind_) ? preview.ageAt(1) : preview.age());
        preview_ = preview.pos(middle).z(getZorderByPosY(middle.y));
        preview_->name("preview").setScale(0.9f).run(ease(Ease::backOut, scaleTo(0.2, 1)));
        label("name").tr("build_name_" + kind_);
        label("explain").tr("castle_explain_" + kind_);
        showLock();
    }

    static void appear(Node& node)
    {
        constexpr int tag = 1;
        node.visible(true).opacity(0).run(fadeIn(0.2), tag);
    }

    // Swaps the two pages and draws both anew, so neither shows what was true when it was last
    // open.
    void showNeeds(bool shown)
    {
        part<Node>(shown ? "wheel_page" : "needs_page").visible(false);
        appear(part<Node>(shown ? "needs_page" : "wheel_page"));
        game.stage.loseDoubleTap();
        label("needs_of").tr("build_name_" + kind_);
        redraw();
    }

    void redraw() override
    {
        // The wheel is filled before the plan is made, because a change in the choices may also
        // change kind_.
        fillWheel();
        const std::optional<Plan> plan = city.town().planBuilding(kind_, 1);
        if (!plan)
            return;
        needs().show(game, *plan);
        buttons().offer(game, plan, [this](bool atOnce) { start(atOnce); });
    }

    void start(bool atOnce)
    {
        // The plan is made again at the press, as the town may have changed since the buttons were
        // drawn. value() throws if the kind has no plan.
        const Plan plan = city.town().planBuilding(kind_, 1).value();
        const Requirement* unmet = plan.firstUnmet(atOnce);
        // If a busy queue is the first thing unmet, the check gets a text of its own for it. The
        // window leaves when build() calls back, not at the press.
        if (needs().check(plan, atOnce, unmet && unmet->kind == Requirement::Kind::busy ? "castle_name_B3" : nullptr))
            city.build(slot_, kind_, atOnce, *this, [this] { leave(true); });
    }

    // Without `cameraReturns` the camera stays where it is: the map is about to move it to another building.
    void leave(bool cameraReturns)
    {
        // Both flags must be set before closeView: onCloseView reads the first and onExit the
        // second.
        leaving_ = true;
        returns_ = cameraReturns;
        closeView();
    }

    Weak<CityView> map_;
    int slot_ = 0;
    std::vector<BuildChoice> choices_;
    std::string kind_;
    Weak<Node> preview_;
    Hold overlay_, beside_;
    bool leaving_ = false;
    bool returns_ = true;
};

// Says what to tap next while a building is moved. To close it is to leave all where it is.
class MoveBuildView final : public View
{
public:
    explicit MoveBuildView(Game& its) : View(its, "build_move"), map_(CityView::current(its)) {}

    void build() override
    {
        part<Node>("banner").stopTouches();
        button("close").onClicked([this] { closeView(); });
    }
    void show(const ViewArgs& args) override
    {
        // Without arguments it shows the text of the second step, the choice of a new plot.
        label("lblmove").tr(args.empty() ? "build_prompT_M2" : args.as<std::string>());
    }

protected:
    void onCleanup() override
    {
        // However the view goes, the move ends with it. If endMove itself removed the view, the
        // state is already cleared and this call returns at once.
        if (map_)
            map_->endMove();
    }

private:
    Weak<CityView> map_;
};

}

void registerMapWindows(Features& features)
{
    registerWidget<Wheel>(features, "wheel");
    features.view<QEBuildSelect>(buildSelectView);
    features.view<MoveBuildView>(moveBuildView);
}

}
