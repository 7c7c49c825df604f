/*
 * Turns rows of effect data into moving pictures. The kit gathers a row's parts, and those of the
 * rows it names, into one effect for each distinct look. A layer ages its running shows, drops
 * those that are over and paints the rest. Painting works out every copy's place, size and colour
 * from the show's age and a seed, so nothing is stored for a copy, and the same age always gives
 * the same picture.
 */
#include "battle/view/effect_kit.h"

#include "core/log.h"
#include "ui/look.h"

#include <numbers>

namespace vq
{

namespace
{

constexpr float fullTurn = 2 * std::numbers::pi_v<float>, degree = fullTurn / 360;
constexpr float groundSquash = 0.5f;

Vec2 vec(EffectPart::Pair pair)
{
    return {pair[0], pair[1]};
}

// Where a list of values has come after a part of the way through all of them.
float along(const std::vector<float>& values, float part)
{
    // No values count as 1, and a single one holds throughout. For 0, 1, 0 a part of 0.75 lies at
    // place 1.5 and gives 0.5. The cap on the index lets a part of 1 reach the last value without
    // reading past it.
    if (values.size() < 2)
        return values.empty() ? 1 : values[0];
    const float place = part * static_cast<float>(values.size() - 1);
    const std::size_t before = std::min(static_cast<std::size_t>(place), values.size() - 2);
    return std::lerp(values[before], values[before + 1], place - static_cast<float>(before));
}

Color towardsWhite(Color colour, float part)
{
    // Half-way to white, 55 becomes 155.
    const auto lighter = [part](std::uint8_t value) { return static_cast<std::uint8_t>(value + (255 - value) * part); };
    return {lighter(colour.r), lighter(colour.g), lighter(colour.b)};
}

Vec2 placeAt(const Show& show, float age)
{
    // A show without a duration stays where it began. Otherwise it goes straight along its way,
    // lifted by a curve that is highest in the middle: an arch of 40 adds 4 * 40 * 0.25 = 40
    // there.
    const float part = show.lasts > 0 ? std::clamp(age / show.lasts, 0.0f, 1.0f) : 0;
    return show.at + show.way * part + Vec2{0, 4 * show.arch * part * (1 - part)};
}

// One copy of a part, `lived` of the way through its life.
void paintCopy(const Brush& brush, const Show& show, const Effect::Piece& piece, int number, float lived,
               Chances chance)
{
    const EffectPart& part = *piece.part;
    // Each draw moves the chance on, so a draw added, dropped or put elsewhere in this function
    // changes the look of whatever is drawn after it.
    const float share = static_cast<float>(number) + (part.ring ? 0 : chance());
    // Copies that come one after the other are spread by the golden angle, so that they don't sweep round.
    const float around = (part.ring ? share / static_cast<float>(part.count) : share * 0.618f) + part.orbit * lived;
    // The square root spreads the copies evenly over the area; without it they would crowd in the
    // middle.
    const Vec2 outwards = Vec2{std::cos(around * fullTurn), std::sin(around * fullTurn)} *
                          (part.ring ? 1 : std::sqrt(chance.between(0.05f, 1)));
    // With an arrive of 0.5 a copy reaches its goal half-way through its life and stays there for
    // the rest.
    const float gone = std::min(lived / part.arrive, 1.0f);
    // Copies flung outwards start fast and slow down: at 0.5 they have gone 0.75 of the way. A
    // negative `out` gathers them instead: at -40 they start 40 outside, are still 30 away at 0.5,
    // and end at 0. The first number's sign decides for both axes.
    const float flung = part.out[0] < 0 ? gone * gone - 1 : gone * (2 - gone);
    const Vec2 place = vec(part.at) + outwards * (vec(part.area) + vec(part.out) * flung) +
                       vec(part.from) * (1 - gone) + vec(part.to) * gone + Vec2{0, 4 * part.arc * gone * (1 - gone)};

    const float scale = show.scale * show.effect->scale, side = show.flipped ? -1 : 1;
    float turn = -(part.turn + part.scatter * chance.between(-1, 1) + part.spin * lived) * degree;
    if (part.aim) {
        // The slope of the path in placeAt, so an arrow tips over as it falls. Its x is mirrored
        // beforehand, because the matrix mirrors it back.
        const Vec2 flight =
            Vec2{show.way.x * side, show.way.y} + Vec2{0, show.arch * (4 - 8 * show.age / std::max(show.lasts, 0.01f))};
        // A part with a movement of its own points along that, and otherwise along the show's
        // flight.
        const Vec2 own = outwards * vec(part.out) + vec(part.to) - vec(part.from);
        const Vec2 way = own == Vec2() ? flight : own;
        turn += std::atan2(way.y, way.x);
    }
    const Vec2 size = vec(part.shape) * (along(part.sizes, lived) * (1 - part.vary * chance()) * scale);
    const float squash = part.flat ? groundSquash : 1, sin = std::sin(turn), cos = std::cos(turn);
    // A trailing copy stays where the show was when the copy came to life, while the show moves
    // on.
    const Vec2 centre = placeAt(show, show.age - (part.trail ? lived * part.life : 0)) + place * Vec2{side, 1} * scale;
    // The squash is applied after the turn, so a flat part spins within the ground instead of
    // tilting with it.
    const Matrix matrix{
        side * cos * size.x, squash * sin * size.x, -side * sin * size.y, squash * cos * size.y, centre.x, centre.y};
    const auto alpha = static_cast<std::uint8_t>(255 * std::clamp(along(part.alphas, lived), 0.0f, 1.0f));
    brush.put(piece.picture, matrix, piece.colour.withAlpha(alpha), {0.5f, part.stands ? 0.06f : 0.5f}, part.glow);
}

}

void paint(const Brush& brush, const Show& show, Storey storey)
{
    // A negative age means that the show has yet to begin.
    if (show.age < 0)
        return;
    std::uint32_t seed = show.seed * 7919;
    for (const Effect::Piece& piece : show.effect->pieces) {
        const EffectPart& part = *piece.part;
        // A show marked as under takes all its parts down with it, whatever they say themselves.
        if ((part.under || show.under) != (storey == Storey::under))
            continue;
        // What comes again and again is spread evenly over its life, unless it keeps its places on a ring.
        const float spread = show.lasts > 0 && !part.ring ? part.life : part.stagger;
        // With a life of 2, four copies of a lasting show start at 0, 0.5, 1 and 1.5 seconds, so
        // there is no gap between rounds.
        for (int number = 0; number < part.count; ++number) {
            const float lives =
                (show.age - part.delay - spread * static_cast<float>(number) / static_cast<float>(part.count)) /
                part.life;
            // Copies whose turn hasn't come are passed over, and a show without a duration plays
            // each copy just once.
            if (lives < 0 || (lives >= 1 && show.lasts == 0))
                continue;
            // At 2.3 lives a copy is 0.3 of the way through round 2. The round is part of the
            // seed, so its chances hold for one life and change with the next.
            const auto round = static_cast<std::uint32_t>(lives);
            paintCopy(brush, show, piece, number, lives - static_cast<float>(round),
                      Chances(seed + static_cast<std::uint32_t>(number) * 104729 + round * 1299709));
        }
    }
}

const Effect& EffectKit::get(const EffectLook& look)
{
    // The key holds all that the building below reads from the look. A further field that changes
    // the result must join it, or looks would share the wrong effect.
    const auto [place, isNew] = made_.try_emplace({look.id, look.colour, look.thing, look.scale});
    Effect& effect = place->second;
    if (isNew) {
        effect.scale = look.scale;
        addParts(effect, look.id, look, 0);
    }
    return effect;
}

void EffectKit::addParts(Effect& effect, const std::string& id, const EffectLook& look, int depth) const
{
    constexpr int deepest = 4, mostCopies = 200;
    const EffectRow* row = rows_.find(id);
    // The limit on depth also ends rows that name each other in a circle, with the same message as
    // for a missing row.
    if (!row || depth > deepest)
        return printError("there is no battle effect {}", id);
    // The named rows come first, so their pieces are painted below this row's own, and its sound
    // replaces theirs.
    for (const std::string& other : row->with)
        addParts(effect, other, look, depth + 1);
    if (!row->sound.empty())
        effect.sound = row->sound;
    for (const EffectPart& part : row->parts) {
        const std::string& picture = part.picture == "*" ? look.thing : part.picture;
        // Painting divides by life and arrive, so a part where either isn't above zero must not
        // get through.
        if (picture.empty() || !(part.life > 0 && part.arrive > 0) || part.count > mostCopies)
            continue;
        effect.pieces.push_back({&part, Pictures::current().get("fx_" + picture),
                                 towardsWhite(colorOf(part.colour.empty() ? look.colour : part.colour), part.white)});
        // The effect is as long as its latest part: a delay of 0.2, a stagger of 0.3 and a life of
        // 1 make 1.5 seconds.
        effect.length = std::max(effect.length, part.delay + part.stagger + part.life);
    }
}

EffectLayer::EffectLayer(Node* under) : hasUnder_(under != nullptr)
{
    // The painter belongs to the other node and may outlive this layer, so it holds the layer
    // weakly and then draws nothing.
    if (under)
        under->add<Painter>([self = Weak<EffectLayer>(this)](const Brush& brush) {
            if (self)
                for (const Show& show : self->shows_)
                    paint(brush, show, Storey::under);
        });
    onFrame([this](float seconds) {
        for (Show& show : shows_)
            show.age += seconds * speed;
        std::erase_if(shows_, [](const Show& show) { return show.isOver(); });
    });
}

void EffectLayer::play(Show show)
{
    // Replaces any seed the caller has set, so that two equal shows don't scatter alike.
    show.seed = ++played_;
    shows_.push_back(show);
}

void EffectLayer::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    for (const Show& show : shows_) {
        // Without a node below, both storeys are drawn here, show by show, so a later show's lower
        // parts cover an earlier show's upper ones.
        if (!hasUnder_)
            paint({canvas, at, shade}, show, Storey::under);
        paint({canvas, at, shade}, show, Storey::above);
    }
}

}
