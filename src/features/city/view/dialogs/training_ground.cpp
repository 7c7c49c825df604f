/*
 * Shows the training ground and the dialog in which one kind of soldiers is raised a level. Both
 * views read a fresh Town at each redraw and look for the running upgrade in the training ground's
 * slot, so that cards, bars and buttons agree on what is being done. A tap on a card goes through
 * choose, which opens the second view with the soldiers' id or says why it can't. There the plan
 * of the upgrade decides on the costs, the state and the buttons.
 */
#include "city/view/dialogs/dialog.h"
#include "city/view/dialogs/job_buttons.h"
#include "city/view/dialogs/jobs.h"
#include "city/view/dialogs/soldier_card.h"
#include "scene/figure.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

namespace
{

// The training ground's slot holds at most one job, whose subject is the id of the kind that
// rises. Empty while nothing is being upgraded.
std::optional<Job> runningUpgrade(const Town& town)
{
    return town.workAt(town.slotOf(BuildId::trainingGround));
}

// The training ground: every kind of soldiers, a column for each troop type, and which of them can rise.
class TrainingGroundView final : public CityDialog
{
public:
    explicit TrainingGroundView(Game& its) : CityDialog(its, "training_ground") {}

    void build() override
    {
        // The newest of those that he has come first, then those that he will get soonest.
        std::vector<SoldierKind> kinds = city.town().getAllSoldier();
        // False sorts before true, so unlocked kinds lead. Their unlock level is negated to put
        // the highest first, while locked kinds go upwards: unlocked 4 and 10 with locked 15 and
        // 12 come out as 10, 4, 12, 15. Equal ones go by the higher level.
        std::ranges::stable_sort(kinds, {}, [](const SoldierKind& kind) {
            return std::tuple(!kind.unlock, kind.unlock ? -kind.unlock_lv : kind.unlock_lv, -kind.lv);
        });
        // The cells are made once, so only the id is taken from them, and fill looks up the kind
        // as it is now. Empty cells keep their place in the grid but hide their card.
        list("cards").show(byTroopType(kinds, false), [this](ListRow& card, const SoldierCell& cell) {
            card.part<Node>("card").visible(false);
            if (cell)
                fill(card, cell->id);
        });
    }

private:
    void redraw() override { list("cards").refresh(); }

    void fill(ListRow& card, const std::string& id)
    {
        static const std::map<std::string, std::string> controls{
            {"S1", "btn_up_infantry"}, {"S2", "btn_up_archer"}, {"S3", "btn_up_rider"}};
        const Town town = city.town();
        const SoldierKind kind = *town.soldierKind(id);
        const auto running = runningUpgrade(town);
        const bool drilling = running && running->subject == id;
        // This has to come first, since it sets the figure to "stand" and hides the bar and the
        // upgrade button, which the lines below may change again.
        showSoldier(card, kind);
        if (drilling)
            card.part<Figure>("figure").loop("attack");
        followJob(card.part<QEProgressBar>("bar"), game, drilling ? running : std::nullopt);
        // While any kind is rising, no card has this button. A tap on the card itself still
        // reaches choose.
        card.button("upgrade")
            .onClicked([this, id] { choose(id); })
            .visible(kind.unlock && kind.canUpgrade && !running);
        card.onClicked([this, id] { choose(id); });
        if (controls.contains(id))
            game.controls.registerControlID(controls.at(id), {.ctrl = &card.button("upgrade")});
    }

    void choose(const std::string& id)
    {
        const Town town = city.town();
        const auto running = runningUpgrade(town);
        const RecruitRow* next = town.tables.recruit(id, town.soldierLv(id) + 1);
        // During an upgrade only the kind that rises can be opened, whether or not it could rise
        // further. With none running, canUpgrade decides. What remains is refused with a reason:
        // another job, a training ground that is too low, or no next level in the table.
        if (running ? running->subject == id : town.soldierKind(id)->canUpgrade)
            city.openView("view.BarracksUpgradeView", id);
        else if (running)
            game.prompts->showMsg("barracks_tips7");
        else
            game.prompts->showMsg(next ? tr("castle_TGUnlock", next->up_need_buildlv) : "castle_armsFullLevel");
    }
};

// The next level of one kind: how it fights now, and the price and time of more. It is opened with the soldiers' id.
class BarracksUpgradeView final : public CityDialog
{
public:
    explicit BarracksUpgradeView(Game& its) : CityDialog(its, "soldier_upgrade") {}

    void build() override
    {
        // The bonuses are asked for here and may arrive after the sheet is drawn, so their arrival
        // brings another redraw.
        city.additions.bindUpdateTo(*this, [this] { redrawSoon(); });
        city.requestSoldierAddition();
    }

    void show(const ViewArgs& args) override
    {
        // The id must be set before redraw, which looks up the kind by it.
        id_ = args.as<std::string>();
        setTitleName(soldierName(id_));
        redraw();
    }

private:
    void redraw() override
    {
        const Town town = city.town();
        const SoldierKind kind = town.soldierKind(id_).value();
        list("portrait").show(std::vector{kind}, showSoldier);
        showSoldierSheet(*this, game, id_, kind.lv);

        auto running = runningUpgrade(town);
        // Another kind's upgrade isn't shown here. The buttons stay on offer, and a tap on them
        // then tells that the place is busy.
        if (running && running->subject != id_)
            running.reset();
        const auto plan = town.planSoldierUpgrade(id_);
        followJob(part<QEProgressBar>("progress"), game, running);
        showCosts(part<Node>("costs"), game, plan && !running ? plan->need_res : Items());
        // The order of the cases matters. Without a plan there is no next level, so the last case,
        // which reads the row of level + 1, is reached only when there is a plan.
        label("state").plain(running ? tr("city_rising_to", running->amount)
                             : !plan ? tr("castle_armsFullLevel")
                             : kind.canUpgrade
                                 ? named("word_upR", "")
                                 : tr("castle_TGUnlock", town.tables.recruit(id_, kind.lv + 1)->up_need_buildlv));
        if (running)
            return part<JobButtons>("buttons").follow(game, *running);
        // The plan is copied into the handler, as the tap comes long after this redraw has ended.
        // The first unmet requirement depends on whether the player pays to finish at once.
        part<JobButtons>("buttons").offer(game, kind.canUpgrade ? plan : std::nullopt, [this, plan](bool atOnce) {
            using enum Requirement::Kind;
            const Requirement* unmet = plan->firstUnmet(atOnce);
            if (!unmet)
                return city.upgradeSoldier(id_, atOnce, *this);
            // A requirement of the house itself is told first, whatever its kind. Of the others,
            // all but a busy slot are taken for a resource that is short.
            game.prompts->showMsg(unmet->inHouse        ? "city_busy"
                                  : unmet->kind == busy ? "barracks_tips7"
                                                        : tr("boss_tips4", resourceName(unmet->id)));
        });
    }

    std::string id_;
};

}

void registerTrainingGround(Features& features)
{
    features.view<TrainingGroundView>("app.city.view.TrainingGroundView");
    features.view<BarracksUpgradeView>("app.city.view.BarracksUpgradeView");
}

}
