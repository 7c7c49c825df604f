/*
 * Draws the town from a plan read from the packs by the map's id. Ground cuts the plan's soils
 * into textured quads, square by square, when a square is first drawn, and keeps them. Props makes
 * nodes for what stands near the camera, drops them when it moves away, and fades those that hide
 * the lord. addTownscape sets both on the map's layer, while sketchTown draws the ground alone
 * into a picture. The plan counts y downwards and the layer upwards, so y is turned over between
 * them.
 */
#include "hub/view/townscape.h"

#include "hub/rules/town_plan.h"
#include "scene/animation.h"
#include "scene/gpu/capture.h"
#include "scene/particles.h"
#include "walking/view/walking_map.h"

namespace vq
{

namespace
{

// What is left of a facet on the side of a line where `beyond` isn't above 0.
Facet cut(const Facet& facet, FunctionRef<float(const FacetCorner&)> beyond)
{
    Facet kept;
    // Goes round the edges, the last corner joined to the first. Corners on the near side are
    // kept, and a new one is put in where an edge crosses the line. An empty facet stays empty.
    for (std::size_t i = 0; i < facet.size(); ++i) {
        const FacetCorner &a = facet[i], &b = facet[(i + 1) % facet.size()];
        const float here = beyond(a), next = beyond(b);
        if (here <= 0)
            kept.push_back(a);
        // Below 0 only when the ends lie on opposite sides. A corner right on the line gives 0 and
        // is kept once, without a twin.
        if (here * next < 0) {
            // With `here` -3 and `next` 1 the crossing lies at -3 / -4 = 0.75 of the way from a to
            // b. This is exact because `beyond` changes evenly along an edge.
            const float part = here / (here - next);
            kept.push_back({std::lerp(a.x, b.x, part), std::lerp(a.y, b.y, part), std::lerp(a.cover, b.cover, part)});
        }
    }
    return kept;
}

// The ground in squares as large as a floor's picture. Each is cut out of the plan when it first comes into sight,
// without the pieces that lie wholly below another one, and all go out in one call.
class Ground final : public Node
{
public:
    // Without a camera all of it is drawn.
    Ground(const TownPlan& plan, const PanMap* camera)
        : camera_(camera), height_(float(plan.size[1])), columns_(plan.size[0] / int(side) + 1),
          rows_(plan.size[1] / int(side) + 1), squares_(static_cast<std::size_t>(columns_ * rows_))
    {
        // Layers are added from the lowest to the uppermost, and the squares' lists keep that
        // order; draw depends on it.
        for (const Soil& soil : plan.soils)
            for (const Coat& coat : soil.coats) {
                const Layer& layer =
                    layers_.emplace_back(Layer{Pictures::current().get("hub_floor_" + coat.floor),
                                               rgb(static_cast<std::uint32_t>(std::stoul(coat.colour, nullptr, 16))),
                                               coat.dapple, facetsOf(soil, coat)});
                for (const Facet& facet : layer.facets) {
                    const auto [left, right] = std::ranges::minmax(facet, {}, &FacetCorner::x);
                    const auto [top, bottom] = std::ranges::minmax(facet, {}, &FacetCorner::y);
                    // Goes by the facet's bounding box, so a square may be given a facet that
                    // doesn't reach it. The cuts in paint then leave nothing of it.
                    eachSquare({left.x, top.y, right.x - left.x, bottom.y - top.y},
                               [&](Square& square, Vec2) { square.uncut.emplace_back(&layer, &facet); });
                }
            }
    }

protected:
    void draw(Canvas& canvas, const Matrix& at, Color) override
    {
        const Rect seen = camera_ ? camera_->inSight().grownBy(16) : Rect{0, 0, float(columns_) * side, height_};
        // The upper edge of the view has the smallest y in net pixels: at height 1000, a view from
        // 200 to 500 covers the net rows from 500 to 800.
        eachSquare({seen.x, height_ - seen.top(), seen.width, seen.height}, [&](Square& square, Vec2 corner) {
            std::vector<Facet> above;
            // The exchange empties the list, so a square is cut at its first draw and later draws
            // reuse its quads. Reversed, it yields the uppermost facet first, as paint needs.
            for (const auto& [layer, facet] : std::exchange(square.uncut, {}) | std::views::reverse)
                paint(square, corner, *layer, *facet, above);
            // The quads lie uppermost first, so they are drawn from the back of the list.
            // `corners` is a copy: the stored vertices stay in the layer's own units, and `at` can
            // differ from draw to draw.
            for (auto [texture, corners] : square.quads | std::views::reverse) {
                for (Canvas::Vertex& each : corners) {
                    const Vec2 placed = at.apply({each.x, each.y});
                    each.x = placed.x, each.y = placed.y;
                }
                canvas.quad(*texture, corners);
            }
        });
    }

private:
    static constexpr float side = 256;

    struct Layer {
        Picture floor;
        Color colour;
        float dapple = 0;
        std::vector<Facet> facets;
    };
    struct Square {
        // Points into layers_; empty after the first draw.
        std::vector<std::pair<const Layer*, const Facet*>> uncut;
        std::vector<std::pair<const Texture*, std::array<Canvas::Vertex, 4>>> quads; // the uppermost first
    };

    // The area and each square's left top are in net pixels.
    void eachSquare(const Rect& area, FunctionRef<void(Square&, Vec2)> step)
    {
        // Clamped to the squares there are, so an area may reach past the town. One from y 300 to
        // 700 takes rows 1 and 2.
        for (int row = std::max(0, int(area.y / side)); row <= std::min(rows_ - 1, int(area.top() / side)); ++row)
            for (int column = std::max(0, int(area.x / side));
                 column <= std::min(columns_ - 1, int(area.right() / side)); ++column)
                step(squares_[std::size_t(row * columns_ + column)], Vec2{float(column), float(row)} * side);
    }

    // From the top down: `above` holds what may hide the facets to come.
    void paint(Square& square, Vec2 corner, const Layer& layer, Facet facet, std::vector<Facet>& above) const
    {
        // Four cuts, one for each side of the square; the value is above 0 outside. Without them a
        // facet would run past the square, where vertexOf has no more of the floor's picture to
        // give.
        facet = cut(facet, [&](const FacetCorner& it) { return corner.x - it.x; });
        facet = cut(facet, [&](const FacetCorner& it) { return it.x - corner.x - side; });
        facet = cut(facet, [&](const FacetCorner& it) { return corner.y - it.y; });
        facet = cut(facet, [&](const FacetCorner& it) { return it.y - corner.y - side; });
        // The facets of a square come here from the top down with the same `above`. In another
        // order a lower one would be judged before what covers it.
        if (!showsBelow(above, facet))
            return;
        const auto vertex = [&](std::size_t i) {
            return vertexOf(facet[std::min(i, facet.size() - 1)], corner, layer);
        };
        // A fan of quads round corner 0, which fits convex facets. Five corners give 0, 1, 2, 3
        // and then 0, 3, 4, 4: the index is clamped to the last corner, and the second quad
        // shrinks to a triangle.
        for (std::size_t i = 1; i + 1 < facet.size(); i += 2)
            square.quads.push_back({layer.floor.texture.get(), {vertex(0), vertex(i), vertex(i + 1), vertex(i + 2)}});
    }

    // Slow waves of shade hide that the floor repeats.
    Canvas::Vertex vertexOf(const FacetCorner& point, Vec2 corner, const Layer& layer) const
    {
        // Taken from the place in the town and not in the square, so the shade runs on across the
        // seams. The sum lies between -2 and 2.
        const float waves = std::sin(point.x * 0.0041f + 2 * std::sin(point.y * 0.0033f)) +
                            std::sin(point.y * 0.0072f + 2 * std::sin(point.x * 0.0019f));
        // Brings the waves to a range from 0 to `dapple`: with dapple 0.2 and waves at 2, dark is
        // 0.2. Red then falls to 0.8, green to 0.89 and blue to 0.92, so shade is cooler as well
        // as darker.
        const float dark = layer.dapple * (waves + 2) / 4;
        const auto byte = [](float part) { return static_cast<std::uint8_t>(std::clamp(part, 0.0f, 1.0f) * 255); };
        const Color shade{byte(1 - dark), byte(1 - dark * 0.55f), byte(1 - dark * 0.4f), byte(point.cover)};
        const auto within = [](float from, float to, float way) {
            return static_cast<std::uint16_t>(std::lround(std::lerp(from, to, std::clamp(way / side, 0.0f, 1.0f))));
        };
        // The floor's picture is stretched over the whole square, from edge to edge, so it starts
        // anew in the next one.
        const TextureArea& area = layer.floor.area;
        return {point.x, height_ - point.y, within(area.left, area.right, point.x - corner.x),
                within(area.top, area.bottom, point.y - corner.y), (layer.colour * shade).premultiplied()};
    }

    const PanMap* camera_;
    float height_;
    int columns_, rows_;
    // A deque, because adding at its end leaves the earlier layers where they are; the squares
    // hold pointers to them.
    std::deque<Layer> layers_;
    std::vector<Square> squares_;
};

// Sets the props that are near the camera among those who walk, and lets the lord show through what hides him.
class Props final : public Node
{
public:
    Props(TownPlan plan, WalkingMap& map) : plan_(std::move(plan)), map_(map)
    {
        std::vector<Prop> props = layOut(plan_).props;
        // From the back of the town to the front. Props with the same y keep the plan's order.
        std::ranges::stable_sort(props, {}, [](const Prop& prop) { return prop.at.y; });
        for (Prop& prop : props) {
            const Vec2 size = Pictures::current().get(pictureOf(prop)).size.vec() * scaleOf(prop);
            // The lower left corner. A picture of 200 by 400 has its feet 100 from the left and
            // 100 from the bottom. The bounds are known this way before there is a node.
            const Vec2 corner = feetOf(prop) - size * feet;
            all_.push_back({std::move(prop), {corner.x, corner.y, size.x, size.y}});
        }
        onFrame([this](float seconds) {
            // Comes before revealLord, which uses the nodes of hiding_ and needs them to exist.
            followCamera();
            revealLord(seconds);
        });
    }

    void followCamera()
    {
        constexpr float ahead = 140, spare = 60; // so nothing is seen to come, even when the camera moves after this
        const Rect seen = map_.getMapLayer().inSight().grownBy(spare);
        // Two opposite corners are enough to know that the whole view is inside. near_ reaches 60
        // + 140 beyond the view, so the props are gone through again only after the camera has
        // moved more than 140 one way.
        if (near_.contains({seen.x, seen.y}) && near_.contains({seen.right(), seen.top()}))
            return;
        near_ = seen.grownBy(ahead);
        keepPictures();
        hiding_.clear();
        for (Standing& each : all_) {
            const bool isNear = !each.bounds.cutBy(near_).empty();
            if (isNear && !each.node)
                each.node = make(each);
            else if (!isNear && each.node)
                each.node->removeNow();
            // Noted after `make`, so what is in hiding_ has a node. The list is built anew each
            // time, and props that were just dropped are no longer in it.
            if (isNear && each.prop.kind->hides[0] > 0)
                hiding_.push_back(&each);
        }
    }

private:
    static constexpr Vec2 feet{0.5f, 0.25f};
    static constexpr float painted = 1.6f; // units of a picture for one of the kit

    struct Standing {
        Prop prop;
        Rect bounds;
        Weak<Node> node;
    };

    static std::string pictureOf(const Prop& prop) { return "hub_" + prop.name; }
    static float scaleOf(const Prop& prop) { return prop.size * kitUnit / painted; }
    Vec2 feetOf(const Prop& prop) const { return {prop.at.x, map_.grid.getFlipY(prop.at.y)}; }

    // What the lord may soon come by is loaded ahead, and what he has left behind needs no memory.
    void keepPictures()
    {
        constexpr float soon = 700;
        std::set<std::string> around;
        for (const Standing& each : all_)
            if (!each.bounds.cutBy(near_.grownBy(soon)).empty())
                around.insert(pictureOf(each.prop));
        // Letting go comes first, so what is left in kept_ tells which pictures still have to be
        // loaded.
        std::erase_if(kept_, [&](const auto& each) { return !around.contains(each.first); });
        std::vector<std::string> coming;
        std::ranges::copy_if(around, std::back_inserter(coming),
                             [this](const std::string& name) { return !kept_.contains(name); });
        if (coming.empty())
            return;
        // Pictures are kept once the whole batch is there. The camera may have moved on by then;
        // the next pass drops what is too far. A name that two batches share is kept once, as
        // emplace leaves an entry that exists.
        Pictures::current().preload(*this, coming, [this, coming](int done, int total) {
            for (const std::string& name : coming)
                if (done == total)
                    kept_.emplace(name, Pictures::current().get(name));
        });
    }

    Node& make(const Standing& each)
    {
        const PropKind& kind = *each.prop.kind;
        // Flat props lie on this node. The others join the layer of those who walk, where the
        // grid's row decides who stands in front.
        Node& sprite = (kind.flat ? *this : map_.getActorLayer()).add<Sprite>(pictureOf(each.prop));
        sprite.anchor(feet).pos(feetOf(each.prop)).setScale(scaleOf(each.prop));
        sprite.z(map_.grid.netPixel2Grid(each.prop.at).y);
        // A child is placed from the sprite's lower left corner, so the feet are added first. On a
        // picture of 200 by 400, `at` {10, 50} becomes (100 + 16, 100 + 80) = (116, 180).
        for (const PropLife& life : kind.life)
            enliven(sprite, life)
                .pos(sprite.size().vec() * feet + Vec2{life.at[0], life.at[1]} * painted)
                .setScale(life.scale);
        // Takes from 5 to just under 9 seconds a leg, by the place: x 1002 gives 5 + 2 = 7. So
        // neighbours don't drift in step.
        if (kind.drift > 0)
            wander(sprite, kind.drift * kitUnit, 5 + std::fmod(each.prop.at.x, 4));
        return sprite;
    }

    Node& enliven(Node& prop, const PropLife& life)
    {
        // A wheel goes before the others, and water before particles. The setting that hides
        // effects isn't bound to a wheel, which is part of the building.
        if (!life.wheel.empty()) {
            Node& wheel = prop.add<Sprite>(life.wheel);
            wheel.run(forever(rotateBy(12, 360)));
            return wheel;
        }
        Node& effect =
            life.water.empty() ? prop.add<Particles>(life.particles) : prop.addChild(getPlayingAnimation(life.water));
        map_.game.device.settings.camelotHideEffect.bind(effect, [&effect](bool hide) { effect.visible(!hide); });
        return effect;
    }

    static void wander(Node& piece, float way, double seconds)
    {
        const float scale = piece.scale().x;
        const auto leg = [&](float side) {
            return sequence(scaleTo(0, -side * scale, scale), ease(Ease::sineInOut, moveBy(seconds, {side * way, 0})),
                            wait(seconds / 2));
        };
        // The legs are equally long and opposite, so it comes back to where it began. It is
        // mirrored at once at the start of the way right.
        piece.run(forever(sequence(leg(-1), leg(1))));
    }

    void revealLord(float seconds)
    {
        constexpr float seenThrough = 120, pace = 500;
        const CamelotActor* lord = map_.getLordActor();
        if (!lord)
            return;
        const Pixel place{lord->pos().x, map_.grid.getFlipY(lord->pos().y)};
        for (const Standing* each : hiding_) {
            // At 500 a second, the way from 255 down to 120 takes 0.27 seconds. The clamp keeps a
            // prop half seen however long he stays behind it.
            const float change = (each->prop.hides(place) ? -pace : pace) * seconds;
            each->node->opacity(std::clamp(each->node->opacity() + change, seenThrough, 255.0f));
        }
    }

    const TownPlan plan_;
    WalkingMap& map_;
    // Filled in the constructor and not changed in length later, since hiding_ points into it.
    std::vector<Standing> all_;
    std::vector<const Standing*> hiding_;
    std::map<std::string, Picture> kept_; // by their names
    Rect near_;
};

TownPlan planOf(const WalkingMap& map)
{
    const std::string file = fmt::format("towns/{}.json", map.grid.info().mapId);
    std::optional<TownPlan> plan = map.game.device.packs.load(file, TownPlan::read);
    // Without its plan the town can't be drawn, so this stops here and names the file.
    require(plan.has_value(), fmt::format("{} can't be read", file));
    return *std::move(plan);
}

}

void addTownscape(WalkingMap& map)
{
    TownPlan plan = planOf(map);
    PanMap& layer = map.getMapLayer();
    // Ground goes first because it reads the plan, which is then moved into Props. It keeps its
    // own layers and doesn't refer to the plan later.
    layer.add<Ground>(plan, &layer).z(-1);
    Props& props = layer.add<Props>(std::move(plan), map);
    // Sets up the near props now, so they don't have to wait for the first frame.
    props.followCamera();
}

Picture sketchTown(WalkingMap& map, float pixels)
{
    // At its own size the ground would need a picture that no phone can hold.
    constexpr float finer = 4;
    const Size whole = map.getMapLayer().size();
    // Drawn four times as large as asked and then shrunk, which smooths it. For 500 pixels of a
    // town 5000 wide the scale is 0.4, the sheet 2000 wide, and the snapshot at a quarter gives
    // 500.
    const float scale = finer * pixels / whole.width;
    const TownPlan plan = planOf(map);
    Node sheet;
    sheet.size(whole.width * scale, whole.height * scale);
    sheet.add<Ground>(plan, nullptr).anchor(0, 0).size(whole).setScale(scale);
    return snapshot(sheet, 1 / finer);
}

}
