#pragma once

#include "core/record.h"
#include "walking/rules/walk_grid.h"

// One description of a walking map, "towns/ID.json". Its picture and its walk grid are both worked out from it, so they
// can't disagree. Places are net pixels. The ground is seen at a slant: a circle on it is half as high as wide, and
// widths are measured from left to right.

namespace vq
{

using Place = std::array<float, 2>;

// Pictures of props are drawn in the units of the city's kit; one of those is so many pixels of the map.
inline constexpr float kitUnit = 2.72f;

// A stretch of ground: all within `r` of a winding way, or of a patch whose corners go clockwise, none of them inward.
struct TownArea {
    std::vector<Place> way, patch;
    float r = 0;
    static void fields(auto& f)
    {
        f("way", &TownArea::way), f("patch", &TownArea::patch), f("r", &TownArea::r, needed);
    }
};

// One layer of paint over all areas of a soil.
struct Coat {
    std::string floor = "plain"; // the picture "hub_floor_" that repeats
    std::string colour = "ffffff";
    float grow = 0;    // beyond the area's edge
    float feather = 2; // and fading over so much more
    float drop = 0;    // further down: the side of a kerb
    float dapple = 0;  // how much darker it is here and there

    static void fields(auto& f)
    {
        f("floor", &Coat::floor), f("colour", &Coat::colour), f("grow", &Coat::grow);
        f("feather", &Coat::feather), f("drop", &Coat::drop), f("dapple", &Coat::dapple);
    }
};

// A kind of ground. Later ones lie on earlier ones.
struct Soil {
    std::string name;
    bool walk = true;
    float wobble = 0; // so far its edge strays
    std::vector<Coat> coats;
    std::vector<TownArea> areas;

    static void fields(auto& f)
    {
        f("name", &Soil::name, needed), f("walk", &Soil::walk), f("wobble", &Soil::wobble);
        f("coats", &Soil::coats), f("areas", &Soil::areas, needed);
    }
};

// What moves on a prop, so many units of the kit right of its feet and above them.
struct PropLife {
    std::string water, wheel, particles; // one of: an animation, a picture that turns, a kind of particles
    Place at{};
    float scale = 1;

    static void fields(auto& f)
    {
        f("water", &PropLife::water), f("wheel", &PropLife::wheel), f("particles", &PropLife::particles);
        f("at", &PropLife::at), f("scale", &PropLife::scale);
    }
};

// What the picture "hub_NAME" is to those who walk, in units of the kit. One without a kind is in nobody's way.
struct PropKind {
    Place foot{};    // it covers so much along u and v,
    float round = 0; // or a circle of this radius
    Place hides{};   // and who stands behind it, within this width and height
    bool flat = false;
    float drift = 0; // it wanders so far to the side and back
    std::vector<PropLife> life;

    static void fields(auto& f)
    {
        f("foot", &PropKind::foot), f("round", &PropKind::round), f("hides", &PropKind::hides);
        f("flat", &PropKind::flat), f("drift", &PropKind::drift), f("life", &PropKind::life);
    }
};

// Props at some places; with a `step` all along the line through them; or strewn all over the soil `on`.
struct PropRow {
    std::vector<std::string> of; // set in turn, or strewn by chance
    std::vector<Place> at;
    std::string on;
    float step = 0;
    float gaps = 0;    // this part of the strewn places stays empty
    float clear = 0;   // so far from other soils
    float stray = .4f; // off their grid, in steps
    Place sizes{1, 1};

    static void fields(auto& f)
    {
        f("of", &PropRow::of, needed), f("at", &PropRow::at), f("on", &PropRow::on), f("step", &PropRow::step);
        f("gaps", &PropRow::gaps), f("clear", &PropRow::clear), f("stray", &PropRow::stray),
            f("sizes", &PropRow::sizes);
    }
};

struct TownPlan {
    int id = 0;
    std::array<int, 2> size{};
    int cell = 0;
    Place heart{};             // what can't be reached from here is blocked,
    std::vector<Place> hearts; // nor from these, where lords come by other ways than on foot
    std::vector<Soil> soils;
    std::map<std::string, PropKind, std::less<>> kinds;
    std::vector<PropRow> props;

    // Throws for a text that is no plan.
    static TownPlan read(const std::string& text);

    static void fields(auto& f)
    {
        f("id", &TownPlan::id, needed), f("size", &TownPlan::size, needed), f("cell", &TownPlan::cell, needed);
        f("heart", &TownPlan::heart, needed), f("soils", &TownPlan::soils, needed);
        f("hearts", &TownPlan::hearts);
        f("kinds", &TownPlan::kinds), f("props", &TownPlan::props);
    }
};

// A piece of ground without an inward corner.
struct FacetCorner {
    float x = 0, y = 0;
    float cover = 1; // 0 where the paint has faded out
};
using Facet = std::vector<FacetCorner>;
// All pieces of one coat on a soil.
std::vector<Facet> facetsOf(const Soil& soil, const Coat& coat);
// Whether any of a facet can be seen, or one of those in `above` hides all of it. To be called for the uppermost facet
// first: each that is solid, and large enough to hide others, is added to `above`.
bool showsBelow(std::vector<Facet>& above, const Facet& facet);

struct Prop {
    std::string name;
    const PropKind* kind = nullptr; // in the plan, which has to outlive it
    Pixel at;
    float size = 1;

    bool hides(Pixel feet) const;
};

// Where everything has come to stand: the same at every visit, and on every machine.
struct TownLayout {
    std::vector<Prop> props;
    WalkGrid grid;
};
TownLayout layOut(const TownPlan& plan);

}
