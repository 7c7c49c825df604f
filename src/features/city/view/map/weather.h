#pragma once

#include "scene/particles.h"

namespace vq
{

// Rain or a sandstorm over a map, one at a time. It stands where the window is; what lands on the ground moves with the
// map.
class WeatherEftMgr : public Node
{
public:
    enum class Kind { eNone, eRain, eSandStorm };

    explicit WeatherEftMgr(Node& mapBg) : mapBg_(mapBg) {}

    // The weather before it dies away in a few seconds.
    void showWeather(Kind kind);

protected:
    void onResize() override;

private:
    Node& mapBg_;
    std::vector<Weak<Particles>> current_;
};

}
