/*
 * Builds and animates a fan of buttons around a point of the map and keeps it at a fixed size on
 * the screen while the map zooms. The ring must have a parent before appear() is called, because
 * its scale comes from the parent's. A click runs the entry's callback first and then either keeps
 * the ring or raises `used`; stays_ carries that choice on to isForsaken().
 */
#include "city/view/map/ring.h"

#include "game/game.h"
#include "ui/widgets/button.h"

namespace vq
{

namespace
{

constexpr double appearing = 0.2, buttonGap = 0.01;
constexpr float spacing = 122, buttonReach = 60;
constexpr float seenScale = 0.9f; // on the screen

}

BuildControlView::BuildControlView(Game& game, const std::string& kind, float nameHeight,
                                   std::vector<RingEntry> entries)
    : game_(game), kind_(kind), nameHeight_(nameHeight), entries_(std::move(entries)), name_(add<Node>())
{
    name("ring");
    onFrame([this](float) { suitMap(); });
}

// The outer ones stand higher, along the plot's two front edges.
Vec2 BuildControlView::placeOf(std::size_t index) const
{
    // Counts from the middle of the fan: three entries give -1, 0, 1 and so x = -122, 0, 122 with
    // heights 30, -24, 30. With four, ±0.5 and ±1.5 are cut to 0 and 1. From 2 outwards the height
    // stays 110. There must be an entry, which holds for the callers as they loop over entries_.
    const float aside = static_cast<float>(index) - static_cast<float>(entries_.size() - 1) / 2;
    constexpr float heights[] = {-24, 30, 110};
    return {aside * spacing, heights[std::min(static_cast<int>(std::abs(aside)), 2)]};
}

std::vector<Rect> BuildControlView::buttons() const
{
    std::vector<Rect> places;
    for (std::size_t i = 0; i < entries_.size(); ++i) {
        // On the screen neighbours are 122 * 0.9 = 109.8 apart and reach 54 from their middles, so
        // they do not overlap.
        const Vec2 middle = placeOf(i) * seenScale;
        places.push_back(Rect{middle.x, middle.y}.grownBy(buttonReach * seenScale));
    }
    return places;
}

bool BuildControlView::covers(Vec2 world) const
{
    return std::ranges::any_of(children(), [world](const auto& button) { return button->containsWorld(world); });
}

// All of it is as large on the screen however near the map is, and the name stands above the roof.
void BuildControlView::suitMap()
{
    // At a map scale of 0.5 the ring gets 1.8, which is 0.9 on the screen. The name's height is in
    // map units, so it is divided by the scale just set: 180 becomes 100 here. Swapping the two
    // lines would use the scale of the frame before.
    setScale(seenScale / parent()->scale().x);
    name_.pos(0, nameHeight_ / scale().x);
}

void BuildControlView::appear()
{
    suitMap();
    showBuildName();
    for (std::size_t i = 0; i < entries_.size(); ++i) {
        Node& button = addButton(i);
        // Runs after the button's animation, so the guide learns of a button that already stands
        // in its place. The first one is known as both btn_enter_summon_1 and btn_enter_build_1.
        const auto tellGuide = [this, &button, i] {
            for (const char* prefix : {"btn_enter_summon_", "btn_enter_build_"})
                game_.controls.registerControlID(prefix + std::to_string(i + 1), {.ctrl = &button});
        };
        button.pos(placeOf(i) + Vec2{0, 50}).setScale(0).opacity(0);
        button.run(sequence(
            wait(buttonGap * static_cast<double>(i)),
            together(ease(Ease::backOut, scaleTo(appearing, 1)), moveTo(appearing, placeOf(i)), fadeIn(appearing)),
            call(tellGuide)));
    }
}

Node& BuildControlView::addButton(std::size_t index)
{
    const RingEntry& entry = entries_[index];
    auto& button = add<QEButton>(QEButton::Options{.image = "icon_frame_bg", .margin = 4});
    button.name(entry.name);
    // The callback may destroy the ring, so the members are touched only if the weak reference
    // still holds. The entry is a copy for the button's own use.
    button.onClicked([this, entry] {
        const Weak<BuildControlView> self(this);
        entry.callback();
        if (!self)
            return;
        stays_ = entry.keepsRing;
        if (!stays_)
            used.raise();
    });
    const Vec2 middle{50, 52};
    if (entry.blink) {
        Node& halo = button.add<Sprite>("building_circle").name("halo").pos(middle).opacity(0);
        halo.run(forever(sequence(fadeIn(0.5), fadeOut(0.5))));
    }
    button.add<Sprite>(entry.picture).size(68, 68).pos(middle + Vec2{0, 3});
    button
        .add<QELabel>(QELabel::Options{.text = entry.text,
                                       .size = "qe_22",
                                       .face = "bold",
                                       .outline = "darkbrown",
                                       .outlineWidth = 2.5f,
                                       .shrink = 114})
        .pos(middle.x, 10);
    return button;
}

void BuildControlView::showBuildName()
{
    // The label comes first because the plate takes its width from the measured text.
    auto& label = name_.add<QELabel>(
        QELabel::Options{.text = "build_name_" + kind_, .size = "qe_25", .face = "bold", .outline = "darkbrown"});
    label.opacity(0).run(fadeIn(appearing));
    Node& plate = name_.add<Sprite>("toast").size(label.textSize().width + 70, 46).z(-1);
    plate.setScale(0, 1).run(scaleTo(appearing, 1));
}

bool BuildControlView::isForsaken() const
{
    return !stays_ && game_.scenes.getScene()->views.top() != nullptr;
}

bool BuildControlView::offers(const std::vector<RingEntry>& entries) const
{
    // Order, names and blinking decide; a changed picture, text or callback alone still counts as
    // the same offer.
    return std::ranges::equal(entries_, entries, [](const RingEntry& a, const RingEntry& b) {
        return a.name == b.name && a.blink == b.blink;
    });
}

}
