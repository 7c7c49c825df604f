/*
 * Builds the list of ways to grow stronger that a defeat offers, and keeps it up to date. getTips
 * reads the table, marks each tip as open or locked and as lit or not, and sorts them. LoseTipList
 * shows that, sends the player to a tip's route on a tap, and compares the red dots with the marks
 * it remembers once he is back at the window.
 */
#include "result/view/lose_tips.h"

#include "game/plot_event.h"
#include "scene/gpu/filters.h"

namespace vq
{

namespace
{

bool checkRedDot(Game& game, const LoseTip& tip)
{
    // A tip without red dots is never lit.
    return std::ranges::any_of(tip.red_dots,
                               [&](const RedDotId& dot) { return game.redDots.state(dot.id, dot.extId).get(); });
}

bool checkFunUnlock(Game& game, const LoseTip& tip)
{
    // A feature is open when there is no reason why it is locked, a building from level 1 on. A
    // tip of some other type stays locked.
    return tip.type == LoseTip::Needs::feature
               ? game.unlocks.whyLocked(tip.condition).empty()
               : tip.type == LoseTip::Needs::building && game.unlocks.reaches(Fact::buildingLevel, 1, tip.condition);
}

// After a defeat: the ways to become stronger that are open to the player, each with the way there.
class LoseTipList final : public Node
{
public:
    LoseTipList(View& window, QEScrollList& list) : window_(window), game_(window.game), list_(list)
    {
        updateLoseTipList();
        // The delay of 0 puts the check off until the event has been dealt with, since it asks
        // which window is on top.
        game_.events.addTaskListener(*this, PlotEvent::ExitView,
                                     [this](const TaskEvent&) { performWithDelay([this] { onBackToLoseList(); }, 0); });
    }

private:
    void updateLoseTipList()
    {
        tips_ = getTips(game_);
        list_.enableTouch(true);
        list_.show(tips_, [this](ListRow& row, const LoseTip& tip) { fill(row, tip); });
    }

    void fill(ListRow& row, const LoseTip& tip)
    {
        const bool calls = tip.b_unlock && tip.b_rd;
        Node& body = row.part<Node>("body");
        // A renewed row may have slid out before, so its movement is stopped and it is put back at
        // x = 0.
        body.stopAll();
        body.pos(0, body.pos().y);
        row.name(tip.key);
        row.picture("icon").picture(tip.icon).filter(tip.b_unlock ? Filter() : greyFilter());
        row.label("name").tr(tip.name);
        row.label("describe").tr(tip.describe);
        row.picture("state").picture(calls ? "up" : tip.b_unlock ? "next" : "icon_lock").size(42, 42);
        row.part<QERedDot>("dot").setShow(calls);
        // The tip is copied, because a renewal replaces tips_.
        row.onClicked([this, tip] {
            if (tip.b_unlock)
                game_.routes.goTo(tip.route);
            else
                game_.prompts->showMsg("battle_tip_locked");
        });
    }

    // A tip whose red dot has gone out since slides away, and the list is put in its new order.
    void onBackToLoseList()
    {
        constexpr int renewal = 1;
        // Nothing happens while another window lies on top, or while a renewal is already pending.
        if (game_.scenes.getScene()->views.top() != &window_ || running(renewal))
            return;
        bool changed = false;
        for (std::size_t i = 0; i < tips_.size(); ++i) {
            const bool lit = checkRedDot(game_, tips_[i]);
            changed |= lit != tips_[i].b_rd;
            // Rows go by their index in tips_ as it was last shown. Only a dot that has gone out
            // makes its row slide; one newly lit just brings about the renewal.
            if (ListRow* row = list_.getItem(std::to_string(i)); row && tips_[i].b_rd && !lit)
                row->part<Node>("body").run(ease(Ease::sineIn, moveBy(0.75, {-row->size().width, 0})));
        }
        if (!changed)
            return;
        list_.enableTouch(false);
        // A little longer than the slide of 0.75, so that the rows are out before the list is
        // filled anew. Touch stays off until then.
        performWithDelay([this] { updateLoseTipList(); }, 0.85, renewal);
    }

    View& window_;
    Game& game_;
    QEScrollList& list_;
    std::vector<LoseTip> tips_;
};

}

std::vector<LoseTip> getTips(Game& game)
{
    std::vector<LoseTip> tips;
    for (const auto& [key, row] : game.device.tables.get<LoseTip>()) {
        LoseTip& tip = tips.emplace_back(row);
        tip.key = key;
        tip.b_unlock = checkFunUnlock(game, tip);
        tip.b_rd = checkRedDot(game, tip);
    }
    // False sorts before true, hence the negations: an open, lit tip gives (false, false), an open
    // one without a light (false, true), a locked one (true, true) even if its dot is lit. Within
    // these groups sort decides.
    std::ranges::sort(
        tips, {}, [](const LoseTip& tip) { return std::tuple(!tip.b_unlock, !(tip.b_unlock && tip.b_rd), tip.sort); });
    return tips;
}

void showLoseTips(View& window, QEScrollList& list)
{
    window.add<LoseTipList>(window, list);
}

}
