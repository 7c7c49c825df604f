#include "bag/view/pages.h"

namespace vq
{

namespace
{

constexpr float slot = 90; // from icon to icon
constexpr double opening = 0.12, admire = 1, flight = 0.5, bumpTime = 0.05;
constexpr float veiled = 110; // the opacity of the dark over all else
constexpr std::array backdrop{"veil", "band", "rails", "rays", "title", "words"};

// What the player has just got: in a row to look at, and then each thing flies to where it is kept.
class GainRewardView final : public View
{
public:
    explicit GainRewardView(Game& its) : View(its, "gain_reward") {}

    void build() override
    {
        picture("veil").color(rgb(0));
        picture("band").color(rgb(0x2a1408));
    }

    void show(const ViewArgs& args) override
    {
        const auto rewards = args.as<Rewards>();
        shown_ = rewards.shown;
        home_ = rewards.home;
        areItems_ = rewards.style == IconType::ITEM;
        label("words").setString(rewards.title);
        for (const char* name : backdrop)
            part<Node>(name).visible(!rewards.title.empty());
        unfold();
        Node& row = part<Node>("stage").add<Node>();
        row.pos(part<Node>("stage").size().width / 2, part<Node>("stage").size().height / 2 - 12);
        const float width = slot * static_cast<float>(rewards.items.size());
        row.setScale(std::min(1.0f, size().width / width));
        float x = (slot - width) / 2;
        for (const auto& [id, num] : rewards.items) {
            auto& icon = row.add<QEIcons>(QEIcons::Options{.style = rewards.style});
            icon.show({.id = id, .num = areItems_ ? num : -1}).pos(x, 0);
            icon.showStampEft(0.15, 0.05 * static_cast<double>(icons_.size()));
            icons_.push_back(&icon);
            x += slot;
        }
        performWithDelay([this] { leave(); }, admire);
    }

private:
    // The band opens and the light comes, while the things themselves fall into their places.
    void unfold()
    {
        game.device.music.playEffect("reward");
        Node& rays = part<Node>("rays");
        const float wide = rays.scale().x;
        part<Node>("veil").opacity(0).run(fadeTo(opening, veiled));
        for (const char* name : {"band", "rails"})
            part<Node>(name).setScale(1, 0).run(scaleTo(opening, 1));
        rays.setScale(0).run(ease(Ease::backOut, scaleTo(2 * opening, wide)));
        rays.run(rotateBy(admire + flight, 40));
        for (const char* name : {"title", "words"})
            part<Node>(name).setScale(0, 1).run(ease(Ease::backOut, scaleTo(2 * opening, 1)));
    }

    void leave()
    {
        for (QEIcons* icon : icons_) {
            Node* home = homeOf(icon->data().id);
            const Vec2 target = home ? home->worldBounds().centre() : Vec2{game.stage.size().width / 2, 0};
            icon->run(ease(Ease::powerIn, moveTo(flight, icon->parent()->fromWorld(target)), 2));
            icon->run(scaleTo(flight, 0.4f));
            if (home)
                bump(*home);
        }
        for (const char* name : backdrop)
            part<Node>(name).run(fadeOut(flight / 2));
        performWithDelay([this] { closeView(); }, flight);
    }

    // It takes what arrives with a little jolt.
    static void bump(Node& home)
    {
        constexpr int tag = 1410;
        home.stop(tag);
        home.run(sequence(wait(flight), scaleTo(bumpTime, 1.2f), scaleTo(bumpTime, 1)), tag);
    }

    // The screen shows currencies and the lord; all else goes into the bag.
    Node* homeOf(const std::string& id) const
    {
        const bool isTheLords = !areItems_ || kindOf(game.books, id).type == ItemType::EQ;
        const Controls::Control* place = game.controls.getControlById(isTheLords ? "purse_EXPL" : "purse_" + id);
        if (!place || !place->ctrl)
            place = game.controls.getControlById(home_);
        return place ? place->ctrl.get() : nullptr;
    }

    std::vector<QEIcons*> icons_;
    bool areItems_ = true;
    std::string home_;
    Hold shown_;
};

}

void registerGainReward(Features& features)
{
    features.view<GainRewardView>("app.gainReward.view.GainRewardView");
}

}
