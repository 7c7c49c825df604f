/*
 * Turns a plan of regions, road and clearings into a flat list of picture stamps that together
 * make a landscape. The layers are laid from far to near, and a later stamp covers an earlier one,
 * so the order of calls in paint() is the depth of the picture. Colours and pieces come from the
 * region around each place, blended smoothly or switched at a wavering border. Chance comes from
 * one generator seeded by the plan, so an extra draw anywhere changes all that is drawn after it.
 * The finished list is moved out and the painter is thrown away.
 */
#include "campaign/view/scenery.h"

#include "battle/view/painter.h"
#include "ui/look.h"

namespace vq
{

namespace
{

constexpr float strip = 24;     // the width of the strips in which the ground's colour changes from region to region
constexpr float roadStep = 7;   // between the dabs that make a road
constexpr float roadWidth = 38; // at scale 1
// Standing pieces touch the ground a fifth of the way up their picture.
constexpr float standingFoot = 0.2f;
// How many of the latest stamps plantOne() compares a new tree with.
constexpr int mostInAGrove = 8;

Color mixed(Color from, Color to, float share)
{
    // The difference is taken as int, since it may be negative: from 200 to 100 at a share of 0.25
    // gives 175. The share has to stay between 0 and 1 for the result to fit a byte.
    const auto between = [share](int a, int b) { return std::uint8_t(float(a) + float(b - a) * share); };
    return {between(from.r, to.r), between(from.g, to.g), between(from.b, to.b), between(from.a, to.a)};
}

// A smooth line through the points, with an S-bend between each two.
std::vector<Vec2> winding(const std::vector<Vec2>& points)
{
    // Fewer than two points give an empty line, and the very last point isn't added.
    std::vector<Vec2> line;
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        // The neighbours on both sides set the direction of the curve. At the ends there is none,
        // so the end point stands in for it.
        const Vec2 a = points[i ? i - 1 : 0], b = points[i], c = points[i + 1],
                   d = points[std::min(i + 2, points.size() - 1)];
        // Points 70 apart get 10 steps. At least one step keeps the division valid when two points
        // coincide.
        const int steps = std::max(1, int(distance(b, c) / roadStep));
        for (int step = 0; step < steps; ++step) {
            const float t = float(step) / float(steps), u = 1 - t;
            // Pushes the line sideways by a share of the points' distance. Both sines are 0 at the
            // start and the end, so the line still passes through the given points.
            const Vec2 bend = Vec2{b.y - c.y, c.x - b.x} * (0.09f * std::sin(t * 6.283f) * std::sin(t * 3.142f));
            line.push_back(b * (u * u * u) + (b + (c - a) * 0.22f) * (3 * u * u * t) +
                           (c - (d - b) * 0.22f) * (3 * u * t * t) + c * (t * t * t) + bend);
        }
    }
    return line;
}

std::string pieceName(const std::string& name)
{
    return "map_" + name;
}

// Lays the stamps of a plan, from the sky to the nearest tree.
class Landscaper
{
public:
    explicit Landscaper(const Scenery::Plan& plan)
        : plan_(plan), road_(winding(plan.road)), taken_(plan.clearings), chance_(plan.seed)
    {
        std::vector<std::string> pieces{pieceName("plain")};
        for (const Scenery::Region& region : plan.regions) {
            const Land& it = *region.land;
            for (const auto* names : {&it.above, &it.far, &it.tall, &it.low})
                std::ranges::transform(*names, std::back_inserter(pieces), pieceName);
            // The order must be that of the enum Tone, which is used as the index.
            tones_.push_back({colorOf(it.sky[0]), colorOf(it.sky[1]), colorOf(it.ground), colorOf(it.light),
                              colorOf(it.dark), colorOf(it.road), colorOf(it.water), colorOf(it.shade)});
        }
        Pictures::current().expect(pieces);
    }

    // Callable on a temporary only, because it gives its stamps away. The ponds come before the
    // road yet keep clear of it, as road_ is complete since the constructor.
    std::vector<Stamp> paint() &&
    {
        paintSky();
        paintHorizon();
        paintGround();
        paintPonds();
        paintRoad();
        paintSea();
        plant();
        return std::move(stamps_);
    }

private:
    // The last entry isn't a tone but their number, and sizes the arrays in tones_.
    enum Tone { skyAbove, skyBelow, ground, light, dark, road, water, shade, tones };

    // The region at the left of a place, and how far it has given way to the next.
    std::pair<std::size_t, float> between(float x) const
    {
        std::size_t i = 0;
        // Stops one short of the last region, so i + 1 exists whenever there are two or more. With
        // regions at 100, 500 and 900, x = 600 gives region 1 and 0.25, and x = 2000 gives region
        // 1 and 1.
        while (i + 2 < plan_.regions.size() && plan_.regions[i + 1].x < x)
            ++i;
        if (plan_.regions.size() == 1)
            return {0, 0};
        return {i, std::clamp((x - plan_.regions[i].x) / (plan_.regions[i + 1].x - plan_.regions[i].x), 0.0f, 1.0f)};
    }
    Color blended(Tone tone, float x) const
    {
        const auto [i, share] = between(x);
        // Eases the change at both ends: a share of 0.25 becomes 0.0625 * 2.5 = 0.156. A share of
        // 0 must not touch the next region, as a lone region has none.
        return share > 0 ? mixed(tones_[i][tone], tones_[i + 1][tone], share * share * (3 - 2 * share))
                         : tones_[i][tone];
    }
    // Borders meander.
    std::size_t regionAt(Vec2 at) const
    {
        // Shifts the place by up to 34 either way, depending on its height, so the border isn't a
        // straight upright line.
        const auto [i, share] = between(at.x + 34 * std::sin(at.y / 47 + at.x / 300));
        return i + (share > 0.5f);
    }
    const Land& landAt(Vec2 at) const { return *plan_.regions[regionAt(at)].land; }
    Color toneAt(Tone tone, Vec2 at) const { return tones_[regionAt(at)][tone]; }

    float shoreAt(float x) const
    {
        // The waves add up to 38 at most, so a shore of 138 runs between 100 and 176. Without a
        // sea the line lies below the picture, and all the ground is free.
        return plan_.shore > 0 ? plan_.shore + 17 * std::sin(x / 91) + 9 * std::sin(x / 37 + 1) + 12 * std::sin(x / 213)
                               : -20;
    }
    // What is far away is smaller.
    float sizeAt(Vec2 at) const { return plan_.scale * (1.08f - 0.42f * at.y / plan_.horizon); }
    Vec2 anywhere(float belowHorizon = 0)
    {
        const float x = chance_.between(-20, plan_.size.width + 20);
        return {x, chance_.between(shoreAt(x), plan_.horizon - belowHorizon)};
    }
    // So many times for each 100 by 100 units of the ground.
    int perArea(float count) const { return int(count * plan_.size.width * (plan_.horizon - plan_.shore) / 10'000); }
    // The list must hold at least one name.
    const std::string& anyOf(const std::vector<std::string>& names) { return names[chance_.below(names.size())]; }

    // The room has to lie above the beach, miss everything taken and keep a verge from the road.
    // The road is tested by its points, which lie close together.
    bool isFree(const Rect& room) const
    {
        const Rect verge = room.grownBy(roadWidth * plan_.scale * 0.4f);
        return room.y > shoreAt(room.centre().x) + 20 &&
               std::ranges::all_of(taken_, [&](const Rect& other) { return other.cutBy(room).empty(); }) &&
               std::ranges::none_of(road_, [&](Vec2 point) { return verge.contains(point); });
    }

    const Picture& pictureOf(const std::string& name)
    {
        const auto [known, isNew] = pictures_.try_emplace(name);
        // Each piece is fetched once and then kept. References into this map stay valid when it
        // grows, so callers may hold them.
        if (isNew)
            known->second = Pictures::current().get(pieceName(name));
        return known->second;
    }
    // Stretched to a size.
    void lay(const std::string& name, Vec2 at, Size size, Color colour, float foot = 0.5f)
    {
        const Picture& it = pictureOf(name);
        stamps_.push_back({it, at, {size.width / it.size.width, size.height / it.size.height}, colour, foot});
    }
    void stand(const std::string& name, Vec2 at, float scale, Color colour)
    {
        stamps_.push_back({pictureOf(name), at, {scale, scale}, colour, standingFoot});
    }
    void fillStrips(const char* name, Tone tone, float bottom, float height)
    {
        // A lone region has one colour throughout and needs a single strip. Otherwise the strips
        // are stretched a little to fill the width: 3010 makes 125 strips of 24.08.
        const int count = plan_.regions.size() > 1 ? int(plan_.size.width / strip) : 1;
        const float width = plan_.size.width / float(count);
        for (int i = 0; i < count; ++i) {
            const float left = float(i) * width;
            lay(name, {left + width / 2, bottom}, {width, height}, blended(tone, left), 0);
            // Each strip ends in the colour the next one starts with, so no seams show. It has to
            // follow lay() directly, as it changes the stamp just added.
            stamps_.back().right = blended(tone, left + width);
        }
    }

    void paintSky()
    {
        const float height = plan_.size.height - plan_.horizon;
        fillStrips("plain", skyAbove, plan_.horizon, height);
        fillStrips("haze", skyBelow, plan_.horizon, height * 0.9f);
        for (float x = chance_.between(10, 80); x < plan_.size.width; x += chance_.between(70, 170)) {
            const Vec2 at{x, plan_.horizon + height * chance_.between(0.45f, 0.8f)};
            stand(anyOf(landAt(at).above), at, chance_.between(0.55f, 1), mixed({}, blended(skyBelow, x), 0.4f));
        }
    }

    // Two ranges, of which the farther fades into the sky.
    void paintHorizon()
    {
        for (const bool farther : {true, false})
            for (float x = -chance_.between(0, 40); x < plan_.size.width + 60;
                 x += chance_.between(48, farther ? 90 : 150)) {
                const Vec2 at{x, plan_.horizon - 2};
                if (farther)
                    lay("ridge", at, {chance_.between(170, 260), chance_.between(44, 84)},
                        mixed(blended(skyBelow, x), blended(dark, x) * rgb(0xc0c8ff), chance_.between(0.28f, 0.4f)), 0);
                else
                    stand(anyOf(landAt(at).far), at, chance_.between(0.5f, 0.85f), toneAt(shade, at));
            }
    }

    void paintGround()
    {
        fillStrips("plain", ground, 0, plan_.horizon - 6);
        // These pools reach from 3 to 14 above the horizon and so cover the gap between the
        // ground's upper edge and the feet of the hills.
        for (float x = 0; x < plan_.size.width + 40; x += chance_.between(30, 70))
            lay("pool", {x, plan_.horizon - 12}, {chance_.between(150, 240), chance_.between(30, 52)},
                blended(ground, x));
        const auto strew = [&](std::vector<std::string> names, float count, Size size, std::vector<Tone> of,
                               std::uint8_t alpha) {
            for (int i = perArea(count); i > 0; --i) {
                const float grown = chance_.between(0.7f, 1.3f);
                const Vec2 at = anywhere(size.height * 0.3f);
                // Dividing by the plan's scale leaves only the effect of distance, so the sizes
                // given below hold for a plan of any scale.
                const float scale = grown * sizeAt(at) / plan_.scale;
                lay(anyOf(names), at, {size.width * scale, size.height * scale},
                    toneAt(of[chance_.below(of.size())], at).withAlpha(alpha));
            }
        };
        strew({"patch1", "patch2"}, 2.2f, {150, 70}, {ground}, 210);
        strew({"wash"}, 0.7f, {300, 150}, {light, dark}, 120);
        strew({"patch1", "patch2"}, 1.1f, {130, 50}, {light, dark}, 70);
        strew({"dabs"}, 1.6f, {110, 50}, {light, dark}, 140);
        strew({"tuft"}, 3, {17, 12}, {light, dark}, 220);
    }

    void paintPonds()
    {
        // Two limits end the search: the number of ponds wanted, at least one, and the number of
        // tries. At 3000 by 452 that is 8 ponds in 108 tries, and a crowded map simply gets fewer.
        for (int tries = perArea(0.8f), left = std::max(1, perArea(0.06f)); tries > 0 && left > 0; --tries) {
            const Vec2 at = anywhere(50);
            const float width = chance_.between(130, 200) * sizeAt(at), height = width * 0.44f;
            const Rect room{at.x - width * 0.44f, at.y - height * 0.4f, width * 0.88f, height * 0.8f};
            if (plan_.road.empty() || !isFree(room))
                continue;
            --left;
            // Later ponds and all the plants keep off this room through isFree().
            taken_.push_back(room);
            const Color colour = toneAt(water, at);
            // From here the layers shrink from the bank to the open water, each leaving a rim of
            // the one beneath.
            lay("pool", at - Vec2{0, 1}, {width * 1.16f, height * 1.26f}, toneAt(road, at));
            lay("pool", at + Vec2{0, 3}, {width * 1.02f, height}, toneAt(dark, at) * rgb(0x908880));
            lay("pool", at, {width, height * 0.96f}, colour * rgb(0xc8d4e4));
            lay("pool", at - Vec2{0, 3}, {width * 0.84f, height * 0.72f}, colour);
            lay("ripples", at - Vec2{0, 2}, {width * 0.45f, height * 0.36f}, Color().withAlpha(170));
        }
    }

    void paintRoad()
    {
        // The whole verge is laid before the road itself. Done dab by dab, the verge of one would
        // cover the road of the one before.
        for (const bool verge : {true, false})
            for (const Vec2 at : road_) {
                const float width = roadWidth * sizeAt(at) * chance_.between(0.95f, 1.2f) + (verge ? 7 : 0);
                const Color colour = blended(road, at.x);
                lay("spot", at, {width, width * 0.72f}, verge ? mixed(colour, blended(dark, at.x), 0.7f) : colour);
            }
        for (std::size_t i = 0; i < road_.size(); i += 2 + chance_.below(4))
            lay("spot", road_[i] + Vec2{chance_.between(-9, 9), chance_.between(-6, 6)} * plan_.scale,
                {chance_.between(4, 9), chance_.between(3, 5)}, blended(road, road_[i].x) * rgb(0xd8ccc0));
    }

    // From the beach down to the deep water.
    void paintSea()
    {
        if (plan_.shore <= 0)
            return;
        // Heights relative to the shore line, from the top down. Each band hangs 90 below its edge
        // and is covered by the next, so the order matters.
        const std::pair<float, Color> bands[] = {{6, rgb(0x8a6a48)},   {0, rgb(0xf0dca4)},   {-13, rgb(0xf4fdff)},
                                                 {-17, rgb(0x7fdcec)}, {-34, rgb(0x4cb8e0)}, {-58, rgb(0x3898d0)}};
        for (const auto& [offset, colour] : bands)
            for (float x = -20; x < plan_.size.width + 40; x += 14)
                lay("spot", {x, shoreAt(x) + offset + chance_.between(-2, 2)}, {64, 90}, colour, 1);
        constexpr float deep = 100; // below the shore all is deep water, where it lies lowest too
        // With a shore of 138 this reaches up to 38. The deepest band's dabs start between 40 and
        // 120 and end at 30 or lower, so they overlap it everywhere.
        lay("plain", {plan_.size.width / 2, 0}, {plan_.size.width, plan_.shore - deep}, bands[5].second, 0);
        for (float x = 30; x < plan_.size.width; x += chance_.between(50, 130))
            lay("ripples", {x, shoreAt(x) - chance_.between(36, 80)}, {46, 14}, Color().withAlpha(150));
        for (float x = 330; x < plan_.size.width; x += chance_.between(600, 1000)) {
            float bay = x;
            // The shore rises 38 above its mean at most, so a limit beyond that would keep this
            // loop from ending.
            while (shoreAt(bay) < plan_.shore + 20) // so high up, no words at the screen's edge lie over the boat
                bay += 5;
            stand("boat", {bay, shoreAt(bay) - 52}, 0.55f, {});
        }
    }

    void plantOne(const std::string& name, Vec2 at)
    {
        const float scale = sizeAt(at) * chance_.between(0.8f, 1.1f);
        const Size whole = pictureOf(name).size;
        const float width = whole.width * scale * 0.45f;
        // Looks back over the last eight stamps, so the layers before must have laid at least that
        // many. A 100 wide picture at scale 0.5 counts as 22.5 wide and is refused if another
        // stands within about 19 sideways and 10 in depth.
        const bool crowded = std::any_of(stamps_.end() - mostInAGrove, stamps_.end(), [&](const auto& other) {
            return std::abs(other.at.x - at.x) < width * 0.85f && std::abs(other.at.y - at.y) < width * 0.45f;
        });
        // Only the lower part of the tree needs free ground, so crowns may hang over a road or a
        // pond behind.
        if (at.y < plan_.horizon && !crowded && isFree({at.x - width / 2, at.y, width, whole.height * scale * 0.55f}))
            stand(name, at, scale, toneAt(shade, at));
    }

    void plant()
    {
        // Marks where the plants begin, as the sorting at the end must not touch the layers below
        // them.
        const std::size_t first = stamps_.size();
        for (int groves = perArea(1.5f / plan_.scale); groves > 0; --groves) {
            const Vec2 middle = anywhere();
            const Land& land = landAt(middle);
            // The woodier the land, the more groves stay: with woods at 1, draws above 0.5 are
            // dropped.
            if (chance_() * 2 > land.woods)
                continue;
            const std::string& most = anyOf(land.tall);
            // With woods at 1 a grove tries 1 to 5 trees, and with 2 it tries 1 to 8.
            for (std::size_t trees = 1 + chance_.below(std::size_t(2 + 3 * land.woods)); trees > 0; --trees)
                plantOne(chance_() < 0.7f ? most : anyOf(land.tall),
                         middle + Vec2{chance_.between(-70, 70), chance_.between(-30, 30)} * sizeAt(middle));
        }
        for (int left = perArea(1.8f); left > 0; --left) {
            const Vec2 at = anywhere(8);
            plantOne(anyOf(landAt(at).low), at);
        }
        // Plants higher on the map are farther away and must be drawn first, so that nearer ones
        // cover them.
        std::stable_sort(stamps_.begin() + std::ptrdiff_t(first), stamps_.end(),
                         [](const auto& a, const auto& b) { return a.at.y > b.at.y; });
    }

    // A reference, so the plan has to outlive the painter. Scenery's constructor uses the painter
    // up within one expression.
    const Scenery::Plan& plan_;
    std::vector<std::array<Color, tones>> tones_; // of each region
    std::vector<Vec2> road_;
    // Begins as the plan's clearings and grows by a room for each pond.
    std::vector<Rect> taken_;
    Chances chance_;
    std::unordered_map<std::string, Picture> pictures_;
    std::vector<Stamp> stamps_;
};

}

// The stamps are complete before the node exists and are not tied to the plan. The anchor at the
// left bottom makes the plan's coordinates those of the node.
Scenery::Scenery(const Plan& plan) : Stamps(Landscaper(plan).paint())
{
    anchor(0, 0).size(plan.size);
}

}
