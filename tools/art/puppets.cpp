/*
 * Turns the recipes for costumes, rigs and stances into SVG of a whole posed figure, or into
 * separate parts with the JSON rows that say how to pose them. The constructor resolves each
 * "like" and flattens every costume into a map of texts that also holds its resting pose. The
 * other methods mostly take such a map, perhaps altered by the caller, and find the rig and stance
 * that it names. Rows speak of joints by their place in the rig and of pose values by their place
 * in values_, so all methods that write rows rely on these two orders.
 */
#include "puppets.h"

#include "builder.h"
#include "core/formula.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <fnmatch.h>

namespace vq::art
{

using nlohmann::json;

namespace
{

// In design units, as the drawing figure/bust has them: the face stands so far above the lower edge.
constexpr double bustWidth = 400, bustHeight = 300, bustFace = 134;

// A row with all that it takes over from the one it is "like", but for what it names itself.
json whole(const json& rows, const std::string& name)
{
    if (!rows.contains(name))
        throw Error(fmt::format("nothing is named {}", name));
    json row = rows[name];
    if (!row.contains("like"))
        return row;
    // The row that this one is like may build on yet another, so the chain is resolved from its
    // far end, and the nearer row wins each time.
    json all = whole(rows, row["like"]);
    row.erase("like");
    // The update below replaces fields as a whole, so the two resting poses are joined first;
    // insert leaves alone what the row has already. {"a": 1, "b": 2} taken over by a row with
    // {"b": 5} gives {"a": 1, "b": 5}.
    if (row.contains("rest") && all.contains("rest"))
        row["rest"].insert(all["rest"].begin(), all["rest"].end());
    all.update(row);
    return all;
}

// A name that was never told and one told as empty come out alike, so callers can ask for optional
// things without a check.
std::string told(const Parameters& figure, std::string_view name)
{
    const auto found = figure.find(name);
    return found == figure.end() ? std::string() : found->second;
}

double toldNumber(const Parameters& figure, std::string_view name)
{
    const std::string text = told(figure, name);
    return text.empty() ? 0 : std::stod(text);
}

double rounded(double value)
{
    return std::round(value * 1000) / 1000;
}

// A number of a rig may be worked out of the costume: "-20 * bulk".
double number(const json& given, const Parameters& figure)
{
    if (given.is_number())
        return given;
    // A name missing from the costume is an error here, whereas toldNumber alone would take it for
    // 0. One told as empty still counts as 0.
    return rounded(workOutFormula(given.get<std::string>(), [&](std::string_view name) -> Value {
        if (!figure.contains(name))
            throw Error(fmt::format("nobody says what {} is", name));
        return toldNumber(figure, name);
    }));
}

// The place found here is also the joint's number in the rows, since viewRow writes the joints of
// every view in the rig's order.
size_t jointOf(const json& rig, const std::string& name)
{
    const json& joints = rig.at("joints");
    for (size_t i = 0; i < joints.size(); ++i)
        if (joints[i].at("name") == name)
            return i;
    throw Error(fmt::format("there is no joint {}", name));
}

// A joint as a view has it.
json jointIn(const json& rig, const std::string& view, const std::string& name)
{
    json joint = rig["joints"][jointOf(rig, name)];
    // The view replaces whole fields of the joint, so an "at" given there must have both
    // coordinates.
    if (const json& seen = rig.at("views").at(view); seen.contains("joints") && seen["joints"].contains(name))
        joint.update(seen["joints"][name]);
    return joint;
}

std::array<double, 2> placeOn(const json& joint, const Parameters& figure)
{
    if (!joint.contains("at"))
        return {};
    return {number(joint["at"].at(0), figure), number(joint["at"].at(1), figure)};
}

bool isMirrored(const json& rig, const std::string& view)
{
    return rig.at("views").at(view).value("mirrored", false);
}

// "figure/hat/{hat}" for one costume. A rider and his mount stand in one drawing, so it isn't left to that.
std::string withNames(std::string text, const Parameters& figure)
{
    for (size_t open; (open = text.find('{')) != text.npos;) {
        const size_t length = text.find('}', open) - open;
        // With hat told as "cap", the braces of "figure/hat/{hat}" stand at 11 and 15, so length
        // is 4 and five characters make way for "cap". An untold name leaves nothing in its place.
        text.replace(open, length + 1, told(figure, text.substr(open + 1, length - 1)));
    }
    return text;
}

// A part is left out when the costume leaves the thing empty that it "needs".
std::string drawingOf(const json& part, const Parameters& figure, bool fromBehind, const std::string& more = {})
{
    if (!part.contains("draw") || (part.contains("needs") && told(figure, part["needs"].get<std::string>()).empty()))
        return {};
    const json stretch = part.value("stretch", json{1, 1});
    // The tag carries the value under which the part is shown, such as riding="1", since parts
    // makes the drawing without regard to the value that the figure has at the moment.
    const std::string choice =
        part.contains("when") ? fmt::format(R"( {}="{}")", part["when"].get<std::string>(), part.value("is", 0)) : "";
    return fmt::format(R"svg(<g transform="scale({} {})" stroke-linejoin="round" stroke-linecap="round">)svg"
                       R"(<draw name="{}" x="0" y="0" w="1" h="1" front="{}" back="{}"{}{}/></g>)",
                       number(stretch[0], figure), number(stretch[1], figure), withNames(part["draw"], figure),
                       fromBehind ? "none" : "inline", fromBehind ? "inline" : "none", choice, more);
}

}

Puppets::Puppets(const std::filesystem::path& folder) : rigs_(readRecipe(folder / "rigs.json"))
{
    const json stances = readRecipe(folder / "moves.json");
    // Place 0 belongs to no value: a joint that follows nothing asks placeOf for the empty name
    // and gets 0, and moveRow keeps the time of a key there.
    values_ = {""};
    for (const std::string value : stances.at("values").at("smooth"))
        values_.push_back(value);
    // This is the place of the first choice: three smooth values take the places 1 to 3, and
    // smooth_ is 4.
    smooth_ = values_.size();
    for (const std::string value : stances["values"].at("choices"))
        values_.push_back(value);
    for (auto& [name, stance] : stances.items())
        stances_[name] = whole(stances, name);

    const json costumes = readRecipe(folder / "costumes.json");
    for (auto& [name, own] : costumes.items()) {
        json parts = whole(costumes, name);
        // Only what the costume lacks is inserted, so "all" holds defaults. It is a row like the
        // others and becomes a costume too, so it must name a stance itself.
        parts.insert(costumes.at("all").begin(), costumes["all"].end());
        Parameters& figure = costumes_[name];
        for (auto& [part, value] : parts.items())
            figure[part] = value.is_string() ? value.get<std::string>() : value.dump();
        // The stances have to be read before this. Each pose value is set, to 0 where the resting
        // pose is silent, and replaces a field of the costume with the same name.
        const json& rest = stances_.at(figure.at("stance")).at("rest");
        for (size_t i = 1; i < values_.size(); ++i)
            figure[values_[i]] = fmt::format("{}", rest.value(values_[i], 0.0));
    }
}

std::vector<std::string> Puppets::costumes(const std::string& pattern) const
{
    std::vector<std::string> names;
    for (auto& [name, parts] : costumes_)
        if (fnmatch(pattern.c_str(), name.c_str(), 0) == 0)
            names.push_back(name);
    return names;
}

const Parameters& Puppets::costume(const std::string& name) const
{
    const auto found = costumes_.find(name);
    if (found == costumes_.end())
        throw Error(fmt::format("there is no costume {}", name));
    return found->second;
}

const json& Puppets::rigOf(const Parameters& figure) const
{
    return rigs_.at(figure.at("rig"));
}

size_t Puppets::placeOf(const std::string& value) const
{
    const auto found = std::ranges::find(values_, value);
    if (found == values_.end())
        throw Error(fmt::format("a pose has no value {}", value));
    return static_cast<size_t>(found - values_.begin());
}

// Where a joint stands above the feet while nothing is turned.
std::array<double, 2> Puppets::restOf(const Parameters& figure, const std::string& view, const std::string& name) const
{
    if (name.empty())
        return {};
    const json joint = jointIn(rigOf(figure), view, name);
    // Only the offsets along the chain of "on" are added, without any turning or squashing. As y
    // points down, a joint at -20 on one at -40 rests at -60.
    const auto own = placeOn(joint, figure), parent = restOf(figure, view, joint.value("on", ""));
    return {own[0] + parent[0], own[1] + parent[1]};
}

std::string Puppets::transformOf(const Parameters& figure, const std::string& view, const std::string& name) const
{
    if (name.empty())
        return {};
    const json joint = jointIn(rigOf(figure), view, name);
    const auto value = [&](const char* kind) { return toldNumber(figure, joint.value(kind, "")); };
    const auto [x, y] = placeOn(joint, figure);
    // The parent's transform comes first, so that a joint moves and turns along with what it hangs
    // on. A squash of 0.1 widens to 1.1 and flattens to 0.9; a kind that the joint doesn't mention
    // counts as 0.
    return fmt::format("{} translate({} {}) rotate({}) scale({} {})", transformOf(figure, view, joint.value("on", "")),
                       x + value("x"), y + value("y"), value("turn"),
                       joint.value("narrow", 1.0) * (1 + value("squash")), 1 - value("squash"));
}

std::string Puppets::shown(const Parameters& figure, const std::string& view, const std::string& more,
                           const std::string& rider) const
{
    const json& rig = rigOf(figure);
    std::string all;
    // SVG paints in document order, so later parts in the view's list cover earlier ones.
    for (const std::string name : rig["views"].at(view).at("parts")) {
        const json& part = rig.at("parts").at(name);
        const double opacity = part.contains("fade") ? toldNumber(figure, part["fade"].get<std::string>()) : 1;
        // Without "when" this compares 0 with 0 and the part stays. One with "when" as riding and
        // "is" as 1 is skipped while riding is 0.
        if (opacity <= 0 || toldNumber(figure, part.value("when", "")) != part.value("is", 0))
            continue;
        // The slot "rider" takes a drawing finished by the caller; when that is empty, the part
        // drops out below.
        const std::string drawing =
            part.value("slot", "") == "rider" ? rider : drawingOf(part, figure, isMirrored(rig, view), more);
        if (!drawing.empty())
            all += fmt::format(R"(<g transform="{}" opacity="{}">{}</g>)", transformOf(figure, view, part.at("on")),
                               opacity, drawing);
    }
    return all;
}

std::string Puppets::posed(const Parameters& figure, const std::string& view) const
{
    const auto withOriginAt = [&](const std::string& joint, const std::string& drawing) {
        const auto [x, y] = restOf(figure, view, joint);
        return fmt::format(R"svg(<g transform="translate({} {})">{}</g>)svg", -x, -y, drawing);
    };
    Parameters own = figure;
    own["x"] = own["y"] = "0"; // in a drawing these say where it stands
    const std::string mount = told(figure, "mount"), around = told(figure, "around");
    std::string all;
    // A view around a joint leaves the mount out. With neither mount nor joint, restOf gives the
    // origin for the empty name, and the feet stay there.
    if (mount.empty() || !around.empty()) {
        all = withOriginAt(around, shown(own, view, "", ""));
    } else {
        // Parts may depend on riding, so it is set before the rider is drawn. His hips are moved
        // to the origin, which the mount's transforms then carry to its rider joint. The mount
        // itself is in the resting pose of its own costume.
        own["riding"] = "1";
        all = shown(costume(mount), view, fmt::format(R"( wears="{}")", mount),
                    withOriginAt("hips", shown(own, view, "", "")));
    }
    // The flip surrounds everything, so rider and mount turn together about x = 0.
    return isMirrored(rigOf(figure), view) ? R"svg(<g transform="scale(-1 1)">)svg" + all + "</g>" : all;
}

std::vector<Puppets::Part> Puppets::parts(const Parameters& figure, const std::string& view) const
{
    const json& rig = rigOf(figure);
    const std::string only = told(figure, "only"); // gear is nothing but the parts that it takes the place of
    std::vector<Part> all;
    for (const std::string name : rig.at("views").at(view).at("parts")) {
        const json& part = rig.at("parts").at(name);
        // Every slot starts with the empty text, so without "only" no part is dropped.
        if (!part.value("slot", "").starts_with(only))
            continue;
        // Unlike shown, this drops no part for its "when" or "fade". The row gives the places of
        // those values instead, as they change with the pose.
        json row = {{"joint", jointOf(rig, part.at("on"))}};
        for (const char* follows : {"when", "fade"})
            if (part.contains(follows))
                row[follows] = placeOf(part[follows]);
        for (const char* plain : {"is", "slot"})
            if (part.contains(plain))
                row[plain] = part[plain];
        all.push_back(
            {drawingOf(part, figure, isMirrored(rig, view)), part.value("box", std::array<double, 4>{}), row});
    }
    return all;
}

json Puppets::viewRow(const Parameters& figure, const std::string& view) const
{
    const json& rig = rigOf(figure);
    json joints = json::array();
    for (const json& each : rig.at("joints")) {
        const json joint = jointIn(rig, view, each.at("name"));
        const auto [x, y] = placeOn(joint, figure);
        // Drawings count y downwards and the rows upwards, hence the sign.
        json row = {{"name", joint["name"]}, {"at", {x, -y}}};
        if (joint.contains("on"))
            row["parent"] = jointOf(rig, joint["on"]);
        if (joint.contains("narrow"))
            row["narrow"] = joint["narrow"];
        // There are four places in this fixed order, with 0 for a kind that the joint doesn't
        // follow.
        for (const char* kind : {"turn", "x", "y", "squash"})
            row["follows"].push_back(placeOf(joint.value(kind, "")));
        joints.push_back(std::move(row));
    }
    return {{"mirrored", isMirrored(rig, view)}, {"joints", joints}};
}

// Whole poses, stretched to last so many frames.
json Puppets::moveRow(const json& move, const json& rest, int frames) const
{
    // The keys of a JSON object come sorted as text, "10" before "2"; this map puts them in the
    // order of time.
    std::map<double, json> keys;
    for (auto& [frame, differences] : move.at("keys").items()) {
        // Frame 6 in a move of 12 that is stretched to 24 falls on 6 * 24 / 12 = 12.
        const double at = rounded(std::stod(frame) * frames / move.at("frames").get<double>());
        // Rest and differences are summed: 10 at rest and -4 in the key make 6. A name that is no
        // pose value throws in placeOf.
        std::vector<double> pose(values_.size());
        for (const json* values : {&rest, &differences})
            for (auto& [name, value] : values->items())
                pose[placeOf(name)] += value.get<double>();
        pose[0] = at;
        // Whole numbers are written as integers, the others as they are.
        for (double value : pose)
            keys[at].push_back(value == std::floor(value) ? json(static_cast<int>(value)) : json(value));
    }
    json row = {{"frames", frames}, {"loop", move.value("loop", false)}};
    for (auto& [at, key] : keys)
        row["keys"].push_back(std::move(key));
    return row;
}

json Puppets::figureRow(const Parameters& figure) const
{
    const double scale = toldNumber(figure, "scale") * toldNumber(figure, "stature");
    json row = {{"scale", scale}, {"smooth", smooth_}, {"riding", placeOf("riding")}, {"mount", told(figure, "mount")}};
    if (const std::string around = told(figure, "around"); !around.empty()) {
        // The height above the feet is the negated y. A joint 150 high, after scaling, puts the
        // lower edge at 150 - 134 = 16, and the sides are at -200 and 200.
        const double high = -restOf(figure, "front", around)[1] * scale;
        row["box"] = {-bustWidth / 2, high - bustFace, bustWidth, bustHeight};
        row["cut"] = true;
    } else {
        const json& size = rigOf(figure).at("size");
        const double width = number(size.at(0), figure) * scale;
        row["box"] = {-width / 2, 0, width, number(size.at(1), figure) * scale};
    }

    const json& stance = stances_.at(figure.at("stance"));
    // Being told at all is what counts here, whatever the text says.
    const bool onlyStands = figure.contains("only") || figure.contains("stands");
    for (auto& [name, own] : stance.items()) {
        // A costume can swap a move for another of its stance or change its length. With walk_move
        // as "run", the row is still called walk but has the keys of run; walk_frames sets how
        // long it lasts.
        const std::string instead = told(figure, name + "_move"), frames = told(figure, name + "_frames");
        const json& move = instead.empty() ? own : stance.at(instead);
        if (name != "rest" && (name == "stand" || !onlyStands))
            row["moves"][name] =
                moveRow(move, stance["rest"], frames.empty() ? move.at("frames").get<int>() : std::stoi(frames));
    }
    return row;
}

}
