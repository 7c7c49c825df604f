/*
 * Darkens the screen around a set of holes, sorts touches by whether they hit one, and leads the
 * eye to the first hole with an arrow and a text. The work starts in onEnter, which fits the mask
 * to the stage and then calls build; that draws the sheet before the arrow. pointAt is plain
 * geometry and keeps no state, so the place it returns can be handed to the next mask as flyFrom.
 * QEGuideFinger adds a moving hand to the same build.
 */
#include "ui/windows/mask.h"

#include "scene/clip.h"
#include "scene/sprite.h"
#include "scene/stage.h"
#include "ui/look.h"

namespace vq
{

namespace
{

constexpr float tapRoom = 20;
constexpr float gap = 5;      // between spot and arrow
constexpr float textGap = 20; // behind the arrow, and behind the text
constexpr float frameWidth = 3;
constexpr float holeCorner = 8;
constexpr float arrowZ = 10;
constexpr double flight = 0.3;
constexpr double beat = 0.5;
constexpr float formationAlpha = 127.5f;
constexpr Size arrowSize{70, 70};
constexpr Vec2 fingertip{0.14f, 0.95f}; // of the hand

// The way that brings a box back onto the screen; 0 where it doesn't reach off it.
Vec2 wayBack(const Rect& box, Size screen)
{
    // A box that starts at x -10 gives 10, one that ends 15 beyond the right edge gives -15. Where
    // it reaches off both edges, the two amounts are set against each other.
    return {std::max(0.0f, -box.x) - std::max(0.0f, box.right() - screen.width),
            std::max(0.0f, -box.y) - std::max(0.0f, box.top() - screen.height)};
}

ActionPtr beckon(Vec2 way)
{
    // The two moves cancel out, so the node is back at its place after each round and doesn't
    // drift.
    return forever(sequence(moveBy(beat, way), moveBy(beat, way * -1)));
}

}

Pointing pointAt(const Rect& spot, Size screen, Size arrow, Size text, std::optional<float> not_)
{
    struct Side {
        Vec2 out;
        float rotation;
    };
    std::array<Side, 4> sides{{{{0, 1}, 0}, {{-1, 0}, -90}, {{1, 0}, 90}, {{0, -1}, 180}}};
    // On equal trouble the earlier side wins, so the order here is the order of preference. For a
    // spot in the left half, the right side has to come before the left one.
    if (spot.centre().x < screen.width / 2)
        std::swap(sides[1], sides[2]);

    Pointing best;
    float leastTrouble = std::numeric_limits<float>::infinity();
    for (const auto& [out, rotation] : sides) {
        const bool upright = out.y != 0;
        const float half = (upright ? spot.height : spot.width) / 2, length = arrow.height;
        const float textLength = upright ? text.height : text.width, textAcross = upright ? text.width : text.height;
        // With an arrow 70 long and a text 60 high above the spot this is 5 + 70 + 20 + 60 + 20 =
        // 175; without a text it is 95.
        const float whole = gap + length + textGap + (textLength > 0 ? textLength + textGap : 0);
        const float across = std::max(arrow.width, textAcross);
        auto at = [&](float far) { return spot.centre() + out * (half + far); };
        const Vec2 middle = at(whole / 2);
        const Size room = upright ? Size{across, whole} : Size{whole, across};
        const Vec2 back =
            wayBack({middle.x - room.width / 2, middle.y - room.height / 2, room.width, room.height}, screen);
        // The half only settles ties: a repeated direction that fits counts 0.5 and loses to
        // another that fits with 0, but still beats a side that reaches 3 units off the screen.
        const float trouble = std::abs(back.x) + std::abs(back.y) + (rotation == not_ ? 0.5f : 0);
        if (trouble >= leastTrouble)
            continue;
        leastTrouble = trouble;
        best = {rotation, at(gap + length / 2), at(gap + length + textGap + textLength / 2), out * -10};
        // Only the text is moved back; the arrow keeps its distance to the spot.
        best.text +=
            wayBack({best.text.x - text.width / 2, best.text.y - text.height / 2, text.width, text.height}, screen);
    }
    return best;
}

QEMask::QEMask(const Options& options) : options_(options)
{
    anchor(0, 0);
    onTouch([this, tap = false](Touch& touch) mutable {
        if (touch.began()) {
            tap = true;
            using Passes = Options::Passes;
            if (options_.passes == Passes::all || (options_.passes == Passes::holes && isOnClipArea(touch.at())))
                touch.passOn();
        }
        // Once the finger has strayed further than tapRoom, this stays false until the next touch
        // begins, even if the finger comes back.
        tap = tap && !touch.cancelled() && distance(touch.at(), touch.finger.start) <= tapRoom;
        touched_.raise(touch);
        // Start and end may lie in different holes, so a drag from one spot to the other counts as
        // well.
        if (touch.ended() && isOnClipArea(touch.finger.start) && isOnClipArea(touch.at()))
            holeTouched_.raise();
        if (touch.ended() && tap)
            clicked_.raise();
        return true;
    });
}

bool QEMask::isOnClipArea(Vec2 at) const
{
    // The point comes in world units and the holes are in those of the mask, hence the conversion.
    return std::any_of(options_.holes.begin(), options_.holes.end(),
                       [&](const Rect& hole) { return hole.contains(fromWorld(at)); });
}

void QEMask::onEnter()
{
    pos(parent()->fromWorld({})).size(stage()->size());
    // Children show that build has already run; entering again then only fits the mask to the
    // stage anew.
    if (children().empty())
        build();
}

void QEMask::build()
{
    if (options_.alpha > 0)
        darken();
    if (options_.arrow && !options_.holes.empty())
        point();
}

void QEMask::darken()
{
    auto& sheet = add<Mask>().inverted(true);
    sheet.add<Box>(size(), colorOf(options_.color)).anchor(0, 0).opacity(options_.alpha);
    for (const Rect& hole : options_.holes) {
        const float longer = std::max(hole.width, hole.height);
        // A round hole of 40 by 100 becomes a box of 100 by 100 with corners of 50, which is a
        // circle.
        const Size area = options_.round ? Size{longer, longer} : Size{hole.width, hole.height};
        const float corner = options_.round ? longer / 2 : holeCorner;
        sheet.shapes().add<Box>(area, Color(), corner).pos(hole.centre());
        if (options_.frame)
            add<Box>(area, Color(0, 0, 0, 0), corner).border(colorOf("artgold"), frameWidth).pos(hole.centre());
    }
}

void QEMask::point()
{
    Node* hint = nullptr;
    if (!options_.tips.empty()) {
        hint = &add<Sprite>("tip");
        // Up to three lines, none of them much wider than it has to be.
        QELabel text(TextOptions{.text = options_.tips});
        // The text is first measured on a single line. One 250 wide stays so, one 800 wide wraps
        // at 300, and one 1200 wide at 420, where the extra 20 makes up for uneven line ends.
        const float width = text.textSize().width;
        const float wrap = width <= 300 ? 0 : width <= 900 ? 300 : width / 3 + 20;
        auto& label = hint->add<QELabel>(TextOptions{.text = options_.tips, .wrap = wrap, .align = "left"});
        hint->size(label.size().width + 32, label.size().height + 28).z(arrowZ);
        label.pos(hint->size().width / 2, hint->size().height / 2);
    }
    const std::optional<Pointing>& before = options_.flyFrom;
    pointing_ = pointAt(options_.holes.front(), size(), arrowSize, hint ? hint->size() : Size(),
                        before ? std::optional(before->rotation) : std::nullopt);
    Node& arrow = add<Sprite>("guide_arrow").z(arrowZ);
    if (before) {
        arrow.pos(before->arrow).rotation(before->rotation);
        // The beckoning moves are relative, so they may start only when the flight has reached its
        // end.
        arrow.run(sequence(together(moveTo(flight, pointing_->arrow), rotateTo(flight, pointing_->rotation)),
                           beckon(pointing_->bob)));
    } else {
        arrow.pos(pointing_->arrow).rotation(pointing_->rotation).run(beckon(pointing_->bob));
    }
    if (hint)
        hint->pos(pointing_->text).run(beckon(pointing_->bob));
}

QEGuideFinger::QEGuideFinger(const Rect& from, const Rect& to)
    : QEMask({.alpha = formationAlpha, .holes = {from, to}, .frame = true}), from_(from.centre()), to_(to.centre())
{
}

void QEGuideFinger::build()
{
    QEMask::build();
    // The anchor lies on the tip of the finger, so that the tip and not the middle of the picture
    // meets the spot.
    Node& finger = add<Sprite>("hand").anchor(fingertip);
    // Each round leaves the hand shrunk, faded and at the far spot, so all three are set back
    // before the next.
    auto start = [&finger, at = from_] { finger.pos(at).setScale(1).opacity(255); };
    finger.run(forever(sequence(call(start), scaleTo(0.5, 0.8f), moveTo(1, to_), fadeOut(0.5))));
}

}
