/*
 * Shows what the player has gained. The icons appear one after another in a centred row, stay for
 * a moment and then fly to the control where each thing is kept, while the decoration fades. When
 * the flight is over the view closes and calls the done function that came with the rewards.
 */
#include "bag/view/pages.h"

namespace vq
{

namespace
{

constexpr float slot = 90; // from icon to icon
constexpr double admire = 1, flight = 0.5;

// What the player has just got: in a row to look at, and then each thing flies to where it is kept.
class GainRewardView final : public View
{
public:
    explicit GainRewardView(Game& its) : View(its, "gain_reward") {}

    void build() override { picture("band").color(rgb(0x2a1408)).opacity(190); }

    void show(const ViewArgs& args) override
    {
        const auto rewards = args.as<Rewards>();
        done_ = rewards.done;
        label("words").setString(rewards.title);
        Node& row = part<Node>("stage").add<Node>();
        row.pos(part<Node>("stage").size().width / 2, part<Node>("stage").size().height / 2 - 12);
        const float width = slot * static_cast<float>(rewards.items.size());
        // A row wider than the view is shrunk to fit: ten icons take 900, which a width of 600
        // scales to two thirds. The width isn't 0, as showRewards opens this view only with items.
        row.setScale(std::min(1.0f, size().width / width));
        // Centres the row around 0: three icons are 270 wide and stand at -90, 0 and 90.
        float x = (slot - width) / 2;
        for (const auto& [id, num] : rewards.items) {
            QEIcons& icon = row.add<QEIcons>().show({.id = id, .num = num});
            icon.pos(x, 0);
            // The icon isn't in the list yet, so the delays run 0, 0.05, 0.1 and so on.
            icon.showStampEft(0.15, 0.05 * static_cast<double>(icons_.size()));
            icons_.push_back(&icon);
            x += slot;
        }
        performWithDelay([this] { leave(); }, admire);
    }

private:
    void leave()
    {
        for (QEIcons* icon : icons_) {
            const Node* home = homeOf(icon->data().id);
            // Without a control to fly to, the icon heads for the middle of the stage's edge at y
            // = 0.
            const Vec2 target = home ? home->worldBounds().centre() : Vec2{game.stage.size().width / 2, 0};
            // The target is in world coordinates, but the icon moves within a row that may be
            // scaled.
            icon->run(ease(Ease::powerIn, moveTo(flight, icon->parent()->fromWorld(target)), 2));
            icon->run(scaleTo(flight, 0.4f));
        }
        for (const char* name : {"rays", "band", "title", "words"})
            part<Node>(name).run(fadeOut(flight / 2));
        performWithDelay(
            [this] {
                // Taken out of the view first, so that the call below doesn't depend on the view
                // after it has closed.
                const auto done = std::move(done_);
                closeView();
                if (done)
                    done();
            },
            flight);
    }

    // The screen shows currencies; all else goes into the bag.
    const Node* homeOf(const std::string& id) const
    {
        const Controls::Control* place = game.controls.getControlById("purse_" + id);
        // Also for a currency whose purse control isn't there at the moment.
        if (!place || !place->ctrl)
            place = game.controls.getControlById("btn_bag");
        return place ? place->ctrl.get() : nullptr;
    }

    std::vector<QEIcons*> icons_;
    std::function<void()> done_;
};

}

void registerGainReward(Features& features)
{
    features.view<GainRewardView>("app.gainReward.view.GainRewardView");
}

}
