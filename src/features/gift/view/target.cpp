/*
 * Shows the young lord's current target on the main screen and redraws it whenever GiftMgr's
 * target or the lord's level changes. The button has one of three uses: it passes the target,
 * leads to where it can be fulfilled, or just names the level that is missing.
 */
#include "gift/view/pages.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "scene/figure.h"

namespace vq
{

namespace
{

// On the main screen: what a young lord has before him, and the button that takes him there or gives him his reward.
class TargetGiftView final : public View
{
public:
    explicit TargetGiftView(Game& its) : View(its, "target_gift"), mgr_(its.get<GiftMgr>()) {}

    void build() override
    {
        mgr_.target.bind(*this, [this](int) { refresh(); });
        game.get<UserLordMgr>().lord.lv.bindWrites(*this, [this](int) { refresh(); });
        picture("shine").run(forever(rotateBy(12, 360)));
    }

private:
    void refresh()
    {
        const int id = mgr_.target;
        // Both an id of 0 and one after the last target give null, which hides the whole widget.
        const GrowthTarget* target = id > 0 ? findTarget(game.device.tables, id) : nullptr;
        visible(target != nullptr);
        if (!target)
            return;
        using Act = GrowthTarget::Act;
        // A target of the kind none never counts as ready here, even when its conditions are met.
        const bool isReady = target->action != Act::none && isTargetMet(game.books, *target);
        label("text").setString("TRT_" + target->name);
        part<Figure>("figure").costume(target->hero.empty() ? "" : "M" + target->hero).loop("stand");
        picture("sign").visible(target->hero.empty());
        if (target->hero.empty())
            picture("sign").picture("target_" + target->name);
        picture("shine").visible(isReady && target->action == Act::claim);
        // Once he is old enough for a hero, he only has to find him.
        const bool isOldEnough = game.get<UserLordMgr>().lord.lv >= target->lord_lv;
        const bool seeks = !isReady && isOldEnough && !target->hero.empty();
        QEButton& act = button("act");
        // For a target of level 10, a lord of level 8 sees a disabled button that names the level.
        // At level 10, with only a task missing, the button is hidden.
        act.setIsEnabled(isReady || seeks).visible(isReady || seeks || !isOldEnough);
        if (isReady || seeks)
            act.setLabelString(target->action == Act::claim ? "word_receive" : "word_goTo");
        else
            act.setLabelString(tr("lord_level", target->lord_lv));
        // The id is captured by value, so a tap asks for the very target that was on display.
        act.onClicked([this, id, seeks, goes = target->action == Act::go] {
            // Seeking comes first: while the hero is missing, the button leads to the summoning
            // whatever the target's kind.
            if (seeks)
                game.routes.goTo("summon");
            else if (goes)
                game.routes.goTo("activity_gather", {{"tabIndex", "LEVEL_GIFT"}});
            else
                mgr_.getTarget({id});
        });
    }

    GiftMgr& mgr_;
};

}

void registerTarget(Features& features)
{
    features.view<TargetGiftView>("app.View.Gift.TargetGiftView");
}

}
