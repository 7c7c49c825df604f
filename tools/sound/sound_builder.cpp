// Builds the music and the sound effects of the game from their recipes.
#include "builder.h"
#include "core/files.h"
#include "loudness.h"
#include "orchestra.h"

#include <atomic>
#include <fmt/format.h>
#include <spawn.h>
#include <sstream>
#include <sys/wait.h>

using namespace vq;
using namespace vq::sound;
using nlohmann::json;
namespace fs = std::filesystem;

namespace
{

constexpr int method = 3; // raised when sounds are made in another way, so that all are made anew

// The file has no extension here; build adds it when it copies the sound into the pack.
struct Sound {
    fs::path file; // below the pack
    json recipe;
};

// Runs sox with these words. Its files have short names in the current folder, so no word has a blank.
void sox(const std::string& arguments)
{
    // The first word is the program's own name, as argv wants it. No shell is involved, so quotes
    // and wildcards in a recipe reach sox as they stand.
    std::istringstream stream("sox -V1 " + arguments);
    std::vector<std::string> words{std::istream_iterator<std::string>(stream), {}};
    std::vector<char*> pointers;
    for (std::string& word : words)
        pointers.push_back(word.data());
    // The list must end with a null pointer. The pointers lead into the strings of words, which
    // therefore may not change until the process has started.
    pointers.push_back(nullptr);
    pid_t process = 0;
    int status = 0;
    if (posix_spawnp(&process, "sox", nullptr, nullptr, pointers.data(), environ) != 0 ||
        waitpid(process, &status, 0) < 0 || status != 0)
        throw Error(fmt::format("sox {}", arguments));
}

// The bytes are taken in the machine's own order, as keepSamples writes them; an odd byte at the
// end is dropped.
std::vector<int16_t> readSamples(const fs::path& file)
{
    const std::string bytes = readFile(file);
    std::vector<int16_t> samples(bytes.size() / sizeof(int16_t));
    std::memcpy(samples.data(), bytes.data(), samples.size() * sizeof(int16_t));
    return samples;
}

void keepSamples(const fs::path& file, const std::vector<int16_t>& samples)
{
    keepFile(file, {reinterpret_cast<const char*>(samples.data()), samples.size() * sizeof(int16_t)});
}

// A sound is a mix of layers. Each is played from a score or made by sox.
void make(const Sound& sound, const fs::path& soundFont, const std::string& target)
{
    // Raw files have no header, so this description has to stand before each of them on the
    // command line.
    const std::string raw = fmt::format("-t raw -r {} -e signed -b 16 -c 2", sampleRate);
    const json& recipe = sound.recipe;
    const bool loop = recipe.value("loop", false);
    // A recipe without layers is its own single layer.
    const json layers = recipe.contains("layers") ? recipe["layers"] : json::array({recipe});
    // Another sound of the same recipe, or another build, may be at the same target.
    const std::string unfinished = fmt::format("{}-{}", randomHex(8), target), whole = unfinished + ".raw";
    std::string mixed;
    std::vector<std::string> parts;
    for (const json& layer : layers) {
        // The number is taken before the part is added, so the parts count from 0.
        parts.push_back(fmt::format("{}.{}.raw", unfinished, parts.size()));
        if (layer.contains("sox"))
            sox(fmt::format("-n {} {} {}", raw, parts.back(), layer["sox"].get<std::string>()));
        else
            keepSamples(parts.back(), play(readScore(layer), soundFont, loop));
        mixed += fmt::format(" {} {}", raw, parts.back());
    }
    // No loudspeaker gives tones so deep; they only take the room of others.
    sox(fmt::format("{} {} {} {} {} {} gain -n -1", parts.size() > 1 ? "-m" : "", mixed, raw, whole,
                    recipe.value("after", ""), loop ? "" : "highpass 40"));
    // Read back because the loudness is measured on the finished mix, after the effects and with
    // its peak brought to -1 dB.
    std::vector<int16_t> samples = readSamples(whole);
    // A loop keeps its end as it is, since that has to lead into its start. Other sounds are
    // written back, so that the last call of sox encodes the changed samples.
    if (!loop) {
        endSoftly(samples, recipe.value("longest", 60.0));
        keepSamples(whole, samples);
    }
    // Sounds are only ever turned down, since the peak is already near full scale. With a level of
    // -20, a loudness of -14 gives a gain of -6; one of -25 would give 5 and is held at 0.
    const double quieter = std::min(0.0, recipe.at("level").get<double>() - loudness(samples, loop));
    sox(fmt::format("{} {} -C 3 {} gain {}", raw, whole, unfinished, quieter));
    // The target gets its name only when it is complete, so another thread or build never finds
    // half a file there.
    fs::rename(unfinished, target);
    parts.push_back(whole);
    for (const std::string& part : parts)
        fs::remove(part);
}

std::vector<Sound> readSounds(const fs::path& folder)
{
    json music = json::object();
    for (auto& entry : fs::directory_iterator(folder / "music"))
        music[entry.path().stem()] = readRecipe(entry.path());
    std::vector<Sound> sounds;
    // With "like" a recipe starts as a copy of another from the same group, and its own keys
    // replace the copied ones whole, so "layers" are not merged. The copy is of the recipe as
    // written: a "like" in that one is not followed.
    auto add = [&](const fs::path& place, const json& recipes) {
        for (auto& [name, recipe] : recipes.items()) {
            json own = recipe.contains("like") ? recipes.at(recipe["like"].get<std::string>()) : json::object();
            own.update(recipe);
            sounds.push_back({place / name, own});
        }
    };
    add("music", music);
    // Effects from all files are gathered before any is added, so that "like" can name one from
    // another file.
    json effects = json::object();
    for (auto& entry : fs::directory_iterator(folder)) {
        const json recipes = entry.path().extension() == ".json" ? readRecipe(entry.path()) : json::object();
        for (auto& [name, recipe] : recipes.items())
            if (!effects.emplace(name, recipe).second)
                throw std::runtime_error(fmt::format("the sound {} stands in two files", name));
    }
    add("sound", effects);
    return sounds;
}

void build(const fs::path& recipes, const fs::path& pack, const fs::path& cache, const fs::path& soundFont)
{
    // Has to come before the change of the current folder, since the path of the recipes may be
    // relative.
    std::vector<Sound> sounds = readSounds(recipes);
    std::atomic<int> made = 0;
    fs::create_directories(cache);
    // Holds for the whole process, so it is set before the parallel work. From here on the bare
    // file names in make and below lie in the cache.
    fs::current_path(cache);
    // Clears out sounds that no longer have a recipe, and copy_file below would fail on a file
    // that exists.
    fs::remove_all(pack / "music");
    fs::remove_all(pack / "sound");
    fs::create_directories(pack / "music");
    fs::create_directories(pack / "sound");
    inParallel(sounds.size(), [&](size_t i) {
        try {
            // The name comes from the content, so a changed recipe gets a new file and equal
            // recipes share one. Raising method changes all names.
            std::string kept = sha256(fmt::format("{} {}", method, sounds[i].recipe.dump())) + ".ogg";
            if (!isKept(kept)) {
                make(sounds[i], soundFont, kept);
                ++made;
            }
            fs::copy_file(kept, pack / (sounds[i].file.string() + ".ogg"));
        } catch (const std::exception& e) {
            throw Error(fmt::format("{}: {}", sounds[i].file.string(), e.what()));
        }
    });
    tidy(".");
    fmt::print("{} sounds, {} made\n", sounds.size(), made.load());
}

}

int main(int count, char** arguments)
{
    if (count != 5) {
        fmt::print(stderr, "sound-builder RECIPES PACK CACHE SOUNDFONT\n");
        return 2;
    }
    try {
        // Pack and sound font are made absolute because build changes the current folder before it
        // uses them.
        build(arguments[1], fs::absolute(arguments[2]), arguments[3], fs::absolute(arguments[4]));
    } catch (const std::exception& e) {
        fmt::print(stderr, "sound-builder: {}\n", e.what());
        return 1;
    }
    return 0;
}
