#pragma once

#include "core/tables.h"
#include "scene/stamps.h"

namespace vq
{

// The look of a stretch of country. Its pictures are named without "map_".
struct Land {
    static constexpr auto table = "campaign_land";

    std::array<std::string, 2> sky; // above, and at the horizon
    std::string ground, light, dark, road, water;
    std::string shade = "#ffffff";  // on all that stands there
    std::vector<std::string> above; // clouds, stars
    std::vector<std::string> far;   // along the horizon
    std::vector<std::string> tall;  // in groves
    std::vector<std::string> low;   // here and there
    float woods = 1;                // a factor on the number of groves

    static void fields(auto& f)
    {
        f("sky", &Land::sky, needed);
        f("ground", &Land::ground, needed);
        f("light", &Land::light, needed);
        f("dark", &Land::dark, needed);
        f("road", &Land::road, needed);
        f("water", &Land::water, needed);
        f("shade", &Land::shade);
        f("above", &Land::above, needed);
        f("far", &Land::far, needed);
        f("tall", &Land::tall, needed);
        f("low", &Land::low, needed);
        f("woods", &Land::woods);
    }
};

// A landscape under its sky, with a road through it: the map, a chapter's page, a stage's picture. It is stamped from
// the pieces of one atlas, so a new chapter costs no painting; where each lies follows from the seed.
class Scenery final : public Stamps
{
public:
    struct Region {
        const Land* land;
        float x = 0; // of its middle; neighbours run into each other
    };
    struct Plan {
        Size size;
        float horizon = 0; // its height
        float shore = 0;   // the sea reaches about so high
        std::vector<Region> regions;
        std::vector<Vec2> road;      // it winds through these
        std::vector<Rect> clearings; // nothing stands in them or hides them
        float scale = 1;             // of all that stands there
        std::uint32_t seed = 1;
    };
    explicit Scenery(const Plan& plan);
};

}
