/*
 * Draws the giant and his beasts on the map, and the map in small. A BossThing keeps its own copy
 * of what the server told, which setHealth changes and stand shows. The small map takes the lords'
 * dots and the player's mark from the big map anew each frame, while the bosses' markers change
 * when initBoss or updateBoss is called.
 */
#include "world_boss/view/boss_things.h"

#include "core/chance.h"
#include "game/game.h"
#include "scene/figure.h"
#include "scene/gpu/filters.h"
#include "ui/widgets/label.h"
#include "world_boss/rules/world_boss.h"

namespace vq
{

namespace
{

constexpr float giantScale = 1.25f, beastScale = 1.25f; // of a figure for windows, and of one for fights

std::string figureOf(Tables& tables, const BossOnMap& boss)
{
    const std::string model = (boss.isGiant() ? "large_M" : "M") + creatureOf(tables, boss.BossId);
    return Figure::exists(model) ? model : "default_hero";
}

Rect tapAreaOf(const BossOnMap& boss)
{
    return boss.isGiant() ? Rect{-140, -20, 280, 380} : Rect{-70, -10, 140, 190};
}

}

// The tap event carries the id under "boss", the key by which the scene reads whom to strike.
BossThing::BossThing(Game& its, const BossOnMap& told)
    : MapObject(its,
                {.picture = figureOf(its.device.tables, told),
                 .tapArea = tapAreaOf(told),
                 .event = EVENT_ON_CLICK,
                 .field = "boss",
                 .outlined = true},
                told.BossId),
      isGiant(told.isGiant()), told_(told)
{
    name("boss_" + told.BossId);
    body().setScale(isGiant ? giantScale : beastScale);
    drawnWith(Pass::shadows).add<Sprite>("common_actor_shadow").setScale(isGiant ? 5 : 1.8f);
    Node& signs = drawnWith(Pass::signs);
    signs.add<QELabel>(nameStyle(isGiant ? "gold" : "ricewhite")).tr("boss_name_" + told.BossId).pos(0, height() + 34);
    bar_ = &signs.add<QEProgressBar>(QEProgressBar::Options{.color = "red"});
    bar_->size(140, 14).pos(0, height() + 14);
    bar_->label().visible(false);
    stand();
}

float BossThing::height()
{
    // The figure's top point is measured before scaling. A body that is no figure counts as 130,
    // so 162.5 after scaling, which puts the bar at 176.5 and the name at 196.5.
    const auto* figure = dynamic_cast<const Figure*>(&body());
    return (figure ? figure->point("top").y : 130) * (isGiant ? giantScale : beastScale);
}

void BossThing::stand()
{
    visible(told_.BossHp > 0);
    bar_->updateScale(told_.BossHpMax > 0 ? float(told_.BossHp) / float(told_.BossHpMax) : 0);
}

void BossThing::setHealth(int health)
{
    // Only the step from above 0 to 0 or less is a fall: 5 to 0 plays it, while 0 to 0 goes to
    // stand, which hides the thing at once.
    const bool falls = std::exchange(told_.BossHp, health) > 0 && health <= 0;
    auto* figure = dynamic_cast<Figure*>(&body());
    if (!falls || !figure)
        return stand();
    bar_->updateScale(0);
    // Opacity is put back once he is hidden, so that stand can show him again if his health
    // returns.
    const auto fade = [this] { run(sequence(fadeOut(0.6), call([this] { opacity(255).visible(false); }))); };
    if (figure->has("dead"))
        figure->play("dead", fade);
    else
        fade();
}

void BossThing::shield(bool on)
{
    if (shield_ && !on)
        shield_->run(sequence(together(scaleTo(0.5, 1.6f), fadeOut(0.5)), removal()));
    // The handle is dropped while the old dome still bursts, so a new one can be raised meanwhile.
    // A call that changes nothing does nothing, which matters because the scene repeats it after
    // each health update.
    if (!on || shield_) {
        if (!on)
            shield_ = {};
        return;
    }
    Node& dome = add<Sprite>("boss_shield").glowing(true).color(rgb(0x70b8ff)).z(90);
    dome.size(height() * 1.15f, height() * 1.1f).pos(0, height() * 0.48f);
    dome.run(forever(sequence(fadeTo(1.2, 120), fadeTo(1.2, 230))));
    shield_ = dome;
}

void BossThing::showHit(const std::string& who, int harm)
{
    constexpr double seconds = 1;
    // Words and slash are nodes of their own that remove themselves, after 1 second and after 0.3,
    // so hits in quick succession can overlap.
    Node& words = drawnWith(Pass::signs).add<QELabel>(nameStyle("lightred")).plain(tr("WB_tips22", who, harm));
    words.pos(anyFrom(-40, 70), height() * 0.6f)
        .run(sequence(together(moveBy(seconds, {0, 100}), scaleTo(seconds, 0.8f), fadeTo(seconds, 128)), removal()));
    Node& slash = add<Sprite>("boss_slash").glowing(true).pos(anyFrom(-30, 30), height() * 0.5f).z(95);
    slash.rotation(float(anyFrom(0, 360)))
        .setScale(0.5f)
        .run(sequence(together(ease(Ease::sineOut, scaleTo(0.25, isGiant ? 1.5f : 1)), fadeOut(0.3)), removal()));
}

WorldBossMapView::WorldBossMapView(WalkingMap& map) : map_(map), own_(add<Sprite>("WorldBossPlayer").z(3))
{
    Node& back = add<Sprite>("WorldBossMiniMap").anchor(0, 0).z(-1);
    // placeOf scales by this size, so it must be set before the first frame.
    size(back.size());
    onFrame([this](float) { showLords(); });
}

Vec2 WorldBossMapView::placeOf(Vec2 onMap) const
{
    const MapInfo& info = map_.grid.info();
    // Each axis is scaled by itself: with a map 4000 wide and a picture 200 wide, x 1000 becomes
    // 50.
    return {onMap.x * size().width / float(info.gridWidth), onMap.y * size().height / float(info.gridHeight)};
}

// They stand where the map has them, so a dot walks as its lord does, and goes with him.
void WorldBossMapView::showLords()
{
    std::size_t next = 0;
    map_.crowd.each([&](const CamelotActor& lord) {
        // Dots are kept and reused: after 5 lords, a crowd of 3 moves three dots and hides two.
        if (next == dots_.size())
            dots_.push_back(&add<Sprite>("WorldBoss_Actor").z(1));
        dots_[next++]->pos(placeOf(lord.pos())).visible(true);
    });
    for (; next < dots_.size(); ++next)
        dots_[next]->visible(false);
    const CamelotActor* lord = map_.getLordActor();
    own_.visible(lord != nullptr);
    if (lord)
        own_.pos(placeOf(lord->pos()));
}

void WorldBossMapView::initBoss(const std::string& kind, Vec2 at, bool isGiant)
{
    if (!bosses_.contains(kind)) {
        bosses_[kind] = &add<Sprite>(isGiant ? "WorldBigBoss" : "WorldSmallBoss").z(2).name("mini_" + kind);
        bosses_[kind]->touchMargin(8).onClick([this, at](const Touch&) { map_.playerRunTo(map_.pixel2Grid(at)); });
    }
    bosses_[kind]->pos(placeOf(at));
}

void WorldBossMapView::updateBoss(const std::string& kind, bool grey)
{
    if (const auto boss = bosses_.find(kind); boss != bosses_.end())
        boss->second->filter(grey ? greyFilter() : Filter());
}

}
