/*
 * Shows a single building in two windows: one to raise it to its next level, one to tell what it
 * is for and to move or demolish it. Both keep only the slot and read the town afresh in redraw(),
 * closing themselves when nothing stands there any more. Orders go to CityMgr with the window as
 * their owner, and closing() is what runs at their end.
 */
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/effect_desc.h"
#include "city/view/dialogs/job_buttons.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/dialogs/requirement_list.h"
#include "city/view/map/building_look.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

namespace
{

std::string titleOf(const BuildingRow& row)
{
    return row.upgrade ? tr("city_at_level", buildingName(row.build_id), row.lv) : buildingName(row.build_id);
}

// A building's next level: what it gives now and then, what that takes, and the two ways to pay for it. It is opened
// with the building's slot.
class BuildLvUpCommonView final : public CityDialog
{
public:
    explicit BuildLvUpCommonView(Game& its) : CityDialog(its, "building_level_up") {}

    void build() override
    {
        // Following a requirement leads elsewhere, so the window gets out of the way.
        needs().followed.bind(*this, [this](const Requirement&) { closeView(); });
        // The harvest grows with time and not by a change that would redraw the window, so it is
        // read again every second.
        schedule([this] { showHarvest(); }, 1);
    }

    void show(const ViewArgs& args) override
    {
        slot_ = args.as<int>();
        // Level 0 forces showLevel() in the next redraw, even if the new slot has the same level
        // as the one shown before.
        shownLv_ = 0;
        redraw();
    }

private:
    RequirementList& needs() { return part<RequirementList>("needs"); }

    void redraw() override
    {
        const Town town = city.town();
        const BuildingRow* row = town.rowAt(slot_);
        if (!row)
            return closeView();
        // Stores the new level and compares the old one in a single step, so title, picture and
        // text are set only when the level has changed.
        if (std::exchange(shownLv_, row->lv) != row->lv)
            showLevel(*row);
        part<EffectDescView>("effects").show(town, slot_);
        // No plan means that there is no further level: the needs and the buttons give way to the
        // label for the top.
        const auto plan = town.planUpgrade(slot_);
        needs().show(game, plan.value_or(Plan()));
        label("top").visible(!plan);
        label("needs_heading").visible(plan.has_value());
        part<JobButtons>("buttons").visible(plan.has_value());
        part<JobButtons>("buttons").offer(game, plan, [this](bool atOnce) { start(atOnce); });
        showHarvest();
    }

    void showLevel(const BuildingRow& row)
    {
        setTitleName(titleOf(row));
        fitPicture(picture("building"), buildingPicture(game.device.tables, row.build_id, row.lv), {250, 176});
        label("level").tr("city_level", row.lv);
        label("about").tr("castle_explain_" + row.build_id);
    }

    void showHarvest()
    {
        const auto made = city.productionAt(slot_);
        part<QERichText>("harvest").visible(made.has_value());
        if (made)
            part<QERichText>("harvest").setString(
                named("word_canHarvest",
                      fmt::format("<a img={}_28_28></a> {}", made->letter, convertNumber(double(made->amount)))));
    }

    void start(bool atOnce)
    {
        const Town town = city.town();
        // Planned again at the press, so that the check is made against the town as it is now and
        // not as it was drawn.
        const auto plan = town.planUpgrade(slot_);
        if (!plan || !needs().check(*plan, atOnce))
            return;
        // Only the slower way can lead to the queue window. If getUnusedQueue() is above 1 and the
        // work needs 600 against a finish time of 300, that window opens and the upgrade is not
        // started.
        if (!atOnce && town.getUnusedQueue() > 1 && plan->need_time > town.getQueueFinishTime())
            return openBuyQueueView(game, true);
        city.upgrade(slot_, atOnce, *this, closing());
    }

    int slot_ = 0;
    int shownLv_ = 0;
};

// What a building is for, beside the building itself. In the castle's window the player can begin to move buildings, in
// a producer's he can pull that down. It is opened with the slot.
class QEBuildInfo final : public CityDialog
{
public:
    explicit QEBuildInfo(Game& its) : CityDialog(its, "building_info") {}

    void build() override
    {
        part<Node>("outside").onClick([this](const Touch&) { closeView(); });
        Node& panel = part<Node>("panel");
        // The empty handler takes the taps on the board itself, so that they do not count as taps
        // outside and close the window.
        picture("wood").onClick([](const Touch&) {});
        const Vec2 aside{panel.size().width, 0}; // it comes while the camera goes to the building
        // The panel is set off by its own width and moved back by the same amount, so it ends
        // where the layout has put it.
        panel.pos(panel.pos() + aside).run(ease(Ease::sineOut, moveBy(0.2, aside * -1)));
        button("back").onClicked([this] { closeView(); });
        button("demolish").onClicked([this] { askToDemolish(); });
        button("move").onClicked([this, &routes = game.routes] {
            closeView();
            routes.goTo("city_move");
        });
    }

    void show(const ViewArgs& args) override
    {
        slot_ = args.as<int>();
        // Tells the city which slot is being looked at; onExit() sets it back to 0.
        city.inspected = slot_;
        redraw();
    }

private:
    // A building without levels has no effects to list, so its panel is lower.
    void fitPanel()
    {
        const Size whole = part<Node>("panel").size();
        // Reads what the effects list has just been filled with, so it must run after that list's
        // show().
        const bool hasLevels = !part<EffectDescView>("effects").content().children().empty();
        const float height = hasLevels ? whole.height : 200;
        // With a whole height of 600 and no levels, the board is 200 high and centred at 500: it
        // reaches from 400 to 600 and keeps its place at the edge.
        picture("wood").size(whole.width, height).pos(whole.width / 2, whole.height - height / 2);
        picture("paper").size(whole.width - 20, height - 68).pos(whole.width / 2, whole.height - height + 10);
        picture("line").visible(hasLevels);
    }

    void onExit() override
    {
        // Gives up the hold on the overlay right at the exit, without waiting for the window to be
        // destroyed.
        overlayHidden_ = {};
        city.inspected = 0;
        CityDialog::onExit();
    }

    void redraw() override
    {
        const Town town = city.town();
        const BuildingRow* row = town.rowAt(slot_);
        if (!row)
            return closeView();
        part<EffectDescView>("effects").show(town, slot_);
        fitPanel();
        label("title").plain(titleOf(*row));
        label("about").tr("castle_explain_" + row->build_id);
        button("move").visible(row->build_id == BuildId::castle);
        // Only buildings on resource slots can be pulled down, and not while work on them is under
        // way.
        button("demolish").visible(row->type == SlotType::resources && !town.constructionAt(slot_));
    }

    void askToDemolish()
    {
        askToConfirm(game, {.text = "build_prompt_M5", .type = MsgBoxType::eQuery}, *this,
                     [this] { city.demolish(slot_, *this, closing()); });
    }

    int slot_ = 0;
    // Taken as the window is constructed and kept until onExit(), so the overlay stays hidden in
    // between.
    Hold overlayHidden_ = game.get<CommunicateUIMgr>().hide();
};

}

void registerBuildingDialogs(Features& features)
{
    features.view<BuildLvUpCommonView>("app.city.view.BuildLvUpCommonView");
    features.view<QEBuildInfo>("app.city.view.QEBuildInfo");
}

}
