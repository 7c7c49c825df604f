// Builds the pictures of the game from their recipes, and makes contact sheets of them.
#include "atlas.h"
#include "builder.h"
#include "sheet.h"

#include "core/files.h"
#include "places.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <fnmatch.h>
#include <set>

using namespace vq;
using namespace vq::art;
using nlohmann::json;

namespace
{

// Compares the compact dump with the bytes on disk, so a file whose content is the same isn't
// written again.
void writeWhenChanged(const std::filesystem::path& path, const json& value)
{
    std::string text = value.dump();
    if (!std::filesystem::exists(path) || readFile(path) != text)
        keepFile(path, text);
}

// Takes the frames of an animation out of the pictures and folds them into one row, each as
// [atlas, x, y, w, h, trim x, trim y]. There are many, and the game reads them before it shows anything.
json folded(const std::string& name, Animation animation, json& pictures)
{
    json row = {
        {"frames", animation.frames}, {"hold", animation.hold}, {"loop", animation.loop}, {"boxes", json::array()}};
    for (int i = 0; i < animation.frames; ++i) {
        // Frames count from 1, so the first frame of "run" is "run_1". All of them must be among
        // the pictures, since the result of find is used as it is.
        auto place = pictures.find(fmt::format("{}_{}", name, i + 1));
        // A copy, because the erase below destroys the element.
        const json frame = *place;
        pictures.erase(place);
        // Held frames leave the pictures too but get no box: with 6 frames and a hold of 3, the
        // boxes come from i = 0 and i = 3, while "frames" stays 6. The hold must not be 0.
        if (i % animation.hold != 0)
            continue;
        row["size"] = frame["size"];
        if (frame.contains("scale"))
            row["scale"] = frame["scale"];
        // Null at first, which counts as empty. So the first atlas gets index 0, and push_back
        // turns the null into an array.
        json& atlases = row["atlases"];
        size_t atlas = std::find(atlases.begin(), atlases.end(), frame["atlas"]) - atlases.begin();
        if (atlas == atlases.size())
            atlases.push_back(frame["atlas"]);
        // Atlas 0, frame [5, 9, 30, 40] and no trim become [0, 5, 9, 30, 40, 0, 0].
        json box = {atlas};
        for (const json& list : {frame["frame"], frame.value("trim", json{0, 0})})
            box.insert(box.end(), list.begin(), list.end());
        row["boxes"].push_back(box);
    }
    return row;
}

// Takes the parts of a puppet out of the pictures, and tells it where they lie. Returns its atlases.
std::set<std::string> settled(json& puppet, json& pictures)
{
    // Several parts may show the same picture, so the names are gathered here and erased from the
    // pictures after the last view.
    std::set<std::string> atlases, taken;
    for (json& view : puppet["views"]) {
        json parts = json::array();
        for (json& part : view["parts"]) {
            if (part.contains("picture")) {
                const json& picture = pictures.at(*taken.insert(part["picture"].get<std::string>()).first);
                const std::array<double, 4> frame = picture["frame"];
                const std::array<double, 2> corner = part["corner"], trim = picture.value("trim", json{0, 0});
                const double fine = part["fine"];
                for (const char* told : {"picture", "corner", "fine"})
                    part.erase(told);
                // An empty picture is trimmed to a box one pixel wide. Its part gets no atlas, and
                // is dropped below unless it has a slot.
                if (frame[2] > 1) { // else nothing of it is seen from this side
                    part["atlas"] = *atlases.insert(picture["atlas"].get<std::string>()).first;
                    part["frame"] = picture["frame"];
                    // Left, lower edge, width and height in units, with y turned to point up. With
                    // corner (-1, -2), trim (4, 6), a frame of 40 by 20 and fine 10, this gives
                    // -0.6, -0.6, 4 and 2.
                    for (double length : {corner[0] + trim[0] / fine, -corner[1] - (trim[1] + frame[3]) / fine,
                                          frame[2] / fine, frame[3] / fine})
                        part["place"].push_back(std::round(length * 100) / 100);
                }
            }
            if (part.contains("atlas") || part.contains("slot"))
                parts.push_back(std::move(part));
        }
        view["parts"] = std::move(parts);
    }
    for (const std::string& name : taken)
        pictures.erase(name);
    return atlases;
}

// Removes what a recipe that is gone has left in a folder.
void keepOnly(const std::set<std::filesystem::path>& files, const std::filesystem::path& folder)
{
    // With the error code, a folder that doesn't exist counts as empty instead of throwing. Paths
    // are compared as written, so the set must be built from the same output path as the folder.
    std::error_code none;
    for (auto& file : std::filesystem::directory_iterator(folder, none))
        if (!files.contains(file.path()))
            std::filesystem::remove(file.path());
}

Pages pagesOf(const std::string& atlas, const json& told)
{
    const auto isAmong = [&](const char* kind) {
        return std::ranges::any_of(told[kind], [&](const json& pattern) {
            return fnmatch(pattern.get_ref<const std::string&>().c_str(), atlas.c_str(), 0) == 0;
        });
    };
    // An atlas that "small" doesn't name gets side 0, which lays its pictures as one pile instead
    // of cutting them into pages of a set side.
    return {told["small"].value(atlas, 0), isAmong("large"), isAmong("dense")};
}

void build(const std::filesystem::path& source, const std::filesystem::path& out, const std::filesystem::path& cache)
{
    Drawings drawings(source / "content/art", source / "tools/art/node_modules/@iconify-json", cache);
    Recipes recipes = readRecipes(source / "content/art", drawings);
    // Must come before the atlases are laid, as layAtlas reads the painted files from the cache.
    size_t painted = paint(recipes.pictures, cache);

    // Points into recipes.pictures, which must not grow or move from here on.
    std::map<std::string, std::vector<const Picture*>> atlases;
    for (const Picture& picture : recipes.pictures)
        atlases[picture.atlas].push_back(&picture);
    std::vector<std::pair<std::string, std::vector<const Picture*>>> list(atlases.begin(), atlases.end());
    const json pages = readRecipe(source / "content/art/pages.json");
    // Sized beforehand, so that each task writes its own element and needs no lock.
    std::vector<json> parts(list.size());
    inParallel(list.size(), [&](size_t i) {
        parts[i] = layAtlas(list[i].first, list[i].second, cache, out, pagesOf(list[i].first, pages));
    });

    json manifest = {{"atlases", json::object()}, {"pictures", json::object()}};
    for (const json& part : parts) {
        manifest["atlases"].update(part["atlases"]);
        manifest["pictures"].update(part["pictures"]);
    }
    // Animations go first and take their frames out of the pictures, so a puppet part that names
    // such a frame makes settled throw.
    json animations = json::object();
    for (auto& [name, animation] : recipes.animations)
        animations[name] = folded(name, animation, manifest["pictures"]);
    manifest["puppets"] = json::object();
    std::set<std::filesystem::path> files, puppets;
    for (auto& [name, puppet] : recipes.puppets) {
        // Changes the puppet in place, so it has to run before the puppet is written.
        manifest["puppets"][name] = settled(puppet, manifest["pictures"]);
        writeWhenChanged(*puppets.insert(out / "puppets" / (name + ".json")).first, puppet);
    }
    // The list of atlases is still whole here: folding and settling remove pictures, not atlases.
    for (const json& atlas : manifest["atlases"])
        files.insert(out / atlas["file"].get<std::string>());
    keepOnly(files, out / "atlas");
    keepOnly(puppets, out / "puppets");
    tidy(cache);
    // Written after the atlases and puppets that they refer to are in place.
    writeWhenChanged(out / "pictures.json", manifest);
    writeWhenChanged(out / "animations.json", animations);
    fmt::print("{} pictures, {} painted, {} atlases\n", recipes.pictures.size(), painted, manifest["atlases"].size());
}

}

int main(int count, char** arguments)
{
    std::vector<std::string> words(arguments + 1, arguments + count);
    try {
        // The first word is checked as well, since "--sheet OUT.png PATTERN" also has three words.
        if (words.size() == 3 && words[0] != "--sheet")
            build(words[0], words[1], words[2]);
        else if (words.size() >= 2 && words.size() <= 4 && words[0] == "--sheet")
            drawSheet(shippedPack(), words[1], words.size() > 2 ? words[2] : "*",
                      words.size() > 3 ? std::stod(words[3]) : 1);
        else {
            fmt::print(stderr,
                       "art-builder SOURCE PACK CACHE                       builds the pictures\n"
                       "art-builder --sheet OUT.png [PATTERN [SCALE]]       shows them, such as 'btn_*' at 2\n");
            // 2 stands for a wrong call, 1 for a failure while working, such as a scale that
            // std::stod can't read.
            return 2;
        }
    } catch (const std::exception& e) {
        fmt::print(stderr, "art-builder: {}\n", e.what());
        return 1;
    }
    return 0;
}
