/*
 * Lets five or ten pictures fly one after another along curves to a target, then removes itself.
 * The constructor settles the target and starts the launches, and each launch() ends in land().
 * inTheAir_ counts from the outset also the pieces still to be launched, so it reaches zero only
 * at the last landing.
 */
#include "ui/notices/harvest_view.h"

#include "game/game.h"
#include "scene/sprite.h"
#include "ui/widgets/label.h"

#include <random>

namespace vq
{

namespace
{

constexpr std::int64_t largeAmount = 1000; // above it twice as many fly
constexpr double launchGap = 0.1, flightSeconds = 0.8;
constexpr int swellTag = 4200;
constexpr std::pair<std::string_view, const char*> landingSounds[] = {
    {"G", "G_ding"}, {"I", "metal_ding_01"}, {"S", "rock_ding_01"}, {"W", "wood_ding_01"}};

}

void HarvestView::play(Game& game, Flight flight)
{
    if (BaseScene* scene = game.scenes.getScene())
        scene->addChild(std::make_unique<HarvestView>(game, std::move(flight)), SceneManager::TOP_LEVEL_1);
}

HarvestView::HarvestView(Game& game, Flight flight)
    : game_(game), flight_(std::move(flight)), inTheAir_(flight_.amount > largeAmount ? 10 : 5)
{
    const Controls::Control* place = game.controls.getControlById("purse_" + flight_.id);
    if (!place)
        place = game.controls.getControlById("btn_bag");
    // With a target given, counter_ stays empty and nothing swells.
    if (place && !flight_.to)
        counter_ = place->ctrl;
    target_ = flight_.to.value_or(counter_ ? counter_->worldOf(counter_->size().vec() * 0.5f)
                                           : Vec2{game.stage.centre().x, 0});
    if (flight_.source)
        showAmount();
    launch();
    // The first piece has left already; the schedule sends the other four or nine.
    schedule([this] { launch(); }, launchGap, inTheAir_ - 1);
}

void HarvestView::showAmount()
{
    auto& label = flight_.source->add<QELabel>(
        QELabel::Options{.size = "qe_30", .color = "grassgreen", .face = "bold", .outline = "darkbrown"});
    label.plain(fmt::format("+{}", flight_.amount)).pos(flight_.from + Vec2{0, 60});
    label.run(sequence(together(moveBy(1, {0, 80}), ease(Ease::powerIn, fadeOut(1), 3)), removal()));
}

void HarvestView::launch()
{
    // Landed pieces are only hidden, so the number of children grows with each launch and every
    // piece gets another seed, hence another curve.
    std::minstd_rand chance(static_cast<unsigned>(children().size() * 7919 + flight_.amount));
    // Between 40 and 190 to the side: the curve swings out to the left of its start and comes in
    // from the right.
    const auto aside = [&] { return Vec2{static_cast<float>(40 + chance() % 151), 0}; };
    const Vec2 start = flight_.source ? flight_.source->worldOf(flight_.from) : flight_.from;
    Sprite& piece = add<Sprite>(flight_.id + "_80_80");
    piece.pos(start).setScale(flight_.id == "G" ? 0.4f : 0.55f);
    const Vec2 out = start - aside(), in = target_ + aside();
    piece.run(
        sequence(together(ease(Ease::sineIn, bezierTo(flightSeconds, out, in, target_)), rotateBy(flightSeconds, 360)),
                 hide(), call([this] { land(); })));
}

// With ten pieces the factor climbs from 1.0 to 1.18, with five from 1.1 to 1.18. It is set back
// to 1 afterwards because other sounds share the device.
void HarvestView::land()
{
    // The purse fills: each piece rings a little higher than the one before.
    game_.device.music.setTimeFactor(1.2 - 0.02 * inTheAir_);
    for (const auto& [id, sound] : landingSounds)
        if (id == flight_.id)
            game_.device.music.playEffect(sound);
    game_.device.music.setTimeFactor(1);
    // A swell still running is left alone: its scale read halfway would be taken for the one at
    // rest, and the counter would stay too large.
    if (counter_ && !counter_->running(swellTag)) {
        const float atRest = counter_->scale().x;
        counter_->run(sequence(scaleTo(0.045, atRest * 1.2f), scaleTo(0.045, atRest)), swellTag);
    }
    if (--inTheAir_ == 0)
        removeSelf();
}

}
