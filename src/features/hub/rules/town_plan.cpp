/*
 * Turns a town's text into facets to paint and cells to walk on. Both start from the same
 * outlines, as Surveyor lays the soils with facetsOf too. It works in a fixed order on one grid
 * and one soil pointer per cell: soils first, then the props row by row, then the cells hidden
 * behind them, and at last what the hearts can reach.
 */
#include "hub/rules/town_plan.h"

#include <algorithm>
#include <numbers>
#include <random>

namespace vq
{

namespace
{

constexpr float pi = std::numbers::pi_v<float>;

// A point of the ground as seen from straight above, where circles are round.
struct Flat {
    float x = 0, y = 0;

    Flat operator+(Flat b) const { return {x + b.x, y + b.y}; }
    Flat operator-(Flat b) const { return {x - b.x, y - b.y}; }
    Flat operator*(float k) const { return {x * k, y * k}; }
    float length() const { return std::hypot(x, y); }
    float angle() const { return std::atan2(y, x); }
};

// Doubles y, as the slanted ground is half as high as wide: {100, 50} becomes {100, 100}. The
// corners in addFacets halve it again, so the two factors have to match.
std::vector<Flat> flattened(const std::vector<Place>& places)
{
    std::vector<Flat> points;
    for (const Place& place : places)
        points.push_back({place[0], place[1] * 2});
    return points;
}

// Cuts the corners of a line, and keeps its ends.
std::vector<Flat> rounded(const std::vector<Flat>& line)
{
    // Needs at least one point. A line of 2 points becomes 4, and after a second pass 8.
    std::vector<Flat> softer{line.front()};
    for (std::size_t i = 1; i < line.size(); ++i)
        for (const float part : {0.25f, 0.75f})
            softer.push_back(line[i - 1] + (line[i] - line[i - 1]) * part);
    softer.push_back(line.back());
    return softer;
}

// From the core of an area outwards to its edge.
struct Spoke {
    Flat from;
    float angle = 0;
};

// Around a core whose corners go clockwise. A way is a core without width: there and back again.
std::vector<Spoke> spokesAround(const std::vector<Flat>& core)
{
    constexpr float arcStep = pi / 20, longestStep = 130;
    std::vector<Spoke> spokes;
    for (std::size_t i = 0; i < core.size(); ++i) {
        const Flat here = core[i], before = here - core[(i + core.size() - 1) % core.size()];
        const Flat onward = core[(i + 1) % core.size()] - here;
        // With y downwards and clockwise corners, a quarter turn back points outwards: along a top
        // edge the angle is 0, and -pi / 2 looks up.
        const float from = before.angle() - pi / 2;
        float turn = core.size() == 1 ? 2 * pi : std::remainder(onward.angle() - before.angle(), 2 * pi);
        // Where a way turns back, remainder may give -pi for what has to be a half circle around
        // its end.
        if (turn < 0.01f - pi)
            turn = pi;
        // A bend below 18 degrees, or an inward one, gets a single spoke in its middle. One of 1
        // radian gives 1 / 0.157, so 6 arcs and 7 spokes.
        const int arcs = turn < 2 * arcStep ? 0 : static_cast<int>(turn / arcStep);
        for (int k = 0; k <= arcs; ++k)
            spokes.push_back({here, from + turn * (arcs == 0 ? 0.5f : float(k) / float(arcs))});
        // Long stretches get spokes in between, so that a wobbling edge can stray there too: 300
        // makes int(300 / 130) + 1 = 3 steps, with two new spokes.
        const int steps = static_cast<int>(onward.length() / longestStep) + 1;
        for (int k = 1; k < steps; ++k)
            spokes.push_back({here + onward * (float(k) / float(steps)), onward.angle() - pi / 2});
    }
    return spokes;
}

std::vector<Flat> coreOf(const TownArea& area)
{
    if (area.way.empty())
        return flattened(area.patch);
    const std::vector<Flat> there = rounded(rounded(flattened(area.way)));
    std::vector<Flat> core = there;
    // Leaves out the last and the first point, which would stand twice in a row on the closed
    // core: 8 points there and 6 back make 14.
    core.insert(core.end(), there.rbegin() + 1, there.rend() - 1);
    return core;
}

void addFacets(std::vector<Facet>& facets, const TownArea& area, float wobble, const Coat& coat)
{
    const auto corner = [&](Flat point, float cover = 1) {
        return FacetCorner{point.x, point.y / 2 + coat.drop, cover};
    };
    const auto edge = [&](const Spoke& spoke, float beyond) {
        const Flat way{std::cos(spoke.angle), std::sin(spoke.angle)}, rim = spoke.from + way * area.r;
        // Measured at the rim without the coat's grow, so that the coats of an area stray alike.
        // The result stays within -1 and 1.
        const float stray = (std::sin(rim.x * 0.013f + rim.y * 0.007f) + std::sin(rim.x * 0.005f - rim.y * 0.011f)) / 2;
        // The max keeps an inward stray from pulling the edge through the core and out on its
        // other side.
        return spoke.from + way * (std::max(0.0f, area.r + coat.grow + wobble * stray) + beyond);
    };
    const std::vector<Flat> core = coreOf(area);
    const std::vector<Spoke> spokes = spokesAround(core);
    // The area around a patch has no inward corner as long as its edge doesn't wobble, so it can stay one facet.
    const bool isOnePiece = area.way.empty() && wobble == 0;
    if (isOnePiece) {
        Facet& all = facets.emplace_back();
        for (const Spoke& spoke : spokes)
            all.push_back(corner(edge(spoke, 0)));
    } else if (area.patch.size() > 2) {
        // The pieces below reach from the core to the edge, so the core itself needs filling. One
        // or two corners enclose nothing.
        Facet& middle = facets.emplace_back();
        for (const Flat point : core)
            middle.push_back(corner(point));
    }
    for (std::size_t i = 0; i < spokes.size(); ++i) {
        const Spoke &one = spokes[i], &next = spokes[(i + 1) % spokes.size()];
        const FacetCorner first = corner(edge(one, 0)), second = corner(edge(next, 0));
        if (!isOnePiece)
            facets.push_back({corner(one.from), first, second, corner(next.from)});
        if (coat.feather > 0)
            facets.push_back({first, corner(edge(one, coat.feather), 0), corner(edge(next, coat.feather), 0), second});
    }
}

// Twice the area between three corners, below 0 where they don't go clockwise.
float turn(const FacetCorner& a, const FacetCorner& b, const FacetCorner& c)
{
    // With y downwards, {0, 0}, {1, 0}, {1, 1} gives 1 * 1 - 0 * 1 = 1, so clockwise is positive.
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

// Small facets are left out: there are hundreds of them, and they would hide next to nothing.
bool canHide(const Facet& facet)
{
    constexpr float least = 2000; // square pixels
    float area = 0;
    for (std::size_t i = 2; i < facet.size(); ++i)
        area += turn(facet[0], facet[i - 1], facet[i]) / 2;
    return area > least && std::ranges::all_of(facet, [](const FacetCorner& it) { return it.cover == 1; });
}

// Relies on an upper facet without inward corners: if no corner of the lower one is outside an
// edge, none of its ground is. A shared edge still counts as hidden, but a facet that two others
// cover between them counts as visible.
bool hides(const Facet& upper, const Facet& lower)
{
    for (std::size_t i = 0; i < upper.size(); ++i) {
        const FacetCorner &a = upper[i], &b = upper[(i + 1) % upper.size()];
        if (std::ranges::any_of(lower, [&](const FacetCorner& it) { return turn(a, b, it) < 0; }))
            return false;
    }
    return true;
}

bool contains(const Facet& facet, Pixel point)
{
    bool inside = false;
    for (std::size_t i = 0, before = facet.size() - 1; i < facet.size(); before = i++) {
        const FacetCorner &a = facet[before], &b = facet[i];
        // An odd number of edges crossed to the right means inside. The first test also leaves out
        // level edges, for which the division would be by 0.
        if ((a.y > point.y) != (b.y > point.y) && point.x < a.x + (b.x - a.x) * (point.y - a.y) / (b.y - a.y))
            inside = !inside;
    }
    return inside;
}

// Works out the soil of each cell, sets the props, and closes what they stand on.
class Surveyor
{
public:
    explicit Surveyor(const TownPlan& plan)
        : plan_(plan), grid_({plan.id, plan.cell, plan.cell, plan.size[0] / plan.cell, plan.size[1] / plan.cell,
                              plan.size[0], plan.size[1]}),
          soils_(static_cast<std::size_t>(grid_.info().gridXNum * grid_.info().gridYNum))
    {
    }

    TownLayout survey()
    {
        for (const Soil& soil : plan_.soils)
            lay(soil);
        for (const PropRow& row : plan_.props) {
            // Seeded anew for each row, so that a change to one row doesn't move the props of
            // another.
            dice_.seed(static_cast<unsigned>(row.step) + static_cast<unsigned>(row.at.size()) + 1);
            row.on.empty() ? set(row) : strew(row);
        }
        // Has to come before reachable, which copies the state of the cells as it finds them.
        for (const Prop& prop : props_)
            veil(prop);
        return {std::move(props_), reachable()};
    }

private:
    // From 0 to 0.999. The standard fixes the engine's numbers but not what its distributions make
    // of them, so using one here could let two machines differ.
    float chance() { return static_cast<float>(dice_() % 1000) / 1000; }
    // Cells count from 1 and lie column by column: with 50 cells to a column, {2, 3} is at 1 * 50
    // + 3 - 1 = 52.
    const Soil*& soilAt(Cell cell) { return soils_[std::size_t((cell.x - 1) * grid_.info().gridYNum + cell.y - 1)]; }

    void eachCell(Pixel from, Pixel to, FunctionRef<void(Cell, Pixel)> step) const
    {
        const Cell first = grid_.netPixel2Grid(from), last = grid_.netPixel2Grid(to);
        for (int x = first.x; x <= last.x; ++x)
            for (int y = first.y; y <= last.y; ++y)
                step({x, y}, grid_.grid2NetPixel({x, y}));
    }

    void lay(const Soil& soil)
    {
        for (const Facet& facet : facetsOf(soil, {.feather = 0})) {
            const auto [left, right] = std::ranges::minmax(facet, {}, &FacetCorner::x);
            const auto [top, bottom] = std::ranges::minmax(facet, {}, &FacetCorner::y);
            eachCell({left.x, top.y}, {right.x, bottom.y}, [&](Cell cell, Pixel centre) {
                if (!contains(facet, centre))
                    return;
                // The last soil over a cell's centre decides, so a walkable one opens again what
                // an earlier one had blocked.
                soilAt(cell) = &soil;
                grid_.set(cell, soil.walk ? GridState::NORMAL : GridState::NO_WALKING);
            });
        }
    }

    void set(const PropRow& row)
    {
        std::size_t count = 0;
        for (std::size_t i = 0; i < row.at.size(); ++i) {
            // The last place is paired with itself: the distance is 0, and it gets its one prop.
            const Place &from = row.at[i], &to = row.at[std::min(i + 1, row.at.size() - 1)];
            // Rounding spreads the props evenly: 340 at a step of 100 makes 3 steps of 113.3. The
            // end of a stretch is left to the next, which starts there.
            const float steps = row.step > 0 ? std::round(std::hypot(to[0] - from[0], to[1] - from[1]) / row.step) : 0;
            for (float k = 0; k < std::max(1.0f, steps); ++k) {
                const float part = steps > 0 ? k / steps : 0;
                put(row, count++, {std::lerp(from[0], to[0], part), std::lerp(from[1], to[1], part)});
            }
        }
    }

    void strew(const PropRow& row)
    {
        const auto fits = [&](float x, float y) {
            // Null where no soil lies or a prop has blocked the cell. Set props don't ask, so
            // their rows have to come before the strewn ones that should keep clear of them.
            const Soil* soil = soilAt(grid_.netPixel2Grid({x, y}));
            return soil && soil->name == row.on;
        };
        const float gap = row.clear;
        float shift = 0;
        // Every second line is shifted by half a step, so the places alternate like the fields of
        // one colour on a chessboard.
        for (float line = 0; line < float(plan_.size[1]) + row.step; line += row.step / 2, shift = row.step / 2 - shift)
            for (float along = shift; along < float(plan_.size[0]) + row.step / 2; along += row.step) {
                // At a step of 100 and a stray of 0.4, x moves by up to 40 and y by up to 20.
                const float x = along + (chance() * 2 - 1) * row.stray * row.step;
                const float y = line + (chance() - 0.5f) * row.stray * row.step;
                if (chance() >= row.gaps && fits(x, y) && fits(x - gap, y) && fits(x + gap, y) && fits(x, y - gap) &&
                    fits(x, y + gap / 2))
                    put(row, dice_(), {x, y});
            }
    }

    void put(const PropRow& row, std::size_t which, Pixel at)
    {
        // Static, because props keep a pointer to it after the survey.
        static const PropKind harmless;
        const std::string& name = row.of[which % row.of.size()];
        const auto kind = plan_.kinds.find(name);
        block(props_.emplace_back(Prop{name, kind == plan_.kinds.end() ? &harmless : &kind->second, at,
                                       std::lerp(row.sizes[0], row.sizes[1], chance())}));
    }

    // Nothing is strewn where something stands.
    void block(const Prop& prop)
    {
        constexpr float elbowRoom = 16;
        const PropKind& kind = *prop.kind;
        if (kind.round == 0 && kind.foot[0] == 0)
            return;
        const float unit = kitUnit * prop.size, radius = kind.round * unit + elbowRoom;
        const float u = kind.foot[0] * unit / 2 + elbowRoom / 2, v = kind.foot[1] * unit / 2 + elbowRoom / 2;
        // The foot is a slanted rhombus that reaches u + v sideways. A foot of 20 by 10 at size 1
        // gives 27.2 + 8 and 13.6 + 8, so 56.8 pixels.
        const float reach = std::max(radius, u + v);
        const Cell own = grid_.netPixel2Grid(prop.at);
        eachCell({prop.at.x - reach, prop.at.y - reach}, {prop.at.x + reach, prop.at.y + reach},
                 [&](Cell cell, Pixel at) {
                     const float dx = at.x - prop.at.x, dy = at.y - prop.at.y;
                     // The prop's own cell is closed even when its shape is too small to hold a
                     // cell's centre.
                     if (cell == own || std::hypot(dx, 2 * dy) < radius ||
                         (std::abs(dy + dx / 2) < u && std::abs(dy - dx / 2) < v)) {
                         grid_.set(cell, GridState::NO_WALKING);
                         soilAt(cell) = nullptr;
                     }
                 });
    }

    void veil(const Prop& prop)
    {
        const float wide = prop.kind->hides[0] * kitUnit * prop.size, high = prop.kind->hides[1] * kitUnit * prop.size;
        eachCell({prop.at.x - wide / 2, prop.at.y - high}, {prop.at.x + wide / 2, prop.at.y}, [&](Cell cell, Pixel at) {
            if (grid_.isWalkEnable(cell) && prop.hides(at))
                grid_.set(cell, GridState::TRANSPARENT);
        });
    }

    // The grid without the cells to which no way leads: so every tap finds a way.
    WalkGrid reachable() const
    {
        std::vector<Cell> hearts{grid_.netPixel2Grid({plan_.heart[0], plan_.heart[1]})};
        for (const Place& heart : plan_.hearts)
            hearts.push_back(grid_.netPixel2Grid({heart[0], heart[1]}));
        // Starts out blocked and takes over each reached cell's own state, so that transparent
        // cells stay so.
        WalkGrid reached(grid_.info(), GridState::NO_WALKING);
        for (const Cell cell : grid_.reachableFrom(std::move(hearts)))
            reached.set(cell, grid_.at(cell));
        return reached;
    }

    const TownPlan& plan_;
    WalkGrid grid_;
    std::vector<const Soil*> soils_;
    std::vector<Prop> props_;
    std::minstd_rand dice_;
};

}

TownPlan TownPlan::read(const std::string& text)
{
    constexpr float leastStep = 16;
    auto plan = readRecord<TownPlan>(Value::parse(text, nullptr, true, true), "town");
    require(plan.cell > 0, "a town's cells need a size");
    for (const Soil& soil : plan.soils)
        for (const TownArea& area : soil.areas)
            require(area.way.size() > 1 || (area.way.empty() && !area.patch.empty()), "an area is a way or a patch");
    // The loops in strew advance by the step and would not end at 0, so a row without one may only
    // have set places.
    for (const PropRow& row : plan.props)
        require(!row.of.empty() && (row.step >= leastStep || (row.step == 0 && row.on.empty())),
                "props need a picture, and room between them");
    return plan;
}

std::vector<Facet> facetsOf(const Soil& soil, const Coat& coat)
{
    std::vector<Facet> facets;
    for (const TownArea& area : soil.areas)
        addFacets(facets, area, soil.wobble, coat);
    return facets;
}

bool showsBelow(std::vector<Facet>& above, const Facet& facet)
{
    // A hidden facet needn't be added: whatever it would hide is hidden by the upper one as well.
    if (std::ranges::any_of(above, [&](const Facet& upper) { return hides(upper, facet); }))
        return false;
    if (canHide(facet))
        above.push_back(facet);
    return true;
}

bool Prop::hides(Pixel feet) const
{
    const float unit = kitUnit * size;
    // Feet level with the prop are not behind it. At size 1, hides of {100, 80} reach 217.6 pixels
    // up and 136 to each side.
    return feet.y < at.y && at.y - feet.y < kind->hides[1] * unit &&
           std::abs(feet.x - at.x) < kind->hides[0] * unit / 2;
}

TownLayout layOut(const TownPlan& plan)
{
    // survey moves the props out, so a Surveyor serves for one call.
    return Surveyor(plan).survey();
}

}
