/*
 * Changes the weather by starting the particles listed for a kind and letting the former ones run
 * out 3 seconds later, so the two overlap. A kind without a row in the table just ends the old
 * weather.
 */
#include "city/view/map/weather.h"

namespace vq
{

namespace
{

using Kind = WeatherEftMgr::Kind;

constexpr double dyingSeconds = 3;
constexpr float beyondWindow = 150; // what is blown in begins outside

constexpr struct {
    Kind kind;
    const char* particles;
    bool onGround;
} effects[] = {
    {Kind::eRain, "particle_rain", false},
    {Kind::eRain, "particle_raindrop", true},
    {Kind::eRain, "particle_raindrop2", false},
    {Kind::eSandStorm, "particle_sandstorm", false},
};

}

void WeatherEftMgr::showWeather(Kind kind)
{
    for (const Weak<Particles>& old : std::exchange(current_, {}))
        if (old)
            old->performWithDelay([old] { old->finish(); }, dyingSeconds);
    for (const auto& effect : effects) {
        if (effect.kind != kind)
            continue;
        Particles& particles = (effect.onGround ? mapBg_ : *this).add<Particles>(effect.particles);
        particles.anchor(0, 0).size(mapBg_.size()).z(effect.onGround ? -1 : 1);
        current_.emplace_back(particles);
    }
    onResize();
}

void WeatherEftMgr::onResize()
{
    // Particles on the ground belong to mapBg_ and keep the map's size; those here get the
    // window's size plus the margin, also while they are dying out.
    for (const auto& particles : children())
        particles->size(size().width + beyondWindow, size().height + beyondWindow);
}

}
