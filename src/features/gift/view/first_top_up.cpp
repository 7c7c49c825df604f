/*
 * Shows the gift for the first top-up and lets the player earn or take it. The window is filled
 * once from the table, while its button follows first_pay_gift: empty leads to the top-ups, 0
 * claims through GiftMgr, and 1 leaves it disabled. On closing, a picture of the window flies to
 * the gift's icon. The red dot watches the same value.
 */
#include "charge/model/charge_mgr.h"
#include "gift/view/pages.h"
#include "hero/model/hero_mgr.h"
#include "hero/view/look.h"
#include "lord/rules/fashion.h"
#include "lord/view/parts.h"
#include "overlay/model/ui_mgr.h"
#include "scene/gpu/capture.h"
#include "ui/icons/icon.h"
#include "ui/lists/claimable_row.h"
#include "ui/tips/tips_lord.h"

namespace vq
{

namespace
{

// What comes with the first top-up: a hero, wings and some goods. It leads to the top-ups, and once one was made gives
// them.
class FirstPayGiftView final : public View
{
public:
    explicit FirstPayGiftView(Game& its) : View(its, "first_top_up"), mgr_(its.get<GiftMgr>()) {}

    void build() override
    {
        const FirstTopUp& gift = firstTopUp(game.books);
        // The handler keeps a reference to the table's row, not a copy, so the table has to
        // outlive the window.
        part<Node>("figure").onClick([this, &gift](const Touch&) { game.get<HeroMgr>().openHero(gift.hero); });
        label("hero").setString("hero_name_" + gift.hero);
        showQuality(label("quality"), game.device.tables.get<HeroKind>().at(gift.hero).quality);
        picture("rays").run(forever(rotateBy(24, 360)));
        picture("shine").run(forever(rotateBy(12, 360)));

        // Worked out once for the lord's figure at opening; the icon, its tips and the name all
        // use this id.
        const std::string wings = std::to_string(firstWings(game.books));
        auto& icon = part<QEIcons>("wings");
        icon.show({.id = wings});
        icon.onClicked([this, &icon, wings] {
            const LordAttributes gives = fashionAttributes(game.device.tables, std::stoi(wings), 0);
            showTips(icon, FashionTips{.id = wings, .attributes = attributeTips(gives)});
        });
        label("wings_name").setString("fashion_name_" + wings);
        // The icons give the width that they need, and the node takes it while keeping its height.
        part<Node>("goods").size(showRewardIcons(part<Node>("goods"), gift.reward), part<Node>("goods").size().height);
        button("close").onClicked([this] { closeView(); });
        // Nothing else here sets up the button, so its words, its state and its handler all come
        // from showState.
        game.user.actorInfo.first_pay_gift.bind(*this, [this](const std::optional<int>& state) { showState(state); });
    }

protected:
    // It flies into its icon, so that he knows where to find it again.
    bool onCloseView() override
    {
        constexpr double flight = 0.8;
        // The icon is asked for first, so flies_ is set only when there is somewhere to fly. A
        // second call then starts no second flight.
        if (const Node* icon = game.get<CommunicateUIMgr>().getIcon("gift"); icon && !std::exchange(flies_, true)) {
            // The picture has to be taken while the content still stands, before the base class
            // closes the window. It is handed to the scenes and removes itself, so it doesn't
            // depend on this view.
            auto picture = std::make_unique<Sprite>(snapshot(content(), 1));
            picture->pos(content().worldOf(content().size().vec() * 0.5f));
            picture->run(sequence(together(ease(Ease::sineIn, moveTo(flight, icon->worldPos())),
                                           ease(Ease::sineIn, scaleTo(flight, 0.05f))),
                                  removal()));
            game.scenes.addTopView(std::move(picture));
        }
        return View::onCloseView();
    }

private:
    void showState(const std::optional<int>& state)
    {
        QEButton& act = button("act");
        act.setLabelString(!state ? "FP_tips1" : *state == 0 ? "word_receive" : "word_aReceive");
        // An empty state differs from 1, too, so the button stays enabled before the top-up as
        // well as for 0.
        act.setIsEnabled(state != 1);
        // Whether a gift waits is fixed when the state is shown; each new state puts a new handler
        // in place.
        act.onClicked([this, isWaiting = state.has_value()] {
            if (isWaiting)
                return mgr_.requestGetFirstPayReward({}, *this, [this](auto&) { closeView(); });
            // Fetched before the window closes, so that the last call needs no member of this
            // view.
            ChargeMgr& charge = game.get<ChargeMgr>();
            closeView();
            charge.openView(chargeMainView);
        });
    }

    GiftMgr& mgr_;
    bool flies_ = false;
};

}

void registerFirstTopUp(Features& features)
{
    features.view<FirstPayGiftView>(GiftMgr::firstPayView);
    // The dot shows only for a 0: an empty state is not equal to it, and neither is 1.
    features.redDots.push_back(
        {RedDot::REWARD_COM, "rwd_com_fst_pay_gift",
         [](Game& game) -> Value { return game.user.actorInfo.first_pay_gift.get() == std::optional(0); },
         [](Game& game, RedDotWatch& watch) { watch.on(game.user.actorInfo.first_pay_gift); }});
}

}
