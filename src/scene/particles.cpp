/*
 * Simulates and draws many short-lived pictures as plain structs in one vector instead of as
 * nodes. A kind is read from a pack, its sizes and colours are sampled into tables of 64 steps,
 * and a frame step then ages, moves, removes and adds particles. draw() looks sizes and colours up
 * by age, which relies on step() having removed what reached the age of 1.
 */
#include "scene/particles.h"

#include "core/chance.h"
#include "core/log.h"
#include "core/record.h"
#include "scene/turn.h"

namespace vq
{

namespace
{

constexpr std::size_t most = 10000; // of one node, whatever a file asks for
constexpr float longestStep = 0.1f; // after an absence they begin anew, instead of all that were missed at once

ParticleKind read(std::string_view name)
{
    const std::string file = fmt::format("particles/{}.json", name);
    auto kind = Pictures::current().packs().load(file, [&](const std::string& text) {
        auto read = readRecord<ParticleKind>(Value::parse(text), file);
        // add() divides by the life, so it must stay above 0.
        const auto isLife = [](float seconds) { return seconds >= 0.001f && seconds <= 3600; };
        const bool isRate = read.rate >= 0 && read.rate <= float(most);
        if (read.sizes.empty() || read.colours.empty() || !std::ranges::all_of(read.life, isLife) || !isRate)
            throw DataError(file + ": a size, a colour and a life are needed");
        return read;
    });
    if (!kind) {
        printError("there are no particles {}", name);
        // Without rate or burst this kind shows nothing, and its node leaves once 0.01 seconds
        // have passed.
        return {.duration = 0.01f};
    }
    return *std::move(kind);
}

// The value at a part of the way through a list.
template <class T>
auto along(const std::vector<T>& list, float part, auto blend)
{
    // Of four values at 0.5 the place is 1.5, halfway between the second and the third. At 1 there
    // is no next one, so the last is blended with itself. The list may not be empty.
    const float place = part * static_cast<float>(list.size() - 1);
    const auto before = static_cast<std::size_t>(place);
    return blend(list[before], list[std::min(before + 1, list.size() - 1)], place - static_cast<float>(before));
}

float blend(float a, float b, float part)
{
    return a + (b - a) * part;
}

}

Particles::Particles(std::string_view name) : Particles(read(name)) {}

Particles::Particles(ParticleKind kind)
    : kind_(std::move(kind)), picture_(Pictures::current().get(kind_.picture)), random_(anySeed())
{
    for (std::size_t i = 0; i < steps; ++i) {
        const float part = static_cast<float>(i) / (steps - 1);
        sizes_[i] = along(kind_.sizes, part, blend);
        const auto colour = along(kind_.colours, part, [](const auto& a, const auto& b, float between) {
            auto one = [&](std::size_t c) { return static_cast<std::uint8_t>(blend(a[c], b[c], between) + 0.5f); };
            return Color{one(0), one(1), one(2), one(3)};
        });
        // Alpha goes to 0 only after the premultiplication, which still needs it.
        colours_[i] = kind_.glow ? colour.premultiplied().withAlpha(0) : colour.premultiplied();
    }
    // Room for as many as can live at once, so that a steady rain never asks for more.
    const float living = kind_.rate * (std::max(kind_.life[0], kind_.life[1]) + longestStep) + float(kind_.burst) + 1;
    // At 100 a second, lives of 1 to 2 seconds and a burst of 20, `living` is 100 * 2.1 + 20 + 1 =
    // 231.
    particles_.reserve(static_cast<std::size_t>(std::clamp(living, 0.0f, float(most))));
    onFrame([this](float seconds) { step(seconds); });
}

float Particles::any(const std::array<float, 2>& range)
{
    return blend(range[0], range[1],
                 static_cast<float>(random_() - random_.min()) / static_cast<float>(random_.max() - random_.min()));
}

void Particles::step(float seconds)
{
    const Vec2 pull{kind_.gravity[0] * seconds, kind_.gravity[1] * seconds};
    for (std::size_t i = 0; i < particles_.size();) {
        Particle& p = particles_[i];
        p.age += p.pace * seconds;
        if (p.age >= 1) {
            // The last one fills the gap and `i` stays, so that it is looked at next. The order
            // changes.
            p = particles_.back();
            particles_.pop_back();
            continue;
        }
        p.speed += pull;
        p.at += p.speed * seconds;
        p.turn += p.spin * seconds;
        ++i;
    }
    if (!finished_) {
        // The burst waits for the first step, when the node may have got its size and place. It is
        // zeroed, so it comes once.
        add(std::exchange(kind_.burst, 0));
        age_ += seconds;
        due_ += std::min(kind_.rate * std::min(seconds, longestStep), static_cast<float>(most));
        // The fraction stays for the next step: 1.5 due now gives one, and another 1.5 then gives
        // two.
        const int now = static_cast<int>(due_);
        due_ -= static_cast<float>(now);
        add(now);
        finished_ = kind_.duration > 0 && age_ >= kind_.duration;
    }
    if (finished_ && particles_.empty())
        removeSelf();
}

void Particles::add(int count)
{
    // What is left behind moves in the parent's units.
    const Matrix from = kind_.follow ? Matrix() : toParent();
    for (int i = 0; i < count && particles_.size() < most; ++i) {
        const Turn angle(kind_.angle + any({-0.5f, 0.5f}) * kind_.spread);
        const float speed = any(kind_.speed);
        const Vec2 start = from.apply({any({0, size().width}), any({0, size().height})});
        // Taking away where the origin goes leaves the turn and scale of the node, without its
        // shift.
        const Vec2 way = from.apply({angle.sine * speed, angle.cosine * speed}) - from.apply({});
        particles_.push_back({start, way, any(kind_.turn), any(kind_.spin), 0, 1 / any(kind_.life)});
    }
}

void Particles::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    if (particles_.empty() || shade.a == 0)
        return;
    const Color tint = shade.premultiplied();
    for (std::size_t i = 0; i < steps; ++i)
        shaded_[i] = colours_[i] * tint;
    // Particles left behind stand in the parent's units already, so the node's own place is taken
    // out of `at` again.
    const Matrix place = kind_.follow ? at : at * toParent().inverse();
    const Rect& frame = picture_.frame;
    const Vec2 centre = picture_.size.vec() * 0.5f;
    const Rect around{frame.x - centre.x, frame.y - centre.y, frame.width, frame.height};
    for (const Particle& p : particles_) {
        // Ages are below 1 here, so the index stays below 64: 0.5 gives 32.
        const auto now = static_cast<std::size_t>(p.age * steps);
        const Turn turn(p.turn);
        const float sine = turn.sine * sizes_[now], cosine = turn.cosine * sizes_[now];
        canvas.quad(*picture_.texture, place * Matrix{cosine, -sine, sine, cosine, p.at.x, p.at.y}, around,
                    picture_.area, shaded_[now]);
    }
}

}
