#pragma once

#include "puppets.h"

#include <string_view>
#include <vector>

namespace vq::art
{

struct Size {
    double w = 0;
    double h = 0;
};

// Turns drawings into plain SVG.
//
// A drawing is an SVG file of the folder "drawings". {name} stands for a parameter, {name|x} for a parameter or x,
// {w / 2 - 4} for a calculation and {colour.light} for a tone of the palette. <draw name="gem" x="" y="" w="" h=""/>
// puts another drawing in; "emoji/castle" and "glyph/broadsword" come from the icon sets, times="9" repeats it, and
// wears="H5" dresses a figure, which the drawing "puppet" shows in a `view`. <shape tone="red" d=""/> and <cord> are
// inked and shaded, see shapes.h. The gradients, filters and patterns of look.svg are at hand everywhere.
class Drawings
{
public:
    Drawings(std::filesystem::path recipes, std::filesystem::path iconSets, std::filesystem::path cache);

    const Puppets& puppets() const { return puppets_; }

    // The whole SVG document of a drawing, `size` design units large.
    std::string document(const std::string& name, const Parameters& parameters, Size size);

    // The same for a piece of SVG text instead of a named drawing.
    std::string documentOf(std::string_view body, const Parameters& parameters, Size size);

    // Puts the parameters into a text, such as the name of a picture.
    std::string fill(std::string_view text, const Parameters& parameters) const;

private:
    std::string expand(std::string_view body, const Parameters& parameters);
    std::string stroke(std::string_view text, Parameters tag, const Parameters& parameters);
    std::string copies(const Parameters& tag, const Parameters& parameters);
    std::string placed(const Parameters& tag, const Parameters& parameters);
    std::string value(std::string_view expression, const Parameters& parameters) const;
    const std::string& source(const std::string& name);
    std::string icon(const std::string& name);
    std::string sharedDefinitions(const std::string& body) const;

    std::filesystem::path recipes_;
    std::filesystem::path iconSets_;
    std::filesystem::path cache_;
    Puppets puppets_;
    std::map<std::string, Parameters, std::less<>> palette_;
    std::vector<std::pair<std::string, std::string>> look_; // id and element, in the order of the file
    std::map<std::string, std::string> sources_;
    std::map<std::string, nlohmann::json> sets_;
    int parts_ = 0; // numbers the parts of one document, so that their ids stay apart
    int depth_ = 0;
};

}
