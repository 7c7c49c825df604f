#include "recipes.h"

#include "builder.h"

#include <algorithm>
#include <cmath>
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
    std::vector<Parameters> result{common};
    for (auto& [key, given] : each.items()) {
        const json values = given.is_string() ? json(puppets.costumes(given)) : given;
        std::vector<std::string> names = words(key);
        std::vector<Parameters> longer;
        for (const Parameters& member : result)
            for (auto& [index, value] : values.items()) {
                Parameters next = member;
                next[names.at(0)] = values.is_array() ? text(value) : index;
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
void addTime(int frame, int frames, int hold, Parameters& parameters)
{
    double t = static_cast<double>(frame / hold * hold) / frames;
    parameters["t"] = fmt::format("{:.4f}", t);
    parameters["sin"] = fmt::format("{:.4f}", std::sin(t * 2 * std::numbers::pi));
    parameters["cos"] = fmt::format("{:.4f}", std::cos(t * 2 * std::numbers::pi));
}

// Families become pictures: one drawing, told something else for each member, frame and move.
class FamilyReader
{
public:
    FamilyReader(Drawings& drawings, Recipes& recipes)
        : drawings_(drawings), puppets_(drawings.puppets()), recipes_(recipes)
    {
    }

    void read(const json& family, const std::string& atlas)
    {
        static const std::set<std::string, std::less<>> words = {"each",   "name", "draw", "size",  "slice",
                                                                 "frames", "hold", "loop", "moves", "atlas"};
        Parameters common;
        for (auto& [key, value] : family.items())
            if (!words.contains(key))
                common[key] = text(value);
        for (Parameters& member : members(family.value("each", json::object()), common, puppets_)) {
            for (auto& [key, value] : member)
                value = drawings_.fill(value, member); // a parameter may speak of another
            if (member.contains("wears"))
                member.merge(puppets_.costume(member["wears"])); // but for what the family decides itself
            Animation animation{family.value("frames", 0), family.value("loop", false)};
            if (family.contains("moves")) {
                for (const std::string move : family["moves"]) {
                    member["move"] = move;
                    const std::string& stance = member.at("stance");
                    addAnimation(family, atlas, member, puppets_.animation(stance, move),
                                 [&](int frame, Parameters& told) { puppets_.pose(stance, move, frame, told); });
                }
            } else if (animation.frames > 0) {
                int hold = family.value("hold", 1);
                addAnimation(family, atlas, member, animation,
                             [&](int frame, Parameters& told) { addTime(frame, animation.frames, hold, told); });
            } else {
                recipes_.add(picture(family, atlas, member));
            }
        }
    }

private:
    template <class AddFrame>
    void addAnimation(const json& family, const std::string& atlas, const Parameters& member, Animation animation,
                      const AddFrame& addFrame)
    {
        const std::string name = drawings_.fill(text(family.at("name")), member);
        Parameters before;
        Picture frame;
        for (int i = 0; i < animation.frames; ++i) {
            Parameters told = member;
            addFrame(i, told);
            if (told != before) // not while a pose is held
                frame = picture(family, atlas, told);
            frame.name = fmt::format("{}_{}", name, i + 1);
            recipes_.add(frame);
            before = std::move(told);
        }
        recipes_.add(name, animation);
    }

    Picture picture(const json& family, const std::string& atlas, const Parameters& told)
    {
        auto number = [&](const json& value) { return std::stod(drawings_.fill(text(value), told)); };
        Picture result;
        result.name = drawings_.fill(text(family.at("name")), told);
        result.atlas = drawings_.fill(family.value("atlas", atlas), told);
        result.size = {number(family.at("size").at(0)), number(family.at("size").at(1))};
        if (family.contains("slice"))
            result.slice = family["slice"].get<std::array<double, 4>>();
        result.svg = drawings_.document(drawings_.fill(text(family.at("draw")), told), told, result.size);
        return result;
    }

    Drawings& drawings_;
    const Puppets& puppets_;
    Recipes& recipes_;
};

}

void Recipes::add(Picture picture)
{
    auto [owner, isNew] = owners_.emplace(picture.name, picture.atlas);
    if (!isNew)
        throw Error(
            fmt::format("two pictures are named {}: one in {}, one in {}", picture.name, owner->second, picture.atlas));
    picture.digest = digest(fmt::format("{}: {} x {}\n{}", edition, picture.size.w, picture.size.h, picture.svg));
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
    std::sort(files.begin(), files.end());

    Recipes recipes;
    FamilyReader reader(drawings, recipes);
    for (const std::filesystem::path& file : files) {
        std::string where = file.stem();
        try {
            json recipe = readRecipe(file);
            for (const json& family : recipe) {
                where =
                    fmt::format("{}: {}", file.stem().string(), text(family.value("name", json("a nameless family"))));
                reader.read(family, file.stem());
            }
        } catch (const std::exception& e) {
            throw Error(fmt::format("{}: {}", where, e.what()));
        }
    }
    return recipes;
}

}
