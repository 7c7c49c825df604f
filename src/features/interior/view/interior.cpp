/*
 * Draws the desk where affairs are chosen, begun, sped up and claimed. The window keeps no list
 * itself: it binds to the manager, asks for a fresh list at the end of build(), and lays out the
 * rows when the list or the redraw time changes. A row gets one button or none, depending on what
 * is running, and the left side follows the chosen row. Actions go to the manager, and what they
 * change comes back through the bindings.
 */
#include "interior/view/interior.h"

#include "core/time_text.h"
#include "interior/model/interior_mgr.h"
#include "ui/lists/claimable_row.h"
#include "ui/tips/tips.h"
#include "ui/widgets/countdown.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// The colours of the five qualities, dark enough for parchment.
constexpr std::array inks{"brown", "darkgreen", "darkblue", "violet", "darkorange"};

// The affairs on the lord's desk. On the left Quill tells of the chosen one and shows what it brings; on the right they
// stand below each other, between the time until new ones come and the button that buys new ones now.
class IaTaskView final : public View
{
public:
    explicit IaTaskView(Game& its) : View(its, "interior"), mgr_(its.get<IaTaskMgr>()) {}

    void build() override
    {
        button("help").onClicked([this] { showTips(button("help"), "IATASK_desc1"); });
        button("redraw").setLabelString(std::to_string(rule().refresh_cost)).onClicked([this] { askForRedraw(); });
        mgr_.info.refresh.bind(*this, [this](int used) {
            label("redraws").tr("IATASK_redraws", std::max(0, rule().refresh_limit - used));
        });
        // 0 means that no list has come yet, so there is no countdown. The rows are listed here
        // too, since the note of an empty desk depends on this time.
        mgr_.redrawAt.bind(*this, [this](double at) {
            part<QECountdown>("left").until(game.serverTime, at).visible(at > 0);
            listTasks();
        });
        mgr_.info.interior.bindUpdateTo(*this, [this] { listTasks(); });
        // An affair runs out without a change in the list, so the rows are refreshed to turn its
        // button from speeding up to claiming.
        mgr_.finished.bindWrites(*this, [this](bool) { list("tasks").refresh(); });
        mgr_.enterView();
    }

private:
    const InteriorRule& rule() const { return interiorRule(game.books); }
    std::string nameOf(const InteriorTask& task) const { return rule().task_name + task.name; }

    // The running one first, then the better ones.
    void listTasks()
    {
        // Compares in reverse, and started ranks above open: open 3, started 2, open 7 come out as
        // started 2, open 7, open 3. Claimed ones would lead, but the filter below leaves them
        // out.
        const auto before = [](const InteriorTask& a, const InteriorTask& b) {
            return std::tie(a.fn, a.id) > std::tie(b.fn, b.id);
        };
        QEScrollList& tasks = list("tasks");
        tasks.show(
            mgr_.info.interior, [this](ListRow& row, const InteriorTask& task) { showTask(row, task); }, before,
            [](const InteriorTask& task) { return task.fn != InteriorTask::Step::claimed; });
        label("empty").visible(mgr_.redrawAt > 0 && tasks.getCounts() == 0);
        // Each new listing moves the choice back to the top row.
        choose(tasks.getFirstKey());
    }

    void showTask(ListRow& row, const InteriorTask& task)
    {
        // Held within 1 to 5, as it picks from `inks` and names a picture: a quality of 7 is drawn
        // as 5.
        const auto quality =
            static_cast<std::size_t>(std::clamp(kindOf(game.books, task).quality, 1, int(inks.size())));
        ClaimableRow shown{.title = fmt::format("<font color={}>{}</font>", inks[quality - 1], tr(nameOf(task))),
                           .note = tr("IATASK_takes", getTimeString(static_cast<double>(task.l_t))),
                           .picture = fmt::format("interior_affair_{}", quality),
                           .control = ClaimControl::none,
                           .chosen = row.key() == chosen_};
        addControl(shown, row.key(), task);
        showClaimable(game, row, shown);
        row.onClicked([this, idu = row.key()] { choose(idu); });
    }

    // Adds the button to begin, to speed up or to claim. While one affair runs, the others have no button.
    void addControl(ClaimableRow& shown, const std::string& idu, const InteriorTask& task)
    {
        // The running affair can be claimed once the manager calls it finished; until then its row
        // counts down to `e_t` and offers to speed it up.
        const std::string running = mgr_.info.running();
        if (running.empty()) {
            shown.control = ClaimControl::go, shown.words = "word_begin";
            shown.act = [this, idu] {
                mgr_.acceptTask({idu}, *this, [this](auto&) {
                    game.stage.keepOff(list("tasks")); // "Speed Up", which costs diamonds, takes the place
                });
            };
        } else if (idu == running && mgr_.finished) {
            shown.control = ClaimControl::claim, shown.note = "IATASK_done";
            shown.act = [this, idu] { mgr_.getReward({idu}); };
        } else if (idu == running) {
            shown.control = ClaimControl::go, shown.words = "castle_acceleration", shown.note.clear();
            shown.until = static_cast<double>(task.e_t), shown.lasts = task.l_t;
            shown.act = [this, idu, end = task.e_t] { askForSpeed(idu, end); };
        }
    }

    void choose(const std::string& idu)
    {
        // The key is stored before the refresh, because showTask() compares it with each row's key
        // to mark the chosen one.
        const InteriorTask* task = mgr_.info.interior.find(chosen_ = idu);
        list("tasks").refresh();
        fitInto(label("story").setString(task ? nameOf(*task) + "_desc" : "IATASK_idle"), {208, 80});
        part<Node>("heading").visible(task != nullptr);
        Node& rewards = part<Node>("brings");
        const float width = showRewardIcons(rewards, task ? kindOf(game.books, *task).items : Items());
        // Icons wider than 216 are shrunk to fit: 432 gives 0.5. The inner max keeps a width of 0
        // from being divided by.
        rewards.size(width, rewards.size().height).setScale(std::min(1.0f, 216 / std::max(1.0f, width)));
    }

    void askForSpeed(const std::string& idu, std::int64_t end)
    {
        // A function and not a number, because the price falls while the player thinks it over:
        // each call reckons it from the time still left.
        const auto offer = [this, end] {
            return Spending{.num = static_cast<int>(interiorDiamonds(game.books, end - game.books.now())),
                            .tips = "castle_upgradeImm",
                            .promptKey = "IaTask_speedUp_promt_key",
                            .about = mgr_.finished.get()};
        };
        const auto finish = [this, idu] { mgr_.speedUp({idu}); };
        if (offer().num > 0)
            spendDiamonds(game, offer, *this, finish);
        else
            finish(); // the last minute costs nothing
    }

    void askForRedraw()
    {
        // The day's limit comes before the questions, so nobody is asked to pay for a redraw that
        // is used up.
        if (mgr_.info.refresh >= rule().refresh_limit)
            return game.prompts->showMsg("msg_code_1293");
        const auto affairs = [this] { return writeRecord(mgr_.info.interior); };
        const auto offer = [this, affairs] {
            return Spending{.num = rule().refresh_cost,
                            .tips = "IATASK_redraw",
                            .promptKey = "IaTask_refresh_promt_key",
                            .about = affairs()};
        };
        const auto pay = [this, offer] { spendDiamonds(game, offer, *this, [this] { mgr_.refreshView(); }); };
        // An unclaimed affair of quality 4 or more brings one question more, about losing it,
        // ahead of the one about the price.
        if (!mgr_.holdsPrecious())
            return pay();
        // `pay` goes along as a copy, since the answer may come after this function has returned.
        askToConfirm(game, {.text = "refresh_tips1", .type = MsgBoxType::eQuery, .about = affairs}, *this,
                     [pay] { pay(); });
    }

    IaTaskMgr& mgr_;
    // The key of the affair told of on the left. If the list has no such affair, the idle text
    // stands there.
    std::string chosen_;
};

}

void registerInterior(Features& features)
{
    features.manager<IaTaskMgr>();
    features.view<IaTaskView>("app.IaTask.IaTaskView");
    // One function reads the dot's value and the other names what to watch. Both use the manager's
    // `finished`, so the dot doesn't depend on the window being open.
    features.redDots.push_back({RedDot::REWARD_COM, "reward_com_iatask",
                                [](Game& game) { return Value(game.get<IaTaskMgr>().finished.get()); },
                                [](Game& game, RedDotWatch& watch) { watch.on(game.get<IaTaskMgr>().finished); }});
}

}
