/*
 * Builds what stands and walks on the war field by hanging sprites and labels on the drawing
 * passes of each map object. A lord's state comes in through show(), which recolours and resizes
 * what the constructor made and then calls placeLabels(), because the flag and the guild's name
 * decide where things go. The countdown of his safety and the ring of a capture are made only
 * while they are needed and held weakly, so whether they exist is itself the state. Towers are
 * repainted only when their group changes; blessings, guards and exits are finished once
 * constructed.
 */
#include "guild_war/view/war_things.h"

#include "hub/view/things.h"
#include "ui/widgets/countdown.h"

namespace vq
{

namespace
{

constexpr Size barSize{84, 9};
constexpr float ringHeight = 70; // above his name

Node& addSign(MapThing& thing, float height, std::string_view words)
{
    Node& plate = thing.drawnWith(MapThing::Pass::signs).add<Node>().pos(0, height);
    auto& label = plate.add<QELabel>(nameStyle("ricewhite"));
    label.setString(words);
    return plate;
}

// The two moves are relative and cancel each other, up 8 and down 8 in 1.8 seconds, so the picture
// doesn't drift however long it runs.
ActionPtr hover()
{
    return forever(sequence(ease(Ease::sineInOut, moveBy(0.9, {0, 8})), ease(Ease::sineInOut, moveBy(0.9, {0, -8}))));
}

// Empty both for a lord without a flag and for a flag that has no picture, so show() needs only
// one test to hide the sprite.
std::string flagOf(const std::string& id)
{
    const std::string own = "flag_big_" + id;
    return !id.empty() && Pictures::current().has(own) ? own : "";
}

}

Color warColour(int group)
{
    // Index 0 is white. A negative group is clamped to it, and one above warGroups gets the last
    // group's colour. at() would throw if warGroups grew beyond 4, so a new group needs a colour
    // here.
    constexpr std::array colours{0xffffffu, 0xbb0303u, 0xb19201u, 0x01a6c9u, 0x09ac01u};
    return rgb(colours.at(std::size_t(std::clamp(group, 0, warGroups))));
}

Color lightWarColour(int group)
{
    // Goes 9/20 of the way to white in whole numbers: 187 becomes 187 + 68 * 9 / 20 = 217, and 255
    // stays 255.
    const auto lift = [](std::uint8_t part) { return std::uint8_t(part + (255 - part) * 9 / 20); };
    const Color colour = warColour(group);
    return {lift(colour.r), lift(colour.g), lift(colour.b), 255};
}

GuildWarActor::GuildWarActor(Game& its, const ActorOptions& options)
    : CamelotActor(its, options), game_(its), bar_(drawnWith(Pass::marks).add<Sprite>("plain").size(barSize)),
      health_(bar_.add<Sprite>("plain").anchor(0, 0.5f)),
      guild_(drawnWith(isPlayer ? Pass::signs : Pass::names).add<QELabel>(nameStyle("ricewhite"))),
      flag_(drawnWith(Pass::titles).add<Sprite>()), blessings_(drawnWith(Pass::marks).add<Node>())
{
    bar_.color(rgb(0x2a1a10));
    health_.pos(1.5f, barSize.height / 2);
    flag_.setScale(0.2f);
    // Called here because a virtual call made while the base class is being constructed wouldn't
    // reach this override.
    placeLabels();
}

void GuildWarActor::placeLabels()
{
    // The base has to place the name first. Its height is read below and then raised by 18 to make
    // room for the bar; without a fresh start, each further call would lift everything by another
    // 18.
    CamelotActor::placeLabels();
    constexpr float line = 22;
    const float height = nameLabel().pos().y;
    bar_.pos(0, height);
    nameLabel().pos(0, height + 18);
    // With a flag, the guild's name moves 12 to the right and the flag goes 16 beyond its left
    // edge. For a name 80 wide that is 12 - 40 - 16 = -44. The flag reads the name's position, so
    // the name is placed first.
    guild_.pos(flag_.visible() ? 12 : 0, height + 18 + line);
    flag_.pos(guild_.pos().x - guild_.size().width / 2 - 16, guild_.pos().y);
    blessings_.pos(0, height + 18 + 2 * line + 12);
    if (ring_)
        ring_->pos(0, height + ringHeight);
}

void GuildWarActor::show(const WarField::Lord& lord, int group)
{
    const Color colour = lightWarColour(group);
    nameLabel().color(colour);
    guild_.plain(lord.g).color(colour);
    const std::string flag = flagOf(lord.flag);
    if (flag_.visible(!flag.empty()).visible())
        flag_.picture(flag);
    // Health is a percentage, clamped so that the bar can't leave its frame. At 40 it is 81 * 0.4
    // = 32.4 wide and yellow. Exactly 50 is still yellow, and exactly 25 is red.
    const float left = float(std::clamp(lord.hp, 0, 100)) / 100;
    health_.size((barSize.width - 3) * left, barSize.height - 3)
        .color(rgb(left > 0.5f    ? 0x6cc733
                   : left > 0.25f ? 0xfcb92a
                                  : 0xe74a35));
    setDead(lord.isDead());
    showBlessings(lord.blessings);
    // A dead lord is given 0, a time long past, which takes the countdown away.
    showSafety(lord.isDead() ? 0 : lord.safeUntil);
    placeLabels();
}

// A blessing that has no sign above him has no effect on his pace either.
void GuildWarActor::showBlessings(const std::set<std::string>& ids)
{
    // The new set is stored and the old one compared with it, so icons and pace are redone only
    // when the blessings have changed.
    if (std::exchange(worn_, ids) == ids)
        return;
    blessings_.removeAllChildren();
    float pace = 1, heads = 0;
    for (const std::string& id : ids) {
        const WarBuff* buff = game_.device.tables.get<WarBuff>().find(id);
        if (!buff || buff->display == WarBuff::Display::none)
            continue;
        // The shares add up rather than multiply: 0.2 and 0.1 make a pace of 1.3.
        pace += float(buff->of("speed_lord"));
        blessings_.add<Sprite>(id).setScale(0.45f).pos(heads++ * 32, 0);
    }
    // The row was laid out from 0 to the right and is now centred: three icons at 0, 32 and 64
    // move by 32 to -32, 0 and 32.
    for (const auto& icon : blessings_.children())
        icon->pos(icon->pos().x - (heads - 1) * 16, 0);
    setPace(pace);
}

void GuildWarActor::showSafety(double until)
{
    if (safety_)
        safety_->removeNow();
    if (until <= game_.serverTime.now())
        return;
    auto& words = drawnWith(isPlayer ? Pass::signs : Pass::names).add<QECountdown>(nameStyle("grassgreen"));
    words.pos(0, -14);
    // Rounded up, so 2.3 seconds left read as 3, and 0 isn't shown while time remains.
    words.setWords("allianceBattle_tips40").format([](double left) { return std::to_string(int(std::ceil(left))); });
    words.until(game_.serverTime, until, [&words] { words.removeSelf(); });
    safety_ = words;
}

void GuildWarActor::showSeizing(std::optional<double> since, double seconds)
{
    // Nothing to do if the ring is there and wanted, or neither. A running ring therefore keeps
    // the start and duration it was made with until it is ended with none.
    if (bool(ring_) == since.has_value())
        return;
    // Ring and blessings sit at almost the same height, 70 and 74 above the bar, so only one of
    // them is shown.
    blessings_.visible(!since);
    if (!since)
        return ring_->removeNow();
    Node& ring = drawnWith(Pass::marks).add<Sprite>("war_ring_back");
    ring_ = ring;
    auto& filling = ring.add<Progress>("war_ring", Progress::Fill::clockwise);
    filling.pos(ring.size().vec() * 0.5f);
    auto& percent = ring.add<QELabel>(TextOptions{.size = "qe_16", .face = "bold", .outline = "darkbrown"});
    percent.pos(filling.pos());
    // The label and the filling are children of the ring that owns this callback, so the
    // references last as long as it does. 12 seconds of 30 give 40 percent; a duration of 0 is
    // full at once. Starting `shown` at -1 makes the first frame write its text, even for 0.
    ring.onFrame([this, &filling, &percent, since = *since, seconds, shown = -1](float) mutable {
        const double part = seconds > 0 ? (game_.serverTime.now() - since) / seconds : 1;
        const int now = std::clamp(int(part * 100), 0, 100);
        filling.percent(float(now));
        if (std::exchange(shown, now) != now)
            percent.plain(inPercent(now));
    });
    placeLabels();
}

std::string GuildTower::pictureOf(int tower, int group)
{
    return fmt::format("{}_{}", isScoreTower(tower) ? "GuildTower" : "Watchtower", group);
}

GuildTower::GuildTower(Game& its, int tower, int group)
    : MapObject(its,
                {.tapArea = isScoreTower(tower) ? Rect{-78, 0, 156, 375} : Rect{-60, 0, 120, 200},
                 .event = EVENT_ON_CLICK,
                 .field = "tower"},
                tower),
      group_(group), walls_(body().add<Sprite>(pictureOf(tower, group)))
{
    name(fmt::format("tower_{}", tower));
    walls_.anchor(0.5f, 0.15f);
    addSign(*this, isScoreTower(tower) ? 350 : 224, fmt::format("tower_name_{}", tower));
}

void GuildTower::updateGid(int group)
{
    // Calls with an unchanged group are free and don't start the little bounce again.
    if (std::exchange(group_, group) == group)
        return;
    walls_.picture(pictureOf(id.get<int>(), group));
    walls_.run(sequence(scaleTo(0.1, 1.04f, 0.94f), ease(Ease::backOut, scaleTo(0.35, 1))));
}

GuildWarBuff::GuildWarBuff(Game& its, int place, const std::string& id)
    : MapObject(its, {.tapArea = {-82, -40, 165, 160}, .event = EVENT_ON_CLICK, .field = "buff"}, place)
{
    name(fmt::format("blessing_{}", place));
    drawnWith(Pass::shadows).add<Sprite>("common_actor_shadow");
    body().add<Sprite>("glow").glowing(true).pos(0, 46).size(170, 150).color(rgb(0xffc040));
    // Only the blessing itself hovers; its shadow and glow stay where they are.
    body().add<Sprite>(id).pos(0, 46).run(hover());
}

// Empty for a guard that the tables lack. He can still be fought.
static std::string creatureOf(Game& game, const std::string& guard)
{
    const WarGuard* row = game.device.tables.get<WarGuard>().find(guard);
    return row ? row->boss_id : "";
}

// Without a creature he has neither picture nor sign, but his shadow and tap area remain.
GuildWarNPC::GuildWarNPC(Game& its, int place, const std::string& id)
    : MapObject(its,
                {.picture = creatureOf(its, id).empty() ? "" : "M" + creatureOf(its, id),
                 .tapArea = {-82, -25, 165, 150}, // whatever lies behind it can be tapped, too
                 .event = EVENT_ON_CLICK,
                 .field = "npc"},
                place)
{
    name(fmt::format("guard_{}", place));
    drawnWith(Pass::shadows).add<Sprite>("common_actor_shadow").setScale(1.4f);
    if (const std::string creature = creatureOf(its, id); !creature.empty())
        addSign(*this, 168, "creeps_name_" + creature);
}

GuildWarPortal::GuildWarPortal(Game& its, int group)
    : MapObject(its, {.tapArea = {-82, -80, 165, 200}, .event = EVENT_ON_CLICK, .field = "portal"}, group)
{
    name(fmt::format("exit_{}", group));
    addPortalLight(body(), "chuansongzhen_1", warColour(group));
}

}
