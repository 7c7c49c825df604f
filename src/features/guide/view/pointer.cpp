/*
 * Points at a control through a mask with a hole and an arrow, and waits for the player's touch.
 * GuidePointer::frame looks for the first of its controls in sight, lets it come to rest and then
 * has point() put up the mask; if the control moves far or vanishes, the mask goes and the search
 * starts again. A touch that counts only locks the stage in hear(), and the next frame raises
 * tapped. withdraw() then removes the pointer and returns a function that carries out the click on
 * the control.
 */
#include "guide/view/pointer.h"

#include "scene/sprite.h"
#include "ui/look.h"

namespace vq
{

namespace
{

constexpr float darkness = 127.5f;
constexpr float settling = 0.2f, patience = 10; // seconds
constexpr float jitter = 3;                     // a control that moves less stands still
constexpr float drift = 24;                     // and when it has moved more, the mask follows

// Where the arrow stood last.
class LastArrow final : public ModuleBase
{
public:
    static constexpr const char* key = "guideLastArrow";
    using ModuleBase::ModuleBase;

    std::optional<Pointing> place;
};

// Takes its parent away when an owner ends.
class Leash final : public Node, Tie
{
public:
    explicit Leash(Owner& owner) : Tie(owner) {}

private:
    void ownerEnded() override
    {
        // Off the stage there is nothing left to take away.
        if (stage())
            parent()->visible(false).removeSelf();
    }
};

bool isSquare(const Rect& box)
{
    // Sides that differ by less than 10 pass: 100 by 92 is square, 100 by 90 isn't.
    return std::abs(box.width - box.height) < 10;
}

bool isShown(const Node& node)
{
    // One hidden or fully transparent ancestor is enough to hide the node, and the topmost one
    // must be on the stage.
    return node.visible() && node.opacity() > 0 && (node.parent() ? isShown(*node.parent()) : node.stage() != nullptr);
}

// A golden ring around the hole.
Node& addRing(Node& mask, const Rect& hole, bool round)
{
    const float longer = std::max(hole.width, hole.height);
    // A round ring takes the longer side as its diameter: a hole of 80 by 74 gets a ring 80 wide
    // with radius 40.
    const Size size = round ? Size{longer, longer} : Size{hole.width, hole.height};
    return mask.add<Box>(size, Color(0, 0, 0, 0), round ? longer / 2 : 10)
        .border(colorOf("artgold"), 3)
        .pos(hole.centre());
}

// A ring that spreads from the hole's edge, again and again.
void addRipple(Node& mask, const Rect& hole, bool round)
{
    constexpr float spread = 28;
    constexpr double seconds = 0.9;
    Node& ring = addRing(mask, hole, round).name("guide_spot");
    ring.run(forever(
        sequence(call([&ring] { ring.setScale(1).opacity(255); }),
                 together(scaleTo(seconds, 1 + spread / std::max(hole.width, hole.height)), fadeOut(seconds)))));
}

// A ring closes in on the hole when a finger comes down elsewhere. The scene keeps such a touch from all that is in it,
// so a sheet above everything looks out for them.
void callBackStrays(Node& mask, const Rect& hole, bool round)
{
    constexpr float wide = 320;
    constexpr double seconds = 0.45;
    Node& lookout = mask.stage()->root().add<Node>();
    lookout.anchor(0, 0).size(mask.stage()->size()).z(std::numeric_limits<int>::max());
    lookout.onTouch([&mask, hole, round](Touch& touch) {
        if (touch.began() && !hole.contains(touch.at()))
            addRing(mask, hole, round)
                .setScale(1 + wide / std::max(hole.width, hole.height))
                .run(sequence(ease(Ease::sineOut, scaleTo(seconds, 1)), fadeOut(0.15), removal()));
        return false;
    });
    // The sheet hangs on the stage's root and not on the mask, so it wouldn't go with the mask by
    // itself.
    removeWith(mask, lookout);
}

}

// Empty when the control isn't registered, isn't shown or has its centre outside the stage. One
// that is partly cut off still counts.
std::optional<Rect> spotOf(Game& game, std::string_view controlId)
{
    const Controls::Control* control = game.controls.getControlById(controlId);
    if (!control || !isShown(*control->ctrl))
        return {};
    const Node& node = *control->ctrl;
    // A node without a width of its own is measured by its bounds in the world. A place or size
    // registered with the control takes precedence over either.
    const Rect own = node.size().width > 0 ? node.toWorld().around({0, 0, node.size().width, node.size().height})
                                           : node.worldBounds();
    const Vec2 centre = control->pos.value_or(own.centre());
    const Size size = control->size.value_or(Size{own.width, own.height});
    if (!Rect{0, 0, game.stage.size().width, game.stage.size().height}.contains(centre))
        return {};
    return Rect{centre.x - size.width / 2, centre.y - size.height / 2, size.width, size.height};
}

void removeWith(Owner& owner, Node& node)
{
    node.add<Leash>(owner);
}

GuidePointer::GuidePointer(Game& game, Options options) : game_(game), options_(std::move(options))
{
    anchor(0, 0).z(SceneManager::MASK_LEVEL);
    onFrame([this](float seconds) { frame(seconds); });
}

Rect GuidePointer::holeAround(const Rect& spot, Style style)
{
    // The margin is the total for both sides. In the tight style a spot of 100 by 60 at (200, 300)
    // becomes 110 by 70 at (195, 295).
    const float more = style == Style::free ? 0 : style == Style::tight ? 10 : isSquare(spot) ? 5 : 40;
    return {spot.x - more / 2, spot.y - more / 2, spot.width + more, spot.height + more};
}

void GuidePointer::frame(float seconds)
{
    // The lock is released before the listeners hear of the tap, and nothing else is done in this
    // frame, since a listener may remove the pointer.
    if (heard_) {
        heard_.release();
        return tapped.raise();
    }
    if (isOvertaken()) {
        if (mask_)
            mask_->removeNow();
        return;
    }
    std::optional<Rect> now;
    // The order of the ids is their priority. The one that is found is kept for withdraw(), which
    // needs it for the click.
    for (auto id = options_.controls.begin(); !now && id != options_.controls.end(); ++id)
        if ((now = spotOf(game_, *id)))
            control_ = *id;
    // The shift of the centre and the change in width are added up. A shift of 10 and 4 more in
    // width make 14: a standing mask stays, but without one the wait starts over.
    const bool stays =
        now && distance(now->centre(), spot_.centre()) + std::abs(now->width - spot_.width) < (mask_ ? drift : jitter);
    if (mask_ && stays)
        return;
    if (mask_) {
        mask_->removeNow();
        game_.scenes.getScene()->setGuideRect({});
    }
    // Time spent loading doesn't use up the patience.
    if (game_.loading.held())
        return;
    if ((missing_ += seconds) > patience)
        return missed.raise();
    still_ = stays && !game_.stage.touchLocked() ? still_ + seconds : 0;
    // spot_ isn't updated while the control seems to rest, so that slow sliding adds up. At 2 a
    // frame, the second frame is already 4 away, over the jitter of 3, and the wait starts again.
    // Once it has settled, the exact place is taken.
    if (now && (!stays || still_ >= settling))
        spot_ = *now;
    if (still_ >= settling)
        point();
}

// Two that point at once would shut each other's spot, so the earlier one waits.
bool GuidePointer::isOvertaken() const
{
    const auto& all = parent()->children();
    const auto isPointing = [](const auto& child) {
        const auto* pointer = dynamic_cast<const GuidePointer*>(child.get());
        return pointer && pointer->mask_;
    };
    const auto self = std::ranges::find_if(all, [this](const auto& child) { return child.get() == this; });
    // Only pointers further on in the parent's list count, and only if they have a mask, so two
    // can never wait for each other.
    return self != all.end() && std::any_of(self + 1, all.end(), isPointing);
}

void GuidePointer::point()
{
    const bool free = options_.style == Style::free, roomy = options_.style == Style::roomy;
    const Rect hole = holeAround(spot_, options_.style);
    const bool round = roomy && isSquare(spot_);
    std::optional<Pointing>& last = game_.get<LastArrow>().place;
    // The tight style never flies.
    std::optional<Pointing> from = options_.flies && (roomy || free) ? last : std::nullopt;
    // The arrow avoids the side of the one that it flies from. Here that is said to be the upper side, since above the
    // button that closes a popup stands what the player is to see.
    if (free)
        from = Pointing{.arrow = from ? from->arrow : hole.centre()};
    mask_ = add<QEMask>(QEMask::Options{.alpha = free ? 0 : darkness,
                                        .holes = {hole},
                                        .round = round,
                                        .frame = true,
                                        .passes = QEMask::Options::Passes::nothing,
                                        .arrow = true,
                                        .flyFrom = from,
                                        .tips = options_.tip});
    // Kept in a module of the game and not in this pointer, so the next pointer can let its arrow
    // fly from here.
    last = mask_->pointing();
    if (free) {
        mask_->add<Node>().pos(hole.centre()).name("guide_spot");
        // In the free style a touch that ends anywhere on the mask counts, which is why the whole
        // screen becomes the guide's rectangle below.
        mask_->onTouched(*this, [this](const Touch& touch) {
            if (touch.ended())
                hear();
        });
    } else {
        addRipple(*mask_, hole, round);
        mask_->onClipAreaTouch(*this, [this] { hear(); });
        callBackStrays(*mask_, hole, round);
    }
    const Size& screen = game_.stage.size();
    game_.scenes.getScene()->setGuideRect(free ? Rect{0, 0, screen.width, screen.height} : hole);
    // A later search, should this mask be lost, gets its full patience again.
    missing_ = still_ = 0;
    shown.raise();
}

void GuidePointer::hear()
{
    // Holding the lock is itself the sign for the next frame, and until then no second touch can
    // come in between.
    heard_ = game_.stage.lockTouch();
}

std::function<void()> GuidePointer::withdraw()
{
    const Controls::Control* control = mask_ ? game_.controls.getControlById(control_) : nullptr;
    // All that the click needs is copied before removeNow, since the function is called when this
    // pointer may be gone. The control's own handler is preferred to a tap at the centre of the
    // spot. Without a mask or a registered control, only the rectangle is cleared.
    const auto tap = [&game = game_, at = spot_.centre(), own = control ? control->onClickFunc : nullptr,
                      isThere = control != nullptr] {
        if (isThere)
            own ? own() : game.stage.tap(at);
        game.scenes.getScene()->setGuideRect({});
    };
    heard_.release();
    removeNow();
    return tap;
}

void registerGuidePointer(Features& features)
{
    features.manager<LastArrow>();
}

}
