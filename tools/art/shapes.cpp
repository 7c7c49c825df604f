/*
 * Writes the SVG of shaded shapes and cords by layering one path in several tones, with widths
 * from the tag or the usual ones.
 */
#include "shapes.h"

#include <algorithm>
#include <fmt/format.h>
#include <sstream>

namespace vq::art
{

namespace
{

constexpr double usualLine = 1.5, usualShade = 2.6;

double number(const Parameters& tag, const char* name, double usual)
{
    const auto found = tag.find(name);
    return found == tag.end() ? usual : std::stod(found->second);
}

// The deepest tone at half its light: a line in the colour of what it surrounds is softer than a black one.
std::string inkOf(const Parameters& tones)
{
    // The mask drops the bit that each channel shifts into the next. "#204060" becomes 102030 and,
    // with the warm offset, "#182432"; a channel reaches at most 87, so none overflows.
    return fmt::format("#{:06x}", (std::stoul(tones.at("deep").substr(1), nullptr, 16) >> 1 & 0x7f7f7f) + 0x080402);
}

std::string pathOf(const Parameters& tag)
{
    std::string path = tag.contains("d") ? tag.at("d") : "";
    std::istringstream rounds(tag.contains("at") ? tag.at("at") : "");
    for (std::string round; std::getline(rounds, round, ',');) {
        std::istringstream numbers(round);
        double x = 0, y = 0, wide = 0, high = 0;
        numbers >> x >> y >> wide;
        // A round with three numbers is a circle, as "10 20 5"; a fourth makes it an ellipse.
        if (!(numbers >> high))
            high = wide;
        // Two half arcs are needed, because SVG draws nothing for an arc that ends where it
        // starts.
        path +=
            fmt::format("M{0:g} {1:g}a{2} {3} 0 1 1 {4} 0a{2} {3} 0 1 1 -{4} 0Z", x - wide, y, wide, high, 2 * wide);
    }
    return path;
}

}

// The line is drawn at twice its width, as the fill then covers the inner half. The lit copy is
// shifted by -2.6 and -2.08 for the usual shade and clipped to the path, so dark remains at the
// lower right. The id must be unique within the document.
std::string shape(const Parameters& tag, const Parameters& tones, const std::string& id)
{
    const double shade = number(tag, "shade", usualShade);
    return fmt::format(
        R"svg(<path d="{d}" fill="none" stroke="{ink}" stroke-width="{line}" stroke-linejoin="round"/>)svg"
        R"svg(<linearGradient id="{id}-lit" x2=".55" y2="1"><stop stop-color="{light}"/>)svg"
        R"svg(<stop offset=".5" stop-color="{base}"/></linearGradient><clipPath id="{id}"><path d="{d}"/></clipPath>)svg"
        R"svg(<path d="{d}" fill="{dark}"/><g clip-path="url(#{id})">)svg"
        R"svg(<path d="{d}" fill="url(#{id}-lit)" transform="translate({x:g} {y:g})"/>)svg",
        fmt::arg("d", pathOf(tag)), fmt::arg("id", id), fmt::arg("ink", inkOf(tones)),
        fmt::arg("line", 2 * number(tag, "line", usualLine)), fmt::arg("light", tones.at("light")),
        fmt::arg("base", tones.at("base")), fmt::arg("dark", tones.at("dark")), fmt::arg("x", -shade),
        fmt::arg("y", -shade * 0.8));
}

std::string cord(const Parameters& tag, const Parameters& tones)
{
    const double width = number(tag, "width", 3);
    const auto stroke = [&](const std::string& colour, double wide, double lift) {
        return fmt::format(
            R"svg(<path d="{0}" stroke="{1}" stroke-width="{2:g}" transform="translate({3:g} {3:g})"/>)svg",
            tag.at("d"), colour, wide, -lift);
    };
    // Each stroke lies on the one before. A width of 3 gives ink 5.55, dark 3, base 2.04 and light
    // 0.6, the last two shifted towards the upper left.
    return R"(<g fill="none" stroke-linecap="round" stroke-linejoin="round">)" +
           stroke(inkOf(tones), width + 2 * number(tag, "line", usualLine * 0.85), 0) +
           stroke(tones.at("dark"), width, 0) + stroke(tones.at("base"), width * 0.68, width * 0.11) +
           stroke(tones.at("light"), width * 0.2, width * 0.2) + "</g>";
}

}
