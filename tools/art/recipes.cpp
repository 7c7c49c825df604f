/*
 * Expands families written in JSON into the pictures, animations and puppets of Recipes.
 * readRecipes hands each family, and each variant under "also", to a Family, which works out the
 * members, fills in their parameters and makes a puppet, an animation or a single picture of each.
 * Pictures go through Recipes::add, which refuses a taken name and computes the digest. Nothing is
 * painted here: a picture leaves with its finished SVG and its size.
 */
#include "recipes.h"

#include "builder.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <fmt/format.h>
#include <numbers>
#include <set>
#include <sstream>

namespace vq::art
{

using nlohmann::json;

namespace
{

std::string text(const json& value)
{
    return value.is_string() ? value.get<std::string>() : value.dump();
}

std::vector<std::string> words(const std::string& line)
{
    std::istringstream stream(line);
    return {std::istream_iterator<std::string>(stream), {}};
}

// All members of a family: each value of the first "each" with each value of the next.
//
//   "colour": ["green", "red"]           {colour} is green, then red
//   "id icon": {"G": "coin", ...}        {id} is G and {icon} is coin
//   "state": {"_pressed": {"dy": 2}}     {state} is _pressed and {dy} is 2
//   "wears": "H*"                        {wears} is each costume with such a name
std::vector<Parameters> members(const json& each, const Parameters& common, const Puppets& puppets)
{
    // The list starts with one member that has just the common parameters, and each key multiplies
    // it: two colours and three sizes make six. A key without values, such as a pattern that no
    // costume matches, leaves no members at all.
    std::vector<Parameters> result{common};
    for (auto& [key, given] : each.items()) {
        const json values = given.is_string() ? json(puppets.costumes(given)) : given;
        std::vector<std::string> names = words(key);
        std::vector<Parameters> longer;
        for (const Parameters& member : result)
            for (auto& [index, value] : values.items()) {
                Parameters next = member;
                // The first word of the key gets the element of a list, but the key of an object.
                next[names.at(0)] = values.is_array() ? text(value) : index;
                // The fields of an object become parameters under their own names and replace
                // common ones. A plain value in an object needs a second word in the key, or
                // names.at throws.
                if (value.is_object())
                    for (auto& [name, field] : value.items())
                        next[name] = text(field);
                else if (values.is_object())
                    next[names.at(1)] = text(value);
                longer.push_back(std::move(next));
            }
        result = std::move(longer);
    }
    return result;
}

// What the drawing of an animation is told about time: {t} runs from 0 to 1, {sin} and {cos} once around.
void addTime(int frame, Animation animation, Parameters& parameters)
{
    // Integer division goes back to the start of the hold: frame 5 with a hold of 2 counts as 4,
    // which is 0.5 of 8 frames. t stays below 1, so a loop doesn't show its first pose twice.
    double t = static_cast<double>(frame / animation.hold * animation.hold) / animation.frames;
    parameters["t"] = fmt::format("{:.4f}", t);
    parameters["sin"] = fmt::format("{:.4f}", std::sin(t * 2 * std::numbers::pi));
    parameters["cos"] = fmt::format("{:.4f}", std::cos(t * 2 * std::numbers::pi));
}

// A family becomes pictures: one drawing, told something else for each member and frame.
class Family
{
public:
    // The recipe is kept by reference and must outlive the Family. Its own "atlas" goes before the
    // one passed in.
    Family(const json& recipe, const std::string& atlas, Drawings& drawings, Recipes& recipes)
        : recipe_(recipe), atlas_(recipe.value("atlas", atlas)), drawings_(drawings), recipes_(recipes)
    {
    }

    void read()
    {
        // Whatever isn't listed here is told to the drawings as a parameter, so a new field that
        // the Family reads itself belongs in this list too.
        static const std::set<std::string, std::less<>> ownFields = {"each",   "name", "draw",  "size",  "slice",
                                                                     "frames", "hold", "loop",  "views", "atlas",
                                                                     "still",  "also", "pixels"};
        Parameters common;
        for (auto& [key, value] : recipe_.items())
            if (!ownFields.contains(key))
                common[key] = text(value);
        for (Parameters& member : members(recipe_.value("each", json::object()), common, drawings_.puppets())) {
            for (auto& [key, value] : member)
                value = drawings_.fill(value, member); // a parameter may speak of another
            // This comes after the filling, so "wears" may be put together from other parameters,
            // while the costume's own texts are not filled here. merge takes entries out of its
            // source, hence the copy.
            if (member.contains("wears"))
                member.merge(
                    Parameters(drawings_.puppets().costume(member["wears"]))); // but for what the family decides itself
            add(member);
        }
    }

private:
    void add(Parameters& member)
    {
        // With "views" present, "frames" has no effect.
        if (recipe_.contains("views")) {
            addPuppet(member);
            if (recipe_.contains("still"))
                addStill(member);
        } else if (int frames = recipe_.value("frames", 0); frames > 0) {
            // A hold of at least 1 keeps addTime from dividing by zero.
            Animation animation{frames, std::max(1, recipe_.value("hold", 1)), recipe_.value("loop", false)};
            addAnimation(member, animation);
        } else {
            recipes_.add(picture(member));
        }
    }

    // Each part is painted once, with `fine` pixels for a unit of the figure.
    void addPuppet(const Parameters& member)
    {
        const Puppets& puppets = drawings_.puppets();
        const std::string name = field("name", member);
        // Pictures have 2 pixels for a unit by default, so half of "fine" is the scale. With 3,
        // zoom is 1.5, and a box 100 wide becomes 150 units, which are 300 pixels.
        const double zoom = std::stod(member.at("fine")) / 2;
        json row = puppets.figureRow(member);
        std::map<std::string, std::string> pictures; // by their drawing, for views that share them
        for (const std::string view : recipe_["views"]) {
            json seen = puppets.viewRow(member, view);
            seen["parts"] = json::array();
            for (auto& [drawing, box, part] : puppets.parts(member, view)) {
                // A part without a drawing keeps its row, but gets no picture.
                if (!drawing.empty()) {
                    // The size is taken before the insertion, so the first picture ends in #0.
                    // When a drawing comes again, emplace returns the name that it has already,
                    // and nothing is added.
                    const auto [known, isNew] = pictures.emplace(drawing, fmt::format("{}#{}", name, pictures.size()));
                    if (isNew)
                        addPart(known->second, drawing, box, zoom, member);
                    part.update({{"picture", known->second}, {"corner", {box[0], box[1]}}, {"fine", zoom * 2}});
                }
                seen["parts"].push_back(std::move(part));
            }
            row["views"].push_back(std::move(seen));
        }
        if (!recipes_.puppets.emplace(name, std::move(row)).second)
            throw Error(fmt::format("two puppets are named {}", name));
    }

    // The whole figure from the front, in a square.
    void addStill(const Parameters& member)
    {
        const Size size{recipe_["still"].get<double>(), recipe_["still"].get<double>()};
        const std::string svg = drawings_.document("figure/front", member, size);
        recipes_.add({field("name", member) + "_still", "wardrobe_stills", svg, size, {}, {}});
    }

    void addPart(const std::string& name, const std::string& drawing, std::array<double, 4> box, double zoom,
                 const Parameters& told)
    {
        const Size size{box[2] * zoom, box[3] * zoom};
        // The box's upper left corner moves to the origin before the scaling. For a box at -20,
        // -50 of 40 x 60 and a zoom of 1.5, the picture is 60 x 90 and the joint lies at 30, 75.
        const std::string body =
            fmt::format(R"svg(<g transform="scale({}) translate({} {})">{}</g>)svg", zoom, -box[0], -box[1], drawing);
        recipes_.add({name, drawings_.fill(atlas_, told), drawings_.documentOf(body, told, size), size, {}, {}});
    }

    void addAnimation(const Parameters& member, Animation animation)
    {
        const std::string name = field("name", member);
        Parameters before;
        Picture frame;
        for (int i = 0; i < animation.frames; ++i) {
            Parameters told = member;
            addTime(i, animation, told);
            // The first frame is always made, since told has a "t" by now and before is still
            // empty.
            if (told != before) // not while a pose is held
                frame = picture(told);
            // A held frame gets a name of its own but keeps the SVG and size, and with them the
            // digest.
            frame.name = fmt::format("{}_{}", name, i + 1);
            recipes_.add(frame);
            before = std::move(told);
        }
        recipes_.add(name, animation);
    }

    Picture picture(const Parameters& told) const
    {
        Picture result;
        result.name = field("name", told);
        result.atlas = drawings_.fill(atlas_, told);
        result.size = {length(0, told), length(1, told)};
        if (recipe_.contains("slice"))
            result.slice = recipe_["slice"].get<std::array<double, 4>>();
        result.pixels = recipe_.value("pixels", result.pixels);
        result.svg = drawings_.document(field("draw", told), told, result.size);
        return result;
    }

    std::string field(const char* name, const Parameters& told) const
    {
        return drawings_.fill(recipe_.at(name).get<std::string>(), told);
    }

    double length(size_t side, const Parameters& told) const
    {
        const std::string given = drawings_.fill(text(recipe_.at("size").at(side)), told);
        char* end = nullptr;
        double result = std::strtod(given.c_str(), &end);
        // The whole text has to be a number, so "80px" is refused, and so is an empty text, which
        // reads as 0. The negated comparison catches NaN as well.
        if (*end || !(result > 0 && result < 10000))
            throw Error(fmt::format("the size {} can't be", given));
        return result;
    }

    const json& recipe_;
    std::string atlas_;
    Drawings& drawings_;
    Recipes& recipes_;
};

}

void Recipes::add(Picture picture)
{
    // Names must be unique across all atlases, not just within one.
    auto [owner, isNew] = owners_.emplace(picture.name, picture.atlas);
    if (!isNew)
        throw Error(
            fmt::format("two pictures are named {}: one in {}, one in {}", picture.name, owner->second, picture.atlas));
    const std::string fineness = picture.pixels == 2 ? "" : fmt::format(" at {}", picture.pixels);
    // Name, atlas and slice stay out of the digest, so pictures that are painted alike share one.
    picture.digest =
        sha256(fmt::format("{}: {} x {}{}\n{}", edition, picture.size.w, picture.size.h, fineness, picture.svg));
    pictures.push_back(std::move(picture));
}

void Recipes::add(const std::string& name, Animation animation)
{
    if (!animations.emplace(name, animation).second)
        throw Error(fmt::format("two animations are named {}", name));
}

Recipes readRecipes(const std::filesystem::path& folder, Drawings& drawings)
{
    std::vector<std::filesystem::path> files;
    for (auto& entry : std::filesystem::directory_iterator(folder / "pictures"))
        if (entry.path().extension() == ".json")
            files.push_back(entry.path());
    // A directory is listed in no particular order; sorting gives the pictures the same order on
    // each run.
    std::sort(files.begin(), files.end());

    Recipes recipes;
    for (const std::filesystem::path& file : files) {
        std::string where = file.stem();
        try {
            const json families = readRecipe(file);
            for (const json& family : families) {
                where = fmt::format("{}: {}", file.stem().string(), family.at("name").dump());
                Family(family, file.stem(), drawings, recipes).read();
                // Each variant starts from the family itself, not from the variant before.
                // merge_patch replaces arrays as a whole and removes fields given as null. The
                // names must come out different, or add refuses them.
                for (const json& differences : family.value("also", json::array())) {
                    json other = family;
                    other.merge_patch(differences);
                    Family(other, file.stem(), drawings, recipes).read();
                }
            }
        } catch (const std::exception& e) {
            throw Error(fmt::format("{}: {}", where, e.what()));
        }
    }
    return recipes;
}

}
