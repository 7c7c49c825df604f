#pragma once

#include "scene/node.h"
#include "scene/pictures.h"

#include <random>

namespace vq
{

// How the particles of one kind come and go: "particles/NAME.json" of the packs. Pairs are the least and the most; of a
// list of sizes or colours each particle passes through all in its life.
struct ParticleKind {
    std::string picture = "glow";
    float rate = 0;                     // so many a second
    int burst = 0;                      // and so many at once at the start
    float duration = 0;                 // seconds until no more come; 0: for ever
    std::array<float, 2> life{1, 1};    // seconds
    std::array<float, 2> speed{0, 0};   // units a second
    float angle = 0;                    // where they set off to: 0 up, 90 right
    float spread = 360;                 // degrees around that
    std::array<float, 2> gravity{0, 0}; // by how much their speed changes in a second, to the right and up
    std::array<float, 2> turn{0, 0};    // degrees at the start
    std::array<float, 2> spin{0, 0};    // degrees a second
    std::vector<float> sizes{1};        // as parts of the picture's
    std::vector<std::array<std::uint8_t, 4>> colours{{255, 255, 255, 255}}; // red, green, blue, alpha
    bool glow = false;                                                      // light that is added to what is there
    bool follow = false; // they move with the node; otherwise it leaves them behind

    static void fields(auto& f)
    {
        f("picture", &ParticleKind::picture);
        f("rate", &ParticleKind::rate);
        f("burst", &ParticleKind::burst);
        f("duration", &ParticleKind::duration);
        f("life", &ParticleKind::life);
        f("speed", &ParticleKind::speed);
        f("angle", &ParticleKind::angle);
        f("spread", &ParticleKind::spread);
        f("gravity", &ParticleKind::gravity);
        f("turn", &ParticleKind::turn);
        f("spin", &ParticleKind::spin);
        f("sizes", &ParticleKind::sizes);
        f("colours", &ParticleKind::colours);
        f("glow", &ParticleKind::glow);
        f("follow", &ParticleKind::follow);
    }
};

// Sparks, snow, smoke: thousands of small pictures that live for a moment. They start anywhere in the node's rectangle,
// which is a point unless it is given a size. When no more are to come, the node leaves with the last one.
class Particles : public Node
{
public:
    explicit Particles(std::string_view name);
    explicit Particles(ParticleKind kind);

    // No more come; those that are there live on.
    void finish() { finished_ = true; }
    std::size_t count() const { return particles_.size(); }

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

private:
    struct Particle {
        Vec2 at, speed;
        float turn, spin; // in degrees
        float age, pace;  // parts of its life, and how many of them a second takes
    };

    void step(float seconds);
    void add(int count);
    float any(const std::array<float, 2>& range);

    static constexpr std::size_t steps = 64; // of a life, in sizes and colours

    ParticleKind kind_;
    Picture picture_;
    std::array<float, steps> sizes_;
    std::array<Color, steps> colours_, shaded_;
    std::vector<Particle> particles_;
    std::minstd_rand random_;
    float due_ = 0; // how many should have come, in part
    float age_ = 0;
    bool finished_ = false;
};

}
