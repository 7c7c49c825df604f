#include "puppets.h"

#include "builder.h"

#include <algorithm>
#include <fmt/format.h>
#include <fnmatch.h>

namespace vq::art
{

using nlohmann::json;

Puppets::Puppets(const std::filesystem::path& folder)
    : costumes_(readRecipe(folder / "costumes.json")), moves_(readRecipe(folder / "moves.json"))
{
}

std::vector<std::string> Puppets::costumes(const std::string& pattern) const
{
    std::vector<std::string> names;
    for (auto& [name, parts] : costumes_.items())
        if (fnmatch(pattern.c_str(), name.c_str(), 0) == 0)
            names.push_back(name);
    return names;
}

Parameters Puppets::costume(const std::string& name) const
{
    if (!costumes_.contains(name))
        throw Error(fmt::format("there is no costume {}", name));
    json parts = costumes_[name];
    while (parts.contains("like")) {
        json like = costumes_.at(parts["like"].get<std::string>());
        parts.erase("like");
        parts.insert(like.begin(), like.end()); // but for what this one names itself
    }
    const json& all = costumes_.at("all");
    parts.insert(all.begin(), all.end());
    Parameters figure = parts.get<Parameters>();
    pose(figure.at("stance"), "stand", 0, figure);
    return figure;
}

const json& Puppets::find(const std::string& stance, const std::string& move) const
{
    for (const std::string& owner : {stance, std::string("all")})
        if (moves_.contains(owner) && moves_[owner].contains(move))
            return moves_[owner][move];
    throw Error(fmt::format("the stance {} has no move {}", stance, move));
}

Animation Puppets::animation(const std::string& stance, const std::string& move) const
{
    const json& found = find(stance, move);
    return {found.at("frames"), std::max(1, found.value("hold", 2)), found.value("loop", false)};
}

void Puppets::pose(const std::string& stance, const std::string& move, int frame, Parameters& figure) const
{
    const json& found = find(stance, move);
    const auto [frames, hold, loop] = animation(stance, move);
    double now = frame / hold * hold;

    std::map<double, json> keys;
    for (auto& [time, pose] : found.at("keys").items())
        keys[std::stod(time)] = pose;
    if (loop)
        keys[frames] = keys.at(0);
    auto next = keys.upper_bound(now);
    auto last = std::prev(next);
    double part = next == keys.end() ? 0 : (now - last->first) / (next->first - last->first);
    part = part * part * (3 - 2 * part);

    json rest = moves_.at("all").at("rest");
    rest.update(find(stance, "rest"));
    for (auto& [joint, value] : rest.items()) {
        double from = last->second.value(joint, 0.0);
        double to = next == keys.end() ? from : next->second.value(joint, 0.0);
        figure[joint] = fmt::format("{:.2f}", value.get<double>() + from + (to - from) * part);
    }
}

}
