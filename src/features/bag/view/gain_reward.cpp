#include "bag/view/pages.h"
#include "scene/particles.h"
#include "ui/windows/mask.h"

namespace vq
{

namespace
{

constexpr float slot = 112, rowHeight = 132; // from icon to icon, with the names below
constexpr std::size_t mostInRow = 8;
constexpr double opening = 0.12, flight = 0.5, bumpTime = 0.05;
constexpr float veiled = 110; // the opacity of the dark over all else
constexpr std::array backdrop{"veil", "band", "rails", "rays", "title", "words"};

// What the player has just got: in rows to look at, with names and amounts, and then each thing flies to where it is
// kept. It stands long enough to be read, and a touch anywhere sends it on its way. Its dark keeps that touch from what
// lies below, but for what the player has tapped last: whoever collects one thing after the other needn't wait.
class GainRewardView final : public View
{
public:
    explicit GainRewardView(Game& its) : View(its, "gain_reward") {}

    void build() override
    {
        keepTouches(picture("veil").color(rgb(0)));
        picture("band").color(rgb(0x2a1408)).onTouch([this](Touch& touch) {
            return !isPointedAt(touch.at()) && endTouch();
        });
        onKey([this](const std::string& key) {
            const bool sendsOn = key == "back" && running(leaveTag);
            if (sendsOn)
                leave();
            return sendsOn;
        });
    }

    void show(const ViewArgs& args) override
    {
        const auto rewards = args.as<Rewards>();
        shown_ = rewards.shown;
        home_ = rewards.home;
        style_ = rewards.style;
        label("words").setString(rewards.title);
        for (const char* name : backdrop)
            part<Node>(name).visible(!rewards.title.empty());
        layOut(rewards.items);
        const double reading = secondsToRead();
        unfold(reading);
        performWithDelay([this] { leave(); }, reading, leaveTag);
        awaitTouch();
    }

protected:
    void onCleanup() override
    {
        if (lookout_)
            lookout_->removeNow();
    }

private:
    static constexpr int leaveTag = 1;

    void layOut(const Items& items)
    {
        Node& stage = part<Node>("stage");
        const std::size_t rows = (items.size() + mostInRow - 1) / mostInRow, inRow = (items.size() + rows - 1) / rows;
        const float height = rowHeight * float(rows);
        Node& all = stage.add<Node>();
        all.setScale(std::min({1.0f, size().width / (slot * float(inRow)), 0.7f * size().height / height}));
        makeRoom((height - rowHeight) * all.scale().y);
        all.pos(stage.size().width / 2, stage.size().height / 2);
        for (const auto& [id, num] : items) {
            const std::size_t row = icons_.size() / inRow, column = icons_.size() % inRow;
            const std::size_t inThis = std::min(inRow, items.size() - row * inRow);
            place(all, {id, isCounted() ? num : -1},
                  {slot * (float(column) - float(inThis - 1) / 2), (height - rowHeight) / 2 - rowHeight * float(row)});
        }
    }

    // For more than one row the band is higher.
    void makeRoom(float more)
    {
        for (const char* name : {"band", "rails"}) {
            Node& strip = part<Node>(name);
            strip.size(strip.size().width, strip.size().height + more);
        }
        for (const char* name : {"title", "words"})
            part<Node>(name).pos(part<Node>(name).pos() + Vec2{0, more / 2});
    }

    void place(Node& all, const IconData& data, Vec2 at)
    {
        constexpr Size nameRoom{slot - 6, 42};
        constexpr float iconAbove = 16, nameBelow = -46;
        auto& icon = all.add<QEIcons>(QEIcons::Options{.style = style_});
        icon.show(data).pos(at + Vec2{0, iconAbove});
        const double delay = 0.05 * double(icons_.size());
        icon.showStampEft(0.15, delay);
        icons_.push_back(&icon);
        auto& name = all.add<QELabel>(
            TextOptions{.size = "qe_18", .color = "white", .outline = "darkbrown", .outlineWidth = 2.5f});
        fitInto(name.setString(nameOf(data.id)), nameRoom);
        name.pos(at + Vec2{0, nameBelow}).opacity(0).run(sequence(wait(delay), fadeIn(0.15)));
        names_.push_back(&name);
        if (isRare(data.id))
            shineBehind(icon, delay);
    }

    void shineBehind(Node& icon, double delay)
    {
        Sprite& shine = icon.parent()->add<Sprite>("rays_gold").glowing(true);
        shine.pos(icon.pos())
            .z(-1)
            .setScale(0)
            .run(sequence(wait(delay), ease(Ease::backOut, scaleTo(0.3, 0.9f)), rotateBy(8, 120)));
        icon.parent()->add<Particles>("spark").pos(icon.pos());
        names_.push_back(&shine);
    }

    std::string nameOf(const std::string& id) const
    {
        const char* const kind = style_ == IconType::HERO      ? "hero_name_"
                                 : style_ == IconType::FASHION ? "fashion_name_"
                                                               : "item_name_";
        return kind + id;
    }
    bool isCounted() const { return style_ == IconType::ITEM; }
    bool isRare(const std::string& id) const
    {
        constexpr int orange = 5;
        return !isCounted() || kindOf(game.books, id).quality >= orange;
    }

    // The more there is, and longer for rare things.
    double secondsToRead() const
    {
        constexpr double first = 1.1, each = 0.25, rare = 0.8, most = 3.5;
        const bool anyRare = std::ranges::any_of(icons_, [this](auto* icon) { return isRare(icon->data().id); });
        return std::min(first + each * double(icons_.size()) + (anyRare ? rare : 0), most);
    }

    void awaitTouch()
    {
        Node& lookout = game.stage.root().add<Node>();
        lookout.anchor(0, 0).size(game.stage.size()).z(std::numeric_limits<int>::max());
        lookout.onTouchFirst([this](Touch& touch) {
            if (touch.began() && running(leaveTag))
                performWithDelay([this, at = touch.at()] { leave(), staysShutAt(at); }, 0, leaveTag);
            return false;
        });
        lookout_ = lookout;
    }

    void keepTouches(Node& sheet)
    {
        sheet.onTouch([this](Touch& touch) {
            return !isPointedAt(touch.at()) && !game.stage.narrowToLastTap(touch.at()) && endTouch();
        });
    }

    // What a guide points at can be tapped all the same.
    bool isPointedAt(Vec2 at) const
    {
        const BaseScene& scene = *game.scenes.getScene();
        const auto* hint = dynamic_cast<const QEMask*>(scene.child("guide_hint"));
        return scene.hasGuideMask() || (hint && hint->isOnClipArea(at));
    }

    bool endTouch()
    {
        game.stage.lockTouch().release();
        return true;
    }

    // Who waves it away with two taps means nothing else by the second one.
    void staysShutAt(Vec2 at)
    {
        constexpr float fingertip = 60;
        Node& sheet = add<Node>().size(fingertip, fingertip).pos(fromWorld(at));
        keepTouches(sheet);
        sheet.run(sequence(wait(1.0 / 3), removal()));
    }

    // The band opens and the light comes, while the things themselves fall into their places.
    void unfold(double reading)
    {
        game.device.music.playEffect("reward");
        Node& rays = part<Node>("rays");
        const float wide = rays.scale().x;
        part<Node>("veil").opacity(0).run(fadeTo(opening, veiled));
        for (const char* name : {"band", "rails"})
            part<Node>(name).setScale(1, 0).run(scaleTo(opening, 1));
        rays.setScale(0).run(ease(Ease::backOut, scaleTo(2 * opening, wide)));
        rays.run(rotateBy(reading + flight, 40));
        for (const char* name : {"title", "words"})
            part<Node>(name).setScale(0, 1).run(ease(Ease::backOut, scaleTo(2 * opening, 1)));
    }

    void leave()
    {
        stop(leaveTag);
        for (const char* name : {"veil", "band"})
            picture(name).enableTouch(false);
        for (Node* name : names_)
            name->run(fadeOut(flight / 2));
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
        const bool isTheLords = !isCounted() || kindOf(game.books, id).type == ItemType::EQ;
        const Controls::Control* place = game.controls.getControlById(isTheLords ? "purse_EXPL" : "purse_" + id);
        if (!place || !place->ctrl)
            place = game.controls.getControlById(home_);
        return place ? place->ctrl.get() : nullptr;
    }

    std::vector<QEIcons*> icons_;
    std::vector<Node*> names_; // and all else that stays behind when they fly
    IconType style_ = IconType::ITEM;
    std::string home_;
    Weak<Node> lookout_;
    Hold shown_, asks_ = game.promptKeys.askAnyway();
};

}

void registerGainReward(Features& features)
{
    features.view<GainRewardView>("app.gainReward.view.GainRewardView");
}

}
