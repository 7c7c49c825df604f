#include "recipes.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <glib.h>
#include <memory>
#include <numbers>
#include <sstream>
#include <stdexcept>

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
std::vector<Parameters> members(const json& each, const Parameters& common)
{
    std::vector<Parameters> result{common};
    for (auto& [key, values] : each.items()) {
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

// A family of pictures: one drawing, told something else for each member.
void readFamily(const json& family, const std::string& atlas, Drawings& drawings, Recipes& recipes)
{
    Parameters common;
    for (auto& [key, value] : family.items())
        if (key != "each" && key != "name" && key != "draw" && key != "size" && key != "slice" && key != "frames" && key != "hold" && key != "loop")
            common[key] = text(value);

    for (Parameters& member : members(family.value("each", json::object()), common)) {
        for (auto& [key, value] : member)
            value = drawings.fill(value, member); // a parameter may speak of another
        auto number = [&](const json& value) { return std::stod(drawings.fill(text(value), member)); };
        std::string name = drawings.fill(family.at("name").get<std::string>(), member);
        std::string drawing = drawings.fill(family.at("draw").get<std::string>(), member);
        Picture picture;
        picture.name = name;
        picture.atlas = atlas;
        picture.size = {number(family.at("size").at(0)), number(family.at("size").at(1))};
        if (family.contains("slice"))
            picture.slice = family["slice"].get<std::array<double, 4>>();

        int frames = family.value("frames", 0), hold = family.value("hold", 1);
        for (int i = 1; i <= std::max(frames, 1); ++i) {
            if (frames) {
                picture.name = fmt::format("{}_{}", name, i);
                double t = static_cast<double>((i - 1) / hold * hold) / frames;
                member["t"] = fmt::format("{:.4f}", t);
                member["sin"] = fmt::format("{:.4f}", std::sin(t * 2 * std::numbers::pi));
                member["cos"] = fmt::format("{:.4f}", std::cos(t * 2 * std::numbers::pi));
            }
            picture.svg = drawings.document(drawing, member, picture.size);
            recipes.add(picture);
        }
        if (frames)
            recipes.add(name, {frames, family.value("loop", false)});
    }
}

}

void Recipes::add(Picture picture)
{
    auto [owner, isNew] = owners_.emplace(picture.name, picture.atlas);
    if (!isNew)
        throw std::runtime_error(
            fmt::format("two pictures are named {}: one in {}, one in {}", picture.name, owner->second, picture.atlas));
    std::string look = fmt::format("{} x {}\n{}", picture.size.w, picture.size.h, picture.svg);
    std::unique_ptr<char, decltype(&g_free)> sum(
        g_compute_checksum_for_string(G_CHECKSUM_SHA256, look.data(), static_cast<gssize>(look.size())), g_free);
    picture.digest = sum.get();
    pictures.push_back(std::move(picture));
}

void Recipes::add(const std::string& name, Animation animation)
{
    if (!animations.emplace(name, animation).second)
        throw std::runtime_error(fmt::format("two animations are named {}", name));
}

Recipes readRecipes(const std::filesystem::path& folder, Drawings& drawings)
{
    std::vector<std::filesystem::path> files;
    for (auto& entry : std::filesystem::directory_iterator(folder / "pictures"))
        if (entry.path().extension() == ".json")
            files.push_back(entry.path());
    std::sort(files.begin(), files.end());

    Recipes recipes;
    for (const std::filesystem::path& file : files) {
        std::string where = file.stem();
        try {
            json recipe = json::parse(readFile(file), nullptr, true, true);
            for (const json& family : recipe) {
                where =
                    fmt::format("{}: {}", file.stem().string(), text(family.value("name", json("a nameless family"))));
                readFamily(family, file.stem(), drawings, recipes);
            }
        } catch (const std::exception& e) {
            throw std::runtime_error(fmt::format("{}: {}", where, e.what()));
        }
    }
    return recipes;
}

}
