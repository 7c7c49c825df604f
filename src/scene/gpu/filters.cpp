/*
 * Pairs shader source with up to four rows of numbers and draws nothing itself. Grey and hue share
 * one source, a matrix over the picture's channels. Filters compare sources by pointer, so equal
 * arguments to a built-in function give equal filters, while each successful read in shaderFilter
 * makes a source of its own.
 */
#include "scene/gpu/filters.h"

#include "core/log.h"
#include "scene/pictures.h"

#include <numbers>

namespace vq
{

namespace
{

using Row = std::array<float, 4>;

// Red, green and blue, each as a sum of what the picture has.
const auto mixed = std::make_shared<const std::string>(R"(
vec4 shade(vec4 texel, vec4 tint, vec2 at) {
    vec4 seen = texel * tint;
    float most = texel.a * max(tint.a, max(tint.r, max(tint.g, tint.b))); // light has colour but no alpha
    return vec4(clamp(vec3(dot(p0, seen), dot(p1, seen), dot(p2, seen)), 0.0, most), seen.a);
})");

// With a threshold of 1.75 in p0.x, two covered points of the twelve give a line of strength 0.25,
// three a full one. The factor 1 - texel.a puts the line beneath the picture.
const auto outlined = std::make_shared<const std::string>(R"(
vec4 shade(vec4 texel, vec4 tint, vec2 at) {
    float covered = 0.0;
    for (int i = 0; i < 12; ++i) {
        float angle = float(i) * 0.5235988;
        covered += texture(picture, at + vec2(cos(angle), sin(angle)) * reach).a;
    }
    return (texel + p1 * clamp(covered - p0.x, 0.0, 1.0) * (1.0 - texel.a)) * tint;
})");

}

Filter greyFilter(Row weights)
{
    return {mixed, {weights, weights, weights}};
}

// Red, green and blue as a point in space, turned around the line on which all greys lie.
Filter hueFilter(float degrees)
{
    // At 120 degrees `same` and `before` are 0 and `after` is 1, so red becomes green. Each row
    // adds up to 1, which keeps greys as they are.
    const float angle = degrees * std::numbers::pi_v<float> / 180;
    const float cosine = std::cos(angle), third = (1 - cosine) / 3, sine = std::sin(angle) / std::sqrt(3.0f);
    const float same = cosine + third, before = third - sine, after = third + sine;
    return {mixed, {{{same, before, after, 0}, {after, same, before, 0}, {before, after, same, 0}}}};
}

Filter outlineFilter(Color colour, float radius, float threshold)
{
    const Color line = colour.premultiplied();
    auto part = [](std::uint8_t value) { return static_cast<float>(value) / 255; };
    return {outlined, {{{threshold}, {part(line.r), part(line.g), part(line.b), part(line.a)}}}, radius};
}

Filter shaderFilter(std::string_view name, std::array<Row, 4> values)
{
    auto source = Pictures::current().packs().read(fmt::format("shaders/{}.fsh", name));
    if (!source) {
        printError("there is no shader {}", name);
        return {};
    }
    return {std::make_shared<const std::string>(*std::move(source)), values};
}

}
