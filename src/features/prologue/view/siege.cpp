/*
 * Lays night, fires and an attacking army over the city's map. The constructor sets the scene from
 * the besieger table; startAttack() and Boom() then set the troops and the catapults going. The
 * figures are children of the map, while night, glows, fires and missiles belong to the siege and
 * lie above them. Archers, mages and catapults repeat one loop of winding up, releasing and
 * waiting, and a catapult's hit raises stoneLanded.
 */
#include "prologue/view/siege.h"

#include "city/view/map/prologue_march.h"
#include "city/view/map/valley.h"
#include "city/view/map/walkers.h"
#include "game/game.h"
#include "scene/particles.h"

namespace vq
{

namespace
{

using Role = BesiegerRow::Role;

constexpr int aboveTheTown = 900, aboveAll = 200000;
constexpr Color moonlight = rgb(0x929cec), lamplight = rgb(0x8c5c28), firelight = rgb(0x84300c),
                torchlight = rgb(0x3c2812);
constexpr float arrowSpeed = 600, stoneSpeed = 1000;
constexpr double runSeconds = 1, reloading = 2;

Vec2 vec(StoryPair pair)
{
    return {pair[0], pair[1]};
}

// An arc whose control point stands `height` times the way's width above the start. What flies tips over on it.
ActionPtr flight(Node& missile, Vec2 to, float speed, float height)
{
    const Vec2 from = missile.pos();
    const float distance = (to - from).length();
    const Vec2 peak{(from.x + to.x) / 2, from.y + std::abs(from.x - to.x) * height};
    missile.rotation(std::clamp(45 * distance / 640, 25.0f, 45.0f) + 20);
    return together(bezierTo(distance / speed, from, peak, to), rotateTo(distance / speed, -20));
}

}

Siege::Siege(Game& game, Node& map, bool army)
    : game_(game), map_(map), kit_(game.device.tables), effects_(add<EffectLayer>())
{
    z(aboveAll);
    fallNight();
    for (const auto& [id, row] : game.device.tables.get<BesiegerRow>())
        if (row.role == Role::burns)
            burn(vec(row.at), row.scale);
        else if (army)
            addGroup(row);
}

void Siege::fallNight()
{
    constexpr float lampHeight = 52;
    // The sheet multiplies what lies below it, map and figures alike. At -2 it is under the
    // siege's own glows and fires, so they keep their brightness. Twice the map's size leaves half
    // a map of night beyond each edge.
    add<Sprite>("plain")
        .blend(Blend::multiply)
        .size(2 * cityMapSize.width, 2 * cityMapSize.height)
        .pos(cityMapSize.vec() * 0.5f)
        .color(moonlight)
        .z(-2);
    for (const IsoPlace& lamp : game_.device.tables.get<SceneryRow>().at("avenue_lamps").at)
        shine(isoPoint(lamp) + Vec2{0, lampHeight}, 130, lamplight);
}

void Siege::shine(Vec2 at, float width, Color colour)
{
    add<Sprite>("glow").glowing(true).size(width, width * 0.75f).pos(at).color(colour).z(-1);
}

void Siege::burn(Vec2 at, float scale)
{
    shine(at, 360 * scale, firelight);
    addFire(add<Node>().pos(at).setScale(scale), {});
}

void Siege::addGroup(const BesiegerRow& row)
{
    // Later calls keep references to the groups, so the vector may grow only here, while the siege
    // is being built.
    Group& group = groups_.emplace_back(row);
    shine(vec(row.at) + Vec2{0, 40}, 420, torchlight);
    // With a spacing the row is a block of 3 by 3, else a single figure. The cast below relies on
    // the block having no children but figures.
    if (row.spacing) {
        Node& block = addEnemyFormation(map_, row.model, 3, 3, vec(*row.spacing));
        block.pos(vec(row.at)).z(row.role == Role::storms ? aboveTheTown : getZorderByPosY(row.at[1] - 60));
        for (const auto& child : block.children())
            group.figures.push_back(&static_cast<Figure&>(*child));
    } else {
        Figure& one = map_.add<Figure>(row.model);
        if (row.role == Role::hurls)
            one.face(Facing::back, true);
        one.pos(vec(row.at)).z(getZorderByPosY(row.at[1] - 60));
        group.figures.push_back(&one);
    }
    // Each figure starts 0.37 further into its movement than the one before, so a block doesn't
    // move as one.
    for (double phase = 0; Figure * figure : group.figures)
        figure->skip(phase += 0.37).setScale(row.scale);
}

void Siege::startAttack()
{
    // Catapults are left out, as they wait for Boom(). Those who shoot or cast begin 0.11 apart,
    // the ninth at 0.99, and their row's delay isn't used.
    for (const Group& group : groups_) {
        const Role role = group.row.role;
        if (role == Role::storms || role == Role::marches)
            performWithDelay([this, &group] { advance(group); }, group.row.delay);
        else if (role == Role::stands)
            group.figures.front()->loop("cheer");
        else if (role != Role::hurls)
            for (double delay = 0; Figure * figure : group.figures)
                shootForEver(*figure, group.row, delay += 0.11);
    }
}

void Siege::advance(const Group& group)
{
    // The hold stops the looped steps when it is released at the end of the run. Without a sound
    // it stays empty.
    Hold tramping;
    if (!group.row.sound.empty()) {
        Sound steps = game_.device.music.playEffect(group.row.sound);
        steps.loop();
        tramping = Hold([steps]() mutable { steps.stop(); });
    }
    const char* afterwards = group.row.role == Role::storms ? "attack" : "stand";
    // The run takes one second however long the way is. Afterwards the place decides where the
    // next movement starts, so the figures don't fall into step: x 970 skips 20.
    for (Figure* figure : group.figures)
        figure->loop("run").run(sequence(moveBy(runSeconds, vec(group.row.way)), call([=]() mutable {
                                             tramping.release();
                                             figure->loop(afterwards).skip(figure->pos().x / 97 + 10);
                                         })));
}

// Call it once, for a second call would add a second loop of shots to the same catapults.
void Siege::Boom()
{
    for (const Group& group : groups_)
        if (group.row.role == Role::hurls)
            shootForEver(group.figures.front()->loop("run"), group.row, group.row.delay);
}

void Siege::shootForEver(Figure& figure, const BesiegerRow& row, double firstDelay)
{
    const bool hurls = row.role == Role::hurls;
    // The moment in the blow when the missile leaves: about 0.67 seconds for a catapult, 0.5 for a
    // mage, the blow's end for an archer.
    const double blow = figure.lengthOf("attack"), release = hurls ? 16 / 24.0 : row.role == Role::casts ? 0.5 : blow;
    const auto windUp = [this, &figure, &row] {
        figure.play("attack", [&figure] { figure.loop("stand"); });
        if (!row.sound.empty())
            game_.device.music.playEffect(row.sound);
    };
    const auto begin = [=, this, &figure, &row] {
        // The wait fills up the blow, and a catapult reloads as well: a blow of 1.5 makes a round
        // of 0.67 + 0.83 + 2 = 3.5 seconds. If the blow is shorter than the release, the wait is 0
        // rather than negative.
        figure.run(forever(sequence(call(windUp), wait(release), call([this, &figure, &row] { shoot(figure, row); }),
                                    wait(std::max(0.0, blow - release) + (hurls ? reloading : 0)))));
    };
    figure.performWithDelay(begin, firstDelay);
}

void Siege::shoot(const Figure& figure, const BesiegerRow& row)
{
    // A figure in a block has its position within the block, so the way to the map's coordinates
    // leads through the world's.
    const Vec2 feet = map_.fromWorld(figure.worldPos());
    const Vec2 from = feet + (row.role == Role::hurls ? Vec2{-80, 215} : Vec2{-20, 55});
    // Mages aim at one spot and keep 0.3 of their distance from the group's middle: who stands 100
    // to the left hits 30 to the left. Arrows and stones fly parallel.
    if (row.role == Role::casts)
        magicEffect(from, vec(row.at) + vec(row.way) + (feet - vec(row.at)) * 0.3f);
    else if (row.role == Role::shoots)
        arrowEffect(from, from + vec(row.way));
    else
        catapultEffect(from, from + vec(row.way));
}

void Siege::magicEffect(Vec2 from, Vec2 to)
{
    constexpr float seconds = 0.8f;
    effects_.play(
        {.effect = &kit_.get({"orb", "frost", "shard", 0.6f}), .at = from, .lasts = seconds, .way = to - from});
    // A negative age delays the burst until the orb has arrived.
    effects_.play({.effect = &kit_.get({"pop", "frost"}), .at = to, .age = -seconds});
}

void Siege::arrowEffect(Vec2 from, Vec2 to)
{
    Node& arrow = add<Sprite>("fx_arrow").setScale(-1, 1).pos(from);
    arrow.run(sequence(flight(arrow, to, arrowSpeed, 0.5f), removal()));
}

void Siege::catapultEffect(Vec2 from, Vec2 to)
{
    game_.device.music.playEffect("catapult_2");
    Node& stone = add<Node>().name("stone").pos(from).setScale(0.25f);
    stone.add<Sprite>("glow").glowing(true).size(420, 320).color(firelight);
    stone.add<Particles>("siege_smoke");
    stone.add<Particles>("siege_trail");
    stone.add<Sprite>("StoneFire").run(forever(rotateBy(0.7, -360)));
    // This has to match the time that flight() works out, for size and path run side by side. A
    // way of 800 takes 0.8 seconds: the stone grows for 0.64 and shrinks for 0.16.
    const double seconds = (to - from).length() / stoneSpeed;
    const auto land = [this, to] {
        game_.device.music.playEffect("catapult_3");
        effects_.play({.effect = &kit_.get({"blast", "fire", "stone", 2}), .at = to});
        // The flames follow the blast after 0.15 seconds.
        effects_.play({.effect = &kit_.get({"flames", "fire", "flame", 1.4f}), .at = to, .age = -0.15f});
        stoneLanded.raise();
    };
    stone.run(sequence(scaleTo(0.8 * seconds, 1), scaleTo(0.2 * seconds, 0.75f)));
    stone.run(sequence(flight(stone, to, stoneSpeed, 1), call(land), removal()));
}

}
